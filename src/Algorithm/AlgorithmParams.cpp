/*
 * Reads, converts and changes parameter values by id, mostly in the active setup. A value is kept
 * twice, as a state from 0 to kMaxState and as a real-world number, and whichever is written, the
 * other is derived from it at once. A change then runs through UpdateParamSelf, which returns the
 * buffers to send, and through the marking of the preset and the notification of the host. A drag
 * stores and shows its values as it goes, and has the process update made once at its end. Getters
 * and conversions answer an unknown id with a neutral value such as 0.
 */
#include "Algorithm/Algorithm.h"

#include "Core/Convert.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr double kSameValue = 1e-10; ///< real-world values that differ by less are the same

double ClampState(double state) { return std::clamp(state, 0.0, kMaxState); }

// Looks only at the start of the text: "3 dB" and " -.5" pass, while "abc" and "-" don't. Each
// step stops at the terminating zero, so short texts are not overrun.
bool BeginsWithNumber(const char* text) {
    text += std::strspn(text, " \t");
    if (*text == '+' || *text == '-') ++text;
    if (*text == '.') ++text;
    return *text >= '0' && *text <= '9';
}

} // namespace

// ---- Reading ----

const sCONTROL_PARAM& cALGORITHM::NoParam() {
    static const sCONTROL_PARAM none;
    return none;
}

// The first match counts. The result for an unknown name is larger than any valid id, so the range
// checks of the other methods turn it down.
size_t cALGORITHM::GetParamIDFromName(const char* name) const {
    if (name)
        for (size_t id = 0; id < m_Params.size(); ++id)
            if (m_Params[id].m_Name == name) return id;
    return size_t(-1);
}

double cALGORITHM::GetParamState(size_t id) const {
    return id < m_Params.size() ? m_Params[id].dState[m_ActiveSetup] : 0.0;
}
double cALGORITHM::GetParamRealWorld(size_t id) const {
    return id < m_Params.size() ? m_Params[id].dRealWorld[m_ActiveSetup] : 0.0;
}
bool cALGORITHM::GetParamDisabledMode(size_t id) const {
    return AnyParam(id).GetDisabledMode(m_ActiveSetup) != 0;
}

void cALGORITHM::GetParamCurrentImageIndex(size_t id, int& index, int& subIndex) const {
    AnyParam(id).GetCurrentImageIndexes(index, subIndex);
}

void cALGORITHM::GetParamLabelString(size_t id, KCFixedStringBase& text) const {
    AnyParam(id).GetLabelString(text);
}
void cALGORITHM::GetParamUnitsString(size_t id, KCFixedStringBase& text) const {
    AnyParam(id).GetUnitsString(text);
}
void cALGORITHM::GetParamValueString(size_t id, KCFixedStringBase& text) const {
    AnyParam(id).GetValueString(text);
}

const std::vector<int>& cALGORITHM::GetParamLinkGroups(size_t id, bool& isLinked) const {
    // Without link groups or with an unknown id, isLinked keeps the value it came with, so the
    // caller has to initialise it.
    if (m_LinkGroups && GetParam(id)) isLinked = m_LinkGroups->IsParamInLinkedMode(id);
    return AnyParam(id).GetLinkGroups();
}

KCGraphDataBase* cALGORITHM::GetParamGraphData(size_t id) {
    return id < m_Params.size() ? m_Params[id].GetGraphDataObject(m_ActiveSetup) : nullptr;
}

// ---- Conversions ----

double cALGORITHM::StateToRealWorld(size_t id, double state) const {
    return id < m_Params.size() ? m_Params[id].StateToRealWorld(ClampState(state)) : 0;
}
double cALGORITHM::RealWorldToState(size_t id, double realWorld) const {
    return id < m_Params.size() ? ClampState(m_Params[id].RealWorldToState(realWorld)) : 0;
}

bool cALGORITHM::DoesNewStateChangeRealWorld(size_t id, double newState) {
    // The comparison is negated as a whole so that a NaN, for which both halves are false, is
    // refused as well.
    if (id >= m_Params.size() || !(newState >= 0 && newState <= kMaxState)) return false;
    sCONTROL_PARAM& param = m_Params[id];
    if (param.GetType() == eParamTypeDiscrete) newState = param.QuantizeState(newState);
    return param.DoesNewStateChangeRealWorld(m_ActiveSetup, newState);
}

