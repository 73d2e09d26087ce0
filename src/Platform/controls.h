#pragma once
// The controls that dialogs are made of: text fields, buttons and plain texts. Their window classes are
// always there, and what a control says is its window title.
//
// What happens in one reaches its parent as msg::command: in a the control's ID (low word) and what it was
// (next word, control_*), in b the control. Whoever draws them finds in a window's properties "picture" the
// bitmap that it shows at its left top, and in "font" a font of its own.

#include "Platform/windows.h"

namespace platform {

inline constexpr const char *edit_class = "EDIT", *button_class = "BUTTON", *static_class = "STATIC";

namespace style {
// Of single classes, beside the general ones
inline constexpr uint32_t edit_multi_line = 0x4;
inline constexpr uint32_t edit_scrolls_down = 0x40; // with the caret
inline constexpr uint32_t edit_scrolls = 0x80;
inline constexpr uint32_t edit_read_only = 0x800;
inline constexpr uint32_t button_default = 0x1;   // Return presses it
inline constexpr uint32_t button_check_box = 0x3; // its word field::extra is 1 when it is checked
inline constexpr uint32_t static_icon = 0x3;      // shows the icon file that its title names
inline constexpr uint32_t scroll_bar = 0x200000;
} // namespace style

enum control_event : uint32_t { control_clicked = 0, control_changed = 0x300 };

/// Presses a button that is enabled.
KELVO_API void click(window* button);

/// Characters of a text field. The caret stands at `to`, which may lie before `from`.
struct text_range {
    int32_t from = 0, to = 0;
    bool operator==(const text_range&) const = default;
};
inline constexpr text_range whole_text{0, INT32_MAX};

KELVO_API text_range selection(window* edit);
/// What lies outside the text means its end.
KELVO_API void select(window* edit, text_range);
/// In characters.
KELVO_API int32_t text_length(window*);
/// Where a character begins, in pixels from the left edge of the field. It scrolls: the caret stays in sight.
KELVO_API int32_t place_of(window* edit, int32_t character);

} // namespace platform
