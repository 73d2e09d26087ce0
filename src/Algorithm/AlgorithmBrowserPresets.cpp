#include "Algorithm/Algorithm.h"
#include "Algorithm/PluginBrowsersRegisterManager.h"
#include "Algorithm/PublicAlg.h"
#include "Core/System.h"
#include "Files/File.h"
#include "GUI/Frame/HtmlManager.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/Cursor.h"
#include "PluginView/Menus/PopupMenu.h"
#include "PluginView/Menus/PopupMenuData.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetsManager.h"

#include <algorithm>
#include <memory>
#include <nlohmann/json.hpp>
#include <stdexcept>

using namespace Preset;
using namespace PluginViewManager;
using nlohmann::json;

namespace {

/// A page's numbers may be of any kind. What is no index ends the handling.
size_t ToIndex(const json& value) {
    constexpr double largest = 9007199254740992; // each whole number up to it is exact
    const double number = value.is_number() ? value.get<double>() : -1;
    if (!(number >= 0 && number <= largest)) throw std::invalid_argument("no index");
    return size_t(number);
}

std::string TextOr(const json& object, const char* member, std::string otherwise) {
    const auto found = object.find(member);
    return found == object.end() ? otherwise : found->get<std::string>();
}

/// The preset's file. False: it couldn't be written.
bool SetFile(const json& request, CPresetInfo& preset) {
    const std::string file = TextOr(request, "file", "");
    if (file.empty()) return true;
    FM::KCStPath path(file.c_str(), true);
    if (file == "Cloud") { // the page has the preset, and no file
        path = {};
        if (request.contains("PresetFile")) {
            path = FM::KCStPath(eLocalDomain, eKelvoSharedUserDataFolder, "tempSearchRackPreset.xps");
            if (FM::ReplaceFile(path, request["PresetFile"].get<std::string>()) != eNoErr) return false;
        }
    }
    static_cast<FM::KCStPath&>(preset) = path;
    return true;
}

struct KSMenuItems : std::vector<KCPopupMenuItemData*> {
    ~KSMenuItems() {
        for (KCPopupMenuItemData* item : *this) delete item;
    }
};

} // namespace

// ---- Loading ----

void KCAlgorithmBrowser::HandleLoadPresetFromBrowser(json& request, json& response) {
    {
        const KCAlgorithmLocker lock(m_Alg);
        m_Alg.HandlePresetsInputFromBrowserSelf(request);
    }
    CPresetInfo preset;
    const bool hasFile = SetFile(request, preset);
    preset.SetPresetName(TextOr(request, "preset", TextOr(request, "PresetName", "")).c_str());
    const std::string action = TextOr(request, "presetAction", "");
    preset.SetPresetAction(action.c_str());
    if (request.contains("presetAction") && request.contains("presetActionItemType"))
        preset.SetChosenMenuItemType(
            EMenuItemType(std::min<size_t>(ToIndex(request["presetActionItemType"]), 255)));
    if (preset.GetPresetName().empty()) return;
    preset.m_Format = eFormatXMLFile;
    preset.m_Section = preset.m_LoadMenuSection =
        CPresetInfo::ConvertCategoryTypeToPresetSection(request.at("categoryType").get<std::string>());
    if (request.contains("group")) preset.SetGroupType(request["group"].get<std::string>().c_str());
    if (request.contains("index")) preset.SetPresetIndex(ToIndex(request["index"]));

    const CPublicAlg alg(&m_Alg);
    const KCAlgorithmWatch watch(m_Alg);
    const KCFixedString<127> name = preset.GetPresetName(), group = preset.GetGroupType();
    if (const CPresetsManager* presets = m_Alg.GetPresetsManager()) presets->CompleteFromList(alg, preset);
    int error = eGenericErr;
    if (hasFile && CPresetAPI::ReadDefaultPresetFromFile(alg, preset)) {
        if (request.contains("group")) preset.SetGroupType(group.c_str()); // as lists show it
        if (CPresetsManager* presets = m_Alg.GetPresetsManager()) {
            KSMenuItems blocks;
            // The plug-in names the parts. As in the menu, a user's whole preset comes with all of its data.
            if (preset.IsFromFactoryOrDynamicFactorySections() || preset.IsChosenInPart())
                CPresetAPI::EditPresetSpecificInfo(alg, preset, blocks);
            error =
                presets->LoadMenu_HandlePresetPerItemType(alg, preset.GetChosenMenuItemType(), &preset,
                                                          KCFixedString<255>(action.c_str()), false, {}, {});
            if (watch.IsGone()) return; // while a question was open
            if (presets->WasPresetLoaded()) UpdateUndoRedoEventsFromPresetBrowser();
        }
    }
    const KCFixedString<127> status =
        KCFixedString<127>("preset ")
        << name
        << (error ? " was not loaded, since the plugin is not compatible or an error had occurred."
                  : " was loaded successfully.");
    response["status"] = status.c_str();
    const KCAlgorithmLocker lock(m_Alg);
    m_Alg.HandleLoadPresetFromBrowserSelf(request, response);
}

