/*
 * Tests undo and redo in a plugin window: what becomes a step, what a step is called, and which
 * state comes back. The first tests drive the undo manager directly; the fixture then opens a
 * window with two knobs, turns them with mouse events, loads presets and restores projects as a
 * host would. State writes what undo covers into one string, so a test can compare before and
 * after. The last test mixes random acts of user and host, and relies on the others' rules to know
 * when the strings must match.
 */
#include "GUI/Frame/StandardGUIUndo.h"

#include "Algorithm/PublicAlg.h"
#include "Automation/AutomationControl.h"
#include "Core/MemObj.h"
#include "Files/File.h"
#include "PluginView/PluginView.h"
#include "Presets/PresetData.h"
#include "Presets/PresetsManager.h"
#include "Presets/UndoAPI.h"
#include "support/InputGUI.h"
#include "support/ScriptedUser.h"
#include "support/TestGUI.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace {

TEST(StandardGUIUndo, TakesTheMarkOffALoadedPreset) {
    TestGUI gui("");
    for (int i = 0; i < 2; ++i) { // without an undo manager, and with one
        // The active setup is A here, which is why the mark is looked up there.
        gui->PresetModified(eSetupActive);
        EXPECT_TRUE(gui->IsPresetModified(eSetupA));
        gui->PostLoadMenu(Preset::CPresetInfo());
        EXPECT_FALSE(gui->IsPresetModified(eSetupA));
        gui->CreateUndoManager();
    }
}

TEST(StandardGUIUndo, RecordsAStepForAllThatWasNamed) {
    TestGUI gui("");
    const auto record = [&](std::initializer_list<const char*> events) {
        // The events only collect names; RecordUndo makes one step of those collected since the
        // last one, or none if there are none.
        for (const char* event : events) Undo::API::AddUndoEvent(gui->GetUndoManagerRef(), event);
        gui->RecordUndo(Undo::eMergeSameType, Undo::eUndoEdit);
        return gui->GetUndoStackSize();
    };
    EXPECT_EQ(record({"Gain"}), 0u); // nobody keeps it yet
    // A second call must do no harm, and the "Gain" that was named before there was a manager must
    // not turn up as a step later.
    for (int i = 0; i < 2; ++i) gui->CreateUndoManager();
    EXPECT_EQ(record({}), 0u);
    EXPECT_EQ(record({"Gain", "Freq"}), 1u);
    EXPECT_EQ(record({}), 1u);
}

TEST(StandardGUIUndo, RecordsALoadedPresetWhileTheHostLoadsAnother) {
    TestGUI gui("");
    TestPlugin& plugin = *gui.instance.plugin;
    gui->CreateUndoManager();
    Preset::CPresetsManager* const presets = plugin.GetPresetsManager();
    ASSERT_TRUE(presets);
    std::thread host([&] {
        // The host thread replaces the plugin's preset while the window reads it through the same
        // manager. There is nothing to compare: the test passes if both loops get through.
        for (int i = 0; i < 300; ++i) {
            Preset::CPresetInfo project;
            project.SetPresetData(new Preset::sPresetData);
            presets->UpdatePluginSetup(CPublicAlg(&plugin), project);
        }
    });
    for (int i = 0; i < 300; ++i) gui->PostLoadMenu(presets);
    host.join();
}