bool cALGORITHM::ValidateRealWorld(size_t id, double realWorld) const {
    return id < m_Params.size() && m_Params[id].ValidateRealWorld(realWorld);
}

void cALGORITHM::TranslateParam(size_t id, double state, KCFixedStringBase& text) {
    id < m_Params.size() ? m_Params[id].TranslateValueString(state, text) : void(text.clear());
}

// ---- Changing values ----

bool cALGORITHM::IsUpdateParamAlwayesRequired(size_t id) const {
    // Indexes without a check, so the caller has to have tested the id.
    const sCONTROL_PARAM& param = m_Params[id];
    const auto flags = param.GetFlags();
    // These cases go through even when the state is the stored one. The drag case needs it:
    // DragParam has already stored the last state, so the update at the end of the drag would
    // otherwise look like no change and be dropped.
    return flags.Test(eParamFlagDisplayOnlyParam) ||
           (flags.Test(eParamFlagDontUpdateWhileDrag) && param.m_bDragFinished) ||
           flags.Test(eParamFlagAlwaysUpdate) || param.IsNeedToReset();
}

void cALGORITHM::NotifyPresetModified(size_t id) {
    const sCONTROL_PARAM& param = m_Params[id];
    if (!IsParamChangingPreset(param.GetFlags())) return;
    Broadcaster()->PresetModified(m_ActiveSetup);
    if (!param.GetFlags().Test(eParamFlagSetupsCommon)) return;
    // A parameter common to both setups changes the other one too. That setup is marked only if
    // its remembered values include this id and differ from the present value; without remembered
    // values its mark stays as it is.
    const EPluginSetup other = GetPassiveSetup();
    const KSPresetMark mark = GetPresetMark(other); // of a preset that may have this value
    if (mark.values && id < mark.values->size() && (*mark.values)[id] != param.dRealWorld[other])
        SetPresetMark({true, mark.values}, other);
}

KTBuffers* cALGORITHM::NotifyChange(size_t id, KTBuffers* chain) {
    const KCAlgorithmLocker lock(*this);
    const KCUnsentChain unsent(*this, chain);
    // Cleared before the host hears of the value, because an update that it sends back would
    // otherwise count as required in IsUpdateParamAlwayesRequired.
    m_Params[id].SetNeedToReset(false); // the host's answer is no reset
    NotifyParamValue(id);
    return chain;
}

// Stores a state, derives the real-world value and returns the buffers to send. Null can mean a
// refused input or that nothing needed sending.
KTBuffers* cALGORITHM::UpdateParamState(size_t id, double state, bool notify) {
    if (id >= m_Params.size() || !(state >= 0 && state <= kMaxState)) return nullptr; // nor a NaN
    const KCAlgorithmLocker lock(*this);
    sCONTROL_PARAM& param = m_Params[id];
    const EPluginSetup setup = m_ActiveSetup;
    // Rounded before the comparison, so a discrete state that falls within the present step counts
    // as unchanged.
    if (param.GetType() == eParamTypeDiscrete) state = param.QuantizeState(state);
    const bool isAlwaysRequired = IsUpdateParamAlwayesRequired(id);
    if (state == param.dState[setup] && !isAlwaysRequired) return nullptr;

    const double before = param.dRealWorld[setup];
    param.dState[setup] = state;
    param.UpdateRealWorldFromState(setup);
    param.ShareValue(setup);
    const double now = param.dRealWorld[setup];
    // Different states can have one real-world value, for instance where a scale is flat. The new
    // state is then kept and the display refreshed, but the process is not updated and the preset
    // not marked.
    const bool hasChanged = std::abs(now - before) >= kSameValue;
    if (!hasChanged && !isAlwaysRequired) {
        param.ToUpdate = kRefreshDisplay;
        return nullptr;
    }

    KTBuffers* chain = UpdateParamSelf(id);
    // After a drag the stored value is already the new one, so the comparison goes back to where
    // the drag began. Dragged from -3 to -6, both before and now are -6, and only the original -3
    // shows the change. Dragged away and back to -3, the preset is not marked.
    if (now != (param.m_bDragFinished ? param.m_dOriginalDragRealWorld : before)) NotifyPresetModified(id);
    return notify ? NotifyChange(id, chain) : chain;
}

