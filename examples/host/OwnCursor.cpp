#include "OwnCursor.h"

#include <X11/Xcursor/Xcursor.h>

#include <algorithm>
#include <string_view>

/// Modules have a hot spot and a picture, files a directory before it. An animated cursor has several such
/// files: the first one is shown.
Cursor MakeOwnCursor(Display* display, std::span<const uint8_t> bytes) {
    size_t start = 0;
    if (!bytes.empty() && bytes[0] == 'R')
        start = size_t(std::ranges::search(bytes, std::string_view("icon")).end() - bytes.begin()) + 4;
    const auto number = [&](size_t at, size_t size) {
        uint32_t n = 0;
        at += start;
        for (size_t i = 0; i < size && at + i < bytes.size(); ++i) n |= uint32_t(bytes[at + i]) << 8 * i;
        return n;
    };
    const bool isFile = number(4, 4) != 40;
    const size_t hotSpot = isFile ? 10 : 0, picture = isFile ? number(18, 4) : 4;
    const size_t width = number(picture + 4, 4), height = number(picture + 8, 4) / 2; // the rest is a mask
    const size_t bits = number(picture + 14, 2), used = number(picture + 32, 4);
    if (number(picture, 4) != 40 || width > 256 || height > 256 || bits > 32) return None;

    const size_t colours = picture + 40, rows = colours + 4 * (used || bits > 8 ? used : 1 << bits);
    const size_t row = (width * bits + 31) / 32 * 4, maskRow = (width + 31) / 32 * 4;
    XcursorImage* const image = XcursorImageCreate(int(width), int(height));
    image->xhot = number(hotSpot, 2);
    image->yhot = number(hotSpot + 2, 2);
    XcursorPixel* pixel = image->pixels;
    for (size_t y = height; y-- > 0;) // the last row comes first
        for (size_t x = 0; x < width; ++x) {
            uint32_t colour = number(rows + y * row + x * bits / 8, (bits + 7) / 8);
            if (bits <= 8) // the first pixel of a byte is in its highest bits
                colour = number(colours + 4 * (colour >> (-(x + 1) * bits & 7) & ((1 << bits) - 1)), 4);
            const bool isClear = number(rows + height * row + y * maskRow + x / 8, 1) >> (~x & 7) & 1;
            const uint32_t alpha = bits == 32 ? colour >> 24 : isClear && !colour ? 0 : 255;
            const auto channel = [&](int shift) { return (colour >> shift & 255) * alpha / 255 << shift; };
            *pixel++ = alpha << 24 | channel(16) | channel(8) | channel(0);
        }
    const Cursor cursor = XcursorImageLoadCursor(display, image);
    XcursorImageDestroy(image);
    return cursor;
}
