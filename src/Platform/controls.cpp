#include "Platform/controls.h"

#include "Core/Utf8.h"
#include "Platform/drawing.h"
#include "Platform/input.h"

#include <algorithm>

namespace platform {

namespace {

void tell_parent(window* w, control_event what) {
    send(parent(w), msg::command, (word(w, field::id) & 0xFFFF) | uint64_t(what) << 16,
         reinterpret_cast<int64_t>(w));
}

// Text fields. Titles may hold broken UTF-8: a character is its first byte and what continues it.

bool begins_character(char c) { return (c & 0xC0) != 0x80; }

int32_t length_of(const std::string& text) { return int32_t(std::ranges::count_if(text, begins_character)); }

/// Where a character begins.
size_t byte_at(const std::string& text, int32_t character) {
    size_t i = 0;
    while (i < text.size() && (!begins_character(text[i]) || character-- > 0)) ++i;
    return i;
}

struct span {
    size_t first, last;
};
span bytes_of(const std::string& text, text_range range) {
    const auto [first, last] = std::minmax(range.from, range.to);
    return {byte_at(text, first), byte_at(text, last)};
}

void replace(window* w, text_range range, const std::string& by) {
    if (word(w, field::style) & style::edit_read_only) return;
    std::string text = title(w);
    const auto [first, last] = bytes_of(text, range);
    if (first == last && by.empty()) return;
    text.replace(first, last - first, by);
    set_title(w, text.c_str());
    const int32_t caret = std::min(range.from, range.to) + length_of(by);
    select(w, {caret, caret});
    tell_parent(w, control_changed);
}

void copy(window* w, text_range range) {
    const std::string text = title(w);
    const auto [first, last] = bytes_of(text, range);
    if (first != last) set_clipboard(text.substr(first, last - first).c_str());
}

std::string pasted(window* w) {
    std::string text = clipboard();
    if (!(word(w, field::style) & style::edit_multi_line)) text = text.substr(0, text.find_first_of("\r\n"));
    return text;
}

constexpr int32_t control = 'A' - 1; ///< lies between a letter and the character that Ctrl makes of it

void take_character(window* w, int32_t c) {
    text_range range = selection(w);
    switch (c) {
    case 'A' - control: return select(w, whole_text);
    case 'C' - control: return copy(w, range);
    case 'X' - control: copy(w, range); return replace(w, range, "");
    case 'V' - control:
        if (const std::string text = pasted(w); !text.empty()) replace(w, range, text);
        return;
    case '\b':
        if (range.from == range.to) range.from = std::max(range.from - 1, 0);
        return replace(w, range, "");
    default:
        if (c >= ' ' && c != 127) replace(w, range, UTF8FromChar(c));
    }
}

void take_key(window* w, int key) {
    text_range range = selection(w);
    const auto [first, last] = std::minmax(range.from, range.to);
    const bool extends = key_down(keys::shift), leaves = first != last && !extends;
    switch (key) {
    case keys::left: range.to = leaves ? first : std::max(range.to - 1, 0); break;
    case keys::right: range.to = leaves ? last : range.to + 1; break;
    case keys::home: range.to = 0; break;
    case keys::end: range.to = whole_text.to; break;
    case keys::insert: // the older keys of the clipboard
        if (key_down(keys::control)) return copy(w, range);
        if (extends) post(w, msg::character, 'V' - control); // some fields don't take every character
        return;
    case keys::del:
        if (extends) copy(w, range);
        return replace(w, {first, first == last ? last + 1 : last}, "");
    default: return;
    }
    select(w, {extends ? range.from : range.to, range.to});
}

/// How wide the text is in front of a character.
int32_t width_before(window* w, const std::string& text, int32_t character) {
    auto* own = static_cast<font*>(property(w, "font"));
    if (!own) own = make_font(menu_font());
    return measure(own, text.substr(0, byte_at(text, character)).c_str()).width;
}

/// How much of the text lies to the left of the field.
int32_t scroll(window* w) {
    constexpr const char* name = "scrolled";
    const std::string text = title(w);
    const int32_t caret = width_before(w, text, selection(w).to);
    const int32_t room = std::max(client(w).width() - 1, 0);
    auto left = int32_t(reinterpret_cast<intptr_t>(property(w, name)));
    left = std::clamp(left, caret - room, caret);
    left = std::clamp(left, 0, std::max(width_before(w, text, whole_text.to) - room, 0));
    set_property(w, name, reinterpret_cast<void*>(intptr_t{left}));
    return left;
}

/// The gap between characters that is nearest. Of a long text few are measured.
int32_t character_at(window* w, int x) {
    const std::string text = title(w);
    x += scroll(w);
    int32_t first = 0, last = length_of(text);
    while (first < last) {
        const int32_t i = (first + last) / 2;
        if (x < (width_before(w, text, i) + width_before(w, text, i + 1)) / 2)
            last = i;
        else
            first = i + 1;
    }
    return first;
}

int64_t handle_edit(window* w, uint32_t number, uint64_t a, int64_t b) {
    switch (number) {
    case msg::character: take_character(w, int32_t(a)); return 0;
    case msg::key_down: take_key(w, int(a)); return 0;
    case msg::left_down: {
        set_focus(w);
        const int32_t caret = character_at(w, point_of(b).x);
        select(w, {caret, caret});
        set_capture(w);
        return 0;
    }
    case msg::left_double: select(w, whole_text); return 0;
    case msg::mouse_move:
        if (capture() == w) select(w, {selection(w).from, character_at(w, point_of(b).x)});
        return 0;
    case msg::left_up:
        if (capture() == w) release_capture();
        return 0;
    }
    return default_processing(w, number, a, b);
}

int64_t handle_button(window* w, uint32_t number, uint64_t a, int64_t b) {
    switch (number) {
    case msg::left_down:
    case msg::left_double:
        set_focus(w);
        set_capture(w);
        return 0;
    case msg::left_up:
        if (capture() != w) return 0;
        release_capture();
        if (client(w).contains(point_of(b))) click(w);
        return 0;
    case msg::character:
        if (a == ' ') click(w);
        return 0;
    }
    return default_processing(w, number, a, b);
}

/// The mouse reaches what is behind a text.
int64_t handle_static(window* w, uint32_t number, uint64_t a, int64_t b) {
    if (number < msg::mouse_move || number > msg::middle_double) return default_processing(w, number, a, b);
    point at = point_of(b);
    to_screen(w, at);
    to_client(parent(w), at);
    return send(parent(w), number, a, pack(at));
}

[[maybe_unused]] const bool registered = register_class({edit_class, handle_edit, true}) &&
                                         register_class({button_class, handle_button, true}) &&
                                         register_class({static_class, handle_static, true});

} // namespace

void click(window* button) {
    if (!is_enabled(button)) return;
    if ((word(button, field::style) & style::button_check_box) == style::button_check_box)
        set_word(button, field::extra, word(button, field::extra) ^ 1);
    tell_parent(button, control_clicked);
}

text_range selection(window* edit) {
    const uint64_t both = word(edit, field::extra);
    const int32_t length = text_length(edit);
    return {std::min(int32_t(both), length), std::min(int32_t(both >> 32), length)};
}

void select(window* edit, text_range range) {
    const int32_t length = text_length(edit);
    const auto inside = [length](int32_t at) { return uint64_t(std::clamp(at, 0, length)); };
    set_word(edit, field::extra, inside(range.from) | inside(range.to) << 32);
}

int32_t text_length(window* w) { return length_of(title(w)); }

int32_t place_of(window* edit, int32_t character) {
    return width_before(edit, title(edit), character) - scroll(edit);
}

} // namespace platform
