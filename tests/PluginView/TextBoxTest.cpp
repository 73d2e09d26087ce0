/*
 * Opens the modal text box over a test view while a script plays the user, then checks the text,
 * the key that is reported and the windows left behind. A Box holds the arguments for
 * ActivateTextBox, and its script has to be filled before Open, which returns once the box has
 * closed. The text stays in the Box from one opening to the next, so later expectations build on
 * earlier ones. The last test opens no box: it works out where an on-screen keyboard goes from the
 * place of the box.
 */
#include "PluginView/TextBox.h"

#include "Core/System.h"
#include "Platform/controls.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

#include <gmock/gmock.h>

using namespace PluginViewManager;
namespace keys = platform::keys;

namespace {

struct Box {
    explicit Box(const char* initial = "") : text(initial) {}

    int Open() {
        // Events of earlier openings are dropped, so that a count afterwards speaks of this
        // opening alone.
        view.events.clear();
        return ActivateTextBox(view.view, {20, 30}, size, text, &key, selectAll, allowed, most, 1.0, callback,
                               reinterpret_cast<int64_t>(this));
    }
    /// What the user's keys leave.
    std::string Type(const char* keyed) {
        // Enter comes last and closes the box, so that Open can return. Keys put into the script
        // before this call are played first, which is how a paste gets in front of the characters.
        script.type(keyed).press(keys::enter);
        EXPECT_EQ(Open(), 0);
        return text.c_str();
    }

    scripted_user script;
    TestView view;
    KCFixedString<511> text;
    KelvoTextDismissalKey key{};
    KCPoint2D<short> size{50, 20};
    bool selectAll = true;
    const char* allowed = nullptr;
    unsigned most = 0;
    int (*callback)(int64_t, void*) = nullptr;
};

// Needs an open box: the field is the view's first child window, and there is none before or
// after.
platform::window* Field(const Box& box) { return platform::children(box.view.window).at(0); }

} // namespace

TEST(TextBox, TellsWhichKeyClosedIt) {
    Box box;
    const auto close = [&](int key, std::vector<int> held = {}) {
        // Each round starts from "old", which is selected and so goes at the first character
        // typed. The e of "1.5e" is dropped because a null list takes numbers only, and Escape
        // leaves an empty text, not "old".
        box.text = "old";
        box.script.type("1.5e").press(key, held);
        EXPECT_EQ(box.Open(), 0);
        EXPECT_STREQ(box.text.c_str(), key == keys::escape ? "" : "1.5");
        EXPECT_TRUE(platform::children(box.view.window).empty());
        return int(box.key);
    };
    EXPECT_EQ(close(keys::enter), 4);
    EXPECT_EQ(close(keys::tab), 5);
    EXPECT_EQ(close(keys::tab, {keys::shift}), 6);
    EXPECT_EQ(close(keys::tab, {keys::control}), 8);
    EXPECT_EQ(close(keys::tab, {keys::shift, keys::control}), 7);
    EXPECT_EQ(close(keys::escape), 1);
    box.script.run("the keypad's Enter", [](platform::window*) { platform::key(keys::enter, true, true); });
    EXPECT_EQ(box.Open(), 0);
    EXPECT_EQ(box.key, 3);
    // The key is let go after the box has closed. Its release goes to the view's program, yet the
    // view may not hear of a key press.
    platform::key(keys::enter, false, true);
    platform::run_pending();
    EXPECT_EQ(box.view.Count(eKeyDown), 0) << "the keys were for the box";
}

TEST(TextBox, TakesAllowedCharactersOnly) {
    Box box;
    // The literal is split because the b would otherwise be read as part of the hexadecimal
    // escape.
    box.allowed = "\xC3\xA4"
                  "b";
    // The last character shares its first byte, C3, with the allowed one, so the list has to be
    // compared by whole characters and not by bytes.
    EXPECT_EQ(box.Type("\xC3\xA4"
                       "b1\xC4\xB1\xC3\xA5"),
              "\xC3\xA4"
              "b");
    // An empty list allows everything, unlike a null one.
    box.allowed = "";
    EXPECT_EQ(box.Type("any \xE2\x82\xAC"), "any \xE2\x82\xAC");
    box.allowed = nullptr;
    platform::set_clipboard("pasted");
    // Pasted letters get in although the null list would refuse them as typed keys.
    box.script.press('V', {keys::control});
    EXPECT_EQ(box.Type("7"), "pasted7");
    EXPECT_EQ(box.Type("-1,5"), "-1.5") << "and not ten times as much";
    // The selected "-1.5" is copied, cut and pasted back; the 0 then lands behind it.
    box.script.press('C', {keys::control}).press('X', {keys::control}).press('V', {keys::control});
    EXPECT_EQ(box.Type("0"), "-1.50") << "the keys of the clipboard are no characters";
    // A comma that the list itself allows stays a comma and doesn't become a point.
    box.allowed = "0123456789,. ";
    EXPECT_EQ(box.Type("1,5 2,5"), "1,5 2,5") << "a list";
}

