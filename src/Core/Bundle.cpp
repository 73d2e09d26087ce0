#include "Core/Bundle.h"

#include "Core/Dictionary.h"
#include "Core/Utf8.h"
#include "Files/PathRef.h"
#include "Platform/modules.h"

#include <utility>

namespace kvKelvoV13_1_0_186::Utils {

static constexpr std::string_view k_KeyPrefix = "LoadBundle: ";

int LoadDLL(const FM::KCStPath& path, KTNativeDLLRefType*& module) {
    module = nullptr;
    return path.IsExist() ? TryLoadDLL(path, module) : int{eFMIllegalPathRef};
}

int TryLoadDLL(const FM::KCStPath& path, KTNativeDLLRefType*& module) {
    module = platform::load_module(FM::GetStoredPath(path.GetPathRef()));
    return module ? eNoErr : LastSystemError();
}

void (*GetSymbol(KTNativeDLLRefType* module, const char* name))() {
    return reinterpret_cast<void (*)()>(platform::symbol(module, name));
}

int GetSymbol(KTNativeDLLRefType* module, const char* name, void (*&function)()) {
    function = GetSymbol(module, name);
    return function ? eNoErr : LastSystemError();
}

void ReleaseDLL(KTNativeDLLRefType*& module) {
    if (module) platform::unload_module(module);
    module = nullptr;
}

int UTF8ToUTF16(const char* text, std::wstring& out) {
    std::wstring converted;
    for (int32_t codePoint; text && *text;) {
        int64_t length = UTF8DecodeChar(reinterpret_cast<const uint8_t*>(text), -1, codePoint);
        if (length <= 0) return eGenericErr;
        converted += wchar_t(codePoint);
        text += length;
    }
    if (converted.empty()) return eGenericErr;
    out = std::move(converted);
    return eNoErr;
}

KCBundle::KCBundle() : KUValidatable(kBundleNotLoaded) {}

KCBundle::~KCBundle() { Unload(); }

int KCBundle::InternalLoad(const FM::KCStPath& path, KTNativeDLLRefType*& module) {
    module = nullptr;
    try {
        if (!FM::IsBundlePath(path))
            return path.GetExtension() == "dll" ? LoadDLL(path, module) : int{eFMFileNotFound};
        FM::KCStPath executable;
        int result = FM::GetPathToBundleMainExecutable(path, executable);
        return result == eNoErr ? LoadDLL(executable, module) : result;
    } catch (const std::exception&) {
        return kBundleFailed;
    }
}

int KCBundle::InternalUnload(KTNativeDLLRefType* module) {
    ReleaseDLL(module);
    return eNoErr;
}

static std::string SharedKey(const FM::KCStPath& path) {
    return std::string(k_KeyPrefix) + path.GetNativePathString().c_str();
}

/// Only hands over what is loaded. Whoever makes an item lets others wait, and who loads a module waits for
/// all that are loading one: both at once would stand still for ever.
int KCBundle::HandOver(const char*, int64_t bundle, int64_t& item) {
    item = reinterpret_cast<int64_t>(std::exchange(reinterpret_cast<KCBundle*>(bundle)->m_Loaded, nullptr));
    return item ? eNoErr : kBundleNotLoaded;
}

static void ReleaseShared(const char*, int64_t, int64_t item) {
    KCBundle::InternalUnload(reinterpret_cast<KTNativeDLLRefType*>(item));
}

int KCBundle::LoadShared(const FM::KCStPath& path, KTNativeDLLRefType*& module) {
    if (!m_Dictionary)
        m_Dictionary = std::make_unique<KCInnerProcessDictionaryClient>(HandOver, ReleaseShared,
                                                                        reinterpret_cast<int64_t>(this));
    std::string key = SharedKey(path);
    int64_t item = 0;
    int result = m_Dictionary->GetDictionaryItem(key.c_str(), item);
    if (result == kBundleNotLoaded) {
        KCScopedDllDirectory additional(FM::KCStPath(eLocalDomain, eKelvoAppDataFolder),
                                        "Modules/AdditionalDLLs_x64");
        result = InternalLoad(path, m_Loaded);
        if (result == eNoErr) result = m_Dictionary->GetDictionaryItem(key.c_str(), item);
        InternalUnload(std::exchange(m_Loaded, nullptr)); // somebody else was faster
    }
    if (result != eNoErr) return result;
    module = reinterpret_cast<KTNativeDLLRefType*>(item);
    if (!m_ReleaseAfterUse) m_Dictionary->DictionaryItemIgnoreRelease(key.c_str());
    return eNoErr;
}

void KCBundle::GiveBack() {
    if (m_Module && m_IsShared)
        m_Dictionary->DisposeDictionaryItem(SharedKey(m_Path).c_str());
    else if (m_Module && m_ReleaseAfterUse)
        InternalUnload(m_Module);
    m_Module = nullptr;
}

int KCBundle::Load(const FM::KCStPath& path) {
    KTNativeDLLRefType* module = nullptr;
    int result = m_UseCaching ? LoadShared(path, module) : InternalLoad(path, module);
    GiveBack(); // only now: the same module stays loaded
    m_Module = module;
    m_IsShared = m_UseCaching;
    m_Path = path;
    SetError(result);
    return result;
}

void KCBundle::Unload() {
    GiveBack();
    m_Dictionary.reset();
    SetError(kBundleNotLoaded);
}

bool KCBundle::IsLoaded() const { return m_Module && IsValid(); }

void* KCBundle::GetFunctionPointerForName(const char* name) const {
    return m_Module ? platform::symbol(m_Module, name) : nullptr;
}

int KCBundle::GetExecutablePath(FM::KCStPath& path) const {
    return FM::GetPathToBundleMainExecutable(m_Path, path);
}

KCScopedDllDirectory::KCScopedDllDirectory(const FM::KCStPath& folder, const char* subfolder)
    : m_Path(folder) {
    if (subfolder) m_Path.Append(subfolder);
    platform::set_extra_module_folder(FM::GetStoredPath(m_Path.GetPathRef()));
}

KCScopedDllDirectory::~KCScopedDllDirectory() { platform::set_extra_module_folder(nullptr); }

KCDLLInterface::KCDLLInterface() = default;
KCDLLInterface::~KCDLLInterface() = default;
void KCDLLInterface::AssertProcAddressMap() const {}

} // namespace kvKelvoV13_1_0_186::Utils
