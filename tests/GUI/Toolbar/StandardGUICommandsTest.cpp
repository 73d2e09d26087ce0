/*
 * Runs the toolbar's commands for undo, setups and presets on a plugin whose presets manager is
 * scripted. Turn makes a change and records it as an undo step; the commands then move through
 * these steps or call the manager. The manager's answer decides whether the preset still counts as
 * modified, whether an undo step is added and what the user is told. The last test puts a local
 * server behind the preset button and checks where the menu opens.
 */
#include "GUI/Toolbar/StandardGUICommands.h"

#include "GUI/Frame/HtmlManager.h"
#include "Presets/PresetsManager.h"
#include "Presets/UndoAPI.h"
#include "support/ControlCase.h"
#include "support/InputGUI.h"
#include "support/LocalServer.h"
#include "support/ScriptedUser.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

namespace {

using namespace Preset;

/// Its user chooses what the test says.
struct Manager : CPresetsManager {
    using CPresetsManager::CPresetsManager;
    EMenuItemType choice{};
    int result = 0; ///< of everything that is chosen
    bool loads = false;
    bool isOvertaken = false; ///< something moves while a preset is saved
    KCPoint2D<short> menuLocation;

    // The outcome is set after BeginAction, so it is what the GUI finds when the action is over.
    int Act() {
        BeginAction();
        m_WasPresetLoaded = loads;
        return m_LastActionResult = result;
    }
    int ExecutePresetMenu(const CPublicAlg&, PluginViewManager::KCEventData* event,
                          const PluginViewManager::KCMenuCreationOptions&, EMenuItemType* chosen) override {
        menuLocation = event->GetMouseLocation();
        *chosen = choice;
        // The menu itself returns 0 even if the chosen action failed. The failure is seen only in
        // the last action's result.
        Act();
        return 0;
    }
    int SaveMenu_SaveToNewFile(const CPublicAlg& alg) override {
        // Marks the setup as changed while the save is still running, as a moving control would.
        if (isOvertaken)
            alg.GetAlg()->SetPresetMark({true, std::make_shared<std::vector<double>>()}, eSetupA);
        return Act();
    }
    int LoadPresetFromCurrentPresetSection(const CPublicAlg&, bool) override { return Act(); }
};

struct Plugin : TestPlugin {
    using TestPlugin::TestPlugin;
    // Empty until a test sets it, so the commands also meet a plugin without presets.
    std::unique_ptr<Manager> manager;
    CPresetsManager* GetPresetsManager() override { return manager.get(); }
};

struct StandardGUICommands : testing::Test {
    StandardGUICommands() {
        instance.plugin = std::make_unique<Plugin>(instance.info, instance.container);
        instance.Start(2);
        plugin().SetUndoLevel(8);
        gui = std::make_unique<InputGUI>(instance);
        // The plugin keeps this plain pointer, while the fixture owns the GUI.
        plugin().SetGUIPointer("Primary", gui.get());
    }
    // Runs before the members are destroyed, so the plugin doesn't hold a pointer to a GUI that is
    // gone.
    ~StandardGUICommands() override { plugin().SetGUIPointer("Primary", nullptr); }

    Plugin& plugin() const { return static_cast<Plugin&>(*instance.plugin); }
    double Gain() const { return plugin().GetParamState(1); }
    // The parameter must have its new state before the step is recorded, because a step equal to
    // the last one is skipped.
    void Turn(double gain) {
        KTBuffers* chain = plugin().UpdateParamState(1, gain, true);
        gui->ExecuteAndDisposeBuffer(chain);
        Undo::API::AddUndoEvent(gui->GetUndoManagerRef(), "Turn");
        gui->RecordUndo(Undo::eSkipIfEqual, Undo::eUndoEdit);
    }

