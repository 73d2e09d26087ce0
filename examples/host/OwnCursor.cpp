/*
 * Turns the bytes of a Windows cursor, from a module, a file or an animated file, into an X cursor
 * at the scale of the first screen. MakeOwnCursor() finds the first picture of an animation,
 * ReadCursor() finds hot spot and picture, and ReadPNG() or ReadBitmap() decodes that into a cairo
 * surface, which is then painted at its final size. Reading goes through From() and Number(),
 * which stop at the end of the data: missing bytes count as 0. Data that can't be decoded ends in
 * None.
 */
#include "OwnCursor.h"

#include <Platform/windows.h>

#include <X11/Xcursor/Xcursor.h>
#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string_view>

namespace {

using Bytes = std::span<const uint8_t>;
using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;

constexpr size_t kLongest = 256; ///< side of a picture

/// Nothing stands behind the end.
Bytes From(Bytes bytes, size_t start) { return bytes.subspan(std::min(start, bytes.size())); }
// The lowest byte comes first: 28 00 00 00 is 40. The size can be 4 at most, as the result has 32
// bits.
uint32_t Number(Bytes bytes, size_t at, size_t size = 4) {
    uint32_t number = 0;
    for (size_t i = 0; i < size && at + i < bytes.size(); ++i) number |= uint32_t(bytes[at + i]) << 8 * i;
    return number;
}
bool Begins(Bytes bytes, std::string_view text) {
    return bytes.size() >= text.size() && !std::memcmp(bytes.data(), text.data(), text.size());
}

// Three bytes of each side are read with the lowest first, so 256, stored as 00 00 01 00, becomes
// 0x010000 and passes the mask, while 512 becomes 0x020000 and doesn't. An empty surface is
// returned then.
Surface ReadPNG(Bytes bytes) {
    // Its sides have the highest byte first, and must be below 512.
    if ((Number(bytes, 16, 3) | Number(bytes, 20, 3)) & 0xFEFFFF) return {nullptr, cairo_surface_destroy};
    // Cairo asks for the data piece by piece, and the span shrinks from the front to remember the
    // position. Asking for more than is left makes the surface one with an error status, which
    // ReadCursor() checks.
    const auto read = [](void* rest, unsigned char* to, unsigned size) {
        auto& from = *static_cast<Bytes*>(rest);
        if (size > from.size()) return CAIRO_STATUS_READ_ERROR;
        std::copy_n(from.begin(), size, to);
        from = from.subspan(size);
        return CAIRO_STATUS_SUCCESS;
    };
    return {cairo_image_surface_create_from_png_stream(read, &bytes), cairo_surface_destroy};
}

/// A header, its colours, the picture and a mask of what is clear, which has the same rows once more.
Surface ReadBitmap(Bytes bytes) {
    // The header counts the rows of picture and mask together: 64 means a height of 32. The value
    // is widened before abs() because the lowest 32-bit number has no positive counterpart.
    const auto rows = int32_t(Number(bytes, 8)); // below 0: the first one comes first
    const size_t width = Number(bytes, 4), height = size_t(std::abs(int64_t(rows))) / 2;
    const size_t bits = Number(bytes, 14, 2), used = Number(bytes, 32);
    // Rows are filled up to whole groups of 4 bytes: 20 pixels of 4 bits are 80 bits, which take
    // 12 bytes.
    const size_t row = (width * bits + 31) / 32 * 4, maskRow = (width + 31) / 32 * 4;
    const Bytes colours = From(bytes, 40);
    // With no count given, up to 8 bits means a full table: 16 colours, or 64 bytes, for 4 bits.
    // Larger depths have just the colours that are counted, often none.
    const Bytes picture = From(colours, 4 * (used || bits > 8 ? used : size_t(1) << bits));
    const Bytes mask = From(picture, height * row);
    const bool isKnown = Number(bytes, 0) == 40 && !Number(bytes, 16) && // not compressed
                         (bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32);
    // The picture has to be complete, but the mask needn't be: its missing bits read as 0, which
    // is opaque.
    if (!isKnown || !width || !height || width > kLongest || height > kLongest ||
        picture.size() < height * row)
        return {nullptr, cairo_surface_destroy};

    // Gives red, green and blue in the low 24 bits. 16-bit pixels have 5 bits for each, moved to
    // the top of their byte. Smaller ones are an index into the table: with 4 bits, pixel 0 is
    // shifted by 4 and pixel 1 by 0.
    const auto pixel = [&](size_t x, size_t y) {
        const uint32_t value = Number(picture, y * row + x * bits / 8, (bits + 7) / 8);
        if (bits == 16) return (value >> 10 & 31) << 19 | (value >> 5 & 31) << 11 | (value & 31) << 3;
        if (bits > 8) return value;
        // The first pixel of a byte is in its highest bits.
        return Number(colours, 4 * (value >> (-(x + 1) * bits & 7) & ((1U << bits) - 1)), 3);
    };
    bool hasAlpha = false;
    // A 32-bit picture whose highest bytes are all 0 has no transparency of its own. Taken
    // literally it would be invisible, so the mask decides instead.
    for (size_t i = 3; bits == 32 && i < height * row; i += 4) hasAlpha |= picture[i] != 0;

    Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, int(width), int(height)),
                    cairo_surface_destroy);
    auto* to = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(surface.get()));
    for (size_t line = 0; line < height; ++line)
        for (size_t x = 0; x < width; ++x) {
            // Rows are stored from the bottom up unless their number is negative.
            const size_t y = rows < 0 ? line : height - 1 - line;
            const uint32_t colour = pixel(x, y);
            const bool isClear = Number(mask, y * maskRow + x / 8, 1) >> (~x & 7) & 1;
            // The picture's own alpha wins. Otherwise a pixel is clear if the mask says so and it
            // is black; a masked pixel of another colour is drawn opaque.
            const uint32_t alpha = hasAlpha ? colour >> 24 : isClear && !(colour & 0xFFFFFF) ? 0 : 255;
            // Cairo wants colours multiplied by alpha: 200 at alpha 128 becomes 100.
            const auto channel = [&](int shift) { return (colour >> shift & 255) * alpha / 255 << shift; };
            *to++ = alpha << 24 | channel(16) | channel(8) | channel(0);
        }
    cairo_surface_mark_dirty(surface.get());
    return surface;
}

