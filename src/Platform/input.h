#pragma once
// Mouse, keyboard, touch, cursor and clipboard. Whoever feeds events in (a host, a test, a scripted user)
// uses the first part; everything else reads what came of it.

#include "Platform/windows.h"

#include <span>

namespace platform {

/// Key codes. Letters and digits are their capital characters.
namespace keys {
enum : int {
    left_button = 1,
    right_button = 2,
    middle_button = 4,
    backspace = 8,
    tab = 9,
    clear = 12,
    enter = 13,
    shift = 16,
    control = 17,
    alt = 18,
    escape = 27,
    space = 32,
    page_up = 33,
    page_down = 34,
    end = 35,
    home = 36,
    left = 37,
    up = 38,
    right = 39,
    down = 40,
    insert = 45,
    del = 46,
    help = 47,
    left_win = 91,
    right_win = 92,
    pad_0 = 96,
    pad_9 = 105,
    f1 = 112,
    f15 = 126,
    text = 231, // a typed character that no key has
};
}

// Feeding events in. They wait in the queue of the thread that gets them.

enum class button {
    none,
    left = keys::left_button,
    right = keys::right_button,
    middle = keys::middle_button
};
enum class mouse_kind { move, down, up, double_click };

/// At a point of the window's client area (null: of the screen). A visible child there, or whoever has the
/// capture, gets it. A move that still waits gives way to the next one.
KELVO_API void mouse(window*, mouse_kind, point, button = button::none, uint64_t extra = 0);
/// At the cursor; up is positive. Null: to the window there.
KELVO_API void wheel(window*, int steps);
/// extended: the second key of its kind, such as the keypad's Enter. character: what the user's keyboard
/// layout makes of it; 0: what ours does.
KELVO_API void key(int code, bool down, bool extended = false, char32_t character = 0);
KELVO_API void type(const char* utf8); // presses and releases the keys for it

struct contact {
    int32_t x = 0, y = 0; // on the screen, in hundredths of a pixel
    uint32_t id = 0;
    uint32_t flags = 0; // touch_*
    uint64_t source = 0;
};
enum touch_flags : uint32_t {
    touch_moved = 1,
    touch_down = 2,
    touch_up = 4,
    touch_in_range = 8,
    touch_primary = 16
};

/// All contacts of one moment. False: the window did not ask for touches. A tap of the first finger is
/// followed by a press and release of the left button there, marked with touch_signature; the second of two
/// quick taps makes a double click.
KELVO_API bool touch(window*, std::span<const contact>);
KELVO_API bool register_touch(window*, bool wanted = true);
/// What msg::touch brought; the handle holds until close_touch.
KELVO_API bool touch_contacts(int64_t handle, std::span<contact>);
KELVO_API bool close_touch(int64_t handle);

// Keys and mouse buttons

/// now: at this moment; otherwise as of the message in hand.
KELVO_API bool key_down(int code, bool now = false);
KELVO_API char key_character(int code); // without modifiers; letters are capitals; 0: none

/// Sees each key of the calling thread before its window does; true swallows it. Returns the previous hook.
using key_hook = bool (*)(int code, bool down);
KELVO_API key_hook set_key_hook(key_hook);

/// Lines for each wheel step; wheel_page: a page.
KELVO_API unsigned wheel_lines();
KELVO_API void set_wheel_lines(unsigned);
inline constexpr unsigned wheel_page = UINT32_MAX;

// Cursor

struct cursor;
enum class cursor_shape { arrow, west_east, north_south, northwest_southeast, loaded };

KELVO_API point cursor_position();
KELVO_API void move_cursor(point);
KELVO_API cursor* system_cursor(cursor_shape);
/// From the bytes of a cursor file, an animated one, or a cursor resource. Null: none of these.
KELVO_API cursor* load_cursor(std::span<const uint8_t>);
KELVO_API bool drop_cursor(cursor*); // false for the system's own
KELVO_API cursor* current_cursor();
KELVO_API cursor* set_cursor(cursor*); // returns the previous one
KELVO_API cursor_shape shape_of(const cursor*);
KELVO_API std::span<const uint8_t> cursor_bytes(const cursor*); // of a loaded one, for hosts that draw it
KELVO_API int cursor_count(int change);                         // the new count; below 0 the cursor is hidden

// Clipboard

KELVO_API bool set_clipboard(const char* utf8);
KELVO_API std::string clipboard();

} // namespace platform
