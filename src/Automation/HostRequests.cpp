#include "Automation/HostRequests.h"

#include "Algorithm/Algorithm.h"
#include "Automation/AutomationControl.h"
#include "Automation/AutomationInfo.h"
#include "Automation/HostRequestRecord.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Frame/StandardGUI.h"
#include "Presets/PresetsManager.h"

#include <cstring>

namespace kvKelvoV13_1_0_186::KelvoAPI3Internal {

namespace {

// Arguments and answers

template <class T> T GetParam(KTRequest& request, const char* name) {
    return request.m_Request["params"][name].get<T>();
}
int GetIntParam(KTRequest& request, const char* name) { return GetParam<int>(request, name); }
double GetDoubleParam(KTRequest& request, const char* name) { return GetParam<double>(request, name); }
bool GetBoolParam(KTRequest& request, const char* name) { return GetParam<bool>(request, name); }
std::string GetStringParam(KTRequest& request, const char* name) {
    return GetParam<std::string>(request, name);
}
void GetOptionalStringParam(KTRequest& request, const char* name, KCFixedStringBase& out) {
    const nlohmann::json& params = request.m_Request["params"];
    if (params.is_object() && params.contains(name)) out = params[name].get<std::string>().c_str();
}

/// Returns the code, which is recorded unless it is 0.
int SetRequestError(KTRequest& request, int code, const char* text) {
    if (code == 0) return 0;
    request.m_Header->m_Error = code;
    request.m_ErrorText = text;
    return code;
}
/// With the usual text; `function` is the operation's name.
int ReturnError(KTRequest& request, int code, const char* function) {
    return SetRequestError(request, code, KCFixedString<255>(function, " returned error").c_str());
}

template <class T> int Answer(KTRequest& request, const char* name, const T& value) {
    request.m_Response["result"][name] = value;
    return 0;
}

/// Hands the instance to the work, whose result is only returned.
template <class Work> int InAlg(KTRequest& request, const char* function, const Work& work) {
    const PluginInstance* instance = request.m_Header->m_Instance;
    if (!instance || !instance->m_Algorithm) return ReturnError(request, eMemNullPointer, function);
    return work(*instance->m_Algorithm);
}

CStandardGUI_X* GetGUIForRequest(KTRequest& request, const cALGORITHM& alg) {
    KCFixedString<127> name("Primary");
    GetOptionalStringParam(request, "gui_name", name);
    CStandardGUI_X* gui = alg.GetGUIPtr(name.c_str());
    return gui ? gui : alg.GetGUIPtr("Primary");
}
template <class Work> int InGUI(KTRequest& request, const char* function, const Work& work) {
    return InAlg(request, function, [&](cALGORITHM& alg) {
        CStandardGUI_X* gui = GetGUIForRequest(request, alg);
        return gui ? work(*gui) : ReturnError(request, kNoPrimaryGUI, function);
    });
}

KCPoint2D<short> GetPoint(KTRequest& request) {
    return {short(GetIntParam(request, "x")), short(GetIntParam(request, "y"))};
}

} // namespace

// Automation controls and MIDI

int GetAutomationControlIndexByName(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        KCFixedString<127> name;
        GetOptionalStringParam(request, "control_name", name);
        return Answer(request, "control_index", alg.GetAutomationControlIndexByName(name.c_str()));
    });
}

int GetAutomationControlByNameHack(KTRequest& request) {
    return InAlg(request, __func__, [&, function = __func__](cALGORITHM& alg) {
        KCFixedString<127> name;
        GetOptionalStringParam(request, "control_name", name);
        request.m_Header->m_Data = alg.GetAutomationControlByName(name.c_str());
        return ReturnError(request, request.m_Header->m_Data ? 0 : kNoSuchGUIControl, function);
    });
}

int GetAutomationRefCons(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        int64_t refCon1 = 0, refCon2 = 0;
        alg.GetAutomationRefCons(unsigned(GetIntParam(request, "control_index")), refCon1, refCon2);
        Answer(request, "refCon1", refCon1);
        return Answer(request, "refCon2", refCon2);
    });
}

