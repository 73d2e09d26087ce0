/*
 * Checks the cache that keeps the results of plug-in scans in a Redis server. The fixture creates
 * empty files in a temporary folder, describes them with made-up components, writes them as a scan
 * and reads them back by folder. The cache has to agree with the disk: reading drops entries whose
 * file has gone. Further tests cover the choice between folders that hold the same plug-in in
 * different versions, and the lists of a scan view.
 */
#include "Redis/KelvoPluginRedisScanner.h"

#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/ScanViewSpec.h"
#include "support/RedisServer.h"

#include <gmock/gmock.h>

namespace {

using namespace Redis;
using testing::ElementsAre;

class ScanCache : public testing::Test {
protected:
    ScanCache() { client.connect(); }

    /// A plug-in file with these components.
    KSC::KCScannedFile MakeFile(const std::string& name, std::initializer_list<const char*> subtypes,
                                const char* version = "1.0.0.0") {
        // The file has to exist on disk, though its content doesn't matter, because the cache
        // leaves out files that are gone.
        KSC::KCScannedFile file(folder.Write(name, ""));
        file.m_Affiliations.emplace_back("ksKV");
        for (const char* subtype : subtypes) {
            KelvoComponentInfo component;
            component.pluginFilePath = file.m_Info.pluginFilePath;
            component.componentType = "KPPI";
            component.componentSubType = subtype;
            component.shortName = subtype;
            component.pluginExternalVersion.ReadFromString(version);
            component.compProcCodeDesc.Outputs() = 2;
            file.m_Components.Add(component);
        }
        return file;
    }
    void Write(std::vector<KSC::KCScannedFile> files) {
        KSC::KCPluginDiskScannerResults results;
        results.GetFiles() = std::move(files);
        scanner.WriteScanToRedis(results);
    }
    // Gives one "file:component" for each component found, such as "EQ:EQMO", and checks on the
    // way that affiliation and type have survived.
    std::vector<std::string> Read(const std::string& name) {
        KSC::KCPluginDiskScannerResults results;
        scanner.GetScanFromRedis(results, {folder.Path(name)});
        std::vector<std::string> found;
        for (const KSC::KCScannedFile& file : results.GetFiles()) {
            EXPECT_EQ(file.m_Affiliations.size(), 1u);
            EXPECT_EQ(file.m_Info.PluginType, KPAPIShell);
            for (const KelvoComponentInfo& component : file.m_Components.GetCompInfoVec())
                found.push_back(std::string(file.m_Info.pluginFilePath.GetBase().c_str()) + ":" +
                                component.shortName.c_str());
        }
        return found;
    }

