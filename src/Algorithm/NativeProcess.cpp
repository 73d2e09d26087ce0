#include "Algorithm/NativeProcess.h"

#include "Core/Bundle.h"
#include "Core/MemObj.h"
#include "Files/File.h"

#include <utility>

namespace kvKelvoV13_1_0_186 {

KCFixedString<31> ObtainProcessCodeResourceType(ProcessorType processor, EOSType system) {
    if (system == eOSTovrin) return processor == eProcessorMultiCoreAVX ? "XLAV" : "XLMC";
    if (system != eOSWindows && system != eOSWindows64) return {};
    switch (processor) {
    case eProcessorMultiCore: return "GenericMultiCoreProcessor";
    case eProcessorMultiCoreAVX: return "AVXProcessor";
    case eProcessorMultiCoreAVX512: return "AVX512Processor";
    default: return "GenericWinProcess";
    }
}

int GetDataPtrFromBinFile(FM::KCStPath path, Utils::KCStMemObj& data) {
    const FM::KCStFileRead file(path);
    if (!file.IsValid()) return file.GetError();
    return data.Empty() ? file.ReadToKCStMemObj(data) : int{eGenericErr};
}

// ---- The module ----

KCNativeProcessFunc::KCNativeProcessFunc() : KUValidatable(eSomeThingNotInitailzed) {}
KCNativeProcessFunc::KCNativeProcessFunc(const FM::KCStPath& path, const char* name) : KCNativeProcessFunc() {
    LoadProcessFunc(path, name);
}
KCNativeProcessFunc::~KCNativeProcessFunc() { UnloadProcessFunc(); }

void KCNativeProcessFunc::LoadProcessFunc(const FM::KCStPath& path, const char* name) {
    UnloadProcessFunc();
    m_Path = path;
    {
        const Utils::KCScopedDllDirectory search(FM::KCStPath(eLocalDomain, eKelvoAppDataFolder),
                                                 "Modules/AdditionalDLLs_x64");
        SetError(Utils::LoadDLL(m_Path, m_Module));
    }
    if (!m_Module) return;
    m_Alloc = reinterpret_cast<AllocFunc>(GetAFuncIfExists(KCFixedString<63>(name, "_Alloc").c_str()));
    m_Dealloc = reinterpret_cast<AllocFunc>(GetAFuncIfExists(KCFixedString<63>(name, "_Dealloc").c_str()));
    m_Main = reinterpret_cast<MainProcessFunc>(GetAFunc(name));
}

void KCNativeProcessFunc::UnloadProcessFunc() {
    m_Main = nullptr;
    m_Alloc = m_Dealloc = nullptr;
    if (m_Module) Utils::ReleaseDLL(m_Module);
    SetError(eSomeThingNotInitailzed);
}

KCNativeProcessFunc::Func KCNativeProcessFunc::GetAFunc(const char* name) {
    Func function = nullptr;
    if (IsValid()) SetError(Utils::GetSymbol(m_Module, name, function));
    return function;
}

KCNativeProcessFunc::Func KCNativeProcessFunc::GetAFuncIfExists(const char* name) const {
    return m_Module ? Utils::GetSymbol(m_Module, name) : nullptr;
}

void KCNativeProcessFunc::CallAllocForProcessFunc(char* a, char* b,
                                                  KPAPI_PROCESS_MEMORY::ExternStruct* external) const {
    if (m_Alloc) m_Alloc(a, b, external);
}

// ---- Its vector library ----

KCPluginVecLibSetup::KCPluginVecLibSetup(KCNativeProcessFunc& code, int n) : KCPluginVecLibSetup(code) {
    if (m_Get) m_Setup = m_Get(n);
}

void KCPluginVecLibSetup::InitVecLibSetupPtrs(KCNativeProcessFunc& code) {
    m_Get = reinterpret_cast<void* (*)(int)>(code.GetAFunc("GetVecLibSetupPtr"));
    m_Dispose = reinterpret_cast<void (*)(void**)>(code.GetAFunc("DisposeVecLibSetupPtr"));
}

void KCPluginVecLibSetup::PrepareNewVecLibSetup(int n) {
    Dispose();
    if (m_Get) m_Setup = m_Get(n);
}

void KCPluginVecLibSetup::Dispose() {
    if (!m_Setup || !m_Dispose) return;
    m_Dispose(&m_Setup);
    m_Setup = nullptr;
}

} // namespace kvKelvoV13_1_0_186