TEST(TextBox, HoldsSoManyCharacters) {
    Box box("123");
    box.most = 3;
    // The 4 replaces the selected "123", 5 and 6 fill the box to its three characters, and 7 is
    // refused.
    EXPECT_EQ(box.Type("4567"), "456") << "the first one replaces the selection";
    box.selectAll = false;
    // With nothing selected the keys go behind "456": the first 8 finds no room, the backspace
    // takes the 6, and the second 8 fits.
    EXPECT_EQ(box.Type("8\b8"), "458");

    box.most = 0;
    // That makes 62 + 2 + 2 = 66 bytes. The 63rd is the first half of a character, so the cut
    // falls before it and 62 remain.
    box.text = std::string(62, '1').append("\xC3\xA4\xC3\xA4").c_str();
    EXPECT_EQ(box.Type(""), std::string(62, '1')) << "cut to 63 bytes, and whole characters";
    box.size = {50, 5};
    box.script.run("looking", [&](platform::window* field) {
        // The width of 50 is kept, but a height of 5 is raised to 13, from 30 to 43.
        EXPECT_EQ(platform::placement(field), (platform::rect{20, 30, 70, 43}));
    });
    box.Type("");
}

TEST(TextBox, ClicksElsewhereCloseIt) {
    Box box("1");
    PVMSetCapture(box.view.view); // as at the press that opens it
    box.script.run("a click into the field", [&](platform::window* field) {
        platform::mouse(box.view.window, platform::mouse_kind::down, {30, 35}, platform::button::left);
        platform::mouse(box.view.window, platform::mouse_kind::up, {30, 35}, platform::button::left);
        EXPECT_EQ(field, Field(box));
    });
    // Only the length is checked: the click has taken the selection away, so the 2 joins the 1, on
    // whichever side the caret stands.
    EXPECT_EQ(box.Type("2").size(), 2u);

    const TestView other;
    box.script.run("a finger that has held something elsewhere", [&](platform::window*) {
        for (const uint32_t flags : {platform::touch_moved, platform::touch_up}) {
            // These contacts move and lift without a press before them, so they must not count as
            // a click elsewhere. The box stays open and takes the 2.
            const platform::contact finger{.flags = flags};
            EXPECT_TRUE(platform::touch(other.window, {&finger, 1}));
        }
    });
    EXPECT_EQ(box.Type("2"), "2");

    // The point (1, 1) lies outside the field, which begins at (20, 30). Such a click ends the box
    // as Escape does, with key 1 and an empty text.
    box.script.click(box.view.window, {1, 1});
    EXPECT_EQ(box.Open(), 0);
    EXPECT_EQ(box.key, 1);
    EXPECT_STREQ(box.text.c_str(), "");
    EXPECT_EQ(box.view.Count(eMouseDown), 0) << "the click only closes it";
    box.script.type("9").run("quitting", [](platform::window*) {
        QuitTextBox();
        QuitTextBox(); // the second one is not for the next box
    });
    EXPECT_EQ(box.Open(), 0);
    EXPECT_EQ(box.key, 1);
    // Had the second QuitTextBox been kept, this box would close before the 3 arrives.
    EXPECT_EQ(box.Type("3"), "3");
}

TEST(TextBox, EndsWithItsViewAndWithTheProgram) {
    Box box("5");
    box.callback = [](int64_t, void* params) {
        EXPECT_TRUE(static_cast<KSActivateTextBoxParams*>(params)->activated) << "nobody is told afterwards";
        return 0;
    };
    int result = 0;
    box.view.handle = [&](KEEventTypes type, KCEventData* event) {
        event->SetModalWindowOnMouseDownFlag(true);
        // The box opens inside the handling of a mouse press, so the view is closed while its own
        // handler is still running. Open must then come back with -1.
        if (type == eMouseDown) result = box.Open();
        return true;
    };
    box.script.run("the host closing the view", [&](platform::window*) { box.view.Close(); });
    platform::send(box.view.window, platform::msg::left_double);
    EXPECT_EQ(result, -1);

    Box other;
    platform::set_user(nullptr);
    platform::set_focus(other.view.window);
    EXPECT_EQ(other.Open(), 0) << "also when nobody is there";
    EXPECT_EQ(other.key, 1);
    // The script was replaced as the user above and plays again only once it is set back.
    platform::set_user(&other.script);
    other.script.run("quitting", [](platform::window*) { platform::post_quit(3); });
    EXPECT_EQ(other.Open(), 0);
    EXPECT_EQ(other.key, 1);
    // The loop of the box must hand the quit on. The program's own loop, played here, ends on it
    // and finds the code 3.
    platform::message m;
    while (platform::next_message(m)) platform::dispatch(m);
    EXPECT_EQ(m.a, 3u);
}

