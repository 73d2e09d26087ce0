// The equaliser in a real window, and somebody who uses it.

#include "support/Desktop.h"
#include "support/LocalServer.h"

#include <nlohmann/json.hpp>

#include "support/Screenshot.h"

#include <X11/Xatom.h>

namespace {

/// A place in the equaliser's window.
struct Place {
    int x, y;
    std::string Text() const { return std::to_string(x) + " " + std::to_string(y); }
};
// Positions count from the window's top left corner, as Mouse() hands them to "mousemove
// --window". The negative y of kCloseButton therefore lies above the window's own area, in the
// frame that the window manager draws.
constexpr Place kLowGain{50, 328}, kMidGain{262, 328}, kPresets{300, 26}, kPreviousPreset{193, 26},
    kNextPreset{373, 26}, kSwitch{587, 26}, kCloseButton{745, -10};

/// The local server knows one factory preset, and wants the preset browser in place of the menu.
std::vector<std::string> Answer(const std::string& text) {
    // A reply repeats the action and the request's ID. Only a question for presets gets a list,
    // which is empty for types other than "Factory"; any other action is answered with "YES". One
    // preset is one row within the outer array.
    const auto request = nlohmann::json::parse(text);
    nlohmann::json answer{{"action", request.value("action", "")}, {"error_code", 0}, {"results", {"YES"}}};
    answer["request_id"] = request.value("request_id", nlohmann::json());
    if (answer["action"] == "olp.get_presets_per_type") {
        answer["results"] = nlohmann::json::array();
        if (request["args"][0] == "Factory")
            answer["results"].push_back({"EQ3M", "Equaliser", "Telephone",
                                         KELVO_BUILD "/Equaliser.bundle/Contents/Resources/Presets/1000.xml",
                                         "Factory", "", "", "", "", 0, 0});
    }
    return {answer.dump()};
}

class HostWindow : public testing::Test {
protected:
    HostWindow() { WaitForWindow(); }

    // The host's own report comes first, then xdotool waits until the window can be seen and has
    // the focus, without which typed keys would go elsewhere. The name is a regular expression, so
    // ^ and $ keep out windows that merely contain it.
    void WaitForWindow() {
        host.Expect("Its window is open");
        desktop.Do("search --sync --onlyvisible --name '^Three-Band Equaliser$' windowfocus --sync");
    }
    /// In the window.
    void Mouse(Place at, const std::string& actions) {
        // %1 is the window that the search has found. The actions run in the same xdotool command,
        // right after the move; with none, the pointer is just left there.
        desktop.Do("search --onlyvisible --name '^Three-Band Equaliser$' mousemove --window %1 " + at.Text() +
                   " " + actions);
    }
    // The double click opens the control's text box. The "--" lets a text such as "-7" pass as
    // text rather than as an option, and the single quotes around it mean that the text can't
    // contain one. The last key decides: Return takes the value, Escape drops it.
    void Type(Place at, const std::string& text, const std::string& key) {
        Mouse(at, "click --repeat 2 --delay 0 1");
        desktop.Do("type --delay 0 -- '" + text + "'");
        desktop.Do("key " + key);
    }
    /// Of the next report.
    double Value(const std::string& parameter) {
        // The number is what follows the name in the line: "Mid Gain -7.0" gives -7, since atof
        // skips the space.
        const std::string line = host.Expect(parameter);
        return std::atof(line.c_str() + line.find(parameter) + parameter.size());
    }
    /// How a control looks.
    std::vector<uint32_t> Picture(Place centre) {
        // The pointer is moved onto the control and then asked for its place on the screen, so the
        // window's own position needn't be known. The pointer stays there for the screenshot, so
        // two pictures of one control both show it under the mouse.
        Display* const display = XOpenDisplay(nullptr);
        Window root = DefaultRootWindow(display), child = 0;
        int x = 0, y = 0, ignored;
        unsigned mask;
        Mouse(centre, "");
        XQueryPointer(display, root, &root, &child, &x, &y, &ignored, &ignored, &mask);
        XCloseDisplay(display);
        return Screenshot(x - 25, y - 25, 50, 50);
    }

