/*
 * Reads the preset files below a folder into a list of presets and gives each preset a group name.
 * `ParseFolderContents` walks the folder and calls itself for subfolders; `ParsePresetFile` reads
 * one file into a list of its own, has `SetPresetsGroups` name the groups, and appends the result
 * to the caller's list. When the rules group by folder, the group path grows by one part with each
 * folder entered.
 */
#include "Presets/DynamicPresets.h"

#include "Algorithm/Algorithm.h"
#include "Core/Utf8.h"
#include "Files/PathRef.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetInfo.h"
#include "Presets/PresetsManager.h"

#include <unordered_map>

namespace kvKelvoV13_1_0_186 {

bool FM::OnlyFoldersAndXPS::operator()(const KCStPath& path) const {
    return path.GetExtension().case_insensitive_compare("xps") == 0 || path.IsFolder();
}

namespace Preset {

namespace {

constexpr short kNoResource = -1;

/// A link may lead back to where it stands.
bool IsInside(FM::KCStPath folder, const FM::KCStPath& other) {
    // Climbs from the folder towards the root. If /A/B holds a link to /A, the first step up finds
    // /A, and the link isn't followed round and round.
    for (; folder.IsValid(); folder = folder.GetParent())
        if (FM::IsSameFile(folder.GetPathRef(), other.GetPathRef())) return true;
    return false;
}

} // namespace

int CDynamicPresetsScanner::ParseFolderContents(const FM::KCStPath& folder,
                                                std::vector<CPresetInfo*>& presets,
                                                const KCFixedString<127>& group, const char* settingsFileName,
                                                unsigned depth) const {
    std::vector<FM::KCStPath> items;
    FM::KCStFolderIterator::GetFilePathVectorFromFolderWithSettingsFile(folder, FM::OnlyFoldersAndXPS(),
                                                                        items, settingsFileName, false);
    for (const FM::KCStPath& item : items) {
        // Files are read at any depth, while entering a folder uses up one level: with a depth of
        // 1 the direct subfolders are entered, with 0 none. The presets of a subfolder land where
        // it stands in the order.
        if (!item.IsFolder())
            ParsePresetFile(item, presets, group);
        else if (m_Rules.m_EnterSubFolders && depth > 0 && !IsInside(folder, item))
            ParseFolderContents(item, presets, GetGroupName(group, item.GetLeaf()), settingsFileName,
                                depth - 1);
    }
    return 0;
}

void CDynamicPresetsScanner::ParsePresetFile(const FM::KCStPath& file, std::vector<CPresetInfo*>& presets,
                                             const KCFixedString<127>& group) const {
    // A list of its own, so that `SetPresetsGroups` counts the presets and names of this file
    // alone.
    std::vector<CPresetInfo*> found;
    AddPresetFileToPresetInfoVec(m_Alg, m_Type, file, found, m_Rules.m_TakeCompatibleTypes, m_Rules.m_Type,
                                 m_Rules.m_Section, m_Rules.m_IsReadOnly, m_Rules.m_HeaderFlag,
                                 m_Rules.m_UsePugi);
    SetPresetsGroups(found, group);
    presets.insert(presets.end(), found.begin(), found.end());
}

void CDynamicPresetsScanner::AddPresetFileToPresetInfoVec(const CPublicAlg& alg, EFolderParseType parseType,
                                                          const FM::KCStPath& file,
                                                          std::vector<CPresetInfo*>& presets,
                                                          bool compatibleTypes, KCFourCC type,
                                                          EPresetSection section, bool readOnly,
                                                          bool headerFlag, bool usePugi) {
    CPresetsFileInfo store(file);
    store.m_ReadOnly = readOnly;
    store.m_Section = store.m_LoadMenuSection = section;
    store.m_Format = CPresetAPI::GetPresetFileFormat(alg, store);
    if (!store.IsFileFormatSupported()) return;
    // An empty type stands for the algorithm's own.
    if (type == KCFourCC()) type = alg.GetAlgType();
    const KCFourCC subType = alg.GetAlgSubType();
    // compatibleTypes matters only for eParseData, and headerFlag only for the list read with
    // pugi.
    if (parseType == eParseData)
        CPresetAPI::ReadAllPresetsInfo(alg, store, presets, type, compatibleTypes, subType, kNoResource);
    else if (usePugi)
        CPresetAPI::GetPresetListWithPugi(alg, store, presets, type, subType, kNoResource, false, headerFlag);
    else
        CPresetAPI::GetPresetList(alg, store, presets, type, subType, kNoResource, false);
}

KCFixedString<127> CDynamicPresetsScanner::ConcatenateGroupNames(const KCFixedString<127>& parent,
                                                                 const KCFixedString<255>& child) const {
    // "Leads" and "Mono" give "Leads/Mono", an empty parent gives just "Mono", and an empty child
    // leaves the parent as it is.
    if (child.empty()) return parent;
    std::string group(parent.view());
    if (!group.empty()) group += '/';
    group += child.view();
    const std::string_view whole = UTF8Cut(group, parent.capacity());
    return {whole.data(), whole.size()};
}

KCFixedString<127> CDynamicPresetsScanner::GetGroupName(const KCFixedString<127>& parent,
                                                        const KCFixedString<255>& folderName) const {
    return m_Rules.m_GroupByFolder ? ConcatenateGroupNames(parent, folderName) : parent;
}

void CDynamicPresetsScanner::SetPresetsGroups(std::vector<CPresetInfo*>& presets,
                                              const KCFixedString<127>& group) const {
    // The code below takes the first preset without asking.
    if (presets.empty()) return;
    if (m_Rules.m_RenameSinglePreset && presets.size() == 1) {
        // The scanner's manager comes before the instance's; with neither, the preset keeps its
        // name.
        CPresetsManager* const manager = m_Manager ? m_Manager : m_Alg.GetAlg()->GetPresetsManager();
        const bool isExternal = m_Rules.m_Section == eSectionExternalFile;
        if (manager)
            manager->RenamePresetNameToFileName(*presets[0],
                                                isExternal ? eCategoryExternalFile : eCategoryUser, m_Alg);
    }
    // With m_GroupByFileOfSeveral alone, a file with the base "Bass" in the group "Leads" puts
    // three presets into "Leads/Bass", but a single one into "Leads". All presets come from one
    // file, so the first one's base serves for all.
    const bool isGroup = m_Rules.m_GroupByFile || (m_Rules.m_GroupByFileOfSeveral && presets.size() > 1);
    const KCFixedString<127> place = isGroup ? ConcatenateGroupNames(group, presets[0]->GetBase()) : group;
    std::unordered_map<std::string_view, unsigned> presetsOfName;
    for (const CPresetInfo* preset : presets) ++presetsOfName[preset->GetPresetName().view()];
    for (CPresetInfo* preset : presets) {
        // When grouping by folder, a preset whose name is unique in the file gets the place alone.
        // Two named "Init" with the groups "A" and "B" get "Leads/A" and "Leads/B", so they can
        // still be told apart. Without grouping by folder, each preset's own group is appended.
        const bool isUnique = presetsOfName[preset->GetPresetName().view()] == 1;
        preset->SetGroupType(m_Rules.m_GroupByFolder && isUnique
                                 ? place.c_str()
                                 : ConcatenateGroupNames(place, preset->GetGroupType()).c_str());
    }
}

} // namespace Preset
} // namespace kvKelvoV13_1_0_186
