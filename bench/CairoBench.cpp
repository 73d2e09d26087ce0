/*
 * Paints knobs and images twice, once from a recorded graphic stream through CairoEngine and once
 * with direct cairo calls, and compares the times. WriteKnob and DrawKnob describe the same knob
 * and have to be changed together. RunStream records its stream once and hands Run a function that
 * plays it, so recording is not timed. Run owns the picture and the cairo context, and repeats
 * whatever drawing it gets on that one picture.
 */
#include "CairoEngine.h"
#include "Core/Color.h"
#include "GraphicStream/Writer.h"
#include "Resources/ResourceManager.h"
#include "Versus.h"

#include <filesystem>
#include <functional>
#include <numbers>
#include <string>

// What the example host spends on a picture beside what cairo needs for the same shapes.
namespace {

// 50 knobs of six shapes make the 300 of the name: panel, frame, body, ring, pointer and text.
constexpr int kWidth = 1000, kHeight = 600, kColumns = 10, kKnobs = 50; // of six shapes each
constexpr KCRGBAColor kPanel{30, 36, 46, 255}, kFrame{58, 66, 80, 255}, kBody{70, 80, 95, 255},
    kRing{255, 170, 40, 255}, kInk{237, 242, 247, 255};

void WriteKnob(kvGS::KCGraphicStreamBinaryWriter& writer, int knob) {
    kvGS::SGSFrame frame;
    // This rectangle is x, y, width and height: knob 23 lies at 300, 240. The KURects below are
    // top, left, bottom and right instead, so a cell 100 wide and 120 high reads 0, 0, 120, 100.
    frame.rect = {knob % kColumns * 100, knob / kColumns * 120, 100, 120};
    writer.OpenFrame(frame);
    writer.ClipRect({0, 0, 120, 100});
    writer.DrawSolidRect(kPanel, KURect<short>(0, 0, 120, 100));
    // From 2, 2 to 118, 98 in top, left, bottom, right. DrawKnob has the same frame as 96 wide and
    // 116 high.
    writer.DrawWireRect(kFrame, KURect<short>(2, 2, 118, 98), 1, 0xFFFF, nullptr);
    kvGS::SGSDrawOval body;
    body.rect = {25, 25, 50, 50};
    body.draw_color = {kBody.red, kBody.green, kBody.blue, kBody.alpha};
    body.sweep_angle = 360;
    writer.DrawOval(body);
    // 33 points give 32 segments over three quarters of a circle, from 0.75 pi to 2.25 pi. As y
    // grows downwards, the ring starts at the lower left (27, 73), passes the top (50, 18) and
    // ends at the lower right (73, 73).
    KCPoint2D<short> ring[33];
    for (int i = 0; i < 33; ++i) {
        const double angle = (i / 32.0 * 1.5 + 0.75) * std::numbers::pi;
        ring[i] = {short(std::lround(50 + 32 * std::cos(angle))),
                   short(std::lround(50 + 32 * std::sin(angle)))};
    }
    // The points have to be in the stream before DrawVertices, as the record itself is given just
    // a width and a colour.
    writer.DataHere(ring, 33, kvGS::ePoint2D);
    kvGS::SGSDrawVertices line;
    line.stroke_width = 4;
    line.draw_color = {kRing.red, kRing.green, kRing.blue, kRing.alpha};
    writer.DrawVertices(line);
    writer.DrawLine(kInk, {50, 50}, {50, 30}, 3, true, 0xFFFF);
    writer.Font("Sans", 16, kInk, 0);
    writer.DrawTheText("-12.0 dB", 0, kvGS::eHCenter, kvGS::eBottom);
    writer.CloseFrame(kvGS::eEndFrame);
}

void SetColor(cairo_t* cairo, const KCRGBAColor& c) {
    cairo_set_source_rgb(cairo, c.red / 255.0, c.green / 255.0, c.blue / 255.0);
}

/// The same by hand.
void DrawKnob(cairo_t* cairo, int knob) {
    // Save and restore keep the offset and the clip to this knob. Without them the offsets would
    // add up, and since a clip can only shrink, the next cell would be cut away entirely.
    cairo_save(cairo);
    cairo_translate(cairo, knob % kColumns * 100, knob / kColumns * 120);
    cairo_rectangle(cairo, 0, 0, 100, 120);
    cairo_clip(cairo);
    SetColor(cairo, kPanel);
    cairo_paint(cairo);
    SetColor(cairo, kFrame);
    cairo_set_line_width(cairo, 1);
    cairo_rectangle(cairo, 2, 2, 96, 116);
    cairo_stroke(cairo);
    SetColor(cairo, kBody);
    cairo_arc(cairo, 50, 50, 25, 0, 2 * std::numbers::pi);
    cairo_fill(cairo);
    SetColor(cairo, kRing);
    cairo_set_line_width(cairo, 4);
    // Filling the body has emptied the path, so the first cairo_line_to has no current point and
    // acts as a move.
    for (int i = 0; i < 33; ++i) {
        const double angle = (i / 32.0 * 1.5 + 0.75) * std::numbers::pi;
        cairo_line_to(cairo, std::lround(50 + 32 * std::cos(angle)), std::lround(50 + 32 * std::sin(angle)));
    }
    cairo_stroke(cairo);
    SetColor(cairo, kInk);
    cairo_set_line_width(cairo, 3);
    cairo_move_to(cairo, 50, 50);
    cairo_line_to(cairo, 50, 30);
    cairo_stroke(cairo);
    cairo_text_extents_t size;
    cairo_text_extents(cairo, "-12.0 dB", &size);
    // Centres the text by hand: one that is 60 wide starts at (100 - 60) / 2 = 20. Rounding puts
    // it on a whole unit.
    cairo_move_to(cairo, std::round((100 - size.x_advance) / 2), 116);
    cairo_show_text(cairo, "-12.0 dB");
    cairo_restore(cairo);
}

void Run(benchmark::State& state, const std::function<void(cairo_t*)>& draw, double scale = 1) {
    cairo_surface_t* const picture = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
    cairo_t* const cairo = cairo_create(picture);
    // Font and size are set once for DrawKnob, which leaves them alone. A stream names its own
    // font.
    cairo_select_font_face(cairo, "Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, 13.7);
    cairo_scale(cairo, scale, scale);
    for (auto _ : state) draw(cairo);
    // An error stays in a cairo context once it has happened, so one look after the loop covers
    // all passes.
    if (cairo_status(cairo) != CAIRO_STATUS_SUCCESS) state.SkipWithError("cairo gave up");
    cairo_destroy(cairo);
    cairo_surface_destroy(picture);
}

// The stream has to be complete, down to eEndStream, before it is painted. Writer and engine
// outlive the loop, so the same recorded bytes are played in each pass.
void RunStream(benchmark::State& state, const std::function<void(kvGS::KCGraphicStreamBinaryWriter&)>& write,
               double scale = 1) {
    kvGS::KCGraphicStreamBinaryWriter writer;
    kvGS::SGSStream stream;
    stream.rect = {0, 0, kWidth, kHeight};
    writer.OpenStream(stream);
    write(writer);
    writer.CloseFrame(kvGS::eEndStream);
    CairoEngine engine;
    Run(
        state,
        [&](cairo_t* cairo) { engine.Draw(cairo, static_cast<char*>(writer.GetStreamMemObj().GetPtr())); },
        scale);
}

// Writes the knobs from first up to, but not including, last.
void RunKnobs(benchmark::State& state, int first, int last) {
    RunStream(state, [&](kvGS::KCGraphicStreamBinaryWriter& writer) {
        for (int knob = first; knob < last; ++knob) WriteKnob(writer, knob);
    });
}

KELVO_BENCH("paint 300 shapes", "ours", [](benchmark::State& state) { RunKnobs(state, 0, kKnobs); });
KELVO_BENCH("paint 300 shapes", "cairo", [](benchmark::State& state) {
    Run(state, [](cairo_t* cairo) {
        for (int knob = 0; knob < kKnobs; ++knob) DrawKnob(cairo, knob);
    });
});
// The range 22 to 23 is knob 22 alone, six shapes in the cell at 200, 240.
KELVO_BENCH("paint 300 shapes", "one changed knob", [](benchmark::State& state) { RunKnobs(state, 22, 23); });

// Pictures of the equaliser in a window of 125 %: they have two pixels for one of the GUI.
const std::string kPictures =
    (std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "Equaliser.bundle").string();

KELVO_BENCH("paint 51 images at 125 %", "ours", [](benchmark::State& state) {
    RM::Init(0, "bench");
    RunStream(
        state,
        [](kvGS::KCGraphicStreamBinaryWriter& writer) {
            writer.SpecialText(kvGS::eResourcesBaseURL, kPictures.c_str());
            const auto draw = [&](int id, int x, int y) {
                kvGS::SGSDrawImage image;
                image.ResID = id;
                // Just the position is given; width and height stay 0.
                image.draw_rect = {x, y, 0, 0};
                writer.DrawPNG(image);
            };
            draw(100, 0, 0);
            // 50 knobs and the panel make the 51 images.
            for (int knob = 0; knob < kKnobs; ++knob) draw(200, knob % kColumns * 75, knob / kColumns * 80);
        },
        1.25);
});
KELVO_BENCH("paint 51 images at 125 %", "cairo", [](benchmark::State& state) {
    // The PNGs are decoded here, before Run starts its loop, so the peer is timed for painting
    // alone.
    const auto load = [](const char* name) {
        return cairo_image_surface_create_from_png((kPictures + "/Contents/Resources/PNG_2/" + name).c_str());
    };
    cairo_surface_t *const panel = load("100.png"), *const knob = load("200.png");
    Run(
        state,
        [&](cairo_t* cairo) {
            const auto draw = [&](cairo_surface_t* image, int x, int y) {
                cairo_save(cairo);
                cairo_translate(cairo, x, y);
                // The images have two pixels for each GUI unit. With the window's 1.25 that makes
                // 0.625: an image 160 pixels wide covers 80 units and 100 pixels of the window.
                cairo_scale(cairo, 0.5, 0.5);
                cairo_set_source_surface(cairo, image, 0, 0);
                // The filter belongs to the source pattern, and setting a new source replaces that
                // pattern, so this has to follow the line above for each image.
                cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_BILINEAR);
                cairo_paint(cairo);
                cairo_restore(cairo);
            };
            draw(panel, 0, 0);
            for (int i = 0; i < kKnobs; ++i) draw(knob, i % kColumns * 75, i / kColumns * 80);
        },
        1.25);
    cairo_surface_destroy(panel);
    cairo_surface_destroy(knob);
});

} // namespace
