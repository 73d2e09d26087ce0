/*
 * Shows popup menus to a scripted user and checks what is displayed, where it appears and what
 * comes back. Every choice or dismissal is queued before the menu is shown, because showing it
 * returns only when the menu has closed. One test goes through KCPopupMenu and its model of
 * presets, the others call ActivatePopup on a menu they fill themselves. Items with a look of
 * their own are drawn by the code under test, the rest by the system.
 */
#include "PluginView/Menus/PopupMenu.h"

#include "Core/Errors.h"
#include "PluginView/Menus/NativeImage.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

#include <gmock/gmock.h>

using namespace PluginViewManager;
using testing::ElementsAre;
using Item = KCPopupMenuItemData;
using Look = KCMenuUICustomization;

namespace {

class PopupMenu : public testing::Test {
protected:
    PopupMenu() {
        CreatePopupMenu(KCMenuCreationOptions(), menu);
        where.menu = menu;
        where.view = test.view;
    }
    // Submenus hung into the menu go with it, so the tests need not dispose of them.
    ~PopupMenu() override { DisposeMenu(menu); }

    void Add(const char* title, unsigned flags = 0, const Look& look = {}, KCNativeImage* image = nullptr) {
        KCMenuItemInfo item;
        item.title = title;
        item.flags = flags;
        item.look = look;
        item.image = image;
        AddMenuItem(menu, item);
    }
    int Show(KCMenuItemInfo& chosen) { return ActivatePopup(where, chosen); }
    int Show() {
        KCMenuItemInfo chosen;
        return Show(chosen);
    }
    // Reads the texts from the native menu behind the KSMenu, as they were left by the last
    // showing, with a star before checked items.
    std::vector<std::string> Texts() {
        std::vector<std::string> texts;
        platform::menu_item item;
        for (int i = 0; platform::read_item(reinterpret_cast<platform::menu*>(menu), i, item); ++i)
            texts.push_back((item.checked ? "*" : "") + item.text);
        return texts;
    }

