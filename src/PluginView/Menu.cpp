/*
 * Destroys a popup menu through the platform layer and clears the handle only on success.
 */
#include "PluginView/Menu.h"

#include "Core/Errors.h"
#include "Platform/menus.h"

namespace kvKelvoV13_1_0_186::PluginViewManager {

int DisposeMenu(KSMenu*& menu) {
    if (platform::destroy_menu(reinterpret_cast<platform::menu*>(menu))) menu = nullptr;
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
