#pragma once
// Fonts, and how much room their texts take.

#include "Platform/geometry.h"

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

} // namespace platform
