/*
 * Settles the looks of menu items, measures them and paints them. PrepareMenuForDrawing walks the
 * menu and its sub-menus before they are shown, lays each item's look over its menu's and keeps
 * the finished look in the item's record, into which item.look points. An item whose look is null
 * is left to the system. While a menu is open, HandleMenuItemMessage passes the window's messages
 * on to Measure and Draw; KeepMenuOnScreen adds up the same measures to move the opening point.
 */
#include "PluginView/Menus/MenuDrawing.h"

#include "Core/Errors.h"
#include "Platform/windows.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186::PluginViewManager {

namespace {

using Look = KCMenuUICustomization;

constexpr int kSeparatorWidth = 100, kSeparatorHeight = 20;
constexpr int kVerticalMargin = 4;

uint32_t ColorOf(const KCRGBAColor& c) {
    // The layout is 0xAARRGGBB: opaque red becomes 0xFFFF0000. Widened first, since an alpha of
    // 255 shifted by 24 would overflow an int.
    return uint32_t{c.alpha} << 24 | uint32_t{c.red} << 16 | uint32_t{c.green} << 8 | c.blue;
}

/// What the look leaves open is as the system has it.
platform::item_look CompleteLook(const Look& look, double factor) {
    const auto has = [&look](Look::KEField field) { return (look.m_Customized & field) != 0; };
    const auto pick = [&has](Look::KEField field, const KCRGBAColor& own, uint32_t system) {
        return has(field) ? ColorOf(own) : system;
    };
    // Cuts the fraction off: a size of 13 at 1.5 becomes 19.
    const auto scaled = [factor](int size) { return static_cast<int>(size * factor); };
    namespace colours = platform::menu_colours;

    platform::item_look drawn;
    const platform::font_description& font = platform::menu_font();
    drawn.font = platform::describe_font(has(Look::eFontName) ? look.m_FontName.c_str() : "",
                                         scaled(has(Look::eFontSize) ? look.m_FontSize : font.height),
                                         look.m_Flags & 4, look.m_Flags & 2);
    if (!has(Look::eFontName)) std::ranges::copy(font.face, drawn.font.face);
    drawn.text = pick(Look::eTextColors, look.m_Text, colours::text);
    drawn.disabled_text = pick(Look::eTextColors, look.m_DisabledText, colours::disabled_text);
    drawn.selected_text = pick(Look::eTextColors, look.m_SelectedText, colours::selected_text);
    drawn.background = pick(Look::eBackground, look.m_Background, colours::background);
    drawn.selected_background =
        pick(Look::eSelectedBackground, look.m_SelectedBackground, colours::selected_background);
    drawn.margin = (has(Look::eVerticalMargin) ? look.m_VerticalMargin : kVerticalMargin) * factor;
    drawn.separator_height = scaled(kSeparatorHeight);
    drawn.check_marks = !(look.m_Flags & 1);
    return drawn;
}

platform::extent Measure(const platform::menu_item& item) {
    if (!item.look) {
        const int width =
            platform::measure(platform::make_font(platform::menu_font()), item.text.c_str()).width;
        return {width + platform::menu_arrow_width + platform::check_mark_width, platform::menu_item_height};
    }
    const platform::item_look& look = *item.look;
    if (item.separator) return {kSeparatorWidth, look.separator_height};
    const platform::extent text = platform::measure(platform::make_font(look.font), item.title.c_str());
    const int checkMark = look.check_marks ? platform::check_mark_width : 0;
    // The 2 is the gap that Draw leaves before the text. A text 16 high with a margin of 4 makes
    // 24.
    return {text.width + 2 + platform::menu_arrow_width + checkMark, text.height + int(2 * look.margin)};
}

void Draw(const platform::item_drawing& asked) {
    using kind = platform::canvas::kind;
    const platform::menu_item& item = asked.item;
    const platform::item_look& look = *item.look;
    const platform::rect& r = asked.bounds;
    std::vector<platform::canvas::mark>& marks = asked.on.marks;
    // Disabled goes before selected: an item that is both gets the disabled colour.
    const uint32_t text = item.disabled    ? look.disabled_text
                          : asked.selected ? look.selected_text
                                           : look.text;
    const int x = 2 + (look.check_marks ? platform::check_mark_width : 0);
    const int top = r.top + int(look.margin);

    // The background comes first, since the later marks are painted over it.
    marks.push_back({kind::fill, r, asked.selected ? look.selected_background : look.background});
    if (item.separator) {
        const int y = r.top + r.height() / 2;
        marks.push_back({kind::line, {r.left + x, y, r.right - x, y}, look.text});
    } else if (!item.title.empty()) {
        marks.push_back({kind::text, r, text, {r.left + x, top}, item.title, look.font});
    }
    if (item.checked && look.check_marks)
        marks.push_back(
            {.what = kind::picture, .bounds = r, .at = {r.left, top}, .picture = &platform::check_mark()});
}

int Prepare(platform::menu* menu, const Look& menuLook, double factor) {
    int result = eNoErr;
    platform::menu_item item;
    for (int i = 0; platform::read_item(menu, i, item); ++i) {
        if (const auto record = std::dynamic_pointer_cast<KCOwnerDrawMenuItem>(item.data)) {
            const Look look = menuLook.MergeWith(record->look);
            // The column bit alone doesn't count: KCMenuCreationOptions sets it for each menu, and
            // counting it would take every such item away from the system.
            const bool drawnHere = (look.m_Customized & ~unsigned{Look::eNoCheckMarkColumn}) != 0;
            if (drawnHere) record->drawnLook = CompleteLook(look, factor);
            // Null again once the look is gone, which gives the item back to the system. The
            // pointer stays good as long as item.data holds the record.
            item.look = drawnHere ? &record->drawnLook : nullptr;
            // An error doesn't stop the walk; the last one is returned.
            if (!platform::change_item(menu, i, item)) result = LastSystemError();
        }
        if (!item.sub_menu) continue;
        const auto data = std::dynamic_pointer_cast<KCNativeMenuData>(platform::menu_data(item.sub_menu));
        // The sub-menu's look lies over that of the menus above it; the look of the item that
        // opens it isn't passed on.
        const int error = data ? Prepare(item.sub_menu, menuLook.MergeWith(data->look), factor) : eGenericErr;
        if (error) result = error;
    }
    return result;
}

} // namespace

