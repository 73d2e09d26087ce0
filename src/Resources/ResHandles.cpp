#include "Resources/ResHandles.h"

#include "Files/File.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <utility>

namespace kvKelvoV13_1_0_186::RM {

KCStResContainer::KCStResContainer(const FM::KCStPath& path, int permission, unsigned int flags)
    : KUValidatable(eNoErr), KCResContainerUser(m_Container) {
    SetError(OpenResContainer(path, permission, m_Container, flags));
    m_Opened = GetError() == eNoErr;
}

KCStResContainer::KCStResContainer(KTNativeDLLRefType* const module, unsigned int flags)
    : KUValidatable(eNoErr), KCResContainerUser(m_Container) {
    SetError(AttachResContainer(module, m_Container, flags));
    m_Attached = GetError() == eNoErr;
}

KCStResContainer::KCStResContainer(KTResContainerType* const container)
    : KUValidatable(eNoErr), KCResContainerUser(m_Container), m_Container(container) {}

KCStResContainer::~KCStResContainer() {
    ReleaseAllLoadedResources();
    if (m_Attached)
        DetachResContainer(m_Container);
    else if (m_Opened)
        CloseResContainer(m_Container);
}

bool KCStResContainer::IsValidSelf() const { return m_Container; }

bool KCStResContainer::DoesNativeResourceExist(const KCResKey& key) const {
    return DoesResourceExist(m_Container, key);
}

int KCStResContainer::GetContainerPath(FM::KCStPath& path) const {
    return RM::GetContainerPath(m_Container, path);
}

int KCStResContainer::GetResourcesFolderPath(FM::KCStPath& path) const {
    return RM::GetResourcesFolderPath(m_Container, path);
}

int KCStResContainer::GetPathToActualFile(const KCResKey& key, FM::KCStPath& path) const {
    return RM::GetPathToActualFile(m_Container, key, path);
}

int KCStResContainer::GetRawResSize(const KCResKey& key, uint64_t& size) {
    return RM::GetRawResSize(m_Container, key, size);
}

int KCStResContainer::GetResourceList(std::vector<KCResKey>& keys) const {
    std::vector<KCFixedString<31>> types;
    int result = GetResTypeList(m_Container, types);
    std::sort(types.begin(), types.end());
    for (const KCFixedString<31>& type : types) {
        std::vector<KCFixedString<31>> ids;
        result = GetResIDList(m_Container, type, ids);
        std::sort(ids.begin(), ids.end());
        for (const KCFixedString<31>& id : ids) keys.emplace_back(type, id);
    }
    return result;
}

int KCStResContainer::GetResourceListByType(const KCFixedString<31>& type,
                                            std::vector<KCResKey>& keys) const {
    std::vector<KCFixedString<31>> ids;
    const int result = GetResIDList(m_Container, type, ids);
    for (const KCFixedString<31>& id : ids) keys.emplace_back(type, id);
    return result;
}

KCStRes::KCStRes() : KUValidatable(eRMInvalidResRef) {}

KCStRes::KCStRes(KTResContainerType* const container, const KCResKey& key) : KCStRes() {
    LoadResource(container, key);
}

KCStRes::KCStRes(KCResContainerUser& user, const KCResKey& key) : KCStRes() {
    m_ReleaseInDestructor = false;
    LoadResource(user.ResourceContainer(), key);
    user.RememberLoadedResource(m_Resource);
}

KCStRes::KCStRes(const KCStRes& other)
    : KUValidatable(other), m_Resource(other.m_Resource), m_Origin(other.m_Origin) {
    if (m_Resource) SetError(RetainResource(m_Resource));
}

KCStRes& KCStRes::operator=(const KCStRes& other) {
    KCStRes copy(other);
    std::swap(m_Resource, copy.m_Resource);
    std::swap(m_Origin, copy.m_Origin);
    std::swap(m_ReleaseInDestructor, copy.m_ReleaseInDestructor);
    SetError(copy.GetError());
    return *this;
}

KCStRes::~KCStRes() {
    if (m_Resource && m_ReleaseInDestructor) ReleaseResourceOf(m_Origin, m_Resource);
}

bool KCStRes::IsValidSelf() const { return m_Resource; }

int KCStRes::LoadResource(KTResContainerType* const container, const KCResKey& key) {
    if (m_Resource) return GetError();
    SetError(GetAResource(container, key, m_Resource, 0));
    if (m_Resource) m_Origin = GetResourceOrigin(m_Resource);
    return GetError();
}

void* KCStRes::GetResData() const {
    void* data;
    SetError(RM::GetResData(m_Resource, data));
    return data;
}

uint64_t KCStRes::GetResSize() const {
    uint64_t size;
    SetError(RM::GetResSize(m_Resource, size));
    return size;
}

int KCStRes::CopyResourceToStdString(std::string& text) {
    if (!IsValid()) return GetError();
    const uint64_t size = GetResSize();
    if (!IsValid()) return GetError();
    const void* data = GetResData();
    if (!IsValid()) return GetError();
    text.assign(static_cast<const char*>(data), size);
    return eNoErr;
}

int KCStRes::CopyResourceToKCStMemObj(Utils::KCStMemObj& block) {
    return IsValid() ? RM::CopyResourceToKCStMemObj(m_Resource, block) : GetError();
}

KCStResCacheFile::KCStResCacheFile(KTResContainerType* container, const KCResKey& key)
    : KUValidatable(eNoErr) {
    FM::KCStPath file;
    if (const int error = GetPathToTheoreticalFile(container, key, file)) {
        SetError(error);
        return;
    }
    m_CacheFilePath = FM::KCStCachePath(file);
    constexpr std::array<std::string_view, 4> processCode = {"GenericWinProcess", "GenericMultiCoreProcessor",
                                                             "AVXProcessor", "AVX512Processor"};
    if (std::ranges::find(processCode, key.m_Type.view()) != processCode.end())
        m_CacheFilePath.ExtendLeafName(".dll");
    CheckAndWriteCacheFile(container, key);
}

KCStResCacheFile::KCStResCacheFile(KTResContainerType* container, const FM::KCStPath& cacheFile,
                                   const KCResKey& key)
    : KUValidatable(eNoErr), m_CacheFilePath(cacheFile) {
    CheckAndWriteCacheFile(container, key);
}

/// 0: it has no file.
static int64_t GetSourceTime(KTResContainerType* container, const KCResKey& key) {
    FM::KCStPath file;
    return GetPathToActualFile(container, key, file) == eNoErr ? FM::GetExactWriteTime(file) : 0;
}

int KCStResCacheFile::CheckAndWriteCacheFile(KTResContainerType* container, const KCResKey& key) {
    if (DoesCacheFileExistAndUpToDate(container, key)) return eNoErr;
    const int64_t time = GetSourceTime(container, key); // of what is read next, if not of something older
    KCStRes resource(container, key);
    std::string content;
    SetError(resource.CopyResourceToStdString(content));
    if (GetError() == eNoErr) SetError(FM::WriteCacheFile(m_CacheFilePath, content, time));
    return GetError();
}

bool KCStResCacheFile::DoesCacheFileExistAndUpToDate(KTResContainerType* container,
                                                     const KCResKey& key) const {
    const int64_t time = GetSourceTime(container, key);
    return time != 0 && FM::GetExactWriteTime(m_CacheFilePath) == time;
}

} // namespace kvKelvoV13_1_0_186::RM
