#pragma once

// Everything that a plug-in may override in its algorithm class and that the library itself leaves alone:
// each hook answers neutrally until a plug-in says more. Five are pure; with them an instance runs.

#include "Components/ProcessMemory.h"
#include "Core/Errors.h"
#include "Core/FixedString.h"
#include "Core/Geometry.h"
#include "Export.h"
#include "Params/NamedFunctions.h"
#include "Params/PluginSetup.h"
#include "XML/XMLable.h"

#include <nlohmann/json_fwd.hpp>

#include <string>

class CStandardGUI_X;
class KCGUIControl;
class X_CToolbarButton;
struct KSMenu;

namespace YAML {
class Emitter;
class Node;
} // namespace YAML

namespace kvKelvoV13_1_0_186 {

class KCAutomationControl;
class KCParamExtensionMeter;
class MidiParamController;
struct KSActivateTextBoxParams;
struct SProcessorSpec;

namespace FM {
class KCStPath;
}
namespace kvMIDI {
struct KelvoMidiEvent;
}
namespace KPAPI_PROCESS_MEMORY {
struct ExternStruct;
struct KelvoSoundBuf;
struct sNativeShellInfo;
} // namespace KPAPI_PROCESS_MEMORY
namespace PluginViewManager {
class KCMenuItemInfo;
}
namespace Preset {
class CPresetInfo;
struct sPresetData;
enum EQueryPresetFilter : int;
enum EReplyFromPresetFilter : int;
} // namespace Preset
namespace Utils {
class KCStMemObj;
}

/// What became of a typed text. Hooks may answer other values; they count as not translated.
enum ETranslateTextRetType : int { eTextNotTranslated = 0, eTextTranslated = 1 };

struct ValidationResult {
    enum Type : int { eNoOpinion = -1, eNotValid = 0, eValid = 1 };
};

} // namespace kvKelvoV13_1_0_186

class KELVO_API KCAlgorithmHooks : public CXMLable {
protected:
    // What every plug-in says. The caller sends and frees the buffers.

    /// A parameter has a new value. Mark it with `SetParamToUpdateFlag(param, kRefreshDisplay)`, or its
    /// display stays as it is. With link groups, call `LinkParams(param, true)`. Return the buffers that
    /// bring all that moved to the process code. Hosts hear of linked parameters after
    /// `SetNotifyOnLinkedParams(true)`.
    virtual KTBuffers* UpdateParamSelf(size_t param) = 0;
    /// The buffers of everything that changed since the last call.
    virtual KTBuffers* UpdateAlgSelf() = 0;
    /// The complete initial chain of the process code.
    virtual KTBuffers* InitAlgSelf(bool sendInit) = 0;
    /// The plug-in's own display work for a parameter; it also clears the parameter's ToUpdate.
    virtual int UpdateDisplaySelf(size_t param) = 0;
    /// Writes the process code's initial states.
    virtual bool GetInitialStatesSelf(char* states) = 0;

public:
    // Facts and services that hosts, GUIs and presets ask for. eNotImplemented: not
    // supported.
    virtual void TextBoxWasActivated(KSActivateTextBoxParams&) {}
    virtual bool IsActionPresetItem(const KCFixedStringBase&) { return false; }
    virtual int CreatePresetsMenuForSpecialPlugins(std::string&) { return 0; }
    virtual bool DoParamsMatch(size_t /*param*/, size_t /*other*/, int) { return false; }
    virtual void UpdateLoadedInitPreset(bool) {}
    virtual void GetPresetSpecificDataAsYaml(YAML::Emitter&) {}
    virtual void SetPresetSpecificDataFromYaml(const YAML::Node&) {}
    virtual int SetCanControlDAWMixer() { return 0; }
    virtual bool ShouldEnablePresetBrowser() const { return true; }
    virtual void CreateMenuWithAlg(KSMenu*& /*menu*/, size_t /*param*/) {}
    virtual void HandleWithSelectionMenuToAlg(size_t /*param*/, int /*choice*/, bool& /*setsParam*/) {}
    virtual bool IsNoiseGenEnabled() const { return false; }
    virtual void SetNoiseGenLevel(double) {}
    virtual bool IsInterestedInDraggedFile(const char* /*path*/, size_t /*param*/) { return false; }
    virtual void UpdateSkin() {}
    virtual int SetChainerInputsOffset(int, int) { return 0; }
    virtual int SetChainerOutputsOffset(int, int) { return 0; }
    virtual int SetChainerSideChainOffset(int, int) { return 0; }
    virtual int SetSideChainNum(unsigned) { return 0; }
    virtual int GetMaxNumOfChannels() const { return 0; }
    virtual void DumpAllExternals() {}
    virtual void DumpChainerDiagram() {}
    virtual bool AllowLoadPresetToPlugin() { return true; }
    virtual bool GetSaveAllSetups() { return true; }
    virtual int CreateNewFilePathIfNeeded(FM::KCStPath& /*path*/, Preset::CPresetInfo* /*preset*/) {
        return 0;
    }
    virtual void GetAllChildGuid(Utils::KCStMemObj*) {}
    virtual void GetChildrenSubcompAndAlg(Utils::KCStMemObj*) {}
    virtual void GetMenuByParam(int /*param*/, Utils::KCStMemObj* /*output*/) {}
    virtual void SetMenuSelectionByParam(int /*param*/, int /*choice*/) {}
    virtual void RescanPlugins(size_t /*index*/, Utils::KCStMemObj* /*output*/) {}
    virtual int PerformPreDrawGraphicRelatedActions() { return 0; }
    virtual int UpdateAdditionalGuiPosition(const char* /*gui*/, const KCPoint2D<short>* /*position*/) {
        return 0;
    }
    virtual int CreateAdditionalGUIs() { return 0; }
    virtual KCGUIControl* CreateSpecificControls(CStandardGUI_X* /*gui*/, const KCFixedStringBase& /*type*/) {
        return nullptr;
    }
    virtual X_CToolbarButton* CreateCustomToolbarControls(CStandardGUI_X* /*gui*/,
                                                          const KCFixedStringBase& /*type*/) {
        return nullptr;
    }
    virtual KCAutomationControl* CreateSpecificAutomationControls(const KCFixedStringBase&) {
        return nullptr;
    }
    virtual MidiParamController* GetMidiParamController() { return nullptr; }
    virtual void UpdateMidiParamSelf() {}
    virtual int HandleRedisTextCommandForChainer(const YAML::Node& /*message*/,
                                                 Utils::KCStMemObj* /*output*/) {
        return 0;
    }
    /// The parameter whose graph is the EQ curve; all bits set: none.
    virtual size_t GetEqGraphParam() { return size_t(-1); }

