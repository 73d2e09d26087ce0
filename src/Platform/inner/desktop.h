#pragma once
// What windows, messages and input share: the tree of windows and one queue for each thread.
//
// One mutex guards all of it. It is never held while a procedure, hook, timer or the user runs: functions
// that take a guard may let go of it for a while, so what was looked up before is looked up again.

#include "Platform/input.h"

#include <bitset>
#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <unordered_map>

namespace platform::inner {

using lock = std::unique_lock<std::mutex>;
using key_set = std::bitset<256>;
struct queue;

struct hooked {
    hook call;
    uint64_t id;
    void* data;
    bool is(hook other, uint64_t other_id) const { return call == other && id == other_id; }
};

struct record {
    window* handle = nullptr;
    std::shared_ptr<queue> thread;
    std::string class_name, title;
    procedure handler = nullptr;
    bool double_clicks = false, touches = false, dying = false, changing_dpi = false;
    uint32_t style = 0, extended = 0;
    uint8_t alpha = 255;
    uint64_t user_data = 0, extra = 0;
    int64_t id = 0;
    rect bounds;                 // as place takes it
    rect update;                 // what waits to be painted
    int64_t painted = INT64_MIN; // when it last was
    dpi_mode awareness = dpi_mode::per_monitor_2;
    unsigned dpi = 96; // of a top-level window's screen
    record *parent = nullptr, *owner = nullptr;
    std::vector<record*> children; // the top of the pile first
    std::vector<hooked> hooks;
    std::map<std::string, void*, std::less<>> properties;
    std::vector<contact> fingers; // where each one went down; touch_primary: it may still become a tap
    contact last_tap;
    int64_t second_tap_until = INT64_MIN; // when a tap there makes a double click
    window* last_focus = nullptr;         // of a top-level window: who gets it when the user comes back

    bool visible() const { return style & platform::style::visible; }
    bool disabled() const { return style & platform::style::disabled; }
};

/// A message that another thread sent, or a task of ours for the window's thread.
struct sent {
    window* target = nullptr;
    uint32_t number = 0;
    uint64_t a = 0;
    int64_t b = 0;
    void (*task)(window*) = nullptr;
    std::shared_ptr<queue> sender{}; // who waits for the answer; null: nobody
    int64_t result = 0;
    enum { waiting, running, answered, lost } state = waiting;
};

/// Input on its way. Which window gets it shows when its thread takes it.
struct event {
    enum kind { mouse, wheel, key, touch } what = mouse;
    window* asked = nullptr;
    point at{};
    mouse_kind action = mouse_kind::move;
    int code = 0; // key or button; steps of the wheel
    bool down = false, extended = false;
    char32_t character = 0;
    uint64_t extra = 0;
    int64_t contacts = 0;
};

struct timer {
    window* target;
    uint64_t id;
    int64_t period, due; // nanoseconds
    timer_call call;
    bool is(window* other, uint64_t other_id) const { return target == other && id == other_id; }
};

struct queue {
    uint32_t thread = 0;
    std::condition_variable wake;
    uint64_t news = 0; // counts what arrived
    std::deque<std::shared_ptr<sent>> calls;
    std::deque<message> posted;
    std::deque<event> input;
    bool quits = false;
    int quit_code = 0;
    std::vector<window*> paints;
    std::vector<timer> timers;

    window* focus = nullptr;
    window* modal = nullptr;
    int64_t asked = 0; // when the person last was, while it waits
    int menus = 0;     // open ones, and drags out of our windows: the mouse is theirs
    key_set keys;      // as of the message in hand
    key_hook keyboard_hook = nullptr;
    uint64_t extra = 0;
    dpi_mode awareness = dpi_mode::per_monitor_2;

    void ring();
};

struct desktop {
    std::mutex mutex;
    std::unordered_map<const void*, std::unique_ptr<record>> windows;
    std::vector<record*> tops; // top-most ones first
    std::map<std::string, window_class, std::less<>> classes;
    std::map<std::string, uint32_t, std::less<>> names;
    std::unordered_map<uint32_t, std::shared_ptr<queue>> queues;
    std::vector<screen> screens{{{0, 0, 1920, 1080}, 96}};
    window *foreground = nullptr, *capture = nullptr;
    bool away = false; // the user turned to another program
    uintptr_t last_handle = 0x10000;
    uint64_t last_timer = 0;

    key_set keys; // as they are now
    point cursor;
    std::unordered_map<int64_t, std::vector<contact>> contacts;
    int64_t last_contacts = 0;
    std::string clipboard;

    record* find(const void* w) const {
        auto found = windows.find(w);
        return found == windows.end() ? nullptr : found->second.get();
    }
};

/// Until the library is unloaded: threads and globals use it to the end of the process (see lifetime.cpp).
desktop& desk();

// With the mutex held

/// The calling thread's queue. The first call of a thread buries the windows of ended ones: look them up
/// after it.
std::shared_ptr<queue> mine();
record* root_of(record*);
bool is_inside(const record* w, const record* outer); // or the same
rect frame_of(const record&);                         // the widths of its four sides
point client_origin(const record&);                   // on the screen
extent client_size(const record&);
unsigned dpi_of(const record&);
record* innermost(record*, point on_screen);
record* at_point(point on_screen);
void forget(record*); // with its children, and with all that waits for them

// Without it

/// As long as it lives, the windows of this thread get no mouse.
struct mouse_taken {
    mouse_taken() { change(1); }
    ~mouse_taken() { change(-1); }
    static void change(int by) {
        const lock guard(desk().mutex);
        mine()->menus += by;
    }
};

/// Lets hooks and procedure of a window of this thread handle a message.
int64_t deliver(window*, uint32_t number, uint64_t a, int64_t b);
/// Like deliver; a window of another thread gets it as soon as that thread takes messages.
void notify(window*, uint32_t number, uint64_t a, int64_t b);
void run_there(window*, void (*task)(window*));
/// For so long, does only what other threads send to this one's windows.
void serve_senders(unsigned ms);
/// Brings a top-level window to the front; null: nobody.
void activate(window*, bool by_click = false, bool away = false);
/// Gives the focus to whoever in this top-level window had it last.
void restore_focus(window*);

} // namespace platform::inner
