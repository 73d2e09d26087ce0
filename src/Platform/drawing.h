#pragma once
// Fonts and how much room their texts take, pictures, and the look of the desktop's own menus.

#include "Platform/geometry.h"

#include <string>
#include <vector>

namespace platform {

/// Names a font. Caches compare and hash the whole record: leave at 0 what doesn't matter.
struct font_description {
    int32_t height = 0; // of a line, in pixels
    int32_t width = 0, escapement = 0, orientation = 0;
    int32_t weight = 0; // 700 is bold
    uint8_t italic = 0, underline = 0, strike_out = 0;
    uint8_t character_set = 0, output_precision = 0, clip_precision = 0;
    uint8_t quality = 0; // 3: not antialiased, 4: antialiased
    uint8_t pitch_and_family = 0;
    char16_t face[32] = {}; // ends with 0
};
static_assert(sizeof(font_description) == 92);

/// The face is UTF-8; what is longer than 31 units is cut.
KELVO_API font_description describe_font(const char* face, int height, bool bold = false,
                                         bool italic = false);

struct font;

/// The font of that name, or the one that replaces it here. Equal descriptions share one font, which stays
/// open until the library goes.
KELVO_API font* make_font(const font_description&);
/// The height is the font's. Each character asks the font file only once.
KELVO_API extent measure(font*, const char* utf8);

/// Rows from top to bottom without gaps; the bytes of a pixel are blue, green, red, alpha. Where all alphas
/// are 0 it is opaque.
struct bitmap {
    extent size{};
    std::vector<uint8_t> pixels{};
};

/// Remembers what was drawn on it, in this order. Colours are 0xAARRGGBB.
struct canvas {
    enum class kind { fill, line, text, picture };
    struct mark {
        kind what = kind::fill;
        rect bounds{}; // a line goes from its left top to its right bottom corner; a text is cut here
        uint32_t colour = 0;
        point at{}; // where a text or a picture begins
        std::string text{};
        font_description font{};
        const bitmap* picture = nullptr; // of whoever drew it
    };
    std::vector<mark> marks;
};

// How menus look by themselves

namespace menu_colours {
enum : uint32_t {
    background = 0xFFF0F0F0,
    text = 0xFF000000,
    disabled_text = 0xFF6D6D6D,
    selected_background = 0xFF0078D7,
    selected_text = 0xFFFFFFFF,
};
}
inline constexpr int menu_item_height = 20, menu_arrow_width = 16, check_mark_width = 16; // in pixels
KELVO_API const font_description& menu_font();
KELVO_API const bitmap& check_mark();

} // namespace platform