    // A drag of 50 pixels upwards, which is 3.6 dB without Ctrl. It consumes the next report of
    // the gain, so a report that an earlier step has left unread would be returned instead.
    double TurnUp() {
        Mouse(kMidGain, "mousedown 1 mousemove_relative -- 0 -50 mouseup 1");
        return Value("Mid Gain");
    }
    /// From the preset menu.
    void Choose(const std::string& keys) {
        // The keys start in a second command once the menu is visible; sent earlier, they would
        // reach the equaliser. They go to the shell as they are, so a caller can append further
        // commands after a semicolon.
        Mouse(kPresets, "click 1");
        desktop.Do("search --sync --onlyvisible --name '^Menu$'; xdotool key " + keys);
    }
    /// What the window manager does then; the mouse is the menu's.
    void CloseByFrame() {
        Display* const display = XOpenDisplay(nullptr);
        unsigned long window = 0;
        FILE* const search = popen("xdotool search --onlyvisible --name '^Three-Band Equaliser$'", "r");
        EXPECT_EQ(std::fscanf(search, "%lu", &window), 1);
        pclose(search);
        XEvent event{};
        // A window manager asks a window to close with this message: WM_PROTOCOLS as its type,
        // WM_DELETE_WINDOW as the first of its 32-bit values. With an empty event mask it goes to
        // the program that created the window. Closing the display also sends what is still
        // buffered.
        event.xclient.type = ClientMessage;
        event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
        event.xclient.format = 32;
        event.xclient.data.l[0] = long(XInternAtom(display, "WM_DELETE_WINDOW", False));
        event.xclient.window = window;
        XSendEvent(display, window, False, NoEventMask, &event);
        XCloseDisplay(display);
    }
    // The old window has to be reported closed before the empty line asks the host for a new one.
    void Reopen() {
        host.Expect("Its window is closed");
        host.Say("");
        WaitForWindow();
    }

    // The order of these members matters: the host needs the server's root and a running desktop
    // when it starts, and being last it is also the first to be destroyed. The constructor's body
    // runs after all three.
    LocalServer server{Answer}; // the plug-in's folders are in its root
    Desktop desktop;
    Program host{{KELVO_BUILD "/bin/EqualiserHost", KELVO_BUILD "/Equaliser.bundle", server.Root().Text()}};
};

TEST_F(HostWindow, KnobsTurn) {
    desktop.Do("key Tab Up"); // before the first click
    Value("Low Gain");
    const auto before = Picture(kMidGain);
    Mouse(kMidGain, "mousedown 1 mousemove_relative -- 0 -50 mouseup 1");
    // The two reports are read in the order in which they are printed. The level has to follow the
    // gain 12 dB below it: at 3.6 it may lie between -8.9 and -7.9.
    const double turned = Value("Mid Gain"), level = Value("comes out at");
    EXPECT_GT(turned, 0);
    EXPECT_NEAR(level, turned - 12, 0.5);
    EXPECT_NE(Picture(kMidGain), before);

    double last = turned;
    // Ctrl is held only for the drag. Each call compares with the value before it, so the gain
    // must rise, but by less than 2 dB.
    const auto turnFinely = [&] {
        desktop.Do("keydown ctrl");
        const double finer = TurnUp();
        desktop.Do("keyup ctrl");
        EXPECT_GT(finer, last);
        EXPECT_LT(finer, last + 2) << "50 pixels are 3.6 dB without Ctrl";
        last = finer;
    };
    turnFinely();
    // With the focus on a second window, the key events of Ctrl don't go to the equaliser, and the
    // drag still has to be a fine one.
    Display* const display = XOpenDisplay(nullptr);
    const Window other = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 50, 50, 0, 0, 0);
    XStoreName(display, other, "Other");
    XMapWindow(display, other);
    // The next command is another process, which can't find the window while the request to show
    // it waits in this connection's buffer.
    XFlush(display);
    desktop.Do("search --sync --onlyvisible --name '^Other$' windowfocus --sync");
    turnFinely(); // the window manager leaves it the keys
    XCloseDisplay(display);
    desktop.Do("search --onlyvisible --name '^Three-Band Equaliser$' windowfocus --sync");

    // If Escape took the -7 after all, its report would be the next one and Value() would return
    // it instead of -9.
    Type(kMidGain, "-7", "Escape");
    Type(kMidGain, "-9", "Return");
    EXPECT_EQ(Value("Mid Gain"), -9);
}

TEST_F(HostWindow, StepsThroughThePresetsOfBothSetups) {
    // The switch is clicked before each round, so two rounds visit both setups. Its click brings a
    // report, too, which serves as the value to differ from.
    for (int setup = 0; setup < 2; ++setup) {
        Mouse(kSwitch, "click 1");
        const double before = Value("Mid Gain");
        Mouse(kNextPreset, "click 1");
        EXPECT_NE(Value("Mid Gain"), before);
    }
}

TEST_F(HostWindow, ClosesAndOpensAgain) {
    Mouse(kMidGain, "click --repeat 2 --delay 0 1"); // a text box is open
    Mouse(kCloseButton, "click 1");
    Reopen();
    Type(kMidGain, "3", "Return");
    EXPECT_EQ(Value("Mid Gain"), 3);
    Mouse(kCloseButton, "click 1");
    host.Expect("Its window is closed");
    // No Reopen() follows this time, and the host has to end with status 0.
    EXPECT_EQ(host.Wait(), 0);
}