/// A window with knobs for two parameters, of which both setups share the second one.
struct UndoInAWindow : testing::Test {
    struct Plugin : TestPlugin {
        using TestPlugin::TestPlugin;
        // The values of a preset are loaded apart from this, so a name that begins with "Bad"
        // gives a load that reports a failure and has changed parameters all the same.
        int LoadFromPresetSelf(Preset::CPresetInfo* preset, EPluginSetup) override {
            return preset->GetPresetName().begins_with("Bad") ? result : 0; // such as a missing sample
        }
        int result = -1;
    };
    struct Instance : TestInstance {
        explicit Instance(const std::string& params) : TestInstance(params) {
            // Puts the fixture's own plugin in place of the one that TestInstance made, on which
            // the cast of the plugin member below relies.
            plugin = std::make_unique<Plugin>(info, container);
        }
    };
    struct GUI : InputGUI {
        using InputGUI::InputGUI;
        void AddUndoEventForSaveableSelectedControllers() override {
            // Goes straight to the window's own version, whatever a class in between does with it,
            // because the tests need the real names of the steps.
            CStandardGUI_X::AddUndoEventForSaveableSelectedControllers();
        }
        // A whole drag from the middle of a knob; a positive way goes up, so 10 ends at y 90.
        void Turn(short x, short way) {
            Press(x, 100);
            Move(x, short(100 - way));
            Release(x, short(100 - way));
        }
    };

    static std::string Param(const std::string& name, const char* flags) {
        return "<Parameter Name='" + name + "'><Flags>" + flags +
               "</Flags><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum></Scale></Parameter>";
    }
    // The knob is 40 wide and reaches from y 80 to 120, so callers pass the centre less 20, and a
    // press at y 100 hits its middle.
    static std::string Knob(const std::string& name, int left) {
        return "<cCONTROLLER Name='" + name +
               "'><Class Type='RotationKnob'/><Flags><Automatable/><CanAttachToMIDI/></Flags><ControlRect "
               "left='" +
               std::to_string(left) +
               "' top='80' width='40' height='40'/><MaxSelection>3</MaxSelection><ParameterList><Param "
               "Name='" +
               name + "'><RegisterType>MouseVertical</RegisterType></Param></ParameterList></cCONTROLLER>";
    }
    UndoInAWindow() {
        // The description has to be in the bundle before the window is made from it, and the
        // window must be complete before it is activated in the view.
        instance.bundle.Write("GUIXML/1000.xml",
                              "<GUITree version='4'><ViewRect_List><Rect left='0' top='0' width='400' "
                              "height='300'/></ViewRect_List><Control_List>" +
                                  Knob("Gain", kGain - 20) + Knob("Freq", kFreq - 20) +
                                  "</Control_List></GUITree>");
        instance.Start(2);
        plugin.SetUndoLevel(50);
        PluginViewManager::CreatePluginView({}, view);
        gui = new GUI(instance);
        gui->FinishCreate();
        plugin.SetGUIPointer("Primary", gui);
        gui->ActivateWindow(view);
    }
    // The window goes first, as it is still active in the view that is disposed of next. It was
    // handed to the plugin, so nothing here deletes it.
    ~UndoInAWindow() override {
        plugin.DisposeAdditionalGUIs();
        PluginViewManager::DisposePluginView(view);
    }

