// The user's own presets, and those of the file or folder that the user has opened.

#include "Presets/PresetAPI.h"
#include "Presets/PresetsManager.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186::Preset {

namespace {

using KTPresets = std::vector<CPresetInfo*>;

KCDynamicFactoryPreset UserFolder(const FM::KCStPath& folder, EPresetSection section, bool isReadOnly) {
    KCDynamicFactoryPreset rules;
    rules.m_Folder = folder;
    rules.m_GroupByFileOfSeveral = rules.m_RenameSinglePreset = rules.m_UsePugi = true;
    rules.m_HeaderFlag = false;
    rules.m_IsReadOnly = isReadOnly;
    rules.m_Section = section;
    return rules;
}

/// Only the appending needs the instance's lock, which parameter changes wait for.
template <class Read> int Append(const CPublicAlg& alg, KTPresets& list, Read read) {
    // The presets are read into a local list first, which can take long, and their ownership then
    // passes to the member list.
    KTPresets found;
    const int result = read(found);
    const KCAlgorithmLocker lock(alg);
    list.insert(list.end(), found.begin(), found.end());
    // Finding nothing is an error only if the list is still empty. With 4 presets from an earlier
    // call the result is eNoErr; with none it stays eLoadPresetToPlugin_vec_empty. Other errors
    // are passed on.
    return result == eLoadPresetToPlugin_vec_empty && !list.empty() ? eNoErr : result;
}

void ReadUserFolder(const CPublicAlg& alg, CPresetsManager& manager, KTPresets& presets) {
    const KCDynamicFactoryPreset folder =
        UserFolder(manager.GetUserMenuPresetsFolder(alg), eSectionUser, false);
    manager.IterateFolderForXPSFiles(alg, eParseList, folder, presets);
}

int ReadUserPresets(const CPublicAlg& alg, CPresetsManager& manager, KTPresets& presets) {
    // The folder comes first, so its presets precede those of the common file. It also means that
    // a common file without presets isn't reported as empty if the folder had some.
    ReadUserFolder(alg, manager, presets);
    CPresetsFileInfo& file = manager.GetUserMenuPresetsFile();
    return file.IsValidPresetFile() ? manager.MenuPresetsFile_LoadPresets(alg, presets, file) : eNoErr;
}

} // namespace

void KCPresetsManagerLists::ReadListOnce(const CPublicAlg& alg, EPresetSection section) {
    // The factory lists are filled by ReadFactoryPresetFromFile and ScanForDynamicFactoryPresets,
    // not here.
    if (section == eSectionFactory || section == eSectionDynamicFactory) return;
    const bool isExternal = section == eSectionExternalFile;
    {
        const KCAlgorithmLocker lock(alg);
        // An empty list is the sign of not having been read, so a user without presets causes a
        // new read on each call. The lock is held for the test only.
        if (!(isExternal ? m_UserExternalPresets : m_UserMenuPresets).empty()) return;
    }
    isExternal ? RenewUserExternalPresets(alg) : RenewUserMenuPresets(alg);
}

void KCPresetsManagerLists::RenewListIfRead(const CPublicAlg& alg, EPresetSection section) {
    // The counterpart of ReadListOnce: a list that nobody has needed so far stays unread, and
    // ReadListOnce will find the new state when it is needed.
    const auto wasRead = [&](const KTPresets& presets) {
        const KCAlgorithmLocker lock(alg);
        return !presets.empty();
    };
    if (section == eSectionUser && wasRead(m_UserMenuPresets)) RenewUserMenuPresets(alg);
    if (section == eSectionExternalFile && wasRead(m_UserExternalPresets)) RenewUserExternalPresets(alg);
}

int KCPresetsManagerLists::ListFile(const CPublicAlg& alg, CPresetsFileInfo& file, KTPresets& presets) {
    constexpr short noResource = -1;
    return CPresetAPI::GetPresetList(alg, file, presets, alg.GetAlgType(), alg.GetAlgSubType(), noResource,
                                     false);
}

// Copies pointers, not presets. The caller must hold the instance's lock for as long as it uses
// them, because renewing a list replaces its entries.
void KCPresetsManagerLists::GetPresetsOfSection(EPresetSection section, KTPresets& presets,
                                                size_t& index) const {
    if (section == eSectionFactory || section == eSectionDynamicFactory)
        m_Manager.GetPresetsVecAndIndexForFactoryAndDynamicFactorySections(section, presets, index);
    else
        presets = section == eSectionExternalFile ? m_UserExternalPresets : m_UserMenuPresets;
}

// The first entry of that name wins. The pointer still belongs to the list, and null means no
// match.
CPresetInfo* KCPresetsManagerLists::Find(const KTPresets& presets, const char* name) {
    const auto found = std::ranges::find_if(
        presets, [=](const CPresetInfo* preset) { return preset->GetPresetName() == name; });
    return found == presets.end() ? nullptr : *found;
}