TEST(TextBox, LeavesTheKeysToADialog) {
    Box box("5");
    platform::enable(box.view.host, false); // a finger may still lift there
    // The refusal comes before anything is touched: no field is made and the text stays.
    EXPECT_EQ(box.Open(), kWindowRefused);
    EXPECT_TRUE(platform::children(box.view.window).empty());
    EXPECT_STREQ(box.text.c_str(), "5");
}

TEST(TextBox, TellsTheHostWhenItOpensAndCloses) {
    // Static, because a callback that is a plain function pointer can't capture anything.
    static std::vector<KSActivateTextBoxParams> told;
    static int answer;
    Box box("5");
    box.callback = [](int64_t, void* params) {
        told.push_back(*static_cast<KSActivateTextBoxParams*>(params));
        return answer;
    };
    EXPECT_EQ(box.Type("6"), "6");
    ASSERT_EQ(told.size(), 2u);
    EXPECT_TRUE(told[0].activated);
    EXPECT_FALSE(told[1].activated);
    EXPECT_EQ(told[0].view, box.view.view);

    answer = -5;
    // An error from the opening notice becomes the result of Open. No closing notice follows, so
    // the count goes from 2 to 3 only.
    EXPECT_EQ(box.Open(), -5);
    EXPECT_STREQ(box.text.c_str(), "6");
    EXPECT_TRUE(platform::children(box.view.window).empty());
    EXPECT_EQ(told.size(), 3u);

    box.callback = [](int64_t, void* params) {
        return static_cast<KSActivateTextBoxParams*>(params)->activated ? QuitTextBox() : 0;
    };
    EXPECT_EQ(box.Open(), 0);
    EXPECT_EQ(box.key, 1) << "a host may close the box at once";
}

TEST(TextBox, LeavesRoomForTheKeyboard) {
    TestView view;
    platform::place(view.host, {100, 500, 500, 800});
    KSActivateTextBoxParams params{true, view.view, {20, 30}, {50, 20}, 1.0, view.window};
    KSKeyboardViewerParams keyboard;
    keyboard.enabled = true;
    EXPECT_EQ(GetKeyBoardParamsByTextBoxParams(params, keyboard), 0);
    // The box stands at (130, 550).
    EXPECT_EQ(keyboard.position, KCPoint2D<short>(120, 250)) << "above it";
    EXPECT_EQ(keyboard.size, KCPoint2D<short>(700, 300));
    EXPECT_TRUE(keyboard.show && keyboard.hasPosition && keyboard.hasSize && keyboard.enabled);
    // Half the scale gives 350 by 150. The box now stands at y = 50, so 150 pixels don't fit above
    // it.
    params.scale = 0.5;
    platform::place(view.host, {100, 0, 500, 300});
    GetKeyBoardParamsByTextBoxParams(params, keyboard);
    EXPECT_EQ(keyboard.position, KCPoint2D<short>(120, 50 + 20 - 23)) << "below it";
    EXPECT_EQ(keyboard.size, KCPoint2D<short>(350, 150));

    // The screens are kept and put back below, as other tests rely on them.
    const auto screens = platform::screens();
    platform::set_screens({{{0, 0, 1366, 768}, 96}, {{0, 768, 1366, 1536}, 96}});
    params.scale = 1.5;
    platform::place(view.host, {900, 1050, 1300, 1350});
    GetKeyBoardParamsByTextBoxParams(params, keyboard);
    // Its box has 332 pixels above it on the second screen, and 416 below.
    EXPECT_EQ(keyboard.position, KCPoint2D<short>(1366 - 970, 1120)) << "as large as there is room";
    // Scale 1.5 asks for 1050 by 450. Only 416 are free, so the width shrinks in proportion: 700 *
    // 416 / 300 = 970, rounded down.
    EXPECT_EQ(keyboard.size, KCPoint2D<short>(970, 416));
    platform::set_screens(screens);
    params.view = nullptr;
    EXPECT_EQ(GetKeyBoardParamsByTextBoxParams(params, keyboard), kNoView);
}
