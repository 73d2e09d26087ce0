// The state of an instance in the host's project.

#include "Algorithm/Algorithm.h"
#include "Core/MemObj.h"
#include "GUI/Frame/StandardGUI.h"
#include "Presets/PluginSpecific.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetData.h"
#include "Presets/PresetsManager.h"

#include <algorithm>
#include <set>

namespace kvKelvoV13_1_0_186::Preset {

namespace {

// Returned by the chunk methods if the instance has no presets manager to work with.
constexpr int kNoPresetsManager = -1;

// The text is taken from m_XMLText, so the state must have the format eFormatXMLText, which
// MakeChunk sets. If writing fails, out is left as it was.
int WriteChunk(const CPublicAlg& alg, CPresetInfo& state, Utils::KCStMemObj& out) {
    if (const int error = CPresetAPI::WritePresetInfo(alg, state)) return error;
    return out.Assign(state.m_XMLText.data(), state.m_XMLText.size());
}

/// The setup that is heard; null: the preset has none.
const sPresetData* ActiveSetup(const CPresetInfo& preset) {
    const std::vector<sPresetData*>& setups = preset.GetPresetDataVec();
    if (setups.empty()) return nullptr;
    // The cast turns a negative index into a huge one, so a single comparison covers both ends.
    // With two setups, index 1 gives the second one, while -1 and 2 both give the first.
    const size_t active = size_t(preset.GetActiveSetupIndex());
    return setups[active < setups.size() ? active : 0];
}

// insert() reports false for an ID that is already in the set, and any_of stops there. With the
// IDs 5, 7, 5 the third insertion fails and the answer is true.
bool HasBlocksOfOneTag(const sPresetData& setup) {
    std::set<int> tags;
    return std::ranges::any_of(setup.m_PluginSpecific, [&](const sPluginSpecific* block) {
        return !tags.insert(block->GetID()).second;
    });
}

} // namespace

// ---- Saving. The caller may have had to go on without the instance's lock: nothing here waits for it. ----

CPresetInfo CPresetsManager::MakeChunk(const CPublicAlg& alg, EPresetSection section) const {
    // Builds the header that both kinds of chunk share; the callers then fill in the values and
    // pass it to WriteChunk. It works on a copy of the current header and takes no lock of the
    // instance.
    CPresetInfo state;
    state.m_Section = state.m_LoadMenuSection = section;
    state.m_Format = eFormatXMLText;
    const CPresetInfo current = GetCurrentHeader();
    // A preset may give its setup another title, which the setup's data keeps. Lists have it under its name.
    const bool hasName = !alg.GetSetupName().empty() && !current.GetPresetName().empty();
    // The name of the current preset is used only if it and the setup's title are both there.
    // Otherwise the title goes in, even an empty one.
    state.SetPresetName(hasName ? current.GetPresetName() : alg.GetSetupName());
    state.SetPresetIndex(current.GetPresetIndex());
    return state;
}

// Makes the chunk for the host's project. Besides the values it keeps the list from which the
// current preset came and the path of the file that the user has opened, which SetPresetChunk uses
// to restore both.
int CPresetsManager::PreparePresetChunk(const CPublicAlg& alg, Utils::KCStMemObj& out,
                                        bool savePluginSpecific, bool midiMap) {
    const CPresetsManager* const manager = alg.GetAlg()->GetPresetsManager();
    if (!manager) return kNoPresetsManager;
    CPresetInfo state = manager->MakeChunk(alg, eSectionHostPresetChunk);
    state.SetFlag(eFlagReadOnly, true);
    {
        // m_SavedLock stands in for the instance's lock here. SetPresetChunk takes it too when it
        // changes the section of a current preset, so the section is not read halfway through a
        // change.
        const std::lock_guard guard(manager->m_SavedLock);
        state.m_LoadMenuSection = manager->GetCurrentPreset().m_LoadMenuSection;
        // FollowMoves works on a copy, so saving a project doesn't change which file the manager
        // holds.
        CPresetInfo opened = manager->m_UserExternalPresetsFile;
        opened.FollowMoves();
        state.SetExternalPresetFilePath(opened);
    }
    // Header and writing are the same for both kinds; only the call that fills the state differs.
    if (midiMap)
        alg.SaveToMidiMap(&state, true, false, savePluginSpecific);
    else
        alg.SaveToPreset(&state, true, alg.GetSaveAllSetups(), savePluginSpecific, true);
    return WriteChunk(alg, state, out);
}

int CPresetsManager::GetCurrentSetupPresetChunk(const CPublicAlg& alg, Utils::KCStMemObj& out,
                                                bool savePluginSpecific) {
    // A chunk for use within the plug-in: unlike PreparePresetChunk it takes along neither the
    // list section of the current preset nor the opened file.
    CPresetInfo state = MakeChunk(alg, eSectionInternalPresetChunk);
    // The first false stands where PreparePresetChunk passes GetSaveAllSetups(), so the user's
    // choice to save all setups has no effect here.
    alg.SaveToPreset(&state, true, false, savePluginSpecific, true);
    return WriteChunk(alg, state, out);
}

// ---- Restoring ----

int CPresetsManager::SetPresetChunk(const CPublicAlg& alg, const Utils::KCStConstMemObj& chunk) {
    cALGORITHM& instance = *alg.GetAlg();
    CPresetsManager* const manager = instance.GetPresetsManager();
    if (!manager) return kNoPresetsManager;
    CPresetInfo state;
    CPresetAPI::SetPresetChunk(alg, state, chunk); // what can't be read has no setups
    // Set after the chunk is read, so that it wins over a section found there. m_LoadMenuSection
    // is left alone, because the steps below need the one that was saved.
    state.m_Section = eSectionHostPresetChunk;
    // A project without a word about the side chain never had one; the user's default preset may.
    signed char sideChain = instance.IsSideChainActive() ? 0 : -1;
    // The value passed in is the fallback for a state without an entry: 0 if the side chain is
    // active now, -1 if it isn't. Writing it back makes sure that LoadFromPreset finds an explicit
    // value.
    state.GetVST24SideChainActive(sideChain);
    state.SetVST24SideChainActive(sideChain);
    // Runs before this method takes the instance's lock. Its result decides only whether the
    // section is taken over; the file and the GUI are dealt with in either case.
    const int result = alg.LoadFromPreset(&state, true, true);

    // OpenRestoredFile and IsChangedPresetExists lock the same instance again while this lock is
    // held, so the lock has to be re-entrant on one thread.
    const KCAlgorithmLocker lock(instance);
    // The next preset is that of the list from which this one came.
    if (result == eNoErr && state.m_LoadMenuSection != eSectionNone) {
        // The order is the instance's lock first, then m_SavedLock. Code that takes them the other
        // way round could deadlock with this.
        const std::lock_guard guard(manager->m_SavedLock);
        manager->m_CurrentPresets[manager->m_ActiveSetup].m_Section = state.m_LoadMenuSection;
    }
    manager->OpenRestoredFile(alg, state);
    // Comparing with the stored presets reads lists and files, so it is done only if there is a
    // GUI to show the result and the instance isn't a child variation.
    CStandardGUI_X* const gui = instance.GetGUIPtr("Primary");
    if (gui && !instance.IsChildVariation()) {
        if (manager->IsChangedPresetExists(alg, state)) gui->PresetModified(manager->m_ActiveSetup);
        gui->ActiveSetupChanged(manager->m_ActiveSetup);
    }
    return result;
}

bool KCPresetsManagerLists::OpenRestoredFile(const CPublicAlg& alg, const CPresetInfo& restored) {
    // With an empty path, a folder or a file that has gone, the manager keeps the file and the
    // list it has.
    if (!restored.GetExternalPresetFilePath().IsFile()) return false;
    CPresetsFileInfo file = m_Manager.Store(restored.GetExternalPresetFilePath(), eSectionExternalFile);
    file.m_Format = CPresetAPI::GetPresetFileFormat(alg, file);
    const KCAlgorithmLocker lock(alg);
    m_Manager.SetUserExternalPresetsFile(alg, file);
    // The entries belong to the file opened before. An empty list also makes ReadListOnce read the
    // new file when it is next needed.
    ClearUserExternalPresets();
    return true;
}

// ---- Whether what was restored is stored with other values now ----

void KCPresetsManagerLists::LoadPresetsOnChunkSet(const CPublicAlg& alg, const CPresetInfo& restored) {
    // The external list is read again only if the restored state names a file that exists; the
    // user's own list is read again in any case.
    if (OpenRestoredFile(alg, restored)) RenewUserExternalPresets(alg);
    RenewUserMenuPresets(alg);
}

bool KCPresetsManagerLists::IsChangedPresetExists(const CPublicAlg& alg, const CPresetInfo& restored) {
    LoadPresetsOnChunkSet(alg, restored);
    const KCAlgorithmLocker lock(alg);
    const EPresetSection section = restored.m_LoadMenuSection;
    // Without a section all three lists are searched, otherwise only the matching one. A state
    // from another section, such as eSectionFactory, matches none and counts as unchanged.
    for (const auto& [listed, presets] : {std::pair(eSectionStartup, &m_StartupPresets),
                                          {eSectionUser, &m_UserMenuPresets},
                                          {eSectionExternalFile, &m_UserExternalPresets}})
        if ((section == eSectionNone || section == listed) && FindChangedPreset(alg, *presets, restored))
            return true;
    return false;
}

bool KCPresetsManagerLists::FindChangedPreset(const CPublicAlg& alg, const KTPresets& presets,
                                              const CPresetInfo& restored) {
    const auto found = std::ranges::find_if(presets, [&](const CPresetInfo* preset) {
        return CPresetInfo::IsSamePreset(restored, *preset, false);
    });
    if (found == presets.end()) return false;
    // The values are read into a copy, so the entry in the list doesn't fill up with setups.
    CPresetInfo stored(**found);
    m_Manager.ReadStored(alg, stored);
    const sPresetData* const setup = ActiveSetup(restored);
    // The active setup of the project is compared with the first setup of the stored preset: if
    // setup B was active, B is compared with element 0. If either side has no setup there is
    // nothing to compare, and the answer is false.
    return setup && !stored.GetPresetDataVec().empty() &&
           !sPresetData::IsSameParamsData(*setup, *stored.GetPresetDataVec()[0]);
}

// Gives 1 if a setup has two blocks with the same ID, otherwise 0. Separators and titles are
// entries of the list without being presets, so they are passed over.
int KCPresetsManagerLists::PresetsSanityCheck(const KTPresets& presets, bool) {
    return std::ranges::any_of(presets, [](const CPresetInfo* preset) {
        return !preset->IsSeperator() && !preset->IsDummyTitle() &&
               std::ranges::any_of(preset->GetPresetDataVec(),
                                   [](const sPresetData* setup) { return HasBlocksOfOneTag(*setup); });
    });
}

} // namespace kvKelvoV13_1_0_186::Preset
