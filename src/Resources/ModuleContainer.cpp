#include "Core/Convert.h"
#include "Files/PathRef.h"
#include "Platform/modules.h"
#include "Resources/Container.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186 {
namespace {

/// An ID that is a 16-bit number names the resource by number.
platform::resource_name NameOf(const KCResKey& key) {
    short number;
    if (KUAtoi(key.m_ID.c_str(), number) == eNoErr) return platform::resource_name(number);
    return platform::resource_name(key.m_ID.view());
}

bool FindResource(KTNativeDLLRefType* module, const KCResKey& key, std::span<const uint8_t>& bytes) {
    return platform::find_resource(module, key.m_Type.view(), NameOf(key), bytes);
}

} // namespace

KCResContainer_dll::KCResContainer_dll(const KCResContainerInfo& info)
    : KCResContainer_Base(info),
      m_Resources(platform::load_module(FM::GetStoredPath(m_ResourcesPath.GetPathRef()), true)) {
    if (m_Resources)
        AttachModule(m_Resources);
    else if (!m_Module)
        SetError(LastSystemError());
}

KCResContainer_dll::~KCResContainer_dll() {
    ReleaseAllResources();
    platform::unload_module(m_Resources);
}

const FM::KCStPath& KCResContainer_dll::GetContainerPath() { return m_ResourcesPath; }

bool KCResContainer_dll::DoesResourceExist(const KCResKey& key) {
    std::span<const uint8_t> bytes;
    return FindResource(m_Resources, key, bytes);
}

int KCResContainer_dll::GetPathToActualFile(const KCResKey& key, FM::KCStPath& path) {
    if (!DoesResourceExist(key)) return eFMFileNotFound;
    path = m_ResourcesPath;
    return eNoErr;
}

int KCResContainer_dll::GetPathToTheoreticalFile(const KCResKey& key, FM::KCStPath& path) {
    if (const int error = GetPathToActualFile(key, path)) return error;
    path.Append(key.m_Type.c_str());
    path.Append(key.m_ID.c_str());
    return eNoErr;
}

int KCResContainer_dll::GetResTypeList(std::vector<KCFixedString<31>>& types) {
    std::vector<platform::resource_name> found;
    if (!platform::resource_types(m_Resources, found)) return LastSystemError();
    const auto start = types.size();
    for (const platform::resource_name& type : found)
        if (!type.text.empty() && type.text.size() <= KCFixedString<31>().capacity())
            types.emplace_back(type.text.data(), type.text.size());
    std::sort(types.begin() + static_cast<ptrdiff_t>(start), types.end());
    return eNoErr;
}

int KCResContainer_dll::GetResIDList(const KCFixedString<31>& type, std::vector<KCFixedString<31>>& ids) {
    std::vector<platform::resource_name> found;
    if (!platform::resource_names(m_Resources, type.view(), found))
        return platform::last_error() == platform::error_missing_resource_type ? eNoErr : LastSystemError();
    for (const platform::resource_name& name : found)
        if (name.text.empty()) ids.emplace_back(static_cast<short>(name.number));
    return eNoErr;
}

int KCResContainer_dll::LoadResource(KTResourceType* record) {
    std::span<const uint8_t> bytes;
    if (!FindResource(m_Resources, record->m_Key, bytes)) return LastSystemError();
    return record->m_Data.m_Bytes.Assign(reinterpret_cast<const char*>(bytes.data()), bytes.size());
}

int KCResContainer_dll::WriteChangedResource(KTResourceType*) {
    // The system has no service that changes the resources of a module file.
    return m_Permission == 0 ? static_cast<int>(eFMPermissionErr)
                             : ConvertErrorWIN(platform::error_bad_handle);
}

int KCResContainer_dll::DeleteResource(KTResourceType* record) { return WriteChangedResource(record); }

} // namespace kvKelvoV13_1_0_186
