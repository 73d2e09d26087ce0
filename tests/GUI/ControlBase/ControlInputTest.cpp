/*
 * Checks how mouse, wheel, keyboard and touch input changes the parameters registered with a
 * control. The helpers call the control's handlers with one shared event and hand the result to
 * Send, whose answer tells whether there was something to send; the state is then read back from
 * the plug-in. Modifier keys, buttons and the location stay in the event until a test changes
 * them. What one call leaves in the control, such as a drag or an expected click, also affects the
 * next, so presses, drags and releases have to be read as sequences.
 */
#include "GUI/ControlBase/ControlInput.h"

#include "support/ControlCase.h"
#include "support/TestClock.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

// Places of the parameters in the XML of the constructor. kMorph is the one that holds its updates
// back during a drag.
constexpr size_t kMode = 0, kLevel = 1, kMorph = 2;

struct ControlInput : testing::Test, ControlCase {
    ControlInput()
        : ControlCase(kSwitch + kGain + R"(<Parameter Name="Morph"><Scale><ScaleType>linear</ScaleType>
              <Maximum>100</Maximum><Resolution>0.1</Resolution></Scale><Flags><DontUpdateWhileDrag/></Flags>
              </Parameter>)") {}

    bool Press() { return Send(control.MouseDown(&event, &limits, hideCursor)); }
    bool Drag(double dx, double dy) { return Send(control.MouseDrag(&event, dx, dy, nullptr)); }
    bool Release() { return Send(control.MouseUp(&event)); }
    bool Turn(double dx, double dy) { return Send(control.MouseWheel(&event, dx, dy, nullptr)); }
    bool Key(KEKeyCode key) {
        event.SetKeyCode(key);
        return Send(control.HandleKeyEvent(&event, handled, changed));
    }

    // Starts inside out, with the lower bounds at 1000 and the upper ones at 0, so the first value
    // collected replaces both.
    KURect<double> limits{1000, 1000, 0, 0};
    // hideCursor starts as true, so a test can see when a press clears it.
    bool hideCursor = true, handled = false, changed = false;
};

// The vertical 300 fills the first and third bounds, the horizontal 2 the second and fourth. With
// one parameter on each axis, the lower and upper bounds are equal.
TEST_F(ControlInput, APressCollectsTheLimitsOfWhatADragMoves) {
    Register(kLevel, {eRegisterMouseVertical});
    Register(kMode, {eRegisterMouseHorizontal});
    SetState(kLevel, 300);
    SetState(kMode, 2);
    Press();
    EXPECT_EQ(limits, (KURect<double>{300, 2, 300, 2}));
}

// The horizontal 5 has no effect on a vertical registration: 300 + 10 gives 310. Ctrl still lets
// the drag through, whereas Alt stops it.
TEST_F(ControlInput, DragsMoveTheirAxis) {
    Register(kLevel, {eRegisterMouseVertical});
    SetState(kLevel, 300);
    Press();
    Drag(5, 10);
    EXPECT_EQ(State(kLevel), 310);
    event.SetAllKeyModifiers(kCtrl); // only makes it finer
    Drag(5, 10);
    EXPECT_EQ(State(kLevel), 320);
    event.SetAllKeyModifiers(kAlt);
    Drag(5, 10);
    EXPECT_EQ(State(kLevel), 320);

    // A registration that names Ctrl still moves without any key, and the drag must leave that
    // setting in place.
    control.GetParamRegDataVec()[0].SetRegisterModifier(eModifierCtrl, true);
    event.SetAllKeyModifiers(kNoKeys);
    Drag(0, 10);
    EXPECT_EQ(State(kLevel), 330);
    EXPECT_TRUE(control.GetParamRegDataVec()[0].GetRegisterModifier(eModifierCtrl));
}