int PrepareMenuForDrawing(platform::menu* menu, double factor) {
    const auto data = std::dynamic_pointer_cast<KCNativeMenuData>(platform::menu_data(menu));
    return data ? Prepare(menu, data->look, factor) : eGenericErr;
}

int KeepMenuOnScreen(const platform::menu* menu, platform::point& at) {
    const std::vector<platform::screen> screens = platform::screens();
    const auto screen =
        std::ranges::find_if(screens, [at](const platform::screen& s) { return s.bounds.contains(at); });
    if (screen == screens.end()) return eGenericErr;

    platform::extent size;
    platform::menu_item item;
    for (int i = 0; platform::read_item(menu, i, item); ++i) {
        const platform::extent one = Measure(item);
        size = {std::max(size.width, one.width), size.height + one.height};
    }
    const platform::rect& area = screen->bounds;
    // With a bottom of 1080, a menu 200 high at 1000 moves to 800.
    if (at.y + size.height >= area.bottom) {
        at.y -= size.height; // it opens upwards
        // Without room above either, it ends just over the lower edge: 700 high, opened at 500 on
        // a screen from 0 to 1080, it starts at 379. One taller than the screen starts a pixel
        // below the top.
        if (at.y < area.top) at.y = std::max(area.top + 1, area.bottom - size.height - 1);
    }
    if (at.x + size.width >= area.right) at.x = area.right - size.width - 1;
    return eNoErr;
}

bool HandleMenuItemMessage(uint32_t number, int64_t b) {
    // The parameter b is the address of a structure here, and the size is handed back in it.
    if (number == platform::msg::measure_item) {
        auto& asked = *reinterpret_cast<platform::item_measure*>(b);
        asked.size = Measure(asked.item);
    } else if (number == platform::msg::draw_item) {
        Draw(*reinterpret_cast<platform::item_drawing*>(b));
    } else {
        return false;
    }
    return true;
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
