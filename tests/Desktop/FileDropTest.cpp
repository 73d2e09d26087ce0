/*
 * Drags files into a plug-in's view and out of it on an X11 desktop and checks what each side
 * gets. Source plays the other program by sending the Xdnd messages itself; the other tests move
 * the desktop's pointer with commands. The fixture holds a host window with the view in it, and
 * its handler notes drops and releases and begins a drag when the button goes down. The pointer
 * commands take their time, so Play runs them in a second thread while the test's thread keeps
 * handling events.
 */
#include "Platform/web_view.h"
#include "PluginView/DragAndDrop.h"
#include "PluginView/EventData.h"
#include "PluginView/PluginView.h"
#include "support/Desktop.h"

#include "XWindow.h"

#include <X11/Xatom.h>

#include <atomic>
#include <functional>
#include <memory>
#include <thread>

using namespace PluginViewManager;

namespace {

/// Another program, from which the user drags a file over the host's window.
class Source {
public:
    // The connection to the X server is its own, so there it counts as another client. It owns
    // XdndSelection, through which a target asks for the dragged data.
    explicit Source(XWindow& host) : m_Host(host) {
        XSetSelectionOwner(m_Display, Name("XdndSelection"), m_Window, CurrentTime);
    }
    ~Source() { XCloseDisplay(m_Display); }

    // Each Xdnd message names the sender's window in l[0]; data fills l[1] to l[4].
    void Tell(const char* message, std::array<long, 4> data = {}) {
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = m_Target;
        event.xclient.message_type = Name(message);
        event.xclient.format = 32;
        event.xclient.data.l[0] = long(m_Window);
        std::ranges::copy(data, event.xclient.data.l + 1);
        XSendEvent(m_Display, m_Target, False, NoEventMask, &event);
        XFlush(m_Display);
    }
    /// Whether the host takes it. Meanwhile it asks for the file.
    bool Await(const char* answer) {
        // Host and source share this thread, so the host's events must be handled between looks at
        // the source's queue, or no answer could ever come. After 1000 rounds the test fails.
        for (int i = 0; i < 1000; platform::run_pending(10), ++i) {
            for (XEvent event; XPending(m_Display) > 0;) {
                XNextEvent(m_Display, &event);
                if (event.type == SelectionRequest) Give(event.xselectionrequest);
                // In XdndStatus as in XdndFinished, bit 0 of l[1] says whether the target accepts.
                // Messages of other kinds are dropped.
                if (event.type == ClientMessage && event.xclient.message_type == Name(answer))
                    return event.xclient.data.l[1] & 1;
            }
        }
        ADD_FAILURE() << "there is no " << answer;
        return false;
    }

private:
    Atom Name(const char* name) const { return XInternAtom(m_Display, name, False); }
    // The data goes into the property that the asker named, and only then does SelectionNotify
    // tell it to look there; the other way round it could find nothing.
    void Give(const XSelectionRequestEvent& request) {
        // Two files as a list of URIs, with each line ended by \r\n. %20 is a blank and %C3%B6 the
        // two UTF-8 bytes of ö. The view is to get the first file, decoded.
        const std::string files = "file:///home/My%20S%C3%B6und.xps\r\nfile:///home/b.xps\r\n";
        XChangeProperty(m_Display, request.requestor, request.property, request.target, 8, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(files.data()), int(files.size()));
        XEvent reply{};
        reply.xselection = {SelectionNotify,
                            0,
                            True,
                            m_Display,
                            request.requestor,
                            request.selection,
                            request.target,
                            request.property,
                            request.time};
        XSendEvent(m_Display, request.requestor, False, NoEventMask, &reply);
        XFlush(m_Display);
    }

    XWindow& m_Host;
    const Window m_Target =
        reinterpret_cast<Window>(platform::property(m_Host.GetNative(), platform::native_window));
    // Stands before m_Window, whose initialiser needs the connection.
    Display* const m_Display = XOpenDisplay(nullptr);
    const Window m_Window = XCreateSimpleWindow(m_Display, DefaultRootWindow(m_Display), 0, 0, 9, 9, 0, 0, 0);
};

/// The view takes files on its left side.
class FileDrops : public testing::Test {
protected:
    FileDrops() {
        KCPluginViewCreateOptions options;
        options.parent = host.GetNative();
        options.size = {200, 100};
        options.userData = this;
        // The handler captures nothing; userData carries the fixture into it as self.
        options.eventHandler = [](void*, KEEventTypes type, KCEventData* event, void* self) {
            static_cast<FileDrops*>(self)->Handle(type, event);
            return true;
        };
        EXPECT_EQ(CreatePluginView(options, view), 0);
        RegisterOsForDragAndDrop(view);
        while (platform::bounds(host.GetNative()).left < 100) // the window manager puts it into the middle
            platform::run_pending(10);
    }
    // In the test that sets closes, the host window is gone by now, and the view must still be
    // unregistered and disposed of.
    ~FileDrops() override {
        UnregisterOsForDragAndDrop(view);
        DisposePluginView(view);
    }

