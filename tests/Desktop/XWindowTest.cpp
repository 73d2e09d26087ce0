#include "support/Desktop.h"

#include "XWindow.h"

#include <X11/Xutil.h>

namespace {

/// 0xRRGGBB.
unsigned long PixelOf(platform::window* window, int x, int y) {
    Display* const display = XOpenDisplay(nullptr);
    const auto shown = reinterpret_cast<Window>(platform::property(window, platform::native_window));
    XImage* const image = XGetImage(display, shown, x, y, 1, 1, AllPlanes, ZPixmap);
    const unsigned long pixel = image ? XGetPixel(image, 0, 0) & 0xFFFFFF : 0;
    if (image) XDestroyImage(image);
    XCloseDisplay(display);
    return pixel;
}

TEST(XWindow, ShowsADrawingInItsPlaceThatReachesBeyondTheEdges) {
    const Desktop desktop;
    XWindow window("Edges", {80, 60});
    const auto paint = [&window](const platform::rect& drawn) {
        window.Paint([&drawn](cairo_t* context) {
            cairo_rectangle(context, 20, 20, 40, 20);
            cairo_set_source_rgb(context, 1, 0, 0);
            cairo_fill(context);
            return drawn;
        });
        while (window.Feed()) platform::run_pending();
    };
    paint({0, 0, 80, 60});
    desktop.Do("search --sync --onlyvisible --name ^Edges$");
    for (const platform::rect& drawn : {platform::rect{-7, -5, 40, 40}, {40, 20, 90, 90}}) {
        paint(drawn);
        for (const auto& [x, y] : {std::pair(20, 20), {59, 39}})
            EXPECT_EQ(PixelOf(window.GetNative(), x, y), 0xFF0000u);
        for (const auto& [x, y] : {std::pair(19, 20), {20, 19}, {60, 39}, {59, 40}})
            EXPECT_EQ(PixelOf(window.GetNative(), x, y), 0u);
    }
}

} // namespace
