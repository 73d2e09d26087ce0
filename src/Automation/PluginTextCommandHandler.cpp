#include "Automation/PluginTextCommandHandler.h"

#include "Algorithm/Algorithm.h"
#include "Algorithm/PluginBrowsersRegisterManager.h"
#include "Automation/PluginRedisReporter.h"
#include "Automation/PluginTextCommands.h"
#include "GUI/Frame/StandardGUI.h"

#include <atomic>
#include <stdexcept>

namespace kvKelvoV13_1_0_186 {

KCPluginTextCommandHandler::KCPluginTextCommandHandler(cALGORITHM* alg) : m_Alg(alg) { BuildCommandTable(); }

Redis::KCKelvoRedisReporter* KCPluginTextCommandHandler::GetRedisReporter() {
    return m_Alg->GetRedisReporter();
}

namespace {

using namespace TextCommands;

template <auto Command>
int Run(KCKelvoTextCommandHandler* handler, const YAML::Node& message, Utils::KCStMemObj* output) {
    cALGORITHM& alg = static_cast<KCPluginTextCommandHandler*>(handler)->GetAlg();
    const KCAlgorithmWatch watch(alg);
    const int result = Command(alg, message, output);
    if (watch.IsGone()) throw std::runtime_error("the host has ended the plug-in"); // and its handler
    return result;
}

constexpr struct {
    const char* name;
    TextCommandFunc function;
    const char* help;
} kCommands[] = {
    {"load-preset", Run<LoadPreset>,
     "Load a preset to the plugin.\nExample: \"{command: load-preset, input: {path: /a/b/c/preset.xps}, "
     "return-value: {list-right: kv:load-preset-command results}}\". The manual says what \"output\" and "
     "\"return-value\" may hold."},
    {"load-preset-mainThread", Run<HandleChainCommand>,
     "Load a preset to the plugin.\nExample: \"{command: load-preset-mainThread, input: {path: "
     "/a/b/c/preset.xps}, return-value: {list-right: kv:load-preset-command results}}\". The manual says "
     "what \"output\" and \"return-value\" may hold."},
    {"get-current-preset", Run<GetCurrentPreset>,
     "Return current loaded preset name.\nExample: \"{command: get-current-preset, output: {publish: "
     "result_channel}}\""},
    {"save-preset", Run<SavePreset>,
     "Save a preset from the plugin.\nExample: \"{command: save-preset, output: {path: /a/b/c/preset.xps}, "
     "return-value: {list-right: kv:save-preset-command results}}\". The manual says what \"output\" and "
     "\"return-value\" may hold."},
    {"save-preset-byName", Run<SavePresetByName>,
     "Save a preset from the plugin.\nExample: \"{command: save-preset, output: {path: /a/b/c/preset.xps}, "
     "return-value: {list-right: kv:save-preset-command results}}\". The manual says what \"output\" and "
     "\"return-value\" may hold."},
    {"report-params", Run<ReportParams>,
     "Report the plugin's params to redis. Params will appear under a hash keys such as "
     "kv:active_plugins:Brask Amp Stereo:13:params:... Output can be sorted by id or name.\nExample: "
     "\"{command: report-params, sort: name}\"."},
    {"set-controller-value", Run<SetControllerValue>,
     "Set the value of a specific plugin controller.\nExample: \"{command: set-controller-value, controller: "
     "17, value: 12.36}\","},
    {"set-controller-value-by-name-state", Run<SetControllerValueByName>,
     "Set the value of a specific plugin controller using it's name in GUI XML as an identifier.\nExample: "
     "\"{command: set-controller-value-by-name, controller: 'Output Gain', value: 1000}\","},
    {"set-scaling-factor-for-gui", Run<SetScalingFactor>,
     "Set scaling factor for a specific GUI.\nExample: \"{command: set-scaling-factor-for-gui, gui: "
     "'Primary', scaling: 1.25}\","},
    {"set-controller-value-by-name-real-world", Run<SetControllerValueByName>,
     "Set the value of a specific plugin controller using it's name in GUI XML as an identifier.\nExample: "
     "\"{command: set-controller-value-by-name, controller: 'Output Gain', value: 1000}\","},
    {"reset-controller-value-by-name", Run<ResetControllerValueByName>,
     "Set the value of a specific plugin controller using it's name in GUI XML as an identifier.\nExample: "
     "\"{command: set-controller-value-by-name, controller: 'Output Gain', value: 1000}\","},
    {"change-active-setup", Run<ChangeActiveSetup>,
     "Change the active setup of the plugin to either A, B or toggle to the next one.\nExample: \"{command: "
     "change-active-setup, setup: A}\", values for setup section can be either A, B or Toggle"},
    {"record-undo", Run<RecordUndo>, "Record an undo event.\nExample: \"{command: record-undo}\""},
    {"report-controls", Run<ReportControls>,
     "Report the plugin's controls to redis. Controls will appear under a hash keys such as "
     "kv:active_plugins:Brask Amp Stereo:13:controls:automation|gui:....\nExample: \"{command: "
     "report-controls, which: auto, sort-by: name}\", values for which section can be either auto, or gui, "
     "values for sort section can be name or id"},
    {"add-child-plugin", Run<HandleChainCommand>,
     "Insert child plugis to chainer's slot.\nExample: \"{command: add-child-plugin, slot: 1}\""},
    {"remove-child-plugin", Run<HandleChainCommand>,
     "Remove child plugin from chainer's slot.\nExample: \"{command: remove-child-plugin, slot: 1}\""},
    {"move-child-plugin", Run<HandleChainCommand>,
     "Move child plugin from slot to slot.\nExample: \"{command: move-child-plugin, src_slot: 1, dst_slot: "
     "3}\""},
    {"enable-child-plugin", Run<HandleChainCommand>,
     "Enable child plugin.\nExample: \"{command: enable-child-plugin, slot: 1}\""},
    {"disable-child-plugin", Run<HandleChainCommand>,
     "Disable child plugin.\nExample: \"{command: disable-child-plugin, src_slot: 1}\""},
    {"select-child-plugin", Run<HandleChainCommand>,
     "Select child plugin and show it's GUI.\nExample: \"{command: disable-child-plugin, src_slot: 1}\""},
    {"hide-child-plugin", Run<HandleChainCommand>,
     "Hides child's plugin GUI.\nExample: \"{command: disable-child-plugin, src_slot: 1}\""},
    {"toggle-offload", Run<HandleChainCommand>,
     "Toggle from Native to OV instance.\nExample: \"{command: disable-child-plugin, src_slot: 1}\""},
    {"plugin-value", Run<GetPluginValue>,
     "Get an internal value of the plugin.\nExample: \"{command: plugin-value, key: params:18:realworld}\" "
     "for a list of available keys call \"{command: plugin-value, key: keys}\""},
    {"deselect-all-controls", Run<DeselectAllControls>,
     "DeSelects all controls in plugin.\nExample: \"{command: deselect-all-controls, guiName: Primary}\""},
    {"get-children-subcomp-and-alg", Run<GetChildren>,
     "Get all children subcomps and algs.\nExample: \"{command: get-children-subcomp-and-alg}\""},
    {"copy-setup", Run<CopySetup>,
     "Copy current active setup to the other one.\nExample: \"{command: copy-setup}\""},
    {"load-next-or-prev-preset", Run<LoadNextOrPreviousPreset>,
     "Load the plugin's next or previous preset.\nExample: \"{command: load-next-or-prev-preset, direction: "
     "prev}\", values for direction section can be either prev or next; if no direction is given - default "
     "behavior is to load next preset"},
    {"copy-child-plugin", Run<HandleChainCommand>,
     "Copy child's plugin GUI.\nExample: \"{command: copy-child-plugin, slot: 1}\""},
    {"paste-child-plugin", Run<HandleChainCommand>,
     "Paste child's plugin GUI.\nExample: \"{command: paste-child-plugin, slot: 2}\""},
    {"get-selected-control", Run<GetSelectedControl>,
     "Get the current selected controls.\nExample: \"{command: get-selected-control})\""},
    {"set-selected-control", Run<SetSelectedControl>,
     "Copy current active setup to the other one.\nExample: \"{command: set-selected-control, to-do: select, "
     "controller: 30})\"\""},
    {"bypass-child-plugin", Run<HandleChainCommand>,
     "Enable/Disable bypass child's plugin GUI.\nExample: \"{command: bypass-child-plugin, slot: 1, status: "
     "bypass}\""},
    {"get-number-of-events", Run<GetNumberOfEvents>,
     "Enable/Disable bypass child's plugin GUI.\nExample: \"{command: bypass-child-plugin, slot: 1, status: "
     "bypass}\""},
    {"get-graph-from-child-plugin", Run<GetGraph>,
     "Retrieve graph data from a plugin instance control by param.\nExample: \"{command: "
     "get-graph-from-child-plugin, controller: 24, param: 66}\""},
    {"get-menu-by-param", Run<GetMenu>,
     "Get child's plugin menu by param.\nExample: \"{{command: get-menu, param: 0}\""},
    {"set-menu-selection-by-param", Run<SetMenuSelection>,
     "Set child's plugin menu selection by param.\nExample: \"{{command: get-menu, param: 0, "
     "param-selection: 1000}\""},
    {"rescan-plugins", Run<RescanPlugins>,
     "Rescan KPAPI plugins.\nExample: \"{command: rescan-plugins, index: 6}\""},
    {"assign-mode", Run<SetAssignMode>,
     "Change GUI state to receive assignment.\nExample: \"{command: assign-mode, mode: true}\""},
    {"assign-control-to-macro", Run<HandleChainCommand>,
     "Assign control to macro.\nExample: \"{command: assign-control-to-macro, macro: 0, controller: 30, "
     "slot: 1}\""},
    {"remove-control-from-macro", Run<HandleChainCommand>,
     "Remove control from macro.\nExample: \"{command: remove-control-from-macro, macro: 0, controller: 30, "
     "slot: 1}\""},
    {"get-controlLocation-byIndex", Run<GetControlLocationByIndex>,
     "get control exact location by index.\nExample: \"{'command': 'get-controlLocation-byIndex', 'input': "
     "{'controllerIndex': '1'}"},
    {"get-controlLocation-byName", Run<GetControlLocationByName>,
     "get control exact location by index.\nExample: \"{'command': 'get-controlRect-byIndex', 'input': "
     "{'controllerName': 'Output'}"},
    {"set-skin", Run<SetSkin>,
     "Set skin for plugin, using the control name in gui.xml as an identifier and the skin name from "
     "skin.xml.\nExample: \"{command: set-skin, control_name: Skin, skin: Default\""},
};

} // namespace

void KCPluginTextCommandHandler::BuildCommandTable() {
    AddBaseCommands();
    SetName("KCPluginTextCommandHandler");
    for (const auto& [name, function, help] : kCommands) AddCommand(name, function, help);
}

// What the commands have in common

namespace TextCommands {

KCPluginRedisReporter* GetValidReporter(const cALGORITHM& alg) {
    KCPluginRedisReporter* reporter = alg.GetRedisReporter();
    return reporter && reporter->IsValid() ? reporter : nullptr;
}

int DoInGUI(cALGORITHM& alg, const char* name, Utils::KCStMemObj* output, int noGUI, KTGUIWork work) {
    struct KSDone {
        std::atomic<bool> isTaken = false; ///< by the window's thread, or by a caller who gives up
        int result = 0;
        Utils::KCStMemObj answer;
    };
    const auto done = std::make_shared<KSDone>();
    const std::chrono::seconds limit(alg.IsLockedByMe() ? 0 : 1); // the window's thread needs the lock
    std::future<void> end;
    if (!alg.TryLockAlg(1000)) return kNoPrimaryGUI; // a page's dialog holds it
    {
        const KCAlgorithmLocker lock(alg, std::adopt_lock); // the window stays until it has the work
        CStandardGUI_X* gui = alg.GetGUIPtr(name);
        if (!gui) return noGUI;
        end = gui->PostToGUIThread([gui, done, work = std::move(work)] {
            if (!gui->GetAlg()) return; // its instance has gone first
            const KCAlgorithmLocker lock(*gui->GetAlg());
            if (!done->isTaken.exchange(true)) done->result = work(*gui, done->answer);
        });
    }
    if (end.wait_for(limit) != std::future_status::ready && !done->isTaken.exchange(true))
        return kNoPrimaryGUI;
    end.get();
    if (output && done->answer.GetPtrSize() != 0) output->TakeOver(done->answer);
    return done->result;
}

} // namespace TextCommands
} // namespace kvKelvoV13_1_0_186