// Stores the number as given: limiting it and telling the host are left to the caller, as in
// UpdateParamRequestRealWorld. The comparison is exact, without the tolerance that
// UpdateParamState uses.
KTBuffers* cALGORITHM::UpdateParamRealWorld(size_t id, double realWorld) {
    if (id >= m_Params.size() || std::isnan(realWorld)) return nullptr;
    const KCAlgorithmLocker lock(*this);
    sCONTROL_PARAM& param = m_Params[id];
    const EPluginSetup setup = m_ActiveSetup;
    const bool hasChanged = realWorld != param.dRealWorld[setup];
    const auto flags = param.GetFlags();
    if (!hasChanged && !flags.Test(eParamFlagDisplayOnlyParam) && !flags.Test(eParamFlagAlwaysUpdate))
        return nullptr;

    param.dRealWorld[setup] = realWorld;
    param.UpdateStateFromRealWorld(setup);
    param.ShareValue(setup);
    KTBuffers* chain = UpdateParamSelf(id);
    if (hasChanged) NotifyPresetModified(id);
    return chain;
}

KTBuffers* cALGORITHM::UpdateParamRequestRealWorld(size_t id, double realWorld) {
    if (id >= m_Params.size() || std::isnan(realWorld)) return nullptr;
    m_Params[id].LimitRealWorld(realWorld);
    // Has to be worked out before the update, which overwrites the stored value. It is measured
    // after limiting, so a request beyond the range is no change when the parameter is already at
    // its limit.
    const bool hasChanged = realWorld != m_Params[id].dRealWorld[m_ActiveSetup];
    KTBuffers* chain = UpdateParamRealWorld(id, realWorld);
    return hasChanged ? NotifyChange(id, chain) : chain;
}

KTBuffers* cALGORITHM::UpdateParamFromText(size_t id, const KCFixedStringBase& text,
                                           ETranslateTextRetType& result) {
    return UpdateParamFromTextSelf(id, text, result);
}

KTBuffers* cALGORITHM::UpdateParamFromTextSelf(size_t id, const KCFixedStringBase& text,
                                               ETranslateTextRetType& result) {
    double state = 0;
    // The plug-in's own translation goes first. Only eTextNotTranslated leads on to reading the
    // text as a number; any other failure ends here with its result and no change.
    result = TranslateTextToState_Self(id, text, state);
    if (result == eTextTranslated) return UpdateParamState(id, state, true);
    if (result != eTextNotTranslated) return nullptr;
    double realWorld = 0;
    result = TranslateTextToRealWorld(id, text, realWorld);
    return result == eTextTranslated ? UpdateParamRequestRealWorld(id, realWorld) : nullptr;
}

ETranslateTextRetType cALGORITHM::TranslateTextToRealWorld(size_t id, const KCFixedStringBase& text,
                                                           double& realWorld) const {
    if (id >= m_Params.size()) return eTextNotTranslated;
    const sCONTROL_PARAM& param = m_Params[id];
    // Negative infinity has no number to parse, so it becomes the real-world value at the lowest
    // state. It still has to pass the validation below.
    if (text.begins_with("-Inf") || text.begins_with("-inf")) {
        realWorld = param.StateToRealWorld(0);
    } else {
        const std::string number = WithDecimalPoint(text.c_str()); // hosts ask their users, too
        if (!BeginsWithNumber(number.c_str())) return eTextNotTranslated;
        realWorld = KUStod(number.c_str());
        // With this flag both "6" and "-6" mean -6.
        if (param.GetFlags().Test(eParamFlagPositiveTextEntryToNegative)) realWorld = -std::abs(realWorld);
    }
    // Validated before it is limited, so a refused number is reported as not translated instead of
    // being moved into the range.
    if (!ValidateRealWorld(id, realWorld)) return eTextNotTranslated;
    param.LimitRealWorld(realWorld);
    return eTextTranslated;
}

