// Draws the pictures of the equaliser's GUI, at double resolution. It runs when the plug-in is built. Places
// and numbers are those of Resources/GUIXML/1000.xml.

#include <ft2build.h>
#include FT_FREETYPE_H
#include <png.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <numbers>
#include <string>
#include <vector>

namespace {

constexpr int kPixels = 2; ///< for each unit, in both directions

struct Colour {
    double red, green, blue, alpha = 1;
};
constexpr Colour kNight{0.065, 0.078, 0.106}, kPanel{0.114, 0.137, 0.176}, kEdge{0.2, 0.235, 0.29},
    kGrid{0.165, 0.195, 0.245}, kSilver{0.66, 0.7, 0.76}, kWhite{0.93, 0.95, 0.97}, kAmber{1, 0.667, 0.157};

// Part 0 gives a and part 1 gives b.
Colour Mix(const Colour& a, const Colour& b, double part) {
    return {std::lerp(a.red, b.red, part), std::lerp(a.green, b.green, part), std::lerp(a.blue, b.blue, part),
            std::lerp(a.alpha, b.alpha, part)};
}

// ---- Shapes: how far a point is outside. Less than 0: inside. ----

auto Box(double left, double top, double width, double height, double radius) {
    // By symmetry one corner stands for all four: dx and dy tell how far the point lies beyond the
    // centre of that corner's circle. For a box of 10 by 10 at (0, 0) with radius 2, the point
    // (10, 5) gives dx = 2 and dy = -3, so the result is 2 + 0 - 2 = 0: on the edge.
    return [=](double x, double y) {
        const double dx = std::abs(x - left - width / 2) - width / 2 + radius;
        const double dy = std::abs(y - top - height / 2) - height / 2 + radius;
        return std::hypot(std::max(dx, 0.0), std::max(dy, 0.0)) + std::min(std::max(dx, dy), 0.0) - radius;
    };
}
auto Disc(double centreX, double centreY, double radius) {
    return [=](double x, double y) { return std::hypot(x - centreX, y - centreY) - radius; };
}
// Measures to the nearest point of the segment. The clamp keeps that point between the ends, which
// makes them round. The ends must differ, or the division is by 0.
auto Line(double x1, double y1, double x2, double y2, double thickness) {
    return [=](double x, double y) {
        const double dx = x2 - x1, dy = y2 - y1;
        const double along = std::clamp(((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy), 0.0, 1.0);
        return std::hypot(x - x1 - along * dx, y - y1 - along * dy) - thickness / 2;
    };
}
/// Degrees grow clockwise from the top.
auto Arc(double centreX, double centreY, double radius, double thickness, double from, double to) {
    return [=](double x, double y) {
        const double dx = x - centreX, dy = y - centreY;
        // With these arguments atan2 gives 0 at the top, 90 at the right and -90 at the left.
        // Clamping moves a point beyond the arc to one of its ends, so the ends are round.
        const double degree = std::clamp(std::atan2(dx, -dy) * 180 / std::numbers::pi, from, to);
        const double angle = degree * std::numbers::pi / 180;
        return std::hypot(dx - radius * std::sin(angle), dy + radius * std::cos(angle)) - thickness / 2;
    };
}

// ---- Pictures ----

class Picture {
public:
    /// In units, and transparent.
    Picture(int width, int height)
        : m_Width(width * kPixels), m_Height(height * kPixels),
          m_Pixels(size_t(m_Width) * size_t(m_Height), Colour{0, 0, 0, 0}) {}

    /// The colour changes from the top of the picture to its bottom.
    template <class Shape> void Fill(const Shape& shape, const Colour& top, const Colour& bottom) {
        for (int y = 0; y < m_Height; ++y)
            for (int x = 0; x < m_Width; ++x) {
                // The shape is asked at the pixel's centre, in units, and its answer is turned
                // into pixels. Cover then falls from 1 to 0 over one pixel across the edge: -0.5
                // gives 1, 0 gives 0.5, and 0.5 gives 0.
                const double outside = shape((x + 0.5) / kPixels, (y + 0.5) / kPixels) * kPixels;
                Blend(x, y, Mix(top, bottom, double(y) / m_Height), std::clamp(0.5 - outside, 0.0, 1.0));
            }
    }
    template <class Shape> void Fill(const Shape& shape, const Colour& colour) {
        Fill(shape, colour, colour);
    }

    /// From the left end of its base line.
    void Write(FT_Face font, const std::string& text, double left, double baseLine, int size,
               const Colour& colour) {
        FT_Set_Pixel_Sizes(font, 0, FT_UInt(size * kPixels));
        int x = int(left * kPixels);
        for (const char character : text) {
            // Each byte is taken as one character, so texts have to be ASCII. A character that
            // can't be loaded takes no room.
            if (FT_Load_Char(font, FT_ULong(character), FT_LOAD_RENDER) != 0) continue;
            const FT_GlyphSlot glyph = font->glyph;
            // FreeType counts bitmap_top upwards from the base line, while rows here count
            // downwards.
            const int top = int(baseLine * kPixels) - glyph->bitmap_top;
            for (int row = 0; row < int(glyph->bitmap.rows); ++row)
                for (int column = 0; column < int(glyph->bitmap.width); ++column)
                    Blend(x + glyph->bitmap_left + column, top + row, colour,
                          glyph->bitmap.buffer[row * glyph->bitmap.pitch + column] / 255.0);
            // The advance is in 64ths of a pixel.
            x += int(glyph->advance.x >> 6);
        }
    }

    // Writes the colours as they are, since PNG, too, keeps them apart from alpha. A failure ends
    // the program with status 1, so a build can notice it.
    void Save(const std::string& folder, int number) const {
        std::vector<png_byte> bytes;
        for (const Colour& pixel : m_Pixels)
            for (const double value : {pixel.red, pixel.green, pixel.blue, pixel.alpha})
                bytes.push_back(png_byte(std::lround(value * 255)));
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        image.width = png_uint_32(m_Width);
        image.height = png_uint_32(m_Height);
        image.format = PNG_FORMAT_RGBA;
        const std::string file = folder + '/' + std::to_string(number) + ".png";
        if (png_image_write_to_file(&image, file.c_str(), 0, bytes.data(), 0, nullptr)) return;
        std::fprintf(stderr, "%s: %s\n", file.c_str(), image.message);
        std::exit(1);
    }

private:
    void Blend(int x, int y, const Colour& colour, double cover) {
        cover *= colour.alpha;
        // Without cover there is nothing to do, and on a transparent pixel the division below
        // would be 0 / 0.
        if (cover == 0 || x < 0 || y < 0 || x >= m_Width || y >= m_Height) return;
        Colour& pixel = m_Pixels[size_t(y) * size_t(m_Width) + size_t(x)];
        // Colours are not multiplied by alpha, so the new one counts by its share of the resulting
        // alpha. Cover 0.5 on a transparent pixel gives alpha 0.5 and a share of 1: the pixel
        // takes the whole colour, and no black from below. On an opaque pixel the same cover gives
        // alpha 1 and a share of 0.5.
        const double alpha = cover + pixel.alpha * (1 - cover);
        pixel = Mix(pixel, colour, cover / alpha);
        // Mix has blended alpha as well, which is not the sum wanted here.
        pixel.alpha = alpha;
    }

    int m_Width, m_Height; ///< in pixels
    std::vector<Colour> m_Pixels;
};

// The edge is what the smaller inner box leaves uncovered: one unit all around. The inner radius
// is smaller by that unit, too, so the edge keeps its width in the corners.
void DrawPanel(Picture& picture, double left, double top, double width, double height) {
    picture.Fill(Box(left, top, width, height, 7), kEdge);
    picture.Fill(Box(left + 1, top + 1, width - 2, height - 2, 6), kPanel);
}

/// The graph fills 720 by 180 units from (20, 60) on: 4.5 for each dB, 240 for each decade.
void DrawGrid(Picture& picture, FT_Face font) {
    for (const double hertz : {50, 100, 200, 500, 1000, 2000, 5000, 10000}) {
        // 20 Hz lies at x = 20 and 20 kHz, three decades further, at 740. 200 Hz comes to 20 + 240
        // * 1 = 260.
        const double x = 20 + 240 * std::log10(hertz / 20);
        picture.Fill(Line(x, 60, x, 240, 1), kGrid);
        const std::string text =
            hertz < 1000 ? std::to_string(int(hertz)) : std::to_string(int(hertz) / 1000) + "k";
        picture.Write(font, text, x + 4, 236, 9, kSilver);
    }
    for (int level = -12; level <= 12; level += 6) {
        // 0 dB lies in the middle at 150, +12 dB at 96 and -12 dB at 204.
        const double y = 150 - 4.5 * level;
        picture.Fill(Line(20, y, 740, y, 1), level == 0 ? kEdge : kGrid);
        picture.Write(font, (level > 0 ? "+" : "") + std::to_string(level), 22, y - 3, 9, kSilver);
    }
}

Picture DrawBackground(FT_Face font) {
    Picture picture(760, 396);
    picture.Fill(Box(0, 0, 760, 396, 0), kPanel, kNight);
    DrawPanel(picture, 12, 52, 736, 196);
    DrawGrid(picture, font);
    for (int band = 0; band < 3; ++band) {
        // The bands' panels begin at 12, 224 and 436. Each is 204 wide, which leaves a gap of 8,
        // and the next step, 648, is where the output's panel begins.
        const int left = 12 + 212 * band;
        DrawPanel(picture, left, 256, 204, 128);
        picture.Write(font, std::vector{"LOW", "MID", "HIGH"}[size_t(band)], left + 10, 274, 11, kAmber);
        picture.Write(font, "Gain", left + 26, 295, 10, kSilver);
        picture.Write(font, "Frequency", left + 77, 295, 10, kSilver);
        picture.Write(font, "Width", left + 154, 295, 10, kSilver);
    }
    DrawPanel(picture, 648, 256, 100, 128);
    picture.Write(font, "OUTPUT", 658, 274, 11, kAmber);
    picture.Write(font, "Gain", 672, 295, 10, kSilver);
    return picture;
}

/// 64 by 74 units, with room for the value below. The arc begins at `from` degrees.
Picture DrawKnob(double from, double degree) {
    Picture picture(64, 74);
    const double x = 32, y = 28;
    picture.Fill(Arc(x, y, 23, 3.5, -135, 135), kGrid);
    // An arc without length would still leave a dot, because its ends are round.
    if (degree != from)
        picture.Fill(Arc(x, y, 23, 3.5, std::min(from, degree), std::max(from, degree)), kAmber);
    picture.Fill(Disc(x, y + 1.5, 18), {0, 0, 0, 0.35});
    picture.Fill(Disc(x, y, 17.5), {0.36, 0.41, 0.49}, kNight);
    picture.Fill(Disc(x, y, 16), {0.27, 0.315, 0.385}, {0.1, 0.12, 0.16});
    // 0 degrees points up, and y grows downwards, hence the minus before the cosine.
    const double angle = degree * std::numbers::pi / 180;
    picture.Fill(Line(x + 7 * std::sin(angle), y - 7 * std::cos(angle), x + 13 * std::sin(angle),
                      y - 13 * std::cos(angle), 2.5),
                 kWhite);
    return picture;
}

/// Around the knobs that keys move, and that go along when one of them is dragged.
Picture DrawSelection() {
    Picture picture(64, 74);
    const auto frame = Box(2, 1, 60, 72, 6);
    // The absolute distance turns the filled box into its outline: half a unit to each side of the
    // edge.
    picture.Fill([&](double x, double y) { return std::abs(frame(x, y)) - 0.5; }, Mix(kPanel, kSilver, 0.6));
    return picture;
}

/// Idle, selected and disabled.
void SaveButtons(const std::string& folder, int number, int width) {
    for (const Colour& colour : {Colour{0.19, 0.225, 0.28}, Colour{0.42, 0.32, 0.16}, kPanel}) {
        Picture picture(width, 26);
        picture.Fill(Box(0, 0, width, 26, 5), kEdge);
        picture.Fill(Box(1, 1, width - 2, 24, 4), colour, Mix(colour, kNight, 0.5));
        picture.Save(folder, number++);
    }
}

/// The lit picture covers the dark one as far as the level goes.
Picture DrawMeter(bool isLit) {
    Picture picture(12, 112);
    for (int step = 0; step < 28; ++step) {
        // Step 0 is at the top. From there come 3 red steps, 6 amber ones and 19 green ones, and
        // 28 steps of 4 units fill the height of 112.
        const Colour lit = step < 3 ? Colour{0.95, 0.3, 0.25} : step < 9 ? kAmber : Colour{0.35, 0.8, 0.5};
        picture.Fill(Box(0, step * 4 + 0.5, 12, 3, 1), isLit ? lit : Mix(lit, kNight, 0.82));
    }
    return picture;
}

/// Stands above the texts of the about box, which shows each pixel as it is.
Picture DrawAbout(FT_Face font) {
    Picture picture(150, 45);
    picture.Fill(Box(0, 0, 150, 45, 0), kPanel, kNight);
    picture.Write(font, "Three-Band EQ", 12, 27, 15, kAmber);
    return picture;
}

/// Idle and selected.
void SaveMarkers(const std::string& folder, int number, FT_Face font, const char* letter) {
    for (const Colour& ring : {Colour{0, 0, 0, 0.4}, kWhite}) {
        Picture picture(18, 18);
        picture.Fill(Disc(9, 9, 9), ring);
        picture.Fill(Disc(9, 9, 7.5), kAmber, {0.85, 0.45, 0.05});
        picture.Write(font, letter, *letter == 'M' ? 4.5 : 5.5, 13, 11, kNight);
        picture.Save(folder, number++);
    }
}

} // namespace

int main(int argc, char** argv) {
    FT_Library library = nullptr;
    FT_Face font = nullptr;
    if (argc != 3 || FT_Init_FreeType(&library) != 0 || FT_New_Face(library, argv[2], 0, &font) != 0) {
        std::fprintf(stderr, "usage: %s RESOURCES FONT.ttf\n", argv[0]);
        return 2;
    }
    const std::string resources = argv[1], folder = resources + "/PNG_2";
    DrawAbout(font).Save(resources + "/PNG_", 110);
    Picture background = DrawBackground(font);
    background.Save(folder, 100);
    // This darkens the picture itself, so number 100 has to be saved before.
    background.Fill(Box(0, 0, 760, 396, 0), {0, 0, 0, 0.5}); // the skin "Night"
    background.Save(folder, 101);
    SaveMarkers(folder, 160, font, "L");
    SaveMarkers(folder, 170, font, "M");
    SaveMarkers(folder, 180, font, "H");
    SaveButtons(folder, 120, 26);
    SaveButtons(folder, 130, 52);
    SaveButtons(folder, 140, 150);
    DrawSelection().Save(folder, 195);
    DrawMeter(false).Save(folder, 150);
    DrawMeter(true).Save(folder, 151);
    // 61 frames lead from -135 to 135 degrees. Frame 30 stands at 0, where the knobs of the second
    // row, whose arc begins in the middle, show no arc.
    for (int frame = 0; frame <= 60; ++frame) {
        const double degree = -135 + 4.5 * frame;
        DrawKnob(-135, degree).Save(folder, 200 + frame);
        DrawKnob(0, degree).Save(folder, 300 + frame);
    }
    FT_Done_FreeType(library);
}
