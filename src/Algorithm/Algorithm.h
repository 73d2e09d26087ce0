#pragma once

// cALGORITHM: one plug-in instance as its host sees it. A plug-in derives its own class from it and
// implements the five pure hooks of AlgorithmHooks.h; all around the signal processing is done here.
//
// The host calls, in this order: constructor, SetExecCallBack, FinishCreate, InitInstanceData,
// InitProcessCode, InitData, SetProcessActive(true), InitAlg; then DoIdle from its idle timer, and the
// settings and parameter operations, with UpdateDSPCoefs(true) after SetChunk and other loading; at the end
// Dispose and the destructor. A parameter that changes while the process isn't active sends nothing.
// GetCoefsNum and its like are right from InitProcessCode on.
//
// Which thread may call what:
//   any, one after the other    the life cycle
//   any, at any time            parameters, automation, presets, settings, UpdateAlg: the instance's lock
//                               keeps them apart. Only MIDI events, tempo, time code, transport, the track's
//                               volume, the show mode and generic values reach their hooks without it
//   that of the window          the GUI, and DoIdle
//   audio                       nothing here: it runs the process code, whose memory the host has
// Except for touches and releases, the host's callback may run under the instance's lock: it must not wait
// for a lock that another thread of the host holds while calling the instance.
// SetMainThreadRef names the main thread. Until then every thread counts as it, and what belongs there, such
// as a new skin while no window is open, is done where it is asked for.
//
// The bases are a page each, for one question.

#include "Algorithm/AlgorithmAutomation.h"
#include "Algorithm/AlgorithmBrowser.h"
#include "Algorithm/AlgorithmGUIs.h"
#include "Algorithm/AlgorithmHooks.h"
#include "Algorithm/AlgorithmListener.h"
#include "Algorithm/AlgorithmMemory.h"
#include "Algorithm/AlgorithmPresetLists.h"
#include "Algorithm/AlgorithmPresets.h"
#include "Algorithm/AlgorithmSetups.h"
#include "Algorithm/MeterManager.h"
#include "Algorithm/NativeProcess.h"
#include "Algorithm/PublicAlg.h"
#include "Algorithm/ReportQueue.h"
#include "Components/ComponentInfo.h"
#include "Components/ProcessCodeManager.h"
#include "Core/Threads.h"
#include "DSP/MusicInfo.h"
#include "Params/LinkGroups.h"
#include "Params/Param.h"
#include "PluginView/Menus/MenuCustomization.h"
#include "Resources/ResUser.h"

#include <atomic>
#include <functional>
#include <iosfwd>
#include <map>
#include <memory>
#include <span>
#include <utility>

namespace kvKelvoV13_1_0_186 {

class KCExportItemsContainer;
class KCKeyValue;
class KCPluginRedisReporter;
class KCPluginTextCommandHandler;
class KCResKey;
namespace Pontel {
class KCPontelClient;
}

/// Parameters that one element of the description made: Name_0, Name_1 and so on.
struct KSParamArrayInfo {
    KCFixedString<127> name;
    size_t firstIndex = size_t(-1);
    size_t count = 0;
};

} // namespace kvKelvoV13_1_0_186

