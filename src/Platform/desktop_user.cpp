// The person at a real desktop: menus, messages, file dialogs and the library's own dialogs are shown by a
// program of ours, which also drags files, and the messages of the asking thread go on meanwhile.

#include "Core/Utf8.h"
#include "Platform/controls.h"
#include "Platform/dialogs.h"
#include "Platform/exchange.h"
#include "Platform/inner/desktop.h"
#include "Platform/inner/desktop_program.h"
#include "Platform/input.h"
#include "Platform/menus.h"
#include "Platform/process.h"
#include "Platform/threads.h"
#include "Platform/tree.h"
#include "Platform/user.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <map>
#include <memory>

namespace platform {

namespace {

using inner::json;
using clock = std::chrono::steady_clock;

// Shared by the asking thread and the listener thread, under questions.lock. The shared_ptr lets
// the asker read the answer after end() has taken the question off the map.
struct question {
    bool answered = false;
    json answer;             // null: dismissed
    std::deque<json> events; // of a dialog
    int pings = 0;           // since the program was heard
    clock::time_point next_ping = clock::now() + std::chrono::seconds(1);
};

struct {
    std::mutex lock;
    std::map<int, std::shared_ptr<question>> open;
    int last = 0;
} questions;

// Runs on the program's listener thread. One program serves all questions, so any line from it
// resets the count of each open one, and null answers them all at once. IDs begin at 1, so 0, used
// where a line has no ID, finds no question.
void hear(const json& line) {
    const std::lock_guard guard(questions.lock);
    for (auto& [id, q] : questions.open) {
        q->pings = 0;
        if (line.is_null()) q->answered = true; // the program has died
    }
    const auto asked = questions.open.find(line.is_object() ? line.value("id", 0) : 0);
    if (asked == questions.open.end()) return;
    if (!line.contains("answer")) return asked->second->events.push_back(line);
    asked->second->answer = line["answer"];
    asked->second->answered = true;
}

inner::desktop_program& helper() {
    static inner::desktop_program instance("KelvoDesktop", hear);
    return instance;
}

// Enters the question before it tells the program, because the answer may reach the listener
// thread before tell() returns. questions.lock is released by then: tell() may join the old
// listener, which needs that lock in hear(). If the program can't be told, the question counts as
// dismissed.
std::shared_ptr<question> start(json line, window* owner, int& id) {
    auto q = std::make_shared<question>();
    {
        const std::lock_guard guard(questions.lock);
        questions.open[id = ++questions.last] = q;
    }
    line["id"] = id;
    line["window"] = inner::native_number(owner);
    if (!helper().tell(line)) q->answered = true;
    return q;
}

void end(int id) {
    helper().tell({{"id", id}, {"ask", "close"}});
    const std::lock_guard guard(questions.lock);
    questions.open.erase(id);
}

/// Whoever waits calls it now and then: a program that hangs is ended, and that answers its questions.
void watch(question& q) {
    constexpr int most_pings = 10;
    bool hangs = false;
    {
        const std::lock_guard guard(questions.lock);
        if (q.answered || clock::now() < q.next_ping) return;
        q.next_ping = clock::now() + std::chrono::seconds(1);
        // With nothing heard, pings go out about 1 to 10 seconds after the question began, and the
        // next check, at about 11 seconds, stops the program. Its listener then reports null,
        // which sets answered. Both calls below need the lock released, as in start().
        hangs = q.pings++ == most_pings;
    }
    if (hangs)
        helper().stop();
    else
        helper().tell({{"ping", true}});
}

/// Of the quit message that this thread took last.
int quit_code() {
    const inner::lock guard(inner::desk().mutex);
    return inner::mine()->quit_code;
}

/// The display's window that was pressed holds it.
void free_pointer() {
    for (window* top : top_windows())
        if (inner::native_number(top) && thread_of(top) == this_thread()) send(top, msg::cancel_mode);
}

/// Null: dismissed, also when the asking window has gone, or the program.
json ask(const json& line, window* owner, menu* shown = nullptr) {
    // Blocks its caller but not the caller's messages: each turn looks for an answer, pings when
    // due, lets the owner's dialog catch up through act() and runs what is pending. Leaving the
    // loop without an answer returns null, and end() follows on each way out, so that the program
    // is told to close what it shows.
    free_pointer();
    int id = 0;
    const std::shared_ptr<question> q = start(line, owner, id);
    const auto is_wanted = [&] { return (!owner || is_window(owner)) && (!shown || is_menu(shown)); };
    json answer;
    while (is_wanted()) {
        {
            const std::lock_guard guard(questions.lock);
            if (q->answered) {
                answer = std::move(q->answer);
                break;
            }
        }
        watch(*q);
        current_user().act(owner); // the host's own events
        if (run_pending(10)) continue;
        // run_pending() has taken the quit message, so it is posted again with the same code for
        // the loop outside.
        post_quit(quit_code()); // the host wants it, too
        break;
    }
    end(id);
    return answer;
}

// Menus

json describe(const bitmap& picture) {
    // If every fourth byte is 0, the picture would be invisible with its alpha, so it is sent as
    // solid. The digits take the bytes of a pixel in the order 2, 1, 0, 3: the hex bytes 10 20 30
    // 00 of such a picture become "302010ff".
    const bool opaque = std::ranges::all_of(
        picture.pixels, [&, i = 0](uint8_t byte) mutable { return ++i % 4 != 0 || byte == 0; });
    std::string digits;
    for (size_t pixel = 0; pixel + 3 < picture.pixels.size(); pixel += 4)
        for (const size_t channel : {2, 1, 0, 3}) {
            const int byte = opaque && channel == 3 ? 255 : picture.pixels[pixel + channel];
            digits += "0123456789abcdef"[byte >> 4];
            digits += "0123456789abcdef"[byte & 15];
        }
    return {{"width", picture.size.width}, {"height", picture.size.height}, {"pixels", digits}};
}

json describe(const item_look& look) {
    std::string face;
    for (const char16_t* unit = look.font.face; *unit; ++unit) face += UTF8FromChar(*unit);
    return {{"face", face},
            {"height", look.font.height},
            {"bold", look.font.weight >= 600},
            {"italic", look.font.italic != 0},
            {"margin", look.margin},
            {"text", look.text},
            {"off", look.disabled_text},
            {"selected", look.selected_text},
            {"ground", look.background},
            {"selected_ground", look.selected_background}};
}

// An item's place in the array is the number read_item() knows it by. choose() takes the program's
// answer as such numbers, so separators and disabled items get their line as well; leaving one out
// would shift the choice.
json describe(const menu* shown) {
    json items = json::array();
    menu_item item;
    for (int i = 0; read_item(shown, i, item); ++i) {
        json& line = items.emplace_back(json{{"text", item.title.empty() ? item.text : item.title}});
        if (item.separator) line["line"] = true;
        if (item.checked && (item.look ? item.look->check_marks : has_check_marks(shown)))
            line["check"] = true;
        if (item.disabled) line["off"] = true;
        if (item.look) line["look"] = describe(*item.look);
        if (item.picture && !item.picture->pixels.empty()) line["picture"] = describe(*item.picture);
        if (item.sub_menu) line["items"] = describe(item.sub_menu);
    }
    return items;
}

// Dialogs: the controls stay here, so that all limits hold. The program shows them, and tells what the user
// does.

constexpr const char* dialog_class = "DIALOG";

struct mirror {
    int id = 0;
    std::shared_ptr<question> shown;
    json controls; // as the program shows them
};
struct {
    std::mutex lock;
    std::map<window*, mirror> open;
} mirrors;

json describe_control(window* control) {
    const std::string kind = class_name(control);
    const uint64_t style = word(control, field::style);
    const std::string text = title(control);
    json line{{"id", int(word(control, field::id))}, {"kind", kind}, {"text", text}};
    if (style & style::disabled) line["off"] = true;
    if (!(style & style::visible)) line["hidden"] = true;
    if (kind == static_class) {
        if ((style & style::static_icon) == style::static_icon) line["kind"] = "ICON";
        if (text.empty()) line["hidden"] = true;
    }
    if (kind == edit_class && style & style::edit_read_only) {
        line["read_only"] = true;
        if (style & style::edit_multi_line) line["kind"] = "TEXT";
    }
    if (kind == button_class) {
        const uint64_t type = style & style::button_check_box;
        if (type == style::button_check_box)
            line["kind"] = "CHECK", line["checked"] = word(control, field::extra) == 1;
    }
    if (tree* t = tree_in(control)) {
        line["rows"] = json::array();
        int selected = -1;
        for (tree::item* row : t->rows()) {
            if (row == t->selected) selected = int(line["rows"].size());
            // Counts the outer items except the outermost: a row right under the root gets no
            // indent, one a level deeper gets four spaces.
            std::string indent;
            for (const tree::item* outer = row->outer; outer && outer->outer; outer = outer->outer)
                indent += "    ";
            line["rows"].push_back(indent + (row->items.empty() ? "" : row->open ? "▾ " : "▸ ") + row->text);
        }
        line["selected"] = selected;
        if (focus() == control) line["focus"] = true; // the library leads there from a field
    }
    return line;
}

json describe_dialog(window* dialog) {
    std::vector<window*> controls = children(dialog);
    // Looked for before the sorting, in the children's own order, which press_return() goes by
    // too. The mask keeps check boxes from passing for the default button.
    const auto by_return = std::ranges::find_if(controls, [](window* w) {
        return class_name(w) == button_class &&
               (word(w, field::style) & style::button_check_box) == style::button_default;
    });
    window* const pressed = by_return == controls.end() ? nullptr : *by_return;
    std::ranges::stable_sort(controls, {},
                             [](window* w) { return std::pair(placement(w).top, placement(w).left); });
    json lines = json::array();
    for (window* control : controls) {
        lines.push_back(describe_control(control));
        if (control == pressed) lines.back()["default"] = true;
    }
    return lines;
}

/// As if the user had replaced the whole text.
void type(window* edit, const std::string& text) {
    set_focus(edit);
    select(edit, whole_text);
    // Deletes the selected text first, so that an empty text leaves the field empty. Sending
    // characters one by one lets the field apply its limits.
    send(edit, msg::character, '\b');
    const auto* at = reinterpret_cast<const uint8_t*>(text.data());
    for (const uint8_t* const last = at + text.size(); at < last && is_window(edit);) {
        int32_t character = 0;
        at += std::max<int64_t>(UTF8DecodeChar(at, last - at, character), 1);
        send(edit, msg::character, uint64_t(character));
    }
}

/// By its number, since a click's place has room for some 2,000 rows. False: it has gone.
bool select_row(window* control, size_t row) {
    tree* const t = tree_in(control);
    const std::vector<tree::item*> rows = t ? t->rows() : std::vector<tree::item*>();
    if (row >= rows.size()) return false;
    t->selected = rows[row];
    set_focus(control);
    return true;
}

void follow(window* dialog, const json& event) {
    if (event.contains("closed")) return void(post(dialog, msg::close));
    window* const control = item(dialog, event.value("control", 0));
    if (!control) return;
    if (event.contains("text")) type(control, event["text"]);
    if (event.contains("click")) click(control);
    if (event.contains("row")) select_row(control, event["row"]);
    if (event.contains("activated") && select_row(control, event["activated"]))
        send(control, msg::key_up, keys::enter);
    if (event.contains("key")) {
        set_focus(control);
        // Posted, not sent, so that it passes through the loop of run_dialog(), where take_key()
        // gets Tab, Escape and Enter before the control does.
        post(control, msg::key_down, event["key"].get<uint64_t>());
    }
}

// Ends the mirror with its window, whichever way the window goes. The question's ID comes as the
// hook's own number, since the mirror is already erased when end() needs it.
int64_t forget(window* dialog, uint32_t number, uint64_t a, int64_t b, uint64_t id, void*) {
    if (number == msg::destroy) {
        {
            const std::lock_guard guard(mirrors.lock);
            mirrors.open.erase(dialog);
        }
        end(int(id));
    }
    return next_hook(dialog, number, a, b);
}

// Opens the dialog in the program on the first call; a set shown marks the later ones. The
// reference stays good after the lock is released because a map doesn't move its entries. It ends
// when forget() erases the entry.
mirror& open_mirror(window* dialog) {
    const std::lock_guard guard(mirrors.lock);
    mirror& m = mirrors.open[dialog];
    if (m.shown) return m;
    m.controls = describe_dialog(dialog);
    json line{{"ask", "dialog"}, {"title", title(dialog)}, {"controls", m.controls}};
    if (word(dialog, field::extended) & style::top_most) line["above"] = true;
    if (const auto* picture = static_cast<const bitmap*>(property(dialog, "picture")))
        line["picture"] = describe(*picture);
    if (property(dialog, "placed")) line["x"] = bounds(dialog).left, line["y"] = bounds(dialog).top;
    m.shown = start(std::move(line), owner(dialog), m.id);
    add_hook(dialog, forget, uint64_t(m.id), nullptr);
    return m;
}

/// One step: what the user did since the last one, and what came of it.
void run_mirror(window* dialog) {
    mirror& m = open_mirror(dialog);
    watch(*m.shown);
    std::deque<json> events;
    bool died = false;
    {
        const std::lock_guard guard(questions.lock);
        // Following an event can run a handler that asks something itself, and ask() then comes
        // back here through act() for the same dialog. With the queue emptied first, no event is
        // followed twice, and questions.lock is free for that nested call.
        events.swap(m.shown->events);
        died = m.shown->answered;
    }
    if (died) return void(post(dialog, msg::close));
    for (const json& event : events) {
        // The program shows the typed text already, so it is noted as known. If a field takes only
        // "1234" of "12345", the new description differs from the note and goes back with "before"
        // set to "12345"; if it takes all, the text isn't sent back.
        for (json& control : m.controls)
            if (event.contains("text") && control["id"] == event["control"]) control["text"] = event["text"];
        follow(dialog, event);
        // forget() has erased m together with the window.
        if (!is_window(dialog)) return;
    }
    json controls = describe_dialog(dialog);
    json changed = json::array();
    for (const json& control : controls) {
        if (std::ranges::find(m.controls, control) != m.controls.end()) continue;
        changed.push_back(control);
        for (const json& before : m.controls) // the user may have typed on since
            if (before["id"] == control["id"]) changed.back()["before"] = before["text"];
    }
    m.controls = std::move(controls);
    if (!changed.empty()) helper().tell({{"id", m.id}, {"ask", "update"}, {"controls", changed}});
}

struct : user {
    bool choose(menu* shown, point at, menu_choice& choice) override {
        const json path = ask({{"ask", "menu"}, {"x", at.x}, {"y", at.y}, {"items", describe(shown)}},
                              shown_by(shown), shown);
        if (!path.is_array() || path.empty()) return false;
        choice = {shown, path.back()};
        menu_item item;
        // The path leads from the outermost menu to the item: [2, 0] takes the sub-menu of item 2
        // and chooses item 0 in it. A step to an item without a sub-menu leaves null, and the
        // choice fails.
        for (size_t i = 0; i + 1 < path.size(); ++i)
            if (read_item(choice.in, path[i], item)) choice.in = item.sub_menu;
        return choice.in;
    }

