/*
 * Drives edit, button and static controls with simulated keys and mouse events, then compares
 * their text, selection, state and the messages their parent received. Control is both the parent
 * window and the helper: it creates one focused child, and its Type and Press queue input and
 * handle it before returning. Clipboard, focus and mouse capture lie outside the fixture, so the
 * order of steps within a test matters, and many expectations build on the text left by the line
 * before.
 */
#include "Platform/controls.h"

#include "Platform/input.h"
#include "support/TestWindow.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

// The parent is a TestWindow, so the commands that the child sends can be counted with Count and
// read with Last.
struct Control : TestWindow {
    Control(const char* kind, const char* text, uint32_t look = 0) {
        window_options options{.class_name = kind, .title = text};
        options.style = style::child | style::visible | look;
        options.bounds = {10, 10, 210, 30};
        options.parent = *this;
        options.id = 7;
        control = create_window(options);
        // Typed text and keys name no window, so without the focus they would not reach the
        // control.
        set_focus(control);
    }
    std::string Type(const char* text) {
        platform::type(text);
        run_pending();
        return title(control);
    }
    // Held keys go down before the key and up after it, as on a real keyboard. They must be
    // released here, or the next Press would still see Shift or Control.
    void Press(int key, std::vector<int> held = {}) {
        for (int k : held) platform::key(k, true);
        platform::key(key, true);
        platform::key(key, false);
        for (int k : held) platform::key(k, false);
        run_pending();
    }

    platform::window* control;
};

} // namespace

TEST(Controls, TextFieldsAreEditedAtTheCaret) {
    Control field(edit_class, "\xC3\xA4"
                              "bc");
    // Positions count characters, not bytes: the first letter takes two bytes, and 1 is the place
    // behind it, not its middle.
    select(field.control, {1, 1});
    EXPECT_EQ(field.Type("12"), "\xC3\xA4"
                                "12bc");
    EXPECT_EQ(field.Count(msg::command), 2);
    // The lower 16 bits carry the id of the control, 7, and the bits above them say what happened.
    EXPECT_EQ(field.Last(msg::command).a, 7u | control_changed << 16);
    field.Press(keys::home);
    // One step to the right selects the whole two-byte letter, and the typed character then
    // replaces it.
    field.Press(keys::right, {keys::shift});
    EXPECT_EQ(field.Type("\xE2\x82\xAC"), "\xE2\x82\xAC"
                                          "12bc");
    field.Press(keys::end);
    EXPECT_EQ(field.Type("\b\b"), "\xE2\x82\xAC"
                                  "12");
    field.Press(keys::left, {keys::shift});
    field.Press('X', {keys::control});
    EXPECT_EQ(clipboard(), "2");
    field.Press(keys::home);
    field.Press(keys::del);
    // Cutting "2" left the euro sign and "1". Home and Delete take away the sign, so pasting at
    // the start gives "21".
    field.Press('V', {keys::control});
    EXPECT_EQ(title(field.control), "21");
    field.Press('A', {keys::control});
    EXPECT_EQ(selection(field.control), (text_range{0, 2}));
    set_clipboard("");
    field.Press('V', {keys::control});
    EXPECT_EQ(title(field.control), "21") << "there is nothing to paste";
    set_title(field.control, "z");
    // Everything was selected, 0 to 2. The new text has one character, so the end of the selection
    // moves back to 1.
    EXPECT_EQ(selection(field.control), (text_range{0, 1})) << "no further than the text";
    // The first backspace removes the selected "z", the second finds an empty field and must do no
    // harm.
    EXPECT_EQ(field.Type("\b\b"), "");
    field.Type("3");
    field.Press(keys::home, {keys::shift});
    // Control+Insert copies, Shift+Insert pastes and Shift+Delete cuts, like the letters C, V and
    // X with Control.
    field.Press(keys::insert, {keys::control});
    field.Press(keys::end);
    field.Press(keys::insert, {keys::shift});
    EXPECT_EQ(title(field.control), "33");
    field.Press(keys::home, {keys::shift});
    field.Press(keys::del, {keys::shift});
    EXPECT_EQ(clipboard(), "33");
}

TEST(Controls, TheMouseSelectsText) {
    Control field(edit_class, "iiiiiiii", style::edit_read_only);
    // Eight narrow letters end well before x = 199, so a drag that far selects up to 8, the end of
    // the text.
    mouse(field.control, mouse_kind::down, {0, 5}, button::left);
    mouse(field.control, mouse_kind::move, {199, 5});
    mouse(field.control, mouse_kind::up, {199, 5}, button::left);
    run_pending();
    EXPECT_EQ(selection(field.control), (text_range{0, 8}));
    EXPECT_EQ(capture(), nullptr);
    EXPECT_EQ(field.Type("x\b"), "iiiiiiii") << "it can only be read";
}

TEST(Controls, TheCaretStaysInSight) {
    constexpr int32_t length = 200'000; // a click that measured each character would take minutes
    Control field(edit_class, std::string(length, 'm').c_str());
    EXPECT_EQ(place_of(field.control, 0), 0);
    field.Press(keys::end);
    const int32_t first = place_of(field.control, 0);
    EXPECT_LT(first, -200);
    mouse(field.control, mouse_kind::down, {100, 5}, button::left);
    mouse(field.control, mouse_kind::up, {100, 5}, button::left);
    run_pending();
    EXPECT_GT(selection(field.control).to, length - 50);
    EXPECT_EQ(place_of(field.control, 0), first) << "it stands still below the mouse";
    field.Press(keys::home);
    EXPECT_EQ(place_of(field.control, 0), 0);
}

TEST(Controls, ButtonsAreClicked) {
    Control box(button_class, "On", style::button_check_box);
    // Returns the check state after a press inside the box and a release at the given point.
    const auto click_at = [&](point up) {
        mouse(box.control, mouse_kind::down, {5, 5}, button::left);
        mouse(box.control, mouse_kind::up, up, button::left);
        run_pending();
        return word(box.control, field::extra);
    };
    EXPECT_EQ(click_at({6, 6}), 1u);
    // The box is 20 high, so y = 60 lies below it and the state stays at 1 instead of changing
    // back.
    EXPECT_EQ(click_at({6, 60}), 1u) << "released outside";
    EXPECT_EQ(box.Last(msg::command).a, 7u);
    box.Type(" ");
    EXPECT_EQ(word(box.control, field::extra), 0u);
    enable(box.control, false);
    click(box.control);
    // One command came from the first click and one from the space bar. The release outside and
    // the click on the disabled box add none.
    EXPECT_EQ(box.Count(msg::command), 2);

    Control text(static_class, "Behind me");
    mouse(text.control, mouse_kind::down, {5, 6}, button::left);
    mouse(text.control, mouse_kind::up, {5, 6}, button::left);
    run_pending();
    // Static text lets the mouse through to its parent. The child starts at (10, 10), so its point
    // (5, 6) arrives as (15, 16).
    EXPECT_EQ(point_of(text.Last(msg::left_down).b), (point{15, 16}));
}
