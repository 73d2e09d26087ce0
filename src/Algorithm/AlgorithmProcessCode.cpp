#include "Algorithm/Algorithm.h"

#include "Core/CpuInfo.h"
#include "Core/Logger.h"
#include "Core/MemObj.h"
#include "Files/File.h"
#include "Files/SystemFolders.h"
#include "Resources/ResHandles.h"
#include "Resources/ResourceManager.h"
#include "XML/TreeBuilder.h"

#include <algorithm>

using namespace KPAPI_PROCESS_MEMORY;
using namespace ProcessMemory;

namespace {

const KCFourCC kNativeDSP("    ");

bool IsOneOf(KCFourCC type, std::initializer_list<const char*> types) {
    return std::ranges::any_of(types, [=](const char* known) { return type == KCFourCC(known); });
}

/// A build of a plug-in's native code, and the order in which they are looked for.
struct KSVariant {
    ProcessorType m_Processor;
    const char* m_Description;
};
constexpr KSVariant kVariants[] = {
    {eProcessorMultiCoreAVX512, "AVX512 Core Architecture"},
    {eProcessorMultiCoreAVX, "AVX Core Architecture"},
    {eProcessorGeneric, "x64 (Generic)"},
    {eProcessorMultiCore, "Generic Core Architecture"},
};

} // namespace

bool cALGORITHM::DecideIsTovrinFromComponentType(KCFourCC type) {
    return IsOneOf(type, {"tqPI", "ovNT", "ovDS", "ovXP", "ovTI", "mxTQ"});
}
bool cALGORITHM::DecideIsNativeFromComponentType(KCFourCC type) {
    return DecideIsTovrinFromComponentType(type) || IsOneOf(type, {"ofPI", "raPI", "mxNT"});
}

// ---- Descriptions and requirements ----

void cALGORITHM::SetProcessActive(bool active) {
    SetProcessActiveSelf(active);
    m_ProcessActive = active;
    m_MeterManager.ResetAllValue();
    Report("isProcessActive", active);
}

int cALGORITHM::GetDSPReqRes(SDSPReqRes* out) {
    if (out->m_Kind == SDSPReqRes::kDefaultKind) {
        out->m_CodeResID = m_DSPReqRes.m_CodeResID;
        out->m_IdleCodeResID = m_DSPReqRes.m_IdleCodeResID;
    }
    out->m_Processor = m_DSPReqRes.m_Processor;
    m_ProcessCodeManager.GetDSPReqResForSpecificProcessor(out->m_Processor, *out);
    return 0;
}

void cALGORITHM::AdjustProcessCodeDescriptions() {
    constexpr const char* isDone = "AlreadyCalledAdjustProcessCodeDescriptions";
    if (GetPluginValue_bool(isDone, false)) return;
    AdjustProcessCodeDescriptionsSelf();
    SetPluginValue_bool(isDone, true);
}

int cALGORITHM::GetProcessCodeManagerXML(XML::CXMLElement& element) {
    m_ProcessCodeManager.WriteToXML(&element);
    return 0;
}

int cALGORITHM::GetProcessCodeManagerMemObj(Utils::KCStMemObj& out) {
    XML::CXMLElement element("ProcessCodeManager");
    GetProcessCodeManagerXML(element);
    XML::CXMLTreeBuilder(element).WriteToKCStMemObj(out);
    return 0;
}

// ---- The processor ----

int cALGORITHM::InitProcessCode() {
    if (const int error = m_ProcessCodeManager.ReadProcCodeDescForComponent(m_CD, *this)) return error;
    AdjustProcessCodeDescriptions();
    const bool canRun =
        m_ProcessCodeManager.GetDSPReqResForSpecificProcessor(GetDefaultProcessorForComponent(), m_DSPReqRes);
    if (!canRun && m_IsNative && !m_ProcessCodeManager.ProcCodeDescs().empty())
        KELVO_LOG(eLogWarning, "cALGORITHM",
                  "no process code of " << m_AlgName << " says that it \"CanRunOn\" this processor");
    m_ProcessCodeManager.SetResBase(GetCodeResID());
    if (!GetPluginValue_bool("UsesProcessFunctionInAlg", false)) return 0;

    if (m_IsNative) {
        FM::KCStPath path;
        if (const int error = GetPathToNativeProcessDLL(path)) return error;
        // Scans fill it in; who opens a plug-in by itself needn't.
        ProcessMemory::CProcCodeDesc& code = m_CD.compProcCodeDesc;
        const std::vector<CProcCodeDesc>& known = m_ProcessCodeManager.ProcCodeDescs();
        if (code.GetProcessFuncName().empty() && !known.empty()) code = known.front();
        const KCFixedString<63>& name = code.GetProcessFuncName();
        m_NativeProcessFunc = std::make_unique<KCNativeProcessFunc>(path, name.c_str());
        const int error = m_NativeProcessFunc->GetError();
        if (error)
            KELVO_LOG(eLogError, "cALGORITHM",
                      "the process code \""
                          << name << "\" isn't in "
                          << (path.IsFile() ? path.GetLeaf().c_str()
                                            : "GenericMultiCoreProcessor.dll beside the plug-in"));
        if (GetPluginValue_bool("UsesVecLibSetup", false))
            m_VecLibSetup.InitVecLibSetupPtrs(*m_NativeProcessFunc);
        if (error) return error;
    }
    InitProcessCodeSelf();
    return 0;
}

SProcessorSpec cALGORITHM::GetDefaultProcessorForComponent() {
    SProcessorSpec processor;
    if (m_IsNative || m_CD.componentType == KCFourCC("sigN"))
        processor = {eProcessorFamilyX86, eProcessorSpecificGeneric};
    else if (IsOneOf(m_CD.componentType, {"pDPI", "sigD"}))
        processor = {eProcessorFamily56k, eProcessorSpecificGeneric};
    GetDefaultProcessorForComponentSelf(processor);
    return processor;
}

