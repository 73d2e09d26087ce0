#include "Platform/clock.h"
#include "Platform/errors.h"
#include "Platform/inner/desktop.h"
#include "Platform/threads.h"
#include "Platform/user.h"

#include <algorithm>
#include <chrono>

namespace platform {

using namespace inner;

namespace {

using clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr size_t most_posted = 10000; // for a thread that takes none
constexpr auto patience = milliseconds(10);

// Trivial on purpose: a thread-local object with a destructor would keep the library loaded.
thread_local queue* own_queue = nullptr;

struct hook_call {
    window* target;
    std::vector<hooked> hooks;
    size_t left;
    hook_call* outer;
};
thread_local hook_call* hook_calls = nullptr;

thread_local int messages_in_hand = 0;
struct message_in_hand {
    message_in_hand() { ++messages_in_hand; }
    ~message_in_hand() { --messages_in_hand; }
};

/// The windows of a thread that has ended go without a word.
void bury(const std::shared_ptr<queue>& q) {
    std::vector<window*> left;
    for (auto& [handle, w] : desk().windows)
        if (w->thread == q) left.push_back(w->handle);
    for (window* w : left)
        if (record* r = desk().find(w)) forget(r);
    for (auto& call : q->calls) {
        call->state = sent::lost;
        if (call->sender) call->sender->ring();
    }
    desk().queues.erase(q->thread);
}

message stamped(window* w, uint32_t number, uint64_t a, int64_t b) {
    const point at = desk().cursor;
    return {w, number, a, b, uint32_t(now() / 1'000'000), at.x, at.y};
}

bool put(queue& q, const message& m) {
    if (q.posted.size() >= most_posted) return fail(error_memory);
    q.posted.push_back(m);
    q.ring();
    return true;
}

struct wanted {
    window* only = nullptr;
    uint32_t first = 0, last = UINT32_MAX;
    int64_t until = INT64_MAX; // later ticks wait, and so does who was painted later
    bool operator()(window* w, uint32_t number) const {
        return (!only || w == only) && number >= first && number <= last;
    }
};

void serve(lock& guard, queue& q) {
    const message_in_hand counted;
    while (!q.calls.empty()) {
        auto call = std::move(q.calls.front());
        q.calls.pop_front();
        call->state = sent::running;
        guard.unlock();
        if (call->task)
            call->task(call->target);
        else
            call->result = deliver(call->target, call->number, call->a, call->b);
        guard.lock();
        call->state = sent::answered;
        if (call->sender) call->sender->ring();
    }
}

/// Nobody reaches a window below a disabled one.
record* reachable(record* r) {
    for (record* each = r; each; each = each->parent)
        if (each->disabled()) r = each->parent;
    return r;
}

/// No finger lands where the mouse can't; one that is there already may move and lift.
record* under_fingers(const event& e) {
    record* asked = desk().find(e.asked);
    std::vector<contact>& contacts = desk().contacts[e.contacts];
    if (reachable(asked) != asked) {
        std::erase_if(contacts, [](const contact& c) { return c.flags & touch_down; });
        asked->second_tap_until = INT64_MIN;
    }
    return contacts.empty() ? nullptr : asked;
}

record* target_of(const event& e, const queue& q) {
    const desktop& d = desk();
    switch (e.what) {
    case event::mouse:
        if (record* captured = d.find(d.capture)) return captured;
        [[fallthrough]];
    case event::wheel: {
        record* asked = d.find(e.asked);
        if (e.asked && !asked) return nullptr;
        return reachable(asked ? innermost(asked, e.at) : at_point(e.at));
    }
    case event::key: {
        record* focused = d.find(q.focus);
        return focused ? focused : d.find(d.foreground);
    }
    case event::touch: return under_fingers(e);
    }
    return nullptr;
}

/// Null: nobody gets it.
record* aim(const event& e, const queue& q) {
    record* target = target_of(e, q);
    const bool is_menus = q.menus && e.what != event::key && target && target->thread.get() == &q;
    return is_menus ? nullptr : target;
}

bool lifts_a_finger(const event& e) {
    return e.what == event::touch && std::ranges::any_of(desk().contacts[e.contacts],
                                                         [](const contact& c) { return c.flags & touch_up; });
}

message read(const event& e, const record& target, const queue& q) {
    message m = stamped(target.handle, 0, 0, 0);
    m.x = e.at.x;
    m.y = e.at.y;
    const point origin = client_origin(target);
    switch (e.what) {
    case event::mouse: {
        m.b = pack({e.at.x - origin.x, e.at.y - origin.y});
        const uint32_t first = e.code == keys::left_button    ? msg::left_down
                               : e.code == keys::right_button ? msg::right_down
                                                              : msg::middle_down;
        if (e.action == mouse_kind::move)
            m.number = msg::mouse_move;
        else if (e.action == mouse_kind::up)
            m.number = first + 1;
        else
            m.number = e.action == mouse_kind::double_click && target.double_clicks ? first + 2 : first;
        break;
    }
    case event::wheel:
        m.number = msg::wheel;
        m.a = uint64_t(uint16_t(e.code * 120)) << 16;
        m.b = pack(e.at);
        break;
    case event::key: {
        const bool system = e.code == keys::alt || (q.keys[keys::alt] && !q.keys[keys::control]);
        m.number = (system ? msg::system_key_down : msg::key_down) + !e.down;
        m.a = uint64_t(e.code);
        m.b = 1 | int64_t(e.extended) << 24 | int64_t(q.keys[e.code]) << 30 | int64_t(!e.down) << 31 |
              int64_t(e.character) << 32;
        break;
    }
    case event::touch:
        m.number = msg::touch;
        m.a = desk().contacts[e.contacts].size();
        m.b = e.contacts;
        break;
    }
    return m;
}

/// What an input message does besides arriving. False: a hook swallowed it.
bool take_effect(lock& guard, queue& q, const event& e, const message& m) {
    q.extra = e.extra;
    if (e.what == event::key) {
        q.keys[e.code] = e.down;
        const key_hook call = q.keyboard_hook;
        if (!call) return true;
        guard.unlock();
        const bool swallowed = call(e.code, e.down);
        guard.lock();
        return !swallowed;
    }
    if (e.what != event::mouse || e.action == mouse_kind::move) return true;
    q.keys[e.code] = e.action != mouse_kind::up;
    record* top = root_of(desk().find(m.target));
    if (e.action == mouse_kind::up || !top || top->extended & style::no_activate) return true;
    window* front = top->handle;
    guard.unlock();
    activate(front, true);
    guard.lock();
    return true;
}

bool take_input(lock& guard, queue& q, message& m, const wanted& fits, bool remove) {
    for (size_t i = 0; i < q.input.size();) {
        const event e = q.input[i];
        if (q.menus && lifts_a_finger(e)) { // it may hold a control: who has it hears of it after the menu
            ++i;
            continue;
        }
        auto drop = [&] { q.input.erase(q.input.begin() + ptrdiff_t(i)); };
        record* target = aim(e, q);
        if (!target) { // it still changes what the keyboard and the buttons look like
            drop();
            if (e.what == event::touch) desk().contacts.erase(e.contacts);
            if (e.what == event::key || e.what == event::mouse) take_effect(guard, q, e, {});
            i = 0; // a hook may have changed the queue
            continue;
        }
        if (target->thread.get() != &q) {
            target->thread->input.push_back(e);
            target->thread->ring();
            drop();
            continue;
        }
        m = read(e, *target, q);
        if (!fits(m.target, m.number)) {
            ++i;
            continue;
        }
        if (!remove) return true;
        drop();
        if (take_effect(guard, q, e, m)) return true;
        i = 0; // the queue may have changed meanwhile
    }
    return false;
}

bool take_paint(queue& q, message& m, const wanted& fits, bool remove) {
    for (window* w : q.paints) {
        record* const painted = desk().find(w);
        const record* r = painted;
        while (r && r->visible()) r = r->parent;
        if (r || painted->painted > fits.until || !fits(w, msg::paint)) continue;
        if (remove) {
            std::erase(q.paints, w);
            painted->painted = now();
        }
        m = stamped(w, msg::paint, 0, 0);
        return true;
    }
    return false;
}

bool take_tick(queue& q, message& m, const wanted& fits, bool remove) {
    const int64_t time = std::min(now(), fits.until);
    timer* next = nullptr;
    for (timer& t : q.timers)
        if (t.due <= time && fits(t.target, msg::timer) && (!next || t.due < next->due)) next = &t;
    if (!next) return false;
    if (remove) next->due = now() + next->period;
    m = stamped(next->target, msg::timer, next->id, reinterpret_cast<int64_t>(next->call));
    return true;
}

/// The next message for the thread, in the order of their kinds.
bool take(lock& guard, queue& q, message& m, const wanted& fits, bool remove) {
    serve(guard, q);
    auto found = std::ranges::find_if(q.posted, [&](const message& p) { return fits(p.target, p.number); });
    if (found != q.posted.end()) {
        m = *found;
        if (remove) {
            q.posted.erase(found);
            q.extra = 0;
        }
        return true;
    }
    if (take_input(guard, q, m, fits, remove)) return true;
    if (q.quits) {
        m = stamped(nullptr, msg::quit, uint64_t(int64_t(q.quit_code)), 0);
        if (remove) q.quits = false;
        return true;
    }
    return take_paint(q, m, fits, remove) || take_tick(q, m, fits, remove);
}

/// Waits until something arrives, or the time is over.
void wait_for_news(lock& guard, queue& q, clock::time_point until) {
    q.wake.wait_until(guard, until, [&q, news = q.news] { return q.news != news; });
}

/// The same, or until a timer is due.
void wait(lock& guard, queue& q, clock::time_point until) {
    for (const timer& t : q.timers)
        until = std::min(until,
                         clock::now() + std::chrono::nanoseconds(std::max<int64_t>(t.due - now(), 100'000)));
    wait_for_news(guard, q, until);
}

constexpr clock::duration for_ever = std::chrono::hours(24);

/// Waits for the answer and serves what others send meanwhile, so that two threads can't block each other.
bool wait_for(lock& guard, queue& q, const std::shared_ptr<sent>& call, queue& other,
              clock::time_point until) {
    while (call->state <= sent::running) {
        serve(guard, q);
        if (call->state > sent::running) break;
        if (clock::now() >= until) break;
        wait_for_news(guard, q, std::min(until, clock::now() + milliseconds(100)));
        if (call->state <= sent::running && !is_running(other.thread)) call->state = sent::lost;
    }
    call->sender = nullptr;
    if (call->state == sent::waiting)
        std::erase(other.calls, call); // its arguments may not outlive this call
    return call->state == sent::answered;
}

bool send_until(window* w, uint32_t number, uint64_t a, int64_t b, clock::time_point until, int64_t& result) {
    lock guard(desk().mutex);
    auto q = mine();
    record* r = desk().find(w);
    if (!r) return fail(error_bad_window);
    auto other = r->thread;
    if (other == q) {
        guard.unlock();
        result = deliver(w, number, a, b);
        return true;
    }
    auto call = std::make_shared<sent>(sent{w, number, a, b, nullptr, q});
    other->calls.push_back(call);
    other->ring();
    if (!wait_for(guard, *q, call, *other, until))
        return fail(call->state == sent::lost ? error_bad_window : error_timeout);
    result = call->result;
    return true;
}

void enqueue(window* w, const sent& what) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (!r) return;
    r->thread->calls.push_back(std::make_shared<sent>(what));
    r->thread->ring();
}

bool is_own(window* w) {
    lock guard(desk().mutex);
    auto q = mine();
    record* r = desk().find(w);
    return r && r->thread == q;
}

int64_t call_next(hook_call& c, uint32_t number, uint64_t a, int64_t b) {
    const size_t before = c.left;
    lock guard(desk().mutex);
    while (record* r = desk().find(c.target)) {
        if (c.left == 0) {
            const procedure handler = r->handler;
            guard.unlock();
            return handler(c.target, number, a, b);
        }
        const hooked& next = c.hooks[--c.left];
        auto same = std::ranges::find_if(r->hooks, [&](const hooked& h) { return h.is(next.call, next.id); });
        if (same == r->hooks.end()) continue; // removed meanwhile
        const hooked h = *same;
        guard.unlock();
        const int64_t result = h.call(c.target, number, a, b, h.id, h.data);
        c.left = before; // a hook may pass on more than one message
        return result;
    }
    return 0;
}

} // namespace

// Sending and posting

int64_t send(window* w, uint32_t number, uint64_t a, int64_t b) {
    int64_t result = 0;
    send_until(w, number, a, b, clock::now() + for_ever * 365, result);
    return result;
}

bool send_for(window* w, uint32_t number, uint64_t a, int64_t b, unsigned ms, int64_t& result) {
    return send_until(w, number, a, b, clock::now() + milliseconds(ms), result);
}

bool post(window* w, uint32_t number, uint64_t a, int64_t b) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (w && !r) return fail(error_bad_window);
    return put(r ? *r->thread : *mine(), stamped(w, number, a, b));
}

bool post_thread(uint32_t thread, uint32_t number, uint64_t a, int64_t b) {
    lock guard(desk().mutex);
    auto found = desk().queues.find(thread);
    if (found == desk().queues.end()) return fail(error_bad_argument);
    return put(*found->second, stamped(nullptr, number, a, b));
}

void post_quit(int code) {
    lock guard(desk().mutex);
    auto q = mine();
    q->quits = true;
    q->quit_code = code;
    q->ring();
}

uint32_t named_message(const char* name) {
    lock guard(desk().mutex);
    const auto next = uint32_t(msg::first_named + desk().names.size());
    return desk().names.try_emplace(name, next).first->second;
}

// Taking messages

bool next_message(message& m) {
    lock guard(desk().mutex);
    auto q = mine();
    // Slow ticks are always due, and who is painted may want it again: while a modal window waits, newer ones
    // come after the person.
    const auto until = [&] { return q->modal ? q->asked : INT64_MAX; };
    while (!take(guard, *q, m, {.until = until()}, true)) {
        const uint64_t news = q->news;
        if (window* waits = q->modal) {
            if (!desk().find(waits)) {
                m = {};
                return true;
            }
            q->asked = now();
            guard.unlock();
            current_user().act(waits);
            guard.lock();
        }
        if (q->news == news)
            wait(guard, *q, clock::now() + (q->modal ? clock::duration(patience) : for_ever));
    }
    return m.number != msg::quit;
}

bool peek_message(message& m, bool remove, window* only, uint32_t first, uint32_t last) {
    lock guard(desk().mutex);
    return take(guard, *mine(), m, {only, first, last}, remove);
}

bool run_pending(unsigned ms) {
    const auto until = clock::now() + milliseconds(ms);
    const int64_t start = now(); // what comes later may never end
    for (message m;;) {
        {
            lock guard(desk().mutex);
            auto q = mine();
            while (!take(guard, *q, m, {.until = ms ? INT64_MAX : start}, true)) {
                if (clock::now() >= until) return true;
                wait(guard, *q, until);
            }
        }
        if (m.number == msg::quit) return false;
        translate(m);
        dispatch(m);
        if (ms && clock::now() >= until) return true;
    }
}

int64_t dispatch(const message& m) {
    const message_in_hand counted;
    if (m.number == msg::timer && m.b) {
        {
            lock guard(desk().mutex);
            auto runs_still = [&](const timer& t) { return t.is(m.target, m.a); };
            if (std::ranges::none_of(mine()->timers, runs_still)) return 0;
        }
        reinterpret_cast<timer_call>(m.b)(m.target, m.number, m.a, m.time);
        return 0;
    }
    return m.target ? deliver(m.target, m.number, m.a, m.b) : 0;
}

bool is_nested() { return messages_in_hand > 1; }

int64_t default_processing(window* w, uint32_t number, uint64_t a, int64_t b) {
    switch (number) {
    case msg::non_client_create: return 1;
    case msg::close: destroy_window(w); break;
    case msg::activate:
        if (a & 0xFFFF) {
            window* focused = focus();
            if (!focused || root(focused) != w) restore_focus(w);
        }
        break;
    case msg::paint: {
        rect painted;
        begin_paint(w, painted);
        break;
    }
    case msg::cancel_mode:
        if (capture() == w) release_capture();
        break;
    case msg::touch: close_touch(b); break;
    case msg::wheel:
        if (window* outer = parent(w)) return send(outer, number, a, b);
        break;
    }
    return 0;
}

int64_t next_hook(window* w, uint32_t number, uint64_t a, int64_t b) {
    hook_call* c = hook_calls;
    while (c && c->target != w) c = c->outer;
    return c ? call_next(*c, number, a, b) : 0;
}

uint64_t message_extra() {
    lock guard(desk().mutex);
    return mine()->extra;
}

// Timers

uint64_t set_timer(window* w, uint64_t id, unsigned ms, timer_call call) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (w && !r) return fail(error_bad_window);
    auto q = r ? r->thread : mine();
    if (!w || !id) id = ++desk().last_timer;
    std::erase_if(q->timers, [&](const timer& t) { return t.is(w, id); });
    const int64_t period = std::max(ms, 10u) * INT64_C(1'000'000);
    q->timers.push_back({w, id, period, now() + period, call});
    q->ring();
    return id;
}

bool kill_timer(window* w, uint64_t id) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (w && !r) return fail(error_bad_window);
    auto q = r ? r->thread : mine();
    if (std::erase_if(q->timers, [&](const timer& t) { return t.is(w, id); })) return true;
    return fail(error_bad_argument);
}

