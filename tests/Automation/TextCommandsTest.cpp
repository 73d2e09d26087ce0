/*
 * Sends YAML text commands to a plug-in and checks their effect on controls, window, setups and
 * presets. The first tests call TextCommand directly and read the output it writes. The remote
 * ones add a Redis server: a command may ask for its result in a list there, and a listener takes
 * commands from the instance's channel on a thread of its own. Commands that need the window are
 * handed to the window's thread, so those tests have to pump its messages themselves. Several
 * tests hold locks or destroy the plug-in on purpose, and there the order of the steps is the
 * test.
 */
#include "Automation/PluginRedisReporter.h"
#include "Core/MemObj.h"
#include "Drawing/GraphData.h"
#include "GUI/Editor/EditModes.h"
#include "Redis/RedisClient.h"
#include "support/RedisServer.h"
#include "support/TestGUI.h"
#include "support/TestView.h"

#include <future>
#include <gmock/gmock.h>
#include <locale>
#include <thread>

namespace {

std::string Control(const char* name, const char* rect) {
    return std::string("<cCONTROLLER Name='") + name +
           "'><Class Type='Box'/><Flags><Automatable/></Flags><MaxSelection>3</MaxSelection><ControlRect " +
           rect + "/><ParameterList><Param Name='" + name +
           "' LeadParam='true'/></ParameterList></cCONTROLLER>";
}
// The range -18 to 18 corresponds to states 0 to 1000, which the numbers in the tests rely on.
std::string Parameter(const char* name) {
    return std::string("<Parameter Name='") + name +
           "'><Scale><ScaleType>linear</ScaleType><Minimum>-18</Minimum><Maximum>18</Maximum>"
           "<Resolution>0.1</Resolution></Scale></Parameter>";
}

// Lets a test stretch the work done on the window's thread; with the default of zero it behaves
// like a quick window.
struct SlowGUI : CStandardGUI_X {
    using CStandardGUI_X::CStandardGUI_X;
    void SetAssignModeSelf(bool) override { std::this_thread::sleep_for(assigning); }
    std::chrono::milliseconds assigning{0};
};

struct TextCommands : testing::Test {
    /// The result, and what the command wrote.
    std::pair<int, std::string> Run(const std::string& text) {
        Utils::KCStMemObj output;
        const int result = plugin.TextCommand(text.c_str(), &output);
        return {result, std::string(static_cast<const char*>(output.GetPtr()), output.GetPtrSize())};
    }
    double Gain() { return plugin.GetParamState(0); }

