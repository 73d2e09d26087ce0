#include "Platform/menus.h"

#include "Platform/user.h"

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace platform {

namespace {

struct record {
    std::vector<menu_item> items;
    menu* outer = nullptr; // the menu with the item that opens this one
    void* data = nullptr;
};

struct {
    std::mutex lock;
    std::map<const void*, record> all;
    uintptr_t last_handle = 0x10000;

    record* find(const void* handle) {
        const auto found = all.find(handle);
        return found == all.end() ? nullptr : &found->second;
    }
    menu_item* item(const void* handle, int position) {
        record* m = find(handle);
        return m && position >= 0 && size_t(position) < m->items.size() ? &m->items[size_t(position)]
                                                                        : nullptr;
    }
    /// A menu can hang in one place only, and not below itself.
    bool can_open(menu* outer, const menu* inner) {
        if (!inner) return true;
        const record* m = find(inner);
        if (!m || m->outer) return false;
        for (; outer && outer != inner; outer = find(outer)->outer) {
        }
        return !outer;
    }
    void hang(menu* inner, menu* outer) {
        if (record* m = find(inner)) m->outer = outer;
    }
    bool destroy(const menu* handle) {
        const auto node = all.extract(handle);
        if (node.empty()) return false;
        for (const menu_item& item : node.mapped().items) destroy(item.sub_menu);
        return true;
    }
} menus;

} // namespace

menu* create_menu() {
    const std::lock_guard guard(menus.lock);
    auto* handle = reinterpret_cast<menu*>(menus.last_handle += 16);
    menus.all[handle];
    return handle;
}

bool is_menu(const void* handle) {
    const std::lock_guard guard(menus.lock);
    return menus.all.contains(handle);
}

bool destroy_menu(menu* handle) {
    const std::lock_guard guard(menus.lock);
    return menus.destroy(handle);
}

void* menu_data(const menu* handle) {
    const std::lock_guard guard(menus.lock);
    const record* m = menus.find(handle);
    return m ? m->data : nullptr;
}

bool set_menu_data(menu* handle, void* data) {
    const std::lock_guard guard(menus.lock);
    record* m = menus.find(handle);
    if (m) m->data = data;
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
    if (found) item = *found;
    return found;
}

bool change_item(menu* handle, int position, const menu_item& item) {
    const std::lock_guard guard(menus.lock);
    menu_item* found = menus.item(handle, position);
    if (!found) return false;
    if (item.sub_menu != found->sub_menu) {
        if (!menus.can_open(handle, item.sub_menu)) return false;
        menus.destroy(found->sub_menu);
        menus.hang(item.sub_menu, handle);
    }
    *found = item;
    return true;
}

bool insert_item(menu* handle, int position, const menu_item& item) {
    const std::lock_guard guard(menus.lock);
    record* m = menus.find(handle);
    if (!m || position < 0 || !menus.can_open(handle, item.sub_menu)) return false;
    menus.hang(item.sub_menu, handle);
    m->items.insert(m->items.begin() + std::min<std::ptrdiff_t>(position, std::ssize(m->items)), item);
    return true;
}

bool remove_item(menu* handle, int position) {
    const std::lock_guard guard(menus.lock);
    const menu_item* found = menus.item(handle, position);
    if (!found) return false;
    menus.destroy(found->sub_menu);
    std::vector<menu_item>& items = menus.find(handle)->items;
    items.erase(items.begin() + position);
    return true;
}

bool track(menu* handle, window* owner, point at, menu_choice& chosen) {
    if (!is_menu(handle) || !is_window(owner)) return false;
    // Items with a look of their own aren't measured and drawn: not built yet.
    menu_choice choice;
    menu_item item;
    if (!current_user().choose(handle, at, choice) || !read_item(choice.in, choice.position, item))
        return false;
    if (item.separator || item.disabled || item.sub_menu) return false;
    chosen = choice;
    return true;
}

} // namespace platform
