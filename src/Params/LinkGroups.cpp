/*
 * Spreads the change of one parameter to the others of its link groups. LinkParams runs a pass: it
 * compares the source with its last stored state, lets each linking group's law move the members,
 * and goes on from those that moved. The pass then ends by cutting the changes down to the
 * smallest one, storing the new last values and telling the listener. Laws call back into
 * KCLinkGroups and share its minimum delta and correction switch, which hold for the whole pass.
 * FinishCreate has to run before the first pass, as it enters the laws, the groups and the last
 * values.
 */
#include "Params/LinkGroups.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace kvKelvoV13_1_0_186 {

// ---- The laws ----

void KCLinkAbsoluteImpl::LinkFunc(size_t source, size_t target) {
    // Correction would move the members by the smallest delta from their own last states, and they
    // would no longer equal the source. The next pass starts with a fresh setting.
    m_Groups->CancelParamCorrection();
    m_Groups->SetRealWorld(target, m_Groups->GetParams()[source].dRealWorld[m_Groups->GetAlgSetup()]);
}
void KCLinkRelativeImpl::LinkFunc(size_t source, size_t target) { m_Groups->LinkRelative(source, target); }
void KCLinkReverseImpl::LinkFunc(size_t source, size_t target) { m_Groups->LinkReverse(source, target); }

// ---- Setting up ----

KCLinkGroups::KCLinkGroups(std::vector<sCONTROL_PARAM>& params, const EPluginSetup& activeSetup)
    : m_Params(params), m_AlgSetup(activeSetup) {}
KCLinkGroups::~KCLinkGroups() = default;

// The order matters: groups look up their laws by name, and the last values are taken for the
// members that the groups list.
int KCLinkGroups::FinishCreate() {
    InitFunctionsMap();
    InitLinkGroupsInfoMap();
    InitLastValuesMap();
    return 0;
}

void KCLinkGroups::InitFunctionsMap() {
    AddFunctionInMap("Reverse", new KCLinkReverseImpl(*this));
    AddFunctionInMap("Absolute", new KCLinkAbsoluteImpl(*this));
    AddFunctionInMap("Relative", new KCLinkRelativeImpl(*this));
    // Runs after the three standard laws are in, so a derived class can replace one of them by
    // entering the same name.
    InitFunctionsMapSelf();
}

void KCLinkGroups::AddFunctionInMap(const KCFixedString<15>& name, KCLinkFuncInterface* law) {
    // m_Laws owns the law while the map merely points to it. Replacing a name therefore leaves no
    // dangling pointer in a group that was set up with the former law.
    m_Laws.emplace_back(law);
    m_FunctionsMap[name] = law;
}

KCLinkFuncInterface* KCLinkGroups::FindLaw(const KCFixedString<15>& name) const {
    const auto law = m_FunctionsMap.find(name);
    return law == m_FunctionsMap.end() ? nullptr : law->second;
}

void KCLinkGroups::InitLinkGroupsInfoMap() {
    // A second call does nothing, which keeps what SetGroupInfo has changed since the first, and
    // keeps members from being listed twice.
    if (std::exchange(m_InfoMapInitialised, true)) return;
    m_LinkGroupInfo.clear();
    for (size_t i = 0; i < m_Params.size(); ++i) {
        for (const int group : GetParamLinkGroups(i)) {
            // The group's entry is made by whichever comes first, a member or the controlling
            // parameter. Members are entered in ascending order of index.
            sLinkGroupInfo& info = m_LinkGroupInfo[group];
            info.groupNumber = group;
            info.params.push_back(i);
        }
        for (const ControlledLinkGroup& controlled : GetParamControlledLinkGroups(i))
            for (const int group : controlled.groupNumbers) {
                sLinkGroupInfo& info = m_LinkGroupInfo[group];
                // If several parameters claim to control a group, the one with the highest index
                // wins, since it is read last.
                info.controllingParam = i;
                info.linkEnabledValue = controlled.linkEnabledValue;
                info.linkFunction = FindLaw(controlled.linkFunction);
            }
    }
}

