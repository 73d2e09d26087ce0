/*
 * Sends mouse, touch and key input through the platform layer to a view's window, from where
 * PassEventToGUI hands it to the GUI, and checks states, cursor, capture and what the knobs heard.
 * Text boxes and menus run inside the gesture that opens them, so a scripted user must have its
 * answers queued beforehand. Several tests close the GUI in the middle of such a gesture; they set
 * gui to null, which tells the fixture's destructor that there is nothing left to retire.
 */
#include "../examples/host/GUIEvents.h"

#include "GUI/Controls/Popup.h"
#include "GUI/Toolbar/ToolbarButton.h"
#include "Platform/input.h"
#include "Platform/menus.h"
#include "PluginView/Cursor.h"
#include "support/ControlCase.h"
#include "support/InputGUI.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"
#include "support/XMLText.h"

#include <gmock/gmock.h>
#include <map>

namespace {

struct Knob : TestControl {
    using TestControl::TestControl;
    // Calls the version of KCGUIControl directly, so that typed text really sets the parameter.
    KTBuffers* EnterTextSelf(const KCFixedStringBase& text, ETranslateTextRetType& result) override {
        return KCGUIControl::EnterTextSelf(text, result);
    }
};

/// A view in the corner of the screen, and in its GUI knobs of 50 by 50: A at (100, 100), and B and C beside
/// it, one for each parameter. Tab walks from the one to the next. Values can be typed into A and C.
struct GUIEvents : testing::Test {
    GUIEvents() {
        instance.Start(3);
        instance.host.onOther = [](const FakeHost::Entry&) {}; // text boxes may open
        gui = new InputGUI(instance);
        for (size_t param = 0; param < 3; ++param) {
            // Control rectangles run top, left, bottom, right. A thus covers x from 100 to 150, B
            // from 150 to 200 and C from 200 to 250, all at the same height.
            const auto left = short(100 + 50 * param);
            knobs[param] = &gui->Add<Knob>(param == 0   ? "A"
                                           : param == 1 ? "B"
                                                        : "C",
                                           {100, left, 150, short(left + 50)});
            gui->Register(*knobs[param], param, {eRegisterMouseVertical});
            // The update returns a chain of buffers, which the GUI has to execute and dispose of.
            // State 500 is the middle of the range and leaves room to drag either way.
            KTBuffers* chain = instance.plugin->UpdateParamState(param, 500, false);
            gui->ExecuteAndDisposeBuffer(chain);
        }
        // The neighbours form a ring: A leads to B, B to C, and C back to A.
        for (size_t i = 0; i < 3; ++i) knobs[i]->SetNeighbor(eNextHorizontal, knobs[(i + 1) % 3]);
        // B gets neither the flag nor a value window, so that Tab has a control to skip.
        for (const size_t i : {0, 2}) {
            knobs[i]->SetControlFlag("ReciveTextEntery", true);
            knobs[i]->GetParamRegDataVec()[0].SetValueWin(new KCStaticText(instance.container));
        }
        platform::place(view.window, {0, 0, 400, 300});
        // The lambda reads the member gui at each event and keeps no copy of its own, so a change
        // of the member counts from the next event on.
        view.handle = [this](auto type, auto* event) { return PassEventToGUI(nullptr, type, event, gui); };
        gui->ActivateWindow(view.view);
    }
    ~GUIEvents() override {
        if (gui) gui->Retire();
    }

    void Mouse(platform::mouse_kind kind, int x, int y) {
        platform::mouse(nullptr, kind, {x, y}, platform::button::left);
        // Delivers what is queued, so that a test can check the effects as soon as this returns.
        platform::run_pending();
    }
    void Press(int x, int y) { Mouse(platform::mouse_kind::down, x, y); }
    void Move(int x, int y) { Mouse(platform::mouse_kind::move, x, y); }
    void Release(int x, int y) { Mouse(platform::mouse_kind::up, x, y); }
    void DoubleClick(int x, int y) {
        Press(x, y);
        Release(x, y);
        Mouse(platform::mouse_kind::double_click, x, y);
        Release(x, y);
    }
    void Key(int key) {
        // Keys go to the window with the focus, which another window or a closed text box may have
        // taken.
        platform::set_focus(view.window);
        platform::key(key, true);
        platform::key(key, false);
        platform::run_pending();
    }
    /// A finger goes down there and up again.
    void Tap(int x, int y) {
        for (const uint32_t flags :
             {platform::touch_down | platform::touch_primary, platform::touch_up + 0U}) {
            // Contacts are measured in hundredths of a pixel, so x = 110 is sent as 11000.
            const platform::contact finger{x * 100, y * 100, 1, flags};
            EXPECT_TRUE(platform::touch(view.window, {&finger, 1}));
            platform::run_pending();
        }
    }
    double State(size_t param = 0) { return instance.plugin->GetParamState(param); }

