/*
 * Draws small pictures through the engine and reads single pixels to see what came out. A test
 * writes its commands in a callback; Picture then closes the stream, has the engine play it on an
 * image surface and gives out the colours. The cairo context and its pixels stay between calls of
 * Draw, so a later stream draws over the earlier one and would also inherit a cairo error from it.
 */
#include "CairoEngine.h"

#include "Core/Color.h"
#include "GraphicStream/Writer.h"
#include "Platform/controls.h"
#include "TextField.h"
#include "support/TempFolder.h"
#include "support/TestImages.h"
#include "support/TestWindow.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>

using namespace kvGS;

namespace {

constexpr KCRGBAColor kRed{255, 0, 0, 255}, kBlue{0, 0, 255, 255};

/// 40 x 40 pixels, black at first.
class Picture {
public:
    // A new cairo context paints in opaque black.
    explicit Picture(double scale = 1) {
        cairo_paint(m_Cairo);
        cairo_scale(m_Cairo, scale, scale);
    }
    ~Picture() {
        cairo_destroy(m_Cairo);
        cairo_surface_destroy(m_Surface);
    }

    void Draw(const std::function<void(KCGraphicStreamBinaryWriter&)>& write) {
        KCGraphicStreamBinaryWriter writer;
        writer.OpenStream({});
        write(writer);
        writer.CloseFrame(eEndStream);
        EXPECT_EQ(m_Engine.Draw(m_Cairo, static_cast<char*>(writer.GetStreamMemObj().GetPtr())), 0);
        // Cairo may hold drawing back, so the surface has to be flushed before its memory is read
        // directly.
        cairo_surface_flush(m_Surface);
    }
    /// 0xRRGGBB.
    uint32_t At(int x, int y) const {
        // Rows lie a stride of bytes apart, which need not be the width times four. The top byte
        // of an RGB24 pixel is unused and masked off.
        const auto* row =
            cairo_image_surface_get_data(m_Surface) + y * cairo_image_surface_get_stride(m_Surface);
        return reinterpret_cast<const uint32_t*>(row)[x] & 0xFFFFFF;
    }

private:
    // The order matters: the context is made from the surface above it.
    cairo_surface_t* m_Surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 40, 40);
    cairo_t* m_Cairo = cairo_create(m_Surface);
    CairoEngine m_Engine;
};

TEST(CairoEngine, ClipsUntilTheFrameEnds) {
    Picture picture;
    picture.Draw([](KCGraphicStreamBinaryWriter& writer) {
        SGSFrame frame;
        frame.rect = {10, 10, 0, 0}; // its size doesn't clip
        writer.OpenFrame(frame);
        // This counts from the frame's origin, so 0 to 5 means the pixels 10 to 14, and the rest
        // of the red is cut off.
        writer.ClipRect({0, 0, 5, 5});
        writer.DrawSolidRect(kRed, KURect<short>(0, 0, 20, 20));
        writer.CloseFrame(eEndFrame);
        // The end of the frame has taken away its origin as well as its clip, so this lands at 30.
        writer.DrawSolidRect(kBlue, KURect<short>(30, 30, 40, 40));
    });
    EXPECT_EQ(picture.At(9, 10), 0u);
    EXPECT_EQ(picture.At(14, 14), 0xFF0000u);
    EXPECT_EQ(picture.At(15, 15), 0u);
    EXPECT_EQ(picture.At(30, 39), 0x0000FFu);

    picture.Draw([](KCGraphicStreamBinaryWriter& writer) { writer.DrawXORRect({0, 0, 40, 40}); });
    EXPECT_EQ(picture.At(39, 39), 0xFFFF00u) << "what was there is inverted";
}

