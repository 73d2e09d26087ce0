/*
 * Runs a window class whose windows each own a tree record, created and deleted with the window
 * and kept in its extra word. Keys and clicks change only `selected` and `open` in it, working on
 * the list of visible rows, which is built anew each time. Programs get the same record from
 * tree_in() and edit it directly.
 */
#include "Platform/tree.h"

#include "Platform/input.h"

#include <algorithm>

namespace platform {

namespace {

// True for `outer` itself, too; a null `item` is inside nothing.
bool is_inside(const tree::item* item, const tree::item* outer) {
    while (item && item != outer) item = item->outer;
    return item;
}

void list(tree::item& outer, std::vector<tree::item*>& rows) {
    for (const auto& item : outer.items) {
        rows.push_back(item.get());
        if (item->open) list(*item, rows);
    }
}

/// Up and down walk the rows; left and right close and open items, or go out and in.
void press(tree& t, int key) {
    const std::vector<tree::item*> rows = t.rows();
    if (rows.empty()) return;
    const auto place = std::ranges::find(rows, t.selected);
    // Nothing is selected, or the selection is hidden in a closed item. Whatever the key, even the
    // 0 sent on focus, the first row gets selected.
    if (place == rows.end()) {
        t.selected = rows.front();
        return;
    }
    tree::item& item = **place;
    switch (key) {
    case keys::up:
        if (place != rows.begin()) t.selected = place[-1];
        break;
    case keys::right:
        if (!item.open && !item.items.empty()) {
            item.open = true;
            break;
        }
        if (item.items.empty()) break;
        // The item is open, so the next row is its first child: right does the same as down.
        [[fallthrough]];
    case keys::down:
        if (place + 1 != rows.end()) t.selected = place[1];
        break;
    case keys::left:
        if (item.open)
            item.open = false;
        else if (item.outer != &t.root)
            t.selected = item.outer;
        break;
    }
}

int64_t handle(window* w, uint32_t number, uint64_t a, int64_t b) {
    tree* t = tree_in(w);
    switch (number) {
    case msg::create: set_word(w, field::extra, reinterpret_cast<uint64_t>(new tree)); break;
    case msg::non_client_destroy:
        set_word(w, field::extra, 0);
        delete t;
        break;
    case msg::set_focus:
        if (!t->selected) press(*t, 0);
        break;
    case msg::key_down:
        if (a >= keys::left && a <= keys::down) press(*t, int(a));
        break;
    case msg::left_down:
    case msg::left_double: {
        const std::vector<tree::item*> rows = t->rows();
        // With rows of 16 pixels, y = 35 gives row 2, the third. A negative y counts as 0.
        const auto row = size_t(std::max(point_of(b).y, 0) / tree_row_height);
        if (row < rows.size()) t->selected = rows[row];
        set_focus(w);
        break;
    }
    }
    return default_processing(w, number, a, b);
}

[[maybe_unused]] const bool registered = register_class({tree_class, handle, true});

} // namespace

tree::item& tree::add(item& outer, const std::string& text) {
    // The vector holds pointers, so references to items stay valid when it grows.
    return *outer.items.emplace_back(std::make_unique<item>(item{text, &outer}));
}

void tree::remove(item& gone) {
    // Has to come before the erasure, as it follows `outer` pointers through the items that are
    // about to go.
    if (is_inside(selected, &gone)) selected = nullptr;
    std::erase_if(gone.outer->items, [&gone](const auto& item) { return item.get() == &gone; });
}

std::vector<tree::item*> tree::rows() {
    std::vector<item*> rows;
    list(root, rows);
    return rows;
}

tree* tree_in(window* w) {
    return class_name(w) == tree_class ? reinterpret_cast<tree*>(word(w, field::extra)) : nullptr;
}

} // namespace platform
