#pragma once

#include "Export.h"

// Popup menus, as the system keeps them for all modules of the process.

namespace platform {

struct menu;

KELVO_API menu* create_menu();
/// Whether the handle is a menu that exists.
KELVO_API bool is_menu(const void* handle);
/// false: there is no such menu.
KELVO_API bool destroy_menu(menu*);

} // namespace platform
