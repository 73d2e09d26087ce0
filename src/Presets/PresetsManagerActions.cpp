// What the items of the preset menu do.

#include "Core/System.h"
#include "PluginView/Menus/PopupMenuData.h"
#include "Presets/PluginSpecific.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetData.h"
#include "Presets/PresetDialogs.h"
#include "Presets/PresetFileHandler.h"
#include "Presets/PresetsManager.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186::Preset {

using PluginViewManager::KCPopupMenuItemData;

namespace {

/// Those of user lists have no setups yet.
CPresetInfo CopyWithSetups(const CPresetInfo& preset) {
    // The load methods below cut blocks out of the result and set flags on it, so they are given a
    // copy and the preset of the menu's list stays const.
    CPresetInfo copy(preset);
    if (copy.GetPresetDataVec().empty()) {
        CPresetAPI::ReadDataHeadersFromXML(copy);
        copy.SetAllLoadFlags(true);
    }
    return copy;
}

// The setup holds raw pointers, so a block has to be deleted when its pointer is dropped. The
// predicate does both: it judges the block first, deletes it, then tells erase_if to remove the
// pointer. This relies on erase_if applying the predicate exactly once to each element; otherwise
// a block would be judged after its deletion.
template <class Condition> void RemoveBlocks(sPresetData& setup, Condition isUnwanted) {
    std::erase_if(setup.m_PluginSpecific, [&](const sPluginSpecific* block) {
        const bool isRemoved = isUnwanted(*block);
        if (isRemoved) delete block;
        return isRemoved;
    });
}

/// The first one of that title, in any setup.
void KeepOneBlock(const CPublicAlg& alg, CPresetInfo& preset, const KCFixedStringBase& title) {
    const auto isChosen = [&](const sPluginSpecific* block) { return block->GetMenuItemString() == title; };
    const sPluginSpecific* kept = nullptr;
    // Finds the block to keep and stops at the first setup that has one. If no setup has a block
    // of that title, kept stays null.
    for (sPresetData* setup : preset.GetPresetDataVec()) {
        const auto found = std::ranges::find_if(setup->m_PluginSpecific, isChosen);
        if (found == setup->m_PluginSpecific.end()) continue;
        kept = *found;
        // The query takes a text object of its own, so it is given a copy of the title. A reply of
        // eReplyNoSpecificXML turns off the specific XML for the setup with the chosen block; the
        // other setups keep their flag.
        KCFixedString<255> text(title);
        if (alg.QueryPresetFilter(eQueryChosenBlock, text, &preset, -1) == eReplyNoSpecificXML)
            setup->SetLoadSpecificXMLPreset(false);
        break;
    }
    // Blocks are compared by address, not by title. If setups A and B both have a block of the
    // title, the one in A stays and the one in B goes. With kept still null no address matches,
    // and the setups lose all their blocks.
    for (sPresetData* setup : preset.GetPresetDataVec())
        RemoveBlocks(*setup, [kept](const sPluginSpecific& block) { return &block != kept; });
}

} // namespace

// ---- Saving ----

int KCPresetsManagerMenus::SaveMenu_ExecuteSelectedPopupMenuItem(const CPublicAlg& alg,
                                                                 const KCPopupMenuItemData* item) {
    // An item that is null counts as nothing chosen: success, and RunAction isn't entered.
    if (!item) return eNoErr;
    const auto type = EMenuItemType(item->GetUserCommand());
    return m_Manager.RunAction([&] {
        // Wraps the actions after which the search window has to show something new. The window is
        // renewed only on eNoErr, so a canceled or failed save leaves it alone, and the result is
        // passed on unchanged.
        const auto withNews = [&](int result) {
            if (result == eNoErr) m_Manager.UpdateLocalSearchWindow(alg);
            return result;
        };
        switch (type) {
        case eMenuSaveAs: return withNews(m_Manager.SaveMenu_SaveToNewFile(alg));
        case eMenuSaveActiveSetup: return m_Manager.SaveMenu_SaveActiveSetup(alg);
        case eMenuSaveToFileAs: return withNews(m_Manager.SaveMenu_SaveToFileAs(alg));
        case eMenuSaveAsUserMenuPreset: return withNews(m_Manager.SaveMenu_SaveAsUserMenuPreset(alg));
        // Two null names make SaveAsDefaultPreset store the present state of the plug-in instead
        // of a preset from a list.
        case eMenuSetAsDefaultPreset: return m_Manager.SaveAsDefaultPreset(alg, nullptr, nullptr);
        case eMenuCopyPreset: return m_Manager.SaveMenu_CopyPreset(alg);
        case eMenuSaveMidiMapToNewFile: return m_Manager.SaveMenu_SaveMidiMapToNewFile(alg);
        case eMenuSetAsDefaultMidiMap: return m_Manager.SaveMenu_SetAsStartupMidiMap(alg);
        // An unknown type does nothing and succeeds. The lambda states no return type, so its
        // returns must all have the same one, hence the explicit int.
        default: return int{eNoErr};
        }
    });
}

