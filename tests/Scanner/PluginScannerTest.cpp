#include "Scanner/KPAPIFolderScanner.h"
#include "Scanner/KelvoPluginFolderScanner.h"
#include "Scanner/KelvoPluginScannerWithGUI.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/ScannerWithOrWithoutGUI.h"
#include "Scanner/SubCompTypeScanner.h"
#include "Scanner/TraceScan.h"

#include "Platform/settings.h"
#include "Resources/ResHandles.h"
#include "Resources/ResourceManager.h"
#include "XML/TreeBuilder.h"
#include "support/HeardLog.h"
#include "support/LocalServer.h"
#include "support/ScriptedUser.h"

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>
#include <optional>
#include <sstream>

using namespace KSC;
using nlohmann::json;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

constexpr const char* kInfo = R"(<Info><APIVersion>13.1</APIVersion><InternalVersion>1.5</InternalVersion>
  <PluginExternalVersion>13.1.0.186</PluginExternalVersion><VendorName>Kelvo Audio</VendorName></Info>)";

constexpr const char* kProcess = R"(<Process>
  <SubComponent><SubComponentType Name="EQ Stereo">EQ_S</SubComponentType>
    <ProcessCodeMatch><thng>ofPI</thng><ProcessCodeDescriptionID final="yes">f</ProcessCodeDescriptionID>
    </ProcessCodeMatch></SubComponent>
  <SubComponent><SubComponentType Name="EQ Mono">EQ_M</SubComponentType>
    <ProcessCodeMatch><thng>ofPI</thng><thng>rtPI</thng>
      <ProcessCodeDescriptionID final="yes">f</ProcessCodeDescriptionID></ProcessCodeMatch></SubComponent>
  <ProcessCodeDescription ID="f"><resID>1000</resID></ProcessCodeDescription></Process>)";

constexpr const char* kFilter = R"(<ScanFilter><Version><Minimal>1.0</Minimal><Maximal>2.0</Maximal></Version>
  <APIVersion><Minimal>13.0</Minimal><Maximal>14.0</Maximal></APIVersion>
  <ThngList><Thng>ofPI</Thng></ThngList><AffiliationList><Affiliation>ABCD</Affiliation></AffiliationList>
  </ScanFilter>)";

/// A machine with a host, and the plug-in "EQ" in the folder P, which the installer recorded.
struct PluginScanner : testing::Test {
    PluginScanner() {
        RM::Init(0x20, "KelvoLib");
        platform::write_setting(platform::setting_root::machine, platform::setting_view::bits_64,
                                "SOFTWARE\\Kelvo", "LocationV13", root / "P", platform::setting_kind::text);
        WritePlugin("P/EQ.bundle");
        WriteHost("ScanFilter/1000.xml", kFilter);
        OpenHost();
    }
    ~PluginScanner() override {
        RM::CloseResContainer(host);
        SetTraceScanLevel(0);
    }

    void WritePlugin(const std::string& name) const {
        const std::string resources = name + "/Contents/Resources/";
        root.Write(resources + "extensions.txt", "InfoXML .xml ProcessXML .xml");
        root.Write(resources + "Affiliations/1", "WXYZ,ABCD");
        root.Write(resources + "InfoXML/1000.xml", kInfo);
        root.Write(resources + "ProcessXML/1000.xml", "<Process/>");
        root.Write(resources + "ProcessXML/1001.xml", kProcess);
    }
    void WriteHost(const std::string& resource, const std::string& text) const {
        root.Write("Host.bundle/Contents/Resources/extensions.txt", "ScanFilter .xml");
        root.Write("Host.bundle/Contents/Resources/" + resource, text);
    }
    void OpenHost() { RM::OpenResContainer(root.Path("Host.bundle"), 0, host, 0); }
    std::string View(const char* name) const { return root.Read(Preference(name)); }
    static std::string Preference(const std::string& name) {
        return "roaming/Kelvo Audio/Preferences/" + name;
    }

    static std::vector<std::string> Names(const KCPluginDiskScannerResults& results) {
        KCKelvoComponentInfoList list;
        results.GetComponentInfoList(list);
        std::vector<std::string> names;
        for (const KelvoComponentInfo& info : list.GetCompInfoVec())
            names.push_back(info.shortName.c_str() +
                            (" " + std::string(FourCCToString(info.componentAffiliation).c_str())));
        return names;
    }

