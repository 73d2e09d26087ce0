/*
 * Checks a window class and the platform layer beneath it against a real X server: drawing, focus,
 * keys, the mouse, cursors and monitors. xdotool plays the person, and a second X connection plays
 * the program that a plug-in's window is embedded in. The windows live on the test's own thread,
 * so they react when the test runs their pending messages, mostly while it waits for a condition.
 * What the server or the other connection then reports is compared with what was expected.
 */
#include "support/Desktop.h"

#include <PluginView/PluginView.h>
#include <PluginView/TextBox.h>

#include "XWindow.h"
#include "support/Screenshot.h"

#include <X11/extensions/Xfixes.h>
#include <X11/extensions/Xrandr.h>

namespace {

TEST(XWindow, ShowsADrawingInItsPlaceThatReachesBeyondTheEdges) {
    const Desktop desktop;
    XWindow window("Edges", {80, 60});
    // Draws the same red rectangle each time but reports `drawn` as the area it covers, then lets
    // the window catch up and photographs the screen where it stands.
    const auto paint = [&window](const platform::rect& drawn) {
        window.Paint([&drawn](cairo_t* context) {
            cairo_rectangle(context, 20, 20, 40, 20);
            cairo_set_source_rgb(context, 1, 0, 0);
            cairo_fill(context);
            return drawn;
        });
        platform::run_pending(50);
        const platform::rect at = platform::bounds(window.GetNative());
        return Screenshot(at.left, at.top, at.width(), at.height());
    };
    // This picture isn't used, as the window may not be visible yet. The search waits for that,
    // and the next picture is the one to compare with.
    paint({0, 0, 80, 60});
    desktop.Do("search --sync --onlyvisible --name ^Edges$");
    const std::vector<uint32_t> whole = paint({0, 0, 80, 60});
    EXPECT_EQ(std::ranges::count(whole, 0xFF0000u), 40 * 20);
    // This area starts 7 left of and 5 above the window and ends at 40, in the middle of the red,
    // which spans 20 to 60. The picture stays the same if the area is cut without shifting the
    // drawing and the rest is kept.
    EXPECT_EQ(paint({-7, -5, 40, 40}), whole);
    // The same beyond the right and lower edges: 90 by 90 in a window of 80 by 60.
    EXPECT_EQ(paint({40, 20, 90, 90}), whole);
}

/// Whether it becomes so.
template <class Condition> bool Await(const Condition& isSo) {
    // Runs this thread's messages between the questions; a mere sleep would keep the windows from
    // ever reacting. A condition that holds already returns at once.
    for (int i = 0; i < 1000; platform::run_pending(10), ++i)
        if (isSo()) return true;
    return false;
}

TEST(XWindow, HearsThePersonWhileATextBoxWaits) {
    using namespace PluginViewManager;
    const Desktop desktop;
    auto first = std::make_unique<XWindow>("First", platform::extent{80, 60});
    XWindow second("Second", {80, 60});
    // What the windows share has to outlive the first one, as the second goes on to take keys.
    first.reset();
    KCPluginViewCreateOptions options;
    options.parent = second.GetNative();
    options.size = {80, 60};
    KSPluginView* view = nullptr;
    ASSERT_EQ(CreatePluginView(options, view), 0);
    desktop.Do("search --sync --onlyvisible --name ^Second$ windowfocus --sync");
    EXPECT_TRUE(Await([&] { return platform::foreground() == second.GetNative(); }));
    // Typed before the box opens, so the keys have to wait for it. Return then ends the call
    // below, which would otherwise keep the test waiting.
    desktop.Do("type 12; xdotool key Return");
    KCFixedString<31> text;
    EXPECT_EQ(ActivateTextBox(view, {0, 0}, {80, 20}, text, nullptr, true, nullptr, 9, 1, nullptr, 0), 0);
    EXPECT_STREQ(text.c_str(), "12");
    // Disposed by hand while its parent, `second`, still exists.
    DisposePluginView(view);
}

TEST(XWindow, SharesTheMouseAndTheKeysWithOthers) {
    const Desktop desktop;
    XWindow first("First", {80, 60}), second("Second", {80, 60});
    const auto turnTo = [&](XWindow& window, const std::string& name) {
        desktop.Do("search --sync --onlyvisible --name '^" + name +
                   "$' windowraise windowfocus --sync mousemove --window %1 20 20");
        EXPECT_TRUE(Await([&] { return platform::foreground() == window.GetNative(); }));
    };
    turnTo(second, "Second");
    turnTo(first, "First"); // the second one hears later that it has lost both
    turnTo(second, "Second");
    const platform::point before = platform::cursor_position();
    desktop.Do("mousemove_relative 10 10");
    EXPECT_TRUE(Await([&] { return platform::cursor_position() != before; }));
    desktop.Do("mousemove_relative 20 10");
    EXPECT_EQ(platform::foreground(), second.GetNative());
    // Both moves added up: 10 + 20 across and 10 + 10 down. A window that put the mouse back in
    // between would spoil the sum.
    const platform::point now{before.x + 30, before.y + 20};
    EXPECT_TRUE(Await([&] { return platform::cursor_position() == now; }))
        << "the first window has put the mouse back";
}

/// Another program, which shows a plug-in's window in its own.
class Outer {
public:
    Outer() {
        // Releases aren't asked for, so those that the tests find here were sent by another
        // client. The place listens for clicks alone.
        XSelectInput(m_Display, window, KeyPressMask | StructureNotifyMask);
        XSelectInput(m_Display, place, ButtonPressMask);
        XStoreName(m_Display, window, "Outer");
        XMapWindow(m_Display, place);
        XMapWindow(m_Display, window);
        // Waits until the server has mapped the window, since X refuses the focus to a window that
        // isn't viewable.
        for (XEvent event{}; event.type != MapNotify;) XNextEvent(m_Display, &event);
    }
    // Closing the connection destroys its windows too, so an XWindow inside has to be declared
    // after this object to go first.
    ~Outer() { XCloseDisplay(m_Display); }

