/*
 * Checks how buffers travel from a changed parameter to the host, and in which order the host
 * hears of a gesture. The tests change parameters directly or drive a GUI with presses, keys, the
 * wheel and fingers, then read the fake host's log and the coefficients it was left with. The
 * check that returns throughout is that a coefficient equals the parameter's present value, so an
 * older chain must not arrive after a newer one. AnsweringHost makes this harder, as its host
 * changes parameters from inside its callbacks. Assign mode comes last, where clicks mark
 * controls.
 */
#include "GUI/Frame/StandardGUIBuffers.h"

#include "GUI/Controls/MultiField.h"
#include "GUI/Controls/RadioButton.h"
#include "GUI/Graphs/Arc.h"
#include "PluginView/TextBox.h"
#include "support/ControlCase.h"
#include "support/InputGUI.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

using namespace KPAPI_PROCESS_MEMORY;
using PluginViewManager::KCTouchEvent;

struct StandardGUIBuffers : testing::Test, ControlCase {
    StandardGUIBuffers() : ControlCase(kGain) {}

    // Sets parameter 0 and hands the resulting buffers to the caller. Nothing has been sent yet:
    // the test has to pass them on through the GUI.
    KTBuffers* Change(double state) { return plugin.UpdateParamState(0, state, false); }
};

TEST_F(StandardGUIBuffers, SendEachChainOnce) {
    KTBuffers* chain = gui.ChainBuffers(nullptr, nullptr);
    // A null chain is a valid argument and must not reach the host at all, hence the empty log.
    gui.ExecuteAndDisposeBuffer(chain);
    EXPECT_TRUE(instance.host.log.empty());

    // The second change is appended to the first, so both leave together and the host counts one
    // execute, not two.
    for (const double state : {100, 200}) chain = gui.ChainBuffers(chain, Change(state));
    chain = gui.ChainBuffers(chain, nullptr);
    gui.ExecuteAndDisposeBuffer(chain);
    // ExecuteAndDisposeBuffer resets the caller's pointer, so a chain that has been sent can't be
    // sent again by mistake.
    EXPECT_EQ(chain, nullptr);
    EXPECT_EQ(instance.host.Count(KPAPI_PROCESS_MEMORY::eHostExecute), 1U);
    EXPECT_TRUE(instance.host.live.empty());
}

TEST_F(StandardGUIBuffers, GoOnAfterTheHostHasFailed) {
    // Both chains are made while the host still works, so the failure below strikes the chaining
    // and not the making of the buffers.
    KTBuffers* const lost = Change(100);
    KTBuffers* const next = Change(200);
    // Answers -1 to whatever is asked. ChainBuffers then yields null, and the next call, with the
    // real callback back in place, must work as if nothing had happened.
    plugin.SetExecCallBack([](int, int64_t, void*, void*, void*) { return -1; }, 0);
    EXPECT_EQ(gui.ChainBuffers(nullptr, lost), nullptr);
    plugin.SetExecCallBack(FakeHost::Call, instance.host.Refcon());
    EXPECT_EQ(gui.ChainBuffers(nullptr, next), next);
}

TEST(StandardGUI, JoinsWhatAPressAndAReleaseChange) {
    struct Button : TestControl {
        using TestControl::TestControl;
        KTBuffers* MouseDownSelf(KCEventData*, KURect<double>*, bool&) override { return Step(); }
        KTBuffers* MouseUpSelf(KCEventData*) override { return Step(); }
        // Moves the parameter one step up from its present state and returns the buffers unsent,
        // so that sending and joining are left to the GUI.
        KTBuffers* Step() {
            cALGORITHM& alg = *GetGUI()->GetAlg();
            return alg.UpdateParamState(0, alg.GetParamState(0) + 1, false);
        }
    };
    TestInstance instance("<P>" + kGain + "</P>");
    instance.Start(1);
    InputGUI gui(instance);
    // All three lie on the same rectangle and share parameter 0. However many of them a gesture
    // reaches, the host must get a single execute that carries the final value.
    for (const char* name : {"A", "B", "C"})
        gui.Register(gui.Add<Button>(name, {0, 0, 20, 20}), 0, {eRegisterMouseVertical});
    const auto expectOneChain = [&](const char* gesture, const std::function<void()>& act) {
        // Clears the record first, so that the count below belongs to this gesture alone.
        instance.host.Forget();
        act();
        EXPECT_EQ(instance.host.Count(eHostExecute), 1U) << gesture;
        EXPECT_EQ(instance.host.Word<float>(ProcessMemory::eCoefficients, 0),
                  float(instance.plugin->GetParamRealWorld(0)))
            << gesture;
    };
    expectOneChain("press", [&] { gui.Press(10, 10); });
    expectOneChain("release", [&] { gui.Release(10, 10); });
    expectOneChain("a finger", [&] { gui.Touch({InputGUI::At(1, KCTouchEvent::eWentDown, 10, 10)}); });
}