    TempFolder root;
    ScopedEnvironment environment{"KELVO_PLATFORM_ROOT", root.Text().c_str()};
    KTResContainerType* host = nullptr;
    KCKelvoPluginFolderScanner folderScanner{"Test"};
};

TEST_F(PluginScanner, FindsComponentsWhereTheInstallerPutThem) {
    KCPluginScannerWithScanView scanner(host, folderScanner, 1000);
    std::vector<std::string> told;
    scanner.SetSubComponentWasRegisteredFunc(
        &told, [](void* context, KelvoComponentInfo& info, KTResContainerType*) {
            static_cast<std::vector<std::string>*>(context)->push_back(info.shortName.c_str());
        });
    KCPluginDiskScannerResults results;
    EXPECT_EQ(scanner.ScanForComponents(results), 0);
    EXPECT_THAT(Names(results), ElementsAre("EQ Mono ABCD", "EQ Stereo ABCD"));
    EXPECT_THAT(told, ElementsAre("EQ Mono", "EQ Stereo"));
    EXPECT_STREQ(results.GetPluginsVersion(4).c_str(), "13.1");
    EXPECT_THAT(View("V13PluginFolder_ScanView.txt"), HasSubstr("- " + root / "P"));

    // The same folder with a slash behind it isn't another one.
    root.Write(Preference("V13PluginFolder_ScanView.txt"),
               "folders:\n  - " + root / "P" + "\n  - " + root / "P/\n");
    results.Clear();
    EXPECT_EQ(scanner.ScanForComponents(results), 0);
    EXPECT_EQ(results.GetNumComponents(), 2u);
}

TEST_F(PluginScanner, AFileThatCantBeParsedHidesNothingAndStays) {
    const std::string broken = "folders:\n\t- " + root / "Q";
    root.Write(Preference("V13PluginFolder_ScanView.txt"), broken);
    KCKelvoComponentInfoList components;
    EXPECT_EQ(KCScannerWithOrWithoutGUI(host, folderScanner, 1000).ScanForComponents(components), 0);
    EXPECT_EQ(components.GetNumComponents(), 2u);
    EXPECT_EQ(View("V13PluginFolder_ScanView.txt"), broken);
}

TEST_F(PluginScanner, TellsWhyAPluginWasRejected) {
    const auto reasons = [&](auto change) {
        WritePlugin("P/EQ.bundle");
        change(root.Text() + "/P/EQ.bundle/Contents/Resources/");
        KCPluginScannerWithScanView scanner(host, folderScanner, 1000);
        KCPluginDiskScannerResults results;
        scanner.ScanForComponents(results);
        KCFixedString<511> text;
        for (const KCScannedFile& file : results.GetFiles())
            ScanRejectReasonsToText(file.m_RejectReasons, text);
        EXPECT_EQ(results.GetNumComponents(), 0u);
        EXPECT_EQ(results.GetNumRejectedFiles(), 1u);
        return std::string(text.c_str());
    };
    using std::filesystem::remove;
    EXPECT_EQ(reasons([](std::string folder) { remove(folder + "InfoXML/1000.xml"); }), "[Not a plugin]");
    EXPECT_EQ(reasons([](std::string folder) { remove(folder + "Affiliations/1"); }), "[Not affiliated]");
    {
        const HeardLog log;
        EXPECT_EQ(reasons([](std::string folder) { remove(folder + "ProcessXML/1001.xml"); }),
                  "[Corrupt plugin]");
        EXPECT_EQ(HeardLog::Text(), "there is no ProcessXML:1001 at " +
                                        root / "P/EQ.bundle/Contents/Resources/ProcessXML/1001.xml" + "\n");
    }
    EXPECT_EQ(reasons([&](const std::string&) {
                  std::string types = "<P><SubComponent>", formats = "<ProcessCodeMatch>";
                  for (int i = 0; i < 256; ++i) {
                      types += "<SubComponentType>EQ_S</SubComponentType>";
                      formats += "<thng>ofPI</thng>";
                  }
                  root.Write("P/EQ.bundle/Contents/Resources/ProcessXML/1001.xml",
                             types + formats + "</ProcessCodeMatch></SubComponent></P>");
              }),
              "[Corrupt plugin]"); // 65,536 components
    root.Write("P/ScanView.txt", "exclude: [p\\eq.BUNDLE]");
    EXPECT_EQ(reasons([](const std::string&) {}), "[ScanView exclude filter]");
}