bool KCPresetsManagerLists::FindListed(const CPublicAlg& alg, EPresetSection section, const char* name,
                                       CPresetInfo& preset) {
    // Called before the lock is taken, so that files aren't read while it is held.
    ReadListOnce(alg, section);
    const KCAlgorithmLocker lock(alg);
    KTPresets presets;
    size_t index = 0;
    GetPresetsOfSection(section, presets, index);
    const CPresetInfo* const found = Find(presets, name);
    // Copied under the lock, so the caller's preset stays usable when the list is renewed. If
    // nothing is found, preset is unchanged.
    if (found) preset = *found;
    return found;
}

void KCPresetsManagerLists::CompleteFromList(const CPublicAlg& alg, CPresetInfo& preset) const {
    const KCAlgorithmLocker lock(alg);
    KTPresets presets;
    size_t index = 0;
    GetPresetsOfSection(preset.m_Section, presets, index);
    const auto isNamed = [&](const CPresetInfo* listed) {
        return listed->GetPresetName() == preset.GetPresetName() &&
               listed->GetGroupType() == preset.GetGroupType();
    };
    // The best match has the name, the group and the path, since presets in different files may
    // share a name.
    auto found = std::ranges::find_if(presets, [&](const CPresetInfo* listed) {
        return isNamed(listed) && listed->FM::KCStPath::operator==(preset);
    });
    // An entry without a group in its file falls back to the group of the preset. The weaker
    // search below, by name and group alone, is for factory presets, whose path may differ from
    // that of the list.
    if (found != presets.end())
        preset.SetGroupInFile((*found)->GetGroupInFile().value_or(preset.GetGroupType()));
    else if (preset.m_Section == eSectionFactory)
        found = std::ranges::find_if(presets, isNamed);
    if (found == presets.end()) return;
    // The index is the place in the combined list of GetPresetsOfSection: after 10 factory
    // presets, the third dynamic one gets 12. A preset that isn't listed was left unchanged by the
    // line above.
    preset.SetPresetIndex(size_t(found - presets.begin()));
    preset.m_LoadMenuSection = (*found)->m_LoadMenuSection;
}

// ---- The user's own ----

int KCPresetsManagerLists::UserMenuPresets_LoadPresets(const CPublicAlg& alg) {
    return Append(alg, m_UserMenuPresets,
                  [&](KTPresets& found) { return ReadUserPresets(alg, m_Manager, found); });
}
int KCPresetsManagerLists::UserMenuPresets_LoadPresetsFromFile(const CPublicAlg& alg) {
    return Append(alg, m_UserMenuPresets, [&](KTPresets& found) {
        return MenuPresetsFile_LoadPresets(alg, found, m_Manager.m_UserMenuPresetsFile);
    });
}
int KCPresetsManagerLists::UserMenuPresets_LoadPresetsFromFolder(const CPublicAlg& alg) {
    return Append(alg, m_UserMenuPresets, [&](KTPresets& found) {
        ReadUserFolder(alg, m_Manager, found);
        return eNoErr;
    });
}
int KCPresetsManagerLists::RenewUserMenuPresets(const CPublicAlg& alg) {
    // Everything is read before the lock is taken, so others see the old list or the new one, but
    // not a half-filled one.
    KSOwnedPresets presets;
    const int result = ReadUserPresets(alg, m_Manager, presets);
    const KCAlgorithmLocker lock(alg);
    // The old entries are now in the local list. The lock was declared after it and is therefore
    // released before that list is destroyed. The swap happens even if the result is an error.
    m_UserMenuPresets.swap(presets);
    return result;
}

// ---- What the user has opened ----

int KCPresetsManagerLists::UserExternalPresetFile_LoadPresets(const CPublicAlg& alg) {
    return Append(alg, m_UserExternalPresets, [&](KTPresets& found) {
        FM::KCStPath path;
        CPresetsFileInfo file;
        {
            // Path and file are copied under one lock, so they belong together even if the user
            // opens something else during the reading.
            const KCAlgorithmLocker lock(alg);
            path = m_Manager.m_UserExternalPresetsPath;
            file = m_Manager.m_UserExternalPresetsFile;
        }
        // The path decides: a folder is scanned as a whole, anything else is read through the file
        // information.
        if (!path.IsFolder()) return MenuPresetsFile_LoadPresets(alg, found, file);
        IterateFolderForXPSFiles(alg, eParseList, UserFolder(path, eSectionExternalFile, false), found);
        return int{eNoErr};
    });
}
int KCPresetsManagerLists::RenewUserExternalPresets(const CPublicAlg& alg) {
    const KCAlgorithmLocker lock(alg); // a plug-in may have its own way to append them
    // The loading appends, so without this the presets would be listed twice.
    ClearUserExternalPresets();
    return m_Manager.UserExternalPresetFile_LoadPresets(alg);
}
void KCPresetsManagerLists::ClearUserExternalPresets() { ClearPresetInfoPtrVec(m_UserExternalPresets); }

// ---- Any file or folder ----

int KCPresetsManagerLists::MenuPresetsFile_LoadPresets(const CPublicAlg& alg, KTPresets& presets,
                                                       CPresetsFileInfo& file) {
    constexpr short noResource = -1;
    const int result = CPresetAPI::GetPresetListWithPugi(alg, file, presets, alg.GetAlgType(),
                                                         alg.GetAlgSubType(), noResource, false, false);
    // Looks at the whole vector, including what the caller had put in. The error for an empty list
    // therefore means that there is nothing at all, not that this file had nothing.
    return presets.empty() ? eLoadPresetToPlugin_vec_empty : result;
}