TEST(StandardGUI, AFingersDragDoesntWaitForTheMenuOfAnother) {
    struct Menu : TestControl {
        using TestControl::TestControl;
        KTBuffers* MouseDownSelf(KCEventData*, KURect<double>*, bool&) override {
            // The comma runs whileOpen before null is returned. The press is therefore still in
            // progress during the callback, as it is with a menu that runs its own event loop.
            return whileOpen(), nullptr;
        }
        std::function<void()> whileOpen;
    };
    TestInstance instance("<P>" + kGain + "</P>");
    instance.Start(1);
    InputGUI gui(instance);
    gui.Register(gui.Add("Knob", {0, 0, 20, 20}), 0, {eRegisterMouseVertical});
    // Rectangles are given as top, left, bottom, right, but points as x, y. This one spans x from
    // 40 to 60, so the second finger at (50, 10) lands on the menu.
    Menu& menu = gui.Add<Menu>("Menu", {0, 40, 20, 60});
    gui.Register(menu, 0, {eRegisterMouseVertical});
    const auto expectSent = [&] {
        EXPECT_EQ(instance.host.Word<float>(ProcessMemory::eCoefficients, 0),
                  float(instance.plugin->GetParamRealWorld(0)));
    };
    using enum KCTouchEvent::KEFlags;
    // Runs in the middle of the outer Touch call. The first finger's move to y 0 must have been
    // sent by now, and the nested call then moves the same finger on to y -20.
    menu.whileOpen = [&] {
        expectSent();
        gui.Touch({InputGUI::At(1, eMoved, 10, -20)});
    };
    gui.Touch({InputGUI::At(1, eWentDown, 10, 10)});
    // Both events arrive in one call: the drag comes first, and then the press that opens the
    // menu.
    gui.Touch({InputGUI::At(1, eMoved, 10, 0), InputGUI::At(2, eWentDown, 50, 10)});
    expectSent(); // and the older value doesn't come back
}

TEST_F(StandardGUIBuffers, TellTheHostOfTextBoxes) {
    KSActivateTextBoxParams params;
    // The answer of the host is passed back unchanged, and the host gets the address of the
    // caller's own params.
    EXPECT_EQ(gui.HandleTextBoxCallback(params), -1); // it doesn't know them
    EXPECT_EQ(instance.host.log.back().operation, 108);
    EXPECT_EQ(instance.host.log.back().a, &params);
    // Without its algorithm the GUI answers 0 by itself, where the host would have given -1.
    gui.ForgetAlg();
    EXPECT_EQ(gui.HandleTextBoxCallback(params), 0);
}

/// The host answers each touch, value and release with values of its own.
struct AnsweringHost : testing::Test {
    // Calls KCGUIControl directly for presses and text, past TestControl, because these tests need
    // the real handling of values and touches.
    struct Knob : TestControl {
        using TestControl::TestControl;
        KTBuffers* MouseDownSelf(KCEventData* event, KURect<double>* limits, bool& hideCursor) override {
            return KCGUIControl::MouseDownSelf(event, limits, hideCursor);
        }
        KTBuffers* EnterTextSelf(const KCFixedStringBase& text, ETranslateTextRetType& result) override {
            return KCGUIControl::EnterTextSelf(text, result);
        }
    };

    AnsweringHost() {
        const auto control = [](const std::string& name) {
            return "<cCONTROLLER Name='" + name +
                   "'><Flags><Automatable/></Flags><ParameterList><Param Name='" + name +
                   "' LeadParam='true'/></ParameterList></cCONTROLLER>";
        };
        // Makes four automatable controls, each led by the parameter of the same name. The file is
        // in place before the plugin starts, and the GUI is made after that.
        instance.bundle.Write("GUIXML/1000.xml", "<GUITree version='4'><Control_List>" + control("Gain") +
                                                     control("Level") + control("Late") + control("Mode") +
                                                     "</Control_List></GUITree>");
        instance.Start(4);
        for (int i = 0; i < 4; ++i) plugin.SetAutomationRefCons(i, 1, 1);
        gui = std::make_unique<InputGUI>(instance);
    }