void KCLinkGroups::SetGroupInfo(int group, size_t controllingParam, double linkEnabledValue,
                                KCLinkFuncInterface& law, bool enabled, bool alwaysActive) {
    SetGroupInfo(group, controllingParam, linkEnabledValue, &law, enabled, alwaysActive);
}

void KCLinkGroups::SetGroupInfo(int group, size_t controllingParam, double linkEnabledValue,
                                KCFixedString<15>& lawName, bool enabled, bool alwaysActive) {
    SetGroupInfo(group, controllingParam, linkEnabledValue, FindLaw(lawName), enabled, alwaysActive);
}

// Both public overloads end here. The member list and groupNumber of an existing group stay as
// they are, and a null law is accepted.
void KCLinkGroups::SetGroupInfo(int group, size_t controllingParam, double linkEnabledValue,
                                KCLinkFuncInterface* law, bool enabled, bool alwaysActive) {
    sLinkGroupInfo& info = m_LinkGroupInfo[group];
    info.controllingParam = controllingParam;
    info.linkEnabledValue = linkEnabledValue;
    info.linkFunction = law;
    info.enabled = enabled;
    info.alwaysActive = alwaysActive;
}

void KCLinkGroups::AdjustLinkGroupsToCurrentGuiControls() {
    KCLinkFuncInterface* absolute = FindLaw("Absolute");
    for (const sCONTROL_PARAM& param : m_Params) {
        // One parameter without controllers is enough to switch its whole group to the absolute
        // law, also for the members that do have controllers.
        if (param.HasControllers()) continue;
        for (const int group : param.GetLinkGroups()) {
            sLinkGroupInfo& info = m_LinkGroupInfo[group];
            info.linkFunction = absolute;
            info.alwaysActive = true;
        }
    }
}

// ---- Last values ----

void KCLinkGroups::InitLastValuesMap() {
    // Both setups are filled, so that after a switch from one to the other the next change is
    // counted from a real value.
    for (const EPluginSetup setup : {eSetupA, eSetupB})
        for (const auto& [number, info] : m_LinkGroupInfo)
            for (const size_t param : info.params) UpdateLastValues(param, setup);
}

void KCLinkGroups::UpdateLastValues(size_t param, EPluginSetup setup) {
    if (setup == eSetupActive) setup = m_AlgSetup;
    // The setup serves as an index into arrays of two, so any other value has to stop here.
    if (setup != eSetupA && setup != eSetupB) return;
    KSLastValues& last = m_LastValues[param];
    last.realWorld[setup] = m_Params[param].dRealWorld[setup];
    last.state[setup] = m_Params[param].dState[setup];
}

void KCLinkGroups::GetLastValues(size_t param, double& realWorld, double& state, EPluginSetup setup) {
    if (setup == eSetupActive) setup = m_AlgSetup;
    // The caller's variables keep what they held when the setup is neither A nor B.
    if (setup != eSetupA && setup != eSetupB) return;
    const KSLastValues& last = m_LastValues[param];
    realWorld = last.realWorld[setup];
    state = last.state[setup];
}

// Both arguments must be eSetupA or eSetupB. They index the arrays directly, and eSetupActive
// isn't translated here.
void KCLinkGroups::CopyLastValuesToOtherSetup(EPluginSetup from, EPluginSetup to) {
    for (auto& [param, last] : m_LastValues) {
        last.realWorld[to] = last.realWorld[from];
        last.state[to] = last.state[from];
    }
}

void KCLinkGroups::ResetParamUpdatedMap() {
    for (auto& [param, wasUpdated] : m_ParamUpdatedMap) wasUpdated = false;
}

// ---- Which groups link ----

