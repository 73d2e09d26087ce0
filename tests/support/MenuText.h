#pragma once

#include "PluginView/Menus/PopupMenuData.h"

#include <string>

/// A menu as text, a line for each item: "-" is a separator, "# " begins a title and "x " an item that can't
/// be chosen, "* " stands before one with a check mark. What an item opens is indented.
inline std::string MenuText(const PluginViewManager::KCPopupMenuItemData& menu,
                            const std::string& indent = "") {
    using Item = PluginViewManager::KCPopupMenuItemData;
    std::string text;
    for (const Item* item : menu.GetSubMenuItemVec()) {
        text += indent;
        if (item->GetFlags() & PluginViewManager::eItemChecked) text += "* ";
        switch (item->GetMenuItemType()) {
        case Item::eSeparator: text += "-"; break;
        case Item::eTitle: text += "# "; break;
        default: text += item->GetFlags() & PluginViewManager::eItemDisabled ? "x " : "";
        }
        text += std::string(item->GetTitle().c_str()) + "\n" + MenuText(*item, indent + "  ");
    }
    return text;
}
