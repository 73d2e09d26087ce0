// The presets that come with the plug-in.

#include "Presets/DynamicPresets.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetXML.h"
#include "Presets/PresetsManager.h"
#include "XML/Element.h"

#include <utility>

namespace kvKelvoV13_1_0_186::Preset {

KCPresetsManagerLists::~KCPresetsManagerLists() {
    // The lists hold raw pointers and own their presets. A preset may therefore be in only one of
    // these five, or it would be deleted twice.
    for (auto* list : {&m_FactoryPresets, &m_StartupPresets, &m_UserMenuPresets, &m_UserExternalPresets,
                       &m_DynamicFactoryPresets})
        ClearPresetInfoPtrVec(*list);
}

// An index out of range gives an error and still a usable preset: with 5 presets, index 7 returns
// the first one and eFactoryPresetNumOutOfRange. The pointer is null only if there are no factory
// presets.
int KCPresetsManagerLists::GetFactoryPreset(const CPublicAlg&, CPresetInfo** preset, unsigned index) {
    const bool exists = index < m_FactoryPresets.size();
    if (!exists) index = 0;
    *preset = m_FactoryPresets.empty() ? nullptr : m_FactoryPresets[index];
    return exists ? eNoErr : eFactoryPresetNumOutOfRange;
}

int KCPresetsManagerLists::GetFactoryPresetName(size_t index, KCFixedStringBase& name) {
    if (index >= m_FactoryPresets.size()) return eFactoryPresetNotFound;
    name = m_FactoryPresets[index]->GetPresetName();
    return eNoErr;
}

int KCPresetsManagerLists::ReadFactoryPresetFromFile(const CPublicAlg& alg, const char* path, bool clear,
                                                     bool startup) {
    const KCAlgorithmLocker lock(alg);
    CPresetsFileInfo file = m_Manager.Store(FM::KCStPath(path, true), eSectionFactory);
    if (!file.IsFile()) return eFMFileNotFound;
    file.m_ReadOnly = true;
    m_Manager.m_FactoryPresetsFile = file;
    // The flag chooses the list to fill. Without clear the presets are added to those already
    // there, so several files can be read one after the other.
    KTPresets& presets = startup ? m_StartupPresets : m_FactoryPresets;
    if (clear) ClearPresetInfoPtrVec(presets);
    CPresetAPI::GetPresetList(alg, file, presets, alg.GetAlgType(), alg.GetAlgSubType(),
                              alg.GetPresetResourceNumber(), true);
    return eNoErr;
}

int KCPresetsManagerLists::WriteAllPresetsToXML(XML::CXMLElement* parent) {
    for (const CPresetInfo* preset : m_FactoryPresets) WriteToXML_CPresetInfo(*preset, parent->Add("Preset"));
    return eNoErr;
}

// ---- From folders ----

void KCPresetsManagerLists::ScanForDynamicFactoryPresets(const CPublicAlg& alg) {
    {
        const KCAlgorithmLocker lock(alg);
        // The first caller sets the mark before it scans, so there is one scan at most, even if it
        // finds nothing. A thread that comes in meanwhile returns at once and may still see empty
        // lists.
        if (std::exchange(m_DynamicFactoryScanned, true)) return;
    }
    std::vector<KCDynamicFactoryPreset> folders;
    if (!alg.GetAlgFlag("ReadPresetsFromExternalDirectory") ||
        alg.GetPluginDynamicFactoryPresetsDirectories(folders) != eNoErr)
        return;
    KTPresets presets;
    for (KCDynamicFactoryPreset& folder : folders) {
        // Each folder keeps its range in the common list, with the end excluded. If the first
        // folder gives 3 presets and the second 2, the ranges are 0 to 3 and 3 to 5. A folder
        // without presets has an empty range.
        folder.m_FirstIndex = presets.size();
        IterateFolderForXPSFiles(alg, eParseList, folder, presets);
        folder.m_EndIndex = presets.size();
    }
    for (size_t i = 0; i < presets.size(); ++i) presets[i]->SetPresetIndex(i);
    // The scan ran without the lock on local lists. Folders and presets are handed over under one
    // lock, since the ranges are meaningless with another list.
    const KCAlgorithmLocker lock(alg);
    m_DynamicFactoryFolders = std::move(folders);
    m_DynamicFactoryPresets = std::move(presets);
}

void KCPresetsManagerLists::IterateFolderForXPSFiles(const CPublicAlg& alg, EFolderParseType type,
                                                     const KCDynamicFactoryPreset& folder,
                                                     KTPresets& presets) const {
    constexpr unsigned levels = 6;
    // A folder that doesn't exist adds nothing and is no error.
    if (folder.m_Folder.IsFolder())
        CDynamicPresetsScanner(alg, type, folder, &m_Manager)
            .ParseFolderContents(folder.m_Folder, presets, {}, "List Order.txt", levels);
}

void KCPresetsManagerLists::TreatDataFolderPresetsAsFactoryPresets() {
    // Taken before the loop, because the list grows in it. With 10 factory presets, the dynamic
    // preset 2 gets index 12.
    const size_t own = m_FactoryPresets.size();
    for (CPresetInfo* preset : m_DynamicFactoryPresets) {
        preset->m_Section = preset->m_LoadMenuSection = eSectionFactory;
        preset->SetPresetIndex(own + preset->GetPresetIndex());
        m_FactoryPresets.push_back(preset);
    }
    // The presets now belong to the factory list. Clearing drops only the pointers; if they stayed
    // here too, the destructor would delete them twice. The folders go as well, as their ranges
    // refer to the emptied list.
    m_DynamicFactoryPresets.clear();
    m_DynamicFactoryFolders.clear();
}

void KCPresetsManagerLists::GetPresetsVecAndIndexForFactoryAndDynamicFactorySections(EPresetSection section,
                                                                                     KTPresets& presets,
                                                                                     size_t& index) const {
    // The result holds borrowed pointers. Factory presets come first, so their index stays valid,
    // while a dynamic one moves up by their number: 2 becomes 12 after 10 factory presets.
    presets = m_FactoryPresets;
    presets.insert(presets.end(), m_DynamicFactoryPresets.begin(), m_DynamicFactoryPresets.end());
    // An unknown index becomes the place before the first dynamic preset.
    if (section == eSectionDynamicFactory) index += m_FactoryPresets.size();
}

} // namespace kvKelvoV13_1_0_186::Preset
