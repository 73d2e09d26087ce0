/*
 * Checks the JSON messages through which the preset browser's page and an instance talk, and what
 * they do to parameters, presets and undo. Some tests call the entry function directly through
 * `Ask` and compare the returned text. Those on the `PresetBrowser` fixture mostly speak through a
 * model of the page, where pending work has to run before a result can be seen, and read the
 * scripts the page was sent. The last test puts a local server behind the instance.
 */
#include "Algorithm/AlgorithmBrowser.h"

#include "Files/File.h"
#include "GUI/Frame/HtmlManager.h"
#include "Platform/web_view.h"
#include "Presets/PresetsManager.h"
#include "Presets/UndoAPI.h"
#include "Scanner/PontelClient.h"
#include "support/ControlCase.h"
#include "support/LocalServer.h"
#include "support/ScriptedUser.h"
#include "support/TestGUI.h"

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

using nlohmann::json;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// The answer of an instance to one message.
std::string Ask(cALGORITHM& plugin, const std::string& message) {
    // `action` is a second output that the tests don't look at.
    std::string output, action;
    plugin.browser_base_search_entry_impl(message.c_str(), output, action);
    return output;
}

TEST(AlgorithmBrowser, AnswersWhatItIsAsked) {
    // The type code given here is the name that the "getGenericType" row expects back.
    TestInstance instance("", "<A><cALGORITHM><AlgType>'ABCD'</AlgType></cALGORITHM></A>");
    const struct {
        const char *message, *answer;
    } cases[] = {
        {"[1]", ""},
        {"{}", "null"},
        {"{", ""},
        {R"({"action":5})", ""},
        {R"({"action":"toggle_pin_control","mode":"yes"})", ""},
        {R"({"action":"toggle_pin_control","mode":true})", R"({"action":"toggle_pin_control"})"},
        {R"({"action":"getGenericType"})", R"({"action":"getGenericType","name":"ABCD"})"},
        {R"({"action":"getAlgSubType"})", R"({"action":"getAlgSubType","subcomp":"TEST"})"},
        {R"({"action":"olp.search"})", R"({"action":"olp.search","errorCode":2})"},
        {R"({"action":"foo"})", R"({"action":"foo","errorCode":2})"},
        {R"({"action":"deletePreset","preset":[]})", R"({"action":"deletePreset","errorCode":0})"},
        {R"({"action":"deletePreset","preset":{"presetName":"A"}})", ""},
        {R"({"action":"loadSelectedPreset"})", R"({"action":"loadSelectedPreset"})"},
        {R"({"action":"createPreferencesMenu"})", ""},
    };
    // The message is printed with a failure, since the rows share this one line.
    for (const auto& [message, answer] : cases) EXPECT_EQ(Ask(*instance.plugin, message), answer) << message;
}

TEST(AlgorithmBrowser, UndoFindsTheDefaultsAgain) {
    TestGUI<> gui{"", "<Params>" + kGain + "</Params>"};
    cALGORITHM& plugin = *gui.instance.plugin;
    gui->CreateUndoManager();
    // Changes the control, executes the resulting buffers and records the new state, so each call
    // leaves one step to undo.
    const auto turn = [&](double state) {
        KTBuffers* chain = plugin.UpdateParamState(0, state, false);
        gui->ExecuteAndDisposeBuffer(chain);
        Undo::API::AddUndoEvent(gui->GetUndoManagerRef(), "Gain");
        gui->RecordUndo(Undo::eSkipIfEqual, Undo::eUndoEdit);
    };
    turn(700);
    Ask(plugin, R"({"action":"loadDefaultPreset"})");
    turn(300);
    // The states were 700, then the default 0, then 300. Going back from 300 must stop at 0 first;
    // if loading the defaults had recorded no step, the first undo would lead straight to 700.
    for (const double state : {0, 700}) {
        gui->System_ExecuteUndo(1);
        EXPECT_EQ(plugin.GetParamState(0), state);
    }
}

