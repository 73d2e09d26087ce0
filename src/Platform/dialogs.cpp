/*
 * Reads dialogs from text resources and runs them modally. read_dialog() turns each line into the
 * dialog or a control; run_dialog() makes the windows, then takes messages until the dialog ends.
 * Its state lives on its own stack, and the window's extra word points there, which is how
 * handle() and end_dialog() reach it. Keys pass take_key() first; then handle() offers a message
 * to the caller's handler before acting itself. end_dialog() merely clears live, and run_dialog()
 * destroys the window.
 */
#include "Platform/dialogs.h"

#include "Platform/input.h"
#include "Platform/user.h"

#include <algorithm>
#include <iomanip>
#include <locale>
#include <sstream>

namespace platform {

namespace {

// desktop_user.cpp knows dialogs by the same class name, so the two have to agree.
constexpr const char* dialog_class = "DIALOG";
constexpr int unit = 2; // pixels

// Reading

struct style_word {
    std::string_view name;
    uint32_t style;
};
constexpr style_word style_words[] = {
    {"border", style::border},
    {"default", style::button_default},
    {"check_box", style::button_check_box},
    {"icon", style::static_icon},
    {"multi_line", style::edit_multi_line},
    {"read_only", style::edit_read_only},
    {"scroll_bar", style::scroll_bar},
};

/// False: the line says something else.
bool read_line(const std::string& line, dialog& d) {
    std::istringstream words(line);
    // The host may have set a global locale whose digit grouping would change how numbers are
    // read.
    words.imbue(std::locale::classic());
    dialog::control c;
    if (!(words >> c.kind)) return true; // an empty one
    const bool whole = c.kind == dialog_class;
    if (!whole) words >> c.id >> c.place.left >> c.place.top;
    extent size;
    words >> size.width >> size.height >> std::quoted(c.text);
    // INT16_MAX / 2 is 16383 units, which makes 32766 pixels, so each of these numbers still fits
    // 16 bits once it is in pixels. For the dialog's own line, left and top are still 0.
    for (const int number : {c.place.left, c.place.top, size.width, size.height})
        if (!words || number < 0 || number > INT16_MAX / unit) return false;
    if (whole) {
        d.size = size;
        d.title = c.text;
        return true;
    }
    c.place.right = c.place.left + size.width;
    c.place.bottom = c.place.top + size.height;
    for (std::string word; words >> word;) {
        const auto* const known = std::ranges::find(style_words, word, &style_word::name);
        if (known == std::end(style_words)) return false;
        c.style |= known->style;
    }
    d.controls.push_back(std::move(c));
    return true;
}

// Running

struct running {
    const dialog_handler& handler;
    window* focus = nullptr; // while another window is active
    bool live = false;       // started, and not ended yet
    int result = -1;
};

// Null until run_dialog() sets it, and again once its loop is over. For dialogs only: other
// classes keep other things there, as check boxes do their mark.
running* running_in(window* w) { return reinterpret_cast<running*>(word(w, field::extra)); }

/// The controls that Tab visits.
std::vector<window*> stops(window* dialog) {
    std::vector<window*> list = children(dialog);
    std::erase_if(list, [](window* w) {
        return class_name(w) == static_class || !is_enabled(w) || !(word(w, field::style) & style::visible);
    });
    return list;
}

void enter(window* control) {
    set_focus(control);
    if (class_name(control) == edit_class) select(control, whole_text);
}

void walk(window* dialog, int step) {
    const std::vector<window*> list = stops(dialog);
    if (list.empty()) return;
    const auto at = std::ranges::find(list, focus()) - list.begin();
    const auto count = std::ssize(list);
    // If the focus isn't in the list, it starts at the first. Adding count keeps a step back from
    // going negative: of 3 controls, from 0 by -1 is (0 - 1 + 3) % 3 = 2. Step 0 enters the
    // present one again.
    enter(list[size_t(at == count ? 0 : (at + step + count) % count)]);
}

void press_return(window* dialog) {
    const auto is_button = [](window* w) {
        return class_name(w) == button_class && (word(w, field::style) & 3) != style::button_check_box;
    };
    // A button with the focus wins over the default one. A check box doesn't count as a button
    // here, so Return on it presses the default button, if that is enabled and visible.
    window* pressed = focus();
    if (!is_button(pressed)) {
        const std::vector<window*> list = stops(dialog);
        const auto found = std::ranges::find_if(
            list, [&](window* w) { return is_button(w) && word(w, field::style) & style::button_default; });
        if (found == list.end()) return;
        pressed = *found;
    }
    click(pressed);
}

/// False: the key is the control's.
bool take_key(window* dialog, const message& m) {
    if (m.number != msg::key_down || root(m.target) != dialog) return false;
    switch (m.a) {
    case keys::tab: walk(dialog, key_down(keys::shift) ? -1 : 1); return true;
    case keys::escape: send(dialog, msg::command, command_cancel); return true;
    case keys::enter: press_return(dialog); return true;
    default: return false;
    }
}

int64_t handle(window* w, uint32_t number, uint64_t a, int64_t b) {
    running* const r = running_in(w);
    if (r && r->live && r->handler(w, number, a, b)) return 1;
    // The handler may have destroyed the window. r itself stays good, as run_dialog() still has it
    // on its stack.
    if (!r || !is_window(w)) return default_processing(w, number, a, b);
    switch (number) {
    case msg::activate:
        // The low half of a is 0 when the window loses activation; the control is kept so that
        // msg::set_focus can return to it.
        if (!(a & 0xFFFF) && root(focus()) == w) r->focus = focus();
        break;
    case msg::set_focus:
        // Comparing with w keeps the dialog from giving the focus to itself over and over.
        if (r->focus != w && is_window(r->focus))
            set_focus(r->focus);
        else
            walk(w, 0);
        return 0;
    // This doesn't end the dialog by itself: the handler has to answer command_cancel with
    // end_dialog().
    case msg::close: send(w, msg::command, command_cancel); return 0;
    }
    return default_processing(w, number, a, b);
}

[[maybe_unused]] const bool registered = register_class({dialog_class, handle, false});

window* create(const dialog& shown, window* owner) {
    window_options options{.class_name = dialog_class, .title = shown.title.c_str()};
    options.style = style::popup | style::caption | style::dialog_frame | style::system_menu;
    options.extended = shown.extended;
    options.bounds = with_frame({0, 0, shown.size.width * unit, shown.size.height * unit}, options.style, 0);
    options.parent = owner;
    window* const w = create_window(options);
    for (const dialog::control& c : shown.controls) {
        const rect place{c.place.left * unit, c.place.top * unit, c.place.right * unit,
                         c.place.bottom * unit};
        const window_options control{.class_name = c.kind.c_str(),
                                     .title = c.text.c_str(),
                                     .style = style::child | style::visible | c.style,
                                     .bounds = place,
                                     .parent = w,
                                     .id = c.id};
        if (create_window(control)) continue;
        destroy_window(w);
        return nullptr;
    }
    return w;
}

} // namespace

bool read_dialog(module* from, resource_name name, dialog& d) {
    std::span<const uint8_t> bytes;
    if (!find_resource(from, resource_dialog, name, bytes)) return false;
    d = {};
    std::istringstream lines(std::string(bytes.begin(), bytes.end()));
    for (std::string line; std::getline(lines, line);)
        if (!read_line(line, d)) return fail(error_bad_argument);
    // No DIALOG line, or one of no size, leaves the size at zero and fails.
    return d.size != extent() || fail(error_bad_argument);
}

int run_dialog(const dialog& shown, window* owner, const dialog_handler& handler) {
    if (owner && !is_window(owner)) return fail(error_bad_window), -1;
    window* const w = create(shown, owner);
    if (!w) return -1;
    running r{handler};
    {
        const others_disabled quiet(owner ? std::vector{root(owner)} : std::vector<window*>());
        const modal waits(w);
        r.live = true;
        set_word(w, field::extra, reinterpret_cast<uint64_t>(&r));
        send(w, msg::dialog_start);
        // The handler may end the dialog in msg::dialog_start; then it is never shown.
        if (r.live) show(w, true);
        for (message m; r.live && is_window(w);) {
            if (!next_message(m)) {
                // The quit message is meant for the loops outside as well. The result stays -1.
                post_quit(int(m.a));
                break;
            }
            if (take_key(w, m)) continue;
            translate(m);
            dispatch(m);
        }
        // From here on the handler gets no more messages, not even those of the destruction.
        r.live = false;
    }
    set_word(w, field::extra, 0);
    destroy_window(w);
    return r.result;
}

void end_dialog(window* dialog, int result) {
    running* const r = class_name(dialog) == dialog_class ? running_in(dialog) : nullptr;
    if (!r || !r->live) return;
    r->live = false;
    r->result = result;
    post(dialog, msg::none); // so that its loop looks up
}

window* item(window* dialog, int id) {
    for (window* w : children(dialog))
        if (int(word(w, field::id)) == id) return w;
    return nullptr;
}

} // namespace platform
