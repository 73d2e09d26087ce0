/*
 * Keeps the table of windows and changes it in step with the messages that report each change.
 * Queries and changes find a window's record under one desktop lock, mostly through a helper that
 * turns a missing window into an empty answer. Functions that send messages first alter the
 * records, copy what they need, let go of the lock and only then call out, because a handler may
 * call back in or destroy the window. After such a call a record is looked up again by its handle.
 * Work that must happen on a window's own thread, such as giving up focus or ending it, is handed
 * there. Creation, destruction, activation and DPI changes are fixed sequences of messages whose
 * order handlers can rely on.
 */
#include "Platform/windows.h"

#include "Platform/errors.h"
#include "Platform/inner/desktop.h"

#include <algorithm>
#include <utility>

namespace platform {

using namespace inner;

namespace {

// Stands for "all of it" in invalidate(), which clips it to the client area.
constexpr rect whole{0, 0, INT16_MAX, INT16_MAX};

/// Calls f with the window's record and answers what it does; a window that is gone gives {}.
template <class F> auto with(const window* w, F&& f) -> decltype(f(std::declval<record&>())) {
    // The lock stays held while f runs, so f must only touch records and never send a message. The
    // empty answer is false, 0, null or an empty string or list, depending on what f returns.
    lock guard(desk().mutex);
    if (record* r = desk().find(w)) return f(*r);
    set_last_error(error_bad_window);
    return {};
}

// The list that holds this record now. Whoever changes r.parent must take the record out of this
// list first, or a pointer to it stays behind in the old one. Owned windows are in the top-level
// list like all others without a parent.
std::vector<record*>& siblings(record& r) { return r.parent ? r.parent->children : desk().tops; }

/// Puts a window into its pile. Top-most windows stay above all others.
void pile(record& r, order where) {
    if (where == order::keep) return;
    auto& list = siblings(r);
    // Read before the flag changes: an ordinary window told not_top_most stays where it is and
    // does not rise.
    const bool was_top_most = r.extended & style::top_most;
    if (where == order::not_top_most && !was_top_most) return;
    if (where == order::top_most) r.extended |= style::top_most;
    // Sending a window to the bottom also ends its top-most state, since it could not lie below
    // ordinary windows otherwise.
    if (where == order::not_top_most || where == order::bottom) r.extended &= ~style::top_most;
    // A record that is not in the list yet is fine here, which is how a new top-level window gets
    // its first place.
    std::erase(list, &r);
    auto place = list.end();
    // The front of the list is the top of the pile. An ordinary top-level window goes in just
    // below the last top-most one: with T1, T2, A, B, raising B gives T1, T2, B, A. Among children
    // the top-most flag has no effect on the place.
    if (where != order::bottom) {
        place = list.begin();
        if (!r.parent && !(r.extended & style::top_most))
            place =
                std::find_if(place, list.end(), [](record* w) { return !(w->extended & style::top_most); });
    }
    list.insert(place, &r);
}

// Marks the whole client area of a window and of everything inside it. A window enters its
// thread's paint list once at most, and not at all while its client area is empty.
void mark_all(record& r) {
    const extent size = client_size(r);
    r.update = {0, 0, size.width, size.height};
    if (!r.update.empty() && std::ranges::find(r.thread->paints, r.handle) == r.thread->paints.end())
        r.thread->paints.push_back(r.handle);
    // A child may belong to another thread, so each one is queued and rung with its own.
    for (record* child : r.children) mark_all(*child);
    r.thread->ring();
}

// Width in the low 16 bits, height in the next: 800 x 600 becomes 600 * 65536 + 800 = 39322400.
int64_t size_word(extent size) { return pack({size.width, size.height}); }

// Where the client area starts, in the coordinates of r.bounds: the parent's client area for a
// child, else the screen. A window at (100, 100) with a frame of 8 at the left and 31 at the top
// gives (108, 131).
point client_place(const record& r) {
    const rect frame = frame_of(r);
    return {r.bounds.left + frame.left, r.bounds.top + frame.top};
}

// Picks the screen that shares the largest area with r, or null if none does. A window from x =
// 1800 to 2200 over two screens that meet at 1920 has 120 columns on the first and 280 on the
// second, so the second wins. The pointer is into the desktop's list and holds only under the
// lock.
const screen* screen_for(const rect& r) {
    const screen* best = nullptr;
    int64_t most = 0;
    for (const screen& s : desk().screens) {
        const int64_t width = std::min(r.right, s.bounds.right) - std::max(r.left, s.bounds.left);
        const int64_t height = std::min(r.bottom, s.bounds.bottom) - std::max(r.top, s.bounds.top);
        // Touching edges share no area, and on a tie the earlier screen stays.
        if (width <= 0 || height <= 0 || width * height <= most) continue;
        most = width * height;
        best = &s;
    }
    return best;
}

bool follows_screen(dpi_mode mode) {
    return mode == dpi_mode::per_monitor || mode == dpi_mode::per_monitor_2;
}

/// Tells a top-level window that its screen has another DPI now.
void follow_screen(window* w) {
    // Must run on the window's own thread, as it calls the procedure directly. The lock is given
    // up around both messages, and r is found anew each time because a handler may have destroyed
    // the window.
    lock guard(desk().mutex);
    record* r = desk().find(w);
    // A handler that takes the suggested size calls place(), which leads back here. The flag ends
    // that inner call, so two screens cannot toss the window to and fro.
    if (!r || r->changing_dpi || !follows_screen(r->awareness)) return;
    const screen* s = screen_for(r->bounds);
    if (!s || s->dpi == r->dpi) return;
    const unsigned now = s->dpi;
    const rect old = r->bounds;
    // Scales the outer size: 800 x 600 going from 96 to 144 DPI becomes 1200 x 900. The product is
    // formed in 64 bits so that it cannot overflow.
    extent size{int32_t(int64_t(old.width()) * now / r->dpi), int32_t(int64_t(old.height()) * now / r->dpi)};
    const bool asks = r->awareness == dpi_mode::per_monitor_2;
    r->changing_dpi = true; // the size it takes may lie on the next screen again
    guard.unlock();
    // Only per_monitor_2 windows may name a size of their own; if the answer is 0 the scaled one
    // stays.
    if (asks) {
        extent wanted = size;
        if (deliver(w, msg::size_for_dpi, now, reinterpret_cast<int64_t>(&wanted))) size = wanted;
    }
    guard.lock();
    if (!(r = desk().find(w))) return;
    // Set before the message, so that a handler measuring its frame or asking dpi() already gets
    // the new value.
    r->dpi = now;
    guard.unlock();
    const rect suggested{old.left, old.top, old.left + size.width, old.top + size.height};
    deliver(w, msg::dpi_changed, now | now << 16, reinterpret_cast<int64_t>(&suggested));
    guard.lock();
    if ((r = desk().find(w))) r->changing_dpi = false;
}

/// The next window for the user when this one goes.
window* successor(record& gone) {
    // The owner comes first, even if it is marked no_activate; after it, the highest top-level
    // window that can take input. A window being destroyed is passed over, or the foreground would
    // go to one that is about to vanish.
    auto fits = [&](record* w) { return w && w != &gone && !w->dying && w->visible() && !w->disabled(); };
    if (fits(gone.owner)) return gone.owner->handle;
    for (record* w : desk().tops)
        if (fits(w) && !(w->extended & style::no_activate)) return w->handle;
    return nullptr;
}

// Takes capture and focus away from w and everything inside it. The focus goes to the parent if
// to_parent is set and there is one, else to nobody. It looks at the calling thread's focus, so it
// has to run on the window's thread.
void drop_focus(window* w, bool to_parent) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (!r) return;
    // Releasing the capture sends a message, hence the unlocking and the second look for the
    // record.
    if (record* captured = desk().find(desk().capture); captured && is_inside(captured, r)) {
        guard.unlock();
        release_capture();
        guard.lock();
        if (!(r = desk().find(w))) return;
    }
    window* const next = to_parent && r->parent ? r->parent->handle : nullptr;
    const auto is_here = [r](const window* focused) {
        const record* other = desk().find(focused);
        return other && is_inside(other, r);
    };
    if (next && is_here(root_of(r)->last_focus)) root_of(r)->last_focus = next; // when the user comes back
    window* const focused = mine()->focus;
    // Focus outside this window is none of its business and stays.
    if (!is_here(focused)) return;
    // A top-level window remembers which control had the focus, and restore_focus() returns to it.
    if (!r->parent) r->last_focus = focused;
    guard.unlock();
    set_focus(next);
}

// Here the focus goes to nobody, not to the parent. activate() uses this too, when the foreground
// passes to a window of another thread.
void leave_disabled(window* w) { drop_focus(w, false); }

/// A window that goes out of sight hands on focus, capture and foreground.
void leave_hidden(window* w) {
    drop_focus(w, true);
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (!r || desk().foreground != w) return;
    // Chosen under the lock, but activated without it, because activate() sends messages.
    window* next = successor(*r);
    guard.unlock();
    activate(next);
}

// Tells the parent first and then its children, while all records still exist, so a handler can
// still reach its controls. Children of other threads are left to finish().
void say_destroyed(window* w) {
    deliver(w, msg::destroy, 0, 0);
    for (window* child : children(w))
        if (thread_of(child) == thread_of(w)) say_destroyed(child);
}

// destroy_window() refuses foreign threads; this form without a result can be handed to the
// window's own.
void destroy_here(window* w) { destroy_window(w); }

// The second pass of destruction goes the other way: children end before their parent, and each
// record is forgotten right after its non_client_destroy, so that is the last message a window
// gets.
void finish(window* w) {
    for (window* child : children(w)) {
        if (thread_of(child) == thread_of(w)) {
            finish(child);
            continue;
        }
        {
            lock guard(desk().mutex); // only its own thread may end it, and its parent is gone by then
            record* r = desk().find(child);
            if (!r) continue;
            // Made a hidden top-level window, the child no longer points to a parent whose record
            // is about to go. The erase comes before r->parent changes, because siblings() depends
            // on it.
            std::erase(siblings(*r), r);
            r->parent = nullptr;
            r->style &= ~style::visible;
            desk().tops.push_back(r);
        }
        run_there(child, destroy_here);
    }
    deliver(w, msg::non_client_destroy, 0, 0);
    lock guard(desk().mutex);
    if (record* r = desk().find(w)) forget(r);
}

} // namespace

