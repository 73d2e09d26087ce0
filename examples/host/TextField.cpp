#include "TextField.h"

#include <Core/Color.h>
#include <Platform/controls.h>
#include <Platform/drawing.h>

#include <algorithm>
#include <string>

namespace {

constexpr KCRGBAColor kPaper{255, 255, 255, 255}, kMarked{170, 205, 255, 255}, kInk{0, 0, 0, 255};

/// Where a character begins.
short PlaceOf(platform::window* field, const std::string& text, int32_t character) {
    size_t end = 0;
    for (; end < text.size(); ++end)
        if ((text[end] & 0xC0) != 0x80 && character-- == 0) break;
    auto* const font = static_cast<platform::font*>(platform::property(field, "font"));
    return short(platform::measure(font, text.substr(0, end).c_str()).width);
}

void Draw(kvGS::KCGraphicStreamBinaryWriter& writer, platform::window* field) {
    const platform::rect at = platform::placement(field);
    const short width = short(at.width()), height = short(at.height());
    const std::string text = platform::title(field);
    const platform::text_range range = platform::selection(field);
    const auto [first, last] = std::minmax(range.from, range.to);
    const short caret = PlaceOf(field, text, range.to);

    kvGS::SGSFrame frame;
    frame.rect = {at.left, at.top, width, height};
    writer.OpenFrame(frame);
    writer.ClipRect({0, 0, height, width});
    writer.DrawSolidRect(kPaper, KURect<short>(0, 0, height, width));
    writer.DrawSolidRect(kMarked,
                         KURect<short>(0, PlaceOf(field, text, first), height, PlaceOf(field, text, last)));
    writer.Font("Sans", height, kInk, 0);
    writer.DrawTheText(text.c_str(), 0, kvGS::eLeft, kvGS::eVCenter);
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