    // Gives the names from the bottom of the stack up, each closed by a bar, such as "Gain|Freq|".
    std::string Steps() {
        std::string steps;
        KCFixedString<255> name;
        for (size_t i = 0; i < gui->GetUndoStackSize(); ++i) {
            Undo::API::GetUndoCommandName(gui->GetUndoManagerRef(), i, name);
            steps.append(name.c_str()) += '|';
        }
        return steps;
    }
    /// All that undo brings back.
    std::string State() {
        // The active setup has to stay at the front: the last test compares the first seven
        // characters to see whether it has changed.
        std::string state = cALGORITHM::SetupToSetupString(plugin.GetActiveSetup()).c_str();
        for (const EPluginSetup setup : {eSetupA, eSetupB}) {
            const Preset::CPresetInfo preset = plugin.GetPresetsManager()->GetCurrentHeader(setup);
            state.append(" ").append(plugin.GetSetupName(setup).c_str()).append(" of ");
            state.append(preset.IsMIDI() ? "" : preset.GetPresetName().c_str())
                .append(plugin.IsPresetModified(setup) ? "*" : "");
            // The third parameter, View, is left out, since its flag keeps it out of undo.
            for (const size_t id : {0, 1})
                state.append(" ").append(std::to_string(plugin.GetParam(id)->dRealWorld[setup]));
        }
        for (const int id : {0, 1})
            state.append(" CC ").append(std::to_string(plugin.GetAutomationControl(id)->GetMIDIControlID()));
        return state.append(plugin.IsSideChainActive() ? " side chain" : "");
    }
    // Loads a preset with random contents, either for both setups or for one, and then tells the
    // window, as a choice from its menu would.
    void Load(const char* name, bool ofBoth, EPluginSetup onlyOf = eSetupActive) {
        Preset::CPresetInfo preset;
        preset.SetPresetName(name);
        preset.SetVST24SideChainActive(random() % 2);
        // One preset in four also names the setup that is to be active, so loading it may switch
        // setups too.
        if (random() % 4 == 0)
            preset.SetActiveSetup(cALGORITHM::SetupToSetupString(EPluginSetup(random() % 2)).c_str());
        // The bool counts as 0 or 1, so there is one set of data for a single setup and two for
        // both.
        for (int setup = 0; setup <= ofBoth; ++setup) {
            auto* data = new Preset::sPresetData;
            data->SetSetup(ofBoth ? EPluginSetup(setup) : onlyOf);
            data->m_ParametersData = Preset::eParametersRealWorld;
            data->m_NumParametersData = 2;
            data->m_RealWorldValues = {random() % 4 * 25.0, random() % 4 * 25.0};
            // Freq is shared by the setups, so a preset for one setup gives no value for it and
            // leaves it as it is.
            data->m_ValueMarkers = {Preset::eValueGiven, ofBoth ? Preset::eValueGiven : Preset::eValueIgnore};
            data->SetLoadParams(true);
            if (random() % 2) {
                Preset::sPresetControlData& control = data->m_ControlData.emplace_back();
                control.m_Name = plugin.GetAutomationControl(random() % 2)->GetName();
                control.m_MIDIControlID = int(random() % 100);
            }
            preset.SetPresetData(data);
        }
        plugin.GetPresetsManager()->LoadPresetToPlugin(CPublicAlg(&plugin), preset, true);
        gui->PostLoadMenu(plugin.GetPresetsManager());
    }
    // Saves the present state as a project and then restores one of those saved so far, picked at
    // random. The first call can only restore what it has just saved, so it changes no values but
    // still counts as a restored project.
    void RestoreProject() {
        constexpr uint32_t project = 0x58507374; // "XPst"
        Utils::KCStMemObj chunk;
        plugin.GetChunk(project, chunk, true);
        // After nine projects no more are kept. The bytes are copied into a string because the
        // chunk ends with this call.
        if (projects.size() < 9)
            projects.emplace_back(static_cast<char*>(chunk.GetPtr()), chunk.GetPtrSize());
        const std::string& old = projects[random() % projects.size()];
        plugin.SetChunk(project, Utils::KCStConstMemObj(old.data(), old.size()));
    }

    static constexpr short kGain = 30, kFreq = 80;
    // Freq has one value for both setups, and changes of View are not recorded.
    Instance instance{"<P>" + Param("Gain", "") + Param("Freq", "<SetupsCommon/>") +
                      Param("View", "<DontRecordUndo/>") + "</P>"};
    // This and the window depend on the instance, so it has to be declared before them.
    Plugin& plugin = static_cast<Plugin&>(*instance.plugin);
    KSPluginView* view = nullptr;
    GUI* gui = nullptr;
    // Without a seed it gives the same numbers in each run, so a failure of the random test comes
    // back at the same round.
    std::mt19937 random;
    std::vector<std::string> projects;
};

