#include "Platform/user.h"

#include "Platform/errors.h"
#include "Platform/inner/desktop.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace platform {

namespace {

user nobody;
std::atomic<user*> present = &nobody;

/// A dialog takes the focus while the user looks at it, and gives it back.
template <class F> auto ask(window* owner, F&& question) {
    window* focused = focus();
    const bool was_enabled = owner && !enable(owner, false);
    auto answer = question();
    if (was_enabled) enable(owner, true);
    if (is_window(focused) && thread_of(focused) == thread_of(owner)) set_focus(focused);
    return answer;
}

bool ends_with_a_type(const std::string& path, const file_request& request) {
    const size_t dot = path.find_last_of("./");
    if (dot == std::string::npos || path[dot] == '/') return false;
    const std::string pattern = "*" + path.substr(dot) + ";";
    return std::ranges::any_of(request.types, [&](const auto& type) {
        return strcasestr((type.second + ";").c_str(), pattern.c_str()) != nullptr;
    });
}

} // namespace

user::~user() = default;
bool user::choose(menu&, point, uint32_t&) { return false; }
answer user::message(const message_request& request) { return request.cancel ? answer::cancel : answer::ok; }
bool user::file(const file_request&, std::string&) { return false; }
effect user::drag(data_object&) { return effect::none; }
void user::show(toast&) {}
void user::beep() {}

void user::act(window* modal) {
    if (window* front = root(modal); front != foreground()) set_foreground(front);
    if (!focus()) set_focus(modal);
    key(keys::escape, true);
    key(keys::escape, false);
}

user* set_user(user* next) {
    user* previous = present.exchange(next ? next : &nobody);
    return previous == &nobody ? nullptr : previous;
}

user& current_user() { return *present; }

modal::modal(window* w) {
    inner::lock guard(inner::desk().mutex);
    m_outer = std::exchange(inner::mine()->modal, w);
}

modal::~modal() {
    inner::lock guard(inner::desk().mutex);
    inner::mine()->modal = m_outer;
}

others_disabled::others_disabled() {
    for (window* w : top_windows())
        if (is_enabled(w) && !enable(w, false)) m_windows.push_back(w);
}

others_disabled::~others_disabled() {
    for (window* w : m_windows)
        if (is_window(w)) enable(w, true);
}

void beep() { current_user().beep(); }

answer message_box(window* owner, const char* title, const char* text, bool cancel) {
    if (owner && !is_window(owner)) return fail(error_bad_window), answer::failed;
    return ask(owner, [&] { return current_user().message({owner, title, text, cancel}); });
}

bool file_dialog(const file_request& request, std::string& path, bool& chosen) {
    chosen = false;
    if (request.owner && !is_window(request.owner)) return fail(error_bad_window);
    set_last_error(error_none);
    std::string answer;
    chosen = ask(request.owner, [&] { return current_user().file(request, answer); });
    if (chosen && !request.extension.empty() && !ends_with_a_type(answer, request))
        answer += "." + request.extension;
    if (chosen) path = std::move(answer);
    return chosen || last_error() == error_none;
}

} // namespace platform