int GetAutomationControlResetState(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        const unsigned index = unsigned(GetIntParam(request, "control_index"));
        return Answer(request, "reset_state", alg.GetAutomationControlResetState(index));
    });
}

int NotifyAutomation(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        alg.NotifyAutomation(size_t(GetIntParam(request, "param_index")));
        return 0;
    });
}

int NotifyAutomationAllParams(KTRequest& request) {
    return InAlg(request, __func__, [](cALGORITHM& alg) {
        alg.NotifyAutomationAllParams();
        return 0;
    });
}

int GetMIDIControlID(KTRequest& request) {
    return InAlg(request, __func__, [&, function = __func__](cALGORITHM& alg) {
        const auto* control = alg.GetAutomationControl(unsigned(GetIntParam(request, "control_index")));
        if (!control) return ReturnError(request, eControlOutOfRange, function);
        return Answer(request, "midi_control_id", control->GetMIDIControlID());
    });
}

int SetMIDIControlID(KTRequest& request) {
    return InAlg(request, __func__, [&, function = __func__](cALGORITHM& alg) {
        const int number = GetIntParam(request, "midi_control_id");
        auto* control = alg.GetAutomationControl(unsigned(GetIntParam(request, "control_index")));
        if (!control) return ReturnError(request, eControlOutOfRange, function);
        control->SetMIDIControlID(number);
        return 0;
    });
}

int GetMIDIEventControls(KTRequest& request) {
    return InAlg(request, __func__, [&, function = __func__](cALGORITHM& alg) {
        auto* event = static_cast<kvMIDI::KelvoMidiEvent*>(request.m_Header->m_Data);
        if (!event) return ReturnError(request, eMemNullPointer, function);
        std::vector<unsigned> controls;
        double value = 0;
        bool process = true;
        int error = alg.GetMIDIEventControls(*event, controls, value, process);
        if (error != 0) return ReturnError(request, error, function);
        Answer(request, "new_value", value);

        Utils::KCStMemObj& output = request.m_Header->m_Output;
        constexpr size_t size = sizeof(ControllerAutomationInfoVer11);
        output.ReservePtr(output.GetPtrSize() + controls.size() * size);
        for (size_t i = 0; i < controls.size() && error == 0; ++i) {
            ControllerAutomationInfoVer11 info;
            info.m_ControlIndex = int(controls[i]);
            error = alg.GetControlAutomationInfo(&info);
            output.Append(reinterpret_cast<const char*>(&info), size);
        }
        return ReturnError(request, error, function);
    });
}

// Named values

int GetPluginValue_c_str(KTRequest& request) {
    return InAlg(request, __func__, [&, function = __func__](cALGORITHM& alg) {
        KCFixedString<127> value; // a copy: others may change it
        return alg.GetPluginValueStrFromKeyValue(GetStringParam(request, "key").c_str(), value)
                   ? Answer(request, "value", value.c_str())
                   : ReturnError(request, eKeyNotFound, function);
    });
}

/// Into the caller's buffer when that is large enough.
template <class T>
static int AnswerNumber(KTRequest& request, cALGORITHM& alg, T (cALGORITHM::*get)(const char*, T) const) {
    const std::string key = GetStringParam(request, "key");
    if (!alg.HasPluginValue(key.c_str())) return SetRequestError(request, eKeyNotFound, "value not found");
    const T value = (alg.*get)(key.c_str(), T(0));
    const KSAPI3CallHeader& header = *request.m_Header;
    if (!header.m_Data || header.m_DataSize < sizeof value) return Answer(request, "value", value);
    std::memcpy(header.m_Data, &value, sizeof value);
    return 0;
}

int GetPluginValue_double(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        return AnswerNumber(request, alg, &cALGORITHM::GetPluginValue_double);
    });
}

int GetPluginValue_float(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        return AnswerNumber(request, alg, &cALGORITHM::GetPluginValue_float);
    });
}

int SetPluginValue_bool(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        const std::string key = GetStringParam(request, "key");
        alg.SetPluginValue_bool(key.c_str(), GetBoolParam(request, "value"));
        return 0;
    });
}