class KELVO_API cALGORITHM : public KCAlgorithmHooks,       // What may a plug-in add or change?
                             public KCAlgorithmMemory,      // What does the process code work with?
                             public KCAlgorithmSetups,      // Which of the two settings is heard?
                             public KCAlgorithmGUIs,        // Which windows does it have?
                             public KCAlgorithmAutomation,  // Who follows and turns the parameters?
                             public KCAlgorithmPresets,     // What goes into presets and out of them?
                             public KCAlgorithmPresetLists, // How do presets stand in the browser?
                             public KCAlgorithmBrowser,     // What does the browser ask for?
                             public RM::KCResContainerUser,
                             public KCMeterManager::Listener,
                             public KCLinkGroups::Listener {
public:
    enum EUndoTypes : int { eUndoParams = 0, eUndoPreset = 1 };

    cALGORITHM(const KelvoComponentInfo&, KTResContainerType*& container);
    ~cALGORITHM() override;
    cALGORITHM(const cALGORITHM&) = delete;
    cALGORITHM& operator=(const cALGORITHM&) = delete;

    // ---- Life cycle (Algorithm.cpp) ----

    /// Attaches to the host's process memory and asks for its number formats.
    int SetExecCallBack(KTExecCallBack, int64_t refcon);
    int FinishCreate();
    int InitInstanceData();
    int InitProcessCode();
    int InitData();
    /// Sends (when asked) and frees the plug-in's initial chain. Always null.
    KTBuffers* InitAlg(bool sendInit);
    /// The chain of everything that changed; the caller sends and frees it.
    KTBuffers* UpdateAlg();
    void Dispose();

    /// The recursive lock around everything that changes the processing state.
    void LockAlg() {
        m_AlgLock.obtain();
        NoteAlgLock();
    }
    /// Waits so long at most.
    bool TryLockAlg(unsigned timeoutMs = 0) {
        if (!(timeoutMs == 0 ? m_AlgLock.tryobtain() : m_AlgLock.tryobtain(timeoutMs))) return false;
        NoteAlgLock();
        return true;
    }
    void UnLockAlg();
    /// At once, or as soon as this thread has given the lock back, unless the instance has gone by then: for
    /// calls that may wait for other threads. They come in turn.
    void RunWithoutLock(std::function<void()> action);
    /// At once, also under the lock, but behind what waits for it to be given back.
    void RunInTurn(std::function<void()> action);
    /// Invalid while nobody holds it.
    kvThread::KCThreadRef GetAlgLockHolder() const { return m_AlgLockHolder; }
    bool IsLockedByMe() const { return GetAlgLockHolder() == kvThread::GetCurrentThreadRef(); }
    /// Once only; before, every thread counts as the main thread.
    bool SetMainThreadRef(const kvThread::KCThreadRef&);
    bool IsCurThreadMainThread() const;

    const KelvoComponentInfo& GetCD() const { return m_CD; }
    KelvoComponentInfo& GetCD() { return m_CD; }
    virtual KCAlgorithmBroadcaster* Broadcaster() { return &m_Broadcaster; }
    kvThread::ThreadMutexInited* GetProcessSemaphoreIDPtr() { return &m_ProcessLock; }
    KTExecCallBack GetExecCallBack() const { return m_ExecCallBack; }
    int64_t GetExecRefcon() const { return m_ExecRefcon; }
    int64_t GetlExecRefCon() const { return m_ExecRefcon; }
    int SetAutoCallBack(KTExecCallBack, int64_t refcon);
    /// Not owned; attached before FinishCreate, null: nothing is reported.
    void SetRuntimeReporter(KIRuntimeReporter* reporter) { m_Reporter = reporter; }
    /// Tells it, when it is usable; under the instance's lock, as soon as the thread has given that back.
    template <class T> void Report(const char* key, T value) {
        if (!m_Reporter || !m_Reporter->IsUsable()) return;
        m_Reports.Add(key, value);
        if (IsLockedByMe())
            m_HasReports = true;
        else
            m_Reports.SendTo(m_Reporter);
    }

    static bool DecideIsNativeFromComponentType(KCFourCC);
    static bool DecideIsTovrinFromComponentType(KCFourCC);
    bool IsNative() const { return m_IsNative; }
    bool IsTovrin() const { return m_IsTovrin; }
    bool IsChildVariation() const { return m_IsChildVariation; }

    // ---- The algorithm description (AlgorithmXML.cpp) ----

    using CXMLable::ReadFromXML;
    void ReadFromXML(const pugi::xml_node&) override;
    KCFixedString<63> GetProcessorTypeString();
    const KCFixedString<63>& GetAlgName() const { return m_AlgName; }
    const KCFixedString<63>& GetUserManualName() const { return m_UserManualName; }
    int GetAlgNameOfLength(size_t length, KCFixedStringBase& text) const;
    KCFourCC GetAlgType() const { return m_AlgType; }
    KCFourCC GetAlgSubType() const;
    int16_t GetPresetResourceNumber() const { return m_PresetResourceNumber; }
    uint32_t GetOptimalRefreshRate() const { return m_OptimalRefreshRate; }
    EUndoTypes GetUndoType() const { return m_UndoType; }
    void SetUndoType(EUndoTypes type) { m_UndoType = type; }
    uint64_t GetUndoLevel() const { return m_UndoLevel; }
    void SetUndoLevel(uint64_t level) { m_UndoLevel = level; }

    // ---- Ports, stems and the side chain (AlgorithmPorts.cpp) ----

    int GetNumInputs() const { return int(m_DSPReqRes.m_TotalInputs); }
    int GetNumOutputs() const { return int(m_DSPReqRes.m_Outputs); }
    virtual int GetNumSideChainInputs() { return int(m_DSPReqRes.m_SideChainInputs); }
    void SetNumInputs(int count) { m_DSPReqRes.m_TotalInputs = uint32_t(count); }
    void SetNumOutputs(int count) { m_DSPReqRes.m_Outputs = uint32_t(count); }
    int SetNumSideChainInputs(int count) {
        return int(std::exchange(m_DSPReqRes.m_SideChainInputs, uint32_t(count)));
    }
    sIO_PORT* GetPointerToInputs(unsigned index) { return &m_InputPorts[index]; }
    sIO_PORT* GetPointerToOutputs(unsigned index) { return &m_OutputPorts[index]; }
    sIO_PORT* RefreshInputPORTInfo(int* ids);
    sIO_PORT* RefreshOutputPORTInfo(int* ids);
    int GetInputStem() const { return m_InputStem; }
    int GetOutputStem() const { return m_OutputStem; }
    int GetSidechainStem() const { return m_SidechainStem; }
    virtual void SetInputStem(int stem) { m_InputStem = stem; }
    virtual void SetOutputStem(int stem) { m_OutputStem = stem; }
    void InitDefaultStemFormats();
    bool HasStemSupport() const { return m_HasStemSupport; }
    int GetSideChainChannel() const { return m_SideChainChannel; }
    virtual int ChangeSideChainActive(signed char state);
    bool IsSideChainActive() const { return m_SideChainActive > 0; }
    float GetMaxOutInRatio() const { return m_MaxOutInRatio; }
    float GetMinOutInRatio() const { return m_MinOutInRatio; }

    // ---- Process code (AlgorithmProcessCode.cpp) ----

    CProcessCodeManager& GetProcessCodeManager() { return m_ProcessCodeManager; }
    int CallProcessSideAlloc() { return CallProcessSideAllocSelf(); }
    bool GetProcessActive() const { return m_ProcessActive; }
    void SetProcessActive(bool active);
    bool GetInitialStates(char* states) { return GetInitialStatesSelf(states); }
    int GetDSPReqRes(ProcessMemory::SDSPReqRes* out);
    void AdjustProcessCodeDescriptions();
    int GetProcessCodeManagerMemObj(Utils::KCStMemObj& out);
    int GetProcessCodeManagerXML(XML::CXMLElement&);
    SProcessorSpec GetDefaultProcessorForComponent();
    int SetCurrentProcessor(const SProcessorSpec&);
    int GetNativeProcessResourceType(KCFixedString<31>& resourceType, char* processorName);
    int GetNativeProcessDLLPath(KCFixedStringBase& path, KCFixedStringBase& processorName);
    int GetPathToNativeProcessDLL(FM::KCStPath& path);
    int ReadAndDecryptNativeCode(Utils::KCStMemObj& code, KCFourCC resourceType);
    int GetTQProcess(ProcessorType, EOSType, void* destination, size_t* size);
    size_t GetTQProcessSize(ProcessorType, EOSType);
    int RetrieveTQProcessCode(ProcessorType, EOSType, char* destination);
    KCFixedString<63> GetTovrinProcessorName();
    KCNativeProcessFunc* GetNativeProcessFunc() const { return m_NativeProcessFunc.get(); }
    KCPluginVecLibSetup& GetVecLibSetup() { return m_VecLibSetup; }
    /// Reads the first audio source of the host's document; nothing without one.
    void ReadARASamples(KPAPI_PROCESS_MEMORY::KelvoSoundBuf*, KPAPI_PROCESS_MEMORY::sNativeShellInfo&,
                        int& channels, int& samples);

    // ---- What the process memory holds, shown to developers (AlgorithmDumps.cpp) ----

    void DumpDSPToScreen(int which, int page, int perPage);
    void DumpAllDSPExternalsToScreen(int external);
    void DumpAnExternalToScreen(int external, unsigned first, int count, std::ostringstream& text);
    void DumpDSP(int which);

    // ---- Named values (AlgorithmValues.cpp) ----

#define KELVO_PLUGIN_VALUE(T)                                                                                \
    void SetPluginValue_##T(const char* key, T value);                                                       \
    void SetPluginValue_##T##_ptr(const char* key, T* value);                                                \
    void SetPluginValue_##T##_func(const char* key, std::function<T()> value);                               \
    T GetPluginValue_##T(const char* key, T defaultValue) const;
    KELVO_PLUGIN_VALUE(bool)
    KELVO_PLUGIN_VALUE(double)
    KELVO_PLUGIN_VALUE(float)
    KELVO_PLUGIN_VALUE(int32_t)
    KELVO_PLUGIN_VALUE(int64_t)
    KELVO_PLUGIN_VALUE(uint32_t)
    KELVO_PLUGIN_VALUE(uint64_t)
#undef KELVO_PLUGIN_VALUE
    void SetPluginValue_c_str(const char* key, const char* text);
    const char* GetPluginValue_c_str(const char* key, const char* defaultText);
    /// For an owner that goes: values that point there stay as they are now.
    void KeepPluginValue(const void* pointer);
    bool HasPluginValue(const char* key) const;
    bool GetPluginValueStrFromKeyValue(const char* key, KCFixedStringBase& text);
    bool GetPluginValueBinaryFromKeyValue(const char* key, void* buffer, size_t size);
    int SetPluginValueBinary(const char* key, const void* data, size_t size);
    int GetPluginValueBinary(const char* key, void* buffer, size_t size);
    int GetAllPluginValues(Utils::KCStMemObj& out);
    virtual int SetRedisKeyValue(const char* key, const char* value);

    /// What else outside parties read and write by name: the track, and what the plug-in adds.
    KCExportItemsContainer& GetExportItems() const { return *m_ExportItems; }
    // The first knows the values above, too, and appends the plug-in's own. eValueNotFound: nothing answers.
    int GetPluginValueStr(const char* key, KCFixedStringBase& out);
    int GetPluginValueInfo(const char* key, KCFixedStringBase& typeName, size_t& size);
    int SetPluginValueStr(const char* key, const char* value);

    // ---- Messages between instances (PluginCommunication.cpp) ----

    virtual void RegisterAsyncMessageListener(cALGORITHM*);
    virtual void UnregisterAsyncMessageListener(cALGORITHM*);
    virtual void SendAsyncMessageToInstances(const KCFourCC& targetType, const KCFourCC& messageType,
                                             char* data, int size, bool includeSelf, bool selfThroughQueue);
    int ReceiveMessage(char* data, const KCFourCC& messageType, bool lockAlg);
    int ReceiveMessageWithLockAlg(char* data, const KCFourCC& messageType);
    int DisplayMessage(const char* text) { return DisplayMessageSelf(text); }

    // ---- Commands, the Redis server and local servers (AlgorithmServices.cpp) ----

    /// A command as a YAML text. The output may be null.
    virtual int TextCommand(const char* command, Utils::KCStMemObj* output);
    /// Whether a command sets an automation control at this moment.
    bool IsTextCommandSettingController() const { return m_IsTextCommandSettingController; }
    void SetTextCommandSettingController(bool on) { m_IsTextCommandSettingController = on; }
    /// Makes it the runtime reporter, too. Attached before FinishCreate, and there until Dispose has run.
    void SetRedisReporter(KCPluginRedisReporter* reporter);
    /// Null: there is none.
    KCPluginRedisReporter* GetRedisReporter() const { return m_RedisReporter; }
    virtual void StartRedisReporting();
    virtual void StopRedisReporting();
    /// The client of the local server that searches presets, and those of the two plug-in servers.
    Pontel::KCPontelClient& GetPonteleer() const { return *m_Ponteleer; }
    Pontel::KCPontelClient& GetKPSClient() const { return *m_KPSClient; }
    Pontel::KCPontelClient& GetKPSClientPython39() const { return *m_KPSClientPython39; }

    // ---- Parameters (AlgorithmParams.cpp). A number of no parameter, as a misspelt name has it, changes
    // nothing and answers as an empty one. Chains that come back are the caller's to send and free. ----

    std::vector<sCONTROL_PARAM>* GetParamVector() { return &m_Params; }
    size_t GetNumParams() const { return m_Params.size(); }
    /// Null for a number out of range.
    sCONTROL_PARAM* GetParam(size_t id) { return id < m_Params.size() ? &m_Params[id] : nullptr; }
    const sCONTROL_PARAM* GetParam(size_t id) const { return id < m_Params.size() ? &m_Params[id] : nullptr; }
    /// All bits set: there is none of that name.
    size_t GetParamIDFromName(const char* name) const;
    const KCFixedString<127>& GetParamName(size_t id) const { return AnyParam(id).m_Name; }
    const KCFixedString<127>& GetParamScaleType(size_t id) const { return AnyParam(id).GetScaleType(); }
    double GetParamState(size_t id) const;
    double GetParamRealWorld(size_t id) const;
    double GetParamInitialState(size_t id) const { return AnyParam(id).dInitialState; }
    double GetParamResetState(size_t id) const { return AnyParam(id).dResetState; }
    /// 0 and eParamTypeNotSet for a number of no parameter, as automation controls without one have.
    virtual int GetParamNumStates(size_t id) const {
        return id < m_Params.size() ? m_Params[id].m_nStatesNum : 0;
    }
    double GetStateStep(size_t id) const { return AnyParam(id).m_dStateStep; }
    EParamType GetParamType(size_t id) const {
        return id < m_Params.size() ? m_Params[id].GetType() : eParamTypeNotSet;
    }
    TBitVector<unsigned int> GetParamFlags(size_t id) const { return AnyParam(id).GetFlags(); }
    bool IsParamUnused(size_t id) const { return AnyParam(id).IsUnused(); }
    bool GetParamDisabledMode(size_t id) const;
    void GetParamCurrentImageIndex(size_t id, int& index, int& subIndex) const;
    void GetParamLabelString(size_t id, KCFixedStringBase& text) const override;
    void GetParamUnitsString(size_t id, KCFixedStringBase& text) const;
    void GetParamValueString(size_t id, KCFixedStringBase& text) const;
    const std::vector<int>& GetParamLinkGroups(size_t id) const { return AnyParam(id).GetLinkGroups(); }
    const std::vector<int>& GetParamLinkGroups(size_t id, bool& isLinked) const;
    KCParamExtension* GetParamExtension(size_t id) const { return AnyParam(id).GetParamExtension(); }
    /// Null also for a number of no parameter. Only for who holds the lock: a copied setup replaces it.
    KCGraphDataBase* GetParamGraphData(size_t id);

    /// Both clamp the state to 0 to 1000, and answer 0 for a number of no parameter.
    double StateToRealWorld(size_t id, double state) const;
    double RealWorldToState(size_t id, double realWorld) const;
    bool DoesNewStateChangeRealWorld(size_t id, double newState);
    virtual bool ValidateRealWorld(size_t id, double realWorld) const;
    virtual void TranslateParam(size_t id, double state, KCFixedStringBase& text);

    KTBuffers* UpdateParamState(size_t id, double state, bool notify);
    KTBuffers* UpdateParamRequestState(size_t id, double state) { return UpdateParamState(id, state, true); }
    KTBuffers* UpdateParamRealWorld(size_t id, double realWorld);
    KTBuffers* UpdateParamRequestRealWorld(size_t id, double realWorld);
    KTBuffers* UpdateParamFromText(size_t id, const KCFixedStringBase& text, ETranslateTextRetType& result);
    virtual ETranslateTextRetType TranslateTextToRealWorld(size_t id, const KCFixedStringBase& text,
                                                           double& realWorld) const;
    virtual KTBuffers* SetParamResetState(size_t id, double& state);
    /// A step of a drag: shows the value and sends nothing.
    KTBuffers* DragParam(size_t id, double state);
    void FinishDragParam(size_t id);
    void ResetDragParam(size_t id);
    /// Sends what a drag has shown that ends without a release. Nothing while there is none.
    void EndDragParam(size_t id);
    void RefreshAllParams();
    void SetParamToUpdateFlag(size_t id, int value) {
        if (sCONTROL_PARAM* param = GetParam(id)) param->ToUpdate = value;
    }
    void SetParamValueString(size_t id, const KCFixedStringBase& text) {
        if (sCONTROL_PARAM* param = GetParam(id)) param->SetValueString(text);
    }
    /// -1: the active setup.
    void ScaleAllParams(EPluginSetup);
    void UnscaleAllParams(EPluginSetup);

    /// What to add to the state to reach the next one with another real-world value.
    double OffsetToNextDifferentState(size_t id, double direction);
    virtual double OffsetToNextDifferentStateDiscrete(size_t id, double direction);
    virtual double OffsetToNextDifferentStateContinuous(size_t id, double direction);
    virtual int GetPluginInfo_GetNextToggleState(size_t id, int& state);

    // ---- Linked parameters (AlgorithmLinks.cpp); without link groups they do nothing ----

    KCLinkGroups* GetLinkGroupsObject() const { return m_LinkGroups.get(); }
    void LinkParams(size_t id, bool isOrigin);
    void UpdateLinkGroupsLastValues(size_t id, EPluginSetup);
    void EqualizeAllAbsoluteControls(size_t id);
    bool IsLinkGroupEnabled(size_t id, int group);
    virtual void SetNotifyOnLinkedParams(bool);
    virtual bool GetNotifyOnLinkedParams();
    int OnLinkedParamValueModified(size_t id) override;

    // ---- Idle work and displays (AlgorithmDisplay.cpp) ----

    /// Refreshes the meters and every parameter whose update mark is at least the level.
    virtual int DoIdle(short level);
    int UpdateDisplay(size_t id);
    virtual int GetEqCurveData(const float* frequencies, unsigned count, float* out);
    double UpdateMouseDeltaStep(size_t id, double delta);

    // ---- Meters (AlgorithmMeters.cpp) ----

    KCMeterManager& GetMeterManager() { return m_MeterManager; }
    virtual int ReadVU(int offset, short reset, int resetValue);
    virtual double ReadVU(int offset, short reset, double resetValue);
    virtual void RequestRefreshMetersBuffers() { m_RefreshMetersBuffers = true; }
    void RefreshMetersBuffers();
    void BreakChainAtLastBuffer();
    virtual void ResetPeak(unsigned index);
    virtual void ResetAllPeak();
    virtual void ResetAllClip();
    double GetMeterReadResetValue(unsigned index);
    void SetMeterReadOffset(size_t id, unsigned offset);
    static double ReleaseVU(double newValue, double previous, double* lastTick, double fallCoeff,
                            double riseCoeff);
    void UpdateMeterDisplay(size_t id, KCParamExtensionMeter*) override;
    void ReadMeters(KCMeterManager::sMeter*, unsigned count, bool resetState) override;
    int GetClipValue_Self(size_t, int&) const override { return 0; }
    void OnAutoTrimExecuted() override {}
    KTBuffers* ReadMetersSend(std::vector<KCMeterManager::sMeter>&) override;
    void ReadMetersReceive(std::vector<KCMeterManager::sMeter>&) override;

    // ---- Settings from the host and small services (AlgorithmHost.cpp) ----

    int ChangeSampleRate(int rate);
    void SetSampleRate(int rate);
    int GetSampleRate() const { return m_SampleRate; }
    int GetMaxSampleRate() const { return int(m_DSPReqRes.m_MaxSampleRate); }
    KTBuffers* SetBypass(bool bypass);
    bool GetBypass() const { return m_Bypass; }
    void SetBypassChanged() { m_BypassChanged = true; }
    void ClearBypassChanged() { m_BypassChanged = false; }
    void SetUpdateAlgRequired() { m_UpdateAlgRequired = true; }
    void ClearUpdateAlgRequired() { m_UpdateAlgRequired = false; }
    bool DoPartialUpdateAfterBypass() const { return m_BypassChanged && !m_UpdateAlgRequired; }
    int SetMute(bool mute);
    void SetNoiseRatio(double ratio);
    virtual KTBuffers* ResetAudioBuffers();
    void SetTimeCodeData(sKelvoTimeCodeType&);
    void GetTimeCodeData(sKelvoTimeCodeType&) const;
    void SetTrimModeRatio(double ratio) {
        const KCAlgorithmLocker lock(*this);
        SetTrimModeRatioSelf(ratio);
    }
    int MidiProcessInput(kvMIDI::KelvoMidiEvent&);
    int SetDelay(int delay);
    int GetThroughDelay() const { return m_ThroughDelay; }
    int GetTailLength() const { return m_TailLength; }
    int GetDelayInfo(KCDelayInfo&) const;
    int SetTrackName(const char* key, const char* name);
    const KCFixedString<63>& GetTrackName() const { return m_TrackName; }
    int SetTrackVolume(const char* key, const char* text);
    void SetMusicInfo(const KCMusicInfo&);
    KCMusicInfo& GetMusicInfo() { return m_MusicInfo; }
    const KCMusicInfo& GetMusicInfo() const { return m_MusicInfo; }
    int TransportChange(bool playing, bool recording, bool cycleActive, int loopStart, int loopEnd) {
        return TransportChangeSelf(playing, recording, cycleActive, loopStart, loopEnd);
    }
    int SetGenericValue(const char* key, const char* value) { return SetGenericValueSelf(key, value); }
    const char* GetGenericValue(const char*) const { return ""; }
    int SetShowMode(bool on);
    bool IsShowMode() const { return m_ShowMode; }
    virtual void SetDefaultSkin(const char* name);
    const KCFixedString<31>& GetDefaultSkin() const { return m_DefaultSkin; }
    std::vector<KCFixedString<31>> GetSkinMap() const { return m_SkinNames; }
    virtual int SetMenuCustomization(const PluginViewManager::KCMenuCreationOptions&);
    const PluginViewManager::KCMenuCreationOptions& GetMenuCustomization() const {
        return m_MenuCustomization;
    }
    void PreScanData(KPAPI_PROCESS_MEMORY::KelvoSoundBuf*, int, int, char*, char*,
                     KPAPI_PROCESS_MEMORY::ExternStruct*, KPAPI_PROCESS_MEMORY::sNativeShellInfo*);
    bool GetHasPreScan() const { return m_HasPreScan; }
    int GetActualOutInSize(int value) const { return GetActualOutInSizeSelf(value); }
    bool GetResizeInProgress() const { return m_ResizeInProgress; }
    void SetResizeInProgress(bool inProgress) { m_ResizeInProgress = inProgress; }
    int GetVersNumString(KCFixedStringBase& text, bool flag) const;
    bool IsMono();
    bool IsMono2Stereo();
    bool IsStereo();
    static int GetKelvoLibHandle(KTNativeDLLRefType*& handle);
    /// eNotImplemented for resources that the plug-in keeps in its module instead of its bundle's
    /// files.
    int GetPluginResource(const KCResKey&, Utils::KCStMemObj& data);
    virtual int GetDataFolder(FM::KCStPath& path);
    virtual int GetDataSubFolder(const char* name, FM::KCStPath& path);
    virtual int GetPathToFileInDataFolder(const char* name, FM::KCStPath& path);
    KCFixedString<1023> GetPathFromUser();
    int get_rnd_seed(bool perInstance);

    // What a parameter's description may name: the library's own, and the plug-in's
    int PrepareDisplayFunctionsMap(KTDisplayFunctions&);
    int PrepareDrawClassFactoryMap(KTDrawClasses&);
    int PrepareParamExtensionFactoryMap(KTExtensionClasses&);
    int PrepareMouseDeltaFunctionsMap(KTMouseDeltaFunctions& map) {
        return PrepareMouseDeltaFunctionsMapSelf(map);
    }
    int PrepareScaleFunctionsMap(KTScaleFunctions& map) { return PrepareScaleFunctionsMapSelf(map); }

protected:
    void ResetAllmembers();

    int ReadAlgXML();
    void Read_cALGORITHM_Element_FromXML(const pugi::xml_node&);

    void SendSyncMessageToInstances(const KCFourCC& targetType, const KCFourCC& messageType, char* data,
                                    int size, bool includeSelf, bool lockAlg);
    int GetNativeProcessDetails(KCFixedStringBase& resourceType, KCFixedStringBase& path,
                                KCFixedStringBase& processorName);

    virtual KTBuffers* UpdateParamFromTextSelf(size_t id, const KCFixedStringBase& text,
                                               ETranslateTextRetType& result);
    void SetRealWorldAndUpdateAndNotifyAutomation(size_t id, double realWorld, EPluginSetup);

    int PrepareParameterVec();
    int BuildParameterList(KTDisplayFunctions&, KTScaleFunctions&, KTMouseDeltaFunctions&, KTDrawClasses&,
                           KTExtensionClasses&);
    int ReadParametersXML(const XML::CXMLElement& root, KTDisplayFunctions&, KTScaleFunctions&,
                          KTMouseDeltaFunctions&, KTDrawClasses&, KTExtensionClasses&);
    size_t PreCalcNumParamsFromXML(const XML::CXMLElement& root) const;
    /// Both keep presets from setting what only the host may set: the first in the preset itself, the second
    /// for the parameters that are newer than it.
    void IgnoreHostOnlyParams(Preset::CPresetInfo*);
    void IgnoreHostOnlyExtraParams(Preset::CPresetInfo*);

    /// A new object over this instance's parameters.
    virtual KCLinkGroups* InstantiateSpecificLinkGroupSelf();
    void ReCreateLinkGroupsInstance();

    // What a plug-in says of itself in its constructor
    std::vector<KCFixedString<31>> m_SkinNames; ///< by the value of the parameter that selects the skin
    int16_t m_ParamXMLResID = 1000;
    float m_EqCurveScale = -9; ///< what GetEqCurveData gives for the y of 1000
    float m_MaxOutInRatio = 1, m_MinOutInRatio = 1;
    bool m_HasStemSupport = true;
    bool m_HasPreScan = false;
    int32_t m_SideChainChannel = 0;

private:
    // The pages reach each other's protected members through the whole.
    friend KCAlgorithmAutomation;
    friend KCAlgorithmBrowser;
    friend KCAlgorithmGUIs;
    friend KCAlgorithmMemory;
    friend KCAlgorithmPresetLists;
    friend KCAlgorithmPresets;
    friend KCAlgorithmSetups;

    KTBuffers* NewReadBuffer(int which);
    template <class Show> void ReadWords(KTBuffers* buffer, int64_t first, int64_t last, Show show);
    /// Code on this machine reads the coefficients where they were written.
    bool HasCoefsInImage() const { return m_IsNative && !m_IsTovrin; }
    void FreeMetersBuffers();
    void ReceiveMeterValue(const KCMeterManager::sMeter&, double value);
    char* WriteResetValues(char* word, const KCMeterManager::sMeter* run, unsigned count) const;
    template <class T, class ToWord, class FromWord>
    T ReadState(int offset, bool reset, T resetValue, ToWord, FromWord);
    void Init_Key_Values();
    void InitExportItemMap();
    void CreateLinkGroupsInstance();
    /// Returns when no message is being delivered to this instance any more.
    void StopListening();
    void NoteAlgLock() {
        if (m_AlgLockDepth++ == 0) m_AlgLockHolder = kvThread::GetCurrentThreadRef();
    }
    void InitializeMeterManager();
    double GetParamNextState(const sCONTROL_PARAM*, double state, double delta) const;
    bool IsUpdateParamAlwayesRequired(size_t id) const;
    const sCONTROL_PARAM& AnyParam(size_t id) const {
        return id < m_Params.size() ? m_Params[id] : NoParam();
    }
    static const sCONTROL_PARAM& NoParam();
    void NotifyPresetModified(size_t id);
    /// Returns the chain, and behind it what the host answered.
    KTBuffers* NotifyChange(size_t id, KTBuffers* chain);

    kvThread::KCThreadRef m_MainThread{};
    KCAlgorithmBroadcaster m_Broadcaster;
    KCShellAlgorithmListener m_ShellListener;

    double m_NoiseRatio = 1.0;

    // The host
    int32_t m_InputStem = 0, m_OutputStem = 0, m_SidechainStem = 0;
    KTExecCallBack m_AutoCallBack = nullptr;
    int64_t m_AutoRefcon = 0;
    bool m_ResizeInProgress = false;
    int32_t m_SampleRate = 44100;
    int32_t m_ThroughDelay = 0;
    int32_t m_TailLength = 0;
    bool m_Bypass = false;
    sKelvoTimeCodeType m_TimeCode;

    KCFixedString<63> m_TrackName;
    double m_TrackVolume = 0;
    uint64_t m_UndoLevel = 32;
    EUndoTypes m_UndoType = eUndoParams;

    KCFixedString<63> m_AlgName;
    KCFixedString<3> m_ShortAlgName;
    KCFixedString<63> m_UserManualName;
    KCFixedString<31> m_DefaultSkin;
    std::unique_ptr<KCNativeProcessFunc> m_NativeProcessFunc;
    KCPluginVecLibSetup m_VecLibSetup;

    /// The host's and the plug-in's; set up only when the description asks for it.
    kvThread::ThreadMutexInited m_ProcessLock;
    kvThread::ThreadMutexInited m_AlgLock;
    int m_AlgLockDepth = 0; ///< guarded by the lock itself
    std::atomic<kvThread::KCThreadRef> m_AlgLockHolder;
    std::vector<std::function<void()>> m_ActionsAfterLock; ///< of the thread that has it
    int8_t m_SideChainActive = -1;                         ///< -1: not known yet
    bool m_InstanceDataInitialised = false;
    bool m_BypassChanged = false;
    bool m_UpdateAlgRequired = true;
    std::unique_ptr<KCLinkGroups> m_LinkGroups; ///< null: no parameter belongs to a group

    KCMusicInfo m_MusicInfo;
    std::vector<sIO_PORT> m_InputPorts, m_OutputPorts;
    KCFourCC m_AlgType;
    /// Never moves once the list is read: display functions keep addresses of parameters.
    std::vector<sCONTROL_PARAM> m_Params;
    std::map<KCFixedString<127>, KSParamArrayInfo> m_ParamArrays;
    /// `Preset::KEValueMarker` of the parameters that the preset under way doesn't cover, the last ones.
    std::vector<uint32_t> m_ExtraParamActions;
    KTDrawClasses m_DrawClasses;
    KTExtensionClasses m_ExtensionClasses;

    CProcessCodeManager m_ProcessCodeManager;
    bool m_IsNative = false, m_IsTovrin = false, m_IsChildVariation = false;
    bool m_ShowMode = false;

    KCMeterManager m_MeterManager;
    double m_MeterFloor = 0;
    KTBuffers* m_MeterReadBuffer = nullptr; ///< the chain that stays between readings, and its last buffer
    KTBuffers* m_LastMeterBuffer = nullptr;
    uint64_t m_MeterChainRevision = 0; ///< the state of the meter list for which the chain was built
    /// The meters that each buffer of the chain reads: the host may have refused some.
    std::vector<std::span<const KCMeterManager::sMeter>> m_MeterRuns;
    std::atomic<bool> m_RefreshMetersBuffers = false;

    int16_t m_PresetResourceNumber = 1000;
    KelvoComponentInfo m_CD;
    PluginViewManager::KCMenuCreationOptions m_MenuCustomization;
    uint32_t m_OptimalRefreshRate = 80;

    KIRuntimeReporter* m_Reporter = nullptr;
    KCReportQueue m_Reports;
    bool m_HasReports = false; ///< of the thread that has the lock
    KCPluginRedisReporter* m_RedisReporter = nullptr;
    const std::unique_ptr<KCKeyValue> m_Values;
    const std::unique_ptr<KCExportItemsContainer> m_ExportItems;
    const std::unique_ptr<KCPluginTextCommandHandler> m_TextCommands;
    TRelaxed<bool> m_IsTextCommandSettingController = false;
    const std::unique_ptr<Pontel::KCPontelClient> m_Ponteleer, m_KPSClient, m_KPSClientPython39;
    KCFixedString<1023> m_DataFolderPath; ///< the whole of what the value store may cut
    uint64_t m_NumDoIdleCalls = 0, m_NumUpdateAlgCalls = 0, m_NumInitDataCalls = 0;
};
