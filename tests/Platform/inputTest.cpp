/*
 * Feeds simulated mouse, keyboard and touch input into the queue and checks which window gets
 * which message. Input calls only queue events and run_pending delivers them, so much here depends
 * on what happens between the two: a window disabled, a capture set, a key already released.
 * Handlers set on the TestWindow look at the state during delivery, and mostly return false so
 * that the default handling follows. Key states, capture, cursor and key hook are shared by the
 * windows, so tests undo what they press or set.
 */
#include "Platform/input.h"

#include "support/TestWindow.h"

#include <gmock/gmock.h>

using namespace platform;

namespace {

// Takes each character message as one whole code point.
std::u32string Typed(const TestWindow& w) {
    std::u32string text;
    for (const auto& m : w.messages)
        if (m.number == msg::character) text += char32_t(m.a);
    return text;
}

} // namespace

TEST(Input, MouseGoesToTheInnermostWindowOrTheCapture) {
    TestWindow top({100, 100, 500, 400}), below({0, 0, 200, 200}, top, style::child | style::visible),
        field({50, 50, 80, 80}, below, style::child | style::visible);
    auto click = [&](window* w, point p) {
        for (TestWindow* each : {&top, &below, &field}) each->messages.clear();
        mouse(w, mouse_kind::down, p, button::left);
        mouse(w, mouse_kind::up, p, button::left);
        run_pending();
    };
    // Nested windows add up: (60, 70) in "below" is (10, 20) in "field", which starts at (50, 50),
    // and (160, 170) on the screen, as "top" starts at (100, 100).
    click(below, {60, 70});
    ASSERT_EQ(field.Count(msg::left_down), 1);
    EXPECT_EQ(field.Count(msg::left_up), 1);
    EXPECT_EQ(point_of(field.Last(msg::left_up).b), (point{10, 20}));
    EXPECT_EQ(cursor_position(), (point{160, 170}));

    enable(field, false);
    click(nullptr, {160, 170});
    EXPECT_EQ(below.Count(msg::left_down), 1) << "what is disabled lets the mouse through";
    enable(below, false);
    enable(top, false);
    // With all three disabled, no window is left to take the click.
    click(field, {0, 0});
    EXPECT_EQ(top.Count(msg::left_down), 0);
    for (TestWindow* each : {&top, &below, &field}) enable(*each, true);

    top.handle = [&](const TestWindow::Message& m, int64_t&) {
        if (m.number == msg::left_down) set_capture(top);
        if (m.number == msg::left_up) release_capture();
        return false;
    };
    click(top, {300, 10}); // both events wait before the first is handled
    EXPECT_EQ(top.Count(msg::left_up), 1);
    EXPECT_EQ(top.Count(msg::capture_lost), 1);
    mouse(top, mouse_kind::down, {300, 10}, button::left);
    mouse(top, mouse_kind::move, {0, 0}); // gives way to the next one
    mouse(top, mouse_kind::move, {60, -20});
    // Nothing has been delivered yet, so the press and the moves are still to come and are counted
    // after this.
    top.messages.clear();
    run_pending();
    EXPECT_EQ(top.Count(msg::mouse_move), 1);
    // The point lies above the window. It arrives, with a negative y, because the press has set
    // the capture.
    EXPECT_EQ(point_of(top.Last(msg::mouse_move).b), (point{60, -20}));
    EXPECT_TRUE(key_down(keys::left_button));
    mouse(top, mouse_kind::up, {60, -20}, button::left);
    run_pending();
    EXPECT_FALSE(key_down(keys::left_button));
}