    TestInstance instance{"<Params>" + kGain + kGain + kGain + "</Params>"};
    TestView view{false, {400, 300}};
    InputGUI* gui;
    Knob* knobs[3];
};

TEST_F(GUIEvents, ADragIsEndless) {
    Press(110, 110);
    EXPECT_TRUE(Utils::IsCursorHidden());
    Move(110, 1);
    // The drag went up 109 pixels at two states each: 500 + 218 = 718. The cursor has then been
    // moved to (960, 540), and the next ten pixels are counted from there, which gives 738. Had
    // the jump itself been counted, the value would be far off.
    EXPECT_EQ(State(), 718);
    EXPECT_EQ(platform::cursor_position(), (platform::point{960, 540}));
    Move(960, 530);
    EXPECT_EQ(State(), 738);
    Release(960, 530);
    EXPECT_FALSE(Utils::IsCursorHidden());
    // The cursor comes back to where the press began, not to where the drag ended.
    EXPECT_EQ(platform::cursor_position(), (platform::point{110, 110}));
    EXPECT_EQ(platform::capture(), nullptr);
}

TEST_F(GUIEvents, TheCursorDoesNotCreepWithClicks) {
    for (const double scale : {1.1, 1.2, 1.25, 1.3, 1.5, 1.75}) {
        gui->SetGuiScalingFactor(scale);
        // The places stay inside knob A at each scale; at 1.5 they run from 151 to 222, while A
        // covers 150 to 225.
        for (int place = int(101 * scale); place < int(149 * scale); ++place) {
            platform::point at{place, place};
            for (int i = 0; i < 3; ++i) {
                Press(at.x, at.y);
                EXPECT_TRUE(Utils::IsCursorHidden());
                Release(at.x, at.y);
                // The next press starts where this release left the cursor, so a rounding error
                // made on each click would add up over the three rounds. One pixel in total is
                // allowed.
                at = platform::cursor_position();
            }
            EXPECT_TRUE(at.x == at.y && std::abs(at.x - place) <= 1) << scale << ": " << place;
        }
    }
}

TEST_F(GUIEvents, PlacesFollowTheSizeOfTheGUI) {
    platform::place(view.window, {0, 0, 800, 600});
    gui->SetGuiScalingFactor(2.0);
    Press(205, 290);
    Move(205, 270);
    Release(205, 270);
    // At scale 2 the 20 pixels on the screen are 10 in the GUI, hence 20 states. The cursor
    // returns to 204 and not 205, because 205 / 2 is cut to 102 before it is doubled again.
    EXPECT_EQ(State(), 520);
    EXPECT_EQ(platform::cursor_position(), (platform::point{204, 290}));
    // Reading what a control heard also empties its record, so this call clears away earlier
    // events. At scale 2, C ends at x = 500, between the two moves that follow.
    Heard(*knobs[2]);
    Move(499, 290);
    Move(501, 290);
    EXPECT_EQ(Heard(*knobs[2]), "over out ");
}

TEST_F(GUIEvents, KeysThatNobodyWantsAreTheHosts) {
    TestWindow host;
    Key(platform::keys::up);
    // With no control selected the key changes nothing; once A is selected, the same key raises it
    // by one state.
    EXPECT_EQ(State(), 500);
    gui->SelectControl(0);
    Key(platform::keys::up);
    EXPECT_EQ(State(), 501);
}

TEST_F(GUIEvents, AGUIThatIsClosedLivesUntilItsOwnClassHasDoneWithTheKey) {
    struct Own : InputGUI {
        using InputGUI::InputGUI;
        int DoKey(PluginViewManager::KCEventData*, bool& handled) override {
            // The GUI is retired in the middle of its own key handling. GetAlg is a call on this
            // same object, so it must outlive the return from DoKey; the result of PassEventToGUI
            // carries the answer out. The test has no pointer left to delete, as the GUI goes by
            // its retirement.
            Retire(); // while a menu is open
            handled = GetAlg() != nullptr;
            return 0;
        }
    };
    PluginViewManager::KCEventData key;
    EXPECT_TRUE(PassEventToGUI(nullptr, PluginViewManager::eKeyDown, &key, new Own(instance)));
}

TEST_F(GUIEvents, AWindowThatGoesEndsThePress) {
    Press(110, 110);
    Heard(*knobs[0]);
    // The button is still down here, so closing has to do what a release would have done: show the
    // cursor, give up the capture and tell the knob.
    gui->DeactivateWindow();
    EXPECT_FALSE(Utils::IsCursorHidden());
    EXPECT_EQ(platform::capture(), nullptr);
    EXPECT_EQ(Heard(*knobs[0]), "release ");
}

TEST_F(GUIEvents, ADragEndsWhenTheMouseIsTaken) {
    TestView other;
    // Platform rectangles run left, top, right, bottom, unlike those of the controls. This window
    // covers x from 500 to 700 and so lies clear of the view.
    platform::place(other.host, {500, 0, 700, 100});
    // Three ways to lose the mouse without a button going up: the foreground goes, another view
    // takes the capture, or a menu tracks the mouse.
    const std::function<void()> takers[] = {
        [] { platform::set_foreground(nullptr); }, // another program shows a message
        [&] {
            PluginViewManager::PVMSetCapture(other.view);
            PluginViewManager::PVMReleaseCapture();
        },
        [&] { // the host opens a menu
            platform::menu* const menu = platform::create_menu();
            platform::menu_choice choice;
            platform::track(menu, other.window, {}, choice);
            platform::destroy_menu(menu);
        },
    };
    for (const auto& take : takers) {
        Press(110, 110);
        Move(110, 100);
        // Drops the events of the press and the drag, so that the release found below can come
        // from the taker alone.
        Heard(*knobs[0]);
        take();
        platform::run_pending();
        EXPECT_THAT(Heard(*knobs[0]), testing::HasSubstr("release ")) << &take - takers;
        EXPECT_FALSE(Utils::IsCursorHidden());
        const double before = State();
        // The drag is over, so a further move must not change the state even though no button was
        // released.
        Move(110, 120);
        EXPECT_EQ(State(), before);
        // The first taker left no window in the foreground; the next round needs the view there
        // again.
        platform::set_foreground(view.window);
    }
}

TEST_F(GUIEvents, APressElsewhereComesAfterTheTextBox) {
    TestView other;
    platform::place(other.host, {500, 0, 700, 100});
    bool isPressed = false;
    other.handle = [&](auto type, auto*) {
        // Other events pass as handled. Just the press, by mouse or finger, is checked: by then
        // the text box must be gone from the children of the view.
        if (type != PluginViewManager::eMouseDown && type != PluginViewManager::eTouch) return true;
        isPressed = true;
        EXPECT_TRUE(platform::children(view.window).empty()) << "what opens now would keep the box waiting";
        return PluginViewManager::PVMSetCapture(other.view) == 0;
    };
    const std::function<void(platform::window*)> presses[] = {
        [](auto*) {
            platform::mouse(nullptr, platform::mouse_kind::down, {550, 50}, platform::button::left);
        },
        [&](auto*) {
            const platform::contact finger{.x = 55000, .y = 5000, .flags = platform::touch_down};
            platform::touch(other.window, {&finger, 1});
        }};
    for (const auto& press : presses) {
        scripted_user user;
        // The press is made from inside the open text box, after 3 was typed. The box has to close
        // first, and the press must then still reach the other window.
        user.type("3").run("a press elsewhere", press);
        DoubleClick(110, 110);
        // Reads the flag and resets it, so that the second round cannot pass on the press of the
        // first.
        EXPECT_TRUE(std::exchange(isPressed, false));
        EXPECT_EQ(platform::capture(), other.window);
        // Just the mouse round moves the cursor. It must stay at the new press and not be put back
        // to (110, 110), where the double click was.
        if (&press == presses) {
            EXPECT_EQ(platform::cursor_position(), (platform::point{550, 50}));
        }
        Release(550, 50);
        PluginViewManager::PVMReleaseCapture();
    }
}

TEST_F(GUIEvents, TypedValuesGoFromControlToControl) {
    scripted_user user;
    // Text 20 is state 200, as a gain has ten states to the unit. Tab enters it and goes on to C
    // past B, and Escape leaves C at 500.
    user.type("20").press(platform::keys::tab).press(platform::keys::escape);
    DoubleClick(110, 110);
    EXPECT_EQ(State(0), 200);
    EXPECT_EQ(State(2), 500);
    EXPECT_EQ(gui->Active(), "C"); // B takes no text
    EXPECT_EQ(gui->undoEvents, "C ");
}

TEST_F(GUIEvents, ATextBoxBeginsWithTheValueOfThisMoment) {
    instance.plugin->GetParam(0)->SetDisplayFunc([](double, double realWorld, KCFixedStringBase& text) {
        text.append_double_with_precision(realWorld, 0);
    });
    instance.plugin->DoIdle(0); // the next one comes too late
    // The state changes after the idle call, so the displayed text is still out of date when the
    // box opens. Enter is pressed without typing, which enters the text the box began with: 30
    // gives state 300, while the old text would give 500.
    KTBuffers* chain = instance.plugin->UpdateParamState(0, 300, false);
    gui->ExecuteAndDisposeBuffer(chain);
    instance.plugin->SetParamToUpdateFlag(0, kRefreshDisplay);
    scripted_user user;
    user.press(platform::keys::enter);
    DoubleClick(110, 110);
    EXPECT_EQ(State(), 300);
}

TEST_F(GUIEvents, ARefusedTextComesBack) {
    scripted_user user;
    // The first Enter is refused with one beep, and the box goes on within the same double click,
    // where 30 is then accepted as state 300.
    user.press(platform::keys::backspace).press(platform::keys::enter);
    user.type("30").press(platform::keys::enter);
    DoubleClick(110, 110);
    EXPECT_EQ(user.beeps, 1);
    EXPECT_EQ(State(), 300);
    EXPECT_EQ(gui->Active(), "");
}

TEST_F(GUIEvents, ADigitOpensTheTextBox) {
    gui->SetIsDirectText(true);
    Key('5');                                              // nothing is selected
    // The key that opens the box is also its first character. Key 5 and a typed 5 make 55, state
    // 550; the comma and a 5 make 0.5, state 5.
    const std::map<int, int> opened{{'5', 550}, {188, 5}}; // 188: the comma
    for (const auto& [key, state] : opened) {
        gui->SelectControl(0);
        scripted_user user;
        user.type("5").press(platform::keys::enter);
        Key(key);
        EXPECT_EQ(State(), state);
    }
    EXPECT_EQ(platform::capture(), nullptr);
    gui->SelectControl(2);
    // C is selected but hidden, so the digit must not open a box. The scripted users lived inside
    // the loop, so none is left to answer one.
    knobs[2]->Hide(); // on another page
    Key('5');
}

TEST_F(GUIEvents, ADoubleTapOpensTheTextBox) {
    scripted_user user;
    user.type("20").press(platform::keys::enter);
    Tap(110, 110);
    Heard(*knobs[0]);
    // Two pixels away from the first tap still makes a double tap.
    Tap(112, 110);
    EXPECT_EQ(State(), 200);
    EXPECT_TRUE(Heard(*knobs[0]).ends_with("release "));
    Press(110, 110);
    EXPECT_TRUE(Heard(*knobs[0]).starts_with("down ")) << "the box has swallowed the click of the tap";
    Release(110, 110);
    // B answers an ordinary drag again: ten pixels up are 20 states, from 500 to 520.
    Press(160, 110); // the mouse works again
    Move(160, 100);
    EXPECT_EQ(State(1), 520);
    Release(160, 100);
}

TEST_F(GUIEvents, ADoubleClickThatIsInterruptedOpensNone) {
    const scripted_user user;
    Press(110, 110);
    Release(110, 110);
    Mouse(platform::mouse_kind::double_click, 110, 110);
    // The foreground goes while the button of the double click is still down. A box that opened
    // after that would take the foreground back, which is why it must still be null; the scripted
    // user has no answers for one either.
    platform::set_foreground(nullptr);
    platform::run_pending();
    EXPECT_EQ(platform::foreground(), nullptr);
    platform::set_foreground(view.window);
}

TEST_F(GUIEvents, ATapWorksAToolbarButtonOnce) {
    const XML::CXMLElement list = XMLText::Element(R"(<L><ToolButton type="Switch">
        <ControlRect left="10" top="10" right="60" bottom="30"/></ToolButton></L>)");
    gui->ReadXML_ToolBarControlList(&list);
    // One tap must switch the setup once. Were it worked by the touch and again by a mouse click
    // made from it, the setup would be back at A.
    Tap(20, 20);
    EXPECT_EQ(instance.plugin->GetActiveSetup(), eSetupB);
    Tap(20, 20);
    EXPECT_EQ(instance.plugin->GetActiveSetup(), eSetupA);
    EXPECT_EQ(platform::capture(), nullptr);
}

TEST_F(GUIEvents, AHoverEndsWithTheViewOfIt) {
    gui->Move(110, 110);
    // The view is 400 wide, so x = 450 lies outside it and ends the hover. Deactivating the window
    // has to end it just the same, without a move.
    gui->Move(450, 110);
    EXPECT_EQ(Heard(*knobs[0]), "over out ");
    gui->Move(110, 110);
    gui->DeactivateWindow();
    EXPECT_EQ(Heard(*knobs[0]), "over out ");
}

TEST(GUIEventsOfAHost, TheWindowMayCloseWhileItHearsOfAChange) {
    struct Play : GUIEvents {
        Play() {
            // Set after the base constructor is done, so its own updates do not close the window.
            // From here the next such call from the host, in the middle of a gesture, does.
            instance.host.onOther = [this](const FakeHost::Entry&) {
                // The member is set to null before Retire runs, so a nested call finds nothing to
                // do and the destructor does not retire the GUI twice.
                if (gui) std::exchange(gui, nullptr)->Retire(), view.Close();
            };
        }
        // The fixture is abstract without a test body; it is needed here because a new Play is
        // made for each gesture.
        void TestBody() override {}
    };
    const std::function<void(Play&)> gestures[] = {[](Play& play) {
                                                       // The wheel turns what lies under the cursor, so the
                                                       // cursor is brought over A first.
                                                       play.Move(110, 110);
                                                       platform::wheel(nullptr, 1);
                                                   },
                                                   [](Play& play) {
                                                       play.Press(110, 110);
                                                       play.Move(110, 100);
                                                   }};
    for (const auto& gesture : gestures) {
        Play play;
        gesture(play);
        platform::run_pending();
        EXPECT_EQ(play.gui, nullptr) << &gesture - gestures;
    }
}

TEST_F(GUIEvents, TheWindowMayCloseWhileAMenuIsOpen) {
    auto& popup = gui->Add<CPopup_X>("Menu", {0, 0, 50, 50});
    gui->Register(popup, 0, {eRegisterPopUp});
    const XML::CXMLElement menu = XMLText::Element("<C><PopulateMenuFromParameter/></C>");
    popup.ReadFromXMLWithAlgSelf(&menu, instance.plugin.get());
    popup.FinishCreate();
    // The plug-in has to know the GUI under this name, or the call that disposes of it by name
    // would not find it.
    instance.plugin->SetGUIPointer("Primary", gui);
    scripted_user user;
    user.in_menu("closing the window", [this](platform::menu*) {
        // The plug-in disposes of the GUI on the next line, so the fixture must forget it first.
        gui = nullptr;
        instance.plugin->DisposeGuiAndRemoveFromMap("Primary");
        EXPECT_EQ(instance.plugin->GetGUIPtr("Primary"), nullptr);
        view.Close();
    });
    user.dismiss_menu();
    Press(10, 10);
}

TEST_F(GUIEvents, TheWindowMayCloseWhileATextBoxIsOpen) {
    scripted_user user;
    user.run("closing the window", [this](platform::window*) {
        // Retire answers false, as the text box of this GUI is still open further up the call
        // stack.
        EXPECT_FALSE(std::exchange(gui, nullptr)->Retire());
        view.Close();
    });
    Press(110, 110);
    Release(110, 110);
    Mouse(platform::mouse_kind::double_click, 110, 110);
    Release(110, 110);
    EXPECT_FALSE(Utils::IsCursorHidden());
}

} // namespace
