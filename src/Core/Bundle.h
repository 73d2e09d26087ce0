#pragma once

#include "Core/Errors.h"
#include "Files/Path.h"
#include "Platform/names.h"

#include <map>
#include <memory>
#include <string>

/// Loads modules: plain ones, and those inside bundles, which all plug-ins of the process share.
namespace kvKelvoV13_1_0_186::Utils {

class KCInnerProcessDictionaryClient;

/// Every `int` result is an error code. A module that can't be loaded is null.
KELVO_API int LoadDLL(const FM::KCStPath& path, KTNativeDLLRefType*& module);
/// The same, but a missing file is the loader's matter.
KELVO_API int TryLoadDLL(const FM::KCStPath& path, KTNativeDLLRefType*& module);
KELVO_API int GetSymbol(KTNativeDLLRefType* module, const char* name, void (*&function)());
KELVO_API void (*GetSymbol(KTNativeDLLRefType* module, const char* name))();
KELVO_API void ReleaseDLL(KTNativeDLLRefType*& module);

/// One code point an element. An empty or malformed text gives -1 and changes nothing.
KELVO_API int UTF8ToUTF16(const char* text, std::wstring& out);

/// The module of a bundle, or a plain one ("dll"), for as long as this object holds it.
class KELVO_API KCBundle : public KUValidatable {
public:
    KCBundle();
    KCBundle(const KCBundle&) = delete;
    KCBundle& operator=(const KCBundle&) = delete;
    ~KCBundle() override;

    /// Gives back what it held before, also when this fails.
    int Load(const FM::KCStPath& path);
    void Unload();
    bool IsLoaded() const;

    KTNativeDLLRefType* GetNativeDLLRef() const { return m_Module; }
    void* GetFunctionPointerForName(const char* name) const;
    int GetExecutablePath(FM::KCStPath& path) const;

    /// Both before Load. With caching the process loads a bundle once for all its users; this takes the
    /// module that is installed with the library, and Load gives eFuncPointerNotFound where it is missing.
    /// Without release the module stays for the rest of the process.
    void SetUseCaching(bool use) { m_UseCaching = use; }
    void SetReleaseAfterUser(bool release) { m_ReleaseAfterUse = release; }

    static int InternalLoad(const FM::KCStPath& path, KTNativeDLLRefType*& module);
    static int InternalUnload(KTNativeDLLRefType* module);

private:
    static int HandOver(const char* key, int64_t bundle, int64_t& item);
    int LoadShared(const FM::KCStPath& path, KTNativeDLLRefType*& module);
    void GiveBack();

    FM::KCStPath m_Path;
    KTNativeDLLRefType* m_Module = nullptr;
    KTNativeDLLRefType* m_Loaded = nullptr; ///< on its way to the dictionary
    std::unique_ptr<KCInnerProcessDictionaryClient> m_Dictionary;
    bool m_UseCaching = true;
    bool m_ReleaseAfterUse = true;
    bool m_IsShared = false; // how the held module was loaded
};

/// As long as it lives, modules that other modules need are also looked for in this folder. Not nested: the
/// end of any of them ends the search.
class KELVO_API KCScopedDllDirectory {
public:
    KCScopedDllDirectory(const FM::KCStPath& folder, const char* subfolder);
    KCScopedDllDirectory(const KCScopedDllDirectory&) = delete;
    KCScopedDllDirectory& operator=(const KCScopedDllDirectory&) = delete;
    ~KCScopedDllDirectory();

private:
    FM::KCStPath m_Path;
};

/// A base for objects that wrap the procedures of a module.
class KELVO_API KCDLLInterface {
public:
    KCDLLInterface();
    KCDLLInterface(const KCDLLInterface&) = delete;
    KCDLLInterface& operator=(const KCDLLInterface&) = delete;
    virtual ~KCDLLInterface();

    /// Looks the procedures up in the module, and forgets them before it goes.
    virtual int Connect(KTNativeDLLRefType* module) = 0;
    virtual void Disconnect() = 0;

    void AssertProcAddressMap() const;

protected:
    std::map<std::string, void (*)()> m_ProcAddresses;
};

} // namespace kvKelvoV13_1_0_186::Utils