    void Handle(KEEventTypes type, KCEventData* event) {
        // This is the left half of the view, which is 200 wide. isOver also tells the person's
        // thread that it may let go.
        if (type == eFileDragOver && event->GetMouseLocation().x < 100) {
            event->AcceptDraggedFile();
            isOver = true;
        }
        if (type == eFileDrop) {
            dropped = event->GetDraggedFile();
            // Destroys the host window while its drop is still being handled. The reference host
            // dangles from here on.
            if (closes) owned.reset();
        }
        if (type == eMouseUp) ++releases;
        if (type != eMouseDown) return;
        PVMSetCapture(view);
        std::string path = kFile;
        // The drag begins inside the handler for the button. A release delivered before this
        // returns would enter Handle a second time in the midst of the first.
        BeginDragFilePath(path);
        EXPECT_EQ(releases, 0) << "the handler runs still";
    }
    /// The person has a thread of its own.
    void Play(const std::function<void()>& person) {
        // The person may block, in a command or in XNextEvent, without stopping the event loop
        // below. The join also makes what the person wrote readable here, such as the time of
        // death.
        std::atomic<bool> isDone = false;
        std::thread thread([&] {
            person();
            isDone = true;
        });
        while (!isDone) platform::run_pending(10);
        thread.join();
    }
    /// From a place in a window to the view.
    void Drag(const std::string& window, int x) {
        // The name stands between ^ and $, so that longer titles don't match.
        const auto move = [](const std::string& name, int to) {
            return "search --sync --onlyvisible --name '^" + name + "$' mousemove --window %1 " +
                   std::to_string(to) + " 50 ";
        };
        Play([&] {
            desktop.Do(move(window, x) + "mousedown 1");
            // Swings between x 40 and 41, since a pointer at rest causes no further moves, until
            // the view accepts or 100 rounds are over.
            for (int i = 0; i < 100 && !isOver; ++i) desktop.Do(move("Host", 40 + i % 2) + "sleep 0.1");
            desktop.Do("sleep 0.2 mouseup 1");
        });
        // The drop can still be on its way when the person has finished.
        for (int i = 0; i < 100 && dropped.empty(); ++i) platform::run_pending(10);
        EXPECT_EQ(dropped, kFile);
    }

    // Blank, ö and percent sign all need escapes in a URL, so one escape too few or too many would
    // change the path.
    static constexpr const char* kFile = "/home/My S\xC3\xB6und 100%.xps";
    // Declared before the window, so it is made first and destroyed last.
    const Desktop desktop;
    std::unique_ptr<XWindow> owned = std::make_unique<XWindow>("Host", platform::extent{200, 100});
    XWindow& host = *owned;
    KSPluginView* view = nullptr;
    std::string dropped;
    bool closes = false; ///< the window, when the file comes
    int releases = 0;
    // Set by the handler and read in the person's thread, hence atomic.
    std::atomic<bool> isOver = false;
};

TEST_F(FileDrops, ReachTheViewInTheHostsWindow) {
    Source source(host);
    const auto move = [&](int x) {
        const platform::rect place = platform::bounds(host.GetNative());
        // Places are given on the screen, with x in the upper 16 bits and y in the lower, so the
        // window's corner is added first.
        source.Tell("XdndPosition", {0, long(place.left + x) << 16 | (place.top + 50), CurrentTime});
        return source.Await("XdndStatus");
    };
    // The top byte holds the version of the protocol, 5.
    source.Tell("XdndEnter", {5L << 24});
    EXPECT_TRUE(move(30));
    EXPECT_FALSE(move(150)) << "the plug-in doesn't want it there";
    EXPECT_TRUE(move(40));
    source.Tell("XdndDrop");
    EXPECT_TRUE(source.Await("XdndFinished"));
    EXPECT_EQ(dropped, "/home/My S\xC3\xB6und.xps");

    dropped.clear();
    // The window goes away during this drop, so the test waits for the path alone and not for
    // XdndFinished.
    closes = true; // as a host may while the plug-in asks something
    source.Tell("XdndEnter");
    EXPECT_TRUE(move(50));
    source.Tell("XdndDrop");
    while (dropped.empty()) platform::run_pending(10);
}

#ifdef KELVO_MENUS
TEST_F(FileDrops, ComeFromTheView) {
    // Starts in the right half, which takes nothing, and ends in the left: the view is source and
    // target of the same drag and gets one release.
    Drag("Host", 150);
    EXPECT_EQ(releases, 1);
}

TEST_F(FileDrops, EndWithTheProgramThatDiesOfThem) {
    Display* const display = XOpenDisplay(nullptr);
    const auto name = [&](const char* text) { return XInternAtom(display, text, False); };
    const Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 99, 99, 0, 0, 0);
    const long version = 5;
    // By this property a drag source knows that the window understands Xdnd messages.
    XChangeProperty(display, window, name("XdndAware"), XA_ATOM, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(&version), 1);
    XStoreName(display, window, "Other");
    XMapWindow(display, window);
    XSync(display, False);
    std::chrono::steady_clock::time_point death;
    Play([&] {
        desktop.Do("search --sync --onlyvisible --name '^Host$' mousemove --window %1 150 50 mousedown 1 "
                   "sleep 1 search --sync --onlyvisible --name '^Other$' mousemove --window %1 50 50");
        XEvent event{};
        // The zeroed event is no ClientMessage, so at least one is read. This blocks until the
        // drag has come over the window.
        while (event.type != ClientMessage || event.xclient.message_type != name("XdndPosition"))
            XNextEvent(display, &event);
        // l[0] of the message names the window that sent it, and the answer goes there.
        event.xclient.window = Window(event.xclient.data.l[0]);
        event.xclient.message_type = name("XdndStatus");
        const long isTaken = 1;
        // XdndStatus in its order: the answering window, the accepting bit, an empty rectangle and
        // the action.
        std::ranges::copy(std::array{long(window), isTaken, 0L, 0L, long(name("XdndActionCopy"))},
                          event.xclient.data.l);
        XSendEvent(display, event.xclient.window, False, NoEventMask, &event);
        XSync(display, False);
        // The pause lets the answer arrive before the button goes up. The drop is never answered,
        // and closing the connection destroys the window that it was meant for.
        desktop.Do("sleep 0.3 mouseup 1 sleep 0.3");
        XCloseDisplay(display);
        death = std::chrono::steady_clock::now();
    });
    // Play can't return while a drag still holds up the event loop, so this limits the wait for a
    // target that no longer exists.
    EXPECT_LT(std::chrono::steady_clock::now() - death, std::chrono::seconds(5));
    EXPECT_EQ(releases, 1);
}
#endif

