// The equaliser in a real window, and somebody who uses it.

#include "support/Desktop.h"
#include "support/TempFolder.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace {

/// A place in the equaliser's window.
struct Place {
    int x, y;
    std::string Text() const { return std::to_string(x) + " " + std::to_string(y); }
};
constexpr Place kMidGain{262, 328}, kCloseButton{745, -10};

class HostWindow : public testing::Test {
protected:
    HostWindow() { WaitForWindow(); }

    void WaitForWindow() {
        host.Expect("Its window is open");
        desktop.Do("search --sync --onlyvisible --name '^Three-Band Equaliser$' windowfocus --sync");
    }
    /// In the window.
    void Mouse(Place at, const std::string& actions) {
        desktop.Do("search --onlyvisible --name '^Three-Band Equaliser$' mousemove --window %1 " + at.Text() +
                   " " + actions);
    }
    void Type(Place at, const std::string& text, const std::string& key) {
        Mouse(at, "click --repeat 2 --delay 0 1");
        desktop.Do("type --delay 0 -- '" + text + "'");
        desktop.Do("key " + key);
    }
    /// Of the next report.
    double Value(const std::string& parameter) {
        const std::string line = host.Expect(parameter);
        return std::atof(line.c_str() + line.find(parameter) + parameter.size());
    }
    /// How a control looks.
    std::string Picture(Place centre) {
        Display* const display = XOpenDisplay(nullptr);
        Window root = DefaultRootWindow(display), child = 0;
        int x = 0, y = 0, ignored;
        unsigned mask;
        Mouse(centre, "");
        XQueryPointer(display, root, &root, &child, &x, &y, &ignored, &ignored, &mask);
        XImage* const image = XGetImage(display, root, x - 25, y - 25, 50, 50, AllPlanes, ZPixmap);
        std::string pixels(image->data, size_t(image->bytes_per_line) * 50);
        XDestroyImage(image);
        XCloseDisplay(display);
        return pixels;
    }

    TempFolder folder;
    ScopedEnvironment root{"KELVO_PLATFORM_ROOT", folder.Text().c_str()};
    Desktop desktop;
    Program host{{KELVO_BUILD "/bin/EqualiserHost", KELVO_BUILD "/Equaliser.bundle", folder.Text()}};
};

TEST_F(HostWindow, KnobsTurn) {
    const std::string before = Picture(kMidGain);
    Mouse(kMidGain, "mousedown 1 mousemove_relative -- 0 -50 mouseup 1");
    const double turned = Value("Mid Gain"), level = Value("comes out at");
    EXPECT_GT(turned, 0);
    EXPECT_NEAR(level, turned - 12, 0.5);
    EXPECT_NE(Picture(kMidGain), before);

    desktop.Do("keydown ctrl");
    Mouse(kMidGain, "mousedown 1 mousemove_relative -- 0 -50 mouseup 1");
    desktop.Do("keyup ctrl");
    const double finer = Value("Mid Gain");
    EXPECT_GT(finer, turned);
    EXPECT_LT(finer, turned + 2) << "50 pixels are 3.6 dB without Ctrl";

    Type(kMidGain, "-7", "Escape");
    Type(kMidGain, "-9", "Return");
    EXPECT_EQ(Value("Mid Gain"), -9);
}

TEST_F(HostWindow, ClosesAndOpensAgain) {
    Mouse(kMidGain, "click --repeat 2 --delay 0 1"); // a text box is open
    Mouse(kCloseButton, "click 1");
    host.Expect("Its window is closed");
    host.Say("");
    WaitForWindow();
    Type(kMidGain, "3", "Return");
    EXPECT_EQ(Value("Mid Gain"), 3);
    Mouse(kCloseButton, "click 1");
    host.Expect("Its window is closed");
    EXPECT_EQ(host.Wait(), 0);
}

} // namespace
