#include "Platform/menus.h"

#include <map>
#include <memory>
#include <mutex>

namespace platform {

struct menu {};

namespace {

struct {
    std::mutex lock;
    std::map<const void*, std::unique_ptr<menu>> all;
} menus;

} // namespace

menu* create_menu() {
    auto made = std::make_unique<menu>();
    menu* handle = made.get();
    const std::lock_guard guard(menus.lock);
    menus.all.emplace(handle, std::move(made));
    return handle;
}

bool is_menu(const void* handle) {
    const std::lock_guard guard(menus.lock);
    return menus.all.contains(handle);
}

bool destroy_menu(menu* handle) {
    const std::lock_guard guard(menus.lock);
    return menus.all.erase(handle) != 0;
}

} // namespace platform