#ifdef KELVO_PAGES
/// In a window of that name.
class Page : platform::page_events {
public:
    explicit Page(const std::string& url) {
        // The constructor returns once a page has loaded, so that a script can be run straight
        // away.
        m_Engine.navigate(m_Page, url);
        while (m_NumLoads == 0) platform::run_pending(10);
    }
    ~Page() { m_Engine.close(m_Page); }
    void Run(const std::string& script) { m_Engine.run(m_Page, script); }
    int NumLoads() const { return m_NumLoads; }

    std::function<void(const std::string&)> onMessage;

private:
    void ready() override {}
    void navigated() override { ++m_NumLoads; }
    void message(const std::string& text) override {
        if (onMessage) onMessage(text);
    }
    bool key(int, bool) override { return false; }

    static platform::window* Open() {
        platform::register_class({"Page", nullptr, false});
        // Takes up the first 100 pixels of the screen. The fixture has waited until the host's
        // left edge is at 100 or more, so the two don't overlap.
        return platform::create_window({.class_name = "Page",
                                        .title = "Page",
                                        .style = platform::style::popup | platform::style::visible,
                                        .bounds = {0, 0, 100, 100}});
    }

    platform::web_engine& m_Engine = platform::current_web_engine();
    platform::page* const m_Page = m_Engine.open(Open(), *this);
    int m_NumLoads = 0;
};

TEST_F(FileDrops, ComeFromAPageThatAsksTheLibrary) {
    const TempFolder folder;
    // The page reports each press and release, and the test answers a press with a drag.
    folder.Write("page.html", R"(<script>for (const event of ['down', 'up'])
        addEventListener('mouse' + event, () => window.chrome.webview.postMessage(event));</script>)");
    Page page("file://" + folder / "page.html");
    std::string last;
    page.onMessage = [&](const std::string& text) {
        last = text;
        std::string path = kFile;
        if (text == "down") BeginDragFilePath(path);
    };
    Drag("Page", 50);
    // The page has to see the release as well, or it would take the button for still pressed.
    EXPECT_EQ(last, "up");

    // Drags the file from the page back onto the page, in steps with pauses so that several moves
    // arrive on the way.
    const auto giveBack = [&] {
        desktop.Do("search --name '^Page$' mousemove --window %1 50 50 mousedown 1 sleep 0.3 "
                   "mousemove_relative 9 9 sleep 0.3 mousemove_relative 9 9 sleep 0.3 "
                   "mousemove_relative 9 9 sleep 0.3 mouseup 1 sleep 0.5");
    };
    // This page doesn't handle dragover yet, and a browser left to itself may open a dropped file
    // in place of the page.
    Play(giveBack);
    EXPECT_EQ(page.NumLoads(), 1) << "the page stays";
    // A page is sent a drop only if it has prevented the default action of dragover.
    page.Run("addEventListener('dragover', event => event.preventDefault());"
             "addEventListener('drop', () => window.chrome.webview.postMessage('drop'));");
    Play(giveBack);
    EXPECT_EQ(last, "drop");
}

TEST_F(FileDrops, ComeFromThePresetBrowser) {
    Page page("file://" KELVO_SOURCE "/examples/browser/preset_browser.html");
    // Three equal rows, so whichever lies under the pointer has the same path. No onMessage is
    // set, so the test's own code doesn't begin this drag.
    page.Run("list(Array(3).fill(['', '', 'Mine', '" + std::string(kFile) + "', 'User']), 'User')");
    Drag("Page", 50);
}
#endif

} // namespace