/// The values of "Default" belong to no preset.
TEST(AlgorithmBrowser, DefaultLeavesTheUsersPresetAlone) {
    TestGUI<> gui{"", "<Params>" + kGain + "</Params>"};
    cALGORITHM& plugin = *gui.instance.plugin;
    const CPublicAlg alg(&plugin);
    const TempFolder& folder = gui.instance.bundle.Folder();
    folder.Write("Lead.xps", "<PresetXMLTree><Preset Name='Lead'><PresetData><Parameters>700</Parameters>"
                             "</PresetData></Preset></PresetXMLTree>");
    FM::KCStPath startup;
    plugin.GetPresetsManager()->CreatePathToDefaultPresetFile(alg, startup);
    gui->CreateUndoManager();
    // With this flag the setups share the parameter's value, so loading the defaults into the
    // current setup can also change setup B.
    plugin.GetParam(0)->SetFlags(plugin.GetParam(0)->GetFlags().Set(eParamFlagSetupsCommon));
    for (const bool hasOthers : {false, true}) { // a default preset, but for another plug-in
        if (hasOthers)
            FM::ReplaceFile(startup, "<PresetXMLTree><Preset Name='x' GenericType='Othr'/></PresetXMLTree>");
        // Read anew in each round, because the save that ends a round may rewrite the file.
        const std::string before = folder.Read("Lead.xps");
        EXPECT_EQ(plugin.GetPresetsManager()->UserExternalPresetFile_Open(alg, folder.Path("Lead.xps")), 0);
        ASSERT_EQ(plugin.GetParamState(0), 700);
        // Setup B holds 0 in the first round, which the reset leaves unchanged, and 1 in the
        // second, which it changes. Hence B counts as modified only in the second round.
        plugin.GetParam(0)->dRealWorld[eSetupB] = hasOthers; // the reset value is 0
        // Clears the mark, so that what is found below comes from loading the defaults.
        plugin.SetPresetModified(false, eSetupB);
        EXPECT_EQ(Ask(plugin, R"({"action":"loadDefaultPreset"})"),
                  R"({"action":"loadDefaultPreset","errorCode":0})");
        EXPECT_EQ(plugin.GetParamState(0), 0);
        EXPECT_TRUE(plugin.GetSetupName().empty());
        EXPECT_FALSE(plugin.IsPresetModified());
        EXPECT_EQ(plugin.IsPresetModified(eSetupB), hasOthers) << "they share the value";
        // No preset is current now, so there is nothing to save to, and the file must keep its
        // contents.
        EXPECT_EQ(Ask(plugin, R"({"action":"save"})"), R"({"action":"save","errorCode":1})");
        EXPECT_EQ(folder.Read("Lead.xps"), before);
        // Undo brings back the link to the preset along with the value: the same message now saves
        // without an error code.
        gui->System_ExecuteUndo(1);
        EXPECT_EQ(plugin.GetParamState(0), 700);
        EXPECT_EQ(Ask(plugin, R"({"action":"save"})"), R"({"action":"save"})");
    }
}

/// The main GUI of an instance, with the preset browser open.
struct PresetBrowser : testing::Test {
    // The short name is set before the browser opens, as the expected titles begin with it.
    PresetBrowser() {
        gui.instance.plugin->GetCD().shortName = "S";
        gui.instance.plugin->UpdateAlg();
        Open();
    }
    // Showing the page leaves work pending; it has to run before `Page` is used.
    void Open() {
        gui->GetHTMLManagerPtr()->ShowHTML(ePresetBrowserHtml, {}, {});
        platform::run_pending();
    }
    // Looked up at each call, because a test may close the window and open another. The browser
    // must be open.
    platform::page_model& Page() {
        void* window = gui->GetHTMLManagerPtr()->GetHTMLNativeView(ePresetBrowserHtml);
        return *platform::page_in(static_cast<platform::window*>(window));
    }
    // The message takes effect only when the pending work runs, so callers can check results right
    // after this.
    void Say(const char* message) {
        Page().say(message);
        platform::run_pending();
    }