TEST(Input, TypedTextArrivesAsKeysAndCharacters) {
    TestWindow w;
    w.messages.clear();
    type("a1.5E-3;\n\xC3\xA9\xF0\x9D\x84\x9E");
    run_pending();
    // The line feed becomes the carriage return of the Enter key, and the four-byte character
    // comes as a single message, not as two halves.
    EXPECT_EQ(Typed(w), U"a1.5E-3;\r\u00E9\U0001D11E");

    w.messages.clear();
    key(keys::control, true);
    type("v");
    key(keys::control, false);
    run_pending();
    // Control turns a letter into its control character: V is 0x56, and its lower five bits are
    // 0x16.
    EXPECT_EQ(Typed(w), U"\x16");
    EXPECT_FALSE(key_down(keys::control));

    w.messages.clear();
    key(keys::alt, true);
    key('F', true);
    key('F', false);
    key(keys::alt, false);
    key(keys::enter, true, true);
    key(keys::enter, false, true);
    run_pending();
    // Alt and F each go down and up as system keys, and neither gives a character, so the text
    // holds just the Enter.
    EXPECT_EQ(w.Count(msg::system_key_down), 2);
    EXPECT_EQ(w.Count(msg::system_key_up), 2);
    EXPECT_EQ(Typed(w), U"\r");
    // Bit 24 tells this key from the main Enter, and the third argument of key() sets it. The last
    // message is the release.
    EXPECT_TRUE(w.messages.back().b >> 24 & 1) << "the keypad's Enter";
}

TEST(Input, KeyStateBelongsToTheMessageInHand) {
    TestWindow w;
    bool shift_then = false, shift_now = true;
    w.handle = [&](const TestWindow::Message& m, int64_t&) {
        if (m.number == msg::key_down && m.a == 'X') {
            // Shift is already up when X is handled, as all four events were queued first. The
            // plain question answers for the moment X was pressed, the one with true for the
            // present.
            shift_then = key_down(keys::shift);
            shift_now = key_down(keys::shift, true);
        }
        return false;
    };
    key(keys::shift, true);
    key('X', true);
    key('X', false);
    key(keys::shift, false);
    run_pending();
    EXPECT_TRUE(shift_then);
    EXPECT_FALSE(shift_now);

    w.messages.clear();
    // The last argument gives the character that the key stands for, in place of the one its code
    // would suggest.
    key('7', true, false, '/'); // another layout than ours
    key('7', false);
    run_pending();
    EXPECT_EQ(Typed(w), U"/");

    // A hook that returns true swallows the key, so neither a message nor a character comes of it.
    // It sees key codes, hence the capital Q for a typed "q".
    set_key_hook([](int code, bool) { return code == 'Q'; });
    w.messages.clear();
    type("qr");
    run_pending();
    // Left in place, the hook would go on swallowing Q in later tests.
    set_key_hook(nullptr);
    EXPECT_EQ(Typed(w), U"r");

    key(keys::alt, true);
    run_pending();
    EXPECT_TRUE(key_down(keys::alt));
    set_foreground(nullptr);
    w.messages.clear();
    type("elsewhere");
    // No window of ours gets this release, yet the key must not seem to be held for good.
    key(keys::alt, false);
    run_pending();
    EXPECT_EQ(w.Count(msg::key_down), 0);
    EXPECT_FALSE(key_down(keys::alt)) << "released in another program";
    set_foreground(w);

    mouse(w, mouse_kind::down, {10, 10}, button::right);
    run_pending();
    mouse(nullptr, mouse_kind::up, {900, 10}, button::right); // no window is there
    // The release reached no window. After the next move the button must count as up all the same.
    mouse(w, mouse_kind::move, {10, 10});
    run_pending();
    EXPECT_FALSE(key_down(keys::right_button));
}

TEST(Input, TouchesTravelAsOneList) {
    TestWindow w;
    const contact two[] = {{.x = 1050, .y = 2000, .id = 4, .flags = touch_down}, {.x = 1, .y = 2, .id = 5}};
    EXPECT_FALSE(touch(w, two)) << "not asked for";
    register_touch(w);
    contact got[2];
    int64_t handle = 0;
    w.handle = [&](const TestWindow::Message& m, int64_t&) {
        if (m.number != msg::touch) return false;
        // Kept beyond the handler, to show afterwards that the list has been closed and can't be
        // closed again.
        handle = m.b;
        EXPECT_EQ(m.a, 2u);
        EXPECT_TRUE(touch_contacts(handle, got));
        // Returning true would leave closing the list to this handler.
        return false; // the default closes it
    };
    EXPECT_TRUE(touch(w, two));
    run_pending();
    EXPECT_EQ(got[0].x, 1050);
    EXPECT_EQ(got[1].id, 5u);
    EXPECT_FALSE(close_touch(handle));
}