bool KCLinkGroups::ShouldLinkParams(size_t controllingParam, double linkEnabledValue) const {
    // kNone has to be ruled out before it is used as an index. The comparison is exact, so
    // linkEnabledValue must be a value that the controlling parameter really takes.
    return controllingParam != sCONTROL_PARAM::kNone &&
           m_Params[controllingParam].dRealWorld[m_AlgSetup] == linkEnabledValue;
}

// Asks the controlling parameter alone. The group's enabled and alwaysActive flags count in
// IsLinking, which decides what a pass does.
bool KCLinkGroups::IsLinkGroupEnabled(size_t, int group) const {
    const auto info = m_LinkGroupInfo.find(group);
    return info != m_LinkGroupInfo.end() &&
           ShouldLinkParams(info->second.controllingParam, info->second.linkEnabledValue);
}

bool KCLinkGroups::IsParamInLinkedMode(size_t param) const {
    return std::ranges::any_of(GetParamLinkGroups(param),
                               [&](int group) { return IsLinkGroupEnabled(param, group); });
}

// An always active group passes even without a law. MoveMembers can then still reset its members
// but moves them in no other way.
bool KCLinkGroups::IsLinking(const sLinkGroupInfo& info) const {
    return info.alwaysActive || (info.linkFunction && info.enabled &&
                                 ShouldLinkParams(info.controllingParam, info.linkEnabledValue));
}

// ---- The pass ----

void KCLinkGroups::InitAtFirstCall(size_t source) {
    ResetParamUpdatedMap();
    ResetMinDelta(source);
    // Marking the source as updated keeps its own groups from moving it when the change comes back
    // through another member.
    m_ParamUpdatedMap[source] = true;
    m_ModifiedParams.assign(1, source);
    // In a reset each member goes to its own reset state, and these distances may differ, so no
    // common delta may be forced on them.
    m_CorrectionEnabled = !m_Params[source].IsNeedToReset();
}

void KCLinkGroups::LinkParams(size_t source, bool isOrigin) {
    if (isOrigin) InitAtFirstCall(source);
    for (const int group : GetParamLinkGroups(source)) {
        const auto info = m_LinkGroupInfo.find(group);
        if (info == m_LinkGroupInfo.end() || !IsLinking(info->second)) continue;
        const size_t firstMoved = m_ModifiedParams.size();
        MoveMembers(info->second, source);
        // All members have moved before the change spreads on from them.
        const size_t endMoved = m_ModifiedParams.size();
        // Calls itself for each member just moved, and these calls append to the same vector.
        // Indexes survive its growth where iterators would not, and endMoved leaves what was
        // appended to the inner calls. If A links B and C in one group and C links D in another, B
        // and C move first, then D follows C.
        for (size_t i = firstMoved; i < endMoved; ++i) LinkParams(m_ModifiedParams[i], false);
    }
    if (isOrigin) FinishPass(source);
}

void KCLinkGroups::MoveMembers(const sLinkGroupInfo& info, size_t source) {
    // Members reset earlier in the pass carry the flag too, so a reset goes on through further
    // groups as a reset.
    const bool isReset = m_Params[source].IsNeedToReset();
    for (const size_t member : info.params) {
        // The reference stays valid while a law works, because a std::map doesn't move its entries
        // when others are added.
        bool& wasUpdated = m_ParamUpdatedMap[member];
        if (member == source || wasUpdated) continue;
        if (isReset)
            ResetLinkedParam(member);
        else if (info.linkFunction)
            info.linkFunction->LinkFunc(source, member);
        else
            continue;
        // Members skipped for want of a law don't get here, so another group can still move them
        // in this pass.
        wasUpdated = true;
        m_ModifiedParams.push_back(member);
    }
}

