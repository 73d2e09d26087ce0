#include "Files/SystemFolders.h"

#include "Core/Errors.h"
#include "Files/Path.h"
#include "Files/PathRef.h"
#include "Platform/files.h"

#include <boost/filesystem.hpp>

#include <cstdlib>
#include <iterator>
#include <optional>
#include <string>

namespace kvKelvoV13_1_0_186::FM {
namespace {

using Place = std::optional<platform::folder>;

Place Nowhere(KEFoldersDomain) { return {}; }
template <platform::folder F> Place Always(KEFoldersDomain) { return F; }

Place AppData(KEFoldersDomain domain) {
    switch (domain) {
    case eLocalDomain: return platform::folder::machine_data;
    case eUserDomain: return platform::folder::roaming_data;
    case eUserLocalDomain: return platform::folder::local_data;
    default: return {};
    }
}

Place Desktop(KEFoldersDomain domain) {
    switch (domain) {
    case eLocalDomain: return platform::folder::common_desktop;
    case eUserDomain: return platform::folder::desktop;
    default: return {};
    }
}

Place Root(KEFoldersDomain domain) { return domain == eUserDomain ? Place(platform::folder::home) : Place(); }

struct KSSystemFolder {
    const char* m_Name;
    Place (*m_Place)(KEFoldersDomain);
    const char* m_SubFolder = "";
};

constexpr KSSystemFolder kFolders[] = {
    {"eSystemFolder", Always<platform::folder::system>},
    {"eDesktopFolder", Desktop},
    {"ePreferencesFolder", AppData},
    {"eKelvoPreferencesFolder", AppData, "Kelvo Audio/Preferences"},
    {"eTemporaryFolder", Always<platform::folder::temporary>},
    {"eTrashFolder", Nowhere},
    {"eCurrentFolder", Nowhere},
    {"eRootFolder", Root},
    {"eLibrariesFolder", Nowhere},
    {"eAudioComponentsFolder", Nowhere},
    {"eCacheFolder", AppData},
    {"eKelvoCacheFolder", AppData, "Kelvo Audio/Caches"},
    {"eAppDataFolder", AppData},
    {"eKelvoAppDataFolder", AppData, "Kelvo Audio"},
    {"eSharedUserDataFolder", Always<platform::folder::shared_files>},
    {"eKelvoSharedUserDataFolder", Always<platform::folder::shared_files>, "Kelvo Audio"},
    {"eKelvoScanViewFolder", AppData, "Kelvo Audio/ScanView"},
    {"eKelvoPreferencesFolder2", AppData, "Kelvo Audio/Preferences"},
    {"eKelvoPontelConfigFolder", AppData, "Kelvo Audio/Kelvo Local Server"},
    {"eKelvoPluginServerConfigFolder", AppData, "Kelvo Audio/Kelvo Plugin Server/V13"},
    {"eKelvoUserLogsFolder", AppData, "Kelvo Audio/Logs"},
    {"eKelvoBoostSharedMemoryDir", AppData, "Kelvo Audio/boost_kelvo_interprocess"},
    {"eAutoLaunchOnStartUpFolder", Always<platform::folder::start_up>},
    {"eVST3PluginsFolder", Always<platform::folder::common_programs>, "VST3"},
    {"eVST3PresetsFolder", Always<platform::folder::documents>, "VST3 Presets"},
};

bool IsMadeWhenMissing(platform::folder place) {
    return place == platform::folder::machine_data || place == platform::folder::roaming_data ||
           place == platform::folder::local_data || place == platform::folder::start_up;
}

const KSSystemFolder* Find(KESystemFolders folder) {
    return folder >= 0 && static_cast<size_t>(folder) < std::size(kFolders) ? &kFolders[folder] : nullptr;
}

/// Empty when there is no such folder.
std::string Locate(KEFoldersDomain domain, KESystemFolders folder, const KSSystemFolder& entry) {
    std::string text;
    if (folder == eCurrentFolder) {
        boost::system::error_code error;
        return boost::filesystem::current_path(error).string();
    }
    if (const Place place = entry.m_Place(domain)) {
        if (!platform::standard_folder(*place, text, IsMadeWhenMissing(*place))) text.clear();
    } else if (folder == eRootFolder) {
        if (const char* drive = std::getenv("SystemDrive")) text = drive;
    }
    return text;
}

} // namespace

int CreateSystemFolderPathRef(KEFoldersDomain domain, KESystemFolders folder, KTPathType*& out) {
    out = nullptr;
    const KSSystemFolder* entry = Find(folder);
    if (!entry) return eFMNoSuchSystemFolder;
    const std::string text = Locate(domain, folder, *entry);
    if (text.empty()) return eFMNoSuchSystemFolder;
    if (const int error = CreatePathRefFromString(text.c_str(), out, true)) return error;
    return CreatePathRef(out, entry->m_SubFolder, out);
}

int CreatePathRefToCacheFile(KTPathType* const path, KTPathType*& out) {
    if (!IsValid(path)) return eFMIllegalPathRef;
    KTPathType* cache;
    if (const int error = CreateSystemFolderPathRef(eUserDomain, eKelvoCacheFolder, cache)) return error;
    if (const int error = CreatePathRef(cache, GetStoredPath(path), cache)) return error;
    if (out == path) DisposePathRef(out);
    out = cache;
    return eNoErr;
}

const char* KEFoldersDomainName(KEFoldersDomain domain) {
    switch (domain) {
    case eSystemDomain: return "eSystemDomain";
    case eLocalDomain: return "eLocalDomain";
    case eUserDomain: return "eUserDomain";
    case eUserLocalDomain: return "eUserLocalDomain";
    default: return "Unknown Folder Domain";
    }
}

const char* KESystemFoldersName(KESystemFolders folder) {
    const KSSystemFolder* entry = Find(folder);
    return entry ? entry->m_Name : "Unknown System Folder";
}

} // namespace kvKelvoV13_1_0_186::FM

namespace kvKelvoV13_1_0_186 {

bool ObtainSpecificDiagnosticsFolder(const FM::KCStPath& base, const char* name, FM::KCStPath& found) {
    const FM::KCStPath places[] = {
        FM::KCStPath(base, "../Diagnostics"),
        FM::KCStPath(base, "../../Diagnostics"),
        FM::KCStPath(eUserDomain, eKelvoPreferencesFolder, "Diagnostics"),
    };
    for (const FM::KCStPath& place : places) {
        FM::KCStPath folder(place, name);
        if (!folder.IsFolder()) continue;
        found = std::move(folder);
        return true;
    }
    return false;
}

bool IsExistSpecificDiagnosticsFolder(const FM::KCStPath& base, const char* name) {
    FM::KCStPath found;
    return ObtainSpecificDiagnosticsFolder(base, name, found);
}

} // namespace kvKelvoV13_1_0_186
