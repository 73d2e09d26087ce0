#pragma once

// Popup menus: make one, add its items one after the other, show it, dispose of it.
//
//     KSMenu* menu;
//     CreatePopupMenu(gui.GetMenuCustomization(), menu);
//     KCMenuItemInfo copy, chosen;
//     copy.title = "Copy";
//     AddMenuItem(menu, copy);
//     if (ActivatePopup({.menu = menu, .view = view, .location = place}, chosen) == 0) ...
//     DisposeMenu(menu);
//
// PopupMenuData.h describes a whole menu at once. Menus are used on the thread of the view that shows them.

#include "Core/Geometry.h"
#include "PluginView/Menus/MenuCustomization.h"

#include <cstdint>

/// The handle of a popup menu.
struct KSMenu;
struct KSPluginView;

namespace kvKelvoV13_1_0_186::PluginViewManager {

/// States of an item. Others may stand beside them, without effect.
enum KEMenuItemFlags : unsigned {
    eItemSeparator = 1,
    eItemSubMenu = 2,
    eItemDisabled = 4,
    eItemChecked = 8,
    eItemRadioChecked = 32,
};

/// One item: to be added, or as it was read or chosen. Take a fresh one for each item that you add.
class KELVO_API KCMenuItemInfo {
public:
    void Reset() { *this = {}; }

    /// Its place in the menu; -1: to be appended.
    short GetIndex() const { return m_Index; }
    /// The index stands in for user data that nobody has set.
    void SetIndex(short index) {
        m_Index = index;
        if (!m_IsUserDataSet) m_UserData = reinterpret_cast<void*>(intptr_t{index});
    }
    void* GetUserData() const { return m_UserData; }
    void SetUserData(void* userData) {
        m_UserData = userData;
        m_IsUserDataSet = true;
    }
    bool IsUserDataSet() const { return m_IsUserDataSet; }

    KCFixedString<255> title;
    short menuID = -1;         ///< the caller's number for the menu that has the item
    KSMenu* menu = nullptr;    ///< that menu
    KSMenu* subMenu = nullptr; ///< what the item opens
    unsigned flags = 0;        ///< KEMenuItemFlags
    /// To be added: a KCNativeImage, which must outlive the menu. Read: the platform::bitmap.
    void* image = nullptr;
    void* selectedImage = nullptr; ///< no menu shows it
    KCMenuUICustomization look;

private:
    short m_Index = -1;
    void* m_UserData = nullptr;
    bool m_IsUserDataSet = false;
};

KELVO_API int CreatePopupMenu(const KCMenuCreationOptions& options, KSMenu*& menu);
/// With its sub-menus; clears the handle. One that is no menu stays as it is.
KELVO_API int DisposeMenu(KSMenu*& menu);

// What is in it
/// `item` learns its index.
KELVO_API int AddMenuItem(KSMenu* menu, KCMenuItemInfo& item);
/// The sub-menu belongs to the menu from now on.
KELVO_API int AddSubMenu(KSMenu* menu, KCMenuItemInfo& item, KSMenu* subMenu);
/// Changes title and look of the item that got this index and `item.menuID`. Flags are added to its own.
KELVO_API int UpdateMenuItem(KSMenu* menu, unsigned short index, KCMenuItemInfo& item);
/// By position.
KELVO_API int RemoveMenuItem(KSMenu* menu, unsigned short index);
/// It can be filled again.
KELVO_API int ClearMenu(KSMenu* menu);

// Reading it
KELVO_API int GetMenuItemCount(KSMenu* menu, unsigned short& count);
/// The items of a sub-menu count in place of the one that opens it.
KELVO_API int GetMenuItemCountRecursive(KSMenu* menu, unsigned short& count);
/// By position, or as `UpdateMenuItem` finds it.
KELVO_API int GetMenuItemByIndex(KSMenu* menu, unsigned short index, KCMenuItemInfo& item, bool byPosition);
/// The first one, in sub-menus too.
KELVO_API int GetMenuItemByUserData(KSMenu* menu, const void* userData, KCMenuItemInfo& item);
/// By position.
KELVO_API int GetSubMenuByIndex(KSMenu* menu, unsigned short index, KCMenuItemInfo& item, KSMenu*& subMenu);

// An item's command has its menu's ID in the high half and its index in the low one.
KELVO_API int Pack(unsigned short high, unsigned short low, unsigned int& id);
KELVO_API int UnPack(unsigned int id, unsigned short& high, unsigned short& low);

/// Which menu opens, and where: `location`, `offset` and `scale` are those of the event that opens it.
struct KCPopupActivateInfo {
    KSMenu* menu = nullptr;
    KSPluginView* view = nullptr;
    KCPoint2D<short> location{};   ///< in GUI units
    KCPoint2D<short> offset{};     ///< of the view in its parent
    bool checkCurrentItem = false; ///< the item with the user data of `chosen`, and no other one
    double scale = 1.0;            ///< GUI units for a pixel of the view
    void* onScreen = nullptr;      ///< not null: the location is one of the screen
};

/// Shows the menu until the user has chosen. eUserCanceled: nothing, and `chosen` stays. The thread's
/// messages run meanwhile: the view and all behind it may be gone afterwards.
KELVO_API int ActivatePopup(const KCPopupActivateInfo& where, KCMenuItemInfo& chosen);

} // namespace kvKelvoV13_1_0_186::PluginViewManager
