#include "Automation/MidiParamController.h"
#include "GUI/ControlBase/GUIControl.h"
#include "support/ControlCase.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

#include <gtest/gtest.h>

namespace {

struct RealTimeMenu : testing::Test, ControlCase {
    RealTimeMenu() : ControlCase(kSwitch + kGain) {
        plugin.midi = std::make_unique<MidiParamController>();
        control.SetName(KCFixedString<31>("Cutoff"));
        control.SetControlFlag("CanAttachToRTMIDI", true);
        Register(1, {eRegisterNone});
        gui.SetPluginView(view.view);
    }
    ~RealTimeMenu() override { gui.ResetPluginView(); }

    /// What the menu shows, with a "*" behind what is checked; then the user picks an item.
    std::string Pick(const char* title) {
        std::string shown;
        scripted_user user;
        user.in_menu("reading it", [&](platform::menu* menu) {
            for (int i = 0; i < platform::count_items(menu); ++i) {
                platform::menu_item item;
                platform::read_item(menu, i, item);
                shown += (item.separator ? "-" : item.title) + (item.checked ? "*," : ",");
            }
        });
        user.pick(title);
        event.SetModalWindowOnMouseDownFlag(false);
        control.DoControlPopupMenuSelf(&event);
        EXPECT_TRUE(event.GetModalWindowOnMouseDownFlag());
        return shown;
    }

    TestView view;
};

TEST_F(RealTimeMenu, LearnsAndForgetsAnEvent) {
    EXPECT_EQ(Pick("Learn"), "Cutoff,-,Learn,");
    EXPECT_TRUE(plugin.midi->IsLearning(1));
    EXPECT_EQ(Pick("Cancel Learn"), "Cutoff,-,Cancel Learn,");
    EXPECT_FALSE(plugin.midi->IsLearning(1));
    plugin.midi->GetController(0, MidiEventType::eControlChange, 7)->AddParam(1);
    EXPECT_EQ(Pick("Clear"), "Cutoff,MIDI Control ID: 7,-,Clear,");
    EXPECT_TRUE(plugin.midi->GetControllerList(1).empty());
    EXPECT_EQ(plugin.midiUpdates, 3);
}

TEST_F(RealTimeMenu, ASwitchMayBeMomentary) {
    control.SetClass("Toggle");
    plugin.midi->GetController(0, MidiEventType::ePitchWheelChange, 0)->AddParam(1);
    EXPECT_EQ(Pick("Momentary"), "Cutoff,MIDI Pitch Bend,-,Momentary*,-,Clear,");
    EXPECT_EQ(Pick("Momentary"), "Cutoff,MIDI Pitch Bend,-,Momentary,-,Clear,");
    EXPECT_FALSE(plugin.midi->GetParam(1).GetIsLatching());
}

TEST_F(RealTimeMenu, TheInstanceMayEndMeanwhile) {
    scripted_user user;
    user.in_menu("closing all", [&](platform::menu*) { gui.ForgetAlg(); });
    user.dismiss_menu();
    control.DoControlPopupMenuSelf(&event);
    control.UnRegisterAll();
}

} // namespace