int KCAlgorithmBrowser::HandleLoadFactoryOrUserDefaultPreset() {
    const KCAlgorithmLocker lock(m_Alg); // to the end: the host may delete this when it hears
    constexpr std::string_view defaults[] = {"default", "start me up", "full reset"};
    const CPublicAlg alg(&m_Alg);
    if (!alg.AllowLoadPresetToPlugin()) return eNoErr; // as for each preset
    CPresetsManager* presets = m_Alg.GetPresetsManager();
    if (!presets) return ResetParams(), eNoErr;
    presets->BeginAction();
    int error = presets->LoadDefaultPreset(alg);
    // What the plug-in has loaded in part is a step, too.
    const auto hasFailed = [&] { return error != eNoErr && !presets->WasPresetLoaded(); };
    if (hasFailed()) {
        KCFixedString<127> name;
        presets->GetFactoryPresetName(0, name);
        name.to_lower();
        const auto isBegin = [&](std::string_view begin) { return name.view().starts_with(begin); };
        if (!std::ranges::any_of(defaults, isBegin)) return ResetParams(), eNoErr;
        error = m_Alg.LoadFactoryPresetByIndex(0);
        if (hasFailed()) return error;
    }
    UpdateUndoRedoEventsFromPresetBrowser();
    return error;
}

void KCAlgorithmBrowser::ResetParams() {
    if (CStandardGUI_X* gui = m_Alg.GetGUIPtr("Primary")) gui->BeginUndoStep();
    {
        const KCAlgorithmLocker lock(m_Alg);
        const EPluginSetup setup = m_Alg.GetActiveSetup();
        m_Alg.SetUpdateAlgRequired();
        for (size_t id = 0; id < m_Alg.m_Params.size(); ++id) {
            sCONTROL_PARAM& param = m_Alg.m_Params[id];
            if (param.dRealWorld[setup] == param.dResetRealWorld) continue;
            param.ResetRealWorldAndUpdate(setup);
            m_Alg.NotifyPresetModified(id); // in both setups, if they share it
        }
        if (KCLinkGroups* groups = m_Alg.GetLinkGroupsObject()) groups->AtUpdateAlg();
        m_Alg.UpdateControlsFromParams(setup); // the host hears of them, as of a preset's
    }
    CPresetInfo none;
    if (CPresetsManager* presets = m_Alg.GetPresetsManager())
        presets->UpdatePluginSetup(CPublicAlg(&m_Alg), none);
    m_Alg.SetSetupName(none.GetPresetName());
    m_Alg.UpdateDSPCoefs(true);
    m_Alg.SetPresetModified(false);
    if (CStandardGUI_X* gui = m_Alg.GetGUIPtr("Primary")) gui->System_ExecuteReset();
}

void KCAlgorithmBrowser::UpdateUndoRedoEventsFromPresetBrowser() {
    CStandardGUI_X* gui = m_Alg.GetGUIPtr("Primary");
    CPresetsManager* presets = m_Alg.GetPresetsManager();
    if (gui && presets)
        gui->PostLoadMenu(presets);
    else
        m_Alg.UpdateDSPCoefs(true);
}

void KCAlgorithmBrowser::HandleSelectedPresetFromBrowser(json& response) {
    const CPresetsManager* presets = m_Alg.GetPresetsManager();
    if (!presets) return;
    const KCAlgorithmLocker lock(m_Alg);
    const CPresetInfo& preset = presets->GetCurrentPreset();
    const std::string name = preset.GetPresetName().c_str();
    response["results"] = {{{"presetPath", preset.GetNativePathString().c_str()},
                            {"presetName", preset.GetPresetAction().empty() ? name : name + "..."},
                            {"category", preset.GetPresetCategoryType()},
                            {"group", preset.GetGroupType().c_str()},
                            {"presetAction", preset.GetPresetAction().c_str()}}};
}

// ---- Saving and deleting ----

int KCAlgorithmBrowser::HandleSavePresetFromBrowser(json& request) {
    CPresetsManager* presets = m_Alg.GetPresetsManager();
    return presets ? presets->SavePresetFromHTML(CPublicAlg(&m_Alg), request) : eGenericErr;
}