// Classes

bool register_class(const window_class& c) {
    lock guard(desk().mutex);
    if (!c.name || !*c.name) return fail(error_bad_argument);
    // A name that is taken leaves the registered class as it was.
    auto [place, is_new] = desk().classes.try_emplace(c.name, c);
    if (!is_new) return fail(error_class_exists);
    // Points the stored class at the table's own key, so the caller's string need not outlive the
    // call.
    place->second.name = place->first.c_str();
    return true;
}

bool unregister_class(const char* name) {
    lock guard(desk().mutex);
    auto found = name ? desk().classes.find(name) : desk().classes.end();
    if (found == desk().classes.end()) return fail(error_no_class);
    // Windows look up their class only at creation, yet the name stays in use until the last
    // record of it is forgotten.
    for (auto& [handle, w] : desk().windows)
        if (w->class_name == name) return fail(error_in_use);
    desk().classes.erase(found);
    return true;
}

bool class_exists(const char* name) {
    lock guard(desk().mutex);
    return name && desk().classes.contains(name);
}

// Life

window* create_window(const window_options& options) {
    // The record is complete and listed before the first message, so handlers can use the handle
    // at once. They get non_client_create, create, size and move in this order, and msg::show last
    // if the window is to be visible.
    window* w = nullptr;
    {
        lock guard(desk().mutex);
        auto q = mine();
        auto kind = desk().classes.find(options.class_name ? options.class_name : "");
        record* parent = desk().find(options.parent);
        const bool child = options.style & style::child;
        if (kind == desk().classes.end()) return fail(error_no_class), nullptr;
        // A child needs a parent. Any other window may do without, but a parent that was given
        // must exist.
        if (!parent && (child || options.parent)) return fail(error_bad_window), nullptr;

        auto made = std::make_unique<record>();
        record& r = *made;
        // Handles are counted up, not taken from the record's address; that is why none comes back
        // after its window is gone.
        w = r.handle = reinterpret_cast<window*>(desk().last_handle += 16);
        r.thread = q;
        r.class_name = kind->first;
        r.title = options.title ? options.title : "";
        r.handler = kind->second.handler ? kind->second.handler : default_processing;
        r.double_clicks = kind->second.double_clicks;
        // Left out until the end: show() does nothing for a window that is visible already, and
        // would neither announce nor activate it.
        r.style = options.style & ~style::visible;
        r.extended = options.extended;
        r.id = options.id;
        r.bounds = options.bounds;
        // A reversed rectangle becomes an empty one at the same left and top.
        r.bounds.right = std::max(r.bounds.right, r.bounds.left);
        r.bounds.bottom = std::max(r.bounds.bottom, r.bounds.top);
        (child ? r.parent : r.owner) = child ? parent : root_of(parent);
        // A child takes over its parent's mode rather than its thread's, so that both measure in
        // the same DPI.
        r.awareness = child ? parent->awareness : r.thread->awareness;
        const screen* s = screen_for(r.bounds);
        if (!s && !desk().screens.empty()) s = &desk().screens.front(); // it is still to be placed
        if (s) r.dpi = s->dpi;
        desk().windows.emplace(w, std::move(made));
        if (child)
            parent->children.push_back(&r); // the first control of a dialog stays the first
        else
            pile(r, r.extended & style::top_most ? order::top_most : order::top);
    }
    const auto self = reinterpret_cast<int64_t>(&options);
    // Refused this early, the window just disappears: no destroy messages follow, unlike after a
    // -1 from msg::create.
    if (!deliver(w, msg::non_client_create, 0, self)) {
        lock guard(desk().mutex);
        if (record* r = desk().find(w)) forget(r);
        return fail(error_general), nullptr;
    }
    if (deliver(w, msg::create, 0, self) == -1) {
        destroy_window(w);
        return fail(error_general), nullptr;
    }
    extent size;
    point origin;
    // Measured only now, since the handler of msg::create may have placed the window elsewhere or
    // changed its style.
    with(w, [&](record& r) { return size = client_size(r), origin = client_place(r), true; });
    deliver(w, msg::size, 0, size_word(size));
    deliver(w, msg::move, 0, pack(origin));
    if (options.style & style::visible) show(w, true);
    // Any of the handlers may have destroyed the window in the meantime.
    return is_window(w) ? w : nullptr;
}

