/*
 * Opens the preset browser, a web page, beside the toolbar's "Preset" button. OpenBrowser does
 * nothing unless the page manager, the button, the page's resource and a web view are all there.
 * It shows and pins the page, and if the plug-in's connection can't be verified, it sends the page
 * the list that ListFactoryPresets builds as JSON text.
 */
#include "Browser.h"

#include <Algorithm/Algorithm.h>
#include <GUI/Frame/HtmlManager.h>
#include <GUI/Toolbar/ToolbarButton.h>
#include <PluginView/Web/WebViewHost.h>
#include <Presets/PresetsManager.h>
#include <Scanner/PontelClient.h>

#include <nlohmann/json.hpp>

using nlohmann::json;

namespace {

/// What the local server would tell the page: a row for each preset.
std::string ListFactoryPresets(cALGORITHM& plugin) {
    json places, rows = json::array();
    plugin.GetPresetsLocationPerCategory(places);
    // Without such a place the rows get an empty text.
    const std::string file = places.value("/results/0/Factory/0"_json_pointer, "");
    KCFixedString<127> name;
    // The first index that gives anything but 0 ends the list.
    for (size_t i = 0; plugin.GetPresetsManager()->GetFactoryPresetName(i, name) == 0; ++i)
        rows.push_back(json::array({"", "", name.c_str(), file, "Factory", "", "", "", "", 0, 0, i}));
    return json{{"action", "olp.get_presets_per_type"}, {"results", rows}}.dump(
        -1, ' ', false, json::error_handler_t::replace);
}

} // namespace

void OpenBrowser(cALGORITHM& plugin, CStandardGUI_X& gui) {
    KCHtmlManager* const pages = gui.GetHTMLManagerPtr();
    const X_CToolbarButton* const button = gui.GetToolBarControl(KCFixedString<31>("Preset"));
    if (!pages || !button || !pages->IsHTMLResourceValid(ePresetBrowserHtml) ||
        !PluginViewManager::webview_valid())
        return;
    const KURect<short>& place = button->GetDrawableRect(); // the page comes beside it, less the offset
    pages->ShowHTML(ePresetBrowserHtml, {}, {place.right, place.top});
    pages->SetHTMLPinMode(ePresetBrowserHtml, true); // it stays when a preset is chosen
    if (!plugin.GetPonteleer().verify_connection())
        pages->SendExecuteJavaScript(ePresetBrowserHtml, ListFactoryPresets(plugin), true);
}
