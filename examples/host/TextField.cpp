/*
 * Records a picture of the visible edit controls in a view, for a display that doesn't show them
 * by itself. Paper, marked text, letters and caret go into the stream in this order, each over the
 * ones before. The caller opens the stream beforehand and closes it afterwards.
 */
#include "TextField.h"

#include <Core/Color.h>
#include <Platform/controls.h>
#include <Platform/drawing.h>

#include <algorithm>
#include <string>

namespace {

constexpr KCRGBAColor kPaper{255, 255, 255, 255}, kMarked{170, 205, 255, 255}, kInk{0, 0, 0, 255};

void Draw(kvGS::KCGraphicStreamBinaryWriter& writer, platform::window* field) {
    const platform::rect at = platform::placement(field);
    const short width = short(at.width()), height = short(at.height());
    const platform::text_range range = platform::selection(field);
    // A selection made backwards, from 7 to 3, is marked from 3 to 7, while the caret stays at 3.
    const auto [first, last] = std::minmax(range.from, range.to);
    const auto placeOf = [&](int32_t character) { // a long text has its beginning and end far outside
        return short(std::clamp<int32_t>(platform::place_of(field, character), 0, width));
    };
    const short caret = placeOf(range.to);

    kvGS::SGSFrame frame;
    frame.rect = {at.left, at.top, width, height};
    writer.OpenFrame(frame);
    // Top, left, bottom, right here, but left, top, width, height in the frames.
    writer.ClipRect({0, 0, height, width});
    writer.DrawSolidRect(kPaper, KURect<short>(0, 0, height, width));
    writer.DrawSolidRect(kMarked, KURect<short>(0, placeOf(first), height, placeOf(last)));
    // Not clamped, unlike the mark and the caret: in a text scrolled by 30 pixels the frame starts
    // at -30, and the outer clip cuts off what sticks out.
    frame.rect = {platform::place_of(field, 0), 0, width, height};
    writer.OpenFrame(frame);
    writer.Font("Sans", height, kInk, 0);
    writer.DrawTheText(platform::title(field).c_str(), 0, kvGS::eLeft, kvGS::eVCenter);
    writer.CloseFrame(kvGS::eEndFrame);
    // Whole pixels: 1 at 96 or 144 DPI, 2 at 192.
    const auto thick = short(platform::dpi(field) / 96);
    writer.DrawSolidRect(kInk, KURect<short>(1, caret, short(height - 1), short(caret + thick)));
    writer.CloseFrame(kvGS::eEndFrame);
}

} // namespace

bool DrawTextField(kvGS::KCGraphicStreamBinaryWriter& writer, platform::window* view) {
    bool drawn = false;
    for (platform::window* child : platform::children(view)) {
        if (platform::class_name(child) != platform::edit_class || !platform::is_visible(child)) continue;
        Draw(writer, child);
        drawn = true;
    }
    return drawn;
}
