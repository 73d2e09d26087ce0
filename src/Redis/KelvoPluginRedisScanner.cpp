#include "Redis/KelvoPluginRedisScanner.h"

#include "Core/Convert.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/ScanViewSpec.h"

namespace kvKelvoV13_1_0_186::Redis {

static constexpr const char* kComponentTable = "kv:scan:component_table";
static constexpr const char* kFoldersTable = "kv:scan:folders_table";
static const std::string kResults = "kv:scan:results", kScanViews = "kv:scan:scan_views:";

static std::string Lower(const KCFixedStringBase& text) {
    KCFixedString<1023> lower(text);
    return lower.to_lower().c_str();
}
/// As the table of folders has it, however the folder's text ends.
static std::string FolderField(const KCFixedStringBase& folder) {
    std::string field = Lower(folder);
    for (const std::string_view end : {"/.", "/"})
        if (field.size() > end.size() && field.ends_with(end)) field.resize(field.size() - end.size());
    return field;
}
static std::string FolderOf(const FM::KCStPath& file) {
    return Lower(FM::KCStPath(file, "..").GetNativePathString());
}
static std::string CodeOf(const KCFourCC& code) { return FourCCToString(code).c_str(); }
static std::string TableField(const FM::KCStPath& file, const KelvoComponentInfo& component) {
    return Lower(file.GetLeaf()) + ":" + CodeOf(component.componentSubType);
}
static std::string ViewKey(const KSC::KCScanViewSpec& view) {
    return kScanViews + Lower(view.GetFilePath().GetLeaf());
}

/// What is written while it lives stays when the connection ends.
class KCKeepKeys {
public:
    explicit KCKeepKeys(KCRedisClient& client)
        : m_Client(client), m_Before(client.should_delete_current_keys()) {
        m_Client.set_should_delete_current_keys(false);
    }
    KCKeepKeys(const KCKeepKeys&) = delete;
    KCKeepKeys& operator=(const KCKeepKeys&) = delete;
    ~KCKeepKeys() { m_Client.set_should_delete_current_keys(m_Before); }

private:
    KCRedisClient& m_Client;
    const bool m_Before;
};

std::string KCKelvoPluginRedisScanner::FindEntry(const std::string& folder) {
    return m_Client->get_hash_value(kFoldersTable, folder);
}

KCFixedString<1023> KCKelvoPluginRedisScanner::AddAdditionalFolderToFolderTable(const char* folder) {
    if (!IsValid()) return {};
    KCFixedString<1023> entry("folder_");
    entry << m_Client->next_instance_id();
    m_Client->set_hash_item_now(kFoldersTable, folder, entry);
    return entry;
}

// Writing a scan

void KCKelvoPluginRedisScanner::WriteScanToRedis(const KSC::KCPluginDiskScannerResults& results) {
    if (!IsValid()) return;
    const KCKeepKeys keep(*m_Client);
    for (const KSC::KCScannedFile& file : results.GetFiles()) WriteScannedFile(file, kResults.c_str());
    WriteComponentCrossVersionTable(results);
}

/// Each has a hash, whose key ends in the 4 characters of its code.
static std::string PatternOfComponents(const std::string& fileKey) {
    std::string pattern;
    for (const char c : fileKey) {
        if (std::string_view("*?[]\\^-").find(c) != std::string_view::npos) pattern += '\\';
        pattern += c;
    }
    return pattern + ":????";
}

void KCKelvoPluginRedisScanner::DeleteFile(const std::string& fileKey) {
    m_Client->del_keys_pattern_now(PatternOfComponents(fileKey));
    m_Client->del_key_pending(fileKey);
    m_Client->del_key_pending(fileKey + ":affiliations");
    m_Client->commit_pending_commands();
}

template <class List> void KCKelvoPluginRedisScanner::WriteSet(const std::string& key, const List& texts) {
    std::vector<KCFixedString<1023>> gone;
    m_Client->get_set(key, gone);
    for (const auto& text : texts) {
        m_Client->add_set_item_pending(key, text);
        std::erase_if(gone, [&](const auto& old) { return old.view() == text.view(); });
    }
    for (const auto& text : gone) m_Client->remove_value_from_set_pending(key, text);
}

void KCKelvoPluginRedisScanner::WriteScannedFile(const KSC::KCScannedFile& file, const char* prefix) {
    if (!IsValid()) return;
    const std::string folder = FolderOf(file.m_Info.pluginFilePath);
    std::string entry = FindEntry(folder);
    if (entry.empty()) entry = AddAdditionalFolderToFolderTable(folder.c_str()).c_str();
    const std::string fileKey = prefix + (":" + entry) + ":" + file.m_Info.pluginFilePath.GetBase().c_str();
    std::set<KCFixedString<511>> gone;
    m_Client->get_all_keys(gone, PatternOfComponents(fileKey));

    // Others read it meanwhile: what remains is never missing.
    std::vector<KCFixedString<4>> affiliations;
    for (const KCFourCC affiliation : file.m_Affiliations)
        affiliations.push_back(FourCCToString(affiliation));
    WriteSet(fileKey + ":affiliations", affiliations);
    if (file.IsRejected()) {
        KCFixedString<1023> reasons;
        KSC::ScanRejectReasonsToText(file.m_RejectReasons, reasons);
        m_Client->append_key_value_to_stack("reject_reasons", reasons);
        m_Client->append_key_value_to_stack("num_sub_componets", file.GetNumComponents()); // tools read it so
        m_Client->set_hash_from_stack_pending(fileKey);
    } else {
        m_Client->del_key_pending(fileKey);
    }
    for (const KelvoComponentInfo& component : file.m_Components.GetCompInfoVec()) {
        const std::string key = fileKey + ":" + CodeOf(component.componentSubType);
        WriteComponentInfo(component);
        m_Client->set_hash_from_stack_pending(key);
        gone.erase(key.c_str());
    }
    for (const KCFixedString<511>& key : gone) m_Client->del_key_pending(key);
    m_Client->commit_pending_commands();
}

void KCKelvoPluginRedisScanner::WriteComponentInfo(const KelvoComponentInfo& component) {
    if (!IsValid()) return;
    const auto add = [this](const char* field, const auto& value) {
        m_Client->append_key_value_to_stack(field, value);
    };
    const ProcessMemory::CProcCodeDesc& code = component.compProcCodeDesc;
    add("shortName", component.shortName);
    add("component_type", component.componentType);
    add("component_subtype", component.componentSubType);
    add("path", component.pluginFilePath.GetNativePathString());
    add("affiliation", component.componentAffiliation);
    add("version_external", component.pluginExternalVersion.GetString(4));
    add("version_internal", component.pluginInternalVersion.GetString(4));
    add("version_api", component.pluginAPIVersion.GetString(4));
    add("outputs", code.Outputs());
    add("total_inputs", code.TotalInputs());
    add("sidechain_inputs", code.SideChainInputs());
    add("process_function_name", code.GetProcessFuncName());
}

// Which folder has the newest version

void KCKelvoPluginRedisScanner::GetComponentCrossVersionTableFromRedis(
    std::map<KCFixedString<511>, KCFixedString<1023>>& table) {
    if (IsValid()) m_Client->get_hash(kComponentTable, table);
}

static std::string ResultKey(const std::string& entry, const KelvoComponentInfo& component) {
    return kResults + ":" + entry + ":" + component.pluginFilePath.GetBase().c_str() + ":" +
           CodeOf(component.componentSubType);
}

void KCKelvoPluginRedisScanner::WriteComponentCrossVersionTable(
    const KSC::KCPluginDiskScannerResults& results) {
    if (!IsValid()) return;
    std::map<KCFixedString<511>, KCFixedString<1023>> table;
    GetComponentCrossVersionTableFromRedis(table);
    KTRedisStack preferred;
    std::map<std::string, KCVersion> newest; // also among the copies of this scan
    for (const KSC::KCScannedFile& file : results.GetFiles()) {
        const std::string entry = FindEntry(FolderOf(file.m_Info.pluginFilePath));
        for (const KelvoComponentInfo& component : file.m_Components.GetCompInfoVec()) {
            const std::string field = TableField(file.m_Info.pluginFilePath, component);
            const auto known = table.find(field.c_str());
            const auto [best, isFirst] = newest.try_emplace(field);
            if (isFirst && known != table.end())
                best->second.ReadFromString(
                    m_Client->get_hash_value(ResultKey(known->second.c_str(), component), "version_external")
                        .c_str());
            const bool hasOther = !isFirst || known != table.end();
            if (hasOther && !KCVersion::less(best->second, component.pluginExternalVersion, 4)) continue;
            best->second = component.pluginExternalVersion;
            KCRedisClient::append_key_value_to_stack(field, entry, preferred);
        }
    }
    if (!preferred.empty()) m_Client->set_hash_from_stack_now(kComponentTable, preferred);
}

void KCKelvoPluginRedisScanner::FilterScanResultsByFolder(KSC::KCPluginDiskScannerResults& results) {
    if (!IsValid() || !m_Client->is_connected()) return;
    std::map<KCFixedString<511>, KCFixedString<1023>> table;
    GetComponentCrossVersionTableFromRedis(table);
    if (!m_Client->is_connected()) return; // an empty table would remove everything
    std::erase_if(results.GetFiles(), [&](const KSC::KCScannedFile& file) {
        if (file.GetNumComponents() == 0) return false;
        const KelvoComponentInfo& component = file.m_Components.GetCompInfoVec().front();
        const auto preferred = table.find(TableField(file.m_Info.pluginFilePath, component).c_str());
        if (preferred == table.end()) return true;
        if (preferred->second == FindEntry(FolderOf(file.m_Info.pluginFilePath))) return false;
        // The preferred copy may have gone since; and without an answer nothing goes.
        return m_Client->is_type(ResultKey(preferred->second.c_str(), component), "hash");
    });
}

// Reading a scan

/// False: it is no component, or one that can't be read. Without its file, the path is all there is.
bool KCKelvoPluginRedisScanner::ReadComponent(const char* key, KelvoComponentInfo& component) {
    std::map<KCFixedString<511>, KCFixedString<1023>> fields;
    m_Client->get_hash(key, fields);
    if (fields["reject_reasons"]) return false; // a rejected file with a colon in its name
    component.pluginFilePath = FM::KCStPath(fields["path"].c_str(), true);
    if (!component.pluginFilePath.IsValid()) return false; // another process has just deleted it
    if (!component.pluginFilePath.IsExist()) return true;

    ProcessMemory::CProcCodeDesc& code = component.compProcCodeDesc;
    const std::pair<const char*, uint32_t&> counts[] = {{"outputs", code.Outputs()},
                                                        {"total_inputs", code.TotalInputs()},
                                                        {"sidechain_inputs", code.SideChainInputs()}};
    for (const auto& [field, count] : counts)
        if (KUAtou(fields[field].c_str(), count) != eNoErr) return false;
    code.SetProcessFuncName(fields["process_function_name"]);
    component.shortName = fields["shortName"];
    component.componentType = fields["component_type"].c_str();
    component.componentSubType = fields["component_subtype"].c_str();
    component.componentAffiliation = fields["affiliation"].c_str();
    component.pluginExternalVersion.ReadFromString(fields["version_external"].c_str());
    component.pluginInternalVersion.ReadFromString(fields["version_internal"].c_str());
    component.pluginAPIVersion.ReadFromString(fields["version_api"].c_str());
    if (component.componentType == KCFourCC("KPPI")) component.PluginType = KPAPIShell;
    return true;
}

void KCKelvoPluginRedisScanner::GetScanFromRedis(KSC::KCPluginDiskScannerResults& results,
                                                 const std::vector<FM::KCStPath>& folders) {
    if (!IsValid()) return;
    for (const FM::KCStPath& folder : folders) {
        const std::string entry = FindEntry(FolderField(folder.GetNativePathString()));
        if (entry.empty()) continue;
        const std::string prefix = kResults + ":" + entry + ":";
        std::set<KCFixedString<511>> keys;
        m_Client->get_all_keys(keys, prefix + "*");
        std::map<std::string, KSC::KCScannedFile> files;
        std::set<std::string> gone;
        for (const KCFixedString<511>& key : keys) {
            if (!key.view().starts_with(prefix)) continue; // a long one is cut
            const std::string_view name = key.view().substr(prefix.size());
            const size_t colon = name.rfind(':');
            if (colon == name.npos) continue; // a rejected file
            const std::string base(name.substr(0, colon));
            if (gone.contains(base)) continue;
            if (name.substr(colon + 1) == "affiliations") {
                std::vector<KCFixedString<1023>> affiliations;
                m_Client->get_set(key, affiliations);
                for (const auto& code : affiliations) files[base].m_Affiliations.emplace_back(code.c_str());
                continue;
            }
            KelvoComponentInfo component;
            if (!ReadComponent(key.c_str(), component)) continue;
            if (!component.pluginFilePath.IsExist()) {
                gone.insert(base);
                continue;
            }
            KSC::KCScannedFile& file = files[base];
            if (file.GetNumComponents() == 0) {
                file.m_Info.PluginType = component.PluginType;
                file.m_Info.shortName = component.shortName;
                file.m_Info.pluginFilePath = component.pluginFilePath;
                file.m_Info.pluginAPIVersion = component.pluginAPIVersion;
                file.m_Info.pluginExternalVersion = component.pluginExternalVersion;
                file.m_Info.pluginInternalVersion = component.pluginInternalVersion;
            }
            file.m_Components.Add(component);
        }
        for (auto& [base, file] : files)
            if (file.GetNumComponents() != 0 && !gone.contains(base)) results.Add(std::move(file));
        for (const std::string& base : gone) DeleteFile(prefix + base);
    }
}

// Scan views

void KCKelvoPluginRedisScanner::WriteScanViewToRedis(const KSC::KCScanViewSpec& view) {
    if (!IsValid()) return;
    const KCKeepKeys keep(*m_Client);
    const std::string key = ViewKey(view);
    m_Client->set_value_now(key + ":scanview_file_path", view.GetFilePath().GetNativePathString());
    for (const auto& folder : view.GetFolders())
        if (const std::string name = FolderField(folder); FindEntry(name).empty())
            AddAdditionalFolderToFolderTable(name.c_str());
    WriteSet(key + ":folders", view.GetFolders());
    WriteSet(key + ":include_filters", view.GetIncludeOnly());
    WriteSet(key + ":exclude_filter", view.GetExclude());
    WriteSet(key + ":include_guid_filters", view.GetIncludeGUID());
    WriteSet(key + ":exclude_guid_filter", view.GetExcludeGUID());
    m_Client->commit_pending_commands();
}

void KCKelvoPluginRedisScanner::GetScanViewFromRedis(KSC::KCScanViewSpec& view) {
    if (!IsValid()) return;
    const std::string key = ViewKey(view);
    const auto read = [&](const char* list, const auto& add) {
        std::vector<KCFixedString<1023>> texts;
        m_Client->get_set(key + list, texts);
        for (const auto& text : texts) add(text);
    };
    read(":folders", [&](const auto& text) { view.AddFolder(text); });
    read(":include_filters", [&](const auto& text) { view.AddIncludeOnly(text); });
    read(":exclude_filter", [&](const auto& text) { view.AddExclude(text); });
    read(":include_guid_filters", [&](const auto& text) { view.AddIncludeGUID(text); });
    read(":exclude_guid_filter", [&](const auto& text) { view.AddExcludeGUID(text); });
}

void KCKelvoPluginRedisScanner::GetScanViewsListFromRedis(std::set<KCFixedString<255>>& paths) {
    if (!IsValid()) return;
    std::set<KCFixedString<511>> keys;
    m_Client->get_all_keys(keys, "*scanview_file_path*");
    for (const KCFixedString<511>& key : keys) paths.emplace(m_Client->get_value(key).c_str());
}

} // namespace kvKelvoV13_1_0_186::Redis
