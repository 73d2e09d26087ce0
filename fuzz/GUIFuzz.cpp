/*
 * Plays an input as a session of a user with two plug-in windows and then checks that nothing is
 * left hanging. KCPlay draws the description and the skins from the head of the input, and then
 * Go() reads one KSMoment after another, lets Do() carry it out and runs the pending events.
 * KCPlay is also the platform's user: an open menu, a message or a modal window calls back into it
 * and takes its answer from the same bytes, so moments can nest. At the end the buttons and
 * fingers are let go, the checks run, and the windows close.
 */
#include "FuzzFolder.h"
#include "FuzzHand.h"
#include "Platform/menus.h"
#include "Platform/user.h"
#include "PluginView/Dialogs.h"
#include "support/TestClock.h"

#include <optional>

using namespace platform;

namespace {

/// What happens next: four bytes of the input.
struct KSMoment {
    // The numeric values count: the constructor takes a byte's remainder by 16 as the action, and
    // kNames is indexed with it. A change to this list must be made in kNames too, and more than
    // 16 entries would need another split of the byte.
    enum KEAction {
        eMove,
        eClick, ///< down with the left button; in a menu or before a question: the answer
        eLetGo,
        eDoubleClick,
        eOtherButton,
        eWheel,
        eKey,
        eHoldKey, ///< Shift, Ctrl or Alt
        eFingerDown,
        eFingerMoves,
        eFingerUp,
        eFront,  ///< another window, or another program
        eWindow, ///< closes or opens, or its plug-in is removed
        eHost,   ///< the host or the plug-in changes something
        eCommand,
        eAnswer, ///< to the next thing that the host hears: a command
    };
    KEAction action;
    int variant; ///< 0 to 15
    int x, y, more;

    static constexpr const char* kNames[] = {"move",         "click",        "let go",    "double click",
                                             "other button", "wheel",        "key",       "hold key",
                                             "finger down",  "finger moves", "finger up", "front",
                                             "window",       "host",         "command",   "answer"};

    explicit KSMoment(KCBytes& bytes) {
        // The byte 53 gives 53 % 16 = 5, the wheel, and the variant 53 / 16 = 3.
        const int first = bytes.Next();
        action = KEAction(first % 16);
        variant = first / 16;
        x = bytes.Next();
        y = bytes.Next();
        more = bytes.Next();
        Say("%s %d (%d, %d) %d\n", kNames[action], variant, x, y, more);
    }
};

/// A user with two plug-ins side by side, and his host.
class KCPlay : public user {
public:
    // The members' order of declaration decides how the input is read: the description first, then
    // the skins. The windows come next and are already open when the body runs.
    explicit KCPlay(KCBytes& bytes)
        : m_Bytes(bytes), m_Description(FuzzSynth::Description(bytes)), m_Skins(FuzzSynth::Skins(bytes)) {
        Say("%s\n%s\n", m_Description.c_str(), m_Skins.c_str());
        set_user(this);
        // Cursor and foreground window belong to the platform and not to this object, so they are
        // set to a fixed start that doesn't depend on the input before.
        move_cursor({});
        set_foreground(m_Windows[0].GetHost());
        for (FuzzWindow& window : m_Windows) window.onHeard = [&] { Answer(window); };
    }
    ~KCPlay() override { set_user(nullptr); }