// ---- Loading ----

int KCPresetsManagerMenus::LoadMenu_ExecuteSelectedPopupMenuItem(
    const CPublicAlg& alg, const KCPopupMenuItemData* item, const KCFixedString<255>& title, bool deleteMode,
    const KCPoint2D<short>& location, EMenuItemType* chosen, KCPoint2D<short> viewOffset) {
    if (!item) return eNoErr;
    const auto type = EMenuItemType(item->GetUserCommand());
    // Written before the action runs, so the caller learns the type even if the action fails. The
    // pointer may be null.
    if (chosen) *chosen = type;
    // The user data is cast without a check: an item whose type works on a preset must carry a
    // CPresetInfo or null. Null is caught later by the load and delete methods, which return
    // ePresetInfoNotFound.
    return m_Manager.LoadMenu_HandlePresetPerItemType(
        alg, type, static_cast<CPresetInfo*>(item->GetUserData()), title, deleteMode, location, viewOffset);
}

int KCPresetsManagerMenus::LoadMenu_HandlePresetPerItemType(const CPublicAlg& alg, EMenuItemType type,
                                                            CPresetInfo* preset,
                                                            const KCFixedString<255>& title, bool,
                                                            const KCPoint2D<short>& location,
                                                            KCPoint2D<short> viewOffset) {
    using KTWhat = TBitVector<unsigned int>;
    // Some of the methods called here, such as LoadMenu_PastePreset and
    // LoadMenu_OpenUserExternalPresetsFile, enter RunAction again, so RunAction has to allow
    // nested calls.
    return m_Manager.RunAction([&] {
        switch (type) {
        // Both types take the same way: LoadMenu_LoadPreset marks its copy as
        // eMenuLoadParametersOnly in either case.
        case eMenuLoadPreset:
        case eMenuLoadParametersOnly: return m_Manager.LoadMenu_LoadPreset(alg, preset, title);
        case eMenuDeletePreset: return m_Manager.LoadMenu_DeletePreset(alg, preset, true);
        case eMenuOpenPresetFile: return m_Manager.LoadMenu_OpenUserExternalPresetsFile(alg, KTWhat(1));
        case eMenuOpenPresetFolder: return m_Manager.LoadMenu_OpenUserExternalPresetsFile(alg, KTWhat(2));
        // The mask for a file or a folder is that of the two cases above combined: 1 | 2 = 3.
        case eMenuOpenFileOrFolder: return m_Manager.LoadMenu_OpenUserExternalPresetsFile(alg, KTWhat(3));
        case eMenuShowUserPresetsFolder:
            return Utils::OpenURL(m_Manager.GetUserMenuPresetsFolder(alg).GetPathString().c_str());
        case eMenuClosePresetFile: return m_Manager.UserExternalPresetFile_Close(alg, true);
        case eMenuLoadFullPreset:
        case eMenuLoadPluginSpecific:
            return m_Manager.LoadMenu_LoadPluginSpecificPreset(alg, type, preset, title);
        case eMenuPastePreset: return m_Manager.LoadMenu_PastePreset(alg);
        case eMenuPresetBrowser: return m_Manager.LoadMenu_SearchAndBrowse(alg, location, viewOffset);
        default: return int{eNoErr};
        }
    });
}

int KCPresetsManagerMenus::LoadMenu_LoadPreset(const CPublicAlg& alg, const CPresetInfo* preset,
                                               const KCFixedStringBase& title) {
    if (!preset) return ePresetInfoNotFound;
    CPresetInfo copy = CopyWithSetups(*preset);
    copy.SetChosenMenuItemType(eMenuLoadParametersOnly);
    // A block survives if it is to be loaded anyway or is flagged to go along with the parameters;
    // it is dropped only if neither holds.
    for (sPresetData* setup : copy.GetPresetDataVec())
        RemoveBlocks(*setup, [](const sPluginSpecific& block) {
            return !block.LoadData() && !block.GetFlag(eLoadWithParams);
        });
    // Has to follow the removal, which goes by what LoadData() says of each block. Setting the
    // flags first could make blocks look wanted that are not.
    copy.SetAllLoadFlags(true);
    const int error = CPresetAPI::ReadPresetInfo(alg, copy, {});
    copy.SetPluginSpecificMenuItemString_Index(0, title, eSetupA);
    // LoadRead gets the copy only after a read without error. After a failed read the copy is
    // dropped and the plug-in isn't asked to load anything.
    return error ? error : m_Manager.LoadRead(alg, copy);
}

