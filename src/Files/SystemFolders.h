#pragma once

#include "Export.h"

namespace kvKelvoV13_1_0_186 {

struct KTPathType;

/// Whose folder it is.
enum KEFoldersDomain : int {
    eSystemDomain,
    eLocalDomain,     ///< this machine, all users
    eUserDomain,      ///< the user, on every machine
    eUserLocalDomain, ///< the user, on this machine
};

/// The well-known folders of the system and of the product line. Not every domain has each of them.
enum KESystemFolders : int {
    eSystemFolder,
    eDesktopFolder,
    ePreferencesFolder,
    eKelvoPreferencesFolder,
    eTemporaryFolder,
    eTrashFolder,
    eCurrentFolder,
    eRootFolder,
    eLibrariesFolder,
    eAudioComponentsFolder,
    eCacheFolder,
    eKelvoCacheFolder,
    eAppDataFolder,
    eKelvoAppDataFolder,
    eSharedUserDataFolder,
    eKelvoSharedUserDataFolder,
    eKelvoScanViewFolder,
    eKelvoPreferencesFolder2,
    eKelvoPontelConfigFolder,
    eKelvoPluginServerConfigFolder,
    eKelvoUserLogsFolder,
    eKelvoBoostSharedMemoryDir,
    eAutoLaunchOnStartUpFolder,
    eVST3PluginsFolder,
    eVST3PresetsFolder,
};

namespace FM {

class KCStPath;

/// A new handle of the folder, or eFMNoSuchSystemFolder and null. The folder itself may be missing.
KELVO_API int CreateSystemFolderPathRef(KEFoldersDomain domain, KESystemFolders folder, KTPathType*& out);
/// Where the user's cache folder mirrors `path`.
KELVO_API int CreatePathRefToCacheFile(KTPathType* const path, KTPathType*& out);

KELVO_API const char* KEFoldersDomainName(KEFoldersDomain domain);
KELVO_API const char* KESystemFoldersName(KESystemFolders folder);

} // namespace FM

/// Looks for a folder of that name in a "Diagnostics" folder beside `base`, beside its parent, and in the
/// user's preferences. Such a folder switches a diagnostic behaviour on.
KELVO_API bool ObtainSpecificDiagnosticsFolder(const FM::KCStPath& base, const char* name,
                                               FM::KCStPath& found);
KELVO_API bool IsExistSpecificDiagnosticsFolder(const FM::KCStPath& base, const char* name);

} // namespace kvKelvoV13_1_0_186