TEST_F(PluginScanner, AffiliationsAreTakenInTheFiltersOrder) {
    struct {
        std::vector<const char*> wanted;
        const char* found;
    } const cases[] = {{{"ABCD", "test"}, "ABCD"}, {{"test", "ABCD"}, "WXYZ"}, {{"NONE"}, "ksKV"}};
    KTResContainerType* plugin = nullptr;
    ASSERT_EQ(RM::OpenResContainer(root.Path("P/EQ.bundle"), 0, plugin, 0), 0);
    for (const auto& [wanted, found] : cases) {
        KCScanFilter filter;
        for (const char* affiliation : wanted) filter.AddAffiliation(affiliation);
        RM::KCResContainerUser user(plugin);
        KelvoComponentInfo info;
        EXPECT_EQ(filter.IsPluginAffiliated(user, info), std::string(found) == "ksKV" ? kNotAffiliated : 0);
        EXPECT_EQ(info.componentAffiliation, KCFourCC(found));
    }
    RM::CloseResContainer(plugin);
}

TEST_F(PluginScanner, AnAffiliationMayHaveAResourceOfItsOwn) {
    std::filesystem::remove(root / "P/EQ.bundle/Contents/Resources/Affiliations/1");
    root.Write("P/EQ.bundle/Contents/Resources/ABCD/1", "");
    KCPluginScannerWithScanView scanner(host, folderScanner, 1000);
    KCPluginDiskScannerResults results;
    EXPECT_EQ(scanner.ScanForComponents(results), 0);
    scanner.FilterScanResultsByAffiliation(results);
    EXPECT_THAT(Names(results), ElementsAre("EQ Mono ABCD", "EQ Stereo ABCD"));
}

TEST_F(PluginScanner, FiltersKeepWhatTheyWrite) {
    KCScanFilter filter, again;
    EXPECT_EQ(filter.ReadFromResource(host, 1000), 0);
    filter.SetFolderSearchDepth(3);
    filter.AddSubcomponent("EQ_S");
    std::string texts[2];
    for (std::string& text : texts) {
        XML::CXMLElement description("ScanFilter");
        filter.WriteToXML(&description);
        XML::CXMLTreeBuilder(description).WriteToString(text);
        again.ReadFromXML(&description);
        std::swap(filter, again);
    }
    EXPECT_THAT(texts[0], HasSubstr("<SubComp>EQ_S</SubComp>"));
    EXPECT_THAT(texts[0], HasSubstr("<ScanDepth>3</ScanDepth>"));
    EXPECT_EQ(texts[0], texts[1]);
}

TEST_F(PluginScanner, ScanViewsSayWhichPluginsRemain) {
    const struct {
        const char* view;
        const char* reason;
    } cases[] = {
        {"folders: [x]\n---\ninclude_only: [none, plugins/eq]", ""},
        {"include_only: [none]", "[ScanView include filter]"},
        {"include_only: ['']", "[ScanView include filter]"},
        {"exclude: ['']\n---\nexclude: ['PLUGINS\\EQ']", "[ScanView exclude filter]"},
        {"exclude_guid: ['']", ""},
        {"exclude_guid: [YWJjZGVmZ2hpamtsbW5vcA==]", "[ScanView exclude_guid filter]"},
        {"exclude_guid: [YWJJZGVmZ2hpamtsbW5vcA==]", ""},
    };
    for (const auto& [text, reason] : cases) {
        SCOPED_TRACE(text);
        KCScannedFile file(root.Path("PlugIns/EQ.bundle"));
        file.m_Info.VST_class_ID = KC16BytesID("abcdefghijklmnop");
        file.m_Components.Add(file.m_Info);
        KCPluginDiskScannerResults results;
        results.Add(std::move(file));
        KCScanViewSpec read, view;
        std::istringstream stream(text);
        read.ReadScanViewSpecFromIstream(stream);
        read.SetFilePath(root.Path("views/view.txt"));
        EXPECT_EQ(read.WriteScanViewSpecToFile(), 0);
        view.ReadScanViewSpecFromFile(read.GetFilePath());
        EXPECT_EQ(view.GetFolders(), read.GetFolders());
        view.FilterScanResults(results);
        KCFixedString<63> found;
        ScanRejectReasonsToText(results.GetFiles()[0].m_RejectReasons, found);
        EXPECT_STREQ(found.c_str(), reason);
        EXPECT_EQ(results.GetNumComponents(), *reason ? 0u : 1u);
    }
}

