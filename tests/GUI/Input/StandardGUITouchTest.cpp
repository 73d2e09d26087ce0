/*
 * Feeds lists of touches to the GUI on a controlled clock and reads the results from the logs, the
 * recorded changes and the parameter states. A finger that lands binds itself to what lies under
 * it; its later moves, long press and lift go there wherever it is. Two fingers can pinch, a sweep
 * can draw across several controls, and the mouse is ignored until no finger is left. The later
 * tests take controls, menus or the whole window away during a touch and check that nothing stays
 * pressed. Finger is the short form for a single touch with id 1.
 */
#include "GUI/Input/StandardGUITouch.h"

#include "GUI/Controls/Toggle.h"
#include "Platform/input.h"
#include "support/ControlCase.h"
#include "support/InputGUI.h"
#include "support/TestClock.h"

#include <gtest/gtest.h>

namespace {

using PluginViewManager::KCTouchEvent;
using enum KCTouchEvent::KEFlags;

/// Writes down what fingers do to it.
struct Box : TestControl {
    using TestControl::TestControl;
    // Holds pinch steps as well as drawn points; a test uses only one of the two gestures per
    // control.
    std::vector<KCPoint2D<double>> changes;
    KCPoint2D<short> lifted;

    // With the hook set, the base class isn't called, so the log shows "land" without what an
    // ordinary press adds.
    KTBuffers* TouchDown(KCEventData* event, KURect<double>* limits, bool& hideCursor) override {
        log += "land ";
        return onTouchDown ? onTouchDown(event) : TestControl::TouchDown(event, limits, hideCursor);
    }
    KTBuffers* TouchLongDown(KCEventData* event, KURect<double>*, bool&) override {
        // A long press has to arrive looking like a click with the right button.
        EXPECT_TRUE(event->GetMouseButtonPressed()[PluginViewManager::eMouseButtonRight]);
        log += "long:" + std::to_string(event->GetMouseLocation().x) + ' ';
        return nullptr;
    }
    KTBuffers* TouchUp(KCEventData* event) override {
        log += "lift ";
        lifted = event->GetMouseLocation();
        return TestControl::TouchUp(event);
    }
    KTBuffers* TouchPinchGesture(double horizontal, double vertical) override {
        // Recorded before the hook runs, because the hook may make the GUI let go of this control.
        changes.emplace_back(horizontal, vertical);
        if (onPinch) onPinch();
        return nullptr;
    }
    KTBuffers* MouseDrawSelf(KCEventData*, double x, double y, KURect<double>*) override {
        changes.emplace_back(x, y);
        return nullptr;
    }
    std::function<KTBuffers*(KCEventData*)> onTouchDown;
    std::function<void()> onPinch;
};

/// Its faders belong together.
struct Plugin : TestPlugin {
    using TestPlugin::TestPlugin;
    bool DoParamsMatch(size_t, size_t, int) override { return true; }
};

struct StandardGUITouch : testing::Test {
    StandardGUITouch() {
        // The plugin is exchanged before Start, and the GUI is made after it, on the plugin it
        // will use.
        instance.plugin = std::make_unique<Plugin>(instance.info, instance.container);
        instance.Start(3);
        gui = std::make_unique<InputGUI>(instance);
        // Starts in the middle, so that a drag has room to change the value; the tests compare
        // with this 500.
        KTBuffers* chain = instance.plugin->UpdateParamState(kGain1, 500, false);
        gui->ExecuteAndDisposeBuffer(chain);
    }
    // The numbers follow the order of the parameters in the instance below: switch, gain, gain.
    enum : size_t { kMode, kGain1, kGain2 };

    /// 50 by 50, at the top.
    Box& Add(short left, size_t param = kGain1, ERegisterType gesture = eRegisterMouseVertical) {
        Box& box = gui->Add<Box>("Box", {0, left, 50, short(left + 50)});
        gui->Register(box, param, {gesture});
        return box;
    }
    static constexpr auto At = InputGUI::At;
    bool Touch(std::vector<KCTouchEvent> touches) { return gui->Touch(std::move(touches)); }
    bool Finger(uint32_t flags, short x, short y) { return Touch({At(1, flags, x, y)}); }
    double State(size_t param = kGain1) const { return instance.plugin->GetParamState(param); }

