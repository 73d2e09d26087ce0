/*
 * Runs modal dialogs from start to answer, with a scripted user supplying the input while
 * run_dialog blocks. Each script has to be queued before the call, because control comes back to
 * the test only when the dialog has ended. The tests follow the result from the button's command
 * through end_dialog to the return value, and check what happens to the owner, to a quit request
 * and to a dialog that can't be built.
 */
#include "Platform/dialogs.h"

#include "support/ScriptedUser.h"
#include "support/TestWindow.h"

using namespace platform;

namespace {

// Tab moves through the controls in this order. The edit field, 3, has the focus first, and the
// static text is passed over.
const dialog ask{.size = {100, 50},
                 .title = "Ask",
                 .controls = {{static_class, 1, {0, 0, 100, 10}, "Name"},
                              {edit_class, 3, {0, 10, 100, 20}, "x"},
                              {button_class, 4, {0, 30, 50, 45}, "No"},
                              {button_class, 5, {50, 30, 100, 45}, "Yes", style::button_default}}};

/// Ends with the number of the button, or 2.
int Ask(window* owner, std::vector<uint32_t>* seen = nullptr) {
    // The callback copies the pointer seen, not the list, so the messages land in the caller's
    // vector.
    return run_dialog(ask, owner, [=](window* dialog, uint32_t number, uint64_t a, int64_t) {
        if (seen) seen->push_back(number);
        // int(a) is the bare id of the button only because a click leaves the upper bits at zero.
        if (number == msg::command && a >> 16 == control_clicked) end_dialog(dialog, int(a));
        return number == msg::command;
    });
}

} // namespace

TEST(Dialogs, KeysPressTheButtons) {
    scripted_user script;
    // The dialog is given the child window, yet it is the top-level window around it that gets
    // disabled and later returns to the foreground.
    TestWindow owner, view({0, 0, 50, 50}, owner, style::child | style::visible);
    set_focus(view);
    script.press(keys::enter);
    EXPECT_EQ(Ask(view), 5) << "the default one";
    script.press(keys::tab).press(keys::enter);
    EXPECT_EQ(Ask(view), 4) << "the one with the focus";
    // Backwards from the field the focus wraps round to 5 and then reaches 4.
    script.press(keys::tab, {keys::shift}).press(keys::tab, {keys::shift}).press(keys::enter);
    EXPECT_EQ(Ask(view), 4);
    script.press(keys::escape);
    EXPECT_EQ(Ask(view), 2);
    script.run("the close button", [](window* w) { post(w, msg::close); });
    EXPECT_EQ(Ask(view), 2);
    script
        .run("typing over the text",
             [&](window* w) {
                 EXPECT_FALSE(is_enabled(owner));
                 EXPECT_EQ(bounds(w).width(), 206);
                 type("new");
             })
        .run("looking",
             [](window* w) {
                 EXPECT_EQ(title(item(w, 3)), "new");
                 EXPECT_EQ(item(w, 9), nullptr);
             })
        .press(keys::enter);
    EXPECT_EQ(Ask(view), 5);
    EXPECT_TRUE(is_enabled(owner));
    EXPECT_EQ(focus(), view);
    EXPECT_EQ(foreground(), owner);
}

TEST(Dialogs, StartBeforeAllAndAnswerOnce) {
    TestWindow owner;
    std::vector<uint32_t> seen;
    // Without a script no one could press a button, and the call still returns, with 2.
    EXPECT_EQ(Ask(owner, &seen), 2) << "nobody is there";
    EXPECT_EQ(seen.front(), msg::dialog_start);
    const auto ends_twice = [](window* dialog, uint32_t, uint64_t, int64_t) {
        // The first answer counts, so the later -7 must not replace -33. Negative numbers pass
        // through unchanged.
        end_dialog(dialog, -33);
        end_dialog(dialog, -7);
        return true;
    };
    EXPECT_EQ(run_dialog(ask, nullptr, ends_twice), -33);
}

TEST(Dialogs, GoWithTheirOwnerAndWithTheProgram) {
    scripted_user script;
    auto owner = std::make_unique<TestWindow>();
    // The owner is destroyed while run_dialog is still working for it. The dialog goes too, and
    // the answer is -1, which no button gives.
    script.run("closing the host", [&](window*) { owner.reset(); });
    EXPECT_EQ(Ask(*owner), -1);
    script.run("quitting", [](window*) { post_quit(3); });
    EXPECT_EQ(Ask(nullptr), -1);
    message m;
    // The quit request ends the dialog but isn't used up by it: the loop outside still gets it,
    // with its exit code 3.
    EXPECT_FALSE(next_message(m));
    EXPECT_EQ(m.a, 3u);

    dialog broken = ask;
    // The first two controls are valid and the third is not, so the dialog fails as a whole and no
    // window of it may remain.
    broken.controls[2].kind = "NO SUCH CLASS";
    EXPECT_EQ(run_dialog(broken, nullptr, {}), -1);
    EXPECT_EQ(find_window("DIALOG", nullptr), nullptr);
}

TEST(Dialogs, ComeFromModules) {
    // Opened for its data only, which is enough to read a dialog.
    module* const m = load_module(KELVO_TEST_MODULES "/dialogs.dll", true);
    dialog entry;
    ASSERT_TRUE(read_dialog(m, 101, entry));
    EXPECT_EQ(entry.size, (extent{186, 64}));
    ASSERT_EQ(entry.controls.size(), 4u);
    EXPECT_EQ(entry.controls[2].text, "OK");
    EXPECT_EQ(entry.controls[2].style, style::button_default);
    EXPECT_EQ(entry.controls[2].place, (rect{75, 43, 125, 57}));
    EXPECT_FALSE(read_dialog(m, 102, entry));
    EXPECT_FALSE(read_dialog(m, 7, entry)) << "no dialog at all";
    unload_module(m);
}