    void Go() {
        while (!m_Bytes.IsAtEnd()) {
            Do(KSMoment(m_Bytes));
            run_pending();
        }
        // A command still waiting here would be triggered by the releases that follow, and might
        // close a window before it is checked.
        m_Answer = {};
        m_Hand.LetGoOfAll();
        run_pending();
        m_Clock.Advance(2000); // the system makes a click of a tap
        Expect(!capture(), "nobody has the mouse");
        Expect(cursor_count(0) == 0, "the cursor shows");
        for (FuzzWindow& window : m_Windows) {
            // Tested once before and once after closing, since CheckKnob() touches and releases a
            // control in between and closing must not leave one touched either.
            Expect(!window.IsHeld(), "the host has heard of each release");
            CheckKnob(window);
            window.Close();
            Expect(!window.IsHeld(), "the host has heard of each release of a closed window");
        }
    }

private:
    void Do(const KSMoment& now) {
        // Time moves by 0 to 1020 before the action. Clicks, taps and timers therefore see gaps
        // that the input decides, not the speed of the machine.
        m_Clock.Advance(now.more * 4);
        // The lowest bit of the variant chooses the window, which is why the cases below look at
        // the bits from 2 up for what else they need. The finger comes from the same number.
        FuzzWindow& window = m_Windows[size_t(now.variant % 2)];
        const uint32_t finger = uint32_t(now.variant) % FuzzHand::kNumFingers;
        switch (now.action) {
        case KSMoment::eMove: move_cursor(Place(now)); break;
        case KSMoment::eClick: m_Hand.Press(button::left, Place(now)); break;
        case KSMoment::eDoubleClick: m_Hand.Press(button::left, Place(now), mouse_kind::double_click); break;
        case KSMoment::eLetGo: m_Hand.LetGo(button::left, Place(now)); break;
        case KSMoment::eOtherButton: {
            // Bit 2 chooses between the middle and the right button, bit 1 between letting go and
            // pressing.
            const button other = now.variant & 2 ? button::middle : button::right;
            now.variant & 1 ? m_Hand.LetGo(other, Place(now)) : m_Hand.Press(other, Place(now));
            break;
        }
        // Shifts the byte to -128 to 127, so the wheel turns both ways.
        case KSMoment::eWheel: wheel(nullptr, now.x - 128); break;
        case KSMoment::eKey: m_Hand.Type(now.x); break;
        case KSMoment::eHoldKey: m_Hand.Hold(now.x, now.variant & 1); break;
        case KSMoment::eFingerDown: m_Hand.Touch(finger, touch_down, Place(now)); break;
        case KSMoment::eFingerMoves: m_Hand.Touch(finger, touch_moved, Place(now)); break;
        case KSMoment::eFingerUp: m_Hand.Touch(finger, touch_up, Place(now)); break;
        case KSMoment::eFront: set_foreground(now.variant & 2 ? window.GetHost() : nullptr); break;
        case KSMoment::eWindow:
            // Bit 2 wins over bit 4, and bit 8 counts only when both are clear. Variant 3 opens
            // the second window, 4 removes the first plug-in, and 8 closes the first window by
            // destroying the host's window first.
            if (now.variant & 2)
                window.Open();
            else if (now.variant & 4)
                window.Remove();
            else
                window.Close(now.variant & 8);
            break;
        case KSMoment::eHost: Change(window, now); break;
        case KSMoment::eCommand: Command(window, now.x, now.y); break;
        case KSMoment::eAnswer: m_Answer = now; break;
        }
        // Idling after just some of the moments also lets several events pile up without a redraw
        // between them.
        if (now.more % 2)
            for (FuzzWindow& each : m_Windows) each.Idle();
    }

    /// On the screen: in one of the windows or not far from them, or close to the middle of a control.
    point Place(const KSMoment& now) const {
        // The upper half of the variants aims at something that shows, which random coordinates
        // would seldom hit. With no targets, as when that window is closed, it falls through to
        // the plain position.
        if (now.variant >= 8) {
            const std::vector<point> targets = m_Windows[size_t(now.y % 2)].GetTargets();
            if (!targets.empty()) {
                const point target = targets[size_t(now.x) % targets.size()];
                const bool moves = now.action == KSMoment::eMove || now.action == KSMoment::eFingerMoves;
                // The upper four bits of y shift the point by -8 to 7, and eight times as far for
                // a move, so that drags cover a distance. For y = 192 that is 192 / 16 - 8 = 4, or
                // 32 for a move.
                return {target.x, target.y + (now.y / 16 - 8) * (moves ? 8 : 1)};
            }
        }
        // Stretches a byte to 0 to 828 across and 0 to 306 down. The two windows cover 800 by 300,
        // so some points fall just outside.
        return {now.x * 13 / 4, now.y * 6 / 5};
    }