    TestGUI<SlowGUI> gui{"<Control_List>" + Control("Gain", "left='10' top='20' width='100' height='100'") +
                             Control("Freq", "left='200' top='20' width='8' height='8'") + "</Control_List>",
                         "<Params>" + Parameter("Gain") + Parameter("Freq") + "</Params>"};
    // Bound to what gui creates, so gui has to stay declared before it.
    TestPlugin& plugin = *gui.instance.plugin;
};

TEST_F(TextCommands, SetControlsByNumberAndName) {
    // Each row gives a command and the state expected after it; state carries over from row to
    // row. Real-world 9 is (9 + 18) / 36 of 1000, so 750, and "+3e1" is 30. The next three rows
    // are refused, for trailing text, a missing value and an unknown name, and must leave the 30
    // in place. The reset goes back to 0.
    const std::pair<const char*, double> commands[] = {
        {"{command: set-controller-value, controller: 0, value: 12.5}", 12.5},
        {"{command: set-controller-value-by-name-real-world, control_name: Gain, real_world_value: 9}", 750},
        {"{command: set-controller-value-by-name-real-world, control_name: Gain, state_value: +3e1}", 30},
        {"{command: set-controller-value, controller: 0, value: 5x}", 30},
        {"{command: set-controller-value, controller: 0}", 30},
        {"{command: set-controller-value-by-name-state, control_name: Nobody, state_value: 5}", 30},
        {"{command: reset-controller-value-by-name, controller: Gain}", 0},
    };
    // With a decimal comma, parsing through the global locale would stop at the point and read
    // 12.5 as 12. The locale owns the facet and deletes it.
    struct DecimalComma : std::numpunct<char> {
        char do_decimal_point() const override { return ','; }
    };
    const std::locale old = std::locale::global(std::locale(std::locale(), new DecimalComma));
    for (const auto& [command, state] : commands) {
        Run(command);
        EXPECT_NEAR(Gain(), state, 1e-6) << command;
    }
    // The global locale belongs to the whole process, so later tests need the old one back. The
    // checks in the loop do not leave the function when they fail, so this line is reached.
    std::locale::global(old);
    EXPECT_FALSE(plugin.IsTextCommandSettingController());

    Run("{command: set-scaling-factor-for-gui, gui: Primary, scaling: 1.25}");
    EXPECT_EQ(Run("{command: set-scaling-factor-for-gui, gui: Primary, scaling: nan}").first, -1);
    // Zero, negative and too large factors are ignored, and the 1.25 set before has to survive
    // them.
    for (const char* factor : {"0", "-2", "4.01"})
        Run(std::string("{command: set-scaling-factor-for-gui, gui: Primary, scaling: ") + factor + "}");
    EXPECT_EQ(plugin.GetPluginValue_double("Primary:GUI_scaling_factor", 0), 1.25);
}

/// "Gain" takes "Freq" along.
struct Pair : TestPlugin {
    using TestPlugin::TestPlugin;
    // The comma runs the notification first and then returns null.
    KTBuffers* UpdateParamSelf(size_t) override { return NotifyAutomation(1), nullptr; }
};

TEST(TextCommandsOfAPair, MayEndThePlugin) {
    TestInstance instance("<Params>" + Parameter("Gain") + Parameter("Freq") + "</Params>");
    instance.bundle.Write("GUIXML/1000.xml",
                          "<GUITree version='4'>" + Control("Gain", "") + Control("Freq", "") + "</GUITree>");
    // Replaces the plug-in the fixture made; this has to happen before Start, which then works on
    // the Pair.
    instance.plugin = std::make_unique<Pair>(instance.info, instance.container);
    instance.Start();
    instance.plugin->SetAutomationRefCons(1, 1, 1);
    // The host destroys the plug-in in the middle of a command, at the first automation touch. The
    // command must notice, return -1 and use the plug-in no further; a second touch would find a
    // null pointer here.
    instance.host.onOther = [&](const FakeHost::Entry& call) {
        if (call.operation != KPAPI_PROCESS_MEMORY::eHostAutomationTouch) return;
        instance.plugin->Dispose();
        instance.plugin.reset();
    };
    const char* const command =
        "{command: set-controller-value-by-name-state, control_name: Gain, state_value: 30}";
    EXPECT_EQ(instance.plugin->TextCommand(command, nullptr), -1);
    EXPECT_EQ(instance.plugin, nullptr);
}

TEST_F(TextCommands, ComeInListsAndDocuments) {
    EXPECT_EQ(Run("").first, 0);
    EXPECT_EQ(Run("{command: [").first, -1);
    EXPECT_EQ(Run("{a: b}").first, -1);
    // The first document alone would give -1, but the later one decides the result, and an unknown
    // command counts as 0.
    EXPECT_EQ(Run("{a: b}\n---\n{command: nobody}").first, 0);
    // Each command of a list writes anew, and the first that is none ends it.
    const char* next = "{command: set-controller-value, controller: 0, value: 40}";
    EXPECT_EQ(Run(std::string("[{command: get-selected-control}, {a: b}, ") + next + "]"),
              std::pair(-1, std::string()));
    EXPECT_EQ(Gain(), 0);
    // A list entry that is no map, such as the 5, is passed over, and the command behind it still
    // runs. The output is empty because that last command writes none.
    EXPECT_EQ(Run(std::string("[{command: get-selected-control}, 5, ") + next + "]"),
              std::pair(0, std::string()));
    EXPECT_EQ(Gain(), 40);
}

TEST_F(TextCommands, SelectInTheWindow) {
    Run("{command: set-selected-control, to-do: select, controller: 1}");
    EXPECT_EQ(Run("{command: get-selected-control}").second, R"({"active":"1","selected":["Freq"]})");
    Run("{command: set-selected-control, to-do: add-to-selected, controller: 0}");
    EXPECT_TRUE(gui->IsMultipleControlsSelected());
    // Taking out the active control hands the active role to the one still selected.
    Run("{command: set-selected-control, to-do: deselect, controller: 1}");
    EXPECT_EQ(Run("{command: get-selected-control}").second, R"({"active":"0","selected":["Gain"]})");
    // An unknown control is not reported in the return value; the error reaches only a caller that
    // asks for a return-value, as in DeliverTheirResults.
    EXPECT_EQ(Run("{command: set-selected-control, to-do: select, controller: 9}").first, 0);
    Run("{command: deselect-all-controls}");
    EXPECT_EQ(gui->GetNumSelectedControllers(), 0u);
    plugin.DisposeAdditionalGUIs();
    // Without a window the command still succeeds but writes nothing.
    EXPECT_EQ(Run("{command: get-selected-control}"), std::pair(0, std::string()));
}

TEST_F(TextCommands, CopyTheWholeCurveForReadersOutside) {
    KCGraphData<KCPoint2D<float>> curve(gui.instance.container);
    curve.ResizeGraph(100);
    // Only the last of the 100 points is set, so finding its bytes in the stream shows that the
    // curve was not cut short.
    static_cast<KCPoint2D<float>*>(curve.GetGraphData())[99] = {12.5f, 7.25f};
    plugin.GetParam(0)->SetGraphDataObject(curve);
    const std::string stream = Run("{command: get-graph-from-child-plugin, controller: 0, param: 0}").second;
    // Compares raw bytes, so a point has to be exactly two floats in a row, x first.
    const float last[] = {12.5f, 7.25f};
    EXPECT_NE(stream.find(std::string(reinterpret_cast<const char*>(last), sizeof last)), stream.npos);
}

TEST_F(TextCommands, SwitchAndCopySetups) {
    Run("{command: change-active-setup, setup: b}");
    EXPECT_EQ(plugin.GetActiveSetup(), eSetupB);
    // Written in setup B only. After the copy and the switch back, setup A has to show the same
    // 100.
    plugin.SetControllerValue(0, 100);
    Run("{command: copy-setup}");
    Run("{command: change-active-setup, setup: C}");
    EXPECT_EQ(plugin.GetActiveSetup(), eSetupB);
    // The setup names are read without regard to case, whereas "C" is unknown and leaves the setup
    // as it is.
    Run("{command: change-active-setup, setup: ToGGle}");
    EXPECT_EQ(plugin.GetActiveSetup(), eSetupA);
    EXPECT_EQ(Gain(), 100);
}

/// With a server, results come back.
struct RemoteCommands : TextCommands {
    // The plug-in keeps a plain pointer to the reporter, so the reporter must outlive it.
    RemoteCommands() {
        observer.connect();
        reporter.emplace(gui.instance.info, &plugin);
        plugin.SetRedisReporter(&*reporter);
    }
    // Members are destroyed after this body, the reporter among them, so the plug-in has to go
    // here first. From the reset on, the plugin reference is dangling.
    ~RemoteCommands() override {
        plugin.DisposeAdditionalGUIs();
        plugin.Dispose();
        gui.instance.plugin.reset();
    }
    /// What arrives as "return-value".
    std::string Result(std::string command) {
        // Goes in before the closing brace, so the command has to end with one: "{command:
        // nobody}" becomes "{command: nobody, return-value: {...}}". The 7 comes back in front of
        // the result code, as in "7;0".
        command.insert(command.size() - 1, ", return-value: {list-right: results, command-id: 7}");
        plugin.TextCommand(command.c_str(), nullptr);
        // Takes the entry off the list, so the next call cannot read an old result.
        return observer.left_pop_list_value("results");
    }