    /// Tries the gesture with an answer to each of these, and of each parameter.
    void Expect(const char* name, const std::function<void()>& gesture,
                std::initializer_list<int> answersTo = {eHostAutomationTouch, eHostAutomationValue,
                                                        eHostAutomationRelease}) {
        // Runs the gesture once for each pair of a told operation and an answered parameter: 3 x 4
        // = 12 runs by default.
        for (const int told : answersTo)
            for (const unsigned answered : {0u, 1u, 2u, 3u}) {
                // Every run starts from the same values. Mode gets 3 instead of 500, as it has
                // only a few steps.
                for (unsigned i = 0; i < 4; ++i) plugin.SetControllerValue(i, i == 3 ? 3 : 500);
                int answers = 0;
                // Each answer differs from the one before, so a stale value shows up. The first
                // three parameters get 101, 102 and so on, while Mode goes 6, 7, 5 and round
                // again, which keeps it within its steps.
                instance.host.onOther = [&](const FakeHost::Entry& call) {
                    if (call.operation == told)
                        plugin.SetControllerValue(answered,
                                                  answered == 3 ? 5 + ++answers % 3 : 100 + ++answers);
                };
                gesture();
                // The callback refers to locals of this round, so it must be gone before they are.
                instance.host.onOther = nullptr;
                // If the host was never told of this operation, it never answered, and the
                // comparison below would prove nothing.
                EXPECT_GT(answers, 0) << name;
                // Compares all four parameters, not just the answered one, since an answer may
                // also upset what the gesture itself has sent.
                for (unsigned i = 0; i < 4; ++i)
                    EXPECT_EQ(instance.host.Word<float>(ProcessMemory::eCoefficients, int(i)),
                              float(plugin.GetParamRealWorld(i)))
                        << name << " hears old value " << i << " after " << answers << " answers with "
                        << answered << " to " << told;
            }
    }

    static constexpr auto At = InputGUI::At;
    bool Touch(std::vector<KCTouchEvent> touches) { return gui->Touch(std::move(touches)); }

    // Late is the parameter that isn't updated during a drag, and Mode is a toggle with a
    // resolution of 9. The other two are plain linear ranges up to 1000.
    TestInstance instance{
        R"(<P><Parameter Name="Gain"><Scale><ScaleType>linear</ScaleType><Maximum>1000</Maximum>
        </Scale></Parameter><Parameter Name="Level"><Scale><ScaleType>linear</ScaleType><Maximum>1000</Maximum>
        </Scale></Parameter><Parameter Name="Late"><Scale><ScaleType>linear</ScaleType><Maximum>1000</Maximum>
        </Scale><Flags><DontUpdateWhileDrag/></Flags></Parameter><Parameter Name="Mode"><Scale><ScaleType>toggle
        </ScaleType><Resolution>9</Resolution></Scale></Parameter></P>)"};
    TestPlugin& plugin = *instance.plugin;
    // Declared after the instance, so it is destroyed before the plugin it works on.
    std::unique_ptr<InputGUI> gui;
};

