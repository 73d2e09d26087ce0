/*
 * Shows notifications through the service on the user's session bus and reports how they end. One
 * mutex guards the connection, the map of shown toasts and the queue of callbacks. Callers of
 * show() and hide() talk to the bus on their own thread, while a thread started with the first
 * connection takes in the signals. A signal moves its toast from `shown` to `due`, and that thread
 * runs the queue with the mutex released. An eventfd gets it out of poll when a caller has left it
 * something to do.
 */
#include "Platform/toasts.h"

#include "Platform/process.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <poll.h>
#include <sys/eventfd.h>
#include <systemd/sd-bus.h>
#include <thread>
#include <unistd.h>

namespace platform {

namespace {

constexpr const char* service = "org.freedesktop.Notifications";
constexpr const char* object = "/org/freedesktop/Notifications";
constexpr uint64_t patience = 2'000'000; // microseconds for an answer

/// Releases what the bus counts.
struct message_ref {
    sd_bus_message* m = nullptr;
    ~message_ref() { sd_bus_message_unref(m); }
};

std::string escaped(const std::string& text) {
    std::string out;
    for (const char c : text)
        out += c == '&' ? "&amp;" : c == '<' ? "&lt;" : c == '>' ? "&gt;" : std::string(1, c);
    return out;
}

} // namespace

/// The bus belongs to whoever holds the mutex. Callbacks run without it.
struct toast_bus::state {
    std::mutex mutex;
    sd_bus* bus = nullptr;
    bool has_markup = false, is_lost = false, ends = false;
    std::map<uint32_t, toast> shown;
    std::vector<std::function<void()>> due; // what the toasts have to hear
    int wake = -1;
    std::thread thread;

    // The thread must have ended before the bus and the eventfd that it uses are closed. `ends` is
    // set before the ring, so the thread that wakes finds it.
    ~state() {
        if (thread.joinable()) {
            {
                const std::lock_guard guard(mutex);
                ends = true;
            }
            ring();
            thread.join();
        }
        sd_bus_flush_close_unref(bus);
        if (wake >= 0) close(wake);
    }

    // The eventfd stays readable until run() reads it, so a ring just before poll isn't lost.
    void ring() const {
        const uint64_t one = 1;
        [[maybe_unused]] const ssize_t written = write(wake, &one, sizeof one);
    }

    bool connect() {
        if (bus) return true;
        if (sd_bus_open_user(&bus) < 0) return bus = nullptr, false;
        sd_bus_set_method_call_timeout(bus, patience);
        message_ref answer;
        char** words = nullptr;
        has_markup = false;
        // A failure here doesn't count: has_markup stays false, and Notify will show whether
        // anybody answers.
        if (sd_bus_call_method(bus, service, object, service, "GetCapabilities", nullptr, &answer.m, "") >=
                0 &&
            sd_bus_message_read_strv(answer.m, &words) >= 0 && words) {
            // The array and its strings belong to the caller, so each word is freed as the loop
            // steps past it.
            for (char** word = words; *word; free(*word++))
                has_markup |= std::string_view(*word) == "body-markup";
            free(words);
        }
        // No slot is asked for, so the matches live as long as the connection and needn't be
        // removed in disconnect().
        sd_bus_match_signal(bus, nullptr, nullptr, object, service, "ActionInvoked", on_pressed, this);
        sd_bus_match_signal(bus, nullptr, nullptr, object, service, "NotificationClosed", on_closed, this);
        sd_bus_add_match(bus, nullptr,
                         "type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',"
                         "arg0='org.freedesktop.Notifications'",
                         on_owner, this);
        // The thread outlives a lost connection. After a reconnect it goes on with the new `bus`.
        if (thread.joinable()) return true;
        wake = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
        thread = std::thread([this] { run(); });
        return true;
    }

    /// Whoever has shown the toasts has gone. The next one looks for others.
    void disconnect() {
        // tell() erases the entry, which ends this loop. It only queues the callback, so show()
        // can come here with the mutex held.
        while (!shown.empty())
            tell(shown.begin()->first, [](toast& lost) {
                if (lost.closed) lost.closed(toast_end::failed);
            });
        sd_bus_close_unref(std::exchange(bus, nullptr));
        is_lost = false;
        // When show() disconnects, the thread may be asleep on the old descriptor, with callbacks
        // now due.
        ring();
    }

    void run() {
        std::unique_lock guard(mutex);
        while (!ends) {
            const int more = bus ? sd_bus_process(bus, nullptr) : 0;
            if (more < 0 || is_lost) disconnect();
            // Taken out under the mutex and called without it, since a callback may itself call
            // show() or hide(). What is queued meanwhile waits for the next round.
            const auto calls = std::exchange(due, {});
            // Without a connection the descriptor is -1, which poll passes over: then only a ring
            // wakes the thread.
            pollfd events[] = {{bus ? sd_bus_get_fd(bus) : -1, short(bus ? sd_bus_get_events(bus) : 0), 0},
                               {wake, POLLIN, 0}};
            guard.unlock();
            for (const auto& call : calls) call();
            // Above 0, `more` means that the bus may hold further messages already read from the
            // socket, for which poll wouldn't wake. So it sleeps only after a round that found
            // nothing to process or call.
            if (more <= 0 && calls.empty() && poll(events, 2, -1) > 0 && events[1].revents) {
                uint64_t count;
                [[maybe_unused]] const ssize_t taken = read(wake, &count, sizeof count);
            }
            guard.lock();
        }
    }