    Window Focus() {
        Window focus = 0;
        int ignored = 0;
        XGetInputFocus(m_Display, &focus, &ignored);
        return focus;
    }
    /// At the last click beside the plug-in, as programs do that have a field there.
    void FocusPlace() {
        XEvent click;
        // Blocks until a click on the place arrives, so the click must have been made before the
        // call.
        XWindowEvent(m_Display, place, ButtonPressMask, &click);
        // The server ignores a request older than the last change of focus. With the click's own
        // time, this one fails if somebody has since set the focus with a later time.
        XSetInputFocus(m_Display, place, RevertToParent, click.xbutton.time);
    }
    /// From the plug-in's window, or by itself.
    bool HearsKey(int type, bool isPassedOn) {
        XEvent event;
        // Doesn't wait. Events of this type are taken off the queue up to the first match, and
        // those that don't match are lost; other types stay. A second call therefore asks for a
        // further event.
        while (XCheckTypedEvent(m_Display, type, &event))
            if (event.xkey.send_event == isPassedOn) return true;
        return false;
    }
    /// All that it has heard, such as "Shift_L A -A -Shift_L ".
    const std::string& HearKeys() {
        // Takes presses and releases together, which keeps their order. The text grows from call
        // to call, so it can be asked for repeatedly while waiting.
        for (XEvent event; XCheckMaskEvent(m_Display, KeyPressMask | KeyReleaseMask, &event);) {
            KeySym symbol = 0;
            // Applies the modifiers, so the A key with Shift gives "A". A key without a symbol has
            // no name and is written as "none".
            XLookupString(&event.xkey, nullptr, 0, &symbol, nullptr);
            const char* const name = XKeysymToString(symbol);
            m_Heard += (event.type == KeyPress ? "" : "-") + std::string(name ? name : "none") + " ";
        }
        return m_Heard;
    }
    /// As programs do that send on the keys they don't use.
    void GiveBackKey(Window to) {
        XEvent event{};
        event.xkey.type = KeyPress;
        event.xkey.window = to;
        event.xkey.keycode = XKeysymToKeycode(m_Display, 'b');
        // Without an event mask, the event goes to the client that created the window, whatever
        // that has selected. The server marks it as sent.
        XSendEvent(m_Display, to, False, NoEventMask, &event);
        XSync(m_Display, False);
    }
    void Close() {
        // Destroys the windows inside as well, also the plug-in's. The flush is needed because
        // nothing else here sends the request.
        XDestroyWindow(m_Display, window);
        XFlush(m_Display);
    }

private:
    Display* const m_Display = XOpenDisplay(nullptr);
    std::string m_Heard;

public:
    // Needs `m_Display`, which is therefore declared further up, and `place` in turn needs this
    // window.
    const Window window =
        XCreateSimpleWindow(m_Display, DefaultRootWindow(m_Display), 0, 0, 300, 200, 0, 0, 0);
    const Window place = XCreateSimpleWindow(m_Display, window, 0, 0, 300, 200, 0, 0, 0); ///< for a plug-in
};

TEST(XWindow, LivesInAnotherProgramsWindow) {
    const Desktop desktop;
    Outer outer;
    const XErrorHandler handler = [](Display*, XErrorEvent*) { return 0; };
    // Xlib has one error handler for the whole process. Setting another returns the current one,
    // which shows whether making the window has replaced it.
    XSetErrorHandler(handler);
    XWindow inner("Inner", {200, 100}, outer.place);
    EXPECT_EQ(XSetErrorHandler(nullptr), handler) << "it is the program's";
    // The X server's number of the window, to compare with what Xlib reports as the focus.
    const auto number = Window(platform::property(inner.GetNative(), platform::native_window));
    const std::string find = "search --onlyvisible --name '^Outer$' ",
                      mouse = find + "mousemove --window %1 ";
    desktop.Do(find + "windowfocus --sync windowmove 600 300");
    // Nobody moved the plug-in's window itself, just the one around it, yet its place on the
    // screen has to follow.
    EXPECT_TRUE(Await([&] { return platform::bounds(inner.GetNative()).left >= 600; }));

    desktop.Do(mouse + "50 50 click 1");
    EXPECT_TRUE(Await([&] { return outer.Focus() == number; }));
    outer.GiveBackKey(number);
    platform::key('B', true); // in a page of the plug-in
    // The release comes after its press, so once it is here the press must be in the queue too.
    // One press may be there, from the page; a second would be the one given back.
    EXPECT_TRUE(Await([&] { return outer.HearsKey(KeyRelease, true); }));
    EXPECT_TRUE(outer.HearsKey(KeyPress, true));
    EXPECT_FALSE(outer.HearsKey(KeyPress, true)) << "it would go round for ever";
    // The mouse is now beside the plug-in, which is 200 by 100, but without a click the keys are
    // still the plug-in's.
    desktop.Do(mouse + "250 150; xdotool keydown a");
    EXPECT_TRUE(Await([] { return platform::key_down('A', true); }));
    EXPECT_TRUE(Await([&] { return outer.HearsKey(KeyPress, true); })) << "there is no plug-in that uses it";
    desktop.Do("keyup a click 1");
    EXPECT_TRUE(Await([&] { return outer.HearsKey(KeyRelease, true); }));
    EXPECT_TRUE(Await([&] { return outer.Focus() == outer.window; }));
    desktop.Do(mouse + "50 50; xdotool key a");
    // False means that the key came straight from the server: after the click beside it, the
    // plug-in no longer has the focus, though the mouse is above it.
    EXPECT_TRUE(Await([&] { return outer.HearsKey(KeyPress, false); }))
        << "nobody has clicked the plug-in again";

    {
        // Lies above `inner` at the same place, takes the click and is destroyed with the focus
        // still its own.
        XWindow second("Second", {200, 100}, outer.place);
        desktop.Do(mouse + "50 50 click 1");
        EXPECT_TRUE(Await([&] { return outer.Focus() != outer.window; }));
    }
    EXPECT_EQ(outer.Focus(), outer.window) << "a window of the other program that hears nothing has the keys";

    outer.Close();
    EXPECT_TRUE(Await([&] { return !inner.IsOpen(); }));
}

TEST(XWindow, LeavesTheKeysToWhatIsClickedAboveItOrBeside) {
    const Desktop desktop;
    Outer outer;
    // The upper one covers the left half of the lower one. So x = 150 hits the lower, x = 50 the
    // upper, and (250, 150) lies beside both.
    XWindow lower("Lower", {200, 100}, outer.place), upper("Upper", {100, 100}, outer.place);
    const auto has = [&](const XWindow& window) {
        return outer.Focus() == Window(platform::property(window.GetNative(), platform::native_window));
    };
    desktop.Do("search --sync --onlyvisible --name '^Outer$' mousemove --window %1 150 50 click 1");
    EXPECT_TRUE(Await([&] { return has(lower); }));
    platform::run_pending(100);
    desktop.Do("mousemove_relative -- -100 0 click 1");
    // Runs their timers by hand in this order. The lower one finds a click that wasn't its own and
    // must not take the focus from the upper.
    for (const XWindow* window : {&upper, &upper, &lower}) // the lower one hears of it last
        platform::send(window->GetNative(), platform::msg::timer);
    platform::run_pending(100);
    EXPECT_TRUE(has(upper));
    desktop.Do("mousemove_relative 200 100 click 1");
    // Lets the plug-in react to the click first. The program's later request, with the time of
    // that click, still has to count.
    platform::run_pending(100);
    outer.FocusPlace(); // the program is slower than the plug-in
    EXPECT_EQ(outer.Focus(), outer.place);
}

TEST(XWindow, LeavesTheKeysToADialogOfThePlugin) {
    const Desktop desktop(true);
    Outer outer;
    XWindow inner("Inner", {200, 100}, outer.place);
    const std::string find = "search --sync --onlyvisible --name '^Outer$' ",
                      click = "mousemove --window %1 50 50 click 1";
    desktop.Do(find + click);
    EXPECT_TRUE(Await([&] { return outer.Focus() != outer.window && platform::foreground(); }));
    platform::run_pending(100);
    // Stands in for the dialog: the window takes no input while one is open.
    platform::enable(inner.GetNative(), false); // as long as it is open
    desktop.Do("click 1");                      // the second one of a double click
    platform::run_pending(200);
    desktop.Do("key a");
    platform::run_pending(200);
    EXPECT_EQ(outer.HearKeys(), "") << "typed before the dialog was there";
    desktop.Do(find + "windowfocus --sync " + click);
    // A fixed wait, since nothing is supposed to change and there is no condition to wait for.
    platform::run_pending(200);
    EXPECT_EQ(outer.Focus(), outer.window);
}

TEST(XWindow, GivesKeysToTheProgramAroundItAsTheyWerePressed) {
    const Desktop desktop;
    Outer outer;
    XWindow inner("Inner", {200, 100}, outer.place);
    desktop.Do("search --sync --onlyvisible --name '^Outer$' mousemove --window %1 50 50 click 1");
    const auto number = Window(platform::property(inner.GetNative(), platform::native_window));
    EXPECT_TRUE(Await([&] { return outer.Focus() == number; }));
    // The plug-in hears of them once all have gone up, also of the repeated A. A menu bar would open at
    // "Alt_L -Alt_L ".
    desktop.Do("key KP_Enter XF86AudioPlay keydown Shift_L keydown Shift_R keydown a sleep 0.8 keyup a "
               "keyup Shift_L keyup Shift_R keydown alt click 1 keyup alt");
    // A is held for 0.8 seconds and repeats, but is expected once, and the Shift keys stay around
    // it. The "-none" is a release without a symbol, which parts Alt's press from its release.
    const std::string typed = "KP_Enter -KP_Enter XF86AudioPlay -XF86AudioPlay Shift_L Shift_R A -A "
                              "-Shift_L -Shift_R Alt_L -none -Alt_L ";
    EXPECT_TRUE(Await([&] { return outer.HearKeys() == typed; })) << outer.HearKeys();
    platform::key(platform::keys::left, true); // in a page of the plug-in
    EXPECT_TRUE(Await([&] { return outer.HearKeys() == typed + "Left -Left "; })) << outer.HearKeys();
}

TEST(XWindow, ShowsThePluginsCursors) {
    const Desktop desktop;
    XWindow window("Cursor", {80, 60});
    platform::run_pending(50);
    // The server shows a window's cursor while the mouse is above it, so the mouse has to be
    // there.
    desktop.Do("search --sync --onlyvisible --name ^Cursor$ mousemove --window %1 40 30");

    // Two pixels, of which the first one is clear.
    const std::string hotSpot("\1\0\0\0", 4), colours("\0\0\0\0\0\0\xFF\0", 8),
        rows("\x40\0\0\0\x80\0\0\0", 8);
    const std::string picture =
        std::string("\x28\0\0\0\2\0\0\0\2\0\0\0\1\0\1\0", 16) + std::string(24, 0) + colours + rows;
    const std::string file =
        std::string("\0\0\2\0\1\0\2\1\0\0", 10) + hotSpot + std::string("\x38\0\0\0\x16\0\0\0", 8) + picture;
    const std::string animated =
        std::string("RIFF\x72\0\0\0ACONLIST\x10\0\0\0INFOINAM\4\0\0\0iconicon\x4E\0\0\0", 44) + file;
    Display* const display = XOpenDisplay(nullptr);
    const auto isShown = [display] {
        // Asks the server what is on the screen, as pixels with alpha. Xlib keeps each in an
        // unsigned long, hence the cast to 32 bits. The image is the caller's to free.
        XFixesCursorImage* const shown = XFixesGetCursorImage(display);
        const bool isIt = shown->width == 2 && shown->xhot == 1 && !shown->pixels[0] &&
                          uint32_t(shown->pixels[1]) == 0xFFFF0000;
        XFree(shown);
        return isIt;
    };
    // The same picture in three wrappings, which have to look alike on the screen.
    for (const std::string& bytes : {hotSpot + picture, file, animated}) {
        platform::cursor* const cursor =
            platform::load_cursor({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
        platform::set_cursor(cursor);
        EXPECT_TRUE(Await(isShown));
        platform::drop_cursor(cursor);
        // Has to be gone before the next round, which could otherwise pass with the cursor of this
        // one.
        EXPECT_TRUE(Await([&] { return !isShown(); }));
    }
    XCloseDisplay(display);
}

TEST(XWindow, KnowsAllMonitors) {
    const Desktop desktop;
    desktop.Do("mousemove 700 400");
    XWindow window("Monitors", {80, 60});
    // Has to be right from the start, as the mouse hasn't moved since the window was made.
    EXPECT_EQ(platform::cursor_position(), (platform::point{700, 400})) << "pages would open elsewhere";
    Display* const display = XOpenDisplay(nullptr);
    for (const int left : {0, 640}) { // somebody plugs them in
        XRRMonitorInfo* const monitor = XRRAllocateMonitor(display, 0);
        monitor->name = XInternAtom(display, left ? "Right" : "Left", False);
        monitor->primary = left > 0;
        monitor->x = left;
        monitor->width = 640;
        monitor->height = 480;
        XRRSetMonitor(display, DefaultRootWindow(display), monitor);
        XRRFreeMonitors(monitor);
    }
    // Also sends the requests that are still buffered, so it comes before the wait.
    XCloseDisplay(display);
    EXPECT_TRUE(Await([] { return platform::screens().size() == 3; })) << "with the first one";
    // The primary monitor comes first, although it was added last and lies to the right, from 640
    // to 1280.
    EXPECT_EQ(platform::screens()[0].bounds, (platform::rect{640, 0, 1280, 480}));
    EXPECT_EQ(platform::screens()[1].bounds, (platform::rect{0, 0, 640, 480}));
}

} // namespace