    /// Called by the GUI: when it has read its description, and when it is finished.
    virtual int InitDefaultGUISelf(CStandardGUI_X*) { return 0; }
    virtual int DefaultGUIFinishCreateSelf(CStandardGUI_X*) { return 0; }
    /// Called by controls, before a gesture changes the parameter.
    virtual bool ShouldSendTouch_Self(size_t /*param*/, bool /*fitsModifiers*/) const { return true; }

    /// For selectors that the library doesn't know: the selector, the value, and what else the host says.
    virtual int GetPluginInfo_bool(unsigned, bool&, int64_t) { return eNotImplemented; }
    virtual int GetPluginInfo_double(unsigned, double&, int64_t) { return eNotImplemented; }
    virtual int GetPluginInfo_float(unsigned, float&, int64_t) { return eNotImplemented; }
    virtual int GetPluginInfo_int32_t(unsigned, int&, int64_t) { return eNotImplemented; }
    virtual int GetPluginInfo_size_t(unsigned, size_t&, int64_t) { return eNotImplemented; }
    virtual int GetPluginInfo_struct(unsigned, void*, int64_t) { return eNotImplemented; }
    virtual int GetPluginInfo_uint32_t(unsigned, unsigned&, int64_t) { return eNotImplemented; }
    virtual int GetPluginInfo_KCFixedString(unsigned, KCFixedStringBase&, int64_t) { return eNotImplemented; }
    virtual int GetPluginInfo_KCStMemObj(unsigned, Utils::KCStMemObj&, int64_t) { return eNotImplemented; }
    virtual int SetPluginInfo_bool(unsigned, bool, int64_t) { return eNotImplemented; }
    virtual int SetPluginInfo_c_str(unsigned, const char*, int64_t) { return eNotImplemented; }
    virtual int SetPluginInfo_double(unsigned, double, int64_t) { return eNotImplemented; }
    virtual int SetPluginInfo_int32_t(unsigned, int, int64_t) { return eNotImplemented; }
    virtual int SetPluginInfo_size_t(unsigned, size_t, int64_t) { return eNotImplemented; }
    virtual int SetPluginInfo_struct(unsigned, void*, int64_t) { return eNotImplemented; }
    virtual int SetPluginInfo_uint32_t(unsigned, unsigned, int64_t) { return eNotImplemented; }

