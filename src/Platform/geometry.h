#pragma once
// Points and rectangles in pixels, as the desktop counts them.

#include "Export.h"

#include <cstdint>

namespace platform {

struct point {
    int32_t x = 0, y = 0;
    bool operator==(const point&) const = default;
};

struct extent {
    int32_t width = 0, height = 0;
    bool operator==(const extent&) const = default;
};

/// right and bottom lie outside.
struct rect {
    int32_t left = 0, top = 0, right = 0, bottom = 0;

    int32_t width() const { return right - left; }
    int32_t height() const { return bottom - top; }
    bool empty() const { return right <= left || bottom <= top; }
    bool contains(point p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
    rect moved(int32_t dx, int32_t dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
    bool operator==(const rect&) const = default;
};

} // namespace platform
