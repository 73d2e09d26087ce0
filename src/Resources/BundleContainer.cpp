#include "Files/File.h"
#include "Files/FolderIterator.h"
#include "Files/PathRef.h"
#include "Resources/Container.h"

#include <yaml-cpp/yaml.h>

#include <algorithm>
#include <sstream>

namespace kvKelvoV13_1_0_186 {
namespace {

constexpr const char* kZip = ".zip";

class OnlyZips : public FM::FileFilterFunctor {
public:
    bool operator()(const FM::KCStPath& path) const override {
        return path.GetExtension().view() == "zip" && path.IsFile(false);
    }
};

/// "100.png" with ".png" is "100".
KCFixedString<31> WithoutEnding(std::string_view name, std::string_view ending) {
    if (name.ends_with(ending)) name.remove_suffix(ending.size());
    return KCFixedString<31>(name.data(), name.size());
}

void AppendSorted(std::vector<KCFixedString<31>>& found, std::vector<KCFixedString<31>>& list) {
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    list.insert(list.end(), found.begin(), found.end());
}

/// Words in pairs.
template <typename Map> void ReadPairs(const FM::KCStPath& file, Map& map) {
    std::string content;
    if (FM::KCStFileRead(file).ReadToStdString(content) != eNoErr) return;
    std::istringstream words(std::move(content));
    for (std::string key, value; words >> key >> value;) map[key.c_str()] = value.c_str();
}

template <typename Map> void ReadSection(const YAML::Node& section, Map& map) {
    if (!section) return;
    for (const auto& entry : section) map[entry.first.Scalar().c_str()] = entry.second.Scalar().c_str();
}

} // namespace

KCResContainer_Bundle::KCResContainer_Bundle(const KCResContainerInfo& info) : KCResContainer_Base(info) {
    const FM::KCStPath config(m_ResourcesPath, "resource_config.yaml");
    if (!FM::IsExistingBundle(m_BundlePath)) {
        SetError(kNotABundle);
    } else if (config.IsFile(false)) {
        ReadResourceConfig(config);
    } else {
        ReadPairs(FM::KCStPath(m_ResourcesPath, "extensions.txt"), m_Extensions);
        ReadPairs(FM::KCStPath(m_ResourcesPath, "attributes.txt"), m_Attributes);
    }
}

void KCResContainer_Bundle::ReadResourceConfig(const FM::KCStPath& file) {
    std::string text;
    if (FM::KCStFileRead(file).ReadToStdString(text) != eNoErr) return;
    try {
        const YAML::Node config = YAML::Load(text);
        ReadSection(config["Extensions"], m_Extensions);
        ReadSection(config["Redirection"], m_Redirections);
        ReadSection(config["Attributes"], m_Attributes);
    } catch (const YAML::Exception&) {
        SetError(eRMInvalidResContainer);
    }
}

const FM::KCStPath& KCResContainer_Bundle::GetContainerPath() { return m_BundlePath; }
bool KCResContainer_Bundle::IsModule() { return false; }

KCFixedString<15> KCResContainer_Bundle::ExtensionOf(const KCFixedString<31>& type) const {
    const auto found = m_Extensions.find(type);
    return found != m_Extensions.end() ? found->second : KCFixedString<15>();
}

/// "PNG_/100.png"
KCFixedString<255> KCResContainer_Bundle::FileNameOf(const KCResKey& key) const {
    return {key.str('/'), ExtensionOf(key.m_Type).c_str()};
}

int KCResContainer_Bundle::ResolveResourceFile(const KCResKey& key, FM::KCStPath& actual,
                                               FM::KCStPath& theoretical) const {
    const KCFixedString<255> name = FileNameOf(key);
    theoretical = FM::KCStPath(m_ResourcesPath, KCFixedString<63>(name).c_str());
    if (theoretical.IsExist()) {
        actual = theoretical;
        return eNoErr;
    }
    const auto redirection = m_Redirections.find(name);
    if (redirection == m_Redirections.end()) return eRMResNotFound;
    actual = FM::KCStPath(FM::KCStPath(theoretical, ".."), redirection->second.c_str());
    return actual.IsExist() ? eNoErr : eRMResNotFound;
}

int KCResContainer_Bundle::FindResourcePaths(const KCResKey& key, FM::KCStPath& actual,
                                             FM::KCStPath& theoretical) {
    if (!IsInside(key)) return eRMResNotFound;
    if (ResolveResourceFile(key, actual, theoretical) == eNoErr) return eNoErr;
    FM::KCStPath archive;
    if (!GetTypeZipPath(key.m_Type, archive)) return eRMResNotFound;
    KCFixedString<255> entry(key.m_ID);
    const KCFixedString<15> extension = ExtensionOf(key.m_Type);
    if (!entry.ends_with(extension.c_str())) entry << extension;
    const FM::KCStFileReadFromZip* reader = GetZipReader(key.m_Type);
    uint64_t compressed, size;
    if (!reader || reader->GetEntrySize(entry, compressed, size) != eNoErr) return eRMResNotFound;
    actual = archive;
    theoretical = FM::KCStPath(archive, entry.c_str());
    return eNoErr;
}

bool KCResContainer_Bundle::IsInside(const KCResKey& key) const {
    const KCFixedString<63> name(FileNameOf(key));
    if (name.find("..") == name.npos) return true; // as nearly always
    return m_ResourcesPath.IsPathContained(FM::KCStPath(m_ResourcesPath, key.m_Type.c_str())) &&
           m_ResourcesPath.IsPathContained(FM::KCStPath(m_ResourcesPath, name.c_str()));
}

bool KCResContainer_Bundle::GetTypeZipPath(const KCFixedString<31>& type, FM::KCStPath& archive) const {
    // Names of more than 15 characters are cut, so types of more than 11 have no archive: bundles rely on it.
    const KCFixedString<15> name(type, kZip);
    // A listing looks in the opposite order. Bundles with both archives exist, and are read like this.
    for (const char* folder : {"..", "."}) {
        archive = FM::KCStPath(FM::KCStPath(m_ResourcesPath, folder), name.c_str());
        if (archive.IsExist() && m_BundlePath.IsPathContained(archive)) return true;
    }
    return false;
}

const FM::KCStFileReadFromZip* KCResContainer_Bundle::GetZipReader(const KCFixedString<31>& type) {
    if (const auto open = m_ZipReaders.find(type); open != m_ZipReaders.end()) return &open->second;
    FM::KCStPath archive;
    return GetTypeZipPath(type, archive) ? &m_ZipReaders.try_emplace(type, archive).first->second : nullptr;
}

int KCResContainer_Bundle::GetRawResSize(const KCResKey& key, uint64_t& size) {
    if (!IsInside(key)) return eRMResNotFound;
    FM::KCStPath actual, theoretical;
    if (ResolveResourceFile(key, actual, theoretical) == eNoErr) {
        size = actual.GetFileSize();
        return eNoErr;
    }
    return GetArchivedSize(key, size);
}

int KCResContainer_Bundle::GetArchivedSize(const KCResKey& key, uint64_t& size) {
    const FM::KCStFileReadFromZip* archive = GetZipReader(key.m_Type);
    if (!archive) return eRMResNotFound;
    uint64_t compressed;
    return archive->GetEntrySize({key.m_ID, ExtensionOf(key.m_Type).c_str()}, compressed, size);
}

int KCResContainer_Bundle::GetRawResourceData(const KCResKey& key, Utils::KCStMemObj& bytes) {
    if (!IsInside(key)) return eRMResNotFound;
    FM::KCStPath actual, theoretical;
    if (ResolveResourceFile(key, actual, theoretical) == eNoErr)
        return FM::ReadFileToKCStMemObj(actual, bytes);
    const FM::KCStFileReadFromZip* archive = GetZipReader(key.m_Type);
    if (!archive) return eFMFileNotFound;
    return archive->ReadToKCStMemObj({key.m_ID, ExtensionOf(key.m_Type).c_str()}, bytes);
}

bool KCResContainer_Bundle::DoesResourceExist(const KCResKey& key) {
    KTResourceType* loaded;
    if (IsResourceLoaded(key, loaded)) return !(loaded->m_State & eResAdded);
    FM::KCStPath actual, theoretical;
    uint64_t size;
    return IsInside(key) &&
           (ResolveResourceFile(key, actual, theoretical) == eNoErr || GetArchivedSize(key, size) == eNoErr);
}

int KCResContainer_Bundle::GetPathToActualFile(const KCResKey& key, FM::KCStPath& path) {
    FM::KCStPath theoretical;
    return FindResourcePaths(key, path, theoretical);
}

int KCResContainer_Bundle::GetPathToTheoreticalFile(const KCResKey& key, FM::KCStPath& path) {
    FM::KCStPath actual;
    return FindResourcePaths(key, actual, path);
}

int KCResContainer_Bundle::GetResIDList(const KCFixedString<31>& type, std::vector<KCFixedString<31>>& ids) {
    if (!IsInside(KCResKey(type, KCFixedString<31>()))) return eRMResNotFound;
    const KCFixedString<15> ending = ExtensionOf(type);
    std::vector<KCFixedString<31>> found;
    const FM::KCStPath folder(m_ResourcesPath, type.c_str());
    if (folder.IsExist()) {
        FM::KCStFolderIterator items(folder);
        for (FM::KCStPath item; items.GetNextFolderItem(item);)
            if (item.GetLeaf().ends_with(ending.c_str()) && item.IsFile(false))
                found.emplace_back(item.GetBase());
    } else {
        const KCFixedString<255> name(type, kZip);
        FM::KCStPath archive(m_ResourcesPath, name.c_str());
        if (!archive.IsExist()) archive = FM::KCStPath(FM::KCStPath(m_ResourcesPath, ".."), name.c_str());
        FM::KCStZipFileIterator entries(archive);
        for (KCFixedString<255> entry; entries.GetNextItemFromZip(entry);)
            if (entry.ends_with(ending.c_str())) found.push_back(WithoutEnding(entry.view(), ending.view()));
    }
    AppendSorted(found, ids);
    return eNoErr;
}

int KCResContainer_Bundle::GetResTypeList(std::vector<KCFixedString<31>>& types) {
    std::vector<FM::KCStPath> items;
    FM::KCStFolderIterator::GetFilePathVectorFromFolder(m_ResourcesPath, FM::FoldersOrZips(), items, 0,
                                                        false);
    FM::KCStFolderIterator::GetFilePathVectorFromFolder(FM::KCStPath(m_ResourcesPath, ".."), OnlyZips(),
                                                        items, 0, false);
    std::vector<KCFixedString<31>> found;
    constexpr size_t longest = 31;
    for (const FM::KCStPath& item : items) {
        const KCFixedString<255> name = item.GetLeaf();
        if (name.size() <= longest) found.push_back(WithoutEnding(name.view(), kZip));
    }
    AppendSorted(found, types);
    return eNoErr;
}

int KCResContainer_Bundle::LoadResource(KTResourceType* record) {
    return GetRawResourceData(record->m_Key, record->m_Data.m_Bytes);
}

int KCResContainer_Bundle::WriteChangedResource(KTResourceType* record) {
    if (!IsInside(record->m_Key)) return eRMResNotFound;
    FM::KCStPath actual, theoretical;
    const bool isFile = ResolveResourceFile(record->m_Key, actual, theoretical) == eNoErr;
    const int error = FM::WriteFileFromKCStMemObj(isFile ? actual : theoretical, record->m_Data.m_Bytes);
    return error == eNoErr ? eNoErr : eFMWriteFailed;
}

int KCResContainer_Bundle::DeleteResource(KTResourceType* record) {
    if (!IsInside(record->m_Key)) return eRMResNotFound;
    FM::KCStPath actual, theoretical;
    if (ResolveResourceFile(record->m_Key, actual, theoretical) != eNoErr) return eNoErr;
    return FM::DeleteFileSystemObject(actual);
}

} // namespace kvKelvoV13_1_0_186