// The distance only tells which axis has moved; the value comes from the location. So a drag of 1,
// 0 leaves the vertical parameter at 0 until there is a vertical move.
TEST_F(ControlInput, APlaceInTheControlCanBeTheValue) {
    Register(kLevel, {eRegisterAbsMouseMoveVertical});
    event.SetMouseLocation({150, 240});
    Drag(1, 0);
    EXPECT_EQ(State(kLevel), 0);
    Drag(0, 1);
    EXPECT_EQ(State(kLevel), 200); // from the bottom
    Register(kMode, {eRegisterAbsMouseMoveHorizontal});
    Drag(1, 0);
    EXPECT_EQ(State(kMode), 1); // of 0, 1 and 2
    // Beyond the right edge the value stops at the last state.
    event.SetMouseLocation({300, 240});
    Drag(1, 0);
    EXPECT_EQ(State(kMode), 2);
    // An empty rectangle has no height to measure a place in, so the value stays at 200.
    control.SetDrawableRect({}); // it may have text windows only
    Drag(1, 1);
    EXPECT_EQ(State(kLevel), 200);
}

// The state follows each move, 500 + 10 + 20 + 30 = 560, but the drags return nothing to send. The
// release sends the result. A turn of the wheel has no release and therefore sends at once.
TEST_F(ControlInput, ADragThatWaitsSendsItsValueOnce) {
    Register(kMorph, {eRegisterMouseVertical});
    SetState(kMorph, 500);
    Press();
    for (const double distance : {10, 20, 30}) EXPECT_FALSE(Drag(0, distance));
    EXPECT_EQ(State(kMorph), 560);
    EXPECT_TRUE(Release());
    EXPECT_TRUE(Turn(0, 5));
    EXPECT_EQ(State(kMorph), 565);
    Press();
    EXPECT_FALSE(Drag(0, 1));
    EXPECT_TRUE(Release());
}

// Release has to send the update that the drag held back, and only the first time: a second call
// finds nothing waiting.
TEST_F(ControlInput, ADragThatWaitsAlsoEndsWithoutARelease) {
    Register(kMorph, {eRegisterMouseVertical});
    Press();
    Drag(0, 10);
    const size_t updates = instance.plugin->updated.size();
    control.Release(); // beside a button, or as the window closes
    EXPECT_EQ(instance.plugin->updated.size(), updates + 1);
    control.Release();
    EXPECT_EQ(instance.plugin->updated.size(), updates + 1);
}

TEST_F(ControlInput, AClickStepsUnlessADragHasChangedTheValue) {
    Register(kMode, {eRegisterMouseUp, eRegisterMouseVertical});
    Press();
    Release();
    EXPECT_EQ(State(kMode), 1);
    control.SetControlFlag("NoMouseUpAfterDrag", true);
    // The drag goes from 1 to 2, and the release must not step as well, which would lead on to 0.
    Press();
    Drag(0, 1);
    Release();
    EXPECT_EQ(State(kMode), 2);
    // The drag goes back from 2 to 1. The second press has to forget that drag, so its release
    // counts as a click and steps to 2 again.
    Press();
    Drag(0, -1);
    Press(); // no release came
    Release();
    EXPECT_EQ(State(kMode), 2);
}

TEST_F(ControlInput, AClickWithAltResets) {
    Register(kLevel, {eRegisterOptionReset, eRegisterMouseVertical});
    SetState(kLevel, 300);
    // Ctrl together with Alt is not the reset; Alt has to be held alone.
    const bool ctrlAlt[] = {true, false, false, true};
    event.SetAllKeyModifiers(ctrlAlt);
    Press();
    EXPECT_EQ(State(kLevel), 300);
    event.SetAllKeyModifiers(kAlt);
    Press();
    EXPECT_EQ(State(kLevel), plugin.GetParamResetState(kLevel));
    EXPECT_FALSE(plugin.GetParam(kLevel)->m_NeedToReset);

    SetState(kLevel, 300);
    // During the press the registration changes from kLevel to kMode. The reset must still finish
    // on the parameter it began with: kLevel gets its value, and its m_NeedToReset is cleared.
    instance.host.onOther = [&](const FakeHost::Entry&) {
        control.ChgRegister(&plugin, kLevel, kMode, true);
    };
    Press(); // the plug-in gives the control another parameter meanwhile
    EXPECT_EQ(State(kLevel), 0);
    EXPECT_FALSE(plugin.GetParam(kLevel)->m_NeedToReset);
}