bool destroy_window(window* w) {
    std::vector<window*> owned;
    {
        lock guard(desk().mutex);
        auto q = mine();
        record* r = desk().find(w);
        if (!r) return fail(error_bad_window);
        if (r->thread != q) return fail(error_denied);
        // Handlers often destroy a window that is already on its way out. The second call reports
        // success and does nothing, so the sequence runs once.
        if (std::exchange(r->dying, true)) return true;
        // Collected as handles first: destroying them changes the list being walked, and the lock
        // must be free for it.
        for (record* other : desk().tops)
            if (other->owner == r) owned.push_back(other->handle);
        r->style &= ~style::visible;
    }
    // Owned windows go first, then focus and foreground are handed on while the record still
    // exists, then come the two passes of messages.
    for (window* other : owned) run_there(other, destroy_here);
    leave_hidden(w);
    say_destroyed(w);
    finish(w);
    return true;
}

bool is_window(const void* w) {
    lock guard(desk().mutex);
    return desk().find(w);
}

uint32_t thread_of(window* w) {
    return with(w, [](record& r) { return r.thread->thread; });
}

std::string class_name(window* w) {
    return with(w, [](record& r) { return r.class_name; });
}

// What a window carries

uint64_t word(window* w, field which) {
    return with(w, [&](record& r) -> uint64_t {
        switch (which) {
        case field::user_data: return r.user_data;
        case field::procedure: return reinterpret_cast<uint64_t>(r.handler);
        case field::style: return r.style;
        case field::extended: return r.extended;
        case field::id: return uint64_t(r.id);
        case field::extra: return r.extra;
        case field::alpha: return r.alpha;
        }
        return 0;
    });
}

