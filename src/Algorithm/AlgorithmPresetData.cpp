// How the state of an instance gets into a preset, and back.

#include "Algorithm/Algorithm.h"
#include "Automation/AutomationManager.h"
#include "Core/NumericLocale.h"
#include "GUI/Frame/StandardGUI.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "Presets/PresetsManager.h"

using Preset::CPresetInfo;
using Preset::sPresetData;

namespace {

constexpr KCFourCC kSetupB{"setB"}, kCurrentSetup{"curS"};

/// What the plug-in was, and no preset of somebody's.
bool IsState(const CPresetInfo& preset) {
    return preset.m_Section == Preset::eSectionHostPresetChunk ||
           preset.m_Section == Preset::eSectionInternalPresetChunk ||
           preset.GetFlag(Preset::eFlagUndoSnapshot);
}
/// The plug-in's whole state has the name of its setup, which may be that of a MIDI map.
bool HoldsMidiOnly(const CPresetInfo& preset) { return preset.IsMIDI() && !IsState(preset); }
/// What a setup is called once it is loaded.
KCFixedString<127> GetSetupName(const CPresetInfo& preset, const sPresetData& data, bool isHeard) {
    // A project is named after the setup that was heard; the other one may have had no name.
    const bool isNamedByPreset = !IsState(preset) || (isHeard && !preset.GetFlag(Preset::eFlagUndoSnapshot));
    // A name of the setup's own wins. In a saved project an unnamed setup takes the preset's name
    // only if it was the one heard; the other stays unnamed, as does an unnamed setup in an undo
    // snapshot.
    return data.m_SetupName.empty() && isNamedByPreset ? preset.GetPresetName() : data.m_SetupName;
}

// One matching flag is enough. Loading real-world values for undo goes past this test, while
// loading states does not.
bool IsLeftAloneByPresets(const sCONTROL_PARAM& param) {
    constexpr auto flags = TBitVector<unsigned>()
                               .Set(eParamFlagDisplayOnlyParam)
                               .Set(eParamFlagDontReadFromPreset)
                               .Set(eParamFlagUnused)
                               .Set(eParamFlagNotFromPreset);
    return (param.GetFlags() & flags).Any();
}

void LoadState(sCONTROL_PARAM& param, EPluginSetup setup, double state) {
    // A discrete state at or above the number of states goes to the real world and back, so that
    // the parameter's own conversions choose a state it has. Only the upper end is limited here;
    // the loaders pass on stored states only if they are zero or more.
    if (param.GetType() == eParamTypeDiscrete && state >= param.GetNumStates()) // of a version with more
        state = param.RealWorldToState(param.StateToRealWorld(state));
    param.dState[setup] = std::min(state, kMaxState);
    param.UpdateRealWorldFromState(setup);
}

} // namespace

// ---- Into a preset ----