// One registration that takes only the left button keeps a right press from resetting kLevel. The
// right release must not step kMode either, as the press has gone to the menu.
TEST_F(ControlInput, TheRightButtonMayBeLeftOut) {
    Register(kMode, {eRegisterMouseUp});
    Register(kLevel, {eRegisterLeftButtonOnly, eRegisterReset});
    SetState(kLevel, 300);
    event.SetMouseButtonPressed(eMouseButtonRight, true);
    event.SetMouseClickCount(eClickSingle);
    EXPECT_FALSE(Press());
    EXPECT_EQ(State(kLevel), 300);
    control.SetControlFlag("CanAttachToMIDI", true); // it has opened the menu
    EXPECT_FALSE(Release());
    event.SetMouseButtonPressed(eMouseButtonRight, false);
    EXPECT_TRUE(Press());
    EXPECT_TRUE(Release());
}

// Without ReciveTextEntry a double click on the value window opens no text entry and leaves
// hideCursor as it was.
TEST_F(ControlInput, ADoubleClickOnATextKeepsTheCursor) {
    Register(kLevel, {eRegisterNone}).SetValueWin(NewWindow(control.GetDrawableRect()));
    event.SetMouseClickCount(eClickDouble);
    Press();
    EXPECT_TRUE(hideCursor);
    EXPECT_FALSE(control.CanEnterText());
    control.SetControlFlag("ReciveTextEntery", true);
    Press();
    EXPECT_FALSE(hideCursor);
    EXPECT_TRUE(control.CanEnterText());

    ETranslateTextRetType result = eTextNotTranslated;
    Send(control.EnterText(KCFixedString<31>("30"), result));
    EXPECT_EQ(result, eTextTranslated);
    // The typed text is a real value, not a state: at ten states to the unit, 30 becomes 300.
    EXPECT_EQ(State(kLevel), 300);
    plugin.SetParamValueString(kLevel, KCFixedString<31>("30 %"));
    KCFixedString<31> text;
    EXPECT_TRUE(control.GetValueWinText(text));
    EXPECT_EQ(text, "30 %");
}

// The first registration refuses the vertical wheel, so the notch moves kMode alone.
TEST_F(ControlInput, ANotchReachesTheNextValue) {
    Register(kLevel, {eRegisterMouseVertical, eRegisterNoVerticalMouseWheel});
    Register(kMode, {eRegisterScrollY});
    Turn(0, 1);
    EXPECT_EQ(State(kLevel), 0);
    EXPECT_EQ(State(kMode), 1);
    // 0 is the place of the registration, not the parameter: kLevel was registered first.
    control.UnRegister(0);
    Register(kLevel, {eRegisterMouseHorizontal});
    // With a resolution of 10, one notch has to go the whole way from 0 to 10; a smaller move
    // would not reach another value.
    plugin.GetParam(kLevel)->SetScaleLin(0, 100, 10);
    Turn(1, 0);
    EXPECT_EQ(plugin.GetParamRealWorld(kLevel), 10);
}