TEST_F(PluginScanner, LaboratoryFoldersLieBesideTheOthers) {
    root.Write(Preference("FeatureFlags.yaml"), "FeatureFlags: {ScanLabFolder: on}");
    root.Write("view.txt", "folders: [/a/P/, Q]");
    KCScanViewSpec view;
    for (int i = 0; i < 2; ++i) view.ReadScanViewSpecFromFile(root.Path("view.txt"));
    EXPECT_THAT(view.GetFolders(), ElementsAre("/a/P/", "/a/__LAB__", "Q", "Q/../__LAB__"));
}

TEST_F(PluginScanner, ReportsNameWhatWasFoundAndWhatWasnt) {
    root.Write("P/Other.bundle/Contents/Resources/extensions.txt", "");
    KCPluginDiskScannerResults results;
    KCPluginScannerWithScanView(host, folderScanner, 1000).ScanForComponents(results);
    results.ReportScanResultsToLogs();
    const std::string report = root.Read("desktop/Logs/ScannerTests/LastScanResults.xml");
    EXPECT_THAT(report, HasSubstr("<shortName>EQ Mono</shortName>"));
    EXPECT_THAT(report, HasSubstr("<Path>" + root / "P/Other.bundle" + "</Path>"));
    EXPECT_THAT(report, HasSubstr("<Why>[Not a plugin]</Why>"));
}

TEST_F(PluginScanner, FeaturesThatAreOffHideComponents) {
    root.Write("P/EQ.bundle/Contents/Resources/ProcessXML/1001.xml", R"(<P>
      <SubComponent BlockAffiliation="ABCD"><SubComponentType>BLCK</SubComponentType>
        <ProcessCodeMatch><thng>A---</thng></ProcessCodeMatch></SubComponent>
      <SubComponent><SubComponentType>SUB1</SubComponentType><SubComponentType>SUB2</SubComponentType>
        <ProcessCodeMatch><thng>A---</thng><thng FeatureFlag="New">C---</thng>
          <FeatureFlag Type="ShowSubComp">New</FeatureFlag><thng>B---</thng></ProcessCodeMatch></SubComponent></P>)");
    KelvoComponentInfo plugin;
    plugin.componentAffiliation = "ABCD";
    for (const char* expected :
         {"A---SUB1 A---SUB2 ", "A---SUB1 C---SUB1 B---SUB1 A---SUB2 C---SUB2 B---SUB2 "}) {
        RM::KCStResContainer container(root.Path("P/EQ.bundle"), 0, 0);
        std::vector<KelvoComponentInfo> components;
        EXPECT_EQ(SubCompTypeScanner(plugin).BuildSubComponentList(container, components), 0);
        KCFixedString<255> found;
        for (const KelvoComponentInfo& info : components)
            found << info.componentType << info.componentSubType << " ";
        EXPECT_STREQ(found.c_str(), expected);
        root.Write(Preference("FeatureFlags.yaml"), "FeatureFlags: {New: on}");
    }
}

