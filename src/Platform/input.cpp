#include "Platform/input.h"

#include "Core/Utf8.h"
#include "Platform/clock.h"
#include "Platform/errors.h"
#include "Platform/inner/desktop.h"
#include "Platform/user.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <utility>

namespace platform {

using namespace inner;

struct cursor {
    cursor_shape shape = cursor_shape::loaded;
    std::vector<uint8_t> bytes;
};

namespace {

/// Keys with a character, the one with Shift behind it.
struct key_entry {
    int code;
    char plain, shifted;
};
constexpr key_entry layout[] = {
    {'0', '0', ')'},  {'1', '1', '!'}, {'2', '2', '@'},  {'3', '3', '#'}, {'4', '4', '$'}, {'5', '5', '%'},
    {'6', '6', '^'},  {'7', '7', '&'}, {'8', '8', '*'},  {'9', '9', '('}, {186, ';', ':'}, {187, '=', '+'},
    {188, ',', '<'},  {189, '-', '_'}, {190, '.', '>'},  {191, '/', '?'}, {192, '`', '~'}, {219, '[', '{'},
    {220, '\\', '|'}, {221, ']', '}'}, {222, '\'', '"'}, {32, ' ', ' '},  {8, '\b', '\b'}, {9, '\t', '\t'},
    {13, '\r', '\r'}, {27, 27, 27},    {106, '*', '*'},  {107, '+', '+'}, {109, '-', '-'}, {110, '.', '.'},
    {111, '/', '/'},
};

struct keystroke {
    int code;
    bool shift;
};

keystroke key_for(int32_t c) {
    if (c >= 'a' && c <= 'z') return {c - 32, false};
    if (c >= 'A' && c <= 'Z') return {c, true};
    for (const key_entry& e : layout) {
        if (e.plain == c) return {e.code, false};
        if (e.shifted == c) return {e.code, true};
    }
    return {keys::text, false};
}

char character_of(int code, bool shift) {
    if (code >= 'A' && code <= 'Z') return char(shift ? code : code + 32);
    if (code >= keys::pad_0 && code <= keys::pad_9) return char('0' + code - keys::pad_0);
    for (const key_entry& e : layout)
        if (e.code == code) return shift ? e.shifted : e.plain;
    return 0;
}

/// The thread of the window that the user types into; null: another program's.
std::shared_ptr<queue> typed_into() {
    if (desk().away) return nullptr;
    record* front = desk().find(desk().foreground);
    return front ? front->thread : mine();
}

/// Before the keys change with it: a thread for which nothing is on its way learns what else went up or down,
/// over other windows and none.
void put(queue& q, event e) {
    if (q.input.empty()) q.keys = desk().keys;
    e.at = desk().cursor;
    q.input.push_back(e);
    q.ring();
}

void press(int code, bool down, bool extended = false, char32_t character = 0) {
    lock guard(desk().mutex);
    code &= 0xFF;
    const event e{
        .what = event::key, .code = code, .down = down, .extended = extended, .character = character};
    if (auto q = typed_into())
        put(*q, e);
    else if (!down)
        for (auto& [thread, each] : desk().queues) put(*each, e); // none of them keeps the key down
    desk().keys[code] = down;
}

/// Who gets the mouse now; when its thread takes the event, that is looked at again.
std::shared_ptr<queue> under_mouse(window* w) {
    record* r = desk().find(desk().capture);
    if (!r) r = w ? desk().find(w) : at_point(desk().cursor);
    return r ? r->thread : nullptr;
}

/// At a point of the screen, with the mutex held.
void put_mouse(window* w, mouse_kind action, point at, button which, uint64_t extra) {
    desk().cursor = at;
    if (const auto q = under_mouse(w)) {
        const event next{
            .what = event::mouse, .asked = w, .action = action, .code = int(which), .extra = extra};
        if (action == mouse_kind::move && !q->input.empty()) {
            // Old moves must not arrive after somebody has put the cursor elsewhere.
            const event& last = q->input.back();
            if (last.what == event::mouse && last.action == action && last.extra == extra)
                q->input.pop_back();
        }
        put(*q, next);
    }
    if (action != mouse_kind::move) desk().keys[int(which)] = action != mouse_kind::up;
}

constexpr int64_t double_tap_time = 600'000'000; // nanoseconds

bool within(int pixels, const contact& a, const contact& b) {
    const int64_t dx = int64_t(a.x) - b.x, dy = int64_t(a.y) - b.y;
    return std::max(std::abs(dx), std::abs(dy)) <= pixels * 100;
}

/// Where the first finger on the window has just tapped.
std::optional<contact> follow_fingers(record& r, std::span<const contact> contacts) {
    const auto same_as = [](const contact& c) {
        return [&c](const contact& other) { return other.id == c.id && other.source == c.source; };
    };
    std::erase_if(r.fingers, [&](const contact& f) { return std::ranges::none_of(contacts, same_as(f)); });
    std::optional<contact> tapped;
    for (const contact& c : contacts) {
        if (c.flags & touch_down) {
            std::erase_if(r.fingers, same_as(c));
            r.fingers.push_back(c);
            r.fingers.back().flags = r.fingers.size() == 1 ? uint32_t(touch_primary) : 0;
            continue;
        }
        const auto finger = std::ranges::find_if(r.fingers, same_as(c));
        if (finger == r.fingers.end()) continue;
        if (!within(10, *finger, c)) finger->flags = 0;
        if (!(c.flags & touch_up)) continue;
        if (finger->flags & touch_primary) tapped = *finger;
        r.fingers.erase(finger);
    }
    return tapped;
}

void put_tap(record& r, const contact& tapped) {
    const bool again = now() < r.second_tap_until && within(30, r.last_tap, tapped);
    r.second_tap_until = again ? INT64_MIN : now() + double_tap_time;
    r.last_tap = tapped;
    if (desk().keys[keys::left_button] || desk().keys[keys::right_button]) return; // a drag goes on
    const point at{tapped.x / 100, tapped.y / 100};
    put_mouse(r.handle, again ? mouse_kind::double_click : mouse_kind::down, at, button::left,
              touch_signature);
    put_mouse(r.handle, mouse_kind::up, at, button::left, touch_signature);
}

struct cursors {
    std::mutex mutex;
    cursor system[4] = {{cursor_shape::arrow, {}},
                        {cursor_shape::west_east, {}},
                        {cursor_shape::north_south, {}},
                        {cursor_shape::northwest_southeast, {}}};
    std::unordered_map<const cursor*, std::unique_ptr<cursor>> loaded;
    cursor* current = &system[0];
    int count = 0;