// Only the stored value changes. Setting style::visible or top_most here sends no message,
// repaints nothing and leaves the pile alone; show() and raise() do that. Values are cut to their
// field's width, so an alpha of 256 becomes 0.
uint64_t set_word(window* w, field which, uint64_t value) {
    return with(w, [&](record& r) -> uint64_t {
        switch (which) {
        case field::user_data: return std::exchange(r.user_data, value);
        case field::procedure:
            return reinterpret_cast<uint64_t>(
                std::exchange(r.handler, value ? reinterpret_cast<procedure>(value) : default_processing));
        case field::style: return std::exchange(r.style, uint32_t(value));
        case field::extended: return std::exchange(r.extended, uint32_t(value));
        case field::id: return uint64_t(std::exchange(r.id, int64_t(value)));
        case field::extra: return std::exchange(r.extra, value);
        case field::alpha: return std::exchange(r.alpha, uint8_t(value));
        }
        return 0;
    });
}

std::string title(window* w) {
    return with(w, [](record& r) { return r.title; });
}

bool set_title(window* w, const char* text) {
    // The comma makes the lambda answer true after the assignment, so false is left for a window
    // that is gone.
    return with(w, [&](record& r) { return r.title = text ? text : "", true; });
}

void* property(window* w, const char* name) {
    return with(w, [&](record& r) -> void* {
        // A property that was set to null looks the same to the caller as one that is missing.
        auto found = r.properties.find(name);
        return found == r.properties.end() ? nullptr : found->second;
    });
}

