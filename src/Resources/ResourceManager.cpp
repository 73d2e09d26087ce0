#include "Resources/ResourceManager.h"

#include "Core/Convert.h"
#include "Files/Path.h"
#include "Resources/Container.h"

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

namespace kvKelvoV13_1_0_186::RM {
namespace {

using ContainerPtr = std::shared_ptr<KCResContainer_Base>;

/// The open containers by their handles, in parts with a lock each: who works in one container doesn't wait
/// for those who work in others. Shared with whoever is at work in one while it is closed.
class KCOpenContainers {
public:
    void Add(const ContainerPtr& container) {
        Part& part = PartOf(container.get());
        const std::lock_guard lock(part.m_Lock);
        part.m_Containers.emplace(container.get(), container);
    }
    void Remove(KTResContainerType* handle) {
        Part& part = PartOf(handle);
        const std::lock_guard lock(part.m_Lock);
        part.m_Containers.erase(handle);
    }
    /// Null when it isn't open.
    ContainerPtr Find(KTResContainerType* handle) {
        Part& part = PartOf(handle);
        const std::lock_guard lock(part.m_Lock);
        const auto found = part.m_Containers.find(handle);
        return found != part.m_Containers.end() ? found->second : nullptr;
    }
    std::vector<ContainerPtr> All() {
        std::vector<ContainerPtr> all;
        for (Part& part : m_Parts) {
            const std::lock_guard lock(part.m_Lock);
            for (const auto& [handle, container] : part.m_Containers) all.push_back(container);
        }
        return all;
    }

private:
    struct alignas(64) Part {
        std::mutex m_Lock;
        std::map<KTResContainerType*, ContainerPtr> m_Containers;
    };
    Part& PartOf(KTResContainerType* handle) {
        constexpr uint64_t spread = 0x9E3779B97F4A7C15;
        return m_Parts[reinterpret_cast<uintptr_t>(handle) * spread >> 58];
    }

    std::array<Part, 64> m_Parts;
};

struct KCResourceManager {
    const uint64_t m_Flags;
    const KCFixedString<255> m_OwnerName;
};

/// Guards the manager, and opening and closing. Taken before a part's lock and before a container's; these
/// two are never held together.
std::mutex g_Lock;
std::unique_ptr<KCResourceManager> g_Manager;
KCOpenContainers g_Containers;

/// An open container with its lock held, or the reason why there is none.
class KCLockedContainer {
public:
    explicit KCLockedContainer(KTResContainerType* handle)
        : m_Container(g_Containers.Find(handle)), m_Error(handle ? eRMContainerNotFound : eMemNullPointer) {
        if (!m_Container) return;
        m_Container->Lock();
        if (m_Container->m_IsOpen) return;
        m_Container->Unlock(); // closed while we waited
        m_Container.reset();
    }
    KCLockedContainer(const KCLockedContainer&) = delete;
    KCLockedContainer& operator=(const KCLockedContainer&) = delete;
    ~KCLockedContainer() {
        if (m_Container) m_Container->Unlock();
    }