int cALGORITHM::SetCurrentProcessor(const SProcessorSpec& processor) {
    return m_ProcessCodeManager.GetDSPReqResForSpecificProcessor(processor, m_DSPReqRes) ? 0 : -1;
}

// ---- Native code ----

/// Finds the best variant that the plug-in's bundle holds, and leaves the texts when there is none.
int cALGORITHM::GetNativeProcessDetails(KCFixedStringBase& resourceType, KCFixedStringBase& path,
                                        KCFixedStringBase& processorName) {
    const bool isGeneric =
        IsExistSpecificDiagnosticsFolder(m_CD.pluginFilePath, "generic_multicore_processor");
    const ProcessorType processor = isGeneric ? eProcessorMultiCore : GetCPUType();
    FM::KCStPath folder = m_CD.pluginFilePath.GetParent(); // of a module without a bundle
    if (!m_CD.pluginFilePath.IsFile(true))
        if (const int error = FM::GetPathToBundleDLLFolder(m_CD.pluginFilePath, folder)) return error;
    if (m_DSPType != kNativeDSP) return 0;

    bool isBetterMissing = false; // then each worse one will do
    for (const KSVariant& variant : kVariants) {
        if (variant.m_Processor != processor && !isBetterMissing && &variant != std::end(kVariants) - 1)
            continue;
        const KCFixedString<31> type = ObtainProcessCodeResourceType(variant.m_Processor, eOSWindows64);
        const FM::KCStPath file(folder, KCFixedString<63>(type.c_str(), ".dll").c_str());
        if (file.IsFile()) {
            resourceType = type;
            processorName = variant.m_Description;
            path = file.GetNativePathString();
            return 0;
        }
        isBetterMissing = true;
    }
    return 0;
}

int cALGORITHM::GetNativeProcessDLLPath(KCFixedStringBase& path, KCFixedStringBase& processorName) {
    path = "x64 (Generic)";
    processorName = "????";
    if (m_DSPType != kNativeDSP) return kUnknownDSPType;
    KCFixedString<31> resourceType;
    return GetNativeProcessDetails(resourceType, path, processorName);
}

int cALGORITHM::GetPathToNativeProcessDLL(FM::KCStPath& path) {
    KCFixedString<1023> text;
    KCFixedString<63> processorName;
    const int error = GetNativeProcessDLLPath(text, processorName);
    path = FM::KCStPath(text.c_str(), true);
    return error;
}

int cALGORITHM::GetNativeProcessResourceType(KCFixedString<31>& resourceType, char* processorName) {
    resourceType = "????";
    if (m_DSPType != kNativeDSP) return kUnknownDSPType;
    KCFixedString<1023> path;
    KCFixedString<31> name("x86 (Generic)");
    const int error = GetNativeProcessDetails(resourceType, path, name);
    if (processorName) name.copy_to_buffer(32, processorName);
    return error;
}

int cALGORITHM::ReadAndDecryptNativeCode(Utils::KCStMemObj& code, KCFourCC resourceType) {
    KCFixedString<31> type(FourCCToString(resourceType));
    if (resourceType == KCFourCC(0u))
        if (const int error = GetNativeProcessResourceType(type, nullptr)) return error;
    RM::KCStRes resource(ResourceContainer(), KCResKey(type, GetCodeResID()));
    return resource.IsValid() ? resource.CopyResourceToKCStMemObj(code) : resource.GetError();
}

// ---- Code for a network shell's own system ----

int cALGORITHM::GetTQProcess(ProcessorType processor, EOSType system, void* destination, size_t* size) {
    if ((!destination && !size) || system != eOSTovrin) return kOutOfRange;
    if (size) *size = 0;
    FM::KCStPath container, folder;
    if (const int error = RM::GetContainerPath(ResourceContainer(), container)) return error;
    if (const int error = FM::GetPathToBundleLinux64Folder(container, folder)) return error;

    const FM::KCStPath file(folder, ObtainProcessCodeResourceType(processor, system).c_str());
    if (!file.IsFile()) {
        const bool hasWorse = processor == eProcessorMultiCoreAVX512 || processor == eProcessorMultiCoreAVX;
        return hasWorse ? GetTQProcess(ProcessorType(processor - 1), system, destination, size) : eGenericErr;
    }
    const FM::KCStFileRead code(file);
    if (!code.IsValid()) return code.GetError();
    uint64_t length = code.GetFileSize();
    if (destination && code.IsValid() && code.Read(destination, length, length) == 0)
        Report("GetTQProcess", file.GetPathString().view());
    if (size) *size = length;
    return code.GetError();
}

size_t cALGORITHM::GetTQProcessSize(ProcessorType processor, EOSType system) {
    size_t size = 0;
    return GetTQProcess(processor, system, nullptr, &size) == 0 ? size : 0;
}

int cALGORITHM::RetrieveTQProcessCode(ProcessorType processor, EOSType system, char* destination) {
    return GetTQProcess(processor, system, destination, nullptr);
}

KCFixedString<63> cALGORITHM::GetTovrinProcessorName() {
    int32_t kind = 0, family = 2, isKnown = 0;
    CallHost(eHostGetProcessorKind, &kind, &isKnown);
    if (isKnown) CallHost(eHostGetProcessorFamily, &family, &isKnown);
    if (!isKnown || (family != 2 && family != 4)) return "Error";
    switch (kind) {
    case eProcessorMultiCore: return "GenericMultiCore";
    case eProcessorMultiCoreAVX: return "AVX";
    case eProcessorMultiCoreAVX512: return "AVX512";
    default: return "Generic";
    }
}