bool set_property(window* w, const char* name, void* value) {
    return with(w, [&](record& r) { return r.properties[name] = value, true; });
}

void* remove_property(window* w, const char* name) {
    return with(w, [&](record& r) -> void* {
        auto found = r.properties.extract(name);
        return found ? found.mapped() : nullptr;
    });
}

bool add_hook(window* w, hook call, uint64_t id, void* data) {
    return with(w, [&](record& r) {
        // A hook that is already there keeps its place in the order and only gets the new data.
        auto same = std::ranges::find_if(r.hooks, [&](const hooked& h) { return h.is(call, id); });
        if (same != r.hooks.end())
            same->data = data;
        else
            r.hooks.push_back({call, id, data});
        return true;
    });
}

bool remove_hook(window* w, hook call, uint64_t id) {
    return with(w, [&](record& r) {
        return std::erase_if(r.hooks, [&](const hooked& h) { return h.is(call, id); }) > 0;
    });
}

// The tree

window* parent(window* w) {
    return with(w, [](record& r) { return r.parent ? r.parent->handle : nullptr; });
}

window* owner(window* w) {
    return with(w, [](record& r) { return r.owner ? r.owner->handle : nullptr; });
}

window* root(window* w) {
    return with(w, [](record& r) { return root_of(&r)->handle; });
}

std::vector<window*> children(window* w) {
    // A copy of the handles, so callers can send messages while they walk it. Some of the windows
    // may be gone by the time their turn comes.
    return with(w, [](record& r) {
        std::vector<window*> list;
        for (record* child : r.children) list.push_back(child->handle);
        return list;
    });
}

std::vector<window*> top_windows() {
    lock guard(desk().mutex);
    std::vector<window*> list;
    for (record* w : desk().tops) list.push_back(w->handle);
    return list;
}

window* find_window(const char* class_name, const char* title) {
    lock guard(desk().mutex);
    // Searches from the top of the pile and takes the first match, hidden windows included.
    // Children are not looked at.
    for (record* w : desk().tops)
        if ((!class_name || w->class_name == class_name) && (!title || w->title == title)) return w->handle;
    return nullptr;
}

window* window_at(point p) {
    lock guard(desk().mutex);
    record* r = at_point(p);
    return r ? r->handle : nullptr;
}

bool set_parent(window* w, window* parent) {
    lock guard(desk().mutex);
    record *r = desk().find(w), *p = desk().find(parent);
    // A window cannot move into itself or into one of its own descendants: the tree would become a
    // ring, and the walks up to the root would never end.
    if (!r || (parent && !p) || (p && is_inside(p, r))) return fail(error_bad_window);
    // Has to happen while r->parent still names the old list.
    std::erase(siblings(*r), r);
    r->owner = nullptr;
    // The numbers in r->bounds stay the same but now count from the new parent's client area, so
    // the window usually jumps on the screen until it is placed again.
    r->parent = p;
    pile(*r, order::top);
    return true;
}

bool set_owner(window* w, window* owner) {
    lock guard(desk().mutex);
    record *r = desk().find(w), *o = root_of(desk().find(owner));
    // Only a top-level window can have an owner, and not itself. A given owner that does not exist
    // is an error, while null simply removes the old one.
    if (!r || r->parent || (owner && !o) || o == r) return fail(error_bad_window);
    r->owner = o;
    return true;
}

// Place and state

rect bounds(window* w) {
    return with(w, [](record& r) {
        // A child's place counts from its parent's client area, so that origin is added; for a
        // top-level window nothing is.
        const point at = r.parent ? client_origin(*r.parent) : point{};
        return r.bounds.moved(at.x, at.y);
    });
}

rect client(window* w) {
    return with(w, [](record& r) {
        const extent size = client_size(r);
        return rect{0, 0, size.width, size.height};
    });
}

rect placement(window* w) {
    return with(w, [](record& r) { return r.bounds; });
}