    answer message(const message_request& request) override {
        const json answer = ask({{"ask", "message"},
                                 {"title", request.title},
                                 {"text", request.text},
                                 {"cancel", request.cancel}},
                                request.owner);
        // A message without a cancel button counts as confirmed even when dismissed. In answer::ok
        // the name means the type, since lookup before :: passes over the variable.
        return answer == true || !request.cancel ? answer::ok : answer::cancel;
    }

    answer file(const file_request& request, std::string& path) override {
        constexpr const char* kinds[] = {"open", "save", "folder"};
        const json answer = ask({{"ask", "file"},
                                 {"kind", kinds[int(request.kind)]},
                                 {"title", request.title},
                                 {"name", request.name},
                                 {"folder", request.folder},
                                 {"extension", request.extension},
                                 {"types", request.types}},
                                request.owner);
        if (!answer.is_string()) return answer::cancel;
        // The path comes as two hex digits for each byte, since a file name may hold bytes that
        // aren't valid UTF-8, which JSON text requires: "2f746d70" becomes "/tmp". A dismissed
        // dialog leaves path as it was.
        const std::string digits = answer;
        path.clear();
        for (size_t i = 0; i + 1 < digits.size(); i += 2)
            path += char(std::stoi(digits.substr(i, 2), nullptr, 16));
        return answer::ok;
    }

