/*
 * Builds the menu font's description and the tick picture on the first call and hands out
 * references to these same two objects from then on.
 */
#include "Platform/drawing.h"

#include <string_view>

namespace platform {

const font_description& menu_font() {
    static const font_description font = describe_font("Sans", 15);
    return font;
}

const bitmap& check_mark() {
    constexpr std::string_view rows[] = {
        "................", "................", "................", "................",
        "............##..", "...........###..", "..........###...", ".........###....",
        "..##....###.....", "..###..###......", "...######.......", "....####........",
        ".....##.........", "................", "................", "................",
    };
    static const bitmap mark = [&] {
        bitmap made{{check_mark_width, int32_t(std::size(rows))}};
        // Each string must have exactly check_mark_width characters, since the size comes from
        // that constant. A '#' becomes the bytes 0, 0, 0, 255, opaque black; a '.' gets alpha 0.
        for (const std::string_view row : rows)
            for (const char c : row)
                made.pixels.insert(made.pixels.end(), {0, 0, 0, uint8_t(c == '#' ? 255 : 0)});
        return made;
    }();
    return mark;
}

} // namespace platform