    // The order of these members matters. The server runs before the constructor connects to it
    // and outlives the client, and the scanner keeps a pointer to the client.
    RedisServer server;
    TempFolder folder;
    KCRedisClient client{"scanner", ""};
    KCKelvoPluginRedisScanner scanner{&client};
};

TEST_F(ScanCache, KnowsAFolderLater) {
    // The names are awkward on purpose of the lookup: "EQ" is also the beginning of "EQ Pro", and
    // "[x]*" would be a pattern in a Redis key search. Each has to be found as itself.
    Write({MakeFile("A/EQ.bundle", {"EQMO", "EQST"}), MakeFile("A/EQ Pro.bundle", {"PRO1"}),
           MakeFile("A/[x]*.bundle", {"ODD1"})});
    client.connect(); // the cache outlives a connection
    EXPECT_THAT(Read("A"), ElementsAre("EQ:EQMO", "EQ:EQST", "EQ Pro:PRO1", "[x]*:ODD1"));
    EXPECT_EQ(Read("A/"), Read("A"));
    EXPECT_TRUE(Read("B").empty());

    std::set<KCFixedString<511>> keys;
    client.get_all_keys(keys, "*:EQ Pro:PRO1");
    // The key found ends in "PRO1". Turning its last character into 0 gives a key that looks like
    // a component's but has no component behind it. Reading has to pass over it.
    const std::string unreadable = std::string(keys.begin()->c_str(), keys.begin()->size() - 1) + "0";
    client.set_value_now(unreadable, ""); // as one that another process has just deleted
    EXPECT_THAT(Read("A"), ElementsAre("EQ:EQMO", "EQ:EQST", "EQ Pro:PRO1", "[x]*:ODD1"));

    // Writing a file replaces all its components, so EQMO goes although nothing names it. Files
    // that are not in the scan keep theirs.
    Write({MakeFile("A/EQ.bundle", {"EQST"})}); // a new version without the other component
    EXPECT_THAT(Read("A"), ElementsAre("EQ:EQST", "EQ Pro:PRO1", "[x]*:ODD1"));
    // A rejected file loses its entry in the cache.
    KSC::KCScannedFile rejected = MakeFile("A/[x]*.bundle", {"ODD1"});
    rejected.Reject(KSC::eNotAffiliated);
    // The colon also separates the parts of a key. Removing "EQ Pro:Lite" may not take the
    // components of "EQ Pro" along.
    KSC::KCScannedFile hasColon = MakeFile("A/EQ Pro:Lite.bundle", {});
    hasColon.Reject(KSC::eNotAffiliated);
    Write({rejected, hasColon});
    std::filesystem::remove(folder / "A/EQ.bundle");
    // The file of EQ has just been deleted, so its entry is left out. The second read has to give
    // the same.
    EXPECT_THAT(Read("A"), ElementsAre("EQ Pro:PRO1"));
    EXPECT_THAT(Read("A"), ElementsAre("EQ Pro:PRO1"));
}

TEST_F(ScanCache, PrefersTheFolderWithTheNewestVersion) {
    const KSC::KCScannedFile old = MakeFile("old/EQ.bundle", {"EQMO"}),
                             fresh = MakeFile("new/EQ.bundle", {"EQMO"}, "1.2");
    Write({old});
    Write({fresh});
    // Filters a scan that holds both files and tells which folders are left, by their last part.
    const auto remaining = [&] {
        KSC::KCPluginDiskScannerResults results;
        results.GetFiles() = {old, fresh};
        scanner.FilterScanResultsByFolder(results);
        std::vector<std::string> folders;
        for (const KSC::KCScannedFile& file : results.GetFiles())
            folders.emplace_back(file.m_Info.pluginFilePath.GetParent().GetLeaf().c_str());
        return folders;
    };
    EXPECT_THAT(remaining(), ElementsAre("new"));
    // The newer version has to win when both arrive in one scan too, whichever comes first.
    for (const auto& files : {std::vector{fresh, old}, std::vector{old, fresh}}) { // both in one scan
        client.erase_everything();
        Write(files);
        EXPECT_THAT(remaining(), ElementsAre("new"));
    }
    std::filesystem::remove(folder / "new/EQ.bundle");
    // Once the cache has dropped the newer file, it no longer speaks against the old one, and the
    // filter lets both through.
    Read("new"); // notices it
    EXPECT_THAT(remaining(), ElementsAre("old", "new"));
    // Without a server there is nothing to compare with, so the filter removes nothing.
    server.Kill();
    EXPECT_THAT(remaining(), ElementsAre("old", "new"));
}

TEST_F(ScanCache, KeepsTheListsOfAView) {
    KSC::KCScanViewSpec view;
    view.SetFilePath(folder.Path("My.view"));
    view.AddFolder("/Plug-ins");
    view.AddExclude("/old/");
    scanner.WriteScanViewToRedis(view);
    // A second view under the same file path, with other lists. Writing it has to replace the
    // first one: folders and excludes that it lacks must be gone, not merged in.
    KSC::KCScanViewSpec changed;
    changed.SetFilePath(view.GetFilePath());
    changed.AddIncludeOnly("/eq/");
    changed.AddExcludeGUID("1234");
    scanner.WriteScanViewToRedis(changed);

    KSC::KCScanViewSpec read;
    read.SetFilePath(view.GetFilePath());
    scanner.GetScanViewFromRedis(read);
    EXPECT_TRUE(read.GetFolders().empty());
    EXPECT_TRUE(read.GetExclude().empty());
    EXPECT_THAT(read.GetIncludeOnly(), ElementsAre("/eq/"));
    EXPECT_THAT(read.GetExcludeGUID(), ElementsAre("1234"));
    std::set<KCFixedString<255>> paths;
    scanner.GetScanViewsListFromRedis(paths);
    EXPECT_THAT(paths, ElementsAre((folder / "My.view").c_str()));
}

} // namespace
