/*
 * Builds, changes, reads and shows popup menus on top of platform::menu, which KSMenu stands for.
 * Items carry a command packed from menu ID and index, so they can be found by command in the
 * whole tree or by position in one menu. User data and look travel in a record attached to the
 * item, and the menu's look is attached to the menu. Changes are made on a copy of an item that
 * change_item writes back. ActivatePopup sets check marks, pads texts and settles looks before it
 * tracks the menu, then reads the choice.
 */
#include "PluginView/Menus/Menu.h"

#include "Core/Errors.h"
#include "Core/Utf8.h"
#include "Platform/errors.h"
#include "Platform/windows.h"
#include "PluginView/Menus/MenuDrawing.h"
#include "PluginView/Menus/NativeImage.h"
#include "PluginView/PluginView.h"
#include "XML/TreeText.h"

#include <algorithm>
#include <vector>

namespace kvKelvoV13_1_0_186::PluginViewManager {

namespace {

// Counted in characters. A longest title of 10 pads texts to 18; from 55 on the limit of 63 holds.
constexpr int kPictureIndent = 2, kPictureRoom = 8, kMostPaddedCharacters = 63;

platform::menu* Of(KSMenu* menu) { return reinterpret_cast<platform::menu*>(menu); }
KSMenu* Of(platform::menu* menu) { return reinterpret_cast<KSMenu*>(menu); }

int CheckMenu(KSMenu* menu) {
    return platform::is_menu(menu) ? int{eNoErr} : ConvertErrorWIN(platform::error_bad_handle);
}

KCOwnerDrawMenuItem* RecordOf(const platform::menu_item& item) {
    return dynamic_cast<KCOwnerDrawMenuItem*>(item.data.get());
}
void* UserDataOf(const platform::menu_item& item) {
    const KCOwnerDrawMenuItem* record = RecordOf(item);
    return record ? record->userData : item.data.get();
}

/// A state that the flags don't name stays.
void SetTitleAndStates(platform::menu_item& item, const KCMenuItemInfo& info) {
    item.title =
        XML::WholeCharacters(info.title.view(), info.title.max_size()); // a fixed text is cut anywhere
    item.text = item.title.empty() ? " " : item.title;
    item.separator |= (info.flags & eItemSeparator) != 0;
    if (item.separator) return;
    item.disabled |= (info.flags & eItemDisabled) != 0;
    // Both kinds of mark become one state: an item added with eItemRadioChecked (32) is read back
    // with eItemChecked (8).
    item.checked |= (info.flags & (eItemChecked | eItemRadioChecked)) != 0;
}

/// In the menu itself, by command; -1: none has it.
int PositionOf(platform::menu* menu, unsigned command) {
    platform::menu_choice place;
    // A hit in a sub-menu becomes -1, since its position would mean another item in this menu.
    return platform::find_item(menu, command, place) && place.in == menu ? place.position : -1;
}

/// The places of the first item with the user data and of those that lead to it, the outermost first.
bool FindUserData(platform::menu* menu, const void* userData, std::vector<platform::menu_choice>& path) {
    platform::menu_item item;
    for (int i = 0; platform::read_item(menu, i, item); ++i) {
        // The path works as a stack: a place is popped again when neither its item nor the
        // sub-menu matches, so a failed search leaves the path as it came. Item 2 of a sub-menu
        // that item 1 opens gives {menu, 1}, {sub-menu, 2}.
        path.push_back({menu, i});
        if (UserDataOf(item) == userData) return true;
        if (item.sub_menu && FindUserData(item.sub_menu, userData, path)) return true;
        path.pop_back();
    }
    return false;
}

void SetChecked(platform::menu* menu, int position, platform::menu_item& item, bool checked) {
    if (item.checked == checked) return;
    item.checked = checked;
    platform::change_item(menu, position, item);
}

void UncheckAll(platform::menu* menu) {
    platform::menu_item item;
    for (int i = 0; platform::read_item(menu, i, item); ++i) {
        SetChecked(menu, i, item, false);
        if (item.sub_menu) UncheckAll(item.sub_menu);
    }
}

void CheckOnly(platform::menu* menu, const void* userData) {
    std::vector<platform::menu_choice> path;
    // The search comes first, so that the marks stay as they are when no item matches.
    if (!FindUserData(menu, userData, path)) return;
    UncheckAll(menu);
    platform::menu_item item;
    // The items that lead to the match are marked too. Each is read again, because UncheckAll may
    // have changed it.
    for (const platform::menu_choice& place : path)
        if (platform::read_item(place.in, place.position, item))
            SetChecked(place.in, place.position, item, true);
}

/// Beside pictures the system needs texts that are indented and of one length.
void AlignTextsWithPictures(platform::menu* menu) {
    int longest = 0;
    bool hasPictures = false;
    platform::menu_item item;
    for (int i = 0; platform::read_item(menu, i, item); ++i) {
        longest = std::max(longest, UTF8CharCount(item.title.c_str()));
        hasPictures |= item.picture != nullptr;
    }
    if (!hasPictures) return;

    const int length = std::min(longest + kPictureRoom, kMostPaddedCharacters);
    for (int i = 0; platform::read_item(menu, i, item); ++i) {
        std::string& text = item.text;
        // The text is built anew from the title each time, so showing a menu twice doesn't indent
        // it twice.
        text.assign(kPictureIndent, ' ');
        // A title without other characters than blanks gives npos, at which substr would throw;
        // the size yields an empty rest.
        text += item.title.substr(std::min(item.title.find_first_not_of(' '), item.title.size()));
        if (!item.picture) text.append(size_t(std::max(length - UTF8CharCount(text.c_str()), 0)), ' ');
        // A text that has "&&" already counts as escaped and stays. Otherwise "A & B" becomes "A
        // && B"; the step of 2 passes over both characters.
        if (text.find("&&") == std::string::npos)
            for (size_t at = 0; (at = text.find('&', at)) != std::string::npos; at += 2)
                text.insert(at, 1, '&');
        platform::change_item(menu, i, item);
    }
}

// Sees the looks that PrepareMenuForDrawing has set, so it must be asked after that call.
bool HasItemsDrawnHere(const platform::menu* menu) {
    platform::menu_item item;
    for (int i = 0; platform::read_item(menu, i, item); ++i)
        if (item.look) return true;
    return false;
}

platform::point PointOnScreen(const KCPopupActivateInfo& where, double scale, platform::window* view) {
    // Cuts towards zero: 101 units at a scale of 2 become pixel 50.
    const auto pixels = [scale](const KCPoint2D<short>& p) {
        return platform::point{static_cast<int>(p.x / scale), static_cast<int>(p.y / scale)};
    };
    platform::point at = pixels(where.location);
    if (where.onScreen) return at;
    const platform::point offset = pixels(where.offset);
    at = {at.x - offset.x, at.y - offset.y};
    return platform::to_screen(view, at) ? at : platform::point();
}

} // namespace

int CreatePopupMenu(const KCMenuCreationOptions& options, KSMenu*& menu) {
    platform::menu* made = platform::create_menu(!(options.m_Flags & 1));
    menu = Of(made);
    if (!made) return kMenuNotCreated;
    // AddMenuItem, AddSubMenu and PrepareMenuForDrawing ask for this data and refuse a menu that
    // has none.
    return platform::set_menu_data(made, std::make_shared<KCNativeMenuData>(options)) ? int{eNoErr} : kNoMenu;
}

int DisposeMenu(KSMenu*& menu) {
    if (platform::destroy_menu(Of(menu))) menu = nullptr;
    return eNoErr;
}

int AddMenuItem(KSMenu* menu, KCMenuItemInfo& info) {
    platform::menu* const target = Of(menu);
    if (!platform::menu_data(target)) return eGenericErr;

    // An item with the same command makes room; an appended one takes the next command that is free.
    const bool appends = info.GetIndex() == -1;
    const int count = platform::count_items(target);
    platform::menu_item item;
    // Menu ID 1 and a count of 3 give command 0x00010003; an ID of -1 becomes 0xFFFF in the high
    // half.
    Pack(static_cast<unsigned short>(info.menuID),
         static_cast<unsigned short>(appends ? count : info.GetIndex()), item.command);
    // After commands 0, 1 and 2 and the removal of the first item, count is 2 while command 2 is
    // still taken, so an appended item gets 3.
    int twin = PositionOf(target, item.command);
    while (appends && twin != -1) twin = PositionOf(target, ++item.command);

    item.data = std::make_shared<KCOwnerDrawMenuItem>(info.GetUserData(), info.look);
    SetTitleAndStates(item, info);
    item.sub_menu = Of(info.subMenu);
    if (!item.separator && info.image)
        item.picture =
            static_cast<platform::bitmap*>(static_cast<const KCNativeImage*>(info.image)->GetNativeImage());
    // Without a twin the item goes to the end, even when an index was given: that makes the
    // command, not the position.
    if (!platform::insert_item(target, twin == -1 ? count : twin, item))
        return item.separator ? static_cast<int>(platform::last_error()) : LastSystemError();
    info.menu = menu;
    info.SetIndex(static_cast<short>(item.command));
    return eNoErr;
}

int AddSubMenu(KSMenu* menu, KCMenuItemInfo& info, KSMenu* subMenu) {
    if (!platform::menu_data(Of(subMenu))) return kNoMenu;
    info.subMenu = subMenu;
    return AddMenuItem(menu, info);
}

int UpdateMenuItem(KSMenu* menu, unsigned short index, KCMenuItemInfo& info) {
    unsigned command;
    Pack(static_cast<unsigned short>(info.menuID), index, command);
    platform::menu_choice place;
    platform::menu_item item;
    if (!platform::find_item(Of(menu), command, place) ||
        !platform::read_item(place.in, place.position, item))
        return LastSystemError();
    // The look and title are replaced and states added; user data, picture and sub-menu stay those
    // of the item.
    if (KCOwnerDrawMenuItem* record = RecordOf(item)) record->look = info.look;
    SetTitleAndStates(item, info);
    if (!platform::change_item(place.in, place.position, item)) return LastSystemError();
    info.menu = menu;
    info.SetIndex(static_cast<short>(index));
    return eNoErr;
}

int RemoveMenuItem(KSMenu* menu, unsigned short index) {
    // Later items move up but keep their commands, so an index from AddMenuItem is no position any
    // more.
    return platform::remove_item(Of(menu), index) ? int{eNoErr} : kNoMenuItem;
}

int ClearMenu(KSMenu* menu) {
    while (platform::remove_item(Of(menu), platform::count_items(Of(menu)) - 1)) {
    }
    return CheckMenu(menu);
}

int GetMenuItemCount(KSMenu* menu, unsigned short& count) {
    count = static_cast<unsigned short>(platform::count_items(Of(menu)));
    return CheckMenu(menu);
}

int GetMenuItemCountRecursive(KSMenu* menu, unsigned short& count) {
    count = 0;
    platform::menu_item item;
    for (int i = 0; platform::read_item(Of(menu), i, item); ++i) {
        // Three items, one of which opens a menu of 4, make 6; an empty sub-menu adds 0.
        unsigned short inside = 1;
        if (item.sub_menu) GetMenuItemCountRecursive(Of(item.sub_menu), inside);
        count = static_cast<unsigned short>(count + inside);
    }
    return CheckMenu(menu);
}

int GetMenuItemByIndex(KSMenu* menu, unsigned short index, KCMenuItemInfo& info, bool byPosition) {
    platform::menu_choice place{Of(menu), index};
    if (!byPosition) {
        unsigned command;
        Pack(static_cast<unsigned short>(info.menuID), index, command);
        if (!platform::find_item(Of(menu), command, place)) return eGenericSystemError;
    }
    platform::menu_item item;
    if (!platform::read_item(place.in, place.position, item)) return eGenericSystemError;

    const KCOwnerDrawMenuItem* record = RecordOf(item);
    unsigned short menuID, ownIndex;
    UnPack(item.command, menuID, ownIndex);
    // The title of an item added here lacks the indent and padding that AlignTextsWithPictures
    // puts into its text.
    info.title = (record ? item.title : item.text).c_str();
    info.menuID = static_cast<short>(menuID);
    info.SetIndex(static_cast<short>(ownIndex));
    info.SetUserData(UserDataOf(item));
    info.menu = menu;
    info.subMenu = Of(item.sub_menu);
    info.image = item.picture;
    info.selectedImage = nullptr;
    if (record) info.look = record->look;
    info.flags = (item.separator ? eItemSeparator : 0U) | (item.sub_menu ? eItemSubMenu : 0U) |
                 (item.disabled ? eItemDisabled : 0U) | (item.checked ? eItemChecked : 0U);
    return eNoErr;
}

int GetMenuItemByUserData(KSMenu* menu, const void* userData, KCMenuItemInfo& info) {
    std::vector<platform::menu_choice> path;
    if (!FindUserData(Of(menu), userData, path)) return kNoMenuItem;
    // GetMenuItemByIndex overwrites the flags, so the caller's are kept aside and added again.
    const unsigned flags = info.flags;
    const auto position = static_cast<unsigned short>(path.back().position);
    const int error = GetMenuItemByIndex(Of(path.back().in), position, info, true);
    info.flags |= flags;
    return error;
}

int GetSubMenuByIndex(KSMenu* menu, unsigned short index, KCMenuItemInfo& info, KSMenu*& subMenu) {
    if (const int error = GetMenuItemByIndex(menu, index, info, true)) return error;
    if (!info.subMenu) return kNoSubMenu;
    subMenu = info.menu = info.subMenu;
    return eNoErr;
}

int Pack(unsigned short high, unsigned short low, unsigned int& id) {
    // Widened before the shift, as 0xFFFF << 16 would overflow a signed int. 1 and 3 give 65539,
    // or 0x00010003.
    id = unsigned{high} << 16 | low;
    return eNoErr;
}
int UnPack(unsigned int id, unsigned short& high, unsigned short& low) {
    high = static_cast<unsigned short>(id >> 16);
    low = static_cast<unsigned short>(id);
    return eNoErr;
}

int ActivatePopup(const KCPopupActivateInfo& where, KCMenuItemInfo& chosen) {
    platform::menu* const menu = Of(where.menu);
    // Guards the divisions below against zero and negative scales.
    const double scale = where.scale > 0 ? where.scale : 1;
    const bool namesAnItem = chosen.IsUserDataSet() || chosen.GetIndex() != -1;
    if (where.checkCurrentItem && namesAnItem) CheckOnly(menu, chosen.GetUserData());
    AlignTextsWithPictures(menu);
    // The factor is the inverse of the scale: 0.5 units for a pixel make 2 pixels for a unit.
    // HasItemsDrawnHere and KeepMenuOnScreen need the looks set here.
    PrepareMenuForDrawing(menu, 1 / scale);

    void* view = nullptr;
    GetNativeView(where.view, view);
    auto* const owner = static_cast<platform::window*>(view);
    platform::point at = PointOnScreen(where, scale, owner);
    if (HasItemsDrawnHere(menu)) KeepMenuOnScreen(menu, at);
    platform::menu_choice choice;
    // Messages run in track and may destroy the view, so nothing after this call may use
    // where.view or owner.
    if (!platform::track(menu, owner, at, choice)) return eUserCanceled;
    return GetMenuItemByIndex(Of(choice.in), static_cast<unsigned short>(choice.position), chosen, true);
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