/// Modules have a hot spot and a picture. Files have a directory before pictures of several sizes: the one
/// that is next to the usual size is shown.
XcursorImage* ReadCursor(Bytes bytes, double scale) {
    Bytes hotSpot = bytes, picture = From(bytes, 4);
    // In a module, 4 bytes of hot spot come before the bitmap header, which starts with its size,
    // 40. Anything else is read as a file, with 6 bytes in front and 16 for each entry.
    if (Number(bytes, 4) != 40) {
        size_t best = SIZE_MAX;
        for (size_t i = 0; i < Number(bytes, 4, 2); ++i) {
            const Bytes entry = From(bytes, 6 + 16 * i);
            // A width of 0 stands for 256. Of 16 and 48, both 16 away from 32, the one listed
            // first is kept.
            const size_t width = Number(entry, 0, 1), off = size_t(std::abs((width ? int(width) : 256) - 32));
            if (off >= best) continue;
            best = off;
            hotSpot = From(entry, 4);
            picture = From(bytes, Number(entry, 12));
        }
    }
    const Surface surface = Begins(picture, "\x89PNG") ? ReadPNG(picture) : ReadBitmap(picture);
    if (!surface || cairo_surface_status(surface.get())) return nullptr;
    const auto scaled = [scale](size_t length) { return int(std::lround(double(length) * scale)); };
    const int width = scaled(size_t(cairo_image_surface_get_width(surface.get()))),
              height = scaled(size_t(cairo_image_surface_get_height(surface.get())));
    XcursorImage* const image = XcursorImageCreate(width, height);
    // Rounding must not move the hot spot out of the picture: at most it lies on the last column.
    image->xhot = XcursorDim(std::min(scaled(Number(hotSpot, 0, 2)), width - 1));
    image->yhot = XcursorDim(std::min(scaled(Number(hotSpot, 2, 2)), height - 1));
    // Painting blends with what is there, so the pixels have to start out clear.
    std::fill_n(image->pixels, width * height, 0);
    const Surface shown(cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(image->pixels),
                                                            CAIRO_FORMAT_ARGB32, width, height, width * 4),
                        cairo_surface_destroy);
    cairo_t* const context = cairo_create(shown.get());
    cairo_scale(context, scale, scale);
    cairo_set_source_surface(context, surface.get(), 0, 0);
    cairo_paint(context);
    cairo_destroy(context);
    return image;
}

} // namespace

Cursor MakeOwnCursor(Display* display, std::span<const uint8_t> bytes) {
    if (Begins(bytes, "RIFF")) { // an animated one: its first picture is shown, a file in a list of chunks
        // A list is entered by skipping its 12 bytes of header, other chunks are skipped whole.
        // Odd sizes have a byte of padding: 5 bytes of content take 14. Each step goes forward, so
        // the loop ends even without an icon, with nothing left to read.
        for (bytes = From(bytes, 12); !bytes.empty() && !Begins(bytes, "icon");) {
            const size_t size = Number(bytes, 4);
            bytes = From(bytes, Begins(bytes, "LIST") ? 12 : 8 + size + size % 2);
        }
        bytes = From(bytes, 8);
    }
    // 96 dots per inch is a scale of 1, so 144 makes a picture of 32 pixels 48 wide.
    XcursorImage* const image = ReadCursor(bytes, platform::screens().front().dpi / 96.0);
    if (!image) return None;
    const Cursor cursor = XcursorImageLoadCursor(display, image);
    // ReadCursor() leaves the image to its caller, and the cursor on the server doesn't need it
    // any more.
    XcursorImageDestroy(image);
    return cursor;
}
