/*
 * Takes a plug-in instance from construction to Dispose and runs the lock that guards its state.
 * The life-cycle methods wrap the plug-in's own hooks, whose names end in Self, with the shared
 * work before and after them. Under the lock, reports and actions that may wait for other threads
 * are queued; the outermost UnLockAlg delivers them once the lock is free. An error from a hook is
 * returned but doesn't stop the steps that follow it.
 */
#include "Algorithm/Algorithm.h"

#include "Algorithm/KeyValueStore.h"
#include "Algorithm/PluginBrowsersRegisterManager.h"
#include "Algorithm/PluginCommunication.h"
#include "Automation/AutomationManager.h"
#include "Automation/ExportItems.h"
#include "Automation/PluginTextCommandHandler.h"
#include "Core/Random.h"
#include "GUI/Frame/StandardGUI.h"
#include "Platform/modules.h"
#include "Platform/windows.h"
#include "Resources/ResourceManager.h"
#include "Scanner/PontelClient.h"

#include <ctime>
#include <typeinfo>

using namespace KPAPI_PROCESS_MEMORY;

cALGORITHM::cALGORITHM(const KelvoComponentInfo& info, KTResContainerType*& container)
    : KCAlgorithmMemory(*this), KCAlgorithmSetups(*this), KCAlgorithmGUIs(*this),
      KCAlgorithmAutomation(*this), KCAlgorithmPresets(*this), KCAlgorithmPresetLists(*this),
      KCAlgorithmBrowser(*this), RM::KCResContainerUser(container), m_ShellListener(*this), m_CD(info),
      m_Values(std::make_unique<KCKeyValue>()), m_ExportItems(std::make_unique<KCExportItemsContainer>()),
      m_TextCommands(std::make_unique<KCPluginTextCommandHandler>(this)),
      m_Ponteleer(std::make_unique<Pontel::KCPontelClient>(Pontel::eLocalServer)),
      m_KPSClient(std::make_unique<Pontel::KCPontelClient>(Pontel::ePluginServer1)),
      m_KPSClientPython39(std::make_unique<Pontel::KCPontelClient>(Pontel::ePluginServer2)) {
    m_AlgLock.init();
    m_MeterManager.FinishCreate(this);
    // Has to precede the next two steps: it empties the list of compatible subtypes and sets the
    // defaults that the description may replace.
    ResetAllmembers();
    m_PresetCompatibleSubComps.push_back(m_CD.componentSubType);
    ReadAlgXML(); // a plug-in without a description keeps the defaults
    m_IsNative = DecideIsNativeFromComponentType(m_CD.componentType);
    m_IsTovrin = DecideIsTovrinFromComponentType(m_CD.componentType);
    m_IsChildVariation = m_CD.componentAffiliation == KCFourCC("arti");
    SetMemOperationEnums();
}

cALGORITHM::~cALGORITHM() {
    KCAlgorithmWatch::Forget(*this);
    // Dispose does this too; here it also covers an instance that is destroyed without it.
    StopListening();
    for (CStandardGUI_X* gui : m_RetiredGUIs) gui->ForgetAlg();
    m_AutomationManager.reset(); // its controls sign off from the parameters
    if (m_LinkGroups) m_LinkGroups->ConnectListener(nullptr);
    m_LinkGroups.reset();
    FreeMetersBuffers();
}

void cALGORITHM::UnLockAlg() {
    // Only the outermost call goes on: a depth of 2 falls to 1 and just releases one level, a
    // depth of 1 falls to 0 and delivers what was queued.
    if (--m_AlgLockDepth > 0) return m_AlgLock.release();
    m_AlgLockHolder = kvThread::KCThreadRef();
    const bool hasReports = std::exchange(m_HasReports, false);
    // Both are taken while the lock is still held, because another thread may queue its own once
    // it is released. An action that locks again starts with an empty list.
    const std::vector<std::function<void()>> actions = std::exchange(m_ActionsAfterLock, {});
    if (!hasReports && actions.empty()) return m_AlgLock.release();
    const KCAlgorithmWatch watch(*this); // the host may end the instance with each
    m_AlgLock.release();
    // The try block is inside the loop, so an action that throws doesn't keep the later ones from
    // running.
    for (const auto& action : actions) try {
            if (!watch.IsGone()) action();
        } catch (...) { // locks end in destructors
        }
    // The watch and the actions are locals, but m_Reports belongs to the instance, so it is
    // touched only if the last action left that alive.
    if (hasReports && !watch.IsGone()) m_Reports.SendTo(m_Reporter);
}

void cALGORITHM::RunWithoutLock(std::function<void()> action) {
    if (IsLockedByMe())
        m_ActionsAfterLock.push_back(std::move(action));
    else
        action();
}

