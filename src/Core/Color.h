#pragma once

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// Three bytes in this order, as vertex arrays hold them.
struct KCRGBColor {
    constexpr KCRGBColor() = default;
    constexpr KCRGBColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue)
        : red(red), green(green), blue(blue) {}
    constexpr bool operator==(const KCRGBColor&) const = default;

    std::uint8_t red = 0, green = 0, blue = 0;
};

/// Four bytes in this order; alpha 0 is transparent, 255 opaque. The default is transparent black.
struct KCRGBAColor {
    constexpr KCRGBAColor() = default;
    constexpr KCRGBAColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue, std::uint8_t alpha)
        : red(red), green(green), blue(blue), alpha(alpha) {}
    constexpr bool operator==(const KCRGBAColor&) const = default;

    std::uint8_t red = 0, green = 0, blue = 0, alpha = 0;
};

static_assert(sizeof(KCRGBColor) == 3 && sizeof(KCRGBAColor) == 4);

} // namespace kvKelvoV13_1_0_186