int KCAlgorithmBrowser::HandleDeletePresetFromBrowser(json& request, json& response) {
    const json list = request.value("preset", json());
    // The last one of a file is renamed once the others have gone, and records follow.
    std::vector<CPresetInfo> chosen(list.size());
    for (size_t i = 0; i < list.size(); ++i) {
        const json& element = list.at(i); // for anything but an array the handling ends
        CPresetInfo& preset = chosen[i];
        for (const char* member : {"presetName", "filePath", "categoryType", "group", "presetAction"})
            if (!element.at(member).is_string()) throw std::invalid_argument("no text");
        static_cast<FM::KCStPath&>(preset) =
            FM::KCStPath(element["filePath"].get<std::string>().c_str(), true);
        preset.SetPresetName(element["presetName"].get<std::string>().c_str());
        preset.SetGroupType(element["group"].get<std::string>().c_str());
        preset.m_Format = eFormatXMLFile;
        const std::string category = element["categoryType"];
        if (CPresetsManager* presets = m_Alg.GetPresetsManager()) {
            switch (presets->GetCategoryEnumFromString(category.c_str())) {
            case eCategoryUser: preset.m_Section = eSectionUser; break;
            case eCategoryExternalFile: preset.m_Section = eSectionExternalFile; break;
            default: break;
            }
            presets->CompleteFromList(CPublicAlg(&m_Alg), preset);
        }
    }
    int result = 0;
    const KCAlgorithmWatch watch(m_Alg); // each one asks the user
    for (size_t i = 0; i < list.size() && !watch.IsGone(); ++i) {
        if (CPresetsManager* presets = m_Alg.GetPresetsManager())
            result = presets->LoadMenu_DeletePreset(CPublicAlg(&m_Alg), &chosen[i], false);
        for (const char* member : {"presetName", "categoryType", "group", "presetAction"})
            response[member] = list[i][member];
    }
    return result;
}

// ---- The menu of preferences ----

void KCAlgorithmBrowser::CreatePreferencesPopupMenu(int page, const json& request, json& response) {
    const bool isDefault = request.at("is_browser_default").at(0).get<std::string>() == "YES";
    const auto titles = request.at("menu_items").get<std::vector<std::string>>();
    KCPoint2D<short> mouse;
    Utils::GetCursorPos(mouse);
    const CPublicAlg alg(&m_Alg);
    CPresetsManager* presets = m_Alg.GetPresetsManager();
    KCPopupMenuData menu;
    for (const std::string& title : titles) {
        const KCAlgorithmLocker lock(m_Alg);
        if (title == "Save") {
            if (presets)
                presets->MakeMenu_DefaultSavePopupItem(menu.GetRootMenu(), KCMenuCreationOptions(14));
            continue;
        }
        const bool isSeparator = title == "separator";
        auto item = std::make_unique<KCPopupMenuItemData>(isSeparator ? KCPopupMenuItemData::eSeparator
                                                                      : KCPopupMenuItemData::eMenuItem,
                                                          isSeparator ? "" : title.c_str());
        if (title == "Paste") {
            FM::KCStPath clipboard;
            const bool hasPreset =
                presets &&
                !presets->CreatePathToClipboardPresetFile(alg, clipboard, "Preset-Clipboard.yps") &&
                clipboard.IsFile(false);
            item->SetFlags(eItemDisabled, !hasPreset);
        } else if (title == "Open Browser by Default") {
            item->SetFlags(eItemChecked, isDefault);
        } else if (title == "Close folder") {
            if (!presets || !presets->GetUserExternalPresetsPath().IsExist()) continue;
            item->GetTitle() = KCFixedString<255>("Close - ")
                               << presets->GetUserExternalPresetsPath().GetLeaf();
        }
        menu.InsertToRootMenu(item.release());
    }

    KCPopupMenu popup(m_Alg.ResourceContainer(), 0);
    if (popup.CreatePopUpMenu(menu, 3502, -1, m_Alg.GetMenuCustomization()) != eNoErr) return;
    const CStandardGUI_X* gui = m_Alg.GetGUIPtr("Primary");
    KCHtmlManager* pages = gui ? gui->GetHTMLManagerPtr() : nullptr;
    KCMenuItemInfo chosen;
    const int result = popup.ActivatePopupMenu(gui ? gui->GetPluginView() : nullptr, mouse, 1.0, {}, chosen,
                                               false, pages ? pages->GetHTMLNativeView(page) : nullptr);
    const auto* item = result ? nullptr : static_cast<const KCPopupMenuItemData*>(chosen.GetUserData());
    response["results"] = {
        {{"selectedAction", item ? item->GetTitle().c_str() : ""}, {"isBrowserDefault", isDefault}}};
}
