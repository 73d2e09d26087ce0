/*
 * Records 3,000 simple shapes, once into a graphic stream and once into a cairo recording surface,
 * and measures the size of one label with KCTextObject and with cairo. ShapeNumber derives colour
 * and place from the index alone, so both recorders get the same shapes without a stored list.
 * Stream keeps one writer and also checks that rewriting it stays in the same block of memory.
 */
#include "Versus.h"

#include "Drawing/TextObject.h"
#include "GraphicStream/Writer.h"

#include <cairo.h>

// A window full of controls is drawn again with every parameter change: it has to cost next to nothing to
// record it. The peer is a recording surface that keeps the same drawing for later.
namespace {

constexpr int Shapes = 3000; // a third each: filled rectangles, outlined ones, lines

struct Shape {
    KCRGBAColor color;
    KURect<short> rect;
};

// 60 shapes to a row, 16 apart, and rows 12 apart. Shape 125 is in column 5 and row 2, so x is 80,
// y is 24 and the rectangle (top, left, bottom, right) is 24, 80, 34, 94. The shade is the index
// modulo 256: 44 for shape 300.
Shape ShapeNumber(int i) {
    const auto x = static_cast<short>(i % 60 * 16);
    const auto y = static_cast<short>(i / 60 * 12);
    const auto shade = static_cast<uint8_t>(i);
    const auto bottom = static_cast<short>(y + 10), right = static_cast<short>(x + 14);
    return {{shade, static_cast<uint8_t>(255 - shade), 80, 255}, {y, x, bottom, right}};
}

void WriteShapes(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // Clearing first lets the next recording start at the front instead of adding to the last one.
    writer.ClearStream();
    for (int i = 0; i < Shapes; ++i) {
        const auto [color, r] = ShapeNumber(i);
        // The remainder picks the kind of shape; Cairo below has to make the same choice.
        switch (i % 3) {
        case 0: writer.DrawSolidRect(color, r); break;
        case 1: writer.DrawWireRect(color, r, 1, 0xFFFF, nullptr); break;
        default: writer.DrawLine(color, r.TopLeft(), r.BottomRight(), 1, true, 0xFFFF);
        }
    }
}

void Stream(benchmark::State& state) {
    kvGS::KCGraphicStreamBinaryWriter writer;
    // The first recording lets the block grow to its full size before the timing. Its address is
    // kept to compare with at the end.
    WriteShapes(writer);
    const void* const block = writer.GetStreamMemObj().GetPtr();
    for (auto _ : state) {
        WriteShapes(writer);
        benchmark::DoNotOptimize(writer.GetStreamMemObj().GetPtr());
    }
    // A different address means that clearing or rewriting gave up the block, so the times would
    // include allocation.
    if (writer.GetStreamMemObj().GetPtr() != block) state.SkipWithError("the stream allocated again");
}

void Cairo(benchmark::State& state) {
    for (auto _ : state) {
        // A new surface for each pass, so creating and destroying it is timed as well, while
        // Stream goes on with its writer. The null extents leave the surface unbounded.
        cairo_surface_t* surface = cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, nullptr);
        cairo_t* cairo = cairo_create(surface);
        cairo_set_line_width(cairo, 1);
        for (int i = 0; i < Shapes; ++i) {
            const auto [color, r] = ShapeNumber(i);
            cairo_set_source_rgba(cairo, color.red / 255.0, color.green / 255.0, color.blue / 255.0,
                                  color.alpha / 255.0);
            // Remainder 2 is a line, 0 a filled rectangle and 1 an outlined one. Filling and
            // stroking both empty the path, so the next shape starts afresh.
            if (i % 3 == 2) {
                cairo_move_to(cairo, r.left, r.top);
                cairo_line_to(cairo, r.right, r.bottom);
            } else {
                cairo_rectangle(cairo, r.left, r.top, r.Width(), r.Height());
            }
            if (i % 3 == 0)
                cairo_fill(cairo);
            else
                cairo_stroke(cairo);
        }
        cairo_destroy(cairo);
        cairo_surface_destroy(surface);
    }
}

// These passes handle thousands of shapes, so the times are given in microseconds.
KELVO_BENCH("record 3000 shapes", "ours", Stream)->Unit(benchmark::kMicrosecond);
KELVO_BENCH("record 3000 shapes", "cairo recording surface", Cairo)->Unit(benchmark::kMicrosecond);

constexpr char Label[] = "Threshold -12.5 dB";

void Measure(benchmark::State& state) {
    // One text object for all passes, so anything it keeps from the first measurement can serve
    // the later ones.
    PluginViewManager::KCTextObject text;
    for (auto _ : state) benchmark::DoNotOptimize(text.CalculateTextBox(Label));
}

void CairoMeasure(benchmark::State& state) {
    // Measuring needs a context but paints nothing, so a single pixel is enough.
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1);
    cairo_t* cairo = cairo_create(surface);
    cairo_select_font_face(cairo, "Tahoma", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, 12);
    cairo_text_extents_t extents;
    // Font and size are set before the loop, so a pass is nothing but the measurement.
    for (auto _ : state) {
        cairo_text_extents(cairo, Label, &extents);
        benchmark::DoNotOptimize(extents);
    }
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}

KELVO_BENCH("measure a label again", "ours", Measure);
KELVO_BENCH("measure a label again", "cairo", CairoMeasure);

} // namespace