// As long as no registration asks for a key, Ctrl and Shift change nothing: both parameters move
// by 1 in each round and stand at 2.
TEST_F(ControlInput, TheWheelHeedsTheKeysThatAreWanted) {
    Register(kLevel, {eRegisterMouseHorizontal});
    Register(kMode, {eRegisterMouseVertical});
    constexpr bool kShift[4] = {false, false, true, false};
    for (const bool* keys : {kCtrl, kShift}) { // a finer step, and the other axis
        event.SetAllKeyModifiers(keys);
        plugin.touched.clear();
        Turn(1, 1);
        EXPECT_EQ(plugin.touched, (std::vector<size_t>{kLevel, kMode}));
    }
    EXPECT_EQ(State(kLevel), 2);
    EXPECT_EQ(State(kMode), 2);
    // Shift is still held from the loop. Now that kMode asks for it, kMode alone moves, from its
    // last state 2 round to 0, and kLevel stays.
    control.GetParamRegDataVec()[1].SetRegisterModifier(eModifierShift, true);
    Turn(1, 1);
    EXPECT_EQ(State(kLevel), 2);
    EXPECT_EQ(State(kMode), 0);
}

// The vertical arrow goes to the parameter without a horizontal axis. At the end of a range the
// key still counts as handled, but nothing has changed and nothing is sent.
TEST_F(ControlInput, ArrowKeysGoFromValueToValue) {
    Register(kMode, {eRegisterMouseDown});
    Register(kLevel, {eRegisterMouseHorizontal});
    EXPECT_TRUE(Key(eKeyCodeUp));
    EXPECT_TRUE(handled && changed);
    EXPECT_EQ(State(kMode), 1);
    EXPECT_FALSE(Key(eKeyCodeLeft)); // at its end
    EXPECT_TRUE(handled);
    EXPECT_FALSE(changed);
    EXPECT_TRUE(Key(eKeyCodeRight));
    EXPECT_EQ(State(kLevel), 1);
    // State 1000 is the end of the scale for each of these top values, so the key must not report
    // a change there.
    for (const double top : {20000.0, 18000.0, 7.3e5}) {
        plugin.GetParam(kLevel)->SetScaleLog(20, top, 0.1);
        SetState(kLevel, 1000);
        EXPECT_FALSE(Key(eKeyCodeRight)) << top;
        EXPECT_FALSE(changed) << top;
    }
    // Reset by hand, so the check shows that the space key does not set it.
    handled = false;
    EXPECT_FALSE(Key(eKeyCodeSpace));
    EXPECT_FALSE(handled);
}

// A step of the switch takes 96 pixels here: 100 give 1 and leave 4 over, and 92 + 4 give 1 and
// leave 0. For kLevel, 10 of 200 pixels are 50 of 1000 states, yet 2 pixels give only 2, so short
// moves stay fine. A size of 0 or a place without a registration gives 0.
TEST_F(ControlInput, PixelsBecomeStates) {
    Register(kMode, {eRegisterMouseVertical});
    Register(kLevel, {eRegisterMouseVertical});
    for (const size_t param : {kMode, kLevel}) plugin.GetParam(param)->SetMouseAccelerationValue(1);
    double remainder = 0;
    EXPECT_EQ(control.ConvertMouseDeltaFromPixelsToState(100, remainder, 0, 200), 1);
    EXPECT_EQ(remainder, 4);
    EXPECT_EQ(control.ConvertMouseDeltaFromPixelsToState(92, remainder, 0, 200), 1);
    EXPECT_EQ(remainder, 0);
    EXPECT_EQ(control.ConvertMouseDeltaFromPixelsToState(10, remainder, 1, 200), 50);
    EXPECT_EQ(control.ConvertMouseDeltaFromPixelsToState(2, remainder, 1, 200), 2);
    EXPECT_EQ(control.ConvertMouseDeltaFromPixelsToState(10, remainder, 1, 0), 0);
    EXPECT_EQ(control.ConvertMouseDeltaFromPixelsToState(10, remainder, 2, 200), 0);
    // Downward movement becomes negative, and the longer distance is enlarged more: 3 becomes 9,
    // but 10 becomes 40.
    EXPECT_EQ(control.GetTouchDelta({3, 10}, {0, 0}), (KCPoint2D<double>{9, -40}));
}

