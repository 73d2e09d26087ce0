#include "Platform/user.h"

#include "Platform/errors.h"
#include "support/ScriptedUser.h"
#include "support/TestWindow.h"

#include <chrono>
#include <thread>

using namespace platform;

namespace {

/// A modal window as a dialog has it: ends on Escape and Return.
std::u32string Edit(window* owner) {
    TestWindow w({0, 0, 100, 20}, owner);
    std::u32string text;
    bool open = true;
    w.handle = [&](const TestWindow::Message& m, int64_t&) {
        if (m.number != msg::character) return false;
        if (m.a == 27 || m.a == 13)
            open = false;
        else
            text += char32_t(m.a);
        return true;
    };
    const modal running(w);
    for (message m; open && next_message(m);) {
        translate(m);
        dispatch(m);
    }
    return text;
}

} // namespace

TEST(User, DismissesEverythingWhenNobodyIsThere) {
    TestWindow owner({0, 0, 100, 100}, nullptr, 0);
    EXPECT_EQ(message_box(owner, "Title", "Text", false), answer::ok);
    EXPECT_EQ(message_box(nullptr, "Title", "Text", true), answer::cancel);
    std::string path = "kept";
    bool chosen = true;
    EXPECT_TRUE(file_dialog({}, path, chosen));
    EXPECT_FALSE(chosen);
    EXPECT_EQ(path, "kept");
    EXPECT_EQ(Edit(owner), U"");
    set_foreground(nullptr); // also while another program is in front
    EXPECT_EQ(Edit(owner), U"");
    set_foreground(owner);
}

TEST(User, ActsWhileAModalWindowWaits) {
    scripted_user script;
    TestWindow owner, other;
    set_focus(owner);
    script.type("12.5")
        .press(keys::enter)
        .reply(answer::ok)
        .choose_file("/a.xps")
        .type("x")
        .press(keys::escape);
    EXPECT_EQ(Edit(owner), U"12.5");
    owner.messages.clear();
    EXPECT_EQ(message_box(owner, "Title", "Sure?", true), answer::ok);
    EXPECT_EQ(script.messages.back().text, "Sure?");
    EXPECT_EQ(owner.Count(msg::enable), 2) << "off and on again";
    EXPECT_EQ(focus(), owner);

    std::string path;
    bool chosen = false;
    EXPECT_TRUE(file_dialog({.title = "Open"}, path, chosen));
    EXPECT_EQ(path, "/a.xps");
    EXPECT_EQ(Edit(owner), U"x");

    enable(other, false);
    {
        const others_disabled quiet;
        EXPECT_FALSE(is_enabled(owner));
    }
    EXPECT_TRUE(is_enabled(owner));
    EXPECT_FALSE(is_enabled(other)) << "it was disabled before";
}

TEST(User, IsHeardWhileWindowsAreSlow) {
    const auto tick = [](window*, uint32_t, uint64_t, uint32_t) {
        std::this_thread::sleep_for(std::chrono::milliseconds(6));
    };
    TestWindow owner, other;
    rect part;
    for (window* w : {owner.window, other.window}) set_timer(w, 1, 10, tick); // more than they have time for
    other.handle = [&](const TestWindow::Message& m, int64_t&) { // and one that is painted all the time
        if (m.number == msg::paint) begin_paint(other, part), invalidate(other);
        return m.number == msg::paint;
    };
    invalidate(other);
    run_pending();
    scripted_user script;
    script.type("12.5").press(keys::enter);
    EXPECT_EQ(Edit(owner), U"12.5");
}