bool place(window* w, const rect& wanted, uint32_t flags, order where) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (!r) return fail(error_bad_window);
    // With place_no_move the wanted rectangle is shifted to the present left and top, and
    // place_no_size then restores the present size. With both, as in raise(), the bounds come out
    // unchanged whatever was passed, and only the pile is affected.
    rect next = flags & place_no_move ? wanted.moved(r->bounds.left - wanted.left, r->bounds.top - wanted.top)
                                      : wanted;
    if (flags & place_no_size) {
        next.right = next.left + r->bounds.width();
        next.bottom = next.top + r->bounds.height();
    }
    next.right = std::max(next.right, next.left);
    next.bottom = std::max(next.bottom, next.top);
    const bool moved = next.left != r->bounds.left || next.top != r->bounds.top;
    const bool sized = next.width() != r->bounds.width() || next.height() != r->bounds.height();
    r->bounds = next;
    pile(*r, where);
    // A mere move needs no painting.
    if (sized) mark_all(*r);
    // Taken under the lock, because r must not be used once it is released.
    const point origin = client_place(*r);
    const extent size = client_size(*r);
    const bool top = !r->parent;
    guard.unlock();
    if (moved) notify(w, msg::move, 0, pack(origin));
    if (sized) notify(w, msg::size, 0, size_word(size));
    // Only top-level windows change their DPI; children read it from their root.
    if (top && (moved || sized)) run_there(w, follow_screen);
    return true;
}

bool raise(window* w, order where) { return place(w, {}, place_no_move | place_no_size, where); }

bool show(window* w, bool visible) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (!r) return fail(error_bad_window);
    // Looks at the window's own flag, not at its parents'. Without a change no message is sent.
    if (r->visible() == visible) return visible;
    r->style ^= style::visible;
    if (visible) mark_all(*r);
    // A window shown while the user is in another program does not pull the foreground back.
    const bool comes_up = visible && !r->parent && !(r->extended & style::no_activate) && !desk().away;
    guard.unlock();
    notify(w, msg::show, visible, 0);
    if (comes_up) activate(w);
    // After msg::show, so the handler still finds the focus and foreground as they were.
    if (!visible) run_there(w, leave_hidden);
    return !visible;
}

bool is_visible(window* w) {
    return with(w, [](record& r) {
        // The walk ends at null only if each window up to the root is visible; one hidden parent
        // stops it early.
        const record* each = &r;
        while (each && each->visible()) each = each->parent;
        return !each;
    });
}

bool enable(window* w, bool enabled) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (!r) return fail(error_bad_window);
    // Already in the wanted state, so no messages; the result still tells whether it was disabled
    // before.
    if (r->disabled() != enabled) return !enabled;
    r->style ^= style::disabled;
    guard.unlock();
    if (!enabled) {
        // Whatever is under way with the pointer is called off first, then capture and focus
        // leave, and only then does the window hear that it is disabled.
        notify(w, msg::cancel_mode, 0, 0);
        run_there(w, leave_disabled);
    }
    notify(w, msg::enable, enabled, 0);
    return enabled;
}

bool is_enabled(window* w) {
    return with(w, [](record& r) { return !r.disabled(); });
}

bool to_screen(window* w, point& p) {
    return with(w, [&](record& r) {
        const point at = client_origin(r);
        p = {p.x + at.x, p.y + at.y};
        return true;
    });
}

bool to_client(window* w, point& p) {
    return with(w, [&](record& r) {
        const point at = client_origin(r);
        p = {p.x - at.x, p.y - at.y};
        return true;
    });
}

rect with_frame(const rect& client, uint32_t style, uint32_t, unsigned dpi) {
    // The widest border wins. style::caption consists of the border and dialog_frame bits, so a
    // captioned window without a sizing border gets 3 at each side.
    const int side = style & style::sizing_border  ? 8
                     : style & style::dialog_frame ? 3
                     : style & style::border       ? 1
                                                   : 0;
    // Compared with the full mask, as either bit alone means a plain border and no title.
    const int caption = (style & style::caption) == style::caption ? 23 : 0;
    // Rounds down: at 144 DPI a side of 8 becomes 12, and a top of 8 + 23 = 31 becomes 46.
    auto scaled = [&](int pixels) { return int32_t(pixels * dpi / 96); };
    return {client.left - scaled(side), client.top - scaled(side + caption), client.right + scaled(side),
            client.bottom + scaled(side)};
}

window* foreground() {
    lock guard(desk().mutex);
    return desk().foreground;
}

bool set_foreground(window* w) {
    // A child stands for its outermost window. root() gives null for a window that is gone.
    if (w && !(w = root(w))) return false;
    activate(w, false, !w);
    return true;
}

window* focus() {
    lock guard(desk().mutex);
    return mine()->focus;
}

