#include "PluginView/Menus/Menu.h"

#include "Core/Errors.h"
#include "Platform/menus.h"

namespace kvKelvoV13_1_0_186::PluginViewManager {

int CreatePopupMenu(const KCMenuCreationOptions&, KSMenu*& menu) {
    menu = reinterpret_cast<KSMenu*>(platform::create_menu());
    return eNoErr; // its look is not built yet
}
int DisposeMenu(KSMenu*& menu) {
    if (platform::destroy_menu(reinterpret_cast<platform::menu*>(menu))) menu = nullptr;
    return eNoErr;
}

int AddMenuItem(KSMenu*, KCMenuItemInfo&) { return eNoErr; }                    // not built yet
int AddSubMenu(KSMenu*, KCMenuItemInfo&, KSMenu*) { return eNoErr; }            // not built yet
int UpdateMenuItem(KSMenu*, unsigned short, KCMenuItemInfo&) { return eNoErr; } // not built yet
int RemoveMenuItem(KSMenu*, unsigned short) { return eNoErr; }                  // not built yet
int ClearMenu(KSMenu*) { return eNoErr; }                                       // not built yet

int GetMenuItemCount(KSMenu*, unsigned short& count) {
    count = 0;
    return eNoErr; // not built yet
}
int GetMenuItemCountRecursive(KSMenu* menu, unsigned short& count) {
    return GetMenuItemCount(menu, count); // not built yet
}
int GetMenuItemByIndex(KSMenu*, unsigned short, KCMenuItemInfo&, bool) { return eGenericSystemError; }
int GetMenuItemByUserData(KSMenu*, const void*, KCMenuItemInfo&) { return kNoMenuItem; } // not built yet
int GetSubMenuByIndex(KSMenu*, unsigned short, KCMenuItemInfo&, KSMenu*&) { return kNoSubMenu; }

int Pack(unsigned short high, unsigned short low, unsigned int& id) {
    id = unsigned{high} << 16 | low;
    return eNoErr;
}
int UnPack(unsigned int id, unsigned short& high, unsigned short& low) {
    high = static_cast<unsigned short>(id >> 16);
    low = static_cast<unsigned short>(id);
    return eNoErr;
}

int ActivatePopup(const KCPopupActivateInfo&, KCMenuItemInfo&) { return eUserCanceled; } // not built yet

} // namespace kvKelvoV13_1_0_186::PluginViewManager