// If this thread holds the lock and A waits in the queue, B joins behind it. With an empty queue B
// runs at once, still under the lock.
void cALGORITHM::RunInTurn(std::function<void()> action) {
    if (IsLockedByMe() && !m_ActionsAfterLock.empty())
        m_ActionsAfterLock.push_back(std::move(action));
    else
        action();
}

// Called from the base constructor, before the body of a derived one, so it can't overwrite what a
// plug-in sets there.
void cALGORITHM::ResetAllmembers() {
    m_HasStemSupport = true;
    m_HasPreScan = false;
    m_CodeOfs = m_IdleCodeOfs = m_CoefsOfs = m_StatesOfs = 0;
    m_EnableHostInterrupt = m_DisableHostInterrupt = 0;
    m_InputStem = m_OutputStem = m_SidechainStem = 0;
    m_SideChainChannel = 0;
    m_AlgName.clear();
    m_DefaultSkin.clear();
    m_UserManualName.clear();
    for (KCFixedString<127>& name : m_SetupNames) name.clear();
    m_DSPWordSize = 0;
    m_ExecCallBack = m_AutoCallBack = nullptr;
    m_ExecRefcon = m_AutoRefcon = 0;
    m_AlgType = KCFourCC();
    m_PresetCompatibleTypes.clear();
    m_PresetCompatibleSubComps.clear();
    m_ParamXMLResID = 1000;
    m_ProcessActive = false;
    m_DSPType = KCFourCC(0u);
    m_SampleRate = 44100;
    m_ThroughDelay = 0;
    m_UpdateAlgRequired = true;
    m_TailLength = 0;
    m_MaxOutInRatio = m_MinOutInRatio = 1;
    m_Bypass = false;
    m_ActiveSetup = eSetupA;
    m_Converters = ProcessMemory::DefaultConverters();
    m_MemOperations = {};
    KURand(std::time(nullptr)); // where this thread's random numbers begin
    m_SkinNames.clear();
    m_ExtraParamActions.clear();
    m_TimeCode = {};
    m_UndoType = eUndoParams;
    m_UndoLevel = 32;
}

int cALGORITHM::SetExecCallBack(KTExecCallBack callBack, int64_t refcon) {
    m_DSPType = KCFourCC(0u);
    m_DSPWordSize = 4;
    m_ExecCallBack = callBack;
    m_ExecRefcon = refcon;
    m_Converters = ProcessMemory::DefaultConverters();

    const auto ask = [this](int operation, void* answer) {
        return CallHost(operation, nullptr, nullptr, answer);
    };
    ask(eHostGetDSPType, &m_DSPType);
    ask(eHostGetDSPWordSize, &m_DSPWordSize);
    // The whole table comes first and the single entries after it: in the other order the table
    // would overwrite them.
    ask(eHostGetConverters, &m_Converters);
    ask(eHostGetIntToWord, &m_Converters.m_IntToWord);
    ask(eHostGetDFracToWord, &m_Converters.m_DFracToWord);
    ask(eHostGetWordToFrac, &m_Converters.m_WordToFrac);
    ask(eHostGetWordToInt, &m_Converters.m_WordToInt);
    ask(eHostGetWordToDFrac, &m_Converters.m_WordToDFrac);
    if (ask(eHostGetFixToWord, &m_Converters.m_FixToWord))
        m_Converters.m_FixToWord = m_Converters.m_FracToWord;
    // Needs m_WordToFrac as the host gave it, so this stays behind that question. A nonzero code
    // means there is no separate converter.
    if (ask(eHostGetWordToFix, &m_Converters.m_WordToFix))
        m_Converters.m_WordToFix = m_Converters.m_WordToFrac;
    return SetExecCallBackSelf(callBack, refcon);
}

int cALGORITHM::FinishCreate() {
    StartRedisReporting();
    if (GetPluginValue_bool("NeedProcessThreadSafe", false)) m_ProcessLock.init();
    // Read before PrepareParameterVec, which may fill the list itself.
    const bool hadParams = !m_Params.empty();
    int paramsError = PrepareParameterVec();
    // A plug-in may have no parameters, or have made some before.
    const bool hasList = RM::DoesResourceExist(ResourceContainer(), KCResKey("ParamXML", m_ParamXMLResID));
    // Without a ParamXML resource every error is dropped; with one, only eGenericErr is, and only
    // if parameters existed before. Other errors reach the caller unless FinishCreateSelf has one
    // of its own.
    if (!hasList || (hadParams && paramsError == eGenericErr)) paramsError = 0;
    CreateLinkGroupsInstance();
    ScaleAllParams(eSetupActive);
    InitializeMeterManager();
    m_AutomationManager->Init(this);
    {
        const KCAlgorithmLocker lock(*this);
        Broadcaster()->insert(&m_ShellListener);
    }
    m_AutomationManager->FinishCreate();
    InitExportItemMap();
    const int error = FinishCreateSelf();
    Report("alg state", std::string_view("created"));
    Report("active_setup", int64_t{m_ActiveSetup});
    Init_Key_Values();
    SetPluginValue_bool("FinishCreateWasCalled", true);
    return error ? error : paramsError;
}

