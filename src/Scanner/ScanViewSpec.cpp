#include "Scanner/ScanViewSpec.h"

#include "Core/ASCII.h"
#include "Core/FeatureFlags.h"
#include "Files/File.h"
#include "Files/YAMLDocuments.h"
#include "Resources/ResHandles.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/TraceScan.h"

#include <yaml-cpp/yaml.h>

#include <algorithm>
#include <cstdio>
#include <sstream>

namespace kvKelvoV13_1_0_186::KSC {
namespace {

template <class Add> void ReadList(const YAML::Node& document, const char* key, Add add) {
    const YAML::Node list = document[key];
    if (!list || !list.IsSequence()) return;
    for (const YAML::Node& item : list) add(item.IsScalar() ? item.Scalar().c_str() : "");
}

template <class List> void WriteList(YAML::Emitter& out, const char* key, const List& list) {
    if (list.empty()) return;
    out << YAML::BeginDoc << YAML::BeginMap << YAML::Key << key << YAML::Value << YAML::BeginSeq;
    std::set<std::string> written; // a view that was read again holds its filters twice
    for (const auto& text : list)
        if (const auto [item, isNew] = written.emplace(text.view()); isNew) out << *item;
    out << YAML::EndSeq << YAML::EndMap;
}

std::string Normalized(std::string_view text) {
    std::string normalized(text);
    for (char& c : normalized) c = c == '\\' ? '/' : ToLowerASCII(c);
    return normalized;
}

bool Matches(const std::vector<KCScanViewSpec::FilterText>& filters, const KCScanViewSpec::FolderText& path,
             KCFixedStringBase& matching) {
    const std::string normalized = Normalized(path.view());
    for (const auto& filter : filters) {
        if (filter.empty() || normalized.find(Normalized(filter.view())) == normalized.npos) continue;
        matching = filter;
        return true;
    }
    return false;
}

/// Never empty, so that an empty filter matches no plug-in.
KCFixedString<63> GetGUID(const KCScannedFile& file) {
    std::string text = file.m_Info.VST_class_ID.Encode();
    std::erase(text, '\n');
    return text.c_str();
}

} // namespace

void KCScanViewSpec::clear() {
    const bool isReadFromResource = m_IsReadFromResource;
    *this = {};
    m_IsReadFromResource = isReadFromResource;
}

// ---- Reading and writing ----

int KCScanViewSpec::ReadScanViewSpecFromFile(const FM::KCStPath& path) {
    m_FilePath = path;
    std::string text;
    m_HasFailed = FM::KCStFileRead(path).ReadToStdString(text) != eNoErr;
    if (!m_HasFailed) {
        std::istringstream stream(std::move(text));
        ReadScanViewSpecFromIstream(stream);
    }
    AddLabFolders();
    return eNoErr;
}

int KCScanViewSpec::ReadScanViewSpecFromIstream(std::istream& text) {
    try {
        for (const YAML::Node& document : FM::LoadDocuments(text)) {
            if (!document.IsMap()) continue;
            ReadList(document, "folders", [this](const char* folder) { m_Folders.emplace(folder); });
            for (const auto& [key, list] : {std::pair("include_only", &m_IncludeOnly),
                                            {"exclude", &m_Exclude},
                                            {"include_guid", &m_IncludeGUID},
                                            {"exclude_guid", &m_ExcludeGUID}})
                ReadList(document, key, [list = list](const char* filter) { list->emplace_back(filter); });
        }
        m_HasFailed = false;
    } catch (const YAML::Exception& error) {
        std::printf("%s\n", error.what());
        m_HasFailed = true;
    }
    return eNoErr;
}

int KCScanViewSpec::ReadScanViewSpecFromResource(KTResContainerType* container, const KCResKey& key) {
    if (!RM::DoesResourceExist(container, key)) return eRMResNotFound;
    RM::KCStRes resource(container, key);
    std::string text;
    if (const int error = resource.IsValid() ? resource.CopyResourceToStdString(text) : resource.GetError())
        return error;
    std::istringstream stream(std::move(text));
    ReadScanViewSpecFromIstream(stream);
    m_IsReadFromResource |= !m_HasFailed;
    return eNoErr;
}

/// A sibling "__LAB__" for each folder, once however often the view is read.
void KCScanViewSpec::AddLabFolders() {
    if (!KCFeatureFlagsScanner().IsFeatureFlagEnabled("ScanLabFolder", false)) return;
    for (const FolderText& folder : std::set(m_Folders)) {
        if (folder.empty() || folder.view().ends_with("/__LAB__")) continue;
        FM::KCStPath lab(folder.c_str(), true);
        if (lab.IsValid()) {
            lab.Append("..");
            lab.Append("__LAB__");
            m_Folders.insert(lab.GetNativePathString());
        } else { // relative to a place that only the scan knows
            m_Folders.emplace(FolderText(folder) << "/../__LAB__");
        }
    }
}

int KCScanViewSpec::WriteScanViewSpecToFile() const {
    YAML::Emitter out;
    out.SetIndent(2);
    WriteList(out, "folders", m_Folders);
    WriteList(out, "include_only", m_IncludeOnly);
    WriteList(out, "exclude", m_Exclude);
    WriteList(out, "include_guid", m_IncludeGUID);
    WriteList(out, "exclude_guid", m_ExcludeGUID);
    if (!out.good()) {
        std::printf("%s\n", out.GetLastError().c_str());
        return eGenericErr;
    }
    return FM::ReplaceFile(m_FilePath, {out.c_str(), out.size()});
}

// ---- Filtering ----

bool KCScanViewSpec::ShouldPathBeIncluded(const FolderText& path, KCFixedStringBase& filter) const {
    return m_IncludeOnly.empty() || Matches(m_IncludeOnly, path, filter);
}
bool KCScanViewSpec::ShouldPathBeExcluded(const FolderText& path, KCFixedStringBase& filter) const {
    return Matches(m_Exclude, path, filter);
}
bool KCScanViewSpec::ShouldGUIDBeExcluded(const KCFixedStringBase& guid) const {
    return std::ranges::any_of(m_ExcludeGUID,
                               [&](const FilterText& entry) { return entry.view() == guid.view(); });
}

int KCScanViewSpec::FilterScanResults(KCPluginDiskScannerResults& results) const {
    const auto forEachFile = [&](const char* name, const std::vector<FilterText>& filters, auto visit) {
        TraceScan(3, name, filters.empty() ? "not " : "", "found in scanview file/resource ", m_FilePath);
        if (filters.empty()) return;
        for (KCScannedFile& file : results.GetFiles())
            if (file.GetNumComponents() != 0) visit(file, file.m_Info.pluginFilePath);
    };
    FilterText filter;
    forEachFile(
        "Include only filters were ", m_IncludeOnly, [&](KCScannedFile& file, const FM::KCStPath& path) {
            if (ShouldPathBeIncluded(path.GetPathString(), filter)) {
                TraceScan(3, "Path was accepted by include only filter: \"", filter, "\", file: ", path);
            } else {
                TraceScan(2, "Plugin rejected by include only filter: ", path);
                file.Reject(eScanViewInclude);
            }
        });
    forEachFile("Exclude guid filters were ", m_ExcludeGUID,
                [&](KCScannedFile& file, const FM::KCStPath& path) {
                    const KCFixedString<63> guid = GetGUID(file);
                    if (ShouldGUIDBeExcluded(guid)) {
                        TraceScan(2, "Plugin rejected by exclude guid filter: \"", guid, "\", file: ", path);
                        file.Reject(eScanViewExcludeGUID);
                    } else {
                        TraceScan(3, "Plugin was not rejected by exclude guid filter: ", path);
                    }
                });
    forEachFile("Exclude filters were ", m_Exclude, [&](KCScannedFile& file, const FM::KCStPath& path) {
        if (ShouldPathBeExcluded(path.GetPathString(), filter)) {
            TraceScan(2, "Plugin rejected by exclude filter: \"", filter, "\", file: ", path);
            file.Reject(eScanViewExclude);
        } else {
            TraceScan(3, "Plugin was not rejected by exclude filter: ", path);
        }
    });
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::KSC