    TestInstance instance{"<Params>" + kSwitch + kGain + "</Params>"};
    std::unique_ptr<InputGUI> gui;
};

TEST_F(StandardGUICommands, UndoAndRedoGoSoManySteps) {
    gui->CreateUndoManager();
    for (const double state : {100, 200, 300}) Turn(state);
    // The states are 0, 100, 200 and 300, so two steps back lead to 100. Asking for 9 steps stops
    // at the end of the list, at 300 forwards and at 0 backwards.
    gui->System_ExecuteUndo(2);
    EXPECT_EQ(Gain(), 100);
    gui->System_ExecuteRedo(9);
    EXPECT_EQ(Gain(), 300);
    gui->System_ExecuteUndo(9);
    EXPECT_EQ(Gain(), 0);
}

TEST_F(StandardGUICommands, WithOneLevelUndoTakesTurns) {
    plugin().SetUndoLevel(1);
    gui->CreateUndoManager();
    Turn(100);
    // With a single level there are only two states to go between: the first undo leads to 0, and
    // the second brings back 100.
    gui->System_ExecuteUndo(1);
    EXPECT_EQ(Gain(), 0);
    gui->System_ExecuteUndo(1);
    EXPECT_EQ(Gain(), 100);
}

TEST_F(StandardGUICommands, SetupsAreCopiedAndSwitched) {
    gui->CreateUndoManager();
    Turn(100);
    // Puts the 100 into the other setup. The turn to 200 then concerns only the active one, so
    // switching shows 100 again.
    gui->System_ExecuteCopy();
    Turn(200);
    gui->System_ExecuteSwitch();
    EXPECT_EQ(plugin().GetActiveSetup(), eSetupB);
    EXPECT_EQ(Gain(), 100);
    KCFixedString<255> name;
    Undo::API::GetLastUndoCommandName(gui->GetUndoManagerRef(), name);
    // The switch is an undo step of its own, under this name.
    EXPECT_EQ(name, "Switch Setup");
}

/// A preset counts as unchanged only when it was loaded or saved.
TEST_F(StandardGUICommands, ThePresetMenuLeavesChangesMarked) {
    gui->CreateUndoManager();
    // Called without a presets manager, these two must simply come back.
    gui->System_ExecuteSavePreset({}); // there are no presets
    gui->System_ExecuteNextPrevPreset(true);
    plugin().manager = std::make_unique<Manager>(CPublicAlg(&plugin()));
    Manager& manager = *plugin().manager;
    // A row reads: what is chosen, whether a preset gets loaded, the action's result, whether the
    // mark of a change stays, and the message, if one is due. A copy or a new default that
    // succeeds leaves the mark, since the preset in use wasn't saved by it.
    struct {
        EMenuItemType choice;
        bool loads;
        int result;
        bool staysModified;
        std::string told = "";
    } const cases[] = {
        {eMenuLoadPreset, true, 0, false},
        {eMenuOpenPresetFile, false, eUserCanceled, true},
        {eMenuShowUserPresetsFolder, false, 0, true},
        {eMenuPresetBrowser, false, 0, true},
        {eMenuSaveAs, false, 0, false},
        {eMenuSaveAs, false, eUserCanceled, true},
        {eMenuCopyPreset, false, 0, true},
        {eMenuSetAsDefaultPreset, false, 0, true}, // its file is another one
        {eMenuSaveActiveSetup, false, ePresetFileProblem, true, "The preset couldn't be saved."},
        {eMenuCopyPreset, false, eGenericErr, true, "The preset couldn't be saved."},
        {eMenuDeletePreset, false, ePresetLockedProblem, true, "The preset couldn't be deleted."},
    };
    double gain = 0;
    for (const auto& [choice, loads, result, staysModified, told] : cases) {
        scripted_user user;
        // An answer is prepared only where a message is expected.
        if (!told.empty()) user.reply(platform::answer::ok);
        // The gain differs from round to round, as an unchanged state wouldn't be recorded.
        Turn(gain += 100);
        // Set anew for each row, so a cleared mark can only come from the choice under test.
        gui->PresetModified(eSetupActive);
        const size_t steps = gui->GetUndoStackSize();
        manager.choice = choice;
        manager.loads = loads;
        manager.result = result;
        gui->System_ExecuteDefaultPresetMenu(&gui->event);
        EXPECT_EQ(gui->IsPresetModified(eSetupActive), staysModified) << choice;
        // The bool counts as 1: a load adds one undo step, the other choices none.
        EXPECT_EQ(gui->GetUndoStackSize(), steps + loads) << choice;
        EXPECT_EQ(user.messages.empty() ? "" : user.messages[0].text, told);
    }
    manager.result = 0;
    gui->PresetModified(eSetupActive);
    gui->System_ExecuteNextPrevPreset(true);
    gui->System_ExecuteSavePreset({});
    EXPECT_FALSE(gui->IsPresetModified(eSetupActive));
    // The change made during the save isn't part of the saved file, so the mark must outlast a
    // save that succeeded.
    manager.isOvertaken = true;
    gui->System_ExecuteSavePreset({});
    EXPECT_TRUE(gui->IsPresetModified(eSetupActive));
}

TEST_F(StandardGUICommands, ChangesAreMarkedAgainWhenALoadIsUndone) {
    gui->CreateUndoManager();
    Turn(100);
    // Stands for a finished load: it clears the mark and leaves a step that can be undone.
    gui->PostLoadMenu(CPresetInfo());
    EXPECT_FALSE(gui->IsPresetModified(eSetupActive));
    gui->System_ExecuteUndo(1);
    EXPECT_TRUE(gui->IsPresetModified(eSetupActive));
    gui->System_ExecuteRedo(1);
    EXPECT_FALSE(gui->IsPresetModified(eSetupActive));
    gui->PresetModified(eSetupActive);
    // A redo that has no step to take must not touch the mark that was just set.
    gui->System_ExecuteRedo(1); // there is nothing left
    EXPECT_TRUE(gui->IsPresetModified(eSetupActive));
}

/// The local server knows whether the user wants the preset browser.
TEST_F(StandardGUICommands, ThePresetButtonAsksForTheBrowser) {
    const char* answer = R"("NO")";
    // The answer is captured by reference, so a text assigned later in the test is what the next
    // request gets. Other requests are sent back unchanged.
    LocalServer server([&](const std::string& request) {
        const auto question = nlohmann::json::parse(request, nullptr, false);
        if (question.value("action", "") != "jedis.get") return std::vector<std::string>{request};
        EXPECT_EQ(question["args"], nlohmann::json::array({"kv:olp:new_preset_browser"}));
        // The reply repeats the id of the question, by which the asker can tell what it belongs
        // to.
        return std::vector<std::string>{R"({"error_code": 0, "request_id": ")" +
                                        question["request_id"].get<std::string>() + R"(", "results": [)" +
                                        answer + "]}"};
    });
    plugin().manager = std::make_unique<Manager>(CPublicAlg(&plugin()));
    for (const char* next : {"5", ""}) {
        // Cleared so that the place from an earlier round can't pass for a menu opened in this
        // one.
        plugin().manager->menuLocation = {};
        gui->event.SetMouseLocation({30, 40});
        gui->System_ExecutePresetMenu(&gui->event);
        EXPECT_EQ(plugin().manager->menuLocation, (KCPoint2D<short>{30, 40})) << answer;
        EXPECT_EQ(gui->GetHTMLManagerPtr()->GetWSAddress(), server.Address().c_str());
        answer = next;
    }
}

} // namespace