void KCLinkGroups::FinishPass(size_t source) {
    for (size_t i = 0; i < m_ModifiedParams.size(); ++i) {
        const size_t param = m_ModifiedParams[i];
        // Correction counts from the last state and so has to come before UpdateLastValues
        // overwrites it. The source is in the list too and may be pulled back.
        if (m_CorrectionEnabled) CorrectParamModifications(param);
        UpdateLastValues(param, m_AlgSetup);
        // The flag was set on the followers by ResetLinkedParam. That of the source is left to the
        // caller of the pass.
        if (param != source) m_Params[param].SetNeedToReset(false);
    }
    if (!m_Listener || !m_NotifyOnLinkedParams) return;
    // Who hears of it may answer with another value, which starts a new pass.
    std::vector<size_t> modified;
    modified.swap(m_ModifiedParams);
    for (const size_t param : modified)
        if (param != source) m_Listener->OnLinkedParamValueModified(param);
    modified.swap(m_ModifiedParams); // the next pass has its room
}

void KCLinkGroups::ResetLinkedParam(size_t param) {
    m_Params[param].SetNeedToReset(true);
    SetState(param, m_Params[param].dResetState);
}

void KCLinkGroups::ResetMinDelta(size_t param) {
    // This is the distance the source has moved, the upper limit for the pass. Laws may lower it
    // when a member can't go as far.
    m_MinDelta = std::abs(m_Params[param].dState[m_AlgSetup] - LastState(param));
}

void KCLinkGroups::CorrectParamModifications(size_t param) {
    const double last = LastState(param);
    const double change = m_Params[param].dState[m_AlgSetup] - last;
    // Keeps the direction and replaces the distance: with a last state of 400, a present one of
    // 430 and a minimum delta of 10, the result is 410. A parameter that hasn't moved stays where
    // it is.
    if (change != 0) SetState(param, last + std::copysign(m_MinDelta, change));
}

void KCLinkGroups::SetState(size_t param, double state) {
    m_Params[param].SetStateAndUpdate(state, m_AlgSetup);
}

void KCLinkGroups::SetRealWorld(size_t param, double realWorld) {
    m_Params[param].SetRealWorldAndUpdate(realWorld, m_AlgSetup);
}

// Copies the state, whereas the "Absolute" law copies the real-world value. The two differ when
// source and target have different scales.
void KCLinkGroups::LinkAbsolute(size_t source, size_t target) {
    SetState(target, m_Params[source].dState[m_AlgSetup]);
}

void KCLinkGroups::LinkReverseOrRelative(size_t source, size_t target, bool reverse) {
    const sCONTROL_PARAM& param = m_Params[target];
    // States run from 0 to the count less one for discrete parameters, otherwise from 0 to 1000.
    // The max keeps the upper bound from falling below 0, which std::clamp doesn't allow.
    const double highest =
        param.GetType() == eParamTypeDiscrete ? std::max(param.m_nStatesNum - 1, 0) : 1000.0;
    const double change = m_Params[source].dState[m_AlgSetup] - LastState(source);
    const double state = param.dState[m_AlgSetup] + (reverse ? -change : change);
    SetState(target, std::clamp(state, 0.0, highest));
    // Reads the state anew through the reference, after clamping. If the source goes from 500 to
    // 530 and the target stands at 985, 1015 is clamped to 1000 and the delta drops from 30 to 15.
    // Correction then puts the source at 515 and leaves the target at 1000.
    m_MinDelta = std::min(m_MinDelta, std::abs(param.dState[m_AlgSetup] - LastState(target)));
}

void KCLinkGroups::EqualizeAllAbsoluteControls(size_t controllingParam) {
    for (const auto& [number, info] : m_LinkGroupInfo) {
        if (!info.linkFunction || !info.linkFunction->AmIAbsolute() ||
            info.controllingParam != controllingParam ||
            !ShouldLinkParams(controllingParam, info.linkEnabledValue) || info.params.empty())
            continue;
        // The first member sets the value for the rest. Their last values follow at once, so that
        // the jump isn't counted as part of the next change.
        const double realWorld = m_Params[info.params.front()].dRealWorld[m_AlgSetup];
        for (const size_t member : info.params) {
            SetRealWorld(member, realWorld);
            UpdateLastValues(member, m_AlgSetup);
        }
    }
}

} // namespace kvKelvoV13_1_0_186
