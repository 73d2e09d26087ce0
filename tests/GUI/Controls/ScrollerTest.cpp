/*
 * Drives increment buttons and scroll bars with mouse events and checks the states that follow. A
 * button steps once when pressed and then repeats from a timer; most of its tests call the timer's
 * function by hand, so that the steps can be counted exactly. A scroll bar ties two parameters
 * together: the zoom sets how long the thumb is, and the room that is left turns mouse distance
 * into the scroll state. The area is 100 wide and 50 high, with its left upper corner at (100,
 * 200).
 */
#include "GUI/Controls/Scroller.h"

#include "Platform/windows.h"
#include "support/ControlsCase.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

struct TickingButton : CIncDec {
    using CIncDec::CIncDec;
    /// So many ticks of 0.1 seconds; the state after each, with a blank behind it.
    std::string Tick(int count) {
        std::string states;
        for (; count > 0; --count) {
            YourCallbackFunc();
            // Read from the button's own registration and rounded, as a state need not be whole.
            states += std::to_string(std::lround(GetParamRegDataVec()[0].GetValue())) + ' ';
        }
        return states;
    }
};

struct IncDec : testing::Test, ControlsCase {
    void Press() { gui->Press(150, 225); }
};

TEST_F(IncDec, StepsSlowlyAndThenFast) {
    auto& button = Add<TickingButton>(kLevel, {eRegisterMouseDown});
    SetState(kLevel, 500);
    Press();
    EXPECT_EQ(State(kLevel), 501);
    // The press has already made one step. Five ticks pass without another, and from the sixth on
    // each tick is a step.
    EXPECT_EQ(button.Tick(10), "501 501 501 501 501 502 503 504 505 506 ");
    // Outside the button the repeating pauses but the hold isn't over, so it goes on at once when
    // the mouse comes back.
    gui->Move(250, 225);
    EXPECT_EQ(button.Tick(2), "506 506 ");
    gui->Move(150, 225);
    EXPECT_EQ(button.Tick(1), "507 ");
    gui->Release(250, 225);
    // Lets a timer that is still running fire, which would carry the state past 507.
    platform::run_pending(200);
    EXPECT_NEAR(State(kLevel), 507, 0.01);
}

TEST_F(IncDec, GoesThroughThePhasesOfItsDescription) {
    const char* const phases = "<Rates>0.3 0.2 0.1</Rates><WhenToChangeRates>0.6 1</WhenToChangeRates>";
    auto& button = Add<TickingButton>(kLevel, {eRegisterMouseDown}, phases);
    Press();
    // With 0.1 seconds a tick, steps come at 0.3 and 0.6, then at 0.8 and 1.0, then at 1.1 and
    // 1.2. The rate changes once the held time reaches 0.6 and 1.
    EXPECT_EQ(button.Tick(12), "1 1 2 2 2 3 3 4 4 5 6 7 ");
    gui->Release(150, 225);

    // Two rates without the time to change between them are not used: the ticks below follow the
    // same pattern as a button without a description.
    auto& other = Add<TickingButton>(kLevel, {eRegisterMouseDown}, "<Rates>0.3 0.2</Rates>");
    SetState(kLevel, 0);
    bool hideCursor = false;
    Send(other.MouseDown(&gui->event, nullptr, hideCursor)); // no button is down
    EXPECT_EQ(State(kLevel), 0);
    gui->event.SetMouseButtonPressed(eMouseButtonLeft, true);
    Send(other.MouseDown(&gui->event, nullptr, hideCursor));
    EXPECT_EQ(other.Tick(7), "1 1 1 1 1 2 3 ") << "as usual";
    other.Release(); // a finger that slid
    platform::run_pending(200);
    EXPECT_NEAR(State(kLevel), 3, 0.01);
}

TEST_F(IncDec, TheTimerRunsAsLongAsItIsHeld) {
    Add<CIncDec>(
        kLevel, {eRegisterMouseDown},
        "<Resolution>0.01</Resolution><Rates>0.01 0.01</Rates><WhenToChangeRates>1</WhenToChangeRates>");
    Press();
    platform::run_pending(60);
    // The timer itself runs here, so the number of steps isn't exact. More than 2 means the press
    // and at least two repeats.
    EXPECT_GT(State(kLevel), 2);
}

