#pragma once

// Items with a look of their own: which ones have one, how large they are, and how they are drawn.

#include "Platform/menus.h"
#include "PluginView/Menus/MenuCustomization.h"

namespace kvKelvoV13_1_0_186::PluginViewManager {

/// What a menu of `CreatePopupMenu` keeps.
struct KCNativeMenuData : platform::attached {
    explicit KCNativeMenuData(const KCMenuUICustomization& look) : look(look) {}

    KCMenuUICustomization look;
};

/// What an item of `AddMenuItem` keeps.
struct KCOwnerDrawMenuItem : platform::attached {
    KCOwnerDrawMenuItem(void* userData, const KCMenuUICustomization& look) : userData(userData), look(look) {}

    void* userData;
    KCMenuUICustomization look;
    platform::item_look drawnLook; ///< with the menu's look and the system's, once the menu is prepared
};

/// Decides for each item, in sub-menus too, whether it is drawn here, and gives it its look for a view with
/// so many pixels for a unit of the GUI.
int PrepareMenuForDrawing(platform::menu* menu, double factor);

/// Moves the point so far that a menu that opens there stays on the screen. -1: the point is on none.
int KeepMenuOnScreen(const platform::menu* menu, platform::point& at);

/// For the procedure of a window that shows menus: measures and draws their items. True when the message was
/// about that.
KELVO_API bool HandleMenuItemMessage(uint32_t number, int64_t b);

} // namespace kvKelvoV13_1_0_186::PluginViewManager