TEST_F(AnsweringHost, IsHeardLast) {
    using namespace PluginViewManager;
    constexpr ERegisterType kUp = eRegisterMouseVertical, kSideways = eRegisterMouseHorizontal;
    // The knobs stand side by side, each 20 wide, so the x of a gesture picks one: 10 is A, 30 is
    // B, 50 is Late and 70 is Pad.
    Knob &a = gui->Add<Knob>("A", {0, 0, 20, 20}), &b = gui->Add<Knob>("B", {0, 20, 20, 40});
    Knob &late = gui->Add<Knob>("Late", {0, 40, 20, 60}), &pad = gui->Add<Knob>("Pad", {0, 60, 20, 80});
    gui->Register(a, 0, {kUp, eRegisterOptionReset});
    gui->Register(b, 1, {kUp, eRegisterOptionReset});
    gui->Register(late, 2, {kUp});
    // Pad takes parameter 0 from vertical and parameter 1 from horizontal movement, so one drag
    // can change two values.
    gui->Register(pad, 0, {kUp, eRegisterOptionReset});
    gui->Register(pad, 1, {kSideways, eRegisterOptionReset});
    // The list is prepared last because it is built from the selection. A is pressed afterwards,
    // and B is to follow it.
    const auto selectBoth = [&] {
        gui->GoHome(true);
        a.SetSelection(3, true);
        b.SetSelection(2, true);
        gui->PrepareCurrSelectedList();
    };
    // Moves 5 sideways and 6 up, so that both axes of Pad change.
    const auto drag = [&](short x) {
        gui->Press(x, 10);
        gui->Move(short(x + 5), 4);
        gui->Release(short(x + 5), 4);
    };
    const auto reset = [&](short x) {
        // Alt turns the click into a reset. It is taken back afterwards, or the later clicks would
        // reset as well.
        gui->event.SetKeyModifier(eModifierAlt, true);
        gui->Click(x, 10);
        gui->event.SetKeyModifier(eModifierAlt, false);
    };
    const auto type = [&](int control) {
        ETranslateTextRetType result = eTextNotTranslated;
        gui->SetControllerValueFromText(unsigned(control), KCFixedString<15>("321"), result);
        EXPECT_EQ(result, eTextTranslated);
    };
    Expect("a drag", [&] { drag(10); });
    Expect("a drag that waits", [&] { drag(50); });
    Expect("a drag on two axes", [&] { drag(70); });
    Expect("a drag of two", [&] { selectBoth(), drag(10); });
    // What the first one has changed is sent with the second one's, of whose touch the host hears before.
    Expect("a reset of two", [&] { selectBoth(), reset(10); },
           {eHostAutomationValue, eHostAutomationRelease});
    // Drops the selection of two, which would otherwise take B along in the resets that follow.
    gui->GoHome(true);
    Expect("a reset", [&] { reset(10); });
    Expect("a reset on two axes", [&] { reset(70); });
    for (const short x : {10, 50, 70}) {
        Expect("the wheel", [&] { gui->Wheel(x, 10, 1); });
        // The click selects the knob, as a key goes to what is selected.
        Expect("a key", [&] { gui->Click(x, 10), gui->Key(eKeyCodeUp); });
    }
    Expect("keys for two", [&] { selectBoth(), gui->Key(eKeyCodeUp); });
    // Controls are counted in the order they were added, so these are A, Late and Pad.
    for (const int control : {0, 2, 3}) Expect("a text", [&] { type(control); });

    using enum KCTouchEvent::KEFlags;
    Expect("two fingers", [&] {
        gui->GoHome(true);
        Touch({At(1, eWentDown, 10, 10)});
        Touch({At(2, eWentDown, 30, 10)});
        // Both moves come in one call, so the answer to one finger's change can arrive while the
        // other's is still on its way.
        Touch({At(1, eMoved, 10, 4), At(2, eMoved, 30, 4)});
        Touch({At(1, eWentUp, 10, 4), At(2, eWentUp, 30, 4)});
    });

    struct Menu : TestControl {
        using TestControl::TestControl;
        KTBuffers* MouseDownSelf(KCEventData* event, KURect<double>*, bool&) override {
            // Reports that the press opened a modal window, and then returns a change to 700 for
            // the GUI to send.
            event->SetModalWindowOnMouseDownFlag(true);
            return GetParamRegDataVec()[0].SetParamValue(700, eRegisterNone, nullptr);
        }
    };
    gui->Register(gui->Add<Menu>("Menu", {0, 200, 20, 220}), 0, {kUp});
    Expect("a menu under a finger", [&] {
        Touch({At(1, eWentDown, 210, 10)});
        Touch({At(1, eWentUp, 210, 10)});
    });
    gui->Register(gui->Add<CArc_X>("Arc", {0, 220, 20, 240}), 0, {kUp});
    Expect("the wheel on an arc", [&] { gui->Wheel(230, 10, 1); });

    auto& radio = gui->Add<CRadioButton_X>("Radio", {0, 80, 20, 100});
    gui->Register(radio, 3, {eRegisterRadioButton});
    const XML::CXMLElement cells =
        XMLText::Element("<Class><NumHorizDivisions>9</NumHorizDivisions></Class>");
    // Nine cells share a width of 20, about 2.2 each, so the click at x 82 falls into the leftmost
    // and the right arrow has room to move on.
    radio.ReadFromXMLWithAlgSelf(&cells, &plugin);
    radio.FinishCreate();
    Expect("a radio button's key", [&] { gui->Click(82, 10), gui->Key(eKeyCodeRight); });

    auto& field = gui->Add<X_CMultiField>("Field", {0, 100, 20, 200});
    gui->Register(field, 1, {eRegisterNone});
    auto* text = new KCStaticText(instance.container);
    text->SetDrawableRect({0, 100, 20, 200});
    field.GetParamRegDataVec()[0].SetValueWin(text);
    field.FinishCreate();
    for (const bool clicks : {false, true})
        Expect("a field", [&] {
            plugin.RefreshAllParams();
            plugin.DoIdle(1);
            gui->Click(110, 10);
            gui->Click(110, 10, 2);
            gui->Key(eKeyCodeNone, '7');
            // Ends the entry in one of two ways: with another click into the field, or by taking
            // the selection away.
            clicks ? gui->Click(110, 10) : gui->DeSelectAllControls();
            // Holds whether the typed 7 or the host's answer came last, as neither is 500.
            EXPECT_NE(plugin.GetParamState(1), 500);
            gui->DeSelectAllControls();
        });
}

