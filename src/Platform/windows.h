#pragma once
// The desktop of this process: windows, the messages that reach them, and their timers. No pixels.
//
// A window belongs to the thread that created it: its procedure, hooks and timers run there, and only while
// that thread takes messages (next_message, run_pending). Any thread may ask, post and send. A handle is
// never used again: a call on a window that is gone fails, and changes nothing. Failures leave their reason
// in last_error().

#include "Platform/geometry.h"

#include <string>
#include <vector>

namespace platform {

struct window;

/// Handles a message; what it returns goes to whoever sent it.
using procedure = int64_t (*)(window*, uint32_t number, uint64_t a, int64_t b);
/// Sees a window's messages before its procedure; passes them on with next_hook.
using hook = int64_t (*)(window*, uint32_t number, uint64_t a, int64_t b, uint64_t id, void* data);
/// number is msg::timer.
using timer_call = void (*)(window*, uint32_t number, uint64_t id, uint32_t time);

/// Message numbers. Hosts send some of these: they never change.
/// Mouse points travel in b: x in the low 16 bits, y in the next 16, both signed.
namespace msg {
enum : uint32_t {
    none = 0,
    create = 1, // b: const window_options*; -1 refuses the window
    destroy = 2,
    move = 3,     // b: client origin
    size = 5,     // b: client width and height
    activate = 6, // a: low word 0 off, 1 on, 2 on by a click
    set_focus = 7,
    kill_focus = 8,
    enable = 10,
    paint = 15,
    close = 16,
    show = 24,
    activate_application = 28,
    cancel_mode = 31,
    draw_item = 43,
    measure_item = 44,
    non_client_create = 129, // b as for create; 0 refuses the window
    key_down = 256,          // a: key, b: bits 0 to 15 count, 24 extended, 30 was down, 31 went up
    key_up = 257,
    character = 258, // a: code point
    system_key_down = 260,
    system_key_up = 261,
    command = 273,
    menu_opens = 279,
    edit_colour = 307,
    mouse_move = 512,
    left_down = 513,
    left_up = 514,
    left_double = 515,
    right_down = 516,
    right_up = 517,
    right_double = 518,
    middle_down = 519,
    middle_up = 520,
    middle_double = 521,
    wheel = 522,  // a: high word 120 for each step; b: screen point
    sizing = 532, // b: rect* on the screen
    moving = 534, // b: rect* on the screen
    devices = 537,
    touch = 576, // a: number of contacts, b: handle for touch_contacts
    mouse_hover = 673,
    dpi_changed = 736,  // a: new DPI in both words, b: const rect* to take
    size_for_dpi = 740, // a: new DPI, b: extent* to fill; 1 when filled

    timer = 900,        // a: id
    quit,               // a: code; next_message returns false
    size_limits,        // b: size_range* to fill, before the user sizes the window
    non_client_destroy, // the last one of every window
    title_double,
    dialog_start,
    capture_lost, // b: the window that has it now

