// What the library shows on a real desktop, without a plug-in.

#include "Platform/dialogs.h"
#include "Platform/drawing.h"
#include "Platform/input.h"
#include "Platform/menus.h"
#include "Platform/tree.h"
#include "Platform/user.h"
#include "Platform/web_view.h"
#include "support/Desktop.h"
#include "support/TempFolder.h"

#include <fstream>
#include <gmock/gmock.h>
#include <thread>

#include "support/Screenshot.h"

#include <X11/XKBlib.h>
#include <poll.h>

namespace {

using platform::window;

window* OpenWindow(const char* name) {
    platform::register_class({"Test", nullptr, false});
    // The bounds are edges, not sizes: the window is 300 wide and 200 high.
    return platform::create_window({.class_name = "Test",
                                    .title = name,
                                    .style = platform::style::popup | platform::style::visible,
                                    .bounds = {100, 100, 400, 300}});
}

/// The person acts on a thread of its own, while the library waits.
class DesktopPrograms : public testing::Test {
protected:
    template <class Call> auto While(const std::string& actions, const Call& call) {
        // The call blocks this thread until the actions have ended what it shows, so they have to
        // lead to its end. The join comes before the return, so whatever the actions write, such
        // as a file, is complete for the caller.
        std::thread person([this, actions] { desktop.Do(actions); });
        const auto result = call();
        person.join();
        return result;
    }
    // Waits for the window, gives it the focus and ends with the start of a new command, so the
    // caller just appends what to do, such as "key Return".
    static std::string Window(const std::string& title) {
        return "search --sync --onlyvisible --name '^" + title + "$' windowfocus --sync; xdotool ";
    }
    /// "X", "HEIGHT" and so on of the dialog that the call shows, which Escape ends.
    template <class Call>
    int Measure(const std::string& what, const std::string& title, const Call& call,
                const std::string& before = "") {
        // xdotool writes the geometry as lines such as "X=700" into a file, which is read once the
        // dialog has ended. The added "=" makes the whole name count. Without such a line the
        // result is 0. The text in "before" joins the same command and has to end with a space.
        const std::string place = m_Folder.Text() + "/place";
        While(Window(title) + before + "getwindowfocus getwindowgeometry --shell >" + place +
                  "; xdotool key Escape",
              call);
        std::ifstream lines(place);
        for (std::string text; std::getline(lines, text);)
            if (text.starts_with(what + "=")) return std::stoi(text.substr(what.size() + 1));
        return 0;
    }
    static std::string Menu() { return "search --sync --onlyvisible --name ^Menu$; xdotool "; }