    cursor* known(const cursor* c) {
        for (cursor& s : system)
            if (&s == c) return &s;
        auto found = loaded.find(c);
        return found == loaded.end() ? nullptr : found->second.get();
    }
};
cursors& all_cursors() {
    static cursors c;
    return c;
}

std::atomic<unsigned> lines = 3;

uint32_t number_at(std::span<const uint8_t> bytes, size_t at, size_t size) {
    uint32_t n = 0;
    std::memcpy(&n, bytes.data() + at, size);
    return n;
}

/// A file with a directory of pictures, each of them within the file.
bool is_cursor_file(std::span<const uint8_t> bytes) {
    if (bytes.size() < 6 || number_at(bytes, 0, 4) != 0x20000) return false;
    const size_t count = number_at(bytes, 4, 2);
    if (!count || bytes.size() < 6 + 16 * count) return false;
    for (size_t i = 0; i < count; ++i) {
        const uint64_t size = number_at(bytes, 6 + 16 * i + 8, 4),
                       offset = number_at(bytes, 6 + 16 * i + 12, 4);
        if (!size || offset + size > bytes.size()) return false;
    }
    return true;
}

bool is_animated(std::span<const uint8_t> bytes) {
    return bytes.size() >= 12 && !std::memcmp(bytes.data(), "RIFF", 4) &&
           !std::memcmp(bytes.data() + 8, "ACON", 4) && uint64_t(number_at(bytes, 4, 4)) + 8 <= bytes.size();
}

/// The hot spot, then one picture with its header.
bool is_cursor_resource(std::span<const uint8_t> bytes) {
    return bytes.size() > 44 && number_at(bytes, 4, 4) == 40;
}

} // namespace

// Feeding events in

void mouse(window* w, mouse_kind action, point at, button which, uint64_t extra) {
    if (w && !to_screen(w, at)) return;
    lock guard(desk().mutex);
    put_mouse(w, action, at, which, extra);
}

void wheel(window* w, int steps) {
    lock guard(desk().mutex);
    record* r = w ? desk().find(w) : at_point(desk().cursor);
    if (r) put(*r->thread, {.what = event::wheel, .asked = w, .code = steps});
}

void key(int code, bool down, bool extended, char32_t character) { press(code, down, extended, character); }

void type(const char* utf8) {
    if (!utf8) return;
    int32_t c = 0;
    for (auto text = reinterpret_cast<const uint8_t*>(utf8); *text;) {
        const int64_t length = UTF8DecodeChar(text, -1, c);
        if (length <= 0) return;
        text += length;
        const keystroke k = key_for(c == '\n' ? '\r' : c);
        if (k.shift) press(keys::shift, true);
        press(k.code, true, false, k.code == keys::text ? char32_t(c) : 0);
        press(k.code, false);
        if (k.shift) press(keys::shift, false);
    }
}

bool touch(window* w, std::span<const contact> contacts) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (!r) return fail(error_bad_window);
    if (!r->touches || contacts.empty()) return false;
    desk().contacts[++desk().last_contacts] = {contacts.begin(), contacts.end()};
    put(*r->thread, {.what = event::touch, .asked = w, .contacts = desk().last_contacts});
    if (const auto tapped = follow_fingers(*r, contacts)) put_tap(*r, *tapped);
    return true;
}