    // Declared before `plugin`, which refers into it; members are initialized in this order.
    TestGUI<> gui{"", "<P><cPARAM><Name>Gain</Name></cPARAM></P>"};
    cALGORITHM& plugin = *gui.instance.plugin;
};

TEST_F(PresetBrowser, ItsPageIsGreetedWhenItHasLoaded) {
    plugin.SetTrackName("", "Vox");
    Say(R"({"action":"onloadFinished"})");
    // The whole list is compared, so an additional script or another order fails as well.
    EXPECT_THAT(Page().scripts,
                ElementsAre(R"(PVMToBrowser( {"action":"showHtml"} );)",
                            R"(PVMToBrowser( {"action":"UpdateTitle","title":"S - Vox"} );)",
                            R"(PVMToBrowser( {"action":"onloadFinished","areGroupsExpanded":false,)"
                            R"("groupIdsToExpandOrCollapse":[],"title":"S - Vox"} );)"));
    EXPECT_THAT(Page().texts, ElementsAre(R"({"action":"onloadFinished"})"));

    // Forty characters of two bytes each, 80 bytes. A cut after 63 bytes keeps 31 whole characters
    // and the first byte of the next.
    const std::string accents = [] {
        std::string text;
        for (int i = 0; i < 40; ++i) text += "\xc3\xa9";
        return text;
    }();
    // A name with a tab is left out of the title altogether; a long one is cut to 63 characters,
    // not counting the "S - " in front.
    for (const auto& [track, title] : {std::pair<std::string, std::string>{"Vo\tx", "S"},
                                       {std::string(100, 'x'), "S - " + std::string(63, 'x')}}) {
        plugin.SetTrackName("", track.c_str());
        EXPECT_EQ(Page().scripts.back(),
                  "PVMToBrowser( {\"action\":\"UpdateTitle\",\"title\":\"" + title + "\"} );");
    }
    plugin.SetTrackName("", accents.c_str()); // cut in the middle of a character
    // The cut name is no longer valid UTF-8, yet the greeting must still reach the page.
    Say(R"({"action":"onloadFinished"})");
    EXPECT_THAT(Page().scripts.back(), HasSubstr("onloadFinished"));
}

TEST_F(PresetBrowser, AnswersOnlyForLivingInstances) {
    Say(R"({"action":"onloadFinished"})");
    const int64_t address = reinterpret_cast<int64_t>(&plugin);
    std::string unused;
    // From here on the instance lives without these GUIs; a message and a new track name must
    // still return 0.
    plugin.DisposeAdditionalGUIs();
    plugin.UpdateAlg();
    EXPECT_EQ(cALGORITHM::browser_local_search_entry(address, R"({"action":"save"})", unused), 0);
    EXPECT_EQ(plugin.SetTrackName("", "no window"), 0);

    // A new window is reached again.
    KCResKey description("GUIXML", 1000);
    EXPECT_EQ(plugin.CreateGuiAndAddToMap(gui.instance.container, description, "Primary"), 0);
    Open();
    Say(R"({"action":"onloadFinished"})");
    EXPECT_THAT(Page().scripts.back(), HasSubstr("onloadFinished"));
    // Closes the window, so `Page` can't be used after this.
    Say(R"({"action":"hideHTML"})");
    EXPECT_FALSE(gui->GetHTMLManagerPtr()->IsHTMLWindowOpen(ePresetBrowserHtml));
}

TEST_F(PresetBrowser, TheHostPlaysAutomationWhileThePageAsksTheUser) {
    struct User : scripted_user {
        explicit User(cALGORITHM& alg) : plugin(alg) {}
        platform::answer file(const platform::file_request&, std::string&) override {
            // Tried from a second thread, because a lock that its owner may take again would tell
            // nothing on this one. The join keeps the dialog open during the attempt and makes
            // `isFree` ready to read.
            std::thread([this] {
                isFree = plugin.TryLockAlg();
                if (isFree) plugin.UnLockAlg();
            }).join();
            // Cancelling ends the request without a file to load.
            return platform::answer::cancel;
        }
        cALGORITHM& plugin;
        bool isFree = false;
    } user(plugin);
    // The user's `file` runs within this call, while the message is being handled.
    Say(R"({"action":"openBrowseWindow"})");
    EXPECT_TRUE(user.isFree);
}