    void act(window* modal) override {
        if (class_name(modal) == dialog_class) run_mirror(modal);
    }
    effect drag(data_object& data) override {
        data_medium files;
        if (data.get({clip::files}, files) != result::ok) return effect::none;
        inner::release_pointer();
        const json answer = ask({{"ask", "drag"}, {"url", file_url(first_file(files.memory))}}, focus());
        return answer == true ? effect::copy : effect::none;
    }
    // ID 0 belongs to no question, so nothing waits, and hear() drops any answer.
    void beep() override { helper().tell({{"id", 0}, {"ask", "beep"}}); }

    void copy(const std::string& text) override {
        helper().tell({{"id", 0}, {"ask", "copy"}, {"text", text}});
    }
    // Gives up after a second, with an empty text. Unlike ask(), it calls neither watch() nor
    // act() while it waits.
    std::string paste() override {
        int id = 0;
        const std::shared_ptr<question> q = start({{"ask", "paste"}}, nullptr, id);
        const auto is_answered = [&] {
            const std::lock_guard guard(questions.lock);
            return q->answered;
        };
        // The text may come from this process, whose thread waits for this one.
        for (const auto until = clock::now() + std::chrono::seconds(1);
             !is_answered() && clock::now() < until;)
            inner::serve_senders(1);
        end(id); // nobody else has the answer any more
        return q->answer.is_string() ? q->answer.get<std::string>() : "";
    }
} someone;

} // namespace

// Null without a display or without the program's file, which is looked for anew at each call.
user* inner::desktop_user() { return helper().available() ? &someone : nullptr; }

} // namespace platform