    /// Asks the desktop to show it. An error is below 0.
    int notify(const toast& t, uint32_t& id) const {
        // Each step runs only while `error` is not below 0, so the first failure is the one
        // returned.
        message_ref call, answer;
        int error = sd_bus_message_new_method_call(bus, &call.m, service, object, service, "Notify");
        // Only a service with "body-markup" turns the entities back into characters. Others would
        // show them as they are written.
        const std::string body = has_markup ? escaped(t.text) : t.text;
        if (error >= 0)
            error =
                sd_bus_message_append(call.m, "susss", t.app.c_str(), 0u, "", t.title.c_str(), body.c_str());
        if (error >= 0) error = sd_bus_message_open_container(call.m, 'a', "s");
        // The key "default" stands for a click on the toast itself; on_pressed turns it into
        // `launch`.
        if (error >= 0) error = sd_bus_message_append(call.m, "ss", "default", "");
        for (const auto& [arguments, label] : t.buttons)
            if (error >= 0) error = sd_bus_message_append(call.m, "ss", arguments.c_str(), label.c_str());
        if (error >= 0) error = sd_bus_message_close_container(call.m);
        if (error >= 0)
            error = t.image.empty() ? sd_bus_message_append(call.m, "a{sv}", 0)
                                    : sd_bus_message_append(call.m, "a{sv}", 1, "image-path", "s",
                                                            file_url(t.image).c_str());
        // With -1 the service decides how long the toast stays.
        if (error >= 0) error = sd_bus_message_append(call.m, "i", -1);
        if (error >= 0) error = sd_bus_call(bus, call.m, patience, nullptr, &answer.m);
        return error >= 0 ? sd_bus_message_read(answer.m, "u", &id) : error;
    }

    /// Only a press or an end comes of a toast, and only of our own.
    void tell(uint32_t id, std::function<void(toast&)> call) {
        // Signals for toasts of other programs find nothing here. Nor does the close that follows
        // a press: the press has already erased the entry, so one callback runs, not two.
        const auto found = shown.find(id);
        if (found == shown.end()) return;
        due.push_back([call = std::move(call), gone = std::make_shared<toast>(std::move(found->second))] {
            call(*gone);
        });
        shown.erase(found);
    }

    static int on_pressed(sd_bus_message* signal, void* self, sd_bus_error*) {
        uint32_t id = 0;
        const char* key = nullptr;
        // The key is copied, because the text belongs to the message, which may be gone when the
        // callback runs.
        if (sd_bus_message_read(signal, "us", &id, &key) >= 0)
            static_cast<state*>(self)->tell(id, [key = std::string(key)](toast& shown) {
                if (shown.pressed) shown.pressed(key == "default" ? shown.launch : key);
            });
        return 0;
    }
    static int on_closed(sd_bus_message* signal, void* self, sd_bus_error*) {
        uint32_t id = 0, reason = 0;
        if (sd_bus_message_read(signal, "uu", &id, &reason) >= 0)
            static_cast<state*>(self)->tell(id, [reason](toast& shown) {
                if (shown.closed)
                    shown.closed(reason == 1   ? toast_end::timed_out
                                 : reason == 2 ? toast_end::dismissed
                                 : reason == 3 ? toast_end::hidden
                                               : toast_end::failed);
            });
        return 0;
    }
    static int on_owner(sd_bus_message* signal, void* self, sd_bus_error*) {
        const char *name = nullptr, *old = nullptr;
        // An empty old owner means that the service has just started, and nothing is lost.
        // Otherwise this only leaves a mark: the handler runs inside sd_bus_process, and run()
        // disconnects once that has returned.
        if (sd_bus_message_read(signal, "ss", &name, &old) >= 0 && *old)
            static_cast<state*>(self)->is_lost = true;
        return 0;
    }
};

toast_bus::toast_bus() : inner(std::make_unique<state>()) {}
toast_bus::~toast_bus() = default;

uint32_t toast_bus::show(toast t) {
    const std::lock_guard guard(inner->mutex);
    uint32_t id = 0;
    // Two attempts at most: `tries` goes from 2 to 1 to 0, with a new connection for the second,
    // and the third check gives up.
    for (int tries = 2; id == 0; inner->disconnect()) { // that one has gone, and another may have come
        if (tries-- == 0 || !inner->connect()) return 0;
        if (inner->notify(t, id) >= 0 && id != 0) break;
        // The connection still works, so a new one wouldn't help.
        if (sd_bus_is_ready(inner->bus) > 0) return 0;
    }
    // Entered before the mutex is released, so the thread can't handle a press or an end while the
    // id is still unknown.
    inner->shown[id] = std::move(t);
    inner->ring(); // signals that came with the answer wait in the bus
    return id;
}

bool toast_bus::hide(uint32_t id) {
    const std::lock_guard guard(inner->mutex);
    if (!inner->bus) return false;
    const int error = sd_bus_call_method(inner->bus, service, object, service, "CloseNotification", nullptr,
                                         nullptr, "u", id);
    // The entry stays in `shown` until the close signal comes, which may have arrived with this
    // answer.
    inner->ring();
    return error >= 0;
}

} // namespace platform