TEST_F(PluginScanner, ListsMadeElsewhereBelongToTheFileThatHasThem) {
    const std::string resources = "P/EQ.bundle/Contents/Resources/";
    root.Write(resources + "extensions.txt", "InfoXML .xml ProcessXML .xml Prescan .xml");
    KelvoComponentInfo elsewhere;
    elsewhere.shortName = "Listed";
    XML::CXMLElement list("List");
    Write_KelvoComponentInfo_ToXML(elsewhere, list.Add("KelvoComponentInfo"));
    std::string text;
    XML::CXMLTreeBuilder(list).WriteToString(text);
    folderScanner.SetIgnorePrescanResource(false);
    for (const auto& [prescan, names] :
         {std::pair<std::string, std::vector<std::string>>{"", {"EQ Mono ABCD", "EQ Stereo ABCD"}},
          {text, {"Listed ABCD"}},
          {"<List/>", {"EQ Mono ABCD", "EQ Stereo ABCD"}},
          {"<List><Note/></List>", {"EQ Mono ABCD", "EQ Stereo ABCD"}}}) {
        if (!prescan.empty()) root.Write(resources + "Prescan/1000.xml", prescan);
        KCPluginDiskScannerResults results;
        EXPECT_EQ(KCPluginScannerWithScanView(host, folderScanner, 1000).ScanForComponents(results), 0);
        EXPECT_EQ(Names(results), names);
        ASSERT_EQ(results.GetFiles().size(), 1u);
        EXPECT_EQ(results.GetFiles()[0].m_Info.pluginFilePath, root.Path("P/EQ.bundle"));
        EXPECT_THAT(results.GetFiles()[0].m_Affiliations, ElementsAre(KCFourCC("WXYZ"), KCFourCC("ABCD")));
    }
}

TEST_F(PluginScanner, ShellsAreComponentsOfTheirOwn) {
    std::filesystem::remove_all(root / "P/EQ.bundle");
    const std::string shell = "P/Acme.bundle/Contents/";
    root.Write(shell + "Resources/extensions.txt", "Xinf .xml");
    root.Write(shell + "Resources/Xinf/1001.xml", R"(<Info><APIVersion>13.1</APIVersion>
      <PluginExternalVersion>1.0</PluginExternalVersion><VendorName>Acme</VendorName></Info>)");
    root.Write(shell + "Resources/ABCD/1", "");
    KCKPAPIFolderScanner shells;
    shells.SetIgnorePrescanResource(false);
    KCPluginScannerWithScanView scanner(host, shells, 1000);
    KCPluginDiskScannerResults results;
    EXPECT_EQ(scanner.ScanForComponents(results), 0);
    EXPECT_THAT(Names(results), ElementsAre("Acme ABCD"));
    EXPECT_EQ(results.GetFiles().at(0).m_Info.PluginType, KPAPIShell);

    scanner.GetPluginScanFilter().SetLinuxProcessCode64Required(true);
    for (const size_t count : {0u, 1u}) {
        results.Clear();
        scanner.ScanForComponents(results);
        EXPECT_EQ(results.GetNumComponents(), count);
        std::filesystem::create_directories(root / (shell + "Linux64"));
    }
}

TEST_F(PluginScanner, AsksForTheFolderUntilThereArePlugins) {
    std::filesystem::rename(root / "P/EQ.bundle", root / "EQ.bundle");
    std::filesystem::create_directories(root / "Q");
    std::filesystem::rename(root / "EQ.bundle", root / "Q/EQ.bundle");
    root.Write(Preference("ForceUseGUIScanner.txt"), "");
    root.Write(Preference("V13PluginFolder_ScanView.txt"), "folders: [" + root / "P" + "]\nexclude: [/old/]");
    KCScannerWithOrWithoutGUI scanner(host, folderScanner, 1000);
    KCKelvoComponentInfoList components;
    {
        scripted_user user;
        user.cancel_file();
        EXPECT_EQ(scanner.ScanForComponents(components), eUserCanceled);
        EXPECT_EQ(GetTraceScanLevel(), 1u);
    }
    scripted_user user;
    user.choose_file(root / "P").choose_file(root / "Q");
    EXPECT_EQ(scanner.ScanForComponents(components), 0);
    EXPECT_EQ(components.GetNumComponents(), 2u);
    EXPECT_THAT(View("Host.bundle_ScanView.txt"), HasSubstr("- " + root / "Q"));
    EXPECT_THAT(View("Host.bundle_ScanView.txt"), Not(HasSubstr("- " + root / "P")));
    EXPECT_THAT(View("Host.bundle_ScanView.txt"), EndsWith("exclude:\n  - /old/")); // once
}

