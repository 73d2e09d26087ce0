/*
 * Exercises menus without showing them: items are added, looked up, changed and removed, and
 * submenus are hung into other menus. Two ways of counting run through the tests. An item keeps
 * the index it got when it was added, while lookups with true as the last argument, and removals,
 * count the places from the top. The two differ as soon as an item has been removed.
 */
#include "PluginView/Menus/Menu.h"

#include "Core/Errors.h"

#include <gtest/gtest.h>

using namespace PluginViewManager;

namespace {

struct Menu {
    Menu() { CreatePopupMenu(KCMenuCreationOptions(), menu); }
    ~Menu() { DisposeMenu(menu); }
    operator KSMenu*() const { return menu; }

    // Yields the index of the new item, or the error code if adding fails, so one comparison
    // checks both. Items without user data are left without any.
    int Add(const char* title, void* userData = nullptr, unsigned flags = 0) {
        KCMenuItemInfo item;
        item.title = title;
        item.menuID = 3500;
        item.flags = flags;
        if (userData) item.SetUserData(userData);
        const int error = AddMenuItem(menu, item);
        return error ? error : item.GetIndex();
    }

    KSMenu* menu = nullptr;
};

// Walks the places from 0 until the first lookup fails and puts the titles of a submenu in
// brackets behind its opener, as in "AO(I(L))".
std::string Titles(KSMenu* menu) {
    std::string titles;
    KCMenuItemInfo item;
    for (unsigned short i = 0; GetMenuItemByIndex(menu, i, item, true) == 0; ++i) {
        titles += item.title.c_str();
        if (item.subMenu) titles += '(' + Titles(item.subMenu) + ')';
    }
    return titles;
}

TEST(Menu, CommandsAreThoseOfTheMenuAndTheIndex) {
    unsigned command;
    unsigned short menuID, index;
    Pack(3500, 2, command);
    // The menu ID stands in the upper 16 bits: 3500 * 65536 + 2 = 229376002.
    EXPECT_EQ(command, 229376002U);
    UnPack(command, menuID, index);
    EXPECT_EQ(menuID, 3500);
    EXPECT_EQ(index, 2);
}

TEST(Menu, ItemsComeBackAsTheyWereAdded) {
    Menu menu;
    int data = 0;
    KCMenuItemInfo added;
    added.title = "R&B";
    added.menuID = 7;
    added.flags = eItemDisabled | eItemRadioChecked;
    added.look.m_FontSize = 20;
    added.SetUserData(&data);
    ASSERT_EQ(AddMenuItem(menu, added), 0);
    EXPECT_EQ(added.menu, menu);

    KCMenuItemInfo read;
    ASSERT_EQ(GetMenuItemByIndex(menu, 0, read, true), 0);
    EXPECT_STREQ(read.title.c_str(), "R&B");
    EXPECT_EQ(read.menuID, 7);
    // The radio mark is not kept apart: it reads back as a plain check mark.
    EXPECT_EQ(read.flags, unsigned{eItemDisabled | eItemChecked});
    EXPECT_EQ(read.GetUserData(), &data);
    EXPECT_EQ(read.look.m_FontSize, 20);
    EXPECT_EQ(GetMenuItemByIndex(menu, 1, read, true), eGenericSystemError);
    read.menuID = 8;
    EXPECT_EQ(GetMenuItemByIndex(menu, 0, read, false), eGenericSystemError) << "another menu ID";

    // The ö takes two bytes in UTF-8, the 255th and 256th of this title. They don't both fit, so
    // neither is kept.
    menu.Add((std::string(254, 'i') + "ö").c_str());
    ASSERT_EQ(GetMenuItemByIndex(menu, 1, read, true), 0);
    EXPECT_EQ(read.title.view(), std::string(254, 'i')) << "it is cut after a whole character";
}

TEST(Menu, AnAppendedItemStaysBehindTheOthers) {
    Menu menu;
    int data[4];
    EXPECT_EQ(menu.Add("A", &data[0]), 0);
    EXPECT_EQ(menu.Add("B", &data[1]), 1);
    EXPECT_EQ(menu.Add("C", &data[2]), 2);
    EXPECT_EQ(RemoveMenuItem(menu, 1), 0);
    // Two items are left, but C still has index 2. Using the count as the new index would give it
    // out twice.
    EXPECT_EQ(menu.Add("D", &data[3]), 3) << "the index of C is taken";
    EXPECT_EQ(Titles(menu), "ACD");
    KCMenuItemInfo item;
    EXPECT_EQ(GetMenuItemByUserData(menu, &data[3], item), 0);
    EXPECT_STREQ(item.title.c_str(), "D");
    // D has index 3 but stands at place 2, and removal goes by place, so nothing is found here.
    EXPECT_EQ(RemoveMenuItem(menu, 3), kNoMenuItem);

    item.Reset();
    item.title = "B";
    item.menuID = 3500;
    // C is the item with index 2, and B goes in front of it, back to where it was.
    item.SetIndex(2);
    EXPECT_EQ(AddMenuItem(menu, item), 0);
    EXPECT_EQ(Titles(menu), "ABCD") << "in front of the item with its index";
}

TEST(Menu, ItCanBeClearedAndFilledAgain) {
    Menu menu;
    menu.Add("A");
    EXPECT_EQ(ClearMenu(menu), 0);
    EXPECT_EQ(menu.Add("B"), 0);
    EXPECT_EQ(Titles(menu), "B");
}

TEST(Menu, SubMenusBelongToTheirItems) {
    Menu menu;
    KSMenu *outer, *inner;
    int data = 0;
    CreatePopupMenu(KCMenuCreationOptions(), outer);
    CreatePopupMenu(KCMenuCreationOptions(), inner);
    KCMenuItemInfo lead, opensInner, opensOuter, item;
    lead.title = "L";
    lead.SetUserData(&data);
    opensInner.title = "I";
    opensOuter.title = "O";
    // The menus are filled from the inside out, and each one is handed to the item that opens it.
    // That is why outer and inner are not disposed of here.
    AddMenuItem(inner, lead);
    EXPECT_EQ(AddSubMenu(outer, opensInner, inner), 0);
    menu.Add("A");
    EXPECT_EQ(AddSubMenu(menu, opensOuter, outer), 0);
    EXPECT_EQ(Titles(menu), "AO(I(L))");

    EXPECT_EQ(GetMenuItemByUserData(menu, &data, item), 0);
    // The search by user data goes down into submenus, and the item tells in which menu it was
    // found.
    EXPECT_EQ(item.menu, inner);
    unsigned short count;
    EXPECT_EQ(GetMenuItemCount(menu, count), 0);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(GetMenuItemCountRecursive(menu, count), 0);
    EXPECT_EQ(count, 2) << "A and L";
    KSMenu* found = nullptr;
    EXPECT_EQ(GetSubMenuByIndex(menu, 0, item, found), kNoSubMenu);
    EXPECT_EQ(GetSubMenuByIndex(menu, 1, item, found), 0);
    EXPECT_EQ(found, outer);

    KCMenuItemInfo again;
    EXPECT_NE(AddSubMenu(menu, again, inner), 0) << "it has its place";
    EXPECT_EQ(RemoveMenuItem(menu, 1), 0);
    // Removing O disposes of outer and, through it, of inner. The old pointer is then no longer
    // taken for a menu.
    EXPECT_EQ(GetMenuItemCount(inner, count), -2013) << "it went with its item";
    EXPECT_EQ(AddSubMenu(menu, again, inner), kNoMenu);
}

TEST(Menu, UpdatesRenewTitleAndLookAndAddStates) {
    Menu menu;
    menu.Add("A", nullptr, eItemDisabled);
    KCMenuItemInfo item;
    item.title = "B";
    item.menuID = 3500;
    item.flags = eItemChecked;
    item.look.m_FontSize = 20;
    EXPECT_EQ(UpdateMenuItem(menu, 0, item), 0);
    EXPECT_NE(UpdateMenuItem(menu, 1, item), 0);
    EXPECT_EQ(GetMenuItemByIndex(menu, 0, item, true), 0);
    EXPECT_STREQ(item.title.c_str(), "B");
    // The flags of an update are added to those the item has, so an update without eItemDisabled
    // doesn't enable it.
    EXPECT_EQ(item.flags, unsigned{eItemDisabled | eItemChecked});
    EXPECT_EQ(item.look.m_FontSize, 20);
}

TEST(Menu, WhatIsNoMenuStaysAlone) {
    int nothing = 0;
    auto* menu = reinterpret_cast<KSMenu*>(&nothing);
    KCMenuItemInfo item;
    EXPECT_EQ(DisposeMenu(menu), 0);
    EXPECT_NE(menu, nullptr);
    EXPECT_EQ(AddMenuItem(menu, item), eGenericErr);
    EXPECT_NE(ClearMenu(menu), 0);
}

} // namespace