    explicit operator bool() const { return m_Container != nullptr; }
    KCResContainer_Base* operator->() const { return m_Container.get(); }
    int Error() const { return m_Error; }

private:
    ContainerPtr m_Container;
    int m_Error;
};

/// The same for the container that a resource belongs to.
class KCLockedOwner : public KCLockedContainer {
public:
    explicit KCLockedOwner(const KTResourceType* resource)
        : KCLockedContainer(resource ? resource->m_Container : nullptr), m_HasResource(resource) {}
    int Error() const { return m_HasResource ? KCLockedContainer::Error() : eRMInvalidResRef; }

private:
    bool m_HasResource;
};

/// Waits for those who are at work in it. Whoever comes later finds it closed.
void Close(KCResContainer_Base& container) {
    g_Containers.Remove(&container);
    container.Lock();
    container.m_IsOpen = false;
    container.ReleaseAllResources();
    container.Unlock();
}

/// Null when there is none.
ContainerPtr FindByPath(const FM::KCStPath& resourcesPath) {
    for (const ContainerPtr& container : g_Containers.All())
        if (container->m_ResourcesPath == resourcesPath) return container;
    return nullptr;
}

ContainerPtr MakeContainer(const KCResContainerInfo& info) {
    if (info.m_Kind == eBundleContainer) return std::make_shared<KCResContainer_Bundle>(info);
    return std::make_shared<KCResContainer_dll>(info);
}

int Open(const KCResContainerInfo& info, ContainerPtr& container) {
    if (!g_Manager) return eRMContainerNotFound;
    if (!info.IsValid()) return info.GetError();
    container = FindByPath(info.m_ResourcesPath);
    if (container) {
        ++container->m_RetainCount;
        container->OnReopen();
        return eNoErr;
    }
    container = MakeContainer(info);
    if (!container->IsValid()) return info.m_Module ? container->GetError() : eRMInvalidResContainer;
    container->m_RetainCount = 1;
    g_Containers.Add(container);
    return eNoErr;
}

} // namespace

int Init(uint64_t flags, const char* ownerName) {
    const std::lock_guard lock(g_Lock);
    if (!g_Manager) g_Manager.reset(new KCResourceManager{flags, ownerName});
    return eNoErr;
}

int Dispose() {
    const std::lock_guard lock(g_Lock);
    if (!g_Manager) return eNoErr;
    for (const ContainerPtr& container : g_Containers.All()) Close(*container);
    g_Manager.reset();
    return eNoErr;
}

KEManagerInitOptions GetRuntimeEnviron() {
    constexpr uint64_t isLibrary = 0x20;
    const std::lock_guard lock(g_Lock);
    return g_Manager && g_Manager->m_Flags & isLibrary ? eLibraryRuntimeEnviron : eNoRuntimeEnviron;
}

void* GetResourceManagerObjectCurrent() {
    const std::lock_guard lock(g_Lock);
    return g_Manager.get();
}

const char* GetResourceManagerObjectCurrentOwnerName() {
    const std::lock_guard lock(g_Lock);
    return g_Manager ? g_Manager->m_OwnerName.c_str() : "";
}

void* GetResourceManagerObjectFromContainerPtr(KTResContainerType* container) {
    return IsOpenResContainer(container) ? GetResourceManagerObjectCurrent() : nullptr;
}

bool IsResContainerFromCurrentResourceManagerObject(KTResContainerType* container) {
    return !container || IsOpenResContainer(container);
}

int GetResourceManagerInfo(KSResourceManagerInfo& info, KTResContainerType* container) {
    const std::lock_guard lock(g_Lock);
    for (const ContainerPtr& open : g_Containers.All()) {
        if (container && container != open.get()) continue;
        ++info.m_Containers;
        info.m_Retains += open->m_RetainCount;
        open->Lock();
        info.m_LoadedResources += open->CountLoadedResources();
        open->Unlock();
    }
    return container && info.m_Containers == 0 ? eRMInvalidResContainer : eNoErr;
}

void DumpResFileMap() {
    KSResourceManagerInfo info;
    GetResourceManagerInfo(info, nullptr);
}

void TestStuff() {}

int OpenResContainer(const FM::KCStPath& path, int permission, KTResContainerType*& container,
                     unsigned int flags) {
    container = nullptr;
    const std::lock_guard lock(g_Lock);
    ContainerPtr opened;
    const int error = Open(KCResContainerInfo(path, flags, permission), opened);
    if (error == eNoErr) container = opened.get();
    return error;
}

int AttachResContainer(KTNativeDLLRefType* module, KTResContainerType*& container, unsigned int flags) {
    container = nullptr;
    const std::lock_guard lock(g_Lock);
    ContainerPtr opened;
    if (const int error = Open(KCResContainerInfo(module, flags), opened)) return error;
    opened->Lock();
    opened->AttachModule(module);
    opened->Unlock();
    container = opened.get();
    return eNoErr;
}

int CloseResContainer(KTResContainerType*& container) {
    KTResContainerType* const handle = std::exchange(container, nullptr);
    if (!handle) return eMemNullPointer;
    const std::lock_guard lock(g_Lock);
    const ContainerPtr open = g_Containers.Find(handle);
    if (!open) return eRMContainerNotFound;
    if (--open->m_RetainCount > 0)
        open->OnCloseStillRetained();
    else
        Close(*open);
    return eNoErr;
}

int DetachResContainer(KTResContainerType*& container) { return CloseResContainer(container); }

bool IsOpenResContainer(KTResContainerType* container) { return g_Containers.Find(container) != nullptr; }

bool IsBundleResContainer(KTResContainerType* container) {
    const KCLockedContainer open(container);
    return open && !open->IsModule();
}

int IsResContainer(const FM::KCStPath& path, bool& isContainer) {
    isContainer = FM::IsExistingBundle(path) || KCResContainerInfo::IsNativeModuleFile(path);
    return eNoErr;
}

uint64_t GetRetainCount(const FM::KCStPath& path) {
    const std::lock_guard lock(g_Lock);
    const ContainerPtr container = FindByPath(path);
    return container ? container->m_RetainCount : 0;
}

uint64_t GetRetainCount(KTResContainerType* container) {
    const std::lock_guard lock(g_Lock);
    const ContainerPtr open = g_Containers.Find(container);
    return open ? open->m_RetainCount : 0;
}

uint64_t GetOSRetainCount(KTResContainerType*) { return 0; }

int GetContainerPath(KTResContainerType* container, FM::KCStPath& out) {
    const KCLockedContainer open(container);
    if (!open) return open.Error();
    out = open->GetContainerPath();
    return eNoErr;
}

int GetResourcesFolderPath(KTResContainerType* container, FM::KCStPath& out) {
    const KCLockedContainer open(container);
    if (!open) return open.Error();
    out = open->GetResourcesFolderPath();
    return eNoErr;
}

int GetHMODULE(KTResContainerType* container, KTNativeDLLRefType*& module) {
    const KCLockedContainer open(container);
    return open ? open->GetHMODULE(module) : open.Error();
}

int GetAResource(KTResContainerType* container, const KCResKey& key, KTResourceType*& resource,
                 unsigned int) {
    const KCLockedContainer open(container);
    return open ? open->GetAResource(key, resource) : open.Error();
}

int GetResourceAndData(KTResContainerType* container, const KCResKey& key, KTResourceType*& resource,
                       void*& data, uint64_t& size, unsigned int) {
    const KCLockedContainer open(container);
    return open ? open->GetResourceAndData(key, resource, data, size) : open.Error();
}

int AddResource(KTResContainerType* container, const KCResKey& key, const void* data, uint64_t size,
                KTResourceType*& resource, unsigned int) {
    const KCLockedContainer open(container);
    return open ? open->AddResource(key, data, size, resource) : open.Error();
}

int AddOrReplaceResource(KTResContainerType* container, const KCResKey& key, const void* data, uint64_t size,
                         KTResourceType*& resource, unsigned int) {
    const KCLockedContainer open(container);
    return open ? open->AddOrReplaceResource(key, data, size, resource) : open.Error();
}

int AddResourceCopyData(KTResContainerType* container, const KCResKey& key, const void* data, uint64_t size,
                        KTResourceType*& resource) {
    const KCLockedContainer open(container);
    return open ? open->AddResourceCopyData(key, data, size, resource) : open.Error();
}

bool DoesResourceExist(KTResContainerType* container, const KCResKey& key) {
    const KCLockedContainer open(container);
    return open && open->DoesResourceExist(key);
}

bool IsResourceLoaded(KTResContainerType* container, const KCResKey& key, KTResourceType*& resource) {
    const KCLockedContainer open(container);
    return open && open->IsResourceLoaded(key, resource);
}

int GetRawResSize(KTResContainerType* container, const KCResKey& key, uint64_t& size) {
    const KCLockedContainer open(container);
    return open ? open->GetRawResSize(key, size) : open.Error();
}

int GetRawResourceData(KTResContainerType* container, const KCResKey& key, Utils::KCStMemObj& bytes) {
    const KCLockedContainer open(container);
    return open ? open->GetRawResourceData(key, bytes) : open.Error();
}

int GetPathToActualFile(KTResContainerType* container, const KCResKey& key, FM::KCStPath& out) {
    const KCLockedContainer open(container);
    return open ? open->GetPathToActualFile(key, out) : open.Error();
}

int GetPathToTheoreticalFile(KTResContainerType* container, const KCResKey& key, FM::KCStPath& out) {
    const KCLockedContainer open(container);
    return open ? open->GetPathToTheoreticalFile(key, out) : open.Error();
}

int GetModificationTime(KTResContainerType* container, const KCResKey& key, int64_t& time) {
    FM::KCStPath file;
    if (const int error = GetPathToActualFile(container, key, file)) return error;
    time = file.GetFileLastWriteTime();
    return eNoErr;
}

bool GetResourceAttrib(KTResContainerType* container, const KCResKey& key, const char* name,
                       KCFixedStringBase& value) {
    const KCLockedContainer open(container);
    return open && open->GetResourceAttrib(key, name, value);
}

void SetResourceAttrib(KTResContainerType* container, const KCResKey& key, const char* name,
                       const char* value) {
    const KCLockedContainer open(container);
    if (open) open->SetResourceAttrib(key, name, value);
}

bool HasResourceAttrib(KTResContainerType* container, const KCResKey& key, const char* name) {
    const KCLockedContainer open(container);
    return open && open->HasResourceAttrib(key, name);
}

int GetResTypeList(KTResContainerType* container, std::vector<KCFixedString<31>>& types) {
    const KCLockedContainer open(container);
    return open ? open->GetResTypeList(types) : open.Error();
}

int GetResIDList(KTResContainerType* container, const KCFixedString<31>& type,
                 std::vector<KCFixedString<31>>& ids) {
    const KCLockedContainer open(container);
    return open ? open->GetResIDList(type, ids) : open.Error();
}

int GetResIDList(KTResContainerType* container, const KCFixedString<31>& type, std::vector<short>& ids) {
    std::vector<KCFixedString<31>> texts;
    int result = GetResIDList(container, type, texts);
    if (result != eNoErr) return result;
    ids.reserve(ids.size() + texts.size());
    for (const KCFixedString<31>& text : texts) result = KUAtoi(text.c_str(), ids.emplace_back());
    return result;
}

int ReleaseAllResources(KTResContainerType* container) {
    const KCLockedContainer open(container);
    return open ? open->ReleaseAllResources() : open.Error();
}

int ReleaseResources(KTResContainerType* container, KTResourceType** resources, uint64_t count) {
    const KCLockedContainer open(container);
    return open ? open->ReleaseResources(resources, count) : open.Error();
}

int WriteResContainer(KTResContainerType* container) {
    const KCLockedContainer open(container);
    return open ? open->WriteResContainer() : open.Error();
}

int GetResData(KTResourceType* resource, void*& data) {
    data = nullptr;
    const KCLockedOwner owner(resource);
    if (!owner) return owner.Error();
    data = resource->m_Data.m_Ptr;
    return eNoErr;
}

int GetResSize(KTResourceType* resource, uint64_t& size) {
    size = 0;
    const KCLockedOwner owner(resource);
    if (!owner) return owner.Error();
    size = resource->m_Data.m_Size;
    return eNoErr;
}

int GetResInfo(KTResourceType* resource, KCResKey& key) {
    const KCLockedOwner owner(resource);
    if (!owner) return owner.Error();
    key = resource->m_Key;
    return eNoErr;
}

int UpdateResource(KTResourceType* resource, const void* data, uint64_t size) {
    const KCLockedOwner owner(resource);
    return owner ? owner->UpdateResource(resource, data, size) : owner.Error();
}

int WriteResource(KTResourceType* resource) {
    const KCLockedOwner owner(resource);
    return owner ? owner->WriteResource(resource) : owner.Error();
}

int MarkResourceForDelete(KTResourceType* resource) {
    const KCLockedOwner owner(resource);
    return owner ? owner->MarkResourceForDelete(resource) : owner.Error();
}

int RetainResource(KTResourceType* resource) {
    if (!resource) return eRMInvalidResRef;
    ++resource->m_RetainCount;
    return eNoErr;
}

int ReleaseResource(KTResourceType*& resource) {
    const KCLockedOwner owner(resource);
    return owner ? owner->ReleaseResource(resource) : owner.Error();
}

int CopyResourceToKCStMemObj(KTResourceType* resource, Utils::KCStMemObj& bytes) {
    const KCLockedOwner owner(resource);
    if (!owner) return owner.Error();
    return bytes.Assign(static_cast<const char*>(resource->m_Data.m_Ptr), resource->m_Data.m_Size);
}

KSResourceOrigin GetResourceOrigin(KTResourceType* resource) {
    const KCLockedOwner owner(resource);
    return owner ? KSResourceOrigin{resource->m_Container, owner->GetOpeningNumber()} : KSResourceOrigin();
}

void ReleaseResourceOf(const KSResourceOrigin& origin, KTResourceType* resource) {
    const KCLockedContainer open(origin.m_Container);
    if (open && open->GetOpeningNumber() == origin.m_OpeningNumber) open->ReleaseResource(resource);
}

} // namespace kvKelvoV13_1_0_186::RM