namespace inner {

desktop& desk() {
    static desktop d;
    return d;
}

// Built before the library's start-up runs, so that it outlives the shut-down.
[[maybe_unused]] static const desktop& built_early = desk();

void queue::ring() {
    ++news;
    wake.notify_all();
}

std::shared_ptr<queue> mine() {
    auto& queues = desk().queues;
    if (own_queue) return queues.at(own_queue->thread);
    const uint32_t thread = this_thread();
    std::vector<std::shared_ptr<queue>> ended; // one of them may have had this thread's number
    for (auto& [number, q] : queues)
        if (number == thread || !is_running(number)) ended.push_back(q);
    for (auto& q : ended) bury(q);
    auto q = std::make_shared<queue>();
    q->thread = thread;
    queues.emplace(thread, q);
    own_queue = q.get();
    return q;
}

int64_t deliver(window* w, uint32_t number, uint64_t a, int64_t b) {
    lock guard(desk().mutex);
    record* r = desk().find(w);
    if (!r) return fail(error_bad_window);
    const procedure handler = r->handler;
    if (r->hooks.empty()) {
        guard.unlock();
        return handler(w, number, a, b);
    }
    struct frame : hook_call {
        ~frame() { hook_calls = outer; }
    } c{{w, r->hooks, r->hooks.size(), hook_calls}};
    hook_calls = &c;
    guard.unlock();
    return call_next(c, number, a, b);
}

void serve_senders(unsigned ms) {
    lock guard(desk().mutex);
    const auto q = mine();
    wait_for_news(guard, *q, clock::now() + milliseconds(ms));
    serve(guard, *q);
}

void notify(window* w, uint32_t number, uint64_t a, int64_t b) {
    if (is_own(w))
        deliver(w, number, a, b);
    else
        enqueue(w, {w, number, a, b});
}

void run_there(window* w, void (*task)(window*)) {
    if (is_own(w))
        task(w);
    else
        enqueue(w, {.target = w, .task = task});
}

void forget(record* r) {
    while (!r->children.empty()) forget(r->children.back());
    desktop& d = desk();
    window* w = r->handle;
    std::erase(r->parent ? r->parent->children : d.tops, r);
    for (record* other : d.tops)
        if (other->owner == r) other->owner = nullptr;
    if (d.foreground == w) d.foreground = nullptr;
    if (d.capture == w) d.capture = nullptr;
    queue& q = *r->thread;
    if (q.focus == w) q.focus = nullptr;
    std::erase_if(q.posted, [&](const message& m) { return m.target == w; });
    std::erase_if(q.timers, [&](const timer& t) { return t.target == w; });
    std::erase(q.paints, w);
    std::erase_if(q.calls, [&](const std::shared_ptr<sent>& call) {
        if (call->target != w) return false;
        call->state = sent::lost;
        if (call->sender) call->sender->ring();
        return true;
    });
    d.windows.erase(w);
}

} // namespace inner

} // namespace platform