    /// What needs no window.
    void Change(FuzzWindow& window, const KSMoment& now) {
        if (!window.GetPlugin()) return;
        TestPlugin& plugin = *window.GetPlugin();
        const auto setup = plugin.GetActiveSetup();
        // Drops the bit that chose the window, which leaves 0 to 7.
        switch (now.variant / 2) {
        case 0: plugin.SetControllerValue(unsigned(now.x % 6), now.y * 4); break;
        case 1: {
            KTBuffers* chain = plugin.UpdateParamState(size_t(now.x % 6), now.y * 4, true);
            plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
            break;
        }
        case 2: plugin.ToggleActiveSetup(eSetupActive); break;
        case 3: plugin.GetParam(FuzzSynth::kMode)->UpdateDisabledMode(now.x % 2, setup); break;
        case 4: plugin.CopySetup(); break;
        case 5: DropFile(Place(now)); break;
        case 6: ShowDialog(window); break;
        default: plugin.RefreshAllParams(); break;
        }
    }
    static void ShowDialog(const FuzzWindow& window) {
        PluginViewManager::KCMessageBoxCreateOptions options;
        options.view = window.GetView();
        options.okText = "OK";
        PluginViewManager::DisplayMessageBox(options);
    }
    void DropFile(point at) {
        if (m_Hand.IsPressing()) return; // another program had the mouse until now
        window* const over = window_at(at);
        FORMATETC kind{clip::files};
        STGMEDIUM medium{medium_kind::memory, list_of_files("/dev/null/file.wav")};
        IDataObject* data = nullptr;
        // Nothing is dropped where there is no window or no data object could be made; a result
        // other than 0 counts as failure.
        if (!over || PluginViewManager::CreateDataObject(&kind, &medium, 1, &data) != 0) return;
        enter(over, *data, at);
        drop(over, at);
        // Gives up the reference that this function got, after the drop has finished with the
        // data.
        data->release();
    }
    /// To its GUI, if there is one; the host may give it while it hears of something.
    void Command(FuzzWindow& window, int which, int how) {
        X_CStandardGUI_SubViews* const gui = window.GetGUI();
        if (!gui) return;
        switch (which % 8) {
        case 0: window.Close(how % 2); break;
        // Goes up to 4, while the controls name pages up to 3, so a page without any control of
        // its own is also asked for.
        case 1: gui->SwitchPages(how % 5); break;
        case 2: gui->UpdateSkin(how % 2 ? "Dark" : "Default"); break;
        case 3: gui->System_ExecuteUndo(1); break;
        case 4: gui->System_ExecuteRedo(1); break;
        case 5: gui->AddSubViewControls({size_t(how % 2)}); break;
        case 6: gui->RemoveSubViewControls({size_t(how % 2)}); break;
        // Two bits choose the old and the new sub-view separately, so one may be replaced by
        // itself. For 2 it is "One" by "Two".
        case 7: gui->ReplaceSubView({size_t(how % 2)}, {size_t(how / 2 % 2)}); break;
        }
    }
    void Answer(FuzzWindow& window) {
        // The answer is taken out before it is carried out. The command may itself make the host
        // hear something, and would otherwise start again from there. An odd variant names the
        // window by its next bit, so 3 means the second; an even one means the window that was
        // heard.
        if (const auto answer = std::exchange(m_Answer, {}))
            Command(answer->variant & 1 ? m_Windows[answer->variant / 2 % 2] : window, answer->x, answer->y);
    }

    /// What the user does while something asks him, up to a click or a key that answers it. Null: he leaves.
    std::optional<KSMoment> AwaitAnswer() {
        // Other actions are carried out while the question stays open, so the window beneath may
        // be closed or another menu opened. The loop ends at the latest with the input.
        while (!m_Bytes.IsAtEnd()) {
            const KSMoment now(m_Bytes);
            if (now.action == KSMoment::eClick || now.action == KSMoment::eKey) return now;
            Do(now);
            run_pending();
        }
        return {};
    }
    bool choose(menu* menu, point, menu_choice& choice) override {
        Say("  a menu opens\n");
        while (const int count = count_items(menu)) {
            const auto answer = AwaitAnswer();
            // The menu may have changed while the user made up his mind. If the number of items
            // differs, the position can no longer be trusted to exist and the choice is dropped.
            if (!answer || answer->action != KSMoment::eClick || count != count_items(menu)) return false;
            choice = {menu, answer->y % count};
            menu_item item;
            read_item(menu, choice.position, item);
            if (!item.sub_menu) return true;
            // An item with a sub-menu is no answer yet; the next click chooses within that one,
            // until an item without a sub-menu ends the descent.
            menu = item.sub_menu;
        }
        return false;
    }
    answer message(const message_request& request) override {
        Say("  a message: %s\n", request.text.c_str());
        const auto given = AwaitAnswer();
        return given && given->action == KSMoment::eClick ? answer::ok : answer::cancel;
    }
    answer file(const file_request& request, std::string& path) override {
        // /dev/null is not a directory, so nothing can be created or opened under this path.
        path = "/dev/null/" + request.name;
        return message({});
    }
    void act(window* modal) override {
        Say("  %s waits\n", class_name(modal).c_str());
        // With input left, a waiting modal window gets one more moment. Without any, everything
        // held is let go and the platform's own default user takes over, so that the wait can end.
        if (m_Bytes.IsAtEnd()) {
            m_Hand.LetGoOfAll();
            user::act(modal);
        } else {
            Do(KSMoment(m_Bytes));
        }
        post(nullptr, msg::first_private); // no need to wait
    }

