#include "support/Desktop.h"

#include "XWindow.h"
#include "support/Screenshot.h"

namespace {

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
        const platform::rect at = platform::bounds(window.GetNative());
        return Screenshot(at.left, at.top, at.width(), at.height());
    };
    paint({0, 0, 80, 60});
    desktop.Do("search --sync --onlyvisible --name ^Edges$");
    const std::vector<uint32_t> whole = paint({0, 0, 80, 60});
    EXPECT_EQ(std::ranges::count(whole, 0xFF0000u), 40 * 20);
    EXPECT_EQ(paint({-7, -5, 40, 40}), whole);
    EXPECT_EQ(paint({40, 20, 90, 90}), whole);
}

} // namespace