TEST_F(HostWindow, IsAsLargeAsTheDesktopWantsIt) {
    Display* const display = XOpenDisplay(nullptr);
    const std::string settings = "Xft.dpi: 144";
    // The setting is a property of the root window, so it outlasts this connection. 144 dpi are
    // one and a half times the usual 96. The window is closed and opened again afterwards, to come
    // up in the new size.
    XChangeProperty(display, DefaultRootWindow(display), XA_RESOURCE_MANAGER, XA_STRING, 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(settings.data()), int(settings.size()));
    XCloseDisplay(display);
    Mouse(kCloseButton, "click 1");
    Reopen();
    // 262, 328 becomes 393, 492. The drag grows likewise, from 50 to 75 pixels, and must give the
    // same 3.6 dB. That can be compared exactly, because the value is parsed from printed text.
    constexpr Place gain{kMidGain.x * 3 / 2, kMidGain.y * 3 / 2};
    Type(gain, "0", "Return");
    EXPECT_EQ(Value("Mid Gain"), 0);
    Mouse(gain, "mousedown 1 mousemove_relative -- 0 -75 mouseup 1");
    EXPECT_EQ(Value("Mid Gain"), 3.6) << "as by 50 pixels without a scale";
}

TEST_F(HostWindow, ClosesWhenTheDisplayGoes) {
    Mouse(kMidGain, "click --repeat 2 --delay 0 1 sleep 0.5"); // a text box is open
    // The host reports through its output, not through the display, so its message can still be
    // read when the desktop is gone.
    desktop.End();
    host.Expect("Its window is closed");
}

#ifdef KELVO_MENUS
TEST_F(HostWindow, SavesAPreset) {
    const double saved = TurnUp();
    Choose("Down Down Return"); // Save As...
    desktop.Do("search --sync --onlyvisible --name '^Save File$' windowfocus --sync; xdotool type Mine");
    desktop.Do(Desktop::Accept("Save File"));
    // This moves the gain away from the saved value; otherwise the last check would hold even if
    // the preset were never loaded.
    EXPECT_GT(TurnUp(), saved);
    Choose("Up Up Return"); // the last preset
    EXPECT_EQ(Value("Mid Gain"), saved);
}

TEST_F(HostWindow, ForgetsAKeyThatAMenuHasHeardGoUp) {
    // Ctrl goes down in the equaliser but comes up while the menu has the keys, so the window
    // itself doesn't hear of it. A drag of more than 3 dB shows that Ctrl no longer counts.
    desktop.Do("keydown ctrl");
    Choose("Down; xdotool keyup ctrl; xdotool key Escape");
    EXPECT_GT(TurnUp(), 3) << "with Ctrl it is a fine one";
}

TEST_F(HostWindow, LivesOnWithoutTheProgramOfMenus) {
    Choose("Down");
    // The menus are shown by a child process of the host. pkill returns 0 only if it has found
    // one, so the check also proves that the program was running.
    const std::string kill = "pkill -KILL -P " + std::to_string(host.Process()) + " KelvoDesktop";
    EXPECT_EQ(std::system(kill.c_str()), 0);
    for (int i = 0; i < 6; ++i) { // the first ones may come before the host has noticed
        Mouse(kLowGain, "mousedown 1 mousemove_relative -- 0 -20 mouseup 1");
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
    }
    EXPECT_GT(Value("Low Gain"), 2.5);
    Choose("Up Up Up Return"); // the factory preset before the last one
    EXPECT_EQ(Value("Mid Gain"), 0);
}

TEST_F(HostWindow, ClosesWhileAMenuIsOpen) {
    // The menu is still open when the request to close arrives. After the reopening, a menu has to
    // work as before.
    Choose("Down");
    CloseByFrame();
    Reopen();
    Choose("Up Up Up Return");
    EXPECT_EQ(Value("Mid Gain"), 0);
}
#endif

#ifdef KELVO_PAGES
void AddPresetBrowser(const TempFolder& root) {
    const std::string folder = root / "machine/Kelvo Audio/Preset Browser/V13/1";
    // The folder must exist before the copy: then the page goes into it under its own name,
    // whereas otherwise a file called "1" would be made.
    std::filesystem::create_directories(folder);
    std::filesystem::copy(KELVO_SOURCE "/examples/browser/preset_browser.html", folder);
}