bool register_touch(window* w, bool wanted) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (!r) return fail(error_bad_window);
    r->touches = wanted;
    return true;
}

bool touch_contacts(int64_t handle, std::span<contact> out) {
    lock guard(desk().mutex);
    auto found = desk().contacts.find(handle);
    if (found == desk().contacts.end()) return fail(error_bad_handle);
    std::copy_n(found->second.begin(), std::min(out.size(), found->second.size()), out.begin());
    return true;
}

bool close_touch(int64_t handle) {
    lock guard(desk().mutex);
    return desk().contacts.erase(handle) || fail(error_bad_handle);
}

// Keys and mouse buttons

bool key_down(int code, bool now) {
    lock guard(desk().mutex);
    return (now ? desk().keys : mine()->keys)[size_t(code & 0xFF)];
}

char key_character(int code) { return code >= 'A' && code <= 'Z' ? char(code) : character_of(code, false); }

key_hook set_key_hook(key_hook call) {
    lock guard(desk().mutex);
    return std::exchange(mine()->keyboard_hook, call);
}

bool translate(const message& m) {
    if (!m.target || m.number != msg::key_down) return false;
    const int code = int(m.a & 0xFF);
    auto c = char32_t(m.b >> 32);
    if (c == 0 && key_down(keys::control))
        c = code >= 'A' && code <= 'Z' ? code - 64 : 0;
    else if (c == 0)
        c = char32_t(character_of(code, key_down(keys::shift)));
    return c && post(m.target, msg::character, c, m.b & 0xFFFFFFFF);
}

unsigned wheel_lines() { return lines; }
void set_wheel_lines(unsigned count) { lines = count; }

// Cursor

point cursor_position() {
    lock guard(desk().mutex);
    return desk().cursor;
}

void move_cursor(point p) { mouse(nullptr, mouse_kind::move, p); }

cursor* system_cursor(cursor_shape shape) {
    return shape == cursor_shape::loaded ? nullptr : &all_cursors().system[int(shape)];
}

cursor* load_cursor(std::span<const uint8_t> bytes) {
    if (!is_cursor_file(bytes) && !is_animated(bytes) && !is_cursor_resource(bytes))
        return fail(error_bad_argument), nullptr;
    cursors& all = all_cursors();
    std::lock_guard guard(all.mutex);
    auto made = std::make_unique<cursor>(cursor{cursor_shape::loaded, {bytes.begin(), bytes.end()}});
    cursor* c = made.get();
    all.loaded.emplace(c, std::move(made));
    return c;
}

bool drop_cursor(cursor* c) {
    cursors& all = all_cursors();
    std::lock_guard guard(all.mutex);
    if (!all.loaded.erase(c)) return fail(error_bad_handle);
    if (all.current == c) all.current = &all.system[0];
    return true;
}

cursor* current_cursor() {
    cursors& all = all_cursors();
    std::lock_guard guard(all.mutex);
    return all.current;
}

cursor* set_cursor(cursor* c) {
    cursors& all = all_cursors();
    std::lock_guard guard(all.mutex);
    cursor* known = all.known(c);
    return known ? std::exchange(all.current, known) : (fail(error_bad_handle), all.current);
}

cursor_shape shape_of(const cursor* c) {
    cursors& all = all_cursors();
    std::lock_guard guard(all.mutex);
    const cursor* known = all.known(c);
    return known ? known->shape : cursor_shape::arrow;
}

std::span<const uint8_t> cursor_bytes(const cursor* c) {
    cursors& all = all_cursors();
    std::lock_guard guard(all.mutex);
    const cursor* known = all.known(c);
    return known ? std::span<const uint8_t>(known->bytes) : std::span<const uint8_t>();
}

int cursor_count(int change) {
    cursors& all = all_cursors();
    std::lock_guard guard(all.mutex);
    return all.count += change;
}

// Clipboard

bool set_clipboard(const char* utf8) {
    current_user().copy(utf8 ? utf8 : "");
    return true;
}

std::string clipboard() { return current_user().paste(); }

} // namespace platform