TEST_F(UndoInAWindow, AGestureKeepsItsNameWhateverComesInBetween) {
    const auto pressSpace = [&] { // the host wants it
        EXPECT_FALSE(gui->Key(PluginViewManager::eKeyCodeNone, ' '));
        // The event is used again for later input, so the character must not stay in it.
        gui->event.SetKeyChar(0);
    };
    gui->Turn(kGain, 10);
    pressSpace();
    // A change from outside the window and a click beside the knobs both add no step and leave the
    // name of the last one alone.
    plugin.UpdateParamState(1, 700, true);
    gui->Click(300, 200); // on nothing
    EXPECT_EQ(Steps(), "Gain|");
    gui->Press(kFreq, 100);
    gui->Move(kFreq, 90);
    pressSpace();
    // Switching setups in the middle of a drag closes the part before it as a step of its own;
    // what follows becomes another Freq.
    gui->System_ExecuteSwitch();
    gui->Move(kFreq, 80);
    // There is no release: losing the window has to end the drag and record it.
    gui->DeactivateWindow();
    EXPECT_EQ(Steps(), "Gain|Freq|Switch Setup|Freq|");
}

TEST_F(UndoInAWindow, TheSideChainStaysUnlessThePresetHasSwitchedIt) {
    for (const bool switches : {false, true}) {
        plugin.ChangeSideChainActive(0);
        Preset::CPresetInfo preset;
        preset.SetPresetName(switches ? "Ducked" : "Plain");
        if (switches) preset.SetVST24SideChainActive(1);
        preset.SetPresetData(new Preset::sPresetData);
        plugin.GetPresetsManager()->LoadPresetToPlugin(CPublicAlg(&plugin), preset, true);
        gui->PostLoadMenu(plugin.GetPresetsManager());
        // Something else switches the side chain on after the load. Undoing Plain leaves it on, as
        // that step had not touched it; undoing Ducked goes back to off, the state before its
        // load.
        plugin.ChangeSideChainActive(1);
        gui->System_ExecuteUndo(1);
        EXPECT_EQ(plugin.IsSideChainActive(), !switches);
    }
}

TEST_F(UndoInAWindow, NotchesOfTheWheelAreOneStepUntilAProjectIsRestored) {
    for (int i = 0; i < 3; ++i) gui->Wheel(kGain, 100, 5);
    EXPECT_EQ(Steps(), "Gain|");
    // The notches before were merged into one step. This one has the same name and place, but must
    // not be merged across the restored project.
    RestoreProject();
    gui->Wheel(kGain, 100, 5);
    EXPECT_EQ(Steps(), "Gain|Gain|");
}

TEST_F(UndoInAWindow, KnowsTheArrowKeysOfABypassedPlugin) {
    plugin.SetBypass(true);
    // The knob has to be selected for the key to reach it.
    gui->Click(kGain, 100);
    gui->Key(PluginViewManager::eKeyCodeUp);
    EXPECT_EQ(Steps(), "Gain|");
}

TEST_F(UndoInAWindow, LeavesAloneWhatOthersHaveChangedSince) {
    KCAutomationControl& control = *plugin.GetAutomationControl(0);
    control.SetMIDIControlID(1);
    // Number 1 is Freq, which undo covers, and 2 is View, which it does not; neither was part of
    // the turn.
    for (const size_t other : {1, 2}) {
        gui->PresetModifiedReset(eSetupActive);
        const double gain = plugin.GetParamState(0);
        gui->Turn(kGain, 10);
        const double turned = plugin.GetParamState(0);
        // The first round undoes the turn and the second redoes it. Before each, another parameter
        // and the MIDI control get new values from outside, which have to survive.
        for (int i = 0; i < 2; ++i) {
            plugin.UpdateParamState(other, 700 + i, false);
            control.SetMIDIControlID(7 + i); // learned anew
            i ? gui->System_ExecuteRedo(1) : gui->System_ExecuteUndo(1);
            EXPECT_EQ(control.GetMIDIControlID(), 7 + i);
            EXPECT_EQ(plugin.GetParamState(0), i ? turned : gain);
            EXPECT_EQ(plugin.GetParamState(other), 700 + i);
            // The mark was off before the turn, but undoing the turn may not take it off, as the
            // other parameter still differs.
            EXPECT_TRUE(plugin.IsPresetModified());
        }
    }
    Load("Keys [MIDI]", false); // which has no values
    // The load changed no values, so its undo must not put back the gain from before it.
    plugin.UpdateParamState(0, 300, false);
    gui->System_ExecuteUndo(1);
    EXPECT_EQ(plugin.GetParamState(0), 300);
}