int KCAlgorithmPresets::SaveToPreset(CPresetInfo* preset, bool saveSetupName, bool saveAllSetups,
                                     bool savePluginSpecific, bool midiMap, bool withGroupType) {
    const KCSavingLocker lock(m_Alg);
    const Utils::KCScopedNumericLocale locale("C"); // for what the plug-in writes itself
    // Comes before the setups are written, so that the preset holds only the records added below.
    preset->ClearPresetData();
    preset->SetPluginName(m_Alg.GetAlgName().c_str());
    preset->SetPluginSubComp(FourCCToString(m_Alg.GetAlgSubType()).c_str());
    // Asked for once and then kept for later saves.
    if (m_PluginVersion.empty()) m_Alg.GetVersNumString(m_PluginVersion, true);
    preset->SetPluginVersion(m_PluginVersion.c_str());
    preset->SetGenericType(m_Alg.GetAlgType());
    if (const Preset::CPresetsManager* manager = withGroupType ? GetPresetsManager() : nullptr)
        preset->SetGroupType(manager->GetCurrentHeader().GetGroupType().c_str());
    preset->SetVST24SideChainActive(m_Alg.m_SideChainActive);

    const EPluginSetup active = m_Alg.GetActiveSetup();
    // The active setup is named only when both are stored; a preset of one setup leaves it blank.
    preset->SetActiveSetup(saveAllSetups ? m_Alg.SetupToSetupString(active).c_str() : "");
    // A preset that is a MIDI map stays one even if the caller didn't ask for it, unless it holds
    // the whole state of the plug-in.
    midiMap = midiMap || HoldsMidiOnly(*preset);
    if (!saveAllSetups) return SaveSetup(preset, eSetupActive, saveSetupName, savePluginSpecific, midiMap);
    // Both setups store their names here, whatever saveSetupName says.
    SaveSetup(preset, eSetupA, true, savePluginSpecific, midiMap);
    return SaveSetup(preset, eSetupB, true, savePluginSpecific, midiMap);
}
int KCAlgorithmPresets::SaveSetup(CPresetInfo* preset, EPluginSetup setup, bool saveSetupName,
                                  bool savePluginSpecific, bool midiMap) {
    // Owned here until the preset has taken the record, so an exception in a hook or in the saving
    // of controls doesn't leak it.
    auto owned = std::make_unique<sPresetData>();
    sPresetData& data = *owned;
    const auto saveControls = [&] {
        return m_Alg.m_AutomationManager->SaveControlsToPreset(data, setup, m_Alg.GetActiveSetup());
    };
    // The plug-in's hook runs before anything is read from the parameters, so what it changes
    // there is still saved.
    Ask([&] { return m_Alg.PreSaveToPreset(preset, setup); });
    int result = 0;
    // A MIDI map holds only the controls; the name, the parameters and the setup are left out of
    // the record.
    if (midiMap) {
        saveControls();
    } else {
        if (saveSetupName) SaveSetupName(&data, setup);
        if (Ask([&] { return m_Alg.SaveParamsForPreset(preset); }, true))
            SaveRealWorldToPreset(data, setup, preset->GetFlag(Preset::eFlagUndoSnapshot));
        data.SetSetup(setup);
        data.SetLoadParams(true); // whoever is given the record loads what it holds
        result = saveControls();
        Ask([&] { return m_Alg.SaveRTMidiToPresetSelf(data, setup); });
    }
    preset->SetPresetData(&data);
    // Given up only after the preset has the pointer. The reference stays in use below, which
    // relies on the preset keeping the record alive.
    owned.release();
    if (midiMap) return Ask([&] { return m_Alg.SaveToMidiPresetSelf(preset); });
    if (!savePluginSpecific) return result;
    Ask([&] { return m_Alg.SaveToPresetSelf(data.m_PluginSpecificXMLData, setup); });
    return Ask([&] { return m_Alg.SaveToPresetSelf(preset, setup); });
}
int KCAlgorithmPresets::SaveRealWorldToPreset(sPresetData& data, EPluginSetup setup, bool forUndo) {
    const KCSavingLocker lock(m_Alg);
    setup = m_Alg.GetAbsoluteSetup(setup);
    const std::vector<sCONTROL_PARAM>& params = m_Alg.m_Params;
    data.m_ParametersData = Preset::eParametersRealWorld;
    data.m_NumParametersData = params.size();
    data.m_RealWorldValues.assign(params.size(), 0);
    // Every entry starts as ignored with a value of 0, and only the saved ones are marked as
    // given. Skipped parameters keep their place, so the index stays the parameter's id: if id 1
    // of 3 isn't saved, the markers are given, ignore, given.
    data.m_ValueMarkers.assign(params.size(), Preset::eValueIgnore);
    for (size_t id = 0; id < params.size(); ++id) {
        const auto flags = params[id].GetFlags();
        // Undo leaves out more than other presets do, namely the parameters that aren't to be
        // recorded.
        if (!IsParamChangingPreset(flags) || (forUndo && flags.Test(eParamFlagDontRecordUndo))) continue;
        data.m_RealWorldValues[id] = params[id].dRealWorld[setup];
        data.m_ValueMarkers[id] = Preset::eValueGiven;
    }
    return 0;
}
void KCAlgorithmPresets::SaveSetupName(sPresetData* data, EPluginSetup setup) {
    const KCFixedString<127>& name = m_Alg.GetSetupName(setup);
    // An unnamed setup leaves the record's name alone, and GetSetupName chooses one at loading.
    if (!name.empty()) data->m_SetupName = name;
}

// ---- Out of a preset ----