// A tap steps the switch and makes the control ignore the one mouse click that follows it; the
// click after that counts again. The expectation also lapses with time, so after 1100 a click
// steps from 0 to 1.
TEST_F(ControlInput, AFingerDoesTheWorkOfTheMouseOnce) {
    TestClock clock;
    Register(kMode, {eRegisterMouseVertical, eRegisterMouseUp});
    const auto tap = [&] {
        Send(control.TouchDown(&event, &limits, hideCursor));
        Send(control.TouchUp(&event));
        control.Release();
    };
    tap();
    EXPECT_EQ(State(kMode), 1);
    Press(); // the system makes these of the tap
    Release();
    EXPECT_EQ(State(kMode), 1);
    Press();
    Release();
    EXPECT_EQ(State(kMode), 2);

    tap();
    EXPECT_EQ(State(kMode), 0);
    clock.Advance(1100); // it has slid, and none came
    Press();
    Release();
    EXPECT_EQ(State(kMode), 1);

    Send(control.TouchDown(&event, &limits, hideCursor));
    Send(control.TouchDrag(&event, 0, 0.1, &limits));
    Send(control.TouchUp(&event));
    control.Release();
    // The drag may have moved the switch itself, so the test compares with the state it finds and
    // not with a fixed number.
    const double before = State(kMode);
    Press(); // no tap: it is the mouse's own
    Release();
    EXPECT_NE(State(kMode), before);
}

// The first distance is the horizontal one and the second the vertical one.
TEST_F(ControlInput, TwoFingersMoveBothAxes) {
    Register(kLevel, {eRegisterTouchPinchVertical});
    Register(kMode, {eRegisterTouchPinchHorizontal});
    Send(control.TouchPinchGesture(1, 30));
    EXPECT_EQ(State(kLevel), 30);
    EXPECT_EQ(State(kMode), 1);
}

// The registration has a name but no parameter behind it, and each handler has to cope with that.
// UnRegisterAll ends the first round, so the second runs the same calls with no registrations at
// all.
TEST_F(ControlInput, WorksWithoutAParameter) {
    KCParamRegistrationData unbound(&plugin, KCFixedString<127>("Bands"), true, KCRegisterInfo());
    unbound.SetRegisterFlag(eRegisterMouseVertical, true);
    unbound.SetValueWin(NewWindow({0, 0, 10, 10}));
    ASSERT_EQ(control.AddParamArrayRegData(unbound), 0);
    for (int i = 0; i < 2; ++i) {
        control.FinishCreate();
        control.Move(5, 5);
        EXPECT_FALSE(Press() || Drag(5, 5) || Turn(5, 5) || Key(eKeyCodeUp) || Release());
        ETranslateTextRetType result = eTextNotTranslated;
        EXPECT_EQ(control.EnterText(KCFixedString<31>("1"), result), nullptr);
        kvGS::KCGraphicStreamBinaryWriter writer;
        control.GetDrawInstructions(writer);
        control.NeedToRedrawControl();
        control.UnRegisterAll();
    }
}

// MouseDownSelf has the GUI delete the control in the middle of the press. MouseDown and TouchDown
// must therefore not use its members after that call, and they return nullptr. The old pointer is
// not used again either; the touch gets a new control, this time with a registration.
TEST_F(ControlInput, AMenuMayEndTheControl) {
    struct Menu : PlainControl {
        using PlainControl::PlainControl;
        KTBuffers* MouseDownSelf(KCEventData*, KURect<double>*, bool&) override {
            GetGUI()->DeleteControl(this, true);
            return nullptr;
        }
    };
    const KCGUIEntryPoint entry(gui);
    auto* menu = new Menu(&gui);
    gui.AddNewControl(menu, true);
    EXPECT_EQ(menu->MouseDown(&event, &limits, hideCursor), nullptr);
    menu = new Menu(&gui);
    KCParamRegistrationData mode(&plugin, kMode, true, KCRegisterInfo(eRegisterMouseVertical, kNoKeys));
    menu->Register(mode);
    gui.AddNewControl(menu, true);
    EXPECT_EQ(menu->TouchDown(&event, &limits, hideCursor), nullptr);
}

} // namespace
