#pragma once
// The programs that show menus, dialogs and pages on the real desktop, installed beside the library. They are
// processes of their own: a toolkit within the host would change its locale, end it on errors of the display,
// and could never be unloaded.

#include "Platform/web_view.h"

#include <mutex>
#include <nlohmann/json.hpp>
#include <sys/types.h>

namespace platform {

struct user;
struct window;

namespace inner {

using json = nlohmann::json;

/// Talks with one of them in lines of JSON. It starts with the first line, and again after it has died.
class desktop_program {
public:
    /// `heard` runs on a thread of its own, for each line that comes back. Null: the program has ended.
    desktop_program(const char* name, void (*heard)(const json&)) : m_name(name), m_heard(heard) {}
    desktop_program(const desktop_program&) = delete;
    desktop_program& operator=(const desktop_program&) = delete;
    ~desktop_program();

    /// It is installed, and there is a display.
    bool available() const;
    /// false: nobody got it.
    bool tell(const json&);
    /// For one that hangs.
    void stop();

private:
    std::string path() const;
    bool start();
    void listen(int socket);

    const char* const m_name;
    void (*const m_heard)(const json&);
    std::mutex m_lock; // guards what follows
    int m_socket = -1;
    pid_t m_process = -1;
    uint64_t m_listener = 0;
};

/// The number by which the display knows the window around this one; 0: the host hasn't told.
uint64_t native_number(window*);

// Null: they can't be shown here.
user* desktop_user();
web_engine* desktop_pages();

/// A page in which a button is down holds the pointer. It lets go of it, and takes the button for released.
void release_pointer();

} // namespace inner
} // namespace platform