    scripted_user user;
    TestView test;
    KSMenu* menu = nullptr;
    KCPopupActivateInfo where;
};

Look WithBackground(KCRGBAColor color) {
    Look look;
    look.m_Background = color;
    // The background counts only because its flag is set here. The other fields of the look stay
    // at the defaults of the menu.
    look.m_Customized = Look::eBackground;
    return look;
}

TEST_F(PopupMenu, TheChosenItemLeadsBackToTheModel) {
    KCPopupMenuData presets;
    presets.InsertToRootMenu(new Item(Item::eMenuItem, "Load"));
    // Both folders have the same title and are joined in the model: the root holds Load and one
    // Factory, which contains Bass and Lead.
    for (const char* name : {"Bass", "Lead"}) {
        auto* folder = new Item(Item::eSubMenu, "Factory");
        folder->InsertSubMenuItem(new Item(Item::eMenuItem, name));
        presets.InsertToRootMenu(folder);
    }
    KTResContainerType* container = nullptr;
    KCPopupMenu popup(container, 14);
    ASSERT_EQ(popup.CreatePopUpMenu(presets, 3500, 3650), 0);

    KCMenuItemInfo chosen;
    const auto show = [&] {
        return popup.ActivatePopupMenu(test.view, {5, 6}, 1, {}, chosen, true, nullptr);
    };
    user.dismiss_menu();
    EXPECT_EQ(show(), eUserCanceled);
    EXPECT_EQ(chosen.GetIndex(), -1);
    user.pick("Factory", "Lead");
    EXPECT_EQ(show(), 0);
    // Place 1 in the root is the joined folder, and place 1 in it is Lead. The user data of the
    // chosen item is the model's own item, not a copy.
    EXPECT_EQ(chosen.GetUserData(), presets.GetRootMenuSubMenuItemVec()[1]->GetSubMenuItemVec()[1]);
    EXPECT_EQ(chosen.menuID, 3651);
    EXPECT_EQ(chosen.GetIndex(), 1);
    user.pick("Load");
    EXPECT_EQ(show(), 0);
    EXPECT_EQ(chosen.menuID, 3500);
    EXPECT_THAT(user.menus.back().titles, ElementsAre("Load", "Factory"));
    // The location counts from the corner of the view, which lies at 10, 20: 5 + 10 = 15 and 6 +
    // 20 = 26.
    EXPECT_EQ(user.menus.back().at, (platform::point{15, 26}));

    KCPopupMenuData empty;
    popup.ClearMenus();
    EXPECT_EQ(popup.CreatePopUpMenu(empty, 1, 1), eGenericErr);
}

TEST_F(PopupMenu, TheCurrentItemIsChecked) {
    int data[2];
    KSMenu* inner;
    CreatePopupMenu(KCMenuCreationOptions(), inner);
    KCMenuItemInfo a, b, opener, chosen;
    a.title = "A";
    a.flags = eItemChecked;
    a.SetUserData(&data[0]);
    b.title = "B";
    b.SetUserData(&data[1]);
    AddMenuItem(menu, a);
    AddMenuItem(inner, b);
    opener.title = "More";
    AddSubMenu(menu, opener, inner);

    where.checkCurrentItem = true;
    user.dismiss_menu();
    Show(chosen);
    EXPECT_THAT(Texts(), ElementsAre("*A", "More")) << "nobody said what is current";
    // The item passed in says by its user data what is current. The check mark then leaves A,
    // although A was added with it, and goes to B and to the item that opens B's menu.
    chosen.SetUserData(&data[1]);
    user.dismiss_menu();
    Show(chosen);
    EXPECT_THAT(Texts(), ElementsAre("A", "*More"));
    GetMenuItemByUserData(menu, &data[1], chosen);
    EXPECT_TRUE(chosen.flags & eItemChecked);
}

TEST_F(PopupMenu, PicturesMakeTextsLineUp) {
    KCNativeImage image;
    image.SetNativeImage(new platform::bitmap);
    Add("R&B", 0, {}, &image);
    Add("  A && B");
    Add("");
    for (int i = 0; i < 2; ++i) { // a menu that is kept doesn't grow
        user.dismiss_menu();
        EXPECT_EQ(Show(), eUserCanceled);
        // One picture changes all texts. The item that has it gets two spaces in front, and those
        // without are filled up to 16 characters: "  A && B" has 8 and gets 8 more. A single
        // ampersand is doubled, while a pair stays as it is.
        EXPECT_THAT(Texts(), ElementsAre("  R&&B", "  A && B        ", std::string(16, ' ')));
    }
    EXPECT_THAT(user.menus.back().titles, ElementsAre("R&B", "  A && B", ""));
}

TEST_F(PopupMenu, StaysOnTheScreenWhenItIsDrawnHere) {
    where.location = {1900, 1060};
    where.onScreen = this;
    for (int i = 0; i < 10; ++i) Add("", eItemSeparator, WithBackground({1, 2, 3, 255}));
    const auto place = [&] {
        user.dismiss_menu();
        Show();
        return user.menus.back().at;
    };
    // Ten separators of 20 are 200 tall and don't fit below 1060 on a screen of 1080. The menu
    // opens upwards instead, from 1060 - 200 = 860, and is moved left to stay inside the right
    // edge.
    EXPECT_EQ(place(), (platform::point{1819, 860}));
    where.scale = 0; // counts as 1
    EXPECT_EQ(place(), (platform::point{1819, 860}));
    where.location = {950, 530};
    where.scale = 0.5;
    // Dividing by the scale leads to the same point, 950 / 0.5 = 1900 and 530 / 0.5 = 1060. The
    // separators grow to 40, so the menu starts at 1060 - 400 = 660.
    EXPECT_EQ(place(), (platform::point{1819, 660})) << "separators are as tall as the GUI is large";
    where.location = {0, 100};
    where.scale = 1;
    EXPECT_EQ(place(), (platform::point{0, 100}));
}

TEST_F(PopupMenu, ItemsWithALookOfTheirOwnAreDrawnHere) {
    Add("System");
    Add("Own", eItemChecked, WithBackground({1, 2, 3, 255}));
    Add("Off", eItemDisabled, WithBackground({1, 2, 3, 255}));
    Add("", eItemSeparator, WithBackground({1, 2, 3, 255}));
    where.scale = 1 / 1.5;
    using kind = platform::canvas::kind;
    user.in_menu("looking",
                 [](platform::menu* open) {
                     // Drawn with item 1 selected. Marks 0 to 2 belong to Own, 3 and 4 to Off, 5
                     // and 6 to the separator.
                     const auto marks = platform::draw(open, 1).marks;
                     ASSERT_EQ(marks.size(), 7U) << "nothing for the system's item";
                     namespace colours = platform::menu_colours;
                     EXPECT_EQ(marks[0].colour, colours::selected_background);
                     EXPECT_EQ(marks[1].colour, colours::selected_text);
                     EXPECT_EQ(marks[1].text, "Own");
                     EXPECT_EQ(marks[1].font.height, platform::menu_font().height * 3 / 2);
                     // The text starts behind the space for a check mark.
                     EXPECT_EQ(marks[1].at.x, 2 + platform::check_mark_width);
                     EXPECT_EQ(marks[2].picture, &platform::check_mark());
                     EXPECT_EQ(marks[2].at.y, marks[1].at.y) << "beside its text";
                     EXPECT_EQ(marks[3].colour, 0xFF010203);
                     EXPECT_EQ(marks[4].colour, colours::disabled_text);
                     // A separator of 20 divided by the scale of 1 / 1.5 gives 30.
                     EXPECT_EQ(marks[5].bounds.height(), 30);
                     EXPECT_EQ(marks[6].what, kind::line);
                 })
        .pick("Own");
    EXPECT_EQ(Show(), 0);
}

TEST_F(PopupMenu, TheViewMayCloseMeanwhile) {
    Add("A");
    // The view goes away while its menu is open, so the choice has to be passed on without
    // touching the view again.
    user.in_menu("closing the view", [&](platform::menu*) { test.Close(); }).pick("A");
    KCMenuItemInfo chosen;
    EXPECT_EQ(Show(chosen), 0);
    EXPECT_STREQ(chosen.title.c_str(), "A");
    where.view = nullptr;
    EXPECT_EQ(Show(), eUserCanceled) << "a menu needs a view";
}

} // namespace
