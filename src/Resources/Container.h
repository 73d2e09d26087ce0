#pragma once

#include "Core/Errors.h"
#include "Files/Path.h"
#include "Files/Zip.h"
#include "Platform/names.h"
#include "Resources/ResKey.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

/// What the resource manager opens. Everybody else works with "Resources/ResourceManager.h".
namespace kvKelvoV13_1_0_186 {

class KCResContainer_Base;

enum KEContainerKind : uint32_t { eNoContainer, eBundleContainer, eModuleContainer };

/// Asks for the module inside a bundle, not for the bundle's folder.
inline constexpr unsigned int kOpenModule = 2;

/// Decides what a path or a loaded module is as a container.
class KELVO_API KCResContainerInfo : public KUValidatable {
public:
    KCResContainerInfo(const FM::KCStPath& path, unsigned int flags, int permission);
    KCResContainerInfo(KTNativeDLLRefType* module, unsigned int flags);

    /// A file with the extension of a module.
    static bool IsNativeModuleFile(const FM::KCStPath& path);

    FM::KCStPath m_Path;
    unsigned int m_Flags;
    int m_Permission = 0;
    FM::KCStPath m_ResourcesPath; ///< containers are told apart by it
    FM::KCStPath m_BundlePath;
    KEContainerKind m_Kind = eNoContainer;
    KTNativeDLLRefType* m_Module = nullptr;

private:
    void OpenModuleFile(const FM::KCStPath& file);
    void OpenBundle(const FM::KCStPath& bundle);
};

enum KEResourceState : uint32_t { eResAdded = 2, eResChanged = 4, eResDeleted = 16 };

/// A loaded resource. It releases its object when it goes.
class KTResourceType {
public:
    KTResourceType(const KCResKey& key, KCResContainer_Base* container)
        : m_Key(key), m_Container(container) {}
    KTResourceType(const KTResourceType&) = delete;
    KTResourceType& operator=(const KTResourceType&) = delete;
    ~KTResourceType();

    RM::KCResConvertObj& Converter() const;
    int ReleaseObject();
    /// Whoever has the object keeps it as long as the resource.
    void RetireObject();
    void SetObject(const void* data, uint64_t size);
    /// For a write. A converter that filters makes another object and no bytes: the one that is there stays.
    int MakeBytes();
    /// Where the object is the bytes, they are read from here on: the caller may free what it gave.
    void ReadOwnBytes();

    const KCResKey m_Key;
    RM::KCResData m_Data;
    std::atomic<int> m_RetainCount = 0;
    uint32_t m_State = 0;
    KTResourceType* m_Base = nullptr; ///< what it was derived from, with a retain
    bool m_IsOutdated = false;        ///< for who holds it; others get what is made of the changed resource
    bool m_IsBaseObject = false;      ///< the converter kept the base's object, which stays the base's
    Utils::KCStMemObj m_Copy;         ///< the caller's bytes, when they were copied
    std::vector<std::unique_ptr<KTResourceType>> m_Retired; ///< only their objects count
    KCResContainer_Base* const m_Container;
};

/// Only a name for callers: every one is a `KCResContainer_Base`.
class KTResContainerType {
protected:
    ~KTResContainerType() = default;
};

/// The loaded resources of an open container, one for each key and converter, and what all kinds of
/// containers do with them. Everything runs under the container's lock.
class KELVO_API KCResContainer_Base : public KTResContainerType, public KCResContainerInfo {
public:
    explicit KCResContainer_Base(const KCResContainerInfo& info);
    KCResContainer_Base(const KCResContainer_Base&) = delete;
    KCResContainer_Base& operator=(const KCResContainer_Base&) = delete;
    ~KCResContainer_Base() override;

    void Lock() { m_Lock.lock(); }
    void Unlock() { m_Lock.unlock(); }