int KCPresetsManagerLists::GetPresetsFromPath(KTPresets& presets, const FM::KCStPath& path,
                                              const CPublicAlg& alg, bool headerFlag, bool usePugi) {
    // The two flags matter only for a folder; a single file is read by MenuPresetsFile_LoadPresets
    // either way. A path that doesn't exist adds nothing and ends as ePresetFileProblem, unless
    // the vector had entries before.
    if (path.IsFolder()) {
        KCDynamicFactoryPreset folder = UserFolder(path, eSectionExternalFile, true);
        folder.m_HeaderFlag = headerFlag;
        folder.m_UsePugi = usePugi;
        IterateFolderForXPSFiles(alg, eParseList, folder, presets);
    } else if (path.IsExist()) {
        CPresetsFileInfo file = m_Manager.Store(path, eSectionExternalFile);
        file.m_Format = CPresetAPI::GetPresetFileFormat(alg, file);
        // A file of an unknown format is skipped here and reported by the test for an empty list
        // below.
        if (CPresetsFileInfo::IsValidFormat(file.m_Format))
            if (const int error = MenuPresetsFile_LoadPresets(alg, presets, file)) return error;
    }
    return presets.empty() ? ePresetFileProblem : eNoErr;
}

int KCPresetsManagerLoad::LoadPresetsFromUserPath(const CPublicAlg& alg,
                                                  const TBitVector<unsigned int>& what) {
    KCFixedString<63> title("Open");
    // Reset before each round of questions, so that the test in the loop can't be met by an
    // earlier load.
    m_Manager.m_WasPresetLoaded = false;
    // Asks again, under a title that tells why, until something can be opened. The loop also ends
    // if the user cancels or if a preset was loaded in spite of an error. Closing the file dialog
    // leads to eUserCanceled below.
    for (FM::KCStPath path;
         CPresetAPI::GetPresetsFile(alg, path, title, m_Manager.m_UserExternalPresetsPath, what);
         title = "No Presets Were Found in This Path") {
        const int error = m_Manager.UserExternalPresetFile_Open(alg, path);
        if (error == eNoErr || error == eUserCanceled || m_Manager.m_WasPresetLoaded) return error;
    }
    return eUserCanceled;
}

int KCPresetsManagerLoad::UserExternalPresetFile_Open(const CPublicAlg& alg, const FM::KCStPath& path) {
    KSOwnedPresets found;
    // What is found stays local until the end, so a path without presets leaves the opened file
    // and its list in place.
    if (const int error = m_Manager.GetPresetsFromPath(found, path, alg, false, true)) return error;
    // A list may begin with separators or titles, which can't be loaded. One that has nothing else
    // is treated as a path without presets.
    const auto first = std::ranges::find_if_not(
        found, [](const CPresetInfo* entry) { return entry->IsSeperator() || entry->IsDummyTitle(); });
    if (first == found.end()) return ePresetFileProblem;
    CPresetInfo preset(**first);
    preset.SetChosenMenuItemType(eMenuLoadFullPreset);
    if (const int error = ReadStored(alg, preset)) return error;
    if (preset.GetPresetDataVec().empty()) return eNoErr;

    // A single preset takes the name of its file. The listed entry is replaced by the header of
    // the renamed preset, so that the list and the loaded preset agree on the name.
    if (found.size() == 1 &&
        m_Manager.RenamePresetNameToFileName(preset, eCategoryExternalFile, alg) == eNoErr)
        *found[0] = preset.GetHeader();
    // Loading comes before the switch: if it fails or the user cancels, the former list, file and
    // path remain.
    if (m_OpenLoadsFirstPreset)
        if (const int error = m_Manager.LoadPresetToPlugin(alg, preset, true)) return error;
    // List, file and path change under one lock, since UserExternalPresetFile_LoadPresets reads
    // the last two as a pair. The path is the one the user chose, which may be a folder, while the
    // file is that of the first preset.
    const KCAlgorithmLocker lock(alg);
    m_Manager.m_UserExternalPresets.swap(found);
    m_Manager.SetUserExternalPresetsFile(alg, preset);
    m_Manager.m_UserExternalPresetsPath = path;
    return eNoErr;
}

int KCPresetsManagerLoad::UserExternalPresetFile_Close(const CPublicAlg& alg, bool tellBrowser) {
    {
        const KCAlgorithmLocker lock(alg);
        // File information made from an empty path takes the place of the opened file. Path and
        // list are cleared under the same lock, so no reader finds an old list without its file.
        m_Manager.UseExternalFile(m_Manager.Store({}, eSectionExternalFile));
        m_Manager.m_UserExternalPresetsPath.Clear();
        m_Manager.ClearUserExternalPresets();
    }
    // The browser is told after the lock is released, when the manager no longer has the file.
    if (tellBrowser) m_Manager.RemoveExternalFolderFromHTML(alg);
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::Preset
