/*
 * Checks how a control takes over the state of its registered parameters, and how it resolves
 * names and directions in FinishCreate. Disabling starts at the parameter and not at the control,
 * so the control has to hear of it; FinishCreate works out the same state for a control that
 * missed the message. The fixture sets a selection level of 3 and enables the control before each
 * test.
 */
#include "GUI/ControlBase/GUIControl.h"

#include "support/ControlCase.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

struct GUIControl : testing::Test, ControlCase {
    GUIControl() : ControlCase(kSwitch + kGain) {
        control.m_MaxSelectionLevel = 3;
        control.ClearDisabled();
    }
    void Disable(size_t param, bool disable) { plugin.GetParam(param)->UpdateDisabledMode(disable, eSetupA); }
};

TEST_F(GUIControl, FollowsItsDisabledParameters) {
    Register(0, {eRegisterNone});
    Register(1, {eRegisterNone});
    Disable(1, true);
    EXPECT_TRUE(control.IsDisabled());
    Disable(0, false); // as it was: one that is disabled decides
    EXPECT_TRUE(control.IsDisabled());
    Disable(1, false);
    EXPECT_FALSE(control.IsDisabled());
    // The flag keeps the control enabled though parameter 0 gets disabled. Once the flag is off,
    // FinishCreate looks at the parameters again and disables it. Parameter 1 is still enabled, so
    // not all of them are disabled.
    control.SetControlFlag("IgnoreDisableMode", true);
    Disable(0, true);
    EXPECT_FALSE(control.IsDisabled());
    control.SetControlFlag("IgnoreDisableMode", false);
    control.FinishCreate(); // of a new window
    EXPECT_TRUE(control.IsDisabled());
    EXPECT_FALSE(control.IsAllRegisteredParamsDisabled());
}

TEST_F(GUIControl, OnAnotherThreadItTakesNote) {
    plugin.SetMainThreadRef(kvThread::GetCurrentThreadRef());
    Register(0, {eRegisterNone});
    // Joined at once, so nothing runs in parallel with the checks. The control stays enabled until
    // ApplyDisabledMode is called on the main thread.
    std::thread([&] { Disable(0, true); }).join();
    EXPECT_FALSE(control.IsDisabled());
    control.ApplyDisabledMode();
    EXPECT_TRUE(control.IsDisabled());
}

TEST_F(GUIControl, HiddenIsAlsoDisabled) {
    control.SetControlFlag("Hidden", true);
    EXPECT_TRUE(control.IsHidden(false) && control.IsDisabled());
    control.SetControlFlag("Hidden", false);
    EXPECT_FALSE(control.IsHidden(false) || control.IsDisabled());
    control.SetControlFlag("AllowShiftMod", true);
    EXPECT_TRUE(control.ControlHandlesShiftMod());
}

TEST_F(GUIControl, FindsTheOthersWhenAllExist) {
    PlainControl father(&gui), dependent(&gui);
    gui.named = {{"Dependent", &dependent}};
    control.GetControlDependentsIDs() = {"Dependent", "Missing"};
    // Turns the names into pointers, drops "Missing" and empties the list of names. ForgetControl
    // then removes the pointer, which must not outlive its control.
    control.FinishCreate();
    EXPECT_EQ(control.GetControlDependentsVector(), std::vector<KCGUIControl*>{&dependent});
    EXPECT_TRUE(control.GetControlDependentsIDs().empty());
    control.ForgetControl(&dependent);
    EXPECT_TRUE(control.GetControlDependentsVector().empty());
}

TEST_F(GUIControl, TurnsRoundWhereStatesAreStepped) {
    control.SetControlFlag("SetOppositeNextState", true);
    Register(1, {eRegisterNone});
    control.FinishCreate();
    EXPECT_EQ(control.GetDragDirection(), 1);
    // With parameter 1 alone the direction stays 1 despite the flag; parameter 0 turns it round.
    Register(0, {eRegisterNone});
    control.FinishCreate();
    EXPECT_EQ(control.GetDragDirection(), -1);
}

TEST_F(GUIControl, ACopyIsNoControllerOfItsParameters) {
    Register(0, {eRegisterNone});
    // Called before the copy is made, so that there is a handler which the copy must not share.
    control.GetControlPopupMenuHandler();
    const std::unique_ptr<KCBaseControl> copy(control.Clone());
    plugin.RefreshAllParams();
    plugin.DoIdle(0);
    EXPECT_EQ(control.updated.size(), 1U);
    EXPECT_TRUE(static_cast<PlainControl&>(*copy).updated.empty());
    EXPECT_NE(static_cast<PlainControl&>(*copy).GetControlPopupMenuHandler(),
              control.GetControlPopupMenuHandler());
}

} // namespace