TEST_F(AnsweringHost, HearsOfATouchBeforeTheValueChanges) {
    Knob& pair = gui->Add<Knob>("Pair", {0, 0, 20, 20});
    // Both parameters hang on the same axis, so each of the gestures below changes the two
    // together.
    for (const size_t param : {0, 1}) gui->Register(pair, param, {eRegisterMouseVertical});
    const std::function<void()> gestures[] = {
        [&] { gui->Click(10, 10), gui->Key(PluginViewManager::eKeyCodeUp); },
        [&] { gui->Wheel(10, 10, 1); },
        [&] {
            ETranslateTextRetType result = eTextNotTranslated;
            gui->SetControllerValueFromText(0, KCFixedString<15>("321"), result);
        },
    };
    for (const auto& gesture : gestures) {
        for (const unsigned param : {0, 1}) plugin.SetControllerValue(param, 500);
        int touches = 0;
        instance.host.onOther = [&](const FakeHost::Entry& call) {
            if (call.operation != eHostAutomationTouch) return;
            ++touches;
            // Looks at both values on every touch. The touch for the second parameter must
            // therefore come before the first one has changed, too.
            for (const size_t param : {0, 1}) EXPECT_EQ(plugin.GetParamState(param), 500);
        };
        gesture();
        instance.host.onOther = nullptr;
        EXPECT_GE(touches, 2);
        for (const size_t param : {0, 1}) EXPECT_NE(plugin.GetParamState(param), 500);
    }
}

TEST(AssignMode, MarksAutomatableControlsAndNothingElse) {
    TestInstance instance;
    instance.Start();
    InputGUI gui(instance);
    TestControl& knob = gui.Add("Knob", {0, 0, 20, 20});
    TestControl& lamp = gui.Add("Lamp", {0, 0, 20, 20});
    // This flag is the one difference between the knob and the lamp, which share a rectangle.
    knob.SetControlFlag("Automatable", true);
    gui.SetAssignMode(true);
    // The first click marks the knob, the second takes the mark away and the third sets it again.
    for (const int level : {3, 0, 3}) {
        gui.Click(10, 10);
        EXPECT_EQ(knob.GetSelection(), level);
        EXPECT_EQ(lamp.GetSelection(), 0);
        // An assertion, because the lines below read the first entry of the log.
        ASSERT_EQ(instance.host.Operations(), std::vector<int>{87});
        EXPECT_EQ(instance.host.log[0].a, reinterpret_cast<void*>(1212));
        EXPECT_EQ(instance.host.log[0].b,
                  reinterpret_cast<void*>(-1)); // the host has no control of this name
        instance.host.Forget();
    }
    // Keys must not reach the knob in this mode, although the third click has left it marked.
    gui.Key(PluginViewManager::eKeyCodeTab);
    gui.Key(PluginViewManager::eKeyCodeUp);
    EXPECT_EQ(Heard(knob), "");
    // Leaving the mode removes the mark that was still set.
    gui.SetAssignMode(false);
    EXPECT_EQ(knob.GetSelection(), 0);
}

} // namespace