/// What it has changed all the same is heard, and a step.
TEST_F(UndoInAWindow, TakesBackAPresetWhosePluginCouldNotLoadItsOwnPart) {
    const std::string presets =
        "<PresetXMLTree><Preset Name='Bad'><PresetData><Parameters Type='RealWorld'>7 7"
        "</Parameters></PresetData></Preset></PresetXMLTree>";
    const std::string file = instance.bundle.Folder() / "Bad.xps";
    const CPublicAlg alg(&plugin);
    Preset::CPresetsManager& manager = *plugin.GetPresetsManager();
    FM::KCStPath startup;
    manager.CreatePathToDefaultPresetFile(alg, startup);
    // The same file serves as the default preset and as one the user opens, so each of the ways
    // below ends up with the values 7 and 7.
    for (const FM::KCStPath& path : {startup, FM::KCStPath(file.c_str())}) FM::ReplaceFile(path, presets);
    manager.ReadFactoryPresetFromFile(alg, file.c_str(), true, false);
    scripted_user user;
    // Two answers, as the way that opens a file runs once for each of the two results.
    user.choose_file(file).choose_file(file);
    std::string unused;
    const std::function<void()> ways[] = {
        [&] { gui->System_ExecuteNextPrevPreset(true); },
        [&] { plugin.browser_base_search_entry_impl(R"({"action":"loadDefaultPreset"})", unused, unused); },
        [&] { plugin.browser_base_search_entry_impl(R"({"action":"openPresetFile"})", unused, unused); },
    };
    // An error and a cancelled load are treated alike: the values have come in, so there must be a
    // step to take them back.
    for (const int result : {-1, int{eUserCanceled}})
        for (const auto& load : ways) {
            plugin.result = result;
            // A load that succeeds comes first, so that the undo has to stop at it and not go
            // further back.
            Load("One", false);
            const std::string before = State();
            load();
            EXPECT_EQ(plugin.GetParamRealWorld(1), 7);
            gui->System_ExecuteUndo(1);
            EXPECT_EQ(State(), before);
        }
    // Clears the calls counted so far. The plugin still answers with the last failure, and the
    // host must hear of the load exactly once.
    instance.host.Forget();
    plugin.LoadFactoryPresetByIndex(0);
    EXPECT_EQ(instance.host.Count(KPAPI_PROCESS_MEMORY::eHostExecute), 1u);
}

/// The "*" behind the preset's name, whichever state of it was saved.
TEST_F(UndoInAWindow, TellsWhichStateThePresetHas) {
    const auto marks = [&] {
        std::string marks;
        // Nine is more than there are steps, so the reading starts at the oldest state and then
        // goes forward one redo at a time.
        gui->System_ExecuteUndo(9);
        for (int i = 0; i < 4; ++i, gui->System_ExecuteRedo(1))
            marks += plugin.IsPresetModified() ? '*' : '-';
        return marks;
    };
    for (const short way : {10, 10, -10}) gui->Turn(kGain, way);
    EXPECT_EQ(marks(), "-***");
    gui->PresetModifiedReset(eSetupActive); // saved
    // The turns go up by 10, up by 10 and down by 10, so the state after the first equals the
    // saved one after the third. Both are unmarked, and the two others now differ from what was
    // saved.
    EXPECT_EQ(marks(), "*-*-");
}