int cALGORITHM::InitInstanceData() {
    if (GetPluginValue_bool("UsesPluginCommunication", false)) KCPluginCommunicationManager::Get().Init();
    const int error = InitInstanceDataSelf();
    if (!GetPluginValue_bool("DontLoadDefaultPreset", false)) LoadStartupPresets(error == 0);
    // Follows the loading of the startup presets, so the instance begins as unmodified whatever
    // they changed.
    SetPresetModified(false);
    CopySetup();
    DBRescanFactoryPresets();
    m_InstanceDataInitialised = true;
    return error;
}

int cALGORITHM::InitData() {
    ++m_NumInitDataCalls;
    ReadAlgXMLSelf();
    // A negative size counts as 0; cast directly, -1 would become the largest size_t and the
    // resize would fail.
    const size_t imageSize = size_t(std::max(GetCoefsSize(), 0));
    for (const int setup : {eSetupA, eSetupB}) {
        m_CoefImages[setup].resize(imageSize);
        m_BypassCoefImages[setup].resize(imageSize);
    }
    m_InputPorts.resize(size_t(std::max(GetNumInputs(), 0)));
    m_OutputPorts.resize(size_t(std::max(GetNumOutputs(), 0)));
    InitDefaultStemFormats();
    const int error = InitDataSelf();
    m_MeterManager.OptimizeMeterOrder();
    Report("alg state", std::string_view("InitData"));
    return error;
}

KTBuffers* cALGORITHM::InitAlg(bool sendInit) {
    const KCAlgorithmLocker lock(*this); // sent before any newer ones, also when the host begins anew
    SetUpdateAlgRequired();              // the memory may be new
    KTBuffers* chain = InitAlgSelf(sendInit);
    SendAndFreeBuffers(chain, eHostExecuteNow, sendInit);
    // That chain has neither the bypass nor the side chain, which the host may have restored before.
    if (sendInit && (m_Bypass || m_SideChainActive != -1)) UpdateDSPCoefs(true);
    Report("alg state", std::string_view("InitAlg"));
    // The chain has been freed above, so there is nothing to hand over.
    return nullptr;
}

KTBuffers* cALGORITHM::UpdateAlg() {
    KTBuffers* chain = nullptr;
    {
        const KCAlgorithmLocker lock(*this);
        ++m_NumUpdateAlgCalls;
        chain = UpdateAlgSelf();
        ChangeSideChainActive(m_SideChainActive);
        if (m_LinkGroups) m_LinkGroups->AtUpdateAlg();
        // Cleared only after UpdateAlgSelf has run, so DoPartialUpdateAfterBypass still answers
        // for this update inside the hook.
        m_BypassChanged = m_UpdateAlgRequired = false;
        for (const auto& [name, gui] : GetStandardGUIMap()) gui->SetNeedToRedrawGUI();
        // The exchange returns the old value, so only the first update registers the instance.
        // Dispose swaps it back and unregisters only what was registered.
        if (!m_IsRegisteredToBrowsers.exchange(true))
            GetPluginBrowserRegisterManager().RegisterAlgToBrowsers(this);
    }
    // Outside the block, so the report goes out at once unless the caller holds the lock itself.
    Report("alg state", std::string_view("UpdateAlg"));
    return chain;
}

void cALGORITHM::Dispose() {
    // What goes on returns into the plug-in's code, and the host may unload that right away.
    if (!m_RetiredGUIs.empty() || platform::is_nested())
        platform::keep_module(platform::module_of(&typeid(*this)));
    StopRedisReporting(); // a command could register it again
    if (m_IsRegisteredToBrowsers.exchange(false))
        GetPluginBrowserRegisterManager().UnregisterAlgToBrowsers(this);
    // Waits for messages under way, so none is being delivered while DisposeSelf takes down the
    // plug-in's data.
    StopListening();
    DisposeSelf();
    DisposePresetsManager();
    m_VecLibSetup.Dispose();
    m_NativeProcessFunc.reset();
    ReleaseAllLoadedResources();
    SetRedisReporter(nullptr);
}