/// Level is the place; Mode is the zoom, from 0 to 10.
struct Scroller : testing::Test, ControlsCase {
    CScroller& AddBar(bool isHorizontal) {
        // Makes the direction accessible, so that a test can set it without a description.
        struct Bar : CScroller {
            using CScroller::CScroller;
            using CScroller::m_Direction;
        };
        auto& bar = Add<Bar>(kLevel, {eRegisterScrollX});
        gui->Register(bar, kMode, {eRegisterZoomX});
        if (isHorizontal) bar.m_Direction = eDirectionHorizontal;
        return bar;
    }
};

TEST_F(Scroller, TheThumbCanBeDragged) {
    AddBar(true);
    SetState(kMode, 2); // 50 of 100
    // The thumb covers half of the bar, which leaves 50 pixels to move in. A drag of 25 is half of
    // that, state 500, and a mouse far outside is held at the end.
    gui->Press(110, 225);
    gui->Move(135, 225);
    EXPECT_EQ(State(kLevel), 500);
    gui->Move(500, 225);
    EXPECT_EQ(State(kLevel), 1000);
    gui->Release(500, 225);
    // The thumb now covers 150 to 200. A click before it goes back by 10 states and doesn't jump
    // to the mouse.
    gui->Click(120, 225); // in front of the thumb
    EXPECT_EQ(State(kLevel), 990);
}

TEST_F(Scroller, TheUpperEndIsTheLast) {
    AddBar(false);
    SetState(kMode, 2); // 25 of 50
    // State 0 is at the bottom, so the thumb covers 225 to 250 and its 25 pixels of room lie above
    // it.
    gui->Press(150, 230);
    gui->Move(150, 205);
    EXPECT_EQ(State(kLevel), 1000);
    gui->Release(150, 205);
    gui->Click(150, 245);
    EXPECT_EQ(State(kLevel), 990);
    // The thumb then fills the bar. With no room to move in, the drag must leave the state alone.
    SetState(kMode, 0); // no zoom at all
    gui->Press(150, 230);
    gui->Move(150, 205);
    EXPECT_EQ(State(kLevel), 990);
}

TEST_F(Scroller, StopsAtTheLastOfAFewStates) {
    auto& bar = Add<CScroller>(kMode, {eRegisterScrollY});
    gui->Register(bar, kLevel, {eRegisterZoomY});
    SetState(kLevel, 20); // 25 of 50
    SetState(kMode, 8);
    // At state 8 of 10 the thumb covers 205 to 230, so this is just above it. The step ends at the
    // last state.
    gui->Click(150, 201);
    EXPECT_EQ(State(kMode), 10);
    gui->Press(150, 210);
    // The mouse goes far below the bar and far above it; the state stays within 0 and 10.
    for (const auto& [y, state] : {std::pair(400, 0), {100, 10}}) {
        gui->event.SetMouseLocation({150, short(y)});
        Send(bar.MouseDrag(&gui->event, 0, 1, nullptr));
        EXPECT_EQ(State(kMode), state);
    }
}

TEST_F(Scroller, AltZooms) {
    AddBar(true);
    SetState(kMode, 2);
    gui->event.SetKeyModifier(eModifierAlt, true);
    gui->Press(110, 225);
    // Across the bar, not along it: with Alt the distance upwards raises the zoom and the scroll
    // state stays.
    gui->Move(110, 125);
    EXPECT_EQ(State(kMode), 3);
    EXPECT_EQ(State(kLevel), 0);
}

TEST_F(Scroller, ButtonsScrollAndZoom) {
    auto& zoom = Add<CScrollerButton>(kMode, {eRegisterZoomY}, "<IncDecTypeZoom/><Constant>2</Constant>");
    SetState(kMode, 2);
    Send(zoom.UpdateValue());
    EXPECT_EQ(State(kMode), 4);
    auto& scroll = Add<CScrollerButton>(kMode, {eRegisterZoomY}, "<IncDecTypeScroll/><Constant>8</Constant>");
    Send(scroll.UpdateValue()); // there is nothing to scroll
    gui->Register(scroll, kLevel, {eRegisterScrollY});
    Send(scroll.UpdateValue());
    EXPECT_EQ(State(kLevel), 60); // (8 / 4 + 1) * 8 / 4 of 100
}

} // namespace
