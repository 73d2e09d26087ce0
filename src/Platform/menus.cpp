/*
 * Keeps popup menus in one table under one mutex, and has them shown, measured and drawn. The
 * public functions take the lock and work through the table's helpers, which expect it held.
 * Sub-menus form trees: an item names the menu it opens, and that menu's record names the outer
 * one, so both must change together. track marks a menu with its owner while the user chooses, and
 * draw finds the owner through that mark. Both call the user or the owner without the lock, so
 * that menu functions can be used meanwhile.
 */
#include "Platform/menus.h"

#include "Platform/errors.h"
#include "Platform/inner/desktop.h"
#include "Platform/user.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

namespace platform {

namespace {

struct record {
    std::vector<menu_item> items{};
    menu* outer = nullptr; // the menu with the item that opens this one
    std::shared_ptr<attached> data{};
    bool check_marks = true;
    window* owner = nullptr; // while it is open
};

struct {
    std::mutex lock;
    std::map<const void*, record> all;
    uintptr_t last_handle = 0x10000;

    // The pointer stays good until that very record is erased, since a map doesn't move its nodes
    // when others come or go.
    record* find(const void* handle) {
        const auto found = all.find(handle);
        if (found != all.end()) return &found->second;
        fail(error_bad_handle);
        return nullptr;
    }
    menu_item* item(const void* handle, int position) {
        record* m = find(handle);
        if (!m) return nullptr;
        if (position >= 0 && size_t(position) < m->items.size()) return &m->items[size_t(position)];
        fail(error_bad_argument);
        return nullptr;
    }
    // Climbs from inner through its outer menus; a menu counts as inside itself, and null is
    // inside nothing.
    bool is_inside(const menu* inner, const menu* outer) {
        while (inner && inner != outer) {
            const record* m = find(inner);
            inner = m ? m->outer : nullptr;
        }
        return inner;
    }
    /// A menu can hang in one place only, and not below itself.
    bool can_open(const menu* outer, const menu* inner) {
        if (!inner) return true;
        const record* m = find(inner);
        // With B hanging in A, A can't go into B: A itself hangs nowhere, but the climb from B
        // reaches it. In such a ring find_command could recurse without end.
        return m && ((!m->outer && !is_inside(outer, inner)) || fail(error_bad_argument));
    }
    void hang(menu* inner, menu* outer) {
        if (inner) find(inner)->outer = outer;
    }
    /// With what hangs below it.
    void erase(const menu* handle) {
        // Taken out of the table first, the record still lives in node while its sub-menus go.
        // Null or an unknown handle ends the recursion without an error.
        const auto node = all.extract(handle);
        if (node.empty()) return;
        for (const menu_item& item : node.mapped().items) erase(item.sub_menu);
    }
    bool find_command(menu* handle, uint32_t command, menu_choice& found) {
        const record* m = find(handle);
        if (!m) return false;
        // An item that opens a sub-menu matches by its own command as well, before anything inside
        // it is looked at.
        const auto item = std::ranges::find(m->items, command, &menu_item::command);
        if (item != m->items.end()) {
            found = {handle, int(item - m->items.begin())};
            return true;
        }
        return std::ranges::any_of(m->items, [&](const menu_item& opener) {
            return opener.sub_menu && find_command(opener.sub_menu, command, found);
        });
    }
} menus;

/// Items that the system draws itself take the height that all of them have.
extent size_of(const menu_item& item, window* owner) {
    item_measure asked{item, {0, menu_item_height}};
    if (item.look) send(owner, msg::measure_item, 0, reinterpret_cast<int64_t>(&asked));
    return asked.size;
}

} // namespace

attached::~attached() = default;

menu* create_menu(bool check_marks) {
    const std::lock_guard guard(menus.lock);
    // The handle is a key and not an address: the first is 0x10010, the next 0x10020, and
    // destroying a menu doesn't free its number.
    auto* handle = reinterpret_cast<menu*>(menus.last_handle += 16);
    menus.all[handle].check_marks = check_marks;
    return handle;
}

bool is_menu(const void* handle) {
    const std::lock_guard guard(menus.lock);
    return menus.all.contains(handle);
}

bool destroy_menu(menu* handle) {
    const std::lock_guard guard(menus.lock);
    const record* m = menus.find(handle);
    if (!m) return false;
    // The opener forgets the menu before its record goes. The outer menu must still exist here,
    // because erase takes sub-menus along.
    if (m->outer)
        for (menu_item& opener : menus.find(m->outer)->items)
            if (opener.sub_menu == handle) opener.sub_menu = nullptr;
    menus.erase(handle);
    return true;
}

bool has_check_marks(const menu* handle) {
    const std::lock_guard guard(menus.lock);
    const record* m = menus.find(handle);
    return m && m->check_marks;
}

std::shared_ptr<attached> menu_data(const menu* handle) {
    const std::lock_guard guard(menus.lock);
    const record* m = menus.find(handle);
    return m ? m->data : nullptr;
}

bool set_menu_data(menu* handle, std::shared_ptr<attached> data) {
    const std::lock_guard guard(menus.lock);
    record* m = menus.find(handle);
    if (m) m->data = std::move(data);
    return m;
}

int count_items(const menu* handle) {
    const std::lock_guard guard(menus.lock);
    const record* m = menus.find(handle);
    return m ? int(m->items.size()) : 0;
}

bool read_item(const menu* handle, int position, menu_item& item) {
    const std::lock_guard guard(menus.lock);
    const menu_item* found = menus.item(handle, position);
    // The copy shares the item's data, so a look that is part of it outlasts the item and the
    // menu.
    if (found) item = *found;
    return found;
}

bool change_item(menu* handle, int position, const menu_item& item) {
    const std::lock_guard guard(menus.lock);
    menu_item* found = menus.item(handle, position);
    if (!found) return false;
    // The same sub-menu must skip this step: can_open would refuse it, as it already hangs here.
    if (item.sub_menu != found->sub_menu) {
        if (!menus.can_open(handle, item.sub_menu)) return false;
        menus.erase(found->sub_menu);
        menus.hang(item.sub_menu, handle);
    }
    *found = item;
    return true;
}

bool insert_item(menu* handle, int position, const menu_item& item) {
    const std::lock_guard guard(menus.lock);
    record* m = menus.find(handle);
    if (!m || !menus.can_open(handle, item.sub_menu)) return false;
    if (position < 0) return fail(error_bad_argument);
    menus.hang(item.sub_menu, handle);
    // With 3 items, position 9 becomes 3 and appends.
    m->items.insert(m->items.begin() + std::min<std::ptrdiff_t>(position, std::ssize(m->items)), item);
    return true;
}

bool remove_item(menu* handle, int position) {
    const std::lock_guard guard(menus.lock);
    const menu_item* found = menus.item(handle, position);
    if (!found) return false;
    menus.erase(found->sub_menu);
    std::vector<menu_item>& items = menus.find(handle)->items;
    items.erase(items.begin() + position);
    return true;
}

bool find_item(menu* handle, uint32_t command, menu_choice& found) {
    const std::lock_guard guard(menus.lock);
    return menus.find_command(handle, command, found) || fail(error_bad_argument);
}

bool track(menu* handle, window* owner, point at, menu_choice& chosen) {
    if (!is_window(owner)) return fail(error_bad_window);
    const auto set_owner = [handle](window* next) {
        const std::lock_guard guard(menus.lock);
        record* m = menus.find(handle);
        if (m) m->owner = next;
        return m;
    };
    if (!set_owner(owner)) return false;
    release_capture();
    menu_choice choice;
    menu_item item;
    const bool answered = [&] {
        const inner::mouse_taken mouse;
        return current_user().choose(handle, at, choice);
    }();
    // The owner is cleared first, even when nothing was chosen; the fresh lookup also notices a
    // menu destroyed meanwhile.
    if (!set_owner(nullptr) || !answered) return false;
    {
        const std::lock_guard guard(menus.lock);
        // The answer counts only if its menu still hangs in this one; a null menu fails here too.
        if (!menus.is_inside(choice.in, handle)) return false;
    }
    if (!read_item(choice.in, choice.position, item)) return false;
    if (item.separator || item.disabled || item.sub_menu) return false;
    chosen = choice;
    return true;
}

// track marks only the menu it was given, so a sub-menu finds its window by climbing.
window* shown_by(const menu* handle) {
    const std::lock_guard guard(menus.lock);
    const record* m = menus.find(handle);
    while (m && !m->owner) m = m->outer ? menus.find(m->outer) : nullptr;
    return m ? m->owner : nullptr;
}

canvas draw(const menu* handle, int selected) {
    canvas drawn;
    window* owner = shown_by(handle);
    if (!owner) return drawn;
    std::vector<extent> sizes;
    int32_t width = 0;
    menu_item item;
    for (int i = 0; read_item(handle, i, item); ++i) {
        sizes.push_back(size_of(item, owner));
        width = std::max(width, sizes.back().width);
    }
    rect bounds{0, 0, width, 0};
    // Handling the measuring messages may have changed the menu, so each item is read again.
    // Positions beyond the measured ones are left out, and a menu that became shorter ends the
    // loop early.
    for (int i = 0; i < int(sizes.size()) && read_item(handle, i, item); ++i) {
        bounds.bottom = bounds.top + sizes[size_t(i)].height;
        item_drawing asked{item, drawn, bounds, i == selected};
        if (item.look) send(owner, msg::draw_item, 0, reinterpret_cast<int64_t>(&asked));
        // Heights of 20 and 8 give bounds of 0 to 20, then 20 to 28. An item without a look isn't
        // drawn but keeps its space.
        bounds.top = bounds.bottom;
    }
    return drawn;
}

} // namespace platform