/// A preset that is loaded again may only take off its "*", and a knob that comes back may leave another
/// value in the other setup.
TEST_F(UndoInAWindow, TakesBackWhatIsNotHeard) {
    gui->PresetModified(eSetupActive);
    // The step has to begin while the mark is still on, because taking it off is the only change
    // that follows.
    gui->BeginUndoStep();
    gui->PostLoadMenu(plugin.GetPresetsManager());
    EXPECT_FALSE(plugin.IsPresetModified());
    gui->System_ExecuteUndo(1);
    EXPECT_TRUE(plugin.IsPresetModified());

    double& other = plugin.GetParam(1)->dRealWorld[eSetupB];
    // Written directly, so the two setups differ in a value they share and nobody has been told.
    other = 50;
    gui->Press(kFreq, 100);
    // Going up and then past the start brings the knob back to 0, where it began. Its own value is
    // unchanged, but the other setup has lost its 50.
    for (const short y : {90, 110}) gui->Move(kFreq, y);
    gui->Release(kFreq, 110);
    EXPECT_EQ(other, 0);
    gui->System_ExecuteUndo(1);
    EXPECT_EQ(other, 50);
}

/// Also with the values that the next preset has as well, and that a copied setup has replaced since.
TEST_F(UndoInAWindow, APresetComesBackWithItsWholeSound) {
    for (int i = 0; i < 9; ++i) {
        Load("One", false);
        const std::string one = State();
        Load("Two", false);
        gui->System_ExecuteSwitch();
        // Turns away from the nearer end of the range of 0 to 1000, so the knob moves and there is
        // a step to undo.
        gui->Turn(kGain, plugin.GetParamState(0) < 500 ? 15 : -15);
        plugin.CopySetup();
        // Three steps lie above "One": the load of "Two", the switch and the turn. The plugin's
        // own CopySetup is not one of them, yet the values it replaced must come back.
        gui->System_ExecuteUndo(3);
        EXPECT_EQ(State(), one);
    }
}

/// Undo takes back the latest thing that was done in the window, and redo brings it back, whatever the host
/// has done before and since.
TEST_F(UndoInAWindow, EachThingIsTakenBackAlone) {
    // Does one random thing from outside the window, or nothing in four cases of nine, and tells
    // which.
    const auto actAsHost = [&] {
        switch (random() % 9) {
        case 0: plugin.UpdateParamState(random() % 2, random() % 1000, false); break;
        case 1: RestoreProject(); break;
        case 2: plugin.ChangeActiveSetup(plugin.GetPassiveSetup()); break;
        case 3: plugin.CopySetup(); break;
        case 4: gui->PresetModifiedReset(eSetupActive); break; // saved
        default: return false;
        }
        return true;
    };
    for (int i = 0; i < 2000; ++i) {
        actAsHost();
        actAsHost();
        const std::string before = State();
        const unsigned action = random() % 10;
        switch (action) {
        case 0: gui->System_ExecuteSwitch(); break;
        case 1: Load("One", false); break;
        case 2: Load("Both", true); break;
        case 4: Load("Keys [MIDI]", false); break;
        case 5: Load("Bad One", false); break;
        case 6: Load("Bad Both", true); break;
        case 7: Load("Other", false, plugin.GetPassiveSetup()); break;
        case 8: // a "*" that comes along is no step
            // Copying equal setups could change no more than the mark, which makes no step, and
            // the undo below would then take back something older.
            if (plugin.GetParam(0)->dRealWorld[eSetupA] != plugin.GetParam(0)->dRealWorld[eSetupB])
                gui->System_ExecuteCopy();
            break;
        default: gui->Turn(action == 3 ? kFreq : kGain, random() % 2 ? 15 : -15); break;
        }
        const std::string after = State();
        // Without a change there is no new step either, so an undo would reach the one before and
        // the comparison would fail.
        if (after == before) continue; // the knob was at its end
        const bool hasHostActed = actAsHost();
        const std::string since = State();
        gui->System_ExecuteUndo(1);
        // If the host has acted since, its changes stay through the undo, so the state from before
        // is no longer what to expect.
        if (!hasHostActed) {
            ASSERT_EQ(State(), before) << "number " << i << ", action " << action;
        }
        gui->System_ExecuteRedo(1);
        // Redo has to bring back the turn or load together with what the host did after it. This
        // is compared only if the host has left the same setup active.
        if (since.substr(0, 7) == after.substr(0, 7)) {
            ASSERT_EQ(State(), since) << "number " << i;
        }
    }
}

} // namespace
