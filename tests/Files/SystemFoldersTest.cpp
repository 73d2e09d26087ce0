/*
 * Checks how a domain and a folder enumerator become a path, which combinations have none, and how
 * cache and diagnostics folders are derived from such paths. The fixture points an environment
 * variable at a temporary folder, so lookups stay away from the real user's folders. Since the
 * environment belongs to the whole process, whatever a test sets has to be unset again.
 */
#include "Files/SystemFolders.h"

#include "Files/Path.h"
#include "support/TempFolder.h"

#include <cstdlib>
#include <gmock/gmock.h>

using FM::KCStPath;

/// Moves all folders of the system and the user below a folder of the test.
class SystemFolders : public testing::Test {
protected:
    // The member t is constructed before this body runs, so its path is ready; the variable has to
    // be set before a test asks for its first folder.
    SystemFolders() { setenv("KELVO_PLATFORM_ROOT", t.Text().c_str(), 1); }
    ~SystemFolders() override { unsetenv("KELVO_PLATFORM_ROOT"); }

    TempFolder t;
};

TEST_F(SystemFolders, DifferByDomain) {
    const KCStPath user(eUserDomain, eAppDataFolder), local(eUserLocalDomain, eAppDataFolder),
        machine(eLocalDomain, eAppDataFolder);
    EXPECT_TRUE(user.IsFolder() && local.IsFolder() && machine.IsFolder());
    EXPECT_TRUE(user != local && user != machine && local != machine);
    EXPECT_TRUE(KCStPath(eUserDomain, eKelvoCacheFolder) == KCStPath(user, "Kelvo Audio/Caches"));
    // The third argument is appended as a child of the folder.
    EXPECT_TRUE(KCStPath(eUserDomain, eKelvoPluginServerConfigFolder, "x") ==
                KCStPath(user, "Kelvo Audio/Kelvo Plugin Server/V13/x"));
    EXPECT_TRUE(KCStPath(eLocalDomain, eDesktopFolder) != KCStPath(eUserDomain, eDesktopFolder));
    // The domain makes no difference between these two for VST3 plug-ins, unlike for the
    // application data above.
    EXPECT_TRUE(KCStPath(eSystemDomain, eVST3PluginsFolder) == KCStPath(eUserDomain, eVST3PluginsFolder));
    EXPECT_STREQ(KCStPath(eSystemDomain, eVST3PluginsFolder).GetLeaf().c_str(), "VST3");
    EXPECT_TRUE(KCStPath(eUserDomain, eRootFolder).IsValid());
    EXPECT_TRUE(KCStPath(eUserDomain, eCurrentFolder).IsFolder());
}

TEST_F(SystemFolders, MayNotExist) {
    // Each pair has no folder and must give an invalid path with -1016, not a fallback. The
    // folders are plain integers so that 25 and -1, which name no folder, can go through the cast.
    const struct {
        KEFoldersDomain domain;
        int folder;
    } cases[] = {
        {eSystemDomain, eKelvoCacheFolder},
        {eUserLocalDomain, eDesktopFolder},
        {eUserDomain, eTrashFolder},
        {eUserDomain, eAudioComponentsFolder},
        {eUserDomain, 25},
        {eUserDomain, -1},
    };
    for (const auto& c : cases)
        EXPECT_EQ(KCStPath(c.domain, static_cast<KESystemFolders>(c.folder)).GetError(), -1016) << c.folder;

    // This root comes from the SystemDrive variable. Without it there is no folder, hence -1016;
    // with "C:" there is a text, but not an absolute path here, hence -1032.
    unsetenv("SystemDrive");
    EXPECT_EQ(KCStPath(eLocalDomain, eRootFolder).GetError(), -1016);
    setenv("SystemDrive", "C:", 1);
    EXPECT_EQ(KCStPath(eLocalDomain, eRootFolder).GetError(), -1032);
    unsetenv("SystemDrive");
}

TEST_F(SystemFolders, MirrorWholePathsInTheCache) {
    const KCStPath original = t.Write("Plug/X.dll", "code");
    const FM::KCStCachePath cache(original);
    // The whole original path is repeated below the cache folder: "/t/Plug/X.dll" ends up as
    // "<cache>/t/Plug/X.dll". Files of the same name from different folders therefore do not
    // collide.
    EXPECT_TRUE(cache ==
                KCStPath(KCStPath(eUserDomain, eKelvoCacheFolder), original.GetPosixPathString().c_str()));
    EXPECT_TRUE(cache != original);
    EXPECT_EQ(FM::KCStCachePath(KCStPath()).GetError(), -1012);
}

// A suite name of its own, because GoogleTest does not allow TEST and TEST_F in one suite.
TEST(SystemFolderNames, AreTheirEnumerators) {
    EXPECT_STREQ(FM::KEFoldersDomainName(eUserLocalDomain), "eUserLocalDomain");
    EXPECT_STREQ(FM::KEFoldersDomainName(static_cast<KEFoldersDomain>(4)), "Unknown Folder Domain");
    EXPECT_STREQ(FM::KESystemFoldersName(eKelvoPreferencesFolder2), "eKelvoPreferencesFolder2");
    EXPECT_STREQ(FM::KESystemFoldersName(eVST3PresetsFolder), "eVST3PresetsFolder");
    EXPECT_STREQ(FM::KESystemFoldersName(static_cast<KESystemFolders>(25)), "Unknown System Folder");
}

TEST_F(SystemFolders, OfDiagnosticsAreFoundNextToTheInstallationFirst) {
    const KCStPath plugin = t.Path("Install/Plugins/Echo.bundle");
    const KCStPath preferences(eUserDomain, eKelvoPreferencesFolder, "Diagnostics/dump_xmls");
    KCStPath found;
    // With neither place present the answer is false and the output stays invalid.
    EXPECT_FALSE(ObtainSpecificDiagnosticsFolder(plugin, "dump_xmls", found));
    EXPECT_FALSE(found.IsValid());

    std::filesystem::create_directories(preferences.GetPathString().c_str());
    EXPECT_TRUE(ObtainSpecificDiagnosticsFolder(plugin, "dump_xmls", found));
    EXPECT_EQ(found, preferences);

    // Found beside the Plugins folder, one level above the plug-in's own, and preferred to the
    // preferences, which still exist.
    t.Write("Install/Diagnostics/dump_xmls/x", "");
    EXPECT_TRUE(ObtainSpecificDiagnosticsFolder(plugin, "dump_xmls", found));
    EXPECT_EQ(found, t.Path("Install/Diagnostics/dump_xmls"));

    // This place is nearer to the plug-in, but a file does not count, so the search goes on to the
    // folder one level up.
    t.Write("Install/Plugins/Diagnostics/dump_xmls", "a file switches nothing");
    EXPECT_TRUE(ObtainSpecificDiagnosticsFolder(plugin, "dump_xmls", found));
    EXPECT_EQ(found, t.Path("Install/Diagnostics/dump_xmls"));
    EXPECT_FALSE(IsExistSpecificDiagnosticsFolder(plugin, "zero_seed"));
}