    TempFolder m_Folder;
    Desktop desktop;
    window* owner = OpenWindow("Owner");
};

TEST_F(DesktopPrograms, AskThePersonThere) {
    platform::menu* const menu = platform::create_menu();
    platform::menu* const sub = platform::create_menu();
    // Position 9 is beyond the end of these short menus, so each item is added as the last one.
    for (const char* text : {"Copy", "Paste"}) platform::insert_item(menu, 9, {.text = text});
    for (const char* text : {"Lead", "Bass"}) platform::insert_item(sub, 9, {.text = text});
    platform::insert_item(menu, 9, {.text = "Load", .sub_menu = sub});
    platform::menu_choice choice;
    const auto track = [&] { return platform::track(menu, owner, {200, 200}, choice); };
    EXPECT_FALSE(While(Menu() + "key Escape", track));
    // Three times Down reaches "Load", Right opens its menu at "Lead", and one more Down leads to
    // "Bass": position 1 in the sub-menu, counted from 0.
    EXPECT_TRUE(While(Menu() + "key Down key Down key Down key Right key Down key Return", track));
    EXPECT_EQ(choice.in, sub);
    EXPECT_EQ(choice.position, 1);
    platform::destroy_menu(menu);

    const auto ask = [&] { return platform::message_box(owner, "Delete", "Really?", true); };
    EXPECT_EQ(While(Window("Delete") + "key Return", ask), platform::answer::ok);
    EXPECT_EQ(While(Window("Delete") + "key Escape", ask), platform::answer::cancel);

    TempFolder folder;
    std::string path;
    bool chosen = false;
    platform::file_request request{
        .kind = platform::file_request::kind::save, .owner = owner, .title = "Save It"};
    request.folder = folder.Text();
    request.extension = "xps";
    request.name = "Old Name"; // typed anew, also in a full folder
    folder.Write("Old Name.xps", "");
    for (int i = 0; i < 500; ++i) folder.Write("Sound " + std::to_string(i) + ".xps", "");
    // The name is typed without its ending, and the path comes back with the extension of the
    // request.
    EXPECT_TRUE(
        While(Window("Save It") + "sleep 1 type --delay 20 'My Sound'; xdotool " + Desktop::Accept("Save It"),
              [&] { return platform::file_dialog(request, path, chosen); }));
    EXPECT_TRUE(chosen);
    EXPECT_EQ(path, folder / "My Sound.xps");

    folder.Write("My Sound.xps", "precious"); // it isn't replaced without a question, which Escape answers
    const std::string name = "type --delay 20 'My Sound'; sleep 1; xdotool key Return; sleep 1; ";
    // The first Escape answers the question about replacing, the second one leaves the dialog. The
    // call still returns true, because the dialog itself has worked; that no file was picked is
    // told by "chosen".
    EXPECT_TRUE(While(Window("Save It") + name + "xdotool key Escape; sleep 0.5; xdotool key Escape",
                      [&] { return platform::file_dialog(request, path, chosen); }));
    EXPECT_FALSE(chosen);
}

TEST_F(DesktopPrograms, OfferFilesAsOtherSystemsDo) {
    for (const char* name : {"1", "HALL.WAV", "room.wav"}) m_Folder.Write(name, "");
    const auto first = [&](const char* pattern) {
        // Nothing is selected by hand, so accepting the dialog yields the first file that the
        // pattern lets through.
        platform::file_request request{.owner = owner, .title = "Open It"};
        request.folder = m_Folder.Text();
        request.types = {{"Sounds", pattern}};
        std::string path;
        bool chosen = false;
        While(Window("Open It") + Desktop::Accept("Open It"),
              [&] { return platform::file_dialog(request, path, chosen); });
        return path;
    };
    // The pattern ignores case, or "room.wav" would come first. Below, "*.*" also has to admit a
    // name without a dot.
    EXPECT_EQ(first("*.wav"), m_Folder / "HALL.WAV");
    EXPECT_EQ(first("*.*"), m_Folder / "1");
}

TEST_F(DesktopPrograms, ShowPicturesBesideMarks) {
    platform::bitmap green{.size = {24, 24}, .pixels = std::vector<uint8_t>(24 * 24 * 4)};
    // The second byte of a pixel is its green. The others remain 0, the fourth included, and the
    // picture must be visible all the same.
    for (size_t i = 1; i < green.pixels.size(); i += 4) green.pixels[i] = 255;
    const auto look = [] { return Screenshot(100, 100, 200, 100); };
    const auto pause = [] { std::this_thread::sleep_for(std::chrono::milliseconds(300)); };
    // Taken before any menu is open: the other thread knows by it when a menu has appeared and
    // when it is gone.
    const std::vector<uint32_t> empty = look();
    const auto show = [&](bool hasMarks, platform::bitmap* picture, bool isChecked) {
        platform::menu* const menu = platform::create_menu(hasMarks);
        platform::insert_item(menu, 0, {.text = "Saw", .checked = isChecked, .picture = picture});
        std::vector<uint32_t> seen;
        // The menu blocks this thread, so another one watches the screen. It waits for a change,
        // pauses once more until the drawing is complete, keeps that picture and presses Escape
        // until the screen looks as before. "seen" is read only after the join.
        std::thread person([&] {
            while (look() == empty) pause();
            pause();
            seen = look();
            for (; look() != empty; pause()) desktop.Do("key Escape");
        });
        platform::menu_choice choice;
        platform::track(menu, owner, {100, 100}, choice);
        person.join();
        platform::destroy_menu(menu);
        return seen;
    };
    // 400 of the picture's 576 pixels are enough. The next lines demand that a mark can be seen in
    // a menu with marks, and that it leaves no trace in a menu without them.
    EXPECT_GT(std::ranges::count(show(true, &green, true), 0x00FF00u), 400);
    EXPECT_NE(show(true, nullptr, true), show(true, nullptr, false));
    EXPECT_EQ(show(false, nullptr, true), show(false, nullptr, false));
}

TEST_F(DesktopPrograms, ShowTheLibrarysDialogs) {
    const platform::dialog naming{
        .size = {186, 64},
        .title = "Name It",
        .controls = {{"STATIC", 1, {7, 7, 179, 17}, "Name"},
                     {"EDIT", 2, {7, 20, 179, 34}, "Old"},
                     {"BUTTON", 3, {75, 43, 125, 57}, "OK", platform::style::button_default},
                     {"BUTTON", 4, {129, 43, 179, 57}, "Cancel"}}};
    std::string name;
    const auto run = [&] {
        return platform::run_dialog(naming, owner, [&](window* dialog, uint32_t number, uint64_t a, int64_t) {
            if (number != platform::msg::command) return false;
            name = platform::title(platform::item(dialog, 2));
            // The low 16 bits are the control's ID. The name is read again at each command:
            // "Longer" has six letters and is cut to "Longe" in the field, which is then what the
            // command of the OK button finds there.
            if ((a & 0xFFFF) == 2 && name.size() > 5) // a limit of the library's
                platform::set_title(platform::item(dialog, 2), name.substr(0, 5).c_str());
            if ((a & 0xFFFF) == 3) platform::end_dialog(dialog, 1);
            // Escape arrives as a command of its own, not as the Cancel button 4, so the result is
            // 0.
            if (a == platform::command_cancel) platform::end_dialog(dialog, 0);
            return true;
        });
    };
    EXPECT_EQ(While(Window("Name It") + "type --delay 60 'Longer'; xdotool key Return", run), 1);
    EXPECT_EQ(name, "Longe");
    EXPECT_EQ(While(Window("Name It") + "key Escape", run), 0);
}

TEST_F(DesktopPrograms, ExchangeTexts) {
    EXPECT_EQ(platform::clipboard(), "") << "nobody has copied anything";
    const platform::dialog field{
        .size = {186, 64}, .title = "Field", .controls = {{"EDIT", 2, {7, 20, 179, 34}}}};
    std::string text;
    const auto run = [&] {
        return platform::run_dialog(field, owner, [&](window* dialog, uint32_t number, uint64_t a, int64_t) {
            if (number != platform::msg::command) return false;
            // Every command reads the field, the one of Escape included, so "text" ends up as the
            // field's last state.
            text = platform::title(platform::item(dialog, 2));
            if (a == platform::command_cancel) platform::end_dialog(dialog, 0);
            return true;
        });
    };
    platform::set_clipboard("7.5 \xC2\xB5");
    // Pastes, types behind it, then copies everything. The clipboard has to keep the text when the
    // dialog that it was copied from is closed. The sign before the "s" takes two bytes, so it
    // also shows whether UTF-8 gets through.
    While(Window("Field") + "key ctrl+v type --delay 20 s; xdotool key ctrl+a key ctrl+c key Escape", run);
    EXPECT_EQ(text, "7.5 \xC2\xB5s");
    EXPECT_EQ(platform::clipboard(), text);
}

TEST_F(DesktopPrograms, Beep) {
    Display* const display = XOpenDisplay(nullptr);
    XkbSelectEvents(display, XkbUseCoreKbd, XkbBellNotifyMask, XkbBellNotifyMask);
    // The server must know of the selection before the bell rings, or the event would be lost.
    XSync(display, False);
    platform::beep();
    pollfd bell{ConnectionNumber(display), POLLIN, 0};
    // Waiting on the connection with a limit of ten seconds lets a missing bell fail the test;
    // XNextEvent would block for good.
    EXPECT_EQ(poll(&bell, 1, 10000), 1);
    XCloseDisplay(display);
}

/// The ID of the button that ends it; 2: dismissed.
int RunChoice(window* owner) {
    const uint32_t look = platform::style::button_default;
    const platform::dialog choice{.size = {200, 90},
                                  .title = "Choice",
                                  .controls = {{"BUTTON", 11, {80, 70, 130, 85}, "Yes", look},
                                               {"BUTTON", 12, {20, 70, 70, 85}, "No", look},
                                               {"BUTTON", 13, {140, 70, 190, 85}, "Later", look}}};
    return platform::run_dialog(choice, owner, [](window* dialog, uint32_t number, uint64_t a, int64_t) {
        // Whichever button is pressed, its ID becomes the dialog's result.
        if (number == platform::msg::command) platform::end_dialog(dialog, int(a & 0xFFFF));
        return number == platform::msg::command;
    });
}

TEST_F(DesktopPrograms, PressTheFirstOfSeveralDefaultButtons) {
    // The order of the list counts, not the place: button 12 lies further left than 11.
    EXPECT_EQ(While(Window("Choice") + "key Return", [&] { return RunChoice(owner); }), 11);
}

TEST_F(DesktopPrograms, CheckBoxes) {
    const platform::dialog box{
        .size = {200, 90},
        .title = "Box",
        .controls = {{"BUTTON", 5, {0, 0, 200, 14}, "On", platform::style::button_check_box}}};
    const auto run = [&] {
        return platform::run_dialog(box, owner, [](window* dialog, uint32_t number, uint64_t a, int64_t) {
            // Commands other than the dismissal are left alone, also the one of the box itself.
            // Its state is read at the end, as the result: 1 when it is checked.
            if (number != platform::msg::command || a != platform::command_cancel) return false;
            platform::end_dialog(dialog,
                                 int(platform::word(platform::item(dialog, 5), platform::field::extra)));
            return true;
        });
    };
    EXPECT_EQ(While(Window("Box") + "key space key Escape", run), 1);
}

TEST_F(DesktopPrograms, KeepWhatIsTypedWhileTheDialogChanges) {
    const platform::dialog filter{
        .size = {200, 90},
        .title = "Filter",
        .controls = {{"EDIT", 2, {0, 0, 200, 14}}, {"STATIC", 3, {0, 20, 200, 34}, "-"}}};
    std::string text;
    const auto run = [&] {
        return platform::run_dialog(filter, owner, [&](window* dialog, uint32_t number, uint64_t a, int64_t) {
            if (number != platform::msg::command) return false;
            if (a == platform::command_cancel) platform::end_dialog(dialog, 1);
            window* const field = platform::item(dialog, 2);
            text = platform::title(field);
            // The refused sign is always the last one, since the caret is kept at the end. After
            // "t!" the field is set back to "t", and the empty selection behind it makes the "y"
            // follow there.
            if (text.ends_with('!')) { // which it refuses
                text.pop_back();
                platform::set_title(field, text.c_str());
                platform::select(field, {int(text.size()), int(text.size())});
            }
            platform::set_title(platform::item(dialog, 3), ("Found: " + text).c_str());
            // A key comes every 15 ms, and handling one takes at least 10, so keys arrive while
            // the field is being corrected. None may be lost or end up in the wrong place.
            std::this_thread::sleep_for(std::chrono::milliseconds(10)); // many are searched
            return true;
        });
    };
    While(Window("Filter") + "type --delay 15 't!yped! qu!ick!ly'; xdotool key Escape", run);
    EXPECT_EQ(text, "typed quickly");
}

TEST_F(DesktopPrograms, GrowWithTheirTexts) {
    const platform::dialog naming{
        .size = {200, 90},
        .title = "Naming",
        .controls = {{"EDIT", 2, {0, 0, 200, 14}}, {"STATIC", 3, {0, 20, 200, 34}}}};
    // The callback reads this by reference, so type() sets it before each dialog. The key it
    // presses triggers the command that fills the text, and the second of sleep gives the dialog
    // time to grow before it is measured.
    int lines = 0;
    const auto run = [&] {
        return platform::run_dialog(naming, owner, [&](window* dialog, uint32_t number, uint64_t a, int64_t) {
            if (number != platform::msg::command) return false;
            if (a == platform::command_cancel) platform::end_dialog(dialog, 1);
            std::string text;
            for (int i = 0; i < lines; ++i) text += "line\n";
            platform::set_title(platform::item(dialog, 3), text.c_str());
            return true;
        });
    };
    const auto type = [&](int count) {
        lines = count;
        return Measure("HEIGHT", "Naming", run, "key a sleep 1 ");
    };
    // Ten lines have to add more than 100 pixels.
    EXPECT_GT(type(10), type(0) + 100);
    EXPECT_LT(type(200), 750) << "as high as the screen";
}

TEST_F(DesktopPrograms, LeadFromAFieldToTheTree) {
    const platform::dialog both{
        .size = {200, 90},
        .title = "Both",
        .controls = {{"EDIT", 2, {0, 0, 200, 14}}, {platform::tree_class, 1, {0, 20, 200, 90}}}};
    std::string chosen;
    const auto lead = [](window* field, uint32_t number, uint64_t a, int64_t b, uint64_t, void* tree) {
        // The last argument is the pointer given to add_hook(), here the tree's window. Any key in
        // the field moves the focus there, and the message then goes on to the field's other
        // handlers.
        if (number == platform::msg::key_down) platform::set_focus(static_cast<window*>(tree));
        return platform::next_hook(field, number, a, b);
    };
    const auto run = [&] {
        return platform::run_dialog(both, owner, [&](window* dialog, uint32_t number, uint64_t a, int64_t) {
            window* const list = platform::item(dialog, 1);
            platform::tree* const tree = platform::tree_in(list);
            // The rows and the hook are added when the dialog starts, before a key can arrive.
            if (number == platform::msg::dialog_start) {
                for (const char* text : {"A", "B", "C"}) tree->add(tree->root, text);
                platform::add_hook(platform::item(dialog, 2), lead, 0, list);
            }
            if (number != platform::msg::command || a != platform::command_cancel) return false;
            chosen = tree->selected ? tree->selected->text : "";
            platform::end_dialog(dialog, 1);
            return true;
        });
    };
    // The first Down only has to leave the field, and the others move through the three rows. Ten
    // are more than enough, and the selection has to stop at the last row.
    While(Window("Both") + "key --repeat 10 --delay 100 Down key Escape", run);
    EXPECT_EQ(chosen, "C");
}

TEST_F(DesktopPrograms, SelectTheLastOfManyRows) {
    const platform::dialog many{
        .size = {200, 90}, .title = "Many", .controls = {{platform::tree_class, 1, {0, 0, 200, 90}}}};
    std::string chosen;
    const auto run = [&] {
        return platform::run_dialog(many, owner, [&](window* dialog, uint32_t number, uint64_t, int64_t) {
            platform::tree* const tree = platform::tree_in(platform::item(dialog, 1));
            // The rows are numbered from 0, so the last of 3000 is "2999". One press of End has to
            // select it.
            if (number == platform::msg::dialog_start)
                for (int i = 0; i < 3000; ++i) tree->add(tree->root, std::to_string(i));
            if (number != platform::msg::command) return false;
            if (tree->selected) chosen = tree->selected->text;
            platform::end_dialog(dialog, 1);
            return true;
        });
    };
    While(Window("Many") + "key End key Escape", run);
    EXPECT_EQ(chosen, "2999");
}

TEST_F(DesktopPrograms, ShowLongTextsAndPictures) {
    platform::bitmap picture{.size = {300, 200}, .pixels = std::vector<uint8_t>(300 * 200 * 4, 128)};
    const std::string line(70, 'x');
    const platform::dialog about{
        .size = {200, 90},
        .title = "About",
        .controls = {{"EDIT",
                      1,
                      {0, 0, 200, 90},
                      line + "\r\n" + line + "\r\n" + line,
                      platform::style::edit_multi_line | platform::style::edit_read_only}}};
    const auto run = [&] {
        return platform::run_dialog(about, owner, [&](window* dialog, uint32_t number, uint64_t, int64_t) {
            // The dialog gets its picture by this property. The bitmap is handed over by address,
            // so it lives outside the callback until the dialog has ended.
            if (number == platform::msg::dialog_start) platform::set_property(dialog, "picture", &picture);
            if (number == platform::msg::command) platform::end_dialog(dialog, 1);
            return number == platform::msg::command;
        });
    };
    // The picture's 200 pixels and three lines of at least 14 each make 242, more than the size in
    // the template would suggest.
    EXPECT_GT(Measure("HEIGHT", "About", run), 200 + 3 * 14);
}

TEST_F(DesktopPrograms, ShowADialogInItsPlace) {
    const platform::dialog empty{.size = {200, 90}, .title = "Placed"};
    const auto run = [&] {
        return platform::run_dialog(empty, owner, [](window* dialog, uint32_t number, uint64_t, int64_t) {
            if (number == platform::msg::dialog_start) {
                // The rectangle is empty, as the flag leaves the size alone and only the corner at
                // 700, 300 counts.
                platform::place(dialog, {700, 300, 700, 300}, platform::place_no_size);
                platform::set_property(dialog, "placed", dialog);
            }
            if (number == platform::msg::command) platform::end_dialog(dialog, 1);
            return number == platform::msg::command;
        });
    };
    EXPECT_NEAR(Measure("X", "Placed", run), 700, 10) << "a frame is around it";
}

TEST_F(DesktopPrograms, ShowLongMessages) {
    const auto ask = [&](const std::string& text) {
        return Measure("HEIGHT", "Long",
                       [&] { return platform::message_box(owner, "Long", text.c_str(), true); });
    };
    std::string lines;
    for (int i = 0; i < 200; ++i) lines += "line\n";
    EXPECT_LT(ask(lines), 750) << "the screen has its buttons, too";
    // The 600 letters have no space between them, so the text has to be broken within a word; on
    // one line they would hardly fit the screen.
    EXPECT_LT(ask(std::string(600, 'x')), 300) << "ten lines";
}

TEST_F(DesktopPrograms, AreDoneWithoutWhenTheyHang) {
    // The program that shows the dialog is stopped, not ended: its window and its connection
    // remain, but it no longer reacts. The call must still return, with 2 as for a dismissed
    // dialog, and the next dialog has to work again.
    const std::string stop = "getwindowfocus; kill -STOP $(xdotool getwindowfocus getwindowpid)";
    EXPECT_EQ(While(Window("Choice") + stop, [&] { return RunChoice(owner); }), 2);
    EXPECT_EQ(While(Window("Choice") + "key Return", [&] { return RunChoice(owner); }), 11);
}

TEST_F(DesktopPrograms, AreDoneWithoutWhenTheyDie) {
    const auto ask = [&] { return platform::message_box(owner, "Question", "?", true); };
    // This cuts the program off from the display while its question is open. It counts as a
    // cancelled one, and the second question must find a working program.
    EXPECT_EQ(While(Window("Question") + "getwindowfocus windowkill", ask), platform::answer::cancel);
    EXPECT_EQ(While(Window("Question") + "key Return", ask), platform::answer::ok);
}

TEST_F(DesktopPrograms, AreDoneWithoutWhenTheHostQuits) {
    // The timer fires while the message box waits, so the request to quit arrives within the box's
    // own loop.
    platform::set_timer(owner, 1, 300, [](window* w, uint32_t, uint64_t, uint32_t) {
        platform::kill_timer(w, 1);
        platform::post_quit(3);
    });
    EXPECT_EQ(platform::message_box(owner, "Question", "?", true), platform::answer::cancel);
    // The box may end because of the request but mustn't swallow it: this loop has to find it as
    // well, with its code 3.
    platform::message m;
    while (platform::next_message(m)) platform::dispatch(m);
    EXPECT_EQ(m.a, 3);
}

TEST_F(DesktopPrograms, AskTwoThingsAtATime) {
    platform::answer other = platform::answer::failed;
    // The second window is created, used and destroyed on its own thread. "other" is read only
    // after the join.
    std::thread second([&] {
        window* own = OpenWindow("Other");
        other = platform::message_box(own, "Second", "?", true);
        platform::destroy_window(own);
    });
    // Both windows have to appear before either is answered. The second one is answered first,
    // while the first still waits.
    const std::string answers =
        Window("First") + Window("Second") + "key Return; xdotool " + Window("First") + "key Return";
    EXPECT_EQ(While(answers, [&] { return platform::message_box(owner, "First", "?", true); }),
              platform::answer::ok);
    second.join();
    EXPECT_EQ(other, platform::answer::ok);
}

struct PageLog : platform::page_events {
    void ready() override { log.emplace_back("ready"); }
    void navigated() override { log.emplace_back("navigated"); }
    void message(const std::string& text) override { log.push_back(text); }
    // Returning true claims the key. That holds for 112, which is F1; others are logged and left
    // to the page.
    bool key(int code, bool down) override {
        if (down) log.push_back("key " + std::to_string(code));
        return code == 112;
    }
    // Events arrive while run_pending() runs, so waiting means running it. The log is never
    // emptied: a text that has come before is found at once, so each step waits for a new one.
    // "ask" is repeated in every round, for answers that change with time.
    void Await(
        const std::string& what, const std::function<void()>& ask = [] {}) {
        for (int i = 0; i < 3000 && std::ranges::find(log, what) == log.end(); ++i) {
            ask();
            platform::run_pending(10);
        }
        EXPECT_THAT(log, testing::Contains(what));
    }
    std::vector<std::string> log;
};

TEST_F(DesktopPrograms, ShowPages) {
    platform::web_engine& engine = platform::current_web_engine();
    if (!engine.available() || platform::page_in(owner)) GTEST_SKIP() << "WebKitGTK is missing";
    TempFolder folder;
    folder.Write("page.html", R"(<title>P</title><input autofocus><script>
        const tell = text => window.chrome.webview.postMessage(text);
        window.chrome.webview.addEventListener('message', event => tell('heard ' + event.data));
        document.querySelector('input').addEventListener('input', event => tell('typed ' + event.target.value));
        tell('start ' + window.first);</script>)");
    PageLog events;
    window* const host = OpenWindow("A Page");
    platform::page* const page = engine.open(host, events);
    ASSERT_NE(page, nullptr);
    // This has to come before the page is loaded, because its own script reads the variable at
    // once and would otherwise report "undefined".
    engine.at_start(page, "window.first = 1;");
    engine.navigate(page, "file://" + folder / "page.html");
    events.Await("start 1");
    events.Await("navigated");
    // An apostrophe, a line break and quotation marks: the text has to arrive unchanged on the way
    // into the page's script and back.
    engine.tell(page, "it's\n\"me\"");
    events.Await("heard it's\n\"me\"");
    engine.run(page, "tell('ran')");
    events.Await("ran");
    // F1 is claimed by the log and the letters are not, so they reach the page's field, which has
    // the focus from the start.
    desktop.Do(Window("A Page") + "key F1 type --delay 20 ab");
    events.Await("key 112");
    events.Await("typed ab");
    platform::place(host, {300, 200, 600, 500});

    // Its owner would only hide the window, which nobody shows any more.
    platform::add_hook(
        host,
        [](window* w, uint32_t number, uint64_t a, int64_t b, uint64_t, void*) {
            return number == platform::msg::close ? 0 : platform::next_hook(w, number, a, b);
        },
        0, nullptr);
    // The program that shows the pages is a child of this process. Once it is killed, the window
    // has to go, although the hook above answers the close message without passing it on.
    EXPECT_EQ(std::system(("pkill -KILL -P " + std::to_string(getpid()) + " KelvoPages").c_str()), 0);
    for (int i = 0; i < 3000 && platform::is_window(host); ++i) platform::run_pending(10);
    EXPECT_FALSE(platform::is_window(host));
    // The page is closed after its window has gone, so the call must cope with that.
    engine.close(page);
}

TEST_F(DesktopPrograms, ShowPagesWithinAWindowThatMoves) {
    platform::web_engine& engine = platform::current_web_engine();
    if (!engine.available() || platform::page_in(owner)) GTEST_SKIP() << "WebKitGTK is missing";
    m_Folder.Write("page.html", "");
    const uint32_t look = platform::style::child | platform::style::visible;
    window* const view = platform::create_window(
        {.class_name = "Test", .style = look, .bounds = {10, 10, 290, 190}, .parent = owner});
    window* const host = platform::create_window(
        {.class_name = "Test", .style = look, .bounds = {5, 5, 205, 105}, .parent = view});
    PageLog events;
    platform::page* const page = engine.open(host, events);
    engine.navigate(page, "file://" + m_Folder / "page.html");
    events.Await("navigated");
    // The page is asked in every round, since it may learn of a move only some time after it.
    const auto where = [&] {
        engine.run(page, "window.chrome.webview.postMessage(`at ${screenX} ${screenY}`)");
    };
    // The offsets add up: 100 + 10 + 5. When the owner moves to 200, 150 they make 215 and 165,
    // and with the view at 20, 30 they make 225 and 185. The page's own window keeps its place in
    // its parent throughout.
    events.Await("at 115 115", where);
    platform::place(owner, {200, 150, 500, 350});
    events.Await("at 215 165", where);
    platform::place(view, {20, 30, 300, 200});
    events.Await("at 225 185", where);
    engine.close(page);
}

TEST_F(DesktopPrograms, ShowPagesInTheScaleOfTheScreen) {
    platform::web_engine& engine = platform::current_web_engine();
    if (!engine.available() || platform::page_in(owner)) GTEST_SKIP() << "WebKitGTK is missing";
    // The screens are kept for the whole process, so the old ones are put back at the end for the
    // tests that follow.
    const std::vector<platform::screen> screens = platform::screens();
    platform::set_screens({{{0, 0, 1280, 800}, 144}});
    m_Folder.Write("page.html", "");
    PageLog events;
    platform::page* const page = engine.open(owner, events);
    engine.navigate(page, "file://" + m_Folder / "page.html");
    // At 144 dpi a unit of the page is one and a half pixels, so the owner's 300 pixels are 200
    // units.
    events.Await("200 units",
                 [&] { engine.run(page, "window.chrome.webview.postMessage(`${innerWidth} units`)"); });
    engine.close(page);
    platform::set_screens(screens);
}

TEST_F(DesktopPrograms, ShowPagesWhoseLinksOpenOtherPrograms) {
    platform::web_engine& engine = platform::current_web_engine();
    if (!engine.available() || platform::page_in(owner)) GTEST_SKIP() << "WebKitGTK is missing";
    // In place of a browser or a mail program, this script appends the address it is given to a
    // file, which then lists them in the order of opening.
    const std::string script = m_Folder.Write("open.sh", "echo $2 >>$1").GetNativePathString().c_str();
    m_Folder.Write("applications/open.desktop", "[Desktop Entry]\nType=Application\nName=Open\nExec=sh " +
                                                    script + " " + m_Folder / "opened" + " %u\n");
    m_Folder.Write("applications/mimeapps.list",
                   "[Default Applications]\nx-scheme-handler/https=open.desktop\n"
                   "x-scheme-handler/mailto=open.desktop\n");
    // The desktop looks for its programs and their file types in this folder. It is set before the
    // page is opened, so a process started for it inherits the variable.
    const ScopedEnvironment data("XDG_DATA_HOME", m_Folder.Text().c_str());
    // Two links of 50 pixels each, one below the other. The script also tries to open two
    // addresses by itself, without a click; these must not turn up in the list.
    m_Folder.Write("page.html", R"(<style>a { position: fixed; left: 0; width: 100%; height: 50px }</style>
        <a style="top: 0" target="_blank" href="https://a.invalid/">A</a>
        <a style="top: 50px" href="mailto:b@a.invalid">B</a>
        <script>open('https://c.invalid/'); location = 'mailto:d@a.invalid';</script>)");
    PageLog events;
    platform::page* const page = engine.open(owner, events);
    engine.navigate(page, "file://" + m_Folder / "page.html");
    events.Await("navigated");
    const auto await = [&](const std::string& links) {
        // Waits until the file is exactly as expected. The check after it shows the difference if
        // an address is missing or one too many.
        for (int i = 0; i < 1000 && m_Folder.Read("opened") != links; ++i) platform::run_pending(10);
        EXPECT_EQ(m_Folder.Read("opened"), links) << "only what the user clicks";
    };
    desktop.Do("search --sync --onlyvisible --name '^Owner$' mousemove --window %1 50 20 click 1");
    await("https://a.invalid/\n");
    desktop.Do("search --onlyvisible --name '^Owner$' mousemove --window %1 50 70 click 1");
    await("https://a.invalid/\nmailto:b@a.invalid\n");
    // A link that opens elsewhere mustn't replace the page, so its first loading remains the only
    // one.
    EXPECT_EQ(std::ranges::count(events.log, "navigated"), 1) << "the page stays";
    engine.close(page);
}

} // namespace
