#pragma once

#include "Files/Path.h"

#include <iosfwd>
#include <set>
#include <vector>

namespace kvKelvoV13_1_0_186 {

class KCResKey;
class KTResContainerType;

namespace KSC {

class KCPluginDiskScannerResults;

/// Where plug-ins are looked for, and which of those found remain. It is read from YAML, where each document
/// may have some of the lists:
///
///     folders:
///       - /usr/lib/plugins
///     exclude:
///       - /old/
///
/// Reading adds to what is there.
class KELVO_API KCScanViewSpec {
public:
    using FolderText = KCFixedString<1023>;
    using FilterText = KCFixedString<255>;

    /// Everything but where it was read from.
    void clear();
    /// 0 also for a file that can't be read or parsed: ask `HasFailed`.
    int ReadScanViewSpecFromFile(const FM::KCStPath& path);
    int ReadScanViewSpecFromIstream(std::istream& text);
    int ReadScanViewSpecFromResource(KTResContainerType* container, const KCResKey& key);
    /// The last text couldn't be read or parsed, and added nothing.
    bool HasFailed() const { return m_HasFailed; }
    bool IsReadFromResource() const { return m_IsReadFromResource; }
    /// Replaces the file as a whole.
    int WriteScanViewSpecToFile() const;

    const FM::KCStPath& GetFilePath() const { return m_FilePath; }
    void SetFilePath(const FM::KCStPath& path) { m_FilePath = path; }
    const std::set<FolderText>& GetFolders() const { return m_Folders; }
    void AddFolder(const FolderText& folder) { m_Folders.insert(folder); }
    void SetOnlyFolder(const FolderText& folder) { m_Folders = {folder}; }
    const std::vector<FilterText>& GetIncludeOnly() const { return m_IncludeOnly; }
    const std::vector<FilterText>& GetExclude() const { return m_Exclude; }
    const std::vector<FilterText>& GetIncludeGUID() const { return m_IncludeGUID; }
    const std::vector<FilterText>& GetExcludeGUID() const { return m_ExcludeGUID; }
    void AddIncludeOnly(const FilterText& filter) { m_IncludeOnly.push_back(filter); }
    void AddExclude(const FilterText& filter) { m_Exclude.push_back(filter); }
    void AddIncludeGUID(const FilterText& filter) { m_IncludeGUID.push_back(filter); }
    void AddExcludeGUID(const FilterText& filter) { m_ExcludeGUID.push_back(filter); }

    /// Rejects the files that the view leaves out.
    int FilterScanResults(KCPluginDiskScannerResults& results) const;
    // A filter matches anywhere in a path, whatever its case and slashes. `filter` gets the one that did.
    bool ShouldPathBeIncluded(const FolderText& path, KCFixedStringBase& filter) const;
    bool ShouldPathBeExcluded(const FolderText& path, KCFixedStringBase& filter) const;
    bool ShouldGUIDBeExcluded(const KCFixedStringBase& guid) const;

private:
    void AddLabFolders();

    FM::KCStPath m_FilePath;
    std::set<FolderText> m_Folders;
    std::vector<FilterText> m_IncludeOnly, m_Exclude, m_IncludeGUID, m_ExcludeGUID;
    bool m_IsReadFromResource = false;
    bool m_HasFailed = false;
};

} // namespace KSC
} // namespace kvKelvoV13_1_0_186
