/*
 * Copies a rectangle of the root window into a vector, over a display connection of its own that
 * it opens and closes on each call.
 */
#pragma once

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <cstdint>
#include <vector>

/// What the display shows there, row by row: 0xRRGGBB.
inline std::vector<uint32_t> Screenshot(int x, int y, int width, int height) {
    Display* const display = XOpenDisplay(nullptr);
    XImage* const image = XGetImage(display, DefaultRootWindow(display), x, y, unsigned(width),
                                    unsigned(height), AllPlanes, ZPixmap);
    std::vector<uint32_t> pixels;
    // With a width of 4, i = 6 is column 2 of row 1.
    for (int i = 0; i < width * height; ++i)
        pixels.push_back(uint32_t(XGetPixel(image, i % width, i / width) & 0xFFFFFF));
    XDestroyImage(image);
    XCloseDisplay(display);
    return pixels;
}
