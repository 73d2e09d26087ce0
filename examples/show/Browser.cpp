/*
 * Shows the plug-in's preset page beside its window and, when no server connection is verified,
 * answers the page's requests for lists from within the process. OpenBrowser installs Answer as
 * the page's callback before it shows the page. Answer recognises the list requests, has
 * ListPresets build the rows as JSON, and sends them back as a script call into the page; other
 * messages go on to the plug-in's own entry.
 */
#include "Browser.h"

#include <Algorithm/Algorithm.h>
#include <Core/JSON.h>
#include <GUI/Frame/HtmlManager.h>
#include <GUI/Toolbar/ToolbarButton.h>
#include <PluginView/Web/WebViewHost.h>
#include <Presets/PresetsManager.h>
#include <Scanner/PontelClient.h>

#include <nlohmann/json.hpp>

using nlohmann::json;

namespace {

constexpr const char* kListAction = "olp.get_presets_per_type";

/// What the local server would tell the page: a row for each preset of the category.
std::string ListPresets(cALGORITHM& plugin, const char* category) {
    using namespace Preset;
    const CPublicAlg alg(&plugin);
    CPresetsManager& manager = *plugin.GetPresetsManager();
    json places, rows = json::array();
    plugin.GetPresetsLocationPerCategory(places);
    KSOwnedPresets presets;
    // A category without an entry gives an empty array, so the page still gets an answer, with no
    // rows.
    for (const std::string place : places["results"][0].value(category, json::array())) {
        CPresetsFileInfo file(FM::KCStPath(place.c_str(), true));
        file.m_Section = eSectionExternalFile;
        file.m_Format = eFormatXMLFile;
        file.IsFolder() ? manager.GetPresetsFromPath(presets, file, alg, false, true)
                        : manager.MenuPresetsFile_LoadPresets(alg, presets, file);
    }
    // The last two columns are a flag, 1 for separators and titles, and the row's index: size() is
    // read before the row is added, so the first gets 0.
    for (const CPresetInfo* preset : presets)
        rows.push_back({"", "", preset->GetPresetName().c_str(), preset->GetNativePathString().c_str(),
                        category, "", preset->GetGroupType().c_str(), "", "", 0,
                        preset->IsSeperator() || preset->IsDummyTitle() ? 1 : 0, rows.size()});
    return WriteJSON({{"action", kListAction}, {"results", rows}});
}

/// Gets what the page says: it asks for its lists whenever presets were saved or deleted.
int Answer(int64_t context, const std::string& message, std::string& result) {
    auto& plugin = *reinterpret_cast<cALGORITHM*>(context);
    const json request = ReadJSON(message);
    // The whole request must match: an extra field or a second argument sends it to the plug-in's
    // entry below.
    for (const char* category : {"Factory", "User"})
        if (request == json{{"action", kListAction}, {"args", json::array({category})}})
            return plugin.GetGUIPtr("Primary")->GetHTMLManagerPtr()->SendExecuteJavaScript(
                ePresetBrowserHtml, ListPresets(plugin, category), true);
    return cALGORITHM::browser_local_search_entry(context, message, result);
}

} // namespace

void OpenBrowser(cALGORITHM& plugin, CStandardGUI_X& gui) {
    KCHtmlManager* const pages = gui.GetHTMLManagerPtr();
    const X_CToolbarButton* const button = gui.GetToolBarControl(KCFixedString<31>("Preset"));
    if (!pages || !button || !pages->IsHTMLResourceValid(ePresetBrowserHtml) ||
        !PluginViewManager::webview_valid())
        return;
    if (!plugin.GetPonteleer().verify_connection()) pages->SetJavaScriptCallback(ePresetBrowserHtml, Answer);
    const KURect<short>& place = button->GetDrawableRect(); // the page comes beside it, less the offset
    KURect<short> window;
    gui.GetViewRect(window);
    // A button whose right edge is at 120 in a window 800 wide gives x = -680, before scaling.
    KCPoint2D<short> offset(short(place.right - window.Width()), place.top);
    pages->ShowHTML(ePresetBrowserHtml, {}, offset.Scale(gui.GetGuiScalingFactor()));
    pages->SetHTMLPinMode(ePresetBrowserHtml, true); // it stays when a preset is chosen
}