int SetPluginValue_c_str(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        const std::string key = GetStringParam(request, "key");
        alg.SetPluginValue_c_str(key.c_str(), GetStringParam(request, "value").c_str());
        return 0;
    });
}

int SetPluginValue_double(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        const std::string key = GetStringParam(request, "key");
        alg.SetPluginValue_double(key.c_str(), GetDoubleParam(request, "value"));
        return 0;
    });
}

int SetRedisKeyValue(KTRequest& request) {
    return InAlg(request, __func__, [&, function = __func__](cALGORITHM& alg) {
        const std::string key = GetStringParam(request, "key"), value = GetStringParam(request, "value");
        return ReturnError(request, alg.SetRedisKeyValue(key.c_str(), value.c_str()), function);
    });
}

// The host's state

int SetNoiseRatio(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        alg.SetNoiseRatio(GetDoubleParam(request, "noise_ratio"));
        return 0;
    });
}

int SetCanControlDAWMixer(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        SetRequestError(request, alg.SetCanControlDAWMixer(), "SetCanControlDAWMixer returned an error");
        return 0;
    });
}

int TransportChange(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        return alg.TransportChange(GetBoolParam(request, "playing"), GetBoolParam(request, "recording"),
                                   GetBoolParam(request, "cycle_active"),
                                   GetIntParam(request, "loop_start_samples"),
                                   GetIntParam(request, "loop_end_samples"));
    });
}

int UpdateHostTrackState(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        return alg.UpdateHostTrackState(GetBoolParam(request, "monitoring"));
    });
}

// GUIs

int FileDragOver(KTRequest& request) {
    return InGUI(request, __func__, [&, function = __func__](CStandardGUI_X& gui) {
        auto* event = static_cast<PluginViewManager::KCEventData*>(request.m_Header->m_Data);
        if (!event) return ReturnError(request, eMemNullPointer, function);
        bool isAccepted = false;
        const int error = gui.DoFileDragOver(event, isAccepted);
        Answer(request, "file_drag_accepted", isAccepted);
        return ReturnError(request, error, function);
    });
}

int FileDrop(KTRequest& request) {
    return InGUI(request, __func__, [&, function = __func__](CStandardGUI_X& gui) {
        auto* event = static_cast<PluginViewManager::KCEventData*>(request.m_Header->m_Data);
        return ReturnError(request, event ? gui.DoFileDrop(event) : int(eMemNullPointer), function);
    });
}

int GetGuiControlPtrByNameHack(KTRequest& request) {
    return InGUI(request, __func__, [&, function = __func__](CStandardGUI_X& gui) {
        KCFixedString<127> name;
        GetOptionalStringParam(request, "control_name", name);
        request.m_Header->m_Data = gui.GetControlPtrByName(name.c_str());
        return ReturnError(request, request.m_Header->m_Data ? 0 : kNoSuchGUIControl, function);
    });
}

int GetPressedToolbarButtonHack(KTRequest& request) {
    return InGUI(request, __func__, [&, function = __func__](CStandardGUI_X& gui) {
        request.m_Header->m_Data = gui.GetPressedToolbarButton();
        return ReturnError(request, request.m_Header->m_Data ? 0 : kNoSuchGUIControl, function);
    });
}

int GetGuiLimitRectByIndex(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        const CStandardGUI_X* gui = GetGUIForRequest(request, alg);
        if (!gui) return kNoPrimaryGUI;
        const KURect<double> rect = gui->GetLimitRect(GetIntParam(request, "limit_rect_index"));
        Answer(request, "x", rect.left);
        Answer(request, "y", rect.top);
        Answer(request, "w", rect.right - rect.left);
        return Answer(request, "h", rect.bottom - rect.top);
    });
}

int InsideWhichControl(KTRequest& request) {
    return InGUI(request, __func__, [&](CStandardGUI_X& gui) {
        const KCFixedString<127> name = gui.GetControlNameByLocation(GetPoint(request));
        cALGORITHM& alg = *request.m_Header->m_Instance->m_Algorithm;
        return Answer(request, "control_index", alg.GetAutomationControlIndexByName(name.c_str()));
    });
}