TEST(CairoEngine, PicturesAndClipsEndOnTheSameWholePixels) {
    TempFolder folder;
    folder.Write("One.bundle/Contents/Resources/PNG_/7", TestImages::File(TestImages::kOpaquePNG));
    // At a scale of 1.25 the edges 2 and 7 fall on 2.5 and 8.75. Image, fill and clip must all
    // round them to 3 and 9, which leaves the six pixels 3 to 8.
    const auto draw = [&](auto clip) {
        Picture picture(1.25);
        picture.Draw([&](KCGraphicStreamBinaryWriter& writer) {
            // Image 7 is looked up below this bundle, in Contents/Resources/PNG_.
            writer.SpecialText(eResourcesBaseURL, (folder / "One.bundle").c_str());
            writer.DrawSolidRect(kRed, KURect<short>(0, 0, 40, 40));
            clip(writer, KURect<short>(2, 2, 7, 7)); // 2.5 to 8.75
        });
        std::string row;
        // Going along the diagonal tries both axes at once. A half covered edge would mix the
        // colours and show as a question mark.
        for (int x = 0; x < 12; ++x)
            row += picture.At(x, x) == 0xFF0000 ? '.' : picture.At(x, x) == 0x010203 ? 'x' : '?';
        return row;
    };
    EXPECT_EQ(draw([](auto& writer, const auto& rect) { writer.DrawPNGScaled(7, rect, {}); }),
              "...xxxxxx...");
    EXPECT_EQ(draw([](auto& writer, const auto& rect) {
                  writer.DrawSolidRect({1, 2, 3, 255}, rect);
              }),
              "...xxxxxx...");
    EXPECT_EQ(draw([](auto& writer, const auto& rect) {
                  writer.ClipRect(rect);
                  writer.DrawSolidRect({1, 2, 3, 255}, KURect<short>(0, 0, 40, 40));
              }),
              "...xxxxxx...");
}

TEST(CairoEngine, FindsCharactersThatTheFontLacks) {
    const auto draw = [](const char* text) {
        Picture picture;
        picture.Draw([text](KCGraphicStreamBinaryWriter& writer) {
            writer.Font("DejaVu Serif", 30, kRed, 0); // without Hebrew
            writer.DrawTheText(text, 0, eLeft, eTop);
        });
        std::vector<uint32_t> pixels;
        for (int i = 0; i < 1600; ++i) pixels.push_back(picture.At(i % 40, i / 40));
        return pixels;
    };
    // The font has the "a" of both texts, so the pictures can differ by the second character
    // alone.
    EXPECT_NE(draw("a\u05D0"), draw("a\U0010FFFD")) << "a box, as for what no font has";
}

/// Any error of cairo's stays, and nothing more would be drawn.
TEST(CairoEngine, GoesOnAfterWhatCannotBeDrawn) {
    Picture picture;
    // A byte that UTF-8 never uses, a surrogate, the noncharacter U+FFFE, a sequence cut short and
    // a control character, each as font name and as text.
    for (const char* text : {"\xFF", "\xED\xA0\x80", "\xEF\xBF\xBE", "\xE2\x82", "a\tb"})
        picture.Draw([&](KCGraphicStreamBinaryWriter& writer) {
            writer.Font(text, 12, kRed, 0);
            writer.DrawTheText(text, 0, eLeft, eTop);
        });
    picture.Draw([](KCGraphicStreamBinaryWriter& writer) {
        writer.Font("Sans", INT32_MAX, kRed, 0);
        writer.DrawTheText("x", 0, eLeft, eTop);
        writer.DrawPNG("nowhere");
        writer.DrawOval({}); // without a size
        SGSDrawVertices flat;
        // Passed on to cairo, a scale of 0 gives a matrix without an inverse, which puts the
        // context into its error state.
        flat.scale = {0, 0};
        // Not a number, infinite, and far beyond the fixed-point coordinates that cairo calculates
        // with.
        const KCPoint2D<float> points[] = {{NAN, 1}, {INFINITY, 2}, {1e30f, 3}};
        writer.DataHere(points, 3, eFloatPoint2D);
        writer.DrawVertices(flat);
        // Drawn last and over everything, so blue in the middle shows that the context still
        // works.
        writer.DrawSolidRect(kBlue, KURect<short>(0, 0, 40, 40));
    });
    EXPECT_EQ(picture.At(20, 20), 0x0000FFu);
}

TEST(TextField, ShowsTheEndOfALongPaste) {
    const TestWindow view;
    const std::string text(10'000, 'm');
    platform::window_options options{.class_name = platform::edit_class, .title = text.c_str()};
    options.style = platform::style::child | platform::style::visible;
    options.bounds = {0, 0, 40, 40};
    options.parent = view;
    // Puts the caret behind the last letter, far to the right of what a field 40 wide shows of the
    // start.
    platform::select(platform::create_window(options), {10'000, 10'000});
    Picture picture;
    picture.Draw([&](KCGraphicStreamBinaryWriter& writer) { EXPECT_TRUE(DrawTextField(writer, view)); });
    bool hasInk = false;
    // Whatever is not white in this row counts as part of a letter.
    for (int x = 0; x < 30; ++x) hasInk |= picture.At(x, 22) != 0xFFFFFF;
    EXPECT_TRUE(hasInk);
}

} // namespace
