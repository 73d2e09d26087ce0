/*
 * Sends questions, menus, drags and the clipboard to a replaceable `user`: the one set by
 * set_user(), else that of the desktop, else a default that needs nobody. message_box() and
 * file_dialog() disable the owner's top window, ask that user and enable the window again on
 * return. The guards here put back what they found, so nested dialogs unwind in reverse order.
 */
#include "Platform/user.h"

#include "Core/ASCII.h"
#include "Platform/errors.h"
#include "Platform/inner/desktop.h"
#include "Platform/inner/desktop_program.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace platform {

namespace {

// Stands for "none set", so `present` is never null.
user nobody;
std::atomic<user*> present = &nobody;

/// What a dialog keeps from input.
std::vector<window*> under(window* owner) {
    return owner ? std::vector{root(owner)} : std::vector<window*>();
}

bool is_inside(window* w, window* outer) {
    while (w && w != outer) w = parent(w);
    return w;
}

bool ends_with_a_type(const std::string& path, const file_request& request) {
    const size_t dot = path.find_last_of("./");
    // If the last of "." and "/" is a "/", the dot belongs to a folder: "a.b/c" has no type.
    if (dot == std::string::npos || path[dot] == '/') return false;
    if (CompareNames(path.c_str() + dot + 1, request.extension) == 0) return true;
    // For "notes.txt" the pattern is "*.txt;". The ";" on both sides keeps "*.tx" from passing for
    // "*.txt".
    const std::string pattern = '*' + path.substr(dot) + ';';
    return std::ranges::any_of(request.types,
                               [&](const auto& type) { return HasName(type.second + ";", pattern); });
}

} // namespace

user::~user() = default;
bool user::choose(menu*, point, menu_choice&) { return false; }
answer user::message(const message_request& request) { return request.cancel ? answer::cancel : answer::ok; }
answer user::file(const file_request&, std::string&) { return answer::cancel; }
effect user::drag(data_object&) { return effect::none; }
void user::beep() {}
void user::copy(const std::string& text) {
    const inner::lock guard(inner::desk().mutex);
    inner::desk().clipboard = text;
}
std::string user::paste() {
    const inner::lock guard(inner::desk().mutex);
    return inner::desk().clipboard;
}

void user::act(window* modal) {
    if (inner::native_number(modal)) return; // somebody sees it
    if (window* front = root(modal); front != foreground()) set_foreground(front);
    // Escape goes to the focus, so that must be in the dialog; a control inside that has it
    // already keeps it.
    if (!is_inside(focus(), modal)) set_focus(modal);
    key(keys::escape, true);
    key(keys::escape, false);
}

// Null stands for the default both ways, so the result can be handed back later to restore the
// earlier user.
user* set_user(user* next) {
    user* previous = present.exchange(next ? next : &nobody);
    return previous == &nobody ? nullptr : previous;
}

user& current_user() {
    user* someone = present;
    if (someone == &nobody)
        if (user* real = inner::desktop_user()) return *real;
    return *someone;
}

modal::modal(window* w) {
    inner::lock guard(inner::desk().mutex);
    m_outer = std::exchange(inner::mine()->modal, w);
}

modal::~modal() {
    inner::lock guard(inner::desk().mutex);
    inner::mine()->modal = m_outer;
}

// The focus is noted before any window is disabled, since that may move it.
others_disabled::others_disabled(const std::vector<window*>& windows) : m_focus(focus()) {
    if (window* dragging = capture()) send(dragging, msg::cancel_mode);
    // A window for which enable() gives true isn't noted, so the destructor leaves it alone.
    for (window* w : windows)
        if (!enable(w, false)) m_windows.push_back(w);
}

others_disabled::~others_disabled() {
    // The windows come first, as a disabled one can't take the focus. The dialog may have outlived
    // the window that had it.
    for (window* w : m_windows) enable(w, true);
    if (is_window(m_focus)) set_focus(m_focus);
}

void beep() { current_user().beep(); }

answer message_box(window* owner, const char* title, const char* text, bool cancel) {
    if (owner && !is_window(owner)) return fail(error_bad_window), answer::failed;
    const others_disabled modal(under(owner));
    return current_user().message({owner, title, text, cancel});
}

bool file_dialog(const file_request& request, std::string& path, bool& chosen) {
    chosen = false;
    if (request.owner && !is_window(request.owner)) return fail(error_bad_window);
    const others_disabled modal(under(request.owner));
    std::string found;
    const answer given = current_user().file(request, found);
    if (given == answer::failed) return fail(error_general);
    chosen = given == answer::ok;
    // Cancelling is a success with `chosen` false, and `path` stays untouched.
    if (!chosen) return true;
    path = std::move(found);
    // With the extension "txt", "notes" becomes "notes.txt". "notes.md" stays if a type lists
    // "*.md", and otherwise becomes "notes.md.txt".
    if (!request.extension.empty() && !ends_with_a_type(path, request)) path += "." + request.extension;
    return true;
}

} // namespace platform