    /// The same for the selector "prvt".
    virtual int GetPluginInfo_bool_Private(bool&, int64_t) { return -1; }
    virtual int GetPluginInfo_double_Private(double&, int64_t) { return -1; }
    virtual int GetPluginInfo_float_Private(float&, int64_t) { return -1; }
    virtual int GetPluginInfo_int32_t_Private(int&, int64_t) { return -1; }
    virtual int GetPluginInfo_size_t_Private(size_t&, int64_t) { return -1; }
    virtual int GetPluginInfo_struct_Private(void*, int64_t) { return -1; }
    virtual int GetPluginInfo_uint32_t_Private(unsigned&, int64_t) { return -1; }
    virtual int GetPluginInfo_KCFixedString_Private(KCFixedStringBase&, int64_t) { return -1; }
    virtual int GetPluginInfo_KCStMemObj_Private(Utils::KCStMemObj&, int64_t) { return -1; }
    virtual int SetPluginInfo_bool_Private(bool, int64_t) { return -1; }
    virtual int SetPluginInfo_struct_Private(void*, int64_t) { return -1; }
    virtual int SetPluginInfo_double_Private(double, int64_t) { return -1; }
    virtual int SetPluginInfo_int32_t_Private(int, int64_t) { return -1; }
    virtual int SetPluginInfo_size_t_Private(size_t, int64_t) { return -1; }
    virtual int SetPluginInfo_uint32_t_Private(unsigned, int64_t) { return -1; }

protected:
    // Life cycle
    virtual int SetExecCallBackSelf(KTExecCallBack /*callBack*/, int64_t /*refcon*/) { return 0; }
    virtual int FinishCreateSelf() { return 0; }
    virtual int InitInstanceDataSelf() { return 0; }
    virtual void InitProcessCodeSelf() {}
    virtual int ReadAlgXMLSelf() { return 0; }
    virtual int InitDataSelf() { return 0; }
    virtual void Init_Key_Values_Self() {}
    virtual void DisposeSelf() {}

    // Process code and its memory
    virtual void AdjustProcessCodeDescriptionsSelf() {}
    virtual bool GetDefaultProcessorForComponentSelf(SProcessorSpec&) { return false; }
    virtual int CallProcessSideAllocSelf() { return eNotImplemented; }
    virtual int SetProcessActiveSelf(bool) { return 0; }
    virtual void SetBypassCoefsSelf() {}
    virtual KTBuffers* SetNoiseRatioSelf(bool) { return nullptr; }
    virtual void SetTimeCodeDataSelf(sKelvoTimeCodeType&) {}
    virtual void SetTrimModeRatioSelf(double) {}
    virtual int MidiProcessInputSelf(kvMIDI::KelvoMidiEvent&, bool& /*passOn*/) { return 0; }
    virtual void ReadMeterSelf(size_t /*param*/, KCParamExtensionMeter* /*meter*/, double& /*value*/) {}

    // Settings from the host
    virtual int ChangeSampleRateSelf() { return 0; }
    virtual void SetBypassSelf() {}
    virtual KTBuffers* SetMuteSelf(bool) { return nullptr; }
    virtual KTBuffers* SetDelaySelf(int) { return nullptr; }
    virtual int GetDelayInfoSelf(KCDelayInfo&) const { return 0; }
    virtual int SetTrackNameSelf(const char* /*key*/, const char* /*name*/) { return 0; }
    virtual int SetTrackVolumeSelf(const char* /*key*/, double /*volume*/) { return 0; }
    virtual int SetGenericValueSelf(const char* /*key*/, const char* /*value*/) { return 0; }
    virtual int TransportChangeSelf(bool /*playing*/, bool /*recording*/, bool /*cycleActive*/,
                                    int /*loopStart*/, int /*loopEnd*/) {
        return 0;
    }
    virtual int UpdateHostTrackStateSelf(bool) { return 0; }
    virtual int GetActualOutInSizeSelf(int) const { return 0; }
    /// The host has told its tempo or time signature; `GetMusicInfo` has them. `UpdateDSPCoefs(true)` calls
    /// `UpdateAlgSelf` and sends the process code what follows from them.
    virtual void SetMusicInfoSelf() {}
    virtual int SetShowMode_Self() { return 0; }
    virtual void PreScanSelf(KPAPI_PROCESS_MEMORY::KelvoSoundBuf*, int, int, char*, char*,
                             KPAPI_PROCESS_MEMORY::ExternStruct*, KPAPI_PROCESS_MEMORY::sNativeShellInfo*) {}