TEST_F(HostWindow, ShowsThePresetBrowser) {
    // The fixture has opened a window already, before the page was there. The window is opened
    // again with the page in place, and then the same click brings the browser instead of a menu.
    AddPresetBrowser(server.Root());
    Mouse(kCloseButton, "click 1");
    Reopen();
    Mouse(kPresets, "click 1");
    desktop.Do("search --sync --onlyvisible --name '^Preset Browser$' windowfocus --sync");
    // Its only preset; until the page has its list, a click meets nothing.
    const std::string click =
        "search --name '^Preset Browser$' mousemove --window %1 60 70 click 1; sleep 0.5";
    for (int i = 0; i < 6; ++i) desktop.Do(click);
    EXPECT_EQ(Value("Mid Gain"), 6);
    EXPECT_GT(TurnUp(), 6);
    Mouse(kPreviousPreset, "click 1"); // the page steps, round to the same one
    EXPECT_EQ(Value("Mid Gain"), 6);

#ifdef KELVO_MENUS
    const double turned = TurnUp();
    desktop.Do("search --name '^Preset Browser$' mousemove --window %1 50 100 click 1"); // Save As...
    desktop.Do("search --sync --onlyvisible --name '^Save File$' windowfocus --sync");
    desktop.Do(click);
    desktop.Do("key Escape; while xdotool search --onlyvisible --name '^Save File$'; do sleep 0.1; done; "
               "xdotool getdisplaygeometry");
    // If the page had loaded its preset despite the dialog, a report of 6 would come first, and
    // that is less than the turned value.
    EXPECT_GT(TurnUp(), turned) << "the page loads nothing while its dialog is open";
    desktop.Do(click);
    EXPECT_EQ(Value("Mid Gain"), 6) << "and goes on afterwards";
#endif
}

TEST(PresetBrowser, GivesTheUsersPresetsToTheWindow) {
    const TempFolder root;
    // The variable is set, and the page and the preset are written, before the host starts, since
    // a process gets its environment at its start.
    const ScopedEnvironment place("KELVO_PLATFORM_ROOT", root.Text().c_str()); // there is no local server
    AddPresetBrowser(root);
    // The fourth number of the parameters, -7, is the one that is reported as Mid Gain.
    root.Write("shared/Kelvo Audio/Plug-In Settings/Three-Band Equaliser User Presets/100% mine.xps",
               R"(<PresetXMLTree version="2"><Preset Name="Mine" GenericType="Eq3B"><PresetData>
                  <Parameters Type="RealWorld">0 100 1 -7 1000 1 0 8000 1 0 * *</Parameters>
                  </PresetData></Preset></PresetXMLTree>)");
    const Desktop desktop;
    Program host({KELVO_BUILD "/bin/EqualiserHost", KELVO_BUILD "/Equaliser.bundle", root.Text()});
    host.Expect("Its window is open");
    const std::string browser =
        "search --sync --onlyvisible --name '^Preset Browser$' mousemove --window %1 ";
    const std::string preset = browser + "60 140 "; // behind the three of the factory
    const std::string window = "search --onlyvisible --name '^Three-Band Equaliser$' mousemove --window %1 ";
    for (int i = 0; i < 6; ++i) desktop.Do(preset + "click 1 sleep 0.5"); // until the page has its list
    host.Expect("Mid Gain -7.0");
    desktop.Do(window + "262 328 mousedown 1 mousemove_relative -- 0 -50 mouseup 1");
    // The same drag as in TurnUp(): -7 and 3.6 make -3.4.
    host.Expect("Mid Gain -3.4");

    // The preset is dragged into the equaliser's window. The small moves and pauses spread the
    // drag over several events; the second search makes %1 the equaliser for the way to 600, 328,
    // where the button is released.
    desktop.Do(preset + "mousedown 1 sleep 0.2 mousemove_relative 9 9 sleep 0.2 " + window +
               "600 328 sleep 0.5 mousemove_relative 2 2 sleep 0.5 mouseup 1");
    host.Expect("Mid Gain -7.0");
    desktop.Do(window + "480 26 click 1"); // Undo
    host.Expect("Mid Gain -3.4");

#ifdef KELVO_MENUS
    desktop.Do(browser + "60 90 click 1"); // Open Air
    host.Expect("Mid Gain");
    desktop.Do(window + "262 328 mousedown 1 mousemove_relative -- 0 -50 mouseup 1");
    const std::string turned = host.Expect("Mid Gain");
    desktop.Do(window + "418 26 click 1 search --sync --onlyvisible --name '^Save File$' windowfocus --sync");
    desktop.Do(Desktop::Accept("Save File")); // under the same name
    // Loading the other preset first changes the gain, so the final report can only come from the
    // saved one. That one is a new row, 25 pixels below this.
    desktop.Do(preset + "click 1");
    host.Expect("Mid Gain -7.0");
    for (int i = 0; i < 3; ++i) desktop.Do(browser + "60 165 click 1 sleep 0.5");
    EXPECT_EQ(host.Expect("Mid Gain"), turned);
#endif
}
#endif

} // namespace