    // Members are destroyed from the bottom up: the GUI goes before the instance it uses, and the
    // clock last.
    TestClock clock;
    TestInstance instance{"<Params>" + kSwitch + kGain + kGain + "</Params>"};
    std::unique_ptr<InputGUI> gui;
};

TEST_F(StandardGUITouch, AFingerDragsWhatItLandedOn) {
    Box& box = Add(0);
    Add(0, kMode);
    EXPECT_TRUE(Finger(eWentDown | ePrimary, 10, 40));
    // From y 40 to 37 is 3 pixels up and adds 9, while the single pixel after it adds 1. A fast
    // move thus gains more than its length.
    Finger(eMoved, 10, 37);
    EXPECT_EQ(State(), 509);
    Finger(eMoved, 10, 36);
    EXPECT_EQ(State(), 510);
    EXPECT_EQ(State(kMode), 0); // few states take a longer way
    Finger(eMoved, 10, 23);
    EXPECT_EQ(State(kMode), 1);
    // One entry per control for the whole drag, not one per move.
    EXPECT_EQ(gui->undoEvents, "Box Box ");
    Finger(eWentUp, 10, 23);
    EXPECT_TRUE(Heard(box).ends_with("lift up release ")) << "its gesture ends";
    // Unlike a click or the wheel, a finished touch leaves no control selected.
    EXPECT_EQ(gui->Active(), "");
    EXPECT_FALSE(Touch({})) << "the system couldn't read them";

    gui->Wheel(10, 40, 1); // selects it
    // The box is selected and Shift is held, which for the mouse would extend a selection. A
    // finger that lands beside the box must still not start a gesture on it, nor may letting go of
    // Shift.
    platform::key(platform::keys::shift, true);
    platform::run_pending();
    Heard(box);
    Finger(eWentDown | ePrimary, 200, 200);
    platform::key(platform::keys::shift, false);
    platform::run_pending();
    EXPECT_EQ(Heard(box), "") << "the finger is beside it";
    Finger(eWentUp, 200, 200);
}

TEST_F(StandardGUITouch, TheMouseWaitsForTheLastFinger) {
    Box& box = Add(0);
    Box& other = Add(50, kGain2);
    // Both fingers land in one report, and each gets its own control.
    Touch({At(1, eWentDown | ePrimary, 10, 10), At(2, eWentDown, 60, 10)});
    Heard(box);
    gui->Click(10, 10);
    EXPECT_EQ(Heard(box), "");
    // The second finger is still down on the other control, so the wheel after this has no effect
    // and the state stays 0.
    Finger(eWentUp, 10, 10);
    gui->Wheel(60, 10, 1);
    EXPECT_EQ(State(kGain2), 0);
    clock.Advance(100);
    // A double tap, and in the same moment the other finger lifts.
    Finger(eWentDown | ePrimary, 10, 10);
    Heard(other);
    // The lift of the second finger must not get lost behind the double tap. If it did, the wheel
    // below would still be ignored.
    Touch({At(1, eWentUp, 10, 10), At(2, eWentUp, 60, 10)});
    EXPECT_EQ(Heard(other), "lift up release ");
    gui->Wheel(60, 10, 1);
    EXPECT_EQ(State(kGain2), 1);
}

TEST_F(StandardGUITouch, ALongPressIsARightClick) {
    Box& box = Add(0);
    EXPECT_FALSE(Finger(eLongPress, 0, 0)) << "no finger is down";
    Finger(eWentDown | ePrimary, 10, 40);
    Finger(eMoved, 12, 40);
    Heard(box);
    // The report carries 0, 0. The control is told x 10, where the finger landed, and not 12,
    // where it has moved since.
    Finger(eLongPress, 0, 0);
    EXPECT_EQ(Heard(box), "long:10 ");
    // Counted from y 40 this is 3 pixels up, hence 509. Had the long press set the place to 0, the
    // result would differ.
    Finger(eMoved, 12, 37);
    EXPECT_EQ(State(), 509) << "it came without a place";
}

TEST_F(StandardGUITouch, TwoFingersPinch) {
    Box& box = Add(300, kGain1, eRegisterTouchPinchHorizontal);
    Finger(eWentDown | ePrimary, 300, 20);
    // The fingers are 45 apart here. The move to 50 is heard as 0, and the next one, to 55, as 50
    // for its 5 pixels.
    Touch({At(1, eWentDown | ePinch, 300, 20), At(2, eWentDown, 345, 20)});
    Touch({At(1, eMoved | ePinch, 300, 20), At(2, eMoved, 350, 20)});
    Touch({At(1, eMoved | ePinch, 300, 20), At(2, eMoved, 355, 20)});
    EXPECT_EQ(box.changes, (std::vector<KCPoint2D<double>>{{0, 0}, {50, 0}}));
    box.onPinch = [&] { // the host hears of a touch, and chooses another skin
        gui->LetGo(&box);
        // Empties the log after the GUI has let go, so the check below sees only what follows the
        // hook.
        Heard(box);
    };
    Touch({At(1, eMoved | ePinch, 300, 20), At(2, eMoved, 360, 20)});
    EXPECT_EQ(Heard(box), "release ") << "also what was touched after that";
    // Only finger 1 is reported as lifted, yet this is enough for the mouse to work again.
    Touch({At(2, eMoved | ePinch, 355, 20), At(1, eWentUp, 300, 20)});
    gui->Click(310, 20);
    EXPECT_TRUE(Heard(box).ends_with("down up release ")) << "no finger is left";
}

TEST_F(StandardGUITouch, TheSecondFingerOnAControlPinchesIt) {
    Box& box = Add(300, kGain1, eRegisterTouchPinchVertical);
    const KCTouchEvent first = At(1, eInRange, 310, 20), second = At(2, eInRange, 310, 30);
    // The finger is a copy, so changing its flags leaves the original as it was for the other
    // cases.
    const auto lifts = [](KCTouchEvent finger) { return finger.flags = eWentUp, finger; };
    // Three endings: the second finger lifts first, the first one does, or both lift in one
    // report. The second list is what remains to be sent after that.
    const std::vector<KCTouchEvent> ends[][2] = {{{first, lifts(second)}, {lifts(first)}},
                                                 {{lifts(first), second}, {lifts(second)}},
                                                 {{lifts(second), lifts(first)}, {}}};
    for (const auto& end : ends) {
        Finger(eWentDown | ePrimary, 310, 20);
        Touch({At(2, eWentDown, 310, 25), first}); // in any order
        // A third finger on the same control comes and goes without adding to the pinch.
        Touch({first, At(2, eInRange, 310, 25), At(3, eWentDown, 320, 40)});
        Touch({first, At(2, eMoved, 310, 30), At(3, eWentUp, 320, 40)});
        // The distance grew from 5 to 10 in the step before, heard as 50. Here both fingers go up
        // by 2 and stay 10 apart, so no further change is recorded.
        Touch({At(1, eMoved, 310, 18), At(2, eMoved, 310, 28)});
        EXPECT_EQ(std::exchange(box.changes, {}), (std::vector<KCPoint2D<double>>{{0, 50}}));
        Heard(box);
        Touch(end[0]);
        // When both lift together, the release has already come, and there is no finger left to
        // hold the control.
        if (!end[1].empty()) {
            EXPECT_EQ(Heard(box), "") << "the other finger holds it still";
        }
        Touch(end[1]);
        EXPECT_TRUE(Heard(box).ends_with("release "));
    }
    gui->Click(310, 20);
    EXPECT_NE(Heard(box), "") << "no finger is left";
}

TEST_F(StandardGUITouch, ASweepFeedsEachControlOnItsWay) {
    Box* faders[4];
    for (short i = 0; i < 4; ++i) faders[i] = &Add(short(i * 50), kGain1, eRegisterMouseDrawVertical);
    Box& knob = Add(200);
    Finger(eWentDown | ePrimary, 25, 10);
    Finger(eMoved, 75, 20);
    // Jumps from x 75 to 175, over the third fader. That one gets the point of the line at its
    // middle: at x 125, half of the way, y is 20 + 30 / 2 = 35.
    Finger(eMoved, 175, 50);
    Finger(eWentUp, 175, 50);
    EXPECT_EQ(faders[1]->changes.back(), KCPoint2D<double>(75, 20));
    EXPECT_EQ(faders[2]->changes, (std::vector<KCPoint2D<double>>{{125, 35}}));
    EXPECT_EQ(faders[3]->changes, (std::vector<KCPoint2D<double>>{{175, 50}}));
    Finger(eWentDown | ePrimary, 210, 40);
    Finger(eMoved, 210, 37);
    // The faders only wrote down their points and changed no parameter, so the drag on the knob
    // starts from 500.
    EXPECT_EQ(State(), 509) << "the sweep is over";
    EXPECT_TRUE(knob.changes.empty());
}

TEST_F(StandardGUITouch, ControlsMayGoUnderAFinger) {
    Box& box = Add(0);
    Finger(eWentDown | ePrimary, 10, 40);
    // The finger is still down. Its move, long press and lift now have no target and must change
    // nothing.
    gui->ForgetControl(&box);
    Finger(eMoved, 10, 30);
    Finger(eLongPress, 0, 0);
    Finger(eWentUp, 10, 30);
    EXPECT_EQ(State(), 500);
}

TEST_F(StandardGUITouch, NothingStaysPressedAfterAMenu) {
    Box& box = Add(0);
    box.onTouchDown = [&](auto* event) -> KTBuffers* {
        // The lift is handled inside the handling of the landing. The outer event must keep its
        // own place, x 10, and not take over the 30.
        Finger(eWentUp, 30, 30); // while the menu is open
        EXPECT_EQ(event->GetMouseLocation().x, 10);
        event->SetModalWindowOnMouseDownFlag(true);
        return nullptr;
    };
    Finger(eWentDown | ePrimary, 10, 10);
    // No "lift" arrives, as the menu has swallowed it, but the release still ends the gesture.
    EXPECT_EQ(Heard(box), "land release ");
    gui->Click(10, 10);
    EXPECT_EQ(Heard(box), "down up release ");
}

TEST_F(StandardGUITouch, AWindowThatGoesLiftsAllFingers) {
    Box &first = Add(0), &second = Add(50, kGain2);
    // The ids are in reverse order on purpose of the data: finger 2 is the primary one and lands
    // on the second control.
    Touch({At(2, eWentDown | ePrimary, 60, 10), At(1, eWentDown, 10, 10)});
    Heard(first);
    Heard(second);
    gui->DeactivateWindow();
    EXPECT_EQ(Heard(first), "lift up release ");
    EXPECT_EQ(Heard(second), "lift up release ");
    // The reported place lies outside the control, so that closing the window doesn't count as a
    // tap on it.
    EXPECT_FALSE(first.IsInside(first.lifted)) << "it would be a click";
    clock.Advance(2000);
    gui->Click(10, 10);
    EXPECT_EQ(Heard(first), "down up release ");

    first.onTouchDown = [&](auto*) -> KTBuffers* {
        gui->DeactivateWindow(); // while its menu is open
        // The release comes at once, while the control is still inside its own landing, and not
        // after that returns.
        EXPECT_EQ(Heard(first), "land release ");
        return nullptr;
    };
    Finger(eWentDown | ePrimary, 10, 10);
}

TEST_F(StandardGUITouch, AssignModeIsForClicks) {
    Box& box = Add(0);
    Finger(eWentDown | ePrimary, 10, 40);
    Heard(box);
    // Ends the running gesture immediately. The finger's further moves and the next landing are
    // refused, and the gain stays at 500.
    gui->SetAssignMode(true); // by a command, while the finger is down
    EXPECT_FALSE(Finger(eMoved, 10, 20));
    EXPECT_EQ(Heard(box), "lift up release ");
    EXPECT_FALSE(Finger(eWentDown | ePrimary, 10, 40));
    Finger(eMoved, 10, 20);
    EXPECT_EQ(Heard(box), "");
    EXPECT_EQ(State(), 500);
}

} // namespace