    /// The knob that no other control covers follows the mouse, an arrow key, the wheel and a finger.
    static void CheckKnob(FuzzWindow& window) {
        if (!window.GetGUI()) return;
        platform::window* const view = window.GetNative();
        const TestPlugin& plugin = *window.GetPlugin();
        const double scale = window.GetGUI()->GetGuiScalingFactor();
        // The fixed knob spans 360 to 390 and 260 to 290, so its middle is (375, 275). The
        // argument counts upwards: place(20) is 20 units above the middle.
        const auto place = [scale](int y) { return point{int(375 * scale), int((275 - y) * scale)}; };
        const auto check = [&](const char* what, const auto& turn) {
            const double before = plugin.GetParamState(FuzzSynth::kDrag);
            // Turns away from the nearer end of the range, so that a value already at its limit
            // doesn't hide a working control.
            turn(before > 500 ? -1 : 1);
            run_pending();
            Expect(plugin.GetParamState(FuzzSynth::kDrag) != before, "%s", what);
            Expect(!window.IsHeld(), "the host hears of a release");
        };
        // Presses at the middle, moves 20 units and lets go there. The control must be touched
        // after the first two steps and released after the third, hence `step < 2`.
        const auto drag = [&](int way, const auto& hand) {
            for (int step = 0; step < 3; ++step) {
                hand(step, place(step == 0 ? 0 : 20 * way));
                run_pending();
                Expect(window.IsHeld() == (step < 2), "the host hears of a drag's touch and release");
            }
        };
        // Clicks at (375, 200), above the knob and right of where the input's controls can reach,
        // and below the sub-views.
        for (const mouse_kind kind : {mouse_kind::down, mouse_kind::up}) // no other one is selected with it
            mouse(view, kind, place(75), button::left);
        run_pending();
        check("the mouse drags", [&](int way) {
            drag(way, [&](int step, point at) {
                constexpr mouse_kind kKinds[] = {mouse_kind::down, mouse_kind::move, mouse_kind::up};
                mouse(view, kKinds[step], at, step == 1 ? button::none : button::left);
            });
        });
        check("an arrow key works", [](int way) {
            key(way > 0 ? keys::up : keys::down, true);
            key(way > 0 ? keys::up : keys::down, false);
        });
        check("the wheel turns", [&](int way) {
            mouse(view, mouse_kind::move, place(0));
            wheel(view, way);
        });
        check("a finger drags", [&](int way) {
            drag(way, [&](int step, point at) {
                constexpr uint32_t kChanges[] = {touch_down | touch_primary, touch_moved, touch_up};
                to_screen(view, at);
                // Contact positions are in hundredths of a pixel. The id kNumFingers is one past
                // those that Do() uses, so this finger can't be mistaken for one of the input's.
                const contact finger{at.x * 100, at.y * 100, FuzzHand::kNumFingers, kChanges[step]};
                touch(view, {&finger, 1});
            });
        });
    }

    // Declared first, so that the test's clock exists before the windows open and outlives them.
    TestClock m_Clock;
    KCBytes& m_Bytes;
    const std::string m_Description, m_Skins;
    std::array<FuzzWindow, 2> m_Windows{FuzzWindow{m_Description, m_Skins, 0},
                                        FuzzWindow{m_Description, m_Skins, FuzzWindow::kWidth}};
    FuzzHand m_Hand;
    std::optional<KSMoment> m_Answer;
};

} // namespace

/// Two plug-ins' windows side by side, and whatever their user and their host may do with them.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Keeps a run short: 2000 bytes make fewer than 500 moments.
    if (size > 2000) return 0;
    BeginFuzzHome();
    KCBytes bytes(data, size);
    KCPlay(bytes).Go();
    return 0;
}