int KCPresetsManagerMenus::LoadMenu_LoadPluginSpecificPreset(const CPublicAlg& alg, EMenuItemType type,
                                                             const CPresetInfo* preset,
                                                             const KCFixedStringBase& title) {
    if (!preset) return ePresetInfoNotFound;
    CPresetInfo copy = CopyWithSetups(*preset);
    copy.SetChosenMenuItemType(type);
    copy.SetAllLoadFlags(true);
    // A full preset keeps its blocks, while eMenuLoadPluginSpecific cuts them down to the chosen
    // one. This comes after SetAllLoadFlags, since KeepOneBlock may turn off a load flag that must
    // stay off, and before the read, so that the read sees the reduced copy.
    if (type == eMenuLoadPluginSpecific) KeepOneBlock(alg, copy, title);
    const int error = CPresetAPI::ReadPresetInfo(alg, copy, {});
    copy.SetPluginSpecificMenuItemString_Index(0, title, eSetupA);
    return error ? error : m_Manager.LoadRead(alg, copy);
}

int KCPresetsManagerMenus::LoadMenu_PastePreset(const CPublicAlg& alg) {
    return m_Manager.RunAction([&] {
        FM::KCStPath path;
        if (const int error = m_Manager.CreatePathToClipboardPresetFile(alg, path, m_Manager.kClipboardFile))
            return error;
        KCPresetFileHandler clipboard;
        // A clipboard file that doesn't exist isn't an error: the handler stays without presets,
        // GetFirstPreset gives null and the paste ends with eNoErr.
        if (path.IsExist()) clipboard.ReadFromDisk(alg, path, {}, eParseData);
        // Of the results of the load only eUserCanceled is passed on to the caller; the others end
        // as eNoErr.
        if (CPresetInfo* preset = clipboard.GetFirstPreset())
            if (m_Manager.LoadPresetToPlugin(alg, *preset, true) == eUserCanceled) return int{eUserCanceled};
        return int{eNoErr};
    });
}

int KCPresetsManagerMenus::LoadMenu_OpenUserExternalPresetsFile(const CPublicAlg& alg,
                                                                const TBitVector<unsigned int>& what) {
    return m_Manager.RunAction([&] {
        const int result = m_Manager.LoadPresetsFromUserPath(alg, what);
        // Closing the dialog gives eUserCanceled, so the search window is renewed only if
        // something was opened.
        if (result == eNoErr) m_Manager.UpdateLocalSearchWindow(alg);
        return result;
    });
}

int KCPresetsManagerMenus::LoadMenu_SearchAndBrowse(const CPublicAlg& alg, const KCPoint2D<short>& location,
                                                    KCPoint2D<short> viewOffset) {
    alg.OpenSearchAndBrowseHtmlView(location, viewOffset);
    return eNoErr;
}

// ---- Deleting ----

int KCPresetsManagerMenus::LoadMenu_DeletePreset(const CPublicAlg& alg, CPresetInfo* chosen,
                                                 bool tellBrowser) {
    if (!chosen) return ePresetInfoNotFound;
    CPresetInfo preset(*chosen); // its list may change while the user is asked
    std::string name = preset.GetPresetName().c_str();
    // An answer of zero means go on. Another answer ends the method with that value, before the
    // file, the database or the lists are touched.
    if (const int answer = ConfirmDeletePreset(alg, name)) return answer;
    // Two different checks: a preset with eFlagLocked is left alone without an error, while
    // IsLocked() is reported as ePresetLockedProblem.
    if (preset.GetFlag(eFlagLocked)) return eNoErr;
    if (preset.IsLocked()) return ePresetLockedProblem;

    // Compares only the path part of the preset. RemovePresetInfo gets false for a preset in the
    // common file of the user's presets and true for one in another file.
    const bool isUsersFile = preset.KCStPath::operator==(m_Manager.m_UserMenuPresetsFile);
    const int result = CPresetAPI::RemovePresetInfo(alg, preset, !isUsersFile);
    const char* const category = preset.GetPresetCategoryType();
    // The database entry goes whatever the removal returned. The browser and the list follow only
    // after a removal that succeeded.
    m_Manager.DeletePresetFromDB(alg, preset.GetNativePathString().c_str(), category);
    if (result != eNoErr) return result;
    if (tellBrowser)
        m_Manager.UpdateHTMLWithDeletedPreset(alg, preset.GetPresetName(), category, preset.GetGroupType());
    // Renewing replaces the entries of the list, so chosen may point to a preset that is gone
    // after this call. Code added below must use the copy.
    m_Manager.RenewListIfRead(alg, preset.m_Section);
    return eNoErr;
}

int KCPresetsManagerMenus::ConfirmDeletePreset(const CPublicAlg& alg, std::string& name) {
    KCFixedString<2047> question;
    question << "Are you sure you want to delete \"" << name << "\"?";
    return AskUser(alg, "Delete Preset", question, true);
}

} // namespace kvKelvoV13_1_0_186::Preset