window* set_focus(window* w) {
    lock guard(desk().mutex);
    auto q = mine();
    if (w) {
        record* r = desk().find(w);
        if (!r) return fail(error_bad_window), nullptr;
        if (r->thread != q) return fail(error_denied), nullptr;
        // One disabled window on the way up to the root is enough to refuse the focus.
        for (const record* each = r; each; each = each->parent)
            if (each->disabled()) return fail(error_bad_argument), nullptr;
        window* top = root_of(r)->handle;
        // The focus brings its top-level window to the front, except while the user is in another
        // program. Activation sends messages, so w has to be looked up again afterwards.
        if (top != desk().foreground && !desk().away) {
            guard.unlock();
            activate(top);
            guard.lock();
            if (!desk().find(w)) return fail(error_bad_window), nullptr;
        }
    }
    // Changed before any message, so a handler that asks focus() sees the new state.
    window* old = std::exchange(q->focus, w);
    guard.unlock();
    if (old == w) return old;
    if (old) deliver(old, msg::kill_focus, reinterpret_cast<uint64_t>(w), 0);
    // The handler of kill_focus may have moved the focus on; w is then not told of something it no
    // longer has.
    if (w && focus() == w) deliver(w, msg::set_focus, reinterpret_cast<uint64_t>(old), 0);
    return old;
}

window* capture() {
    lock guard(desk().mutex);
    auto q = mine();
    // There is one capture for the whole desktop, but a thread only gets to see it if the window
    // is its own.
    record* r = desk().find(desk().capture);
    return r && r->thread == q ? r->handle : nullptr;
}

window* set_capture(window* w) {
    lock guard(desk().mutex);
    auto q = mine();
    record* r = desk().find(w);
    if (w && !r) return fail(error_bad_window), nullptr;
    if (r && r->thread != q) return fail(error_denied), nullptr;
    // Null clears the capture whichever thread's window holds it, which is why release_capture()
    // asks capture() first.
    window* old = std::exchange(desk().capture, w);
    guard.unlock();
    if (old && old != w) notify(old, msg::capture_lost, 0, reinterpret_cast<int64_t>(w));
    return old;
}

void release_capture() {
    if (capture()) set_capture(nullptr); // another thread's stays
}

// Screens

std::vector<screen> screens() {
    lock guard(desk().mutex);
    return desk().screens;
}

void set_screens(std::vector<screen> list) {
    {
        lock guard(desk().mutex);
        desk().screens = std::move(list);
    }
    // The lock is free again by now, as each window may be sent messages about its new DPI.
    for (window* w : top_windows()) run_there(w, follow_screen);
}

bool screen_of(window* w, screen& found) {
    // Asked before locking, because bounds() takes the lock itself.
    const rect place = bounds(w);
    lock guard(desk().mutex);
    const screen* s = screen_for(place);
    if (s) found = *s;
    return s;
}

unsigned dpi(window* w) {
    return with(w, [](record& r) { return dpi_of(r); });
}

dpi_mode thread_dpi_mode() {
    lock guard(desk().mutex);
    return mine()->awareness;
}

dpi_mode set_thread_dpi_mode(dpi_mode mode) {
    lock guard(desk().mutex);
    return std::exchange(mine()->awareness, mode);
}

// Painting

bool invalidate(window* w, const rect* part) {
    return with(w, [&](record& r) {
        const extent size = client_size(r);
        const rect given = part ? *part : whole;
        // Clipped to the client area; a part that lies wholly outside counts as success and queues
        // nothing.
        const rect add{std::max(given.left, 0), std::max(given.top, 0), std::min(given.right, size.width),
                       std::min(given.bottom, size.height)};
        if (add.empty()) return true;
        rect& u = r.update;
        // One rectangle holds all that is to be painted, so it grows around both: (0, 0, 10, 10)
        // and (90, 90, 100, 100) give (0, 0, 100, 100).
        u = u.empty() ? add
                      : rect{std::min(u.left, add.left), std::min(u.top, add.top),
                             std::max(u.right, add.right), std::max(u.bottom, add.bottom)};
        auto& paints = r.thread->paints;
        if (std::ranges::find(paints, w) == paints.end()) paints.push_back(w);
        r.thread->ring();
        return true;
    });
}

bool update_rect(window* w, rect& part) {
    return with(w, [&](record& r) { return part = r.update, !part.empty(); });
}