TEST_F(PluginScanner, FindsPluginsThoughNothingCanBeRemembered) {
    root.Write("roaming/Kelvo Audio/Preferences", "in the way");
    KCPluginDiskScannerResults results;
    EXPECT_EQ(KCPluginScannerWithScanView(host, folderScanner, 1000).ScanForComponents(results), 0);
    EXPECT_EQ(results.GetNumComponents(), 2u);

    std::filesystem::rename(root / "P", root / "Q");
    KCKelvoPluginScannerWithGUI asking(host, folderScanner, 1000);
    scripted_user user;
    user.choose_file(root / "Q");
    results.Clear();
    EXPECT_EQ(asking.ScanForComponents(results), 0);
    EXPECT_EQ(results.GetNumComponents(), 2u);
}

TEST_F(PluginScanner, AHostWithAViewOfItsOwnFindsTheAnswerAgain) {
    std::filesystem::rename(root / "P", root / "Q");
    WriteHost("ScanFilter/1004.xml", "folders: [nowhere]\nexclude: [/old/]");
    scripted_user user;
    user.choose_file(root / "Q"); // once
    for (int session = 0; session < 2; ++session) {
        KCPluginDiskScannerResults results;
        EXPECT_EQ(KCKelvoPluginScannerWithGUI(host, folderScanner, 1000).ScanForComponents(results), 0);
        EXPECT_EQ(results.GetNumComponents(), 2u);
    }
    EXPECT_THAT(View("Host.bundle_ScanView.txt"), EndsWith("exclude:\n  - /old/"));
}

TEST_F(PluginScanner, LinksShowNoPluginTwice) {
    std::filesystem::create_directories(root / "P/13");
    std::filesystem::rename(root / "P/EQ.bundle", root / "P/13/EQ.bundle");
    std::filesystem::create_directory_symlink("13", root / "P/current");
    std::filesystem::create_directory_symlink("13/EQ.bundle", root / "P/A.bundle");
    KCPluginScannerWithScanView scanner(host, folderScanner, 1000);
    scanner.GetPluginScanFilter().SetFolderSearchDepth(2);
    KCPluginDiskScannerResults results;
    EXPECT_EQ(scanner.ScanForComponents(results), 0);
    ASSERT_EQ(results.GetFiles().size(), 1u);
    EXPECT_EQ(results.GetFiles()[0].m_Info.pluginFilePath, root.Path("P/13/EQ.bundle"));
}

TEST_F(PluginScanner, TheLocalServerKnowsTheFiles) {
    std::optional<std::string> failing;
    LocalServer server([&](const std::string& text) {
        const json request = json::parse(text);
        json reply = {{"error_code", 0}, {"request_id", request["request_id"]}};
        if (request["action"] == "scanner.plugin.list") {
            if (failing) reply["error_code"] = 5;
            reply["results"] = {{root / "P/EQ.bundle"}};
        }
        return std::vector{reply.dump()};
    });
    server.Root().Write(Preference("Host.bundle_ScanView.txt"), "folders: [" + root / "P" + "]");
    folderScanner.SetSupportsPontelScan(true);
    for (int round = 0; round < 2; ++round) {
        KCPluginDiskScannerResults results;
        EXPECT_EQ(KCPluginScannerWithScanView(host, folderScanner, 1000).ScanForComponents(results), 0);
        EXPECT_EQ(results.GetNumComponents(), 2u);
        failing = "the second time";
    }
    std::vector<std::string> actions;
    for (const std::string& request : server.Requests())
        if (request.find("ping") == request.npos) actions.push_back(json::parse(request)["action"]);
    EXPECT_THAT(actions,
                ElementsAre("scanner.scan.scanView_files", "scanner.scan.folder", "scanner.plugin.list",
                            "scanner.scan.scanView_files", "scanner.scan.folder", "scanner.plugin.list"));
    EXPECT_THAT(server.Requests()[1], HasSubstr(R"("args":[")" + root / "P" + R"("],"depth":[0])"));

    // Without a folder of its own, the host gets those of all others.
    failing.reset();
    server.Root().Write(Preference("Host.bundle_ScanView.txt"), "");
    KCPluginDiskScannerResults results;
    EXPECT_EQ(KCPluginScannerWithScanView(host, folderScanner, 1000).ScanForComponents(results), 0);
    EXPECT_EQ(results.GetNumComponents(), 2u);
    EXPECT_THAT(server.Requests().back(), HasSubstr(R"("folder":[""])"));
    EXPECT_THAT(server.Requests().back(), Not(HasSubstr("ignore-other-folders")));
}

} // namespace
