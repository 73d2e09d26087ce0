#pragma once

#include "Platform/names.h"
#include "Resources/ResKey.h"

#include <cstdint>
#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace FM {
class KCStPath;
}

/// An open container: the resources of a bundle, or of a module.
class KTResContainerType;
/// A loaded resource, valid while it is retained and its container is open.
class KTResourceType;

struct KSResourceManagerInfo {
    uint64_t m_Containers = 0;
    uint64_t m_Retains = 0; ///< how often they are open
    uint64_t m_LoadedResources = 0;
};

enum KEManagerInitOptions : int {
    eNoRuntimeEnviron = 0,
    eLibraryRuntimeEnviron = 5,
};

/// All resources of the process: descriptions, images and presets, found in the plug-ins' bundles and
/// modules.
///
/// A container is opened once for each path and shared; a resource is loaded once for each key and converter
/// and shared. Any thread may call. `int` results are error codes; on a container that isn't open they are
/// eRMContainerNotFound, a bool is false and a count is 0. `flags` of single resources change nothing.
namespace RM {

KELVO_API int Init(uint64_t flags, const char* ownerName);
/// Closes all containers; their handles are invalid from then on.
KELVO_API int Dispose();
KELVO_API KEManagerInitOptions GetRuntimeEnviron();
KELVO_API void* GetResourceManagerObjectCurrent();
/// Empty without a manager.
KELVO_API const char* GetResourceManagerObjectCurrentOwnerName();
KELVO_API void* GetResourceManagerObjectFromContainerPtr(KTResContainerType* container);
KELVO_API bool IsResContainerFromCurrentResourceManagerObject(KTResContainerType* container);
/// Adds to the record; all containers for null.
KELVO_API int GetResourceManagerInfo(KSResourceManagerInfo& info, KTResContainerType* container);
/// Waits until each container has finished its operation.
KELVO_API void DumpResFileMap();
/// Does nothing.
KELVO_API void TestStuff();

// Containers

/// With bit 2 of the flags, the module inside a bundle. Permission 0 is for reading.
KELVO_API int OpenResContainer(const FM::KCStPath& path, int permission, KTResContainerType*& container,
                               unsigned int flags);
/// The bundle around a loaded module; with bit 2 of the flags, the module itself.
KELVO_API int AttachResContainer(KTNativeDLLRefType* module, KTResContainerType*& container,
                                 unsigned int flags);
/// Both clear the variable. The last one drops what was not written.
KELVO_API int CloseResContainer(KTResContainerType*& container);
KELVO_API int DetachResContainer(KTResContainerType*& container);
KELVO_API bool IsOpenResContainer(KTResContainerType* container);
KELVO_API bool IsBundleResContainer(KTResContainerType* container);
/// Whether the path could be opened: an existing bundle or a module file.
KELVO_API int IsResContainer(const FM::KCStPath& path, bool& isContainer);
/// By the path of its resources: the folder inside the bundle, or the module file.
KELVO_API uint64_t GetRetainCount(const FM::KCStPath& path);
KELVO_API uint64_t GetRetainCount(KTResContainerType* container);
KELVO_API uint64_t GetOSRetainCount(KTResContainerType* container);
KELVO_API int GetContainerPath(KTResContainerType* container, FM::KCStPath& out);
KELVO_API int GetResourcesFolderPath(KTResContainerType* container, FM::KCStPath& out);
KELVO_API int GetHMODULE(KTResContainerType* container, KTNativeDLLRefType*& module);

// Resources by their key

/// Each of these leaves one retain to give back with `ReleaseResource`.
KELVO_API int GetAResource(KTResContainerType* container, const KCResKey& key, KTResourceType*& resource,
                           unsigned int flags);
/// A key with a sub-ID gives what its converter derives from the resource.
KELVO_API int GetResourceAndData(KTResContainerType* container, const KCResKey& key,
                                 KTResourceType*& resource, void*& data, uint64_t& size, unsigned int flags);
/// The data is not copied: it stays until the resource is written or released, and an object belongs to the
/// resource. eRMResExists when the container has the key.
KELVO_API int AddResource(KTResContainerType* container, const KCResKey& key, const void* data, uint64_t size,
                          KTResourceType*& resource, unsigned int flags);
/// Gives a loaded resource the new data, without a further retain.
KELVO_API int AddOrReplaceResource(KTResContainerType* container, const KCResKey& key, const void* data,
                                   uint64_t size, KTResourceType*& resource, unsigned int flags);
KELVO_API int AddResourceCopyData(KTResContainerType* container, const KCResKey& key, const void* data,
                                  uint64_t size, KTResourceType*& resource);
KELVO_API bool DoesResourceExist(KTResContainerType* container, const KCResKey& key);
/// Without a retain.
KELVO_API bool IsResourceLoaded(KTResContainerType* container, const KCResKey& key,
                                KTResourceType*& resource);
/// The stored bytes, without loading the resource; bundles only.
KELVO_API int GetRawResSize(KTResContainerType* container, const KCResKey& key, uint64_t& size);
KELVO_API int GetRawResourceData(KTResContainerType* container, const KCResKey& key,
                                 Utils::KCStMemObj& bytes);
/// The file that holds the resource: its own, or an archive or module.
KELVO_API int GetPathToActualFile(KTResContainerType* container, const KCResKey& key, FM::KCStPath& out);
/// Where its own file is or would be.
KELVO_API int GetPathToTheoreticalFile(KTResContainerType* container, const KCResKey& key, FM::KCStPath& out);
KELVO_API int GetModificationTime(KTResContainerType* container, const KCResKey& key, int64_t& time);
/// Attributes come from the bundle's configuration; what is set here lasts as long as the container.
KELVO_API bool GetResourceAttrib(KTResContainerType* container, const KCResKey& key, const char* name,
                                 KCFixedStringBase& value);
KELVO_API void SetResourceAttrib(KTResContainerType* container, const KCResKey& key, const char* name,
                                 const char* value);
KELVO_API bool HasResourceAttrib(KTResContainerType* container, const KCResKey& key, const char* name);

// All resources of a container

KELVO_API int GetResTypeList(KTResContainerType* container, std::vector<KCFixedString<31>>& types);
KELVO_API int GetResIDList(KTResContainerType* container, const KCFixedString<31>& type,
                           std::vector<KCFixedString<31>>& ids);
/// An ID that is no number counts as 0; the result is that of the last one.
KELVO_API int GetResIDList(KTResContainerType* container, const KCFixedString<31>& type,
                           std::vector<short>& ids);
/// Whatever their retains.
KELVO_API int ReleaseAllResources(KTResContainerType* container);
KELVO_API int ReleaseResources(KTResContainerType* container, KTResourceType** resources, uint64_t count);
/// Writes what was added, changed or marked for deletion. What fails stays as it is for the next time, and
/// the first failure is returned.
KELVO_API int WriteResContainer(KTResContainerType* container);

// Loaded resources

KELVO_API int GetResData(KTResourceType* resource, void*& data);
KELVO_API int GetResSize(KTResourceType* resource, uint64_t& size);
KELVO_API int GetResInfo(KTResourceType* resource, KCResKey& key);
/// The data is not copied: it stays until the resource is written or released, and an object belongs to the
/// resource.
KELVO_API int UpdateResource(KTResourceType* resource, const void* data, uint64_t size);
KELVO_API int WriteResource(KTResourceType* resource);
KELVO_API int MarkResourceForDelete(KTResourceType* resource);
KELVO_API int RetainResource(KTResourceType* resource);
/// The last release clears the variable.
KELVO_API int ReleaseResource(KTResourceType*& resource);
KELVO_API int CopyResourceToKCStMemObj(KTResourceType* resource, Utils::KCStMemObj& bytes);

/// Where a resource was loaded. The number tells the container from a later one at the same address, and from
/// itself after all its resources were released at once.
struct KSResourceOrigin {
    KTResContainerType* m_Container = nullptr;
    uint64_t m_OpeningNumber = 0;
};
KELVO_API KSResourceOrigin GetResourceOrigin(KTResourceType* resource);
/// For handles that are kept for long: when what they were loaded from has gone, so have they, and nothing
/// happens.
KELVO_API void ReleaseResourceOf(const KSResourceOrigin& origin, KTResourceType* resource);

} // namespace RM
} // namespace kvKelvoV13_1_0_186
