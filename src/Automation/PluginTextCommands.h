#pragma once

// The functions behind the table of PluginTextCommandHandler.cpp. Whatever a command does with a window runs
// on the window's thread, under the instance's lock.

#include "Automation/TextCommandHandler.h"
#include "Core/MemObj.h"

#include <functional>

class CStandardGUI_X;
class cALGORITHM;

namespace kvKelvoV13_1_0_186 {

class KCPluginRedisReporter;

namespace TextCommands {

#define KELVO_TEXT_COMMAND(Name)                                                                             \
    int Name(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output)

// Presets, setups and undo
KELVO_TEXT_COMMAND(LoadPreset);
KELVO_TEXT_COMMAND(GetCurrentPreset);
KELVO_TEXT_COMMAND(SavePreset);
KELVO_TEXT_COMMAND(SavePresetByName);
KELVO_TEXT_COMMAND(LoadNextOrPreviousPreset);
KELVO_TEXT_COMMAND(ChangeActiveSetup);
KELVO_TEXT_COMMAND(CopySetup);
KELVO_TEXT_COMMAND(RecordUndo);
KELVO_TEXT_COMMAND(GetNumberOfEvents);

// Controls, and the selection in the main window
KELVO_TEXT_COMMAND(SetControllerValue);
KELVO_TEXT_COMMAND(SetControllerValueByName);
KELVO_TEXT_COMMAND(ResetControllerValueByName);
KELVO_TEXT_COMMAND(SetSkin);
KELVO_TEXT_COMMAND(SetScalingFactor);
KELVO_TEXT_COMMAND(DeselectAllControls);
KELVO_TEXT_COMMAND(GetSelectedControl);
KELVO_TEXT_COMMAND(SetSelectedControl);
KELVO_TEXT_COMMAND(SetAssignMode);
KELVO_TEXT_COMMAND(GetControlLocationByIndex);
KELVO_TEXT_COMMAND(GetControlLocationByName);

// Reports, values, and what the plug-in does itself
KELVO_TEXT_COMMAND(ReportParams);
KELVO_TEXT_COMMAND(ReportControls);
KELVO_TEXT_COMMAND(GetPluginValue);
KELVO_TEXT_COMMAND(GetGraph);
KELVO_TEXT_COMMAND(GetChildren);
KELVO_TEXT_COMMAND(GetMenu);
KELVO_TEXT_COMMAND(SetMenuSelection);
KELVO_TEXT_COMMAND(RescanPlugins);
KELVO_TEXT_COMMAND(HandleChainCommand);

#undef KELVO_TEXT_COMMAND

/// Null unless it is connected.
KCPluginRedisReporter* GetValidReporter(const cALGORITHM& alg);

/// What a command does with a window. It may outlive the command, so it owns what it uses.
using KTGUIWork = std::function<int(CStandardGUI_X& gui, Utils::KCStMemObj& answer)>;
/// Runs the work on the window's thread and answers with its result, `noGUI` without such a window, or
/// kNoPrimaryGUI when its thread is busy for a second, or the caller holds the instance's lock: then the work
/// isn't done. The answer replaces the output when the work has written one.
int DoInGUI(cALGORITHM& alg, const char* name, Utils::KCStMemObj* output, int noGUI, KTGUIWork work);

} // namespace TextCommands
} // namespace kvKelvoV13_1_0_186
