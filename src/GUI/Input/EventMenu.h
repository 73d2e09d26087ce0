#pragma once

#include "GUI/Frame/Forward.h"
#include "PluginView/Menus/Menu.h"

/// A popup menu that a press opens. It goes with its scope.
class KELVO_API KCEventMenu {
public:
    /// A plain list, without a column for check marks.
    KCEventMenu();
    explicit KCEventMenu(const PluginViewManager::KCMenuCreationOptions& look);
    ~KCEventMenu() { PluginViewManager::DisposeMenu(m_Menu); }
    KCEventMenu(const KCEventMenu&) = delete;
    KCEventMenu& operator=(const KCEventMenu&) = delete;
    /// Null when it couldn't be made: nothing can be added then, and nobody is asked.
    operator KSMenu*() const { return m_Menu; }

    /// An item that is known by its index.
    int Add(const char* title) const;
    /// Opens it at the mouse, and waits for the user; all may be different afterwards. 0: he has chosen.
    int Ask(const CStandardGUI_X& gui, PluginViewManager::KCEventData* event,
            PluginViewManager::KCMenuItemInfo& chosen) const;

private:
    KSMenu* m_Menu = nullptr;
};