int KCAlgorithmPresets::LoadFromPreset(CPresetInfo* preset, bool notifyHost) {
    const KCAlgorithmLocker lock(m_Alg);
    preset->SetFlag(Preset::eFlagIncomplete, false);
    // A refusal by the plug-in ends the load before parameters or controls are touched.
    if (const int refusal = m_Alg.PreLoadFromPreset(preset, notifyHost)) return refusal;
    // Stays the result of a preset without setups, which is still announced and redrawn but
    // doesn't reach PostLoadFromPreset.
    int result = kNoSetups;
    // Kept because the active setup may be switched below. A record for the active setup was
    // loaded into this one, so this is the one to mark as unmodified at the end.
    const EPluginSetup before = m_Alg.GetActiveSetup();
    if (!preset->GetPresetDataVec().empty()) {
        // Undo detaches what its step has attached.
        if (!preset->GetFlag(Preset::eFlagUndoSnapshot) &&
            Ask([&] { return ShouldClearMidiControlsAttachment(preset); }, preset->IsLoadedFromHost()))
            ClearMidiControlsAttachment(preset);
        m_Alg.SetUpdateAlgRequired();
        // Has to come before the setups are loaded, since it changes the markers that the loaders
        // go by.
        m_Alg.IgnoreHostOnlyParams(preset);
        if (HoldsMidiOnly(*preset)) {
            // Only the first record is used, and the method returns without switching setups,
            // announcing the preset or clearing the modified marks.
            result = LoadControlsFromPreset(preset, preset->GetPresetDataVec()[0], m_Alg.GetActiveSetup());
            return result ? result : Ask([&] { return m_Alg.LoadFromMidiPresetSelf(preset); });
        }
        result = LoadSetups(preset, notifyHost);
        preset->SetFlag(Preset::eFlagIncomplete, result != 0);
        // Switched only after loading, because records for the active setup go to the one that was
        // active before.
        const EPluginSetup active = m_Alg.SetupStringToSetup(preset->GetActiveSetup());
        if (active != eSetupActive) m_Alg.ToggleActiveSetup(active);
    }
    if (notifyHost) m_Alg.Broadcaster()->PresetLoaded(*preset);
    for (const auto& [name, gui] : m_Alg.GetStandardGUIMap()) gui->SetNeedToRedrawGUI();
    if (result == 0) Ask([&] { return m_Alg.PostLoadFromPreset(preset, notifyHost); });
    // Hosts answer the values that they hear of, and that is no change.
    if (!preset->GetFlag(Preset::eFlagUndoSnapshot))
        for (const sPresetData* data : preset->GetPresetDataVec())
            m_Alg.SetPresetModified(false, data->Setup() == eSetupActive ? before : data->Setup());
    return result;
}
int KCAlgorithmPresets::LoadSetups(CPresetInfo* preset, bool notifyHost) {
    const EPluginSetup active = m_Alg.GetActiveSetup();
    // The setup that the preset names as active, which may take the preset's name in GetSetupName.
    const EPluginSetup heard = m_Alg.GetAbsoluteSetup(m_Alg.SetupStringToSetup(preset->GetActiveSetup()));
    const bool oldNumbers = preset->IsStringToDoubleObsoleteVersion();
    int result = 0;
    // Goes by index and asks for the size each time, because an iterator would not survive the
    // growth of the vector. The pointer taken below stays usable, since growth moves only the
    // pointers.
    for (size_t i = 0; i < preset->GetPresetDataVec().size(); ++i) { // hooks may add some
        sPresetData* const data = preset->GetPresetDataVec()[i];
        const EPluginSetup setup = data->Setup() == eSetupActive ? active : data->Setup();
        UpdatePresetDataBeforeLoad(*data);
        if (data->GetLoadSpecificXMLPreset()) {
            const int failure = Ask([&] {
                // The record's own XML is loaded first, and the hook for the whole preset runs
                // only if that succeeds.
                const int error = m_Alg.LoadFromPresetSelf(data->m_PluginSpecificXMLData, oldNumbers, setup);
                return error ? error : m_Alg.LoadFromPresetSelf(preset, setup);
            });
            // A failure doesn't stop the load: the parameters, the controls and the remaining
            // setups still follow. If several fail, the last one is returned.
            if (failure) result = failure;
        }
        if (Ask([&] { return m_Alg.LoadParamsForPreset(preset); }, true) && data->LoadParams())
            LoadParams(preset, data, setup, notifyHost);
        LoadControlsFromPreset(preset, data, setup);
        if (m_Alg.GetPluginValue_bool("UpdateToolbarName", true))
            m_Alg.SetSetupName(GetSetupName(*preset, *data, setup == heard), setup);
        preset->GetVST24SideChainActive(m_Alg.m_SideChainActive);
    }
    return result;
}
void KCAlgorithmPresets::LoadParams(CPresetInfo* preset, sPresetData* data, EPluginSetup setup,
                                    bool notifyHost) {
    // Has to run before a loader asks GetExtraAction, which reads the actions made here.
    m_Alg.IgnoreHostOnlyExtraParams(preset);
    const bool forUndo = preset->GetFlag(Preset::eFlagUndoSnapshot);
    const bool isEmpty = data->GetNumParametersData() == 0;
    switch (data->m_ParametersData) {
    case Preset::eParametersStates:
        if (!isEmpty) LoadStatesFromPreset(data, setup);
        break;
    case Preset::eParametersRealWorld:
        if (!isEmpty) LoadRealWorldFromPreset(data, setup, notifyHost, forUndo);
        break;
    // A reset carries no values, so this case expects an empty record, where the two above need
    // one with data.
    case Preset::eParametersReset:
        if (isEmpty) LoadRealWorldFromPreset(data, setup, notifyHost, forUndo);
        break;
    default: break;
    }
}
int KCAlgorithmPresets::GetExtraAction(size_t id) const {
    const std::vector<uint32_t>& actions = m_Alg.m_ExtraParamActions;
    // The actions belong to the last parameters: with 10 parameters and 3 actions the first is for
    // id 7, and id 8 takes actions[1]. Lower ids have no action and are reset, as are all of them
    // when there are no actions.
    const size_t first = m_Alg.m_Params.size() - actions.size();
    return id < first ? int{Preset::eValueReset} : int(actions[id - first]);
}
int KCAlgorithmPresets::LoadRealWorldFromPreset(sPresetData* data, EPluginSetup setup, bool notifyHost,
                                                bool forUndo) {
    const KCAlgorithmLocker lock(m_Alg);
    setup = m_Alg.GetAbsoluteSetup(setup);
    // Below this id the record's markers decide, and from here on the extra actions do. A
    // parameter whose marker is neither given nor reset keeps its value.
    const size_t covered = data->CountLoadable();
    for (size_t id = 0; id < m_Alg.m_Params.size(); ++id) {
        sCONTROL_PARAM& param = m_Alg.m_Params[id];
        if (!forUndo && IsLeftAloneByPresets(param)) continue;
        const int marker = id < covered ? data->GetMarker(id) : GetExtraAction(id);
        if (marker == Preset::eValueGiven) {
            // Stored before it is limited and validated, as both work on the parameter's value in
            // place. The state is derived last, so that it matches the limited value.
            param.dRealWorld[setup] = data->m_RealWorldValues[id];
            Ask([&] {
                m_Alg.LimitLoadedRealWorld(id, setup);
                // The plug-in may take note of the value, which is loaded in any case.
                if (!param.GetFlags().Test(eParamFlagAvoidValidation))
                    m_Alg.ValidateRealWorldSelf(id, param.dRealWorld[setup]);
                return 0;
            });
            param.UpdateStateFromRealWorld(setup);
        } else if (marker == Preset::eValueReset) {
            // The plug-in is asked about the initial value only for parameters that the record
            // doesn't reach. A reset marker inside the record leads to the reset value.
            const bool usesInitial =
                id >= covered &&
                Ask([&] { return m_Alg.ShouldUseParamInitalValueInsteadOfResetValue(id); }, false);
            param.dRealWorld[setup] = usesInitial ? param.dInitialRealWorld : param.dResetRealWorld;
            param.UpdateStateFromRealWorld(setup);
        }
    }
    return EndLoadOfParams(setup, notifyHost && m_Alg.GetPluginValue_bool("NotifyPresetLoadedToHost", true));
}
int KCAlgorithmPresets::LoadStatesFromPreset(sPresetData* data, EPluginSetup setup) {
    const KCAlgorithmLocker lock(m_Alg);
    setup = m_Alg.GetAbsoluteSetup(setup);
    const size_t covered = data->CountLoadable();
    for (size_t id = 0; id < m_Alg.m_Params.size(); ++id) {
        sCONTROL_PARAM& param = m_Alg.m_Params[id];
        if (IsLeftAloneByPresets(param)) continue;
        const int marker = id < covered ? data->GetMarker(id) : GetExtraAction(id);
        // A given state below zero is no state, and leaves the parameter as it is.
        if (marker == Preset::eValueGiven && data->m_States[id] >= 0) {
            LoadState(param, setup, data->m_States[id]);
            // Of steps with one value, the first.
            if (param.GetType() == eParamTypeDiscrete) param.UpdateStateFromRealWorld(setup);
        } else if (marker == Preset::eValueReset) {
            // Goes by the reset state, where the real-world loader uses the reset or initial
            // real-world value.
            LoadState(param, setup, param.dResetState);
        }
    }
    return EndLoadOfParams(setup, true);
}
int KCAlgorithmPresets::EndLoadOfParams(EPluginSetup setup, bool notifyHost) {
    m_Alg.RefreshAllParams();
    // Drags run in the active setup, so loading the other one leaves a drag in progress alone.
    if (setup == m_Alg.GetActiveSetup())
        for (size_t id = 0; id < m_Alg.GetNumParams(); ++id)
            m_Alg.ResetDragParam(id); // what it has shown is gone
    // The host may answer each value, and linked parameters move by what it changes since then.
    if (KCLinkGroups* groups = m_Alg.GetLinkGroupsObject()) groups->AtUpdateAlg();
    return notifyHost ? m_Alg.UpdateControlsFromParams(setup) : 0;
}
int KCAlgorithmPresets::LoadControlsFromPreset(CPresetInfo*, sPresetData* data, EPluginSetup setup) {
    return m_Alg.m_AutomationManager->LoadControlsFromPreset(data, setup, m_Alg.GetActiveSetup());
}
void KCAlgorithmPresets::UpdatePresetDataBeforeLoad(sPresetData& data) {
    // A record without parameter data gets one ignore marker for each parameter, ahead of those it
    // has. With 5 parameters, a marker at index 0 moves to index 5.
    if (data.m_ParametersData == Preset::eParametersNoData)
        data.m_ValueMarkers.insert(data.m_ValueMarkers.begin(), m_Alg.m_Params.size(), Preset::eValueIgnore);
}
bool KCAlgorithmPresets::ShouldClearMidiControlsAttachment(CPresetInfo* preset) const {
    return preset->IsLoadedFromHost();
}
void KCAlgorithmPresets::ClearMidiControlsAttachment(CPresetInfo* preset) {
    // The plug-in can do the clearing itself and answer false, which skips the common one.
    if (Ask([&] { return m_Alg.ClearMidiControlsAttachmentSelf(preset); }, true))
        m_Alg.m_AutomationManager->ClearMidiControlsAttachment();
}

