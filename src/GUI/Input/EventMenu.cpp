/*
 * Makes a popup menu, fills it with titled items and opens it where a mouse event happened; items
 * have to be added before Ask, which returns kNoMenu if there is no menu.
 */
#include "GUI/Input/EventMenu.h"

#include "Core/Errors.h"
#include "GUI/Input/EventRecord.h"

using namespace PluginViewManager;

KCEventMenu::KCEventMenu() {
    KCMenuCreationOptions look;
    look.m_Flags = 1;
    CreatePopupMenu(look, m_Menu);
}
KCEventMenu::KCEventMenu(const KCMenuCreationOptions& look) { CreatePopupMenu(look, m_Menu); }

int KCEventMenu::Add(const char* title) const {
    KCMenuItemInfo item;
    item.title = title;
    return AddMenuItem(m_Menu, item);
}

int KCEventMenu::Ask(const CStandardGUI_X& gui, KCEventData* event, KCMenuItemInfo& chosen) const {
    if (!m_Menu) return kNoMenu;
    // Set before the popup opens, because ActivatePopup doesn't return until the user is done.
    event->SetModalWindowOnMouseDownFlag(true);
    return ActivatePopup({.menu = m_Menu,
                          .view = GetEventView(gui, *event),
                          .location = event->GetMouseLocation(),
                          .offset = event->GetParentWindowOffset(),
                          .scale = event->GetEventScalingFactor()},
                         chosen);
}