KTBuffers* cALGORITHM::SetParamResetState(size_t id, double& state) {
    // The caller gets this state even when the update returns null because the parameter was
    // already reset.
    state = ClampState(GetParamResetState(id));
    return UpdateParamState(id, state, true);
}

void cALGORITHM::SetRealWorldAndUpdateAndNotifyAutomation(size_t id, double realWorld, EPluginSetup setup) {
    if (id >= m_Params.size()) return;
    m_Params[id].SetRealWorldAndUpdate(realWorld, setup);
    NotifyAutomation(id);
}

void cALGORITHM::RefreshAllParams() {
    for (sCONTROL_PARAM& param : m_Params) param.ToUpdate = kRefreshDisplay;
}

// Takes the states as the truth and derives the real-world values; UnscaleAllParams goes the other
// way. Displays are refreshed only if the setup is the active one.
void cALGORITHM::ScaleAllParams(EPluginSetup setup) {
    setup = GetAbsoluteSetup(setup);
    for (sCONTROL_PARAM& param : m_Params) param.UpdateRealWorldFromState(setup);
    if (setup == m_ActiveSetup) RefreshAllParams();
}

void cALGORITHM::UnscaleAllParams(EPluginSetup setup) {
    setup = GetAbsoluteSetup(setup);
    for (sCONTROL_PARAM& param : m_Params) param.UpdateStateFromRealWorld(setup);
    if (setup == m_ActiveSetup) RefreshAllParams();
}

// ---- Drags whose process update waits for their end ----

KTBuffers* cALGORITHM::DragParam(size_t id, double state) {
    if (id >= m_Params.size()) return nullptr;
    const KCAlgorithmLocker lock(*this);
    sCONTROL_PARAM& param = m_Params[id];
    const EPluginSetup setup = m_ActiveSetup;
    if (!(state >= 0 && state <= kMaxState) || param.GetFlags().Test(eParamFlagDisplayOnlyParam))
        return nullptr;
    if (param.GetType() == eParamTypeDiscrete) state = param.QuantizeState(state);
    if (state == param.dState[setup]) return nullptr;
    // -1 lies outside the valid states and means that no move has been recorded. The first move
    // keeps both starting values, and later moves of the same drag leave them alone.
    if (param.m_dOriginalDragState == -1.0) {
        param.m_dOriginalDragState = param.dState[setup];
        param.m_dOriginalDragRealWorld = param.dRealWorld[setup];
    }
    param.SetStateAndUpdate(state, setup);
    KTBuffers* chain = DragParamSelf(id, state);
    // The chain is sent and freed here, so null goes back and the caller has nothing left to send.
    SendAndFreeBuffers(chain, 0, false);
    return nullptr;
}

void cALGORITHM::FinishDragParam(size_t id) {
    if (id >= m_Params.size()) return;
    const KCAlgorithmLocker lock(*this);
    sCONTROL_PARAM& param = m_Params[id];
    // Without a recorded move the drag started where it stands now, so the update that follows
    // finds no difference to mark the preset for.
    if (param.m_dOriginalDragState == -1.0) param.m_dOriginalDragRealWorld = param.dRealWorld[m_ActiveSetup];
    // Lets the final update through although the state is already stored, and makes
    // UpdateParamState compare with the start of the drag. It stays set until ResetDragParam.
    param.m_bDragFinished = true;
    param.m_dOriginalDragState = -1.0;
}

void cALGORITHM::ResetDragParam(size_t id) {
    sCONTROL_PARAM* const param = GetParam(id);
    if (!param) return;
    param->m_bDragFinished = false;
    param->m_dOriginalDragState = -1.0; // the wheel sends each step at once
}

void cALGORITHM::EndDragParam(size_t id) {
    const KCAlgorithmLocker lock(*this); // sent before any newer state
    // Without a recorded move there is nothing left to send.
    if (id >= m_Params.size() || m_Params[id].m_dOriginalDragState == -1.0) return;
    // The order matters: the drag is marked as finished, then the stored state is requested again
    // and sent, and only then are the marks cleared. Clearing them first would make the request
    // look like no change. FinishDragParam takes the lock again, so the lock has to nest.
    FinishDragParam(id);
    KTBuffers* chain = UpdateParamRequestState(id, GetParamState(id));
    SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
    ResetDragParam(id);
}

