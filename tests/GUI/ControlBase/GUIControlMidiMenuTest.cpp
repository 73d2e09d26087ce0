/*
 * Opens a control's popup menu with a scripted user and checks both what it lists and what the
 * chosen item changes. The MIDI assignment is reached in two ways: through an automation control
 * that the plugin finds by the control's name, or through the plugin's MidiParamController, which
 * assigns events to the registered parameter. Pick serves both: it reads the items while the menu
 * is open and then chooses one, so its text shows the state before the choice.
 */
#include "Automation/AutomationControl.h"
#include "Automation/MidiParamController.h"
#include "GUI/ControlBase/GUIControl.h"
#include "support/ControlCase.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

#include <gtest/gtest.h>

namespace {

/// What the menu shows, with a "*" behind what is checked; then the user picks an item.
std::string Pick(KCGUIControl& control, const char* title) {
    std::string shown;
    scripted_user user;
    // The callback runs within DoControlPopupMenuSelf, so the text is complete when that call
    // returns. A title, a separator and an unchecked item give "Cutoff,-,Learn,".
    user.in_menu("reading it", [&](platform::menu* menu) {
        for (int i = 0; i < platform::count_items(menu); ++i) {
            platform::menu_item item;
            platform::read_item(menu, i, item);
            shown += (item.separator ? "-" : item.title) + (item.checked ? "*," : ",");
        }
    });
    user.pick(title);
    PluginViewManager::KCEventData event;
    control.DoControlPopupMenuSelf(&event);
    EXPECT_TRUE(event.GetModalWindowOnMouseDownFlag());
    return shown;
}

// ---- The host's automation control ----

TEST(AutomationMenu, LearnsAndForgetsAnEvent) {
    struct Plugin : TestPlugin {
        using TestPlugin::TestPlugin;
        KCAutomationControl* GetAutomationControlByName(const char* name) override {
            // Compares the characters, as two equal names may have different pointers.
            return std::string_view(name) == "Cutoff" ? &cutoff : nullptr;
        }
        // Keeps the arguments of the last call; an empty vector means that there was none.
        void SyncronizeMidiGroup(bool learnMode, int group, int number, int channel) override {
            synchronized = {learnMode, group, number, channel};
        }
        KCAutomationControl cutoff;
        std::vector<int> synchronized;
    };
    TestInstance instance;
    TestView view;
    Plugin plugin(instance.info, instance.container);
    PlainGUI gui(instance.container);
    gui.InitGui(&plugin, KCResKey("GUIXML", 1000));
    gui.SetPluginView(view.view);
    PlainControl control(&gui);
    control.SetName(KCFixedString<31>("Cutoff"));

    {
        scripted_user user;
        user.dismiss_menu();
        PluginViewManager::KCEventData event;
        control.DoControlPopupMenuSelf(&event);
        EXPECT_TRUE(plugin.synchronized.empty()) << "the others of its group stay as they are";
    }
    EXPECT_EQ(Pick(control, "Learn"), "Cutoff,-,Learn,");
    EXPECT_TRUE(plugin.cutoff.GetMIDILearnMode());
    EXPECT_EQ(Pick(control, "Cancel Learn"), "Cutoff,-,Cancel Learn,");
    EXPECT_FALSE(plugin.cutoff.GetMIDILearnMode());
    plugin.cutoff.SetMIDIGroup(2);
    plugin.cutoff.SetMIDIChannel(5);
    plugin.cutoff.SetMIDIControlID(7);
    plugin.cutoff.SetMIDIEventType(MidiEventType::eControlChange);
    // Clear takes the event away but leaves the group: for group 2, number 7 becomes -1 and
    // channel 5 becomes 0.
    EXPECT_EQ(Pick(control, "Clear"), "Cutoff,MIDI Control ID: 7,-,Clear,");
    EXPECT_EQ(plugin.synchronized, (std::vector<int>{false, 2, -1, 0}));
    gui.ResetPluginView();
    plugin.Dispose();
}

// ---- Events that move the parameter itself ----

struct RealTimeMenu : testing::Test, ControlCase {
    RealTimeMenu() : ControlCase(kSwitch + kGain) {
        plugin.midi = std::make_unique<MidiParamController>();
        control.SetName(KCFixedString<31>("Cutoff"));
        control.SetControlFlag("CanAttachToRTMIDI", true);
        Register(1, {eRegisterNone});
        gui.SetPluginView(view.view);
    }
    // The view is a member of this class and ends before the GUI in the base class, so the GUI has
    // to let go of it first.
    ~RealTimeMenu() override { gui.ResetPluginView(); }

    TestView view;
};

TEST_F(RealTimeMenu, LearnsAndForgetsAnEvent) {
    EXPECT_EQ(Pick(control, "Learn"), "Cutoff,-,Learn,");
    EXPECT_TRUE(plugin.midi->IsLearning(1));
    EXPECT_EQ(Pick(control, "Cancel Learn"), "Cutoff,-,Cancel Learn,");
    EXPECT_FALSE(plugin.midi->IsLearning(1));
    // Assigned directly and not through the menu, so the three updates counted below match the
    // three picks.
    plugin.midi->GetController(0, MidiEventType::eControlChange, 7)->AddParam(1);
    EXPECT_EQ(Pick(control, "Clear"), "Cutoff,MIDI Control ID: 7,-,Clear,");
    EXPECT_TRUE(plugin.midi->GetControllerList(1).empty());
    EXPECT_EQ(plugin.midiUpdates, 3);
}

TEST_F(RealTimeMenu, ASwitchMayBeMomentary) {
    control.SetClass("Toggle");
    plugin.midi->GetController(0, MidiEventType::ePitchWheelChange, 0)->AddParam(1);
    // Momentary is checked at first. The first pick makes the switch latching, the second one
    // turns it back, so GetIsLatching is false in the end.
    EXPECT_EQ(Pick(control, "Momentary"), "Cutoff,MIDI Pitch Bend,-,Momentary*,-,Clear,");
    EXPECT_EQ(Pick(control, "Momentary"), "Cutoff,MIDI Pitch Bend,-,Momentary,-,Clear,");
    EXPECT_FALSE(plugin.midi->GetParam(1).GetIsLatching());
}

TEST_F(RealTimeMenu, TheInstanceMayEndMeanwhile) {
    scripted_user user;
    // The GUI loses its plugin while the menu is open. What comes after the menu, and
    // UnRegisterAll as well, must get by without one.
    user.in_menu("closing all", [&](platform::menu*) { gui.ForgetAlg(); });
    user.dismiss_menu();
    control.DoControlPopupMenuSelf(&event);
    control.UnRegisterAll();
}

} // namespace
