#pragma once

#include "Core/Errors.h"
#include "Files/Path.h"
#include "Resources/ResUser.h"
#include "Resources/ResourceManager.h"

#include <string>
#include <vector>

/// Objects that give back what they opened or loaded. Each keeps the reason of its failure.
namespace kvKelvoV13_1_0_186::RM {

/// An open resource container. It is a resource user of its own: what was loaded through it goes with it.
class KELVO_API KCStResContainer : public KUValidatable, public KCResContainerUser {
public:
    KCStResContainer(const FM::KCStPath& path, int permission, unsigned int flags);
    KCStResContainer(KTNativeDLLRefType* const module, unsigned int flags);
    /// One that somebody else opened, and closes.
    explicit KCStResContainer(KTResContainerType* const container);
    KCStResContainer(const KCStResContainer&) = delete;
    KCStResContainer& operator=(const KCStResContainer&) = delete;
    ~KCStResContainer() override;

    bool DoesNativeResourceExist(const KCResKey& key) const;
    int GetContainerPath(FM::KCStPath& path) const;
    int GetResourcesFolderPath(FM::KCStPath& path) const;
    int GetPathToActualFile(const KCResKey& key, FM::KCStPath& path) const;
    int GetRawResSize(const KCResKey& key, uint64_t& size);
    KTResContainerType* GetResContainerRef() const { return m_Container; }
    KTResContainerType*& GetResContainerRefRef() { return m_Container; }

    /// Appends the keys of all resources, sorted by type and ID.
    int GetResourceList(std::vector<KCResKey>& keys) const;
    /// Appends in the container's order.
    int GetResourceListByType(const KCFixedString<31>& type, std::vector<KCResKey>& keys) const;

protected:
    bool IsValidSelf() const override;

private:
    KTResContainerType* m_Container = nullptr;
    bool m_Opened = false;
    bool m_Attached = false;
};

/// A loaded resource. A copy has a retain of its own.
class KELVO_API KCStRes : public KUValidatable {
public:
    KCStRes();
    KCStRes(KTResContainerType* const container, const KCResKey& key);
    /// The user releases it, not this object.
    KCStRes(KCResContainerUser& user, const KCResKey& key);
    KCStRes(const KCStRes& other);
    KCStRes& operator=(const KCStRes& other);
    ~KCStRes() override;

    /// Keeps a resource that it has already.
    int LoadResource(KTResContainerType* const container, const KCResKey& key);
    void* GetResData() const;
    uint64_t GetResSize() const;
    KTResourceType* GetResRef() const { return m_Resource; }
    void SetReleaseInDestructor(bool release) { m_ReleaseInDestructor = release; }

    /// Both replace the content, and leave it after a failure.
    int CopyResourceToStdString(std::string& text);
    int CopyResourceToKCStMemObj(Utils::KCStMemObj& block);

protected:
    bool IsValidSelf() const override;

private:
    KTResourceType* m_Resource = nullptr;
    KSResourceOrigin m_Origin;
    bool m_ReleaseInDestructor = true;
};

/// A resource as a file that the system or another program can open. It is written when it is missing or made
/// of another version of the resource, and stays.
class KELVO_API KCStResCacheFile : public KUValidatable {
public:
    /// In the user's cache folder. Process code gets the extension "dll".
    KCStResCacheFile(KTResContainerType* container, const KCResKey& key);
    KCStResCacheFile(KTResContainerType* container, const FM::KCStPath& cacheFile, const KCResKey& key);

    FM::KCStPath& GetCacheFilePath() { return m_CacheFilePath; }

protected:
    int CheckAndWriteCacheFile(KTResContainerType* container, const KCResKey& key);
    bool DoesCacheFileExistAndUpToDate(KTResContainerType* container, const KCResKey& key) const;

private:
    FM::KCStPath m_CacheFilePath;
};

} // namespace kvKelvoV13_1_0_186::RM