// ---- From bare states ----

int KCAlgorithmPresets::LoadSetupFromBuffer(int* states, KCFourCC setupCode, int count) {
    // A code other than these two means setup A.
    const EPluginSetup setup = setupCode == kCurrentSetup ? eSetupActive
                               : setupCode == kSetupB     ? eSetupB
                                                          : eSetupA;
    // A negative count becomes 0, which resets every parameter.
    return LoadStatesFromBuffer(states, size_t(std::max(count, 0)), setup);
}
int KCAlgorithmPresets::LoadStatesFromBuffer(int* states, size_t count, EPluginSetup setup) {
    const KCAlgorithmLocker lock(m_Alg);
    setup = m_Alg.GetAbsoluteSetup(setup);
    for (size_t id = 0; id < m_Alg.m_Params.size(); ++id) {
        sCONTROL_PARAM& param = m_Alg.m_Params[id];
        // With 5 parameters and a count of 3, ids 3 and 4 are reset. A negative entry within the
        // count leaves its parameter unchanged, and entries beyond the last parameter are not
        // read.
        if (id >= count)
            LoadState(param, setup, param.dResetState);
        else if (states[id] >= 0)
            LoadState(param, setup, states[id]);
    }
    m_Alg.SetUpdateAlgRequired();
    return EndLoadOfParams(setup, true);
}