TEST(Input, FingersLandWhereTheMouseCan) {
    TestWindow w;
    register_touch(w);
    std::vector<uint32_t> ids;
    w.handle = [&](const TestWindow::Message& m, int64_t&) {
        // Other messages get an empty list, so they add no ids.
        std::vector<contact> got(m.number == msg::touch ? m.a : 0);
        touch_contacts(m.b, got);
        for (const contact& finger : got) ids.push_back(finger.id);
        return false;
    };
    const auto feed = [&](std::vector<contact> fingers) {
        ids.clear();
        touch(w, fingers);
        // Delivery is left to the returned function, so that a test can change the window while
        // the touch waits. It refers to the ids of the test, not to anything local to feed, and
        // may be called after feed has returned.
        return [&] { return run_pending(), ids; };
    };
    const std::vector<uint32_t> none, first{1};
    EXPECT_EQ(feed({{.id = 1, .flags = touch_down}})(), first);
    const auto isTaken = feed({{.id = 1, .flags = touch_moved}, {.id = 2, .flags = touch_down}});
    enable(w, false);
    // Finger 1 landed while the window was enabled and is followed to its end. Finger 2 came down
    // in the same list, but counts as landing at delivery, when the window is disabled.
    EXPECT_EQ(isTaken(), first) << "a dialog has opened meanwhile";
    EXPECT_EQ(feed({{.id = 3, .flags = touch_down}})(), none);
    EXPECT_EQ(feed({{.id = 1, .flags = touch_up}})(), first);
    enable(w, true);

    mouse(w, mouse_kind::down, {5, 5}, button::left);
    feed({{.id = 1, .flags = touch_down}})();
    feed({{.id = 1, .flags = touch_up}})();
    // Messages were not cleared, so the single press is the mouse's own and no touch in the whole
    // test added another.
    EXPECT_EQ(w.Count(msg::left_down), 1) << "no click is made of a tap during a drag";
    mouse(w, mouse_kind::up, {5, 5}, button::left);
    run_pending();
}

TEST(Input, CursorsAreCheckedBeforeTheyAreTaken) {
    // 6 bytes of header, 16 for one entry and 8 for the picture. The entry gives the size of the
    // picture at 14 and its start at 18.
    std::vector<uint8_t> file(22 + 8);
    file[2] = 2; // a cursor
    file[4] = 1; // one picture
    file[14] = 8;
    file[18] = 22;
    cursor* own = load_cursor(file);
    ASSERT_NE(own, nullptr);
    // Setting a cursor returns the one before it.
    EXPECT_EQ(set_cursor(own), system_cursor(cursor_shape::arrow));
    EXPECT_EQ(shape_of(current_cursor()), cursor_shape::loaded);
    EXPECT_TRUE(drop_cursor(own));
    EXPECT_FALSE(drop_cursor(own));
    // Dropping the cursor in use brings back the arrow, so no dropped cursor stays current. The
    // system's own can't be dropped.
    EXPECT_EQ(current_cursor(), system_cursor(cursor_shape::arrow));
    EXPECT_FALSE(drop_cursor(current_cursor()));

    // 22 + 9 is 31, one more than the 30 bytes there are.
    file[14] = 9; // the picture ends behind the file
    EXPECT_EQ(load_cursor(file), nullptr);
    // 200 entries alone would take 6 + 200 * 16 = 3206 bytes.
    file[4] = 200;
    EXPECT_EQ(load_cursor(file), nullptr);
    EXPECT_EQ(load_cursor({}), nullptr);
}