    first_private = 1024,
    first_named = 0xC000,
};
} // namespace msg

namespace style {
enum : uint32_t {
    popup = 0x80000000,
    child = 0x40000000,
    visible = 0x10000000,
    disabled = 0x08000000,
    clip_siblings = 0x04000000,
    clip_children = 0x02000000,
    caption = 0x00C00000,
    border = 0x00800000,
    dialog_frame = 0x00400000,
    system_menu = 0x00080000,
    sizing_border = 0x00040000,
};
enum extended : uint32_t {
    modal_frame = 0x1,
    top_most = 0x8,
    window_edge = 0x100,
    client_edge = 0x200,
    static_edge = 0x20000,
    layered = 0x80000,
    no_activate = 0x08000000,
};
} // namespace style

struct size_range {
    extent smallest, largest; // a largest width of 0: as large as the screen
};

/// A message as the queue holds it.
struct message {
    window* target = nullptr; // null: the thread itself
    uint32_t number = 0;
    uint64_t a = 0;
    int64_t b = 0;
    uint32_t time = 0;    // milliseconds
    int32_t x = 0, y = 0; // cursor on the screen
};
static_assert(sizeof(message) == 48);

inline point point_of(int64_t b) { return {int16_t(b & 0xFFFF), int16_t(b >> 16 & 0xFFFF)}; }
inline int64_t pack(point p) { return int64_t(uint32_t(p.y & 0xFFFF) << 16 | uint32_t(p.x & 0xFFFF)); }

// Classes

struct window_class {
    const char* name = nullptr;
    procedure handler = nullptr; // null: default_processing
    bool double_clicks = false;  // otherwise a double click arrives as two clicks
};

KELVO_API bool register_class(const window_class&); // false: the name is taken
KELVO_API bool unregister_class(const char* name);  // false: unknown, or a window of it is alive
KELVO_API bool class_exists(const char* name);

// Life

struct window_options {
    const char* class_name = nullptr;
    const char* title = "";
    uint32_t style = 0;
    uint32_t extended = 0;
    rect bounds{};             // a child's in its parent's client area, others on the screen
    window* parent = nullptr;  // the owner, unless style::child is set
    int64_t id = 0;            // of a child
    void* parameter = nullptr; // for the procedure, at msg::create
};

KELVO_API window* create_window(const window_options&);
/// With its children and the windows it owns. Only on its own thread.
KELVO_API bool destroy_window(window*);
KELVO_API bool is_window(const void*);
KELVO_API uint32_t thread_of(window*); // 0: no such window
KELVO_API std::string class_name(window*);

// What a window carries

/// alpha: of a layered window, from 0 to 255.
enum class field { user_data, procedure, style, extended, id, extra, alpha };
KELVO_API uint64_t word(window*, field);
KELVO_API uint64_t set_word(window*, field, uint64_t); // returns the previous one

KELVO_API std::string title(window*);
KELVO_API bool set_title(window*, const char* text);

KELVO_API void* property(window*, const char* name);
KELVO_API bool set_property(window*, const char* name, void*);
KELVO_API void* remove_property(window*, const char* name); // returns what it was

/// The hook added last sees a message first. The same hook and id again: only data changes.
KELVO_API bool add_hook(window*, hook, uint64_t id, void* data);
KELVO_API bool remove_hook(window*, hook, uint64_t id);
/// From within a hook: lets the next one, and at last the procedure, handle the message.
KELVO_API int64_t next_hook(window*, uint32_t number, uint64_t a, int64_t b);

// The tree. Lists go from the top of the pile to its bottom.

KELVO_API window* parent(window*); // of a child, else null
KELVO_API window* owner(window*);  // of a window that is no child
KELVO_API window* root(window*);   // the outermost parent, or the window itself
KELVO_API std::vector<window*> children(window*);
KELVO_API std::vector<window*> top_windows();
KELVO_API window* find_window(const char* class_name, const char* title); // null: any
KELVO_API window* window_at(point on_screen);                             // the innermost visible one

/// Makes it a part of another window, or a top-level window without an owner (null).
KELVO_API bool set_parent(window*, window* parent);
/// A top-level window goes with its owner: the outermost window around this one, or nobody (null).
KELVO_API bool set_owner(window*, window* owner);

// Place and state

enum class order { keep, top, bottom, top_most, not_top_most };
enum place_flags : uint32_t { place_no_move = 1, place_no_size = 2 };

KELVO_API rect bounds(window*);    // on the screen, with its frame
KELVO_API rect client(window*);    // left and top are 0
KELVO_API rect placement(window*); // as place takes it: a child's in its parent's client area
/// Never activates; in the pile the window stays where it is, unless told otherwise.
KELVO_API bool place(window*, const rect&, uint32_t flags = 0, order = order::keep);
KELVO_API bool raise(window*, order);         // neither moves nor sizes nor activates
KELVO_API bool show(window*, bool visible);   // true: it was visible
KELVO_API bool is_visible(window*);           // with all its parents
KELVO_API bool enable(window*, bool enabled); // true: it was disabled
KELVO_API bool is_enabled(window*);
KELVO_API bool to_screen(window*, point&);
KELVO_API bool to_client(window*, point&);
/// The window rectangle around a client area.
KELVO_API rect with_frame(const rect& client, uint32_t style, uint32_t extended, unsigned dpi = 96);

KELVO_API window* foreground();         // null: another program is in front
KELVO_API bool set_foreground(window*); // null: the user turns to another program
KELVO_API window* focus();              // of the calling thread, as is the capture
KELVO_API window* set_focus(window*);   // returns the previous one
KELVO_API window* capture();
KELVO_API window* set_capture(window*); // returns the previous one
KELVO_API void release_capture();

// Screens

struct screen {
    rect bounds;
    unsigned dpi = 96;
    bool operator==(const screen&) const = default;
};

enum class dpi_mode { unaware, system, per_monitor, per_monitor_2, unaware_scaled };

KELVO_API std::vector<screen> screens(); // the first one is the primary
/// What the host has. At first one screen of 1920 x 1080.
KELVO_API void set_screens(std::vector<screen>);
KELVO_API bool screen_of(window*, screen&); // the one that holds most of it; false: none
KELVO_API unsigned dpi(window*);
KELVO_API dpi_mode thread_dpi_mode();
KELVO_API dpi_mode set_thread_dpi_mode(dpi_mode); // for windows created from now on; returns the previous one

// Messages

/// Runs the procedure on the window's thread and waits for its answer.
KELVO_API int64_t send(window*, uint32_t number, uint64_t a = 0, int64_t b = 0);
KELVO_API bool send_for(window*, uint32_t number, uint64_t a, int64_t b, unsigned ms, int64_t& result);
/// false: no such window, and what a and b point to still belongs to the caller. Null: the caller's own
/// thread.
KELVO_API bool post(window*, uint32_t number, uint64_t a = 0, int64_t b = 0);
KELVO_API bool post_thread(uint32_t thread, uint32_t number, uint64_t a = 0, int64_t b = 0);
KELVO_API void post_quit(int code);
KELVO_API uint32_t named_message(const char* name); // the same number for the same name

/// Waits for the thread's next message; false: quit.
KELVO_API bool next_message(message&);
/// The next message, if there is one, of this window (null: any) and range of numbers.
KELVO_API bool peek_message(message&, bool remove = true, window* only = nullptr, uint32_t first = 0,
                            uint32_t last = UINT32_MAX);
KELVO_API bool translate(const message&); // makes characters of keys
KELVO_API int64_t dispatch(const message&);
KELVO_API int64_t default_processing(window*, uint32_t number, uint64_t a, int64_t b);
/// For hosts without a message loop: handles what waits, and what arrives within ms. False: it met a quit.
KELVO_API bool run_pending(unsigned ms = 0);

/// The message in hand came in the middle of another one: a menu may be open, or a dialog.
KELVO_API bool is_nested();

KELVO_API uint64_t message_extra(); // touch_signature: a mouse message made from a touch
inline constexpr uint64_t touch_signature = 0xFF515700;

// Timers

/// Ticks every ms (10 at least): with a call to that, else with msg::timer to the window. The same id again
/// replaces the timer. Without a window the id is made. Returns the id, 0: failed.
KELVO_API uint64_t set_timer(window*, uint64_t id, unsigned ms, timer_call = nullptr);
KELVO_API bool kill_timer(window*, uint64_t id);

// Painting

KELVO_API bool invalidate(window*, const rect* = nullptr); // null: all of it
KELVO_API bool update_rect(window*, rect&);                // false: nothing to paint
KELVO_API bool begin_paint(window*, rect&);                // nothing is left to paint afterwards
KELVO_API void end_paint(window*);

} // namespace platform