    /// Types and IDs come from descriptions too: false when they lead out of the container.
    virtual bool IsInside(const KCResKey& key) const;
    virtual int GetRawResSize(const KCResKey& key, uint64_t& size);
    virtual bool DoesResourceExist(const KCResKey& key) = 0;
    virtual const FM::KCStPath& GetContainerPath() = 0;
    virtual const FM::KCStPath& GetResourcesFolderPath();
    virtual int GetPathToActualFile(const KCResKey& key, FM::KCStPath& path) = 0;
    virtual int GetPathToTheoreticalFile(const KCResKey& key, FM::KCStPath& path) = 0;
    virtual int GetResTypeList(std::vector<KCFixedString<31>>& types) = 0;
    virtual int GetResIDList(const KCFixedString<31>& type, std::vector<KCFixedString<31>>& ids) = 0;
    virtual void OnReopen();
    virtual void OnCloseStillRetained();
    virtual bool IsModule();
    virtual int GetRawResourceData(const KCResKey& key, Utils::KCStMemObj& bytes);
    /// The one that was attached last, of those that are still loaded.
    int GetHMODULE(KTNativeDLLRefType*& module);
    void AttachModule(KTNativeDLLRefType* module);
    /// Fills the record's bytes.
    virtual int LoadResource(KTResourceType* record) = 0;
    virtual int WriteNewResource(KTResourceType* record);
    virtual int WriteChangedResource(KTResourceType* record) = 0;
    virtual int DeleteResource(KTResourceType* record) = 0;
    /// Around each 30 resources that are written, and after the last one.
    virtual int BeginWrite();
    virtual int EndWrite();
    virtual int FinishWrite();

    int GetAResource(const KCResKey& key, KTResourceType*& out);
    int GetResourceAndData(const KCResKey& key, KTResourceType*& out, void*& data, uint64_t& size);
    int AddResource(const KCResKey& key, const void* data, uint64_t size, KTResourceType*& out);
    int AddOrReplaceResource(const KCResKey& key, const void* data, uint64_t size, KTResourceType*& out);
    int AddResourceCopyData(const KCResKey& key, const void* data, uint64_t size, KTResourceType*& out);
    int UpdateResource(KTResourceType* record, const void* data, uint64_t size);
    int ReleaseResource(KTResourceType*& resource);
    int ReleaseResources(KTResourceType** resources, uint64_t count);
    int ReleaseAllResources();
    int MarkResourceForDelete(KTResourceType* record);
    /// Prefers the record that was loaded with the key's converter.
    bool IsResourceLoaded(const KCResKey& key, KTResourceType*& out) const;
    uint64_t CountLoadedResources() const { return m_Records.size(); }

    bool GetResourceAttrib(const KCResKey& key, const char* name, KCFixedStringBase& value) const;
    void SetResourceAttrib(const KCResKey& key, const char* name, const char* value);
    bool HasResourceAttrib(const KCResKey& key, const char* name) const;

    int WriteResContainer();
    int WriteResource(KTResourceType* record);

    /// A new one whenever all resources go at once.
    uint64_t GetOpeningNumber() const { return m_OpeningNumber; }

    /// The manager's, under its own lock.
    uint32_t m_RetainCount = 0;
    /// False once the manager has given it up; a caller may still hold it.
    bool m_IsOpen = true;

protected:
    using Attributes = std::map<KCFixedString<63>, KCFixedString<127>>;
    Attributes m_Attributes;

private:
    struct ByKey {
        using is_transparent = void;
        static const KCResKey& KeyOf(const KCResKey& key) { return key; }
        static const KCResKey& KeyOf(const std::unique_ptr<KTResourceType>& record) { return record->m_Key; }
        bool operator()(const auto& a, const auto& b) const { return KeyOf(a) < KeyOf(b); }
    };
    using Records = std::multiset<std::unique_ptr<KTResourceType>, ByKey>;

    /// Of a module that has gone, the handle may be another one's by now.
    struct KSAttachedModule {
        KTNativeDLLRefType* m_Module;
        std::string m_File;
    };
    void ForgetModulesThatHaveGone();

