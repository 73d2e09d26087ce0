#pragma once

// What the host's wrapper reaches of an instance with JSON requests. Each operation reads "params" from the
// record, writes "result", and returns 0 or an error code; most codes stand in the record too. Binary data
// and pointers travel in the record's header.
//
// An argument that is missing or of another kind throws the JSON library's type error to the caller. The
// operations for GUIs are called on the GUI's thread; "gui_name" is "Primary" unless the request has another.

#include "Export.h"

namespace kvKelvoV13_1_0_186 {

struct KCKelvoAPI3_PluginSide_RequestAndResponse;

namespace KelvoAPI3Internal {

using KTRequest = KCKelvoAPI3_PluginSide_RequestAndResponse;

// Automation controls and MIDI
KELVO_API int GetAutomationControlIndexByName(KTRequest& request);
KELVO_API int GetAutomationControlByNameHack(KTRequest& request);
KELVO_API int GetAutomationRefCons(KTRequest& request);
KELVO_API int GetAutomationControlResetState(KTRequest& request);
KELVO_API int NotifyAutomation(KTRequest& request);
KELVO_API int NotifyAutomationAllParams(KTRequest& request);
KELVO_API int GetMIDIControlID(KTRequest& request);
KELVO_API int SetMIDIControlID(KTRequest& request);
/// A `ControllerAutomationInfoVer11` for each control that the event would move.
KELVO_API int GetMIDIEventControls(KTRequest& request);

// Named values
KELVO_API int GetPluginValue_c_str(KTRequest& request);
KELVO_API int GetPluginValue_double(KTRequest& request);
KELVO_API int GetPluginValue_float(KTRequest& request);
KELVO_API int SetPluginValue_bool(KTRequest& request);
KELVO_API int SetPluginValue_c_str(KTRequest& request);
KELVO_API int SetPluginValue_double(KTRequest& request);
KELVO_API int SetRedisKeyValue(KTRequest& request);

// The host's state
KELVO_API int SetNoiseRatio(KTRequest& request);
KELVO_API int SetCanControlDAWMixer(KTRequest& request);
KELVO_API int TransportChange(KTRequest& request);
KELVO_API int UpdateHostTrackState(KTRequest& request);

// GUIs
KELVO_API int FileDragOver(KTRequest& request);
KELVO_API int FileDrop(KTRequest& request);
KELVO_API int GetGuiControlPtrByNameHack(KTRequest& request);
KELVO_API int GetPressedToolbarButtonHack(KTRequest& request);
KELVO_API int GetGuiLimitRectByIndex(KTRequest& request);
KELVO_API int InsideWhichControl(KTRequest& request);
KELVO_API int IsSupportContentScale(KTRequest& request);
KELVO_API int IsToolbarControlUnderPoint(KTRequest& request);
KELVO_API int SetViewRect(KTRequest& request);
KELVO_API int UpdateDPIScalingFactor(KTRequest& request);

// Presets
KELVO_API int GetCurrentPresetInfoHack(KTRequest& request);
KELVO_API int SetCurrentPresetInfoHack(KTRequest& request);
KELVO_API int LoadControlsFromPresetHack(KTRequest& request);
KELVO_API int PreparePresetChunkHack(KTRequest& request);
KELVO_API int GetPresetCompatibleSubComps(KTRequest& request);

} // namespace KelvoAPI3Internal
} // namespace kvKelvoV13_1_0_186