// ---- Stepping ----

double cALGORITHM::OffsetToNextDifferentState(size_t id, double direction) {
    if (direction == 0) return 0;
    return GetParamType(id) == eParamTypeDiscrete ? OffsetToNextDifferentStateDiscrete(id, direction)
                                                  : OffsetToNextDifferentStateContinuous(id, direction);
}

double cALGORITHM::OffsetToNextDifferentStateDiscrete(size_t id, double direction) {
    const sCONTROL_PARAM& param = AnyParam(id);
    const double step = param.m_dStateStep;
    const double states = param.m_nStatesNum;
    // Worked out before the step is checked; a step of zero gives infinity or NaN here, which the
    // next condition turns away.
    const double present = std::trunc(param.dState[m_ActiveSetup] / step);
    if (direction == 0 || !std::isfinite(step) || step <= 0 || states < 1 || !std::isfinite(present))
        return 0;
    double next = present + (direction > 0 ? 1 : -1);
    // A linked parameter stops at its ends even if it is cyclic.
    const bool wraps =
        param.IsDiscreteParamCyclic() && !(m_LinkGroups && m_LinkGroups->IsParamInLinkedMode(id));
    // With 4 states, going up from 3 gives 4, which wraps to 0 and an offset of -3 steps; going
    // down from 0 gives -1, which becomes 3. Without wrapping both stay put and the offset is 0.
    if (wraps)
        next = next < 0 ? next + states : std::fmod(next, states);
    else if (next < 0 || next >= states)
        next = present;
    return (next - present) * step;
}

/// A cyclic continuous state that runs over an end comes in at the other.
double cALGORITHM::GetParamNextState(const sCONTROL_PARAM* param, double state, double delta) const {
    // A parameter that isn't cyclic gets its state back without the delta. For a cyclic one, a
    // quarter of a step below the top plus one step gives three quarters of a step above zero.
    if (!param || !param->IsContinuousParamCyclic()) return state;
    state += delta;
    if (state > kMaxState) return state - kMaxState;
    return state < 0 ? state + kMaxState : state;
}

double cALGORITHM::OffsetToNextDifferentStateContinuous(size_t id, double direction) {
    const sCONTROL_PARAM& param = AnyParam(id);
    const double step = param.m_dStateStep;
    if (direction == 0 || !std::isfinite(step) || step <= 0 || param.m_nStatesNum < 1) return 0;
    const double present = param.dState[m_ActiveSetup];
    const double realWorld = param.dRealWorld[m_ActiveSetup];
    const double signedStep = direction > 0 ? step : -step;
    const double start = GetParamNextState(&param, present, signedStep);
    // Moves to the grid in the wanted direction. With a step of 10 and a state of 23 that isn't
    // cyclic, up gives 30 and down gives 20. A state of 20 stays at 20, and the loop below then
    // moves it on, since its real-world value is still the same.
    const double onGrid = direction > 0 ? std::ceil(start / step) : std::floor(start / step);
    double state = std::clamp(onGrid * step, 0.0, kMaxState);
    const auto hasNext = [&] { return direction > 0 ? state < kMaxState : state > 0; };
    while (hasNext() && std::abs(param.StateToRealWorld(state) - realWorld) < kSameValue) state += signedStep;
    if (state == present) return 0; // at the end; there and back isn't exact
    // The loop may step past an end of the range; RealWorldToState brings the result back between
    // 0 and kMaxState.
    return RealWorldToState(id, param.StateToRealWorld(state)) - present;
}

int cALGORITHM::GetPluginInfo_GetNextToggleState(size_t id, int& state) {
    const sCONTROL_PARAM* param = GetParam(id);
    if (!param) return kOutOfRange;
    const int states = param->m_nStatesNum;
    if (states < 1)
        state = 0;
    else if (param->IsDiscreteParamCyclic())
        state = int((int64_t{state} + states) % states);
    else
        state = std::clamp(state, 0, states - 1);
    return 0;
}