    KTResourceType* Find(const KCResKey& key) const;
    Records::iterator Find(const KTResourceType* record) const;
    KTResourceType* Insert(std::unique_ptr<KTResourceType> record);
    int ReadBytes(KTResourceType& record);
    int Derive(const KCResKey& key, KTResourceType*& out);
    void MarkChanged(KTResourceType& record);
    void TakeObjectFromDerived(const KTResourceType* base);
    int WriteOneResource(KTResourceType* record, bool& removed);
    void Remove(KTResourceType* record);

    std::vector<KSAttachedModule> m_Modules;
    Records m_Records;
    Records m_Removed; ///< deleted ones without their objects: somebody may still hold a handle
    uint64_t m_OpeningNumber;
    /// Recursive: while a damaged document is reported, the host may ask for another resource.
    std::recursive_mutex m_Lock;
};

/// The folder "Contents/Resources" of a bundle: a folder of files, or a zip archive, for each type.
class KELVO_API KCResContainer_Bundle : public KCResContainer_Base {
public:
    explicit KCResContainer_Bundle(const KCResContainerInfo& info);

    bool IsInside(const KCResKey& key) const override;
    int GetRawResSize(const KCResKey& key, uint64_t& size) override;
    bool DoesResourceExist(const KCResKey& key) override;
    const FM::KCStPath& GetContainerPath() override;
    int GetPathToActualFile(const KCResKey& key, FM::KCStPath& path) override;
    int GetPathToTheoreticalFile(const KCResKey& key, FM::KCStPath& path) override;
    int GetResTypeList(std::vector<KCFixedString<31>>& types) override;
    int GetResIDList(const KCFixedString<31>& type, std::vector<KCFixedString<31>>& ids) override;
    bool IsModule() override;
    int GetRawResourceData(const KCResKey& key, Utils::KCStMemObj& bytes) override;
    int LoadResource(KTResourceType* record) override;
    int WriteChangedResource(KTResourceType* record) override;
    int DeleteResource(KTResourceType* record) override;

private:
    void ReadResourceConfig(const FM::KCStPath& file);

    KCFixedString<15> ExtensionOf(const KCFixedString<31>& type) const;
    int GetArchivedSize(const KCResKey& key, uint64_t& size);
    KCFixedString<255> FileNameOf(const KCResKey& key) const;
    int ResolveResourceFile(const KCResKey& key, FM::KCStPath& actual, FM::KCStPath& theoretical) const;
    int FindResourcePaths(const KCResKey& key, FM::KCStPath& actual, FM::KCStPath& theoretical);
    bool GetTypeZipPath(const KCFixedString<31>& type, FM::KCStPath& archive) const;
    const FM::KCStFileReadFromZip* GetZipReader(const KCFixedString<31>& type);

    std::map<KCFixedString<31>, KCFixedString<15>> m_Extensions;
    std::map<KCFixedString<255>, KCFixedString<255>> m_Redirections;
    std::map<KCFixedString<31>, FM::KCStFileReadFromZip> m_ZipReaders;
};

/// The resources inside a module file. They can't be written.
class KELVO_API KCResContainer_dll : public KCResContainer_Base {
public:
    explicit KCResContainer_dll(const KCResContainerInfo& info);
    ~KCResContainer_dll() override;

    bool DoesResourceExist(const KCResKey& key) override;
    const FM::KCStPath& GetContainerPath() override;
    int GetPathToActualFile(const KCResKey& key, FM::KCStPath& path) override;
    int GetPathToTheoreticalFile(const KCResKey& key, FM::KCStPath& path) override;
    int GetResTypeList(std::vector<KCFixedString<31>>& types) override;
    int GetResIDList(const KCFixedString<31>& type, std::vector<KCFixedString<31>>& ids) override;
    int LoadResource(KTResourceType* record) override;
    int WriteChangedResource(KTResourceType* record) override;
    int DeleteResource(KTResourceType* record) override;

private:
    KTNativeDLLRefType* m_Resources; ///< for this container alone: an attached module may go before it
};

} // namespace kvKelvoV13_1_0_186