    // Parameters
    virtual ETranslateTextRetType
    TranslateTextToState_Self(size_t /*param*/, const KCFixedStringBase& /*text*/, double& /*state*/) {
        return eTextNotTranslated;
    }
    virtual ValidationResult::Type ValidateRealWorldSelf(size_t /*param*/, double /*realWorld*/) {
        return ValidationResult::eNoOpinion;
    }
    virtual KTBuffers* DragParamSelf(size_t /*param*/, double /*state*/) { return nullptr; }
    virtual void AddSpecificLinkFuncs() {}
    virtual int PrepareMouseDeltaFunctionsMapSelf(KTMouseDeltaFunctions&) { return 0; }
    virtual int PrepareScaleFunctionsMapSelf(KTScaleFunctions&) { return 0; }
    virtual int PrepareDrawClassFactoryMapSelf(KTDrawClasses&) { return 0; }
    virtual int PrepareDisplayFunctionsMapSelf(KTDisplayFunctions&) { return 0; }
    virtual int PrepareParamExtensionFactoryMapSelf(KTExtensionClasses&) { return 0; }

    // Presets and setups
    virtual void CopySetupSelf(int /*from*/, int /*to*/) {}
    virtual int PreLoadFromPreset(Preset::CPresetInfo* /*preset*/, bool /*notifyHost*/) { return 0; }
    virtual int PostLoadFromPreset(Preset::CPresetInfo* /*preset*/, bool /*notifyHost*/) { return 0; }
    virtual int LoadFromPresetSelf(XML::CXMLElement& /*data*/, bool /*hasOldNumbers*/,
                                   EPluginSetup /*setup*/) {
        return 0;
    }
    virtual int LoadFromPresetSelf(Preset::CPresetInfo* /*preset*/, EPluginSetup /*setup*/) { return 0; }
    virtual bool LoadParamsForPreset(Preset::CPresetInfo*) { return true; }
    virtual bool SaveParamsForPreset(Preset::CPresetInfo*) { return true; }
    virtual bool ClearMidiControlsAttachmentSelf(Preset::CPresetInfo*) { return true; }
    virtual int LoadControlsFromPresetSelf(Preset::CPresetInfo* /*preset*/, Preset::sPresetData* /*data*/,
                                           EPluginSetup /*setup*/) {
        return 0;
    }
    virtual int PreSaveToPreset(Preset::CPresetInfo* /*preset*/, EPluginSetup /*setup*/) { return 0; }
    virtual int SaveToPresetSelf(XML::CXMLElement& /*data*/, EPluginSetup /*setup*/) { return 0; }
    virtual int SaveToPresetSelf(Preset::CPresetInfo* /*preset*/, EPluginSetup /*setup*/) { return 0; }
    virtual int SaveToMidiPresetSelf(Preset::CPresetInfo*) { return 0; }
    virtual int LoadFromMidiPresetSelf(Preset::CPresetInfo*) { return 0; }
    virtual int SaveRTMidiToPresetSelf(Preset::sPresetData& /*data*/, EPluginSetup /*setup*/) { return 0; }
    virtual bool ShouldUseParamInitalValueInsteadOfResetValue(size_t) const { return false; }
    virtual void LimitLoadedRealWorld(size_t /*param*/, EPluginSetup /*setup*/) {}
    virtual Preset::EReplyFromPresetFilter QueryPresetFilterSelf(Preset::EQueryPresetFilter /*query*/,
                                                                 KCFixedStringBase& /*text*/,
                                                                 Preset::CPresetInfo* /*preset*/,
                                                                 int /*index*/) {
        return {}; // the default
    }
    virtual int LoadPresetParamsSelf(const KCFixedString<255>&) { return 0; }

    // The preset browser's messages
    virtual void HandleLoadPresetFromBrowserSelf(nlohmann::json& /*request*/, nlohmann::json& /*response*/) {}
    virtual void HandlePresetsInputFromBrowserSelf(nlohmann::json&) {}
    virtual void UploadPresetListToCloud(nlohmann::json&) {}
    virtual void GetPresetAlgTypes(nlohmann::json&) {}
    virtual void GetPresetSubComps(nlohmann::json&) {}
    virtual void GetPresetsLocationPerCategorySelf(nlohmann::json&) {}

    // GUIs, menus and messages
    virtual void ActivatePluginSpecificToolBarSelf(const KCFixedStringBase&) {}
    virtual void FillMenuItemInfoSelf(size_t /*param*/, PluginViewManager::KCMenuItemInfo& /*item*/) {}
    virtual void HandleWithSelectionMenuToAlgSelf(size_t /*param*/, int /*choice*/) {}
    virtual int DestroyDefaultGUISelf(CStandardGUI_X*) { return 0; }
    virtual int DisplayMessageSelf(const char*) { return 0; }
    /// 0: the message is done with, also when its type is unknown here. After any other answer a queued
    /// message comes again, every 20 ms for ten seconds at most, and this instance's next ones wait for it.
    virtual int ReceiveMessageSelf(char* /*data*/, KCFourCC) { return 0; }
    virtual void InitExportItemMapSelf() {}
};
