/*
 * Sends clicks, moves and finger touches to toggle controls and checks the state of kMode that
 * results. The control covers (150, 225), while (250, 225) lies off it. gui->Press and its kin go
 * through the GUI, whereas events given straight to a toggle return a result that has to be passed
 * to Send.
 */
#include "GUI/Controls/Toggle.h"

#include "support/ControlsCase.h"
#include "support/TestClock.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

struct Toggle : testing::Test, ControlsCase {
    void Press() { gui->Press(150, 225); }
    void Release() { gui->Release(150, 225); }

    /// A finger goes down and up, and the mouse follows if it was a tap.
    void Finger(CToggle_X& toggle, bool taps) {
        // The event must hold the place and the button before it is handed to TouchDown.
        gui->event.SetMouseLocation({150, 225});
        gui->event.SetMouseButtonPressed(eMouseButtonLeft, true);
        bool hideCursor = false;
        Send(toggle.TouchDown(&gui->event, nullptr, hideCursor));
        EXPECT_EQ(State(kMode), 1);
        if (!taps) Send(toggle.TouchDrag(&gui->event, 1, 0, nullptr));
        Send(toggle.TouchUp(&gui->event));
        toggle.Release();
        EXPECT_EQ(State(kMode), 0);
        // The mouse events that follow a tap must leave the state at 0, or a momentary toggle
        // would go on a second time.
        if (!taps) return;
        Press();
        EXPECT_EQ(State(kMode), 0);
        Release();
        EXPECT_EQ(State(kMode), 0);
    }
};

TEST_F(Toggle, AClickGoesOnToTheNextState) {
    Add<CToggle_X>(kMode, {eRegisterMouseDown});
    // 10 is the last state: a press takes 9 to 10, and the next one wraps round to 0.
    SetState(kMode, 9);
    Press();
    EXPECT_EQ(State(kMode), 10);
    Release();
    Press();
    EXPECT_EQ(State(kMode), 0);
}

TEST_F(Toggle, AMomentaryOneIsOnAsLongAsItIsHeld) {
    auto& toggle = Add<CToggle_X>(kMode, {eRegisterMouseDown},
                                  R"(<Image Type="Released" ResID="7"/><Image Type="Pushed" ResID="8"/>)");
    EXPECT_EQ(Images(toggle), "") << "only the base's selection";
    toggle.SetControlFlag("Momentary", true);
    EXPECT_EQ(Images(toggle), "7 ");
    Press();
    EXPECT_EQ(State(kMode), 1);
    EXPECT_EQ(Images(toggle), "8 ");
    gui->Move(250, 225);
    EXPECT_EQ(State(kMode), 0);
    gui->Move(150, 225);
    EXPECT_EQ(State(kMode), 1);
    Release();
    EXPECT_EQ(State(kMode), 0);
    Press();
    // No move has told the toggle that the mouse left it, yet a release elsewhere must still
    // switch it off.
    gui->Release(250, 225); // without a move
    EXPECT_EQ(State(kMode), 0);
    EXPECT_EQ(Images(toggle), "7 ");
}

TEST_F(Toggle, TheMouseOfATapComesSecond) {
    TestClock clock;
    auto& toggle = Add<CToggle_X>(kMode, {eRegisterMouseDown});
    toggle.SetControlFlag("Momentary", true);
    Finger(toggle, true);
    Finger(toggle, false);
    // Once the clock has gone on by 2000, a press no longer counts as part of a touch and switches
    // the toggle on.
    clock.Advance(2000);
    Press();
    EXPECT_EQ(State(kMode), 1);
}

TEST_F(Toggle, TheRightButtonIsForTheMenu) {
    auto& toggle =
        Add<CToggle_X>(kMode, {eRegisterMouseDown}, "<MenuItemList><MenuItem>A</MenuItem></MenuItemList>");
    // Without eRegisterPopUpRightButton the right button toggles like the left one, from 0 to 1.
    // With it the state stays at 1 and the event's modal window flag is set instead.
    gui->Press(150, 225, 1, eMouseButtonRight);
    gui->Release(150, 225);
    EXPECT_EQ(State(kMode), 1);
    gui->Register(toggle, kLevel, {eRegisterPopUpRightButton});
    gui->Press(150, 225, 1, eMouseButtonRight);
    EXPECT_EQ(State(kMode), 1);
    EXPECT_TRUE(gui->event.GetModalWindowOnMouseDownFlag());
    gui->event.SetModalWindowOnMouseDownFlag(false);
    gui->event.SetMouseLocation({0, 0}); // on another control that is selected with it
    bool hideCursor = false;
    Send(toggle.MouseDown(&gui->event, nullptr, hideCursor));
    EXPECT_FALSE(gui->event.GetModalWindowOnMouseDownFlag());
}

TEST_F(Toggle, GoesToItsFixedStateAndBack) {
    auto& toggle = Add<CFixedStateToggleWithOff>(kMode, {eRegisterMouseDown, eRegisterFixedState});
    toggle.GetParamRegDataVec()[0].SetFixedState(3);
    for (const double expected : {3, 0, 3}) {
        Press();
        Release();
        EXPECT_EQ(State(kMode), expected);
    }
    // From 1, which is neither 0 nor the fixed 3, a press goes to 3.
    SetState(kMode, 1);
    Press();
    EXPECT_EQ(State(kMode), 3);
}

TEST_F(Toggle, WritesItsImages) {
    // ResID stands before Type because they are written in that order, and the texts are compared
    // whole.
    const char* text = R"(<Image ResID="7" Type="Released"/><Image ResID="8" Type="Pushed"/>)";
    auto& toggle = Add<CToggle_X>(kMode, {}, text);
    EXPECT_EQ(Written(toggle), std::string("<Class>") + text + "</Class>");
}

} // namespace
