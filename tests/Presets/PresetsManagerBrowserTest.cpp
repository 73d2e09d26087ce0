/*
 * Checks what the presets manager exchanges with the preset browser's page and with a server that
 * keeps track of presets. It covers the JSON list of places where presets are, the YAML trees of
 * their names, the requests with which the page saves and deletes, and the messages about deleted
 * and renamed presets. Requests are built as JSON and their effect is read from the files, the
 * manager's state or the reply. Dialogs that open on the way get their key or answer beforehand,
 * and a local server records what is sent.
 */
#include "Scanner/PontelClient.h"
#include "support/LocalServer.h"
#include "support/NameDialog.h"
#include "support/PresetsManagerCase.h"
#include "support/ScriptedUser.h"

#include <nlohmann/json.hpp>
#include <yaml-cpp/yaml.h>

namespace {

using namespace Preset;
using nlohmann::json;
using testing::ElementsAre;

// The manager is held by a pointer so that a test can make a new one after writing its files.
class PresetsManagerBrowser : public PresetsManagerCase {
protected:
    scripted_user user;
    std::unique_ptr<Manager> manager = std::make_unique<Manager>(alg);
};

TEST_F(PresetsManagerBrowser, TellsWherePresetsAre) {
    // Cuts off the slash at the end of userFolder, since the reply names the folder without it.
    const std::string usersFolder = (folder / userFolder).substr(0, (folder / userFolder).size() - 1);
    json reply;
    EXPECT_EQ(manager->PrepareJsonLoadMenu(reply, alg), 0);
    // The JSON library makes an object of a brace list whose entries are all pairs led by a
    // string, and an array of any other. So this is an array with one object, whose User entry is
    // again an array.
    EXPECT_EQ(reply, json({{"results", {{{"User", {usersFolder}}}}}}));

    WriteFactory("<Preset Name='Bass'/>");
    WritePresets("E.xps", {"P"});
    WritePresets(settings + "Filter Settings.xps", {"Old"});
    // The factory file and the default presets were written after the first manager was made, so a
    // new one takes its place.
    manager = std::make_unique<Manager>(alg);
    manager->m_DynamicFactoryFolders.resize(1);
    manager->m_DynamicFactoryFolders[0].m_Folder = folder.Path("data");
    manager->UserExternalPresetFile_Open(alg, folder.Path("E.xps"));
    EXPECT_EQ(manager->PrepareJsonLoadMenu(reply, alg), 0);
    const std::string factory =
        instance.bundle.Path("/Contents/Resources/Presets/1000.xml").GetPathString().c_str();
    // The same reply is handed in again, and the new answer is expected at index 1, behind the
    // first one. Within Factory the file of the bundle comes before the added folder.
    EXPECT_EQ(reply["results"][1],
              json({{"Factory", {factory, folder / "data"}},
                    {"ExternalFile", {folder / "E.xps"}},
                    {"User", {folder / settings + "Filter Settings.xps", usersFolder}}}));
}

TEST_F(PresetsManagerBrowser, ListsBecomeTrees) {
    const auto preset = [](const char* name, const char* group) {
        return std::string("<Preset Name='") + name + "'><PresetHeader><Group>" + group +
               "</Group></PresetHeader></Preset>";
    };
    const std::string elements = preset("Piano", "Keys") + "<Separator/>" + preset("Init", "") +
                                 preset("Sub", "Bass") + preset("1", "");
    // Groups don't keep the order of the file: Bass comes before the presets without a group, and
    // Keys, written first, comes after them. Init and 1 stay in their order, and the separator
    // leaves no line.
    const std::string tree = "- Bass:\n      - Sub\n  - Init\n  - 1\n  - Keys:\n      - Piano";
    // Each section gets an emitter of its own, so the texts don't mix. The result must be 0 even
    // where nothing is emitted.
    const auto write = [](auto section) {
        YAML::Emitter out;
        EXPECT_EQ(section(out), 0);
        return std::string(out.c_str());
    };
    const auto users = [&](YAML::Emitter& out) { return manager->MakeYaml_UserMenuPresetFile(out, alg); };
    EXPECT_EQ(write([&](auto& out) { return manager->MakeYaml_FactoryPresets(out); }), "");
    EXPECT_EQ(write(users), "");
    WriteFactory(elements);
    Write(settings + "Filter Settings.xps", elements);
    manager = std::make_unique<Manager>(alg);
    EXPECT_EQ(write([&](auto& out) { return manager->MakeYaml_FactoryPresets(out); }),
              "Factory Presets:\n  " + tree);
    EXPECT_EQ(write(users), "Default Presets:\n  " + tree);
}

TEST_F(PresetsManagerBrowser, ThePageSavesIntoANewFile) {
    // Not const, because the manager enters filePath once it has saved. The slash in the name
    // becomes an underscore, so the file is .._Mix.xps inside the chosen folder and not Mix.xps
    // above it.
    json request{{"saveLocation", "file"}, {"fileLocation", folder.Text()}, {"fileName", "../Mix"}};
    // Without a presetName nothing is saved, though the result is 0; the missing filePath and file
    // show it.
    EXPECT_EQ(manager->SavePresetFromHTML(alg, request), 0);
    EXPECT_FALSE(request.contains("filePath"));
    EXPECT_FALSE(folder.Has(".._Mix.xps"));
    request["presetName"] = "My Mix";
    EXPECT_EQ(manager->SavePresetFromHTML(alg, request), 0);
    EXPECT_EQ(request["filePath"], folder / ".._Mix.xps");
    EXPECT_THAT(ReadAll(".._Mix.xps"), ElementsAre("My Mix"));
    EXPECT_TRUE(manager->GetUserExternalPresetsPath() == folder.Path(".._Mix.xps"));

    // The file exists by now, and the second preset joins the first instead of replacing the file.
    request["presetName"] = "Second";
    EXPECT_EQ(manager->SavePresetFromHTML(alg, request), 0);
    EXPECT_THAT(ReadAll(".._Mix.xps"), ElementsAre("My Mix", "Second"));
    // A file that can't be read as XML makes the save fail.
    folder.Write("broken.xps", "<Pres");
    request["fileName"] = "broken";
    EXPECT_EQ(manager->SavePresetFromHTML(alg, request), eFMFileNotFound);
    // Null, a bare number and a field of the wrong type have to end in a plain 0, without an
    // exception from the JSON library.
    for (json malformed : {json(), json(1), json{{"saveLocation", 1}, {"presetName", "x"}}})
        EXPECT_EQ(manager->SavePresetFromHTML(alg, malformed), 0);
}

TEST_F(PresetsManagerBrowser, ThePageSavesBesideOthers) {
    const NameDialog dialog(*instance.plugin);
    WritePresets("E.xps", {"a"});
    json request{{"saveLocation", "list"},
                 {"presetName", "a"},
                 {"categoryType", "ExternalFile"},
                 {"fileLocation", folder / "E.xps"}};
    // Enter accepts the name that the dialog holds. As the file already has an a, the preset is
    // saved as "a 1".
    user.press(platform::keys::enter);
    // Set beforehand, so that the test can see the save clear it.
    instance.plugin->SetPresetModified(true);
    EXPECT_EQ(manager->SavePresetFromHTML(alg, request), 0);
    EXPECT_FALSE(instance.plugin->IsPresetModified());
    EXPECT_THAT(ReadAll("E.xps"), ElementsAre("a", "a 1"));
    EXPECT_TRUE(manager->GetCurrentPreset().GetPresetName() == "a 1");

    // Whoever steps through the list comes to it.
    WritePresets(userFolder + "x.xps", {"x"});
    manager->RenewUserMenuPresets(alg);
    request.update({{"presetName", "new"}, {"categoryType", "User"}, {"fileLocation", ""}});
    user.press(platform::keys::enter);
    EXPECT_EQ(manager->SavePresetFromHTML(alg, request), 0);
    // The list held x alone when it was renewed; the saved preset came in without another renewal.
    EXPECT_EQ(manager->m_UserMenuPresets.size(), 2u);
}

/// The last one of a file is named after it once the others have gone.
TEST_F(PresetsManagerBrowser, ThePageDeletesSeveral) {
    const std::string file = userFolder + "Bank.xps";
    WritePresets(file, {"a", "b", "c"});
    // The request below goes through the plug-in, so it is the plug-in's own manager, not the
    // fixture's, that has to know the file.
    instance.plugin->GetPresetsManager()->RenewUserMenuPresets(alg);
    json chosen;
    for (const char* name : {"a", "b", "c"}) {
        chosen.push_back({{"presetName", name},
                          {"filePath", folder / file},
                          {"categoryType", "User"},
                          {"group", "Bank"},
                          {"presetAction", ""}});
        // One answer for each of the three deletions.
        user.reply(platform::answer::ok);
    }
    std::string answer, action;
    const json request{{"action", "deletePreset"}, {"preset", chosen}};
    instance.plugin->browser_base_search_entry_impl(request.dump().c_str(), answer, action);
    // With the third preset the file itself has to go.
    EXPECT_FALSE(folder.Has(file));
}

TEST(PresetsManagerBrowserServer, HearsOfDeletedAndRenamedPresets) {
    // Answers each request with success and with the request_id taken from it, so the reply can be
    // matched to its request.
    LocalServer server([](const std::string& request) {
        return std::vector{
            json{{"error_code", 0}, {"request_id", json::parse(request)["request_id"]}}.dump()};
    });
    TestInstance instance("", "<A><cALGORITHM><AlgType>'WFlt'</AlgType></cALGORITHM></A>");
    instance.Start();
    const CPublicAlg alg(instance.plugin.get());
    CPresetsManager& manager = *instance.plugin->GetPresetsManager();
    // Sent before there is a connection, so it must not turn up among the news below.
    manager.DeletePresetFromDB(alg, "/unheard", "User");
    ASSERT_TRUE(instance.plugin->GetPonteleer().verify_connection());
    manager.DeletePresetFromDB(alg, "/a.xps", "User");
    manager.RenamePresetInDB(alg, "a", "b", "/a.xps", "/b.xps", "User");
    std::vector<json> news;
    for (const std::string& text : server.Requests()) {
        json request = json::parse(text);
        // Pings belong to the connection and say nothing about presets.
        if (request["action"] == "kpontel.ping") continue;
        // The number isn't known beforehand and would spoil the comparison of whole objects.
        request.erase("request_id");
        news.push_back(std::move(request));
    }
    // The order counts as well. A deletion names the plug-in's type and subtype, whereas a
    // renaming carries both files and both names.
    EXPECT_THAT(news, ElementsAre(json{{"action", "olp.delete_preset"},
                                       {"args", json::array()},
                                       {"file", "/a.xps"},
                                       {"type", "User"},
                                       {"generic_type", "WFlt"},
                                       {"getAlgSubType", "TEST"}},
                                  json{{"action", "olp.rename_preset"},
                                       {"args", json::array()},
                                       {"oldFile", "/a.xps"},
                                       {"newFile", "/b.xps"},
                                       {"categoryType", "User"},
                                       {"oldPresetName", "a"},
                                       {"newPresetName", "b"}}));
}

} // namespace