    // Declared first so that it is up before the clients connect and goes down after them.
    RedisServer server;
    Redis::KCRedisClient observer{"", ""};
    std::optional<KCPluginRedisReporter> reporter;
};

TEST_F(RemoteCommands, DeliverTheirResults) {
    // An unknown command gives 0, while a missing or unusable argument gives an error code. This
    // is the only place where many of these codes can be seen, as TextCommand itself may return 0
    // for the same failure.
    const std::pair<const char*, const char*> commands[] = {
        {"{command: nobody}", "7;0"},
        {"{command: change-active-setup}", "7;-21003"},
        {"{command: change-active-setup, setup: C}", "7;-1"},
        {"{command: load-preset, input: {type: Other, name: x}}", "7;-21003"},
        {"{command: set-scaling-factor-for-gui, gui: Primary, scaling: 0}", "7;-21003"},
        {"{command: load-next-or-prev-preset, direction: Prev}", "7;-1"},
        {"{command: set-controller-value-by-name-state, control_name: Nobody, state_value: 5}", "7;-5016"},
        {"{command: set-selected-control, to-do: select, controller: 9}", "7;-3522"},
        {"{command: deselect-all-controls, guiName: Other}", "7;-34"},
        {"{command: get-graph-from-child-plugin, controller: 1}", "7;-1"},
    };
    for (const auto& [command, result] : commands) EXPECT_EQ(Result(command), result) << command;

    // An opaque control: the second pixel of the walk. One below ten pixels has a place, too.
    const auto place = [&](const char* name) {
        return Run(std::string("{command: get-controlLocation-byName, input: {controllerName: ") + name +
                   "}}")
            .second;
    };
    // x is the middle of 10 to 110; y lies ten pixels below the middle of 20 to 120.
    EXPECT_EQ(place("Gain"), "60,80");
    EXPECT_NE(place("Freq"), "");

    TempFolder folder;
    Run("{command: save-preset, output: {path: " + folder / "a.xps" + "}}");
    // Both parameters stand at state 0, the low end, and are saved as the real-world value -18.
    EXPECT_NE(folder.Read("a.xps").find("-18 -18"), std::string::npos);
    // One command gets no input to load and the other does not exist, so neither has anything to
    // write, and the preset saved before must stay in the file.
    for (const char* command : {"load-preset", "save-presett"}) {
        Run(std::string("{command: ") + command + ", output: {path: " + folder / "a.xps" + "}}");
        EXPECT_NE(folder.Read("a.xps"), "") << command << " failed and emptied the file";
    }
    Run("{command: plugin-value, key: 'GUI:control:realworld_to_state:0:9', output: {path: " +
        folder / "value" + "}}");
    EXPECT_EQ(folder.Read("value"), "750.0000000000");
    Run("{command: commands-help}");
    EXPECT_EQ(observer.get_hash_value("kv:help_for_text_commands:KCPluginTextCommandHandler", "copy-setup"),
              "Copy current active setup to the other one.\nExample: \"{command: copy-setup}\"");
}

TEST_F(RemoteCommands, WaitASecondForTheWindowsThread) {
    TestView view;
    gui->ActivateWindow(view.view);
    // Sends from a second thread, since the calling thread is the one that owns the window and has
    // to stay free to run its messages. Results must be fetched before the next use of observer
    // here.
    const auto send = [this](const char* command) {
        return std::async(std::launch::async, [=, this] { return Result(command); });
    };
    const char* assign = "{command: assign-mode, mode: true}";
    const char* report = "{command: report-controls, which: gui}";
    const std::string reported = reporter->instance_name() + std::string(":gui_controls:0");
    EXPECT_EQ(send(assign).get(), "7;-3521"); // nobody runs its messages
    {
        // The lock is held by the very thread the command waits for. It has to give up after its
        // time instead of waiting forever.
        const KCAlgorithmLocker lock(plugin); // as a dialog that a page has opened
        EXPECT_EQ(send(assign).get(), "7;-3521");
    }
    // The report answers without waiting for the window's thread, so its 0 does not mean that the
    // names have been written yet.
    EXPECT_EQ(send(report).get(), "7;0");
    EXPECT_EQ(observer.get_hash_value(reported, "name"), "") << "it was read on another thread";
    // Runs the messages left behind. The assign commands that gave up must not take effect late.
    platform::run_pending();
    EXPECT_FALSE(gui->GetAssignMode());
    // Longer than the second a command waits for its turn. Once the work has begun, the command
    // waits until it is done and reports 0 instead of giving up.
    gui->assigning = std::chrono::milliseconds(1100); // it has begun
    for (const char* command :
         {assign, report, "{command: get-controlLocation-byIndex, input: {controllerIndex: 0}}"}) {
        // Polls without blocking, because this thread has to keep running messages or the command
        // would never be served.
        std::future<std::string> result = send(command);
        while (result.wait_for(std::chrono::seconds(0)) != std::future_status::ready) platform::run_pending();
        EXPECT_EQ(result.get(), "7;0") << command;
    }
    EXPECT_TRUE(gui->GetAssignMode());
    EXPECT_EQ(observer.get_hash_value(reported, "name"), "Gain");
}

TEST_F(RemoteCommands, EndWhileADialogHoldsTheInstance) {
    Run("{command: start-listening-to-redis-commands}");
    const std::string channel = reporter->instance_name();
    // Redis drops messages that nobody is subscribed to, so the ping is repeated until the
    // listener has counted one.
    while (observer.get_hash_value(channel, "num_text_commands").empty())
        observer.publish_now(channel, "{command: ping}");
    // Taken twice, as the lock can be nested, so stopping has to cope with more than one level.
    const KCAlgorithmLocker lock(plugin), again(plugin);
    observer.publish_now(channel, "{command: copy-setup}");
    std::this_thread::sleep_for(std::chrono::milliseconds(50)); // it waits for the lock
    // The listener is stuck waiting for the lock held here, yet stopping has to end it without a
    // deadlock and leave the lock with this thread.
    plugin.StopRedisReporting();
    EXPECT_TRUE(plugin.IsLockedByMe());
}

TEST_F(RemoteCommands, ArriveOnTheInstancesChannelWhileOthersWork) {
    plugin.SetExecCallBack([](int, int64_t, void*, void*, void*) { return -1; }, 0); // called by two threads
    Run("{command: start-listening-to-redis-commands}");
    const std::string channel = reporter->instance_name();
    const auto send = [&](const char* message) { observer.publish_now(channel, message); };
    while (observer.get_hash_value(channel, "num_text_commands").empty()) send("{command: ping}");
    EXPECT_EQ(observer.get_hash_value(channel, "last_text_command"), "{command: ping}");

    // Mutes and switches setups as a host would while the listener runs the commands published
    // below. Nothing is checked afterwards: the test passes if neither side crashes or blocks.
    std::thread host([&] {
        for (int i = 0; i < 200; ++i) {
            plugin.SetMute(i % 2 == 0);
            plugin.ToggleActiveSetup(eSetupActive);
        }
    });
    for (int i = 0; i < 100; ++i) {
        send("{command: set-controller-value, controller: 0, value: 77}");
        send("{command: change-active-setup, setup: toggle}");
    }
    host.join();
    // Stops the listener by a command on its own channel, after the host thread has been joined.
    send("{command: stop-listening-to-redis-commands}");
}

} // namespace