int IsSupportContentScale(KTRequest& request) {
    return InGUI(request, __func__, [&](CStandardGUI_X& gui) {
        return Answer(request, "support_content_scale", gui.IsSupportContentScale());
    });
}

int IsToolbarControlUnderPoint(KTRequest& request) {
    return InGUI(request, __func__, [&](CStandardGUI_X& gui) {
        return Answer(request, "toolbar_under_point", gui.IsToolbarControlUnderPoint(GetPoint(request)));
    });
}

int SetViewRect(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        CStandardGUI_X* gui = GetGUIForRequest(request, alg);
        const KSAPI3CallHeader& header = *request.m_Header;
        if (gui && header.m_Data && header.m_DataSize >= sizeof(KURect<short>))
            gui->SetViewRect(*static_cast<const KURect<short>*>(header.m_Data));
        return 0;
    });
}

int UpdateDPIScalingFactor(KTRequest& request) {
    return InGUI(request, __func__, [&](CStandardGUI_X& gui) {
        gui.UpdateDPIScalingFactor(GetParam<float>(request, "ScalingFactor"));
        return 0;
    });
}

// Presets

/// The presets manager, and the record of this type at the data pointer.
template <class T, class Work>
static int InPresets(KTRequest& request, const char* function, const Work& work) {
    return InAlg(request, function, [&](cALGORITHM& alg) {
        auto* record = static_cast<T*>(request.m_Header->m_Data);
        Preset::CPresetsManager* manager = alg.GetPresetsManager();
        if (!manager) return ReturnError(request, ePresetInfoNotFound, function);
        if (!record) return ReturnError(request, eMemNullPointer, function);
        return ReturnError(request, work(alg, *manager, *record), function);
    });
}

int GetCurrentPresetInfoHack(KTRequest& request) {
    return InPresets<Preset::CPresetInfo>(request, __func__,
                                          [](cALGORITHM& alg, auto& manager, auto& preset) {
                                              const KCAlgorithmLocker lock(alg);
                                              preset = manager.GetCurrentPreset();
                                              return 0;
                                          });
}

int SetCurrentPresetInfoHack(KTRequest& request) {
    return InPresets<Preset::CPresetInfo>(
        request, __func__, [](cALGORITHM& alg, auto& manager, auto& preset) {
            const KCAlgorithmLocker lock(alg); // then the host hears, and may end the plug-in
            const int error = manager.LoadPresetToPlugin(CPublicAlg(&alg), preset, true);
            if (error == eNoErr) alg.UpdateDSPCoefs(true);
            return error;
        });
}

int LoadControlsFromPresetHack(KTRequest& request) {
    return InAlg(request, __func__, [&, function = __func__](cALGORITHM& alg) {
        const EPluginSetup setup = EPluginSetup(GetIntParam(request, "setup_num"));
        auto* data = static_cast<Preset::sPresetData*>(request.m_Header->m_Data);
        return ReturnError(request,
                           data ? alg.LoadControlsFromPreset(nullptr, data, setup) : int(eMemNullPointer),
                           function);
    });
}

int PreparePresetChunkHack(KTRequest& request) {
    return InAlg(request, __func__, [&, function = __func__](cALGORITHM& alg) {
        const bool isSpecific = GetBoolParam(request, "get_specific_chunk");
        const bool isMidi = GetBoolParam(request, "is_midi");
        return ReturnError(request, alg.PreparePresetChunk(request.m_Header->m_Output, isSpecific, isMidi),
                           function);
    });
}

int GetPresetCompatibleSubComps(KTRequest& request) {
    return InAlg(request, __func__, [&](cALGORITHM& alg) {
        nlohmann::json codes = nlohmann::json::array();
        for (const KCFourCC& code : alg.GetPresetCompatibleSubComps())
            codes.push_back(FourCCToString(code).c_str());
        return Answer(request, "sub_comps", codes);
    });
}

} // namespace kvKelvoV13_1_0_186::KelvoAPI3Internal