TEST_F(PresetBrowser, SaysThatAPresetWasNotLoaded) {
    // No preset of this name was set up; the answer must repeat the name that was asked for.
    EXPECT_EQ(
        Ask(plugin, R"({"action":"loadSelectedPreset","preset":"Nope","categoryType":"User"})"),
        R"({"action":"loadSelectedPreset","status":"preset Nope was not loaded, since the plugin is not )"
        R"(compatible or an error had occurred."})");
}

TEST_F(PresetBrowser, ALoadedPresetIsOneStepToUndo) {
    const std::string file = gui.instance.bundle.Folder() / "E.xps";
    // The preset holds a parameter and a block of plug-in data, so that loading has two kinds of
    // state to change.
    gui.instance.bundle.Folder().Write(
        "E.xps", "<PresetXMLTree><Preset Name='Lead'><PresetData><Parameters "
                 "Type='RealWorld'>1</Parameters><PluginSpecific TagID='1' DataType='BufferString'>"
                 "<Data>a</Data></PluginSpecific></PresetData></Preset></PresetXMLTree>");
    gui->CreateUndoManager();
    // Only the difference counts, as the stack may already hold entries.
    const size_t before = gui->GetUndoStackSize();
    // Built as JSON rather than as text, so that backslashes in the file's path are escaped.
    const json request{
        {"action", "loadSelectedPreset"}, {"preset", "Lead"}, {"categoryType", "User"}, {"file", file}};
    EXPECT_THAT(Ask(plugin, request.dump()), HasSubstr("preset Lead was loaded successfully"));
    EXPECT_TRUE(plugin.GetSetupName() == "Lead");
    EXPECT_EQ(plugin.GetPresetsManager()->GetCurrentPreset().GetNumPluginSpecificData(eSetupA), 1);
    // Parameter and plug-in data together make one step, not one each.
    EXPECT_EQ(gui->GetUndoStackSize(), before + 1);
}

TEST(AlgorithmBrowser, APastedPresetIsHeardWithoutAWindow) {
    TestInstance instance("<P><Parameter Name='Gain'/></P>");
    instance.Start(1);
    Ask(*instance.plugin, R"({"action":"copyPreset"})");
    // Drops what the host recorded up to here, so that the count below is that of the paste alone.
    instance.host.Forget();
    Ask(*instance.plugin, R"({"action":"pastePreset"})");
    EXPECT_EQ(instance.host.Count(KPAPI_PROCESS_MEMORY::eHostExecute), 1u);
}

TEST(AlgorithmBrowserServer, PassesOnWhatTheLocalServerKnows) {
    std::string reply;
    // `reply` is captured by reference, so the test can change the server's answer between
    // messages.
    LocalServer server([&](const std::string& request) {
        // A ping is answered with its own request id; any other request gets `reply`.
        if (request.find("kpontel.ping") == request.npos) return std::vector{reply};
        return std::vector{
            json{{"error_code", 0}, {"request_id", json::parse(request)["request_id"]}}.dump()};
    });
    TestInstance instance;
    // The connection has to stand before the instance is asked.
    ASSERT_TRUE(instance.plugin->GetPonteleer().verify_connection());
    // The odd spacing shows that the reply is passed on as it is; parsing and writing it again
    // would lose the second space.
    reply = R"({"kept": [1,  2]})";
    EXPECT_EQ(Ask(*instance.plugin, R"({"action":"foo"})"), reply);
    reply = R"({}); steal(")"; // no JSON, and so no script for the page
    // The reply is dropped, and the answer names only the action.
    EXPECT_EQ(Ask(*instance.plugin, R"({"action":"foo"})"), R"({"action":"foo"})");
}

} // namespace