bool begin_paint(window* w, rect& part) {
    return with(w, [&](record& r) {
        // The area is taken away before painting begins. What is invalidated during the painting
        // is therefore kept and queued for another round.
        part = std::exchange(r.update, {});
        std::erase(r.thread->paints, w);
        return true;
    });
}

// Nothing to settle: begin_paint() has already emptied the area and the queue entry.
void end_paint(window*) {}

namespace inner {

// Takes null and gives it back, so callers can pass on the result of a failed search.
record* root_of(record* r) {
    while (r && r->parent) r = r->parent;
    return r;
}

// A window counts as inside itself.
bool is_inside(const record* w, const record* outer) {
    while (w && w != outer) w = w->parent;
    return w;
}

// Thickness of the four sides as positive numbers. Around an empty client area with_frame() gives
// (-8, -31, 8, 8) for a sizing border with caption at 96 DPI, which becomes 8, 31, 8, 8.
rect frame_of(const record& r) {
    const rect around = with_frame({}, r.style, r.extended, dpi_of(r));
    return {-around.left, -around.top, around.right, around.bottom};
}

point client_origin(const record& r) {
    const point outer = r.parent ? client_origin(*r.parent) : point{};
    const point own = client_place(r);
    return {outer.x + own.x, outer.y + own.y};
}

// With that frame, 800 x 600 leaves 784 x 561. Bounds smaller than the frame give 0, not a
// negative size.
extent client_size(const record& r) {
    const rect frame = frame_of(r);
    return {std::max(0, r.bounds.width() - frame.left - frame.right),
            std::max(0, r.bounds.height() - frame.top - frame.bottom)};
}

unsigned dpi_of(const record& r) {
    // Only the root's value is kept up to date when the window changes screens; a child's own
    // dates from its creation.
    if (follows_screen(r.awareness)) return root_of(const_cast<record*>(&r))->dpi;
    return r.awareness == dpi_mode::system && !desk().screens.empty() ? desk().screens.front().dpi : 96;
}

record* innermost(record* r, point p) {
    const point origin = client_origin(*r);
    const extent size = client_size(*r);
    // A point on the frame belongs to this window, and its children are not asked.
    if (!rect{0, 0, size.width, size.height}.contains({p.x - origin.x, p.y - origin.y})) return r;
    // Children run from top to bottom, so the first hit is the one the user sees. Disabled
    // children are found as well.
    for (record* child : r->children)
        if (child->visible() && child->bounds.contains({p.x - origin.x, p.y - origin.y}))
            return innermost(child, p);
    return r;
}

record* at_point(point p) {
    for (record* w : desk().tops)
        if (w->visible() && w->bounds.contains(p)) return innermost(w, p);
    return nullptr;
}

void activate(window* w, bool by_click, bool away) {
    lock guard(desk().mutex);
    desktop& d = desk();
    record* r = d.find(w);
    if (w && (!r || r->dying)) return;
    // Both must match: the same window may come to the front again after the user was in another
    // program.
    if (d.foreground == w && d.away == away) return;
    window* old = std::exchange(d.foreground, w);
    // Noted before the focus moves, so that restore_focus() can bring it back.
    if (record* left = d.find(old))
        if (record* focused = d.find(left->thread->focus); focused && is_inside(focused, left))
            left->last_focus = focused->handle;
    // True when the user enters or leaves this program as a whole; then all top-level windows are
    // told, not just the two involved.
    const bool application = std::exchange(d.away, away) != away;
    if (r) pile(*r, order::top);
    guard.unlock();

    auto number_of = [](window* other) { return reinterpret_cast<int64_t>(other); };
    // The old window hears of its loss before the new one hears of its gain, and each message
    // names the other window.
    if (old) notify(old, msg::activate, 0, number_of(w));
    if (application)
        for (window* top : top_windows()) notify(top, msg::activate_application, !away, 0);
    // A window of the same thread takes the focus itself.
    if (old && thread_of(old) != thread_of(w)) run_there(old, leave_disabled);
    if (w) notify(w, msg::activate, by_click ? 2 : 1, number_of(old));
}

void restore_focus(window* w) {
    // Taken out as it is read, so a remembered control serves one return only.
    window* last = with(w, [](record& r) { return std::exchange(r.last_focus, nullptr); });
    // The control may have been moved to another window, hidden or disabled since; then the window
    // itself takes the focus.
    set_focus(last && root(last) == w && is_visible(last) && is_enabled(last) ? last : w);
}

} // namespace inner

} // namespace platform
