/*
 * Drives pop-up controls with simulated mouse and touch input while a scripted user answers the
 * platform menu. The tests put a control on a parameter, attach a menu extension to that parameter
 * and queue the user's answer before the click, because the answer has to be waiting when the menu
 * opens. What was chosen is then read from the parameter's state, from the extension and from the
 * images drawn.
 */
#include "GUI/Controls/DynamicPopup.h"

#include "GUI/ControlBase/StaticText.h"
#include "Params/ParamExtensions.h"
#include "PluginView/Menus/Menu.h"
#include "support/ControlsCase.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

KSMenu* MakeMenu() {
    KSMenu* menu = nullptr;
    CreatePopupMenu(KCMenuCreationOptions(), menu);
    for (const char* title : {"A", "B", "C"}) {
        KCMenuItemInfo item;
        item.title = title;
        AddMenuItem(menu, item);
    }
    return menu;
}

struct Menu : KCParamExtensionMenu {
    using KCParamExtensionMenu::KCParamExtensionMenu;
    // A copy has to be of this type too, or it would lose the items that PrepareMenu supplies.
    KCParamExtension* CreateCopy() const override { return new Menu(*this); }
    void PrepareMenu(KCEventData*) override { GetKCMenuRef() = MakeMenu(); }
};

// The view is a member, so it exists before the constructor's body hands it to the window and is
// still there when the destructor's body deactivates it.
struct DynamicPopup : testing::Test, ControlsCase {
    DynamicPopup() { gui->ActivateWindow(view.view); }
    ~DynamicPopup() override { gui->DeactivateWindow(); }

    // The data is made by the extension, stored in the parameter and then read back from it, so
    // that the menu works on what the parameter holds.
    Menu& AddMenu(size_t param) {
        auto* menu = new Menu(instance.container);
        plugin.GetParam(param)->SetParamExtension(menu);
        plugin.GetParam(param)->SetParamExtensionData(eSetupA, menu->CreateData());
        menu->SetDataPtr(plugin.GetParam(param)->GetParamExtensionData(eSetupA));
        return *menu;
    }
    // The point is the middle of a control that spans 100 to 200 across and 200 to 250 down.
    void Click(KEMouseButton button = eMouseButtonLeft) {
        gui->Press(150, 225, 1, button);
        gui->Release(150, 225);
    }

    TestView view;
};

TEST_F(DynamicPopup, TheChosenItemIsTheState) {
    auto& popup = Add<KCDynamicPopup>(
        kMode, {eRegisterPopUp}, R"(<Image Type="Pushed" ResID="7"/><Image Type="Released" ResID="8"/>)");
    Click(); // the parameter has no menu
    const Menu& menu = AddMenu(kMode);
    scripted_user user;
    // Image 7 can be seen only from inside the open menu, since the control is back at image 8
    // once the click has returned.
    user.in_menu("the picture", [&](platform::menu*) { EXPECT_EQ(Images(popup), "7 "); }).pick("C");
    Click();
    EXPECT_EQ(State(kMode), 2);
    EXPECT_EQ(menu.GetCurrentState(), 2);
    EXPECT_EQ(Images(popup), "8 ");
    // A dismissed menu leaves the parameter at 2, while the extension reports -1 for no choice.
    user.dismiss_menu();
    Click();
    EXPECT_EQ(State(kMode), 2);
    EXPECT_EQ(menu.GetCurrentState(), -1);
    // The control is registered for the plain pop-up only, so the right button adds no third menu
    // to the two that the left clicks opened.
    Click(eMouseButtonRight);
    ASSERT_EQ(user.menus.size(), 2u);
    EXPECT_EQ(user.menus[0].titles, (std::vector<std::string>{"A", "B", "C"}));
}

TEST_F(DynamicPopup, ATapOpensTheMenuOnce) {
    auto& popup = Add<KCDynamicPopup>(kMode, {eRegisterPopUp});
    AddMenu(kMode);
    scripted_user user;
    user.pick("B");
    gui->event.SetMouseLocation({150, 225});
    gui->event.SetMouseButtonPressed(eMouseButtonLeft, true);
    bool hideCursor = false;
    EXPECT_EQ(popup.TouchDown(&gui->event, nullptr, hideCursor), nullptr);
    Send(popup.TouchUp(&gui->event));
    popup.Release();
    Click(); // the mouse follows
    EXPECT_EQ(State(kMode), 1);
}

TEST_F(DynamicPopup, TheControlMayGoWhileItsMenuIsOpen) {
    auto* const popup = new KCDynamicPopup(gui.get());
    popup->SetDrawableRect({200, 100, 250, 200});
    gui->Register(*popup, kMode, {eRegisterPopUp});
    gui->AddNewControl(popup, true);
    const Menu& menu = AddMenu(kMode);
    scripted_user user;
    // The control goes away in the middle of its own MouseDown, so popup must not be touched after
    // that call.
    user.in_menu("deleting the control", [&](platform::menu*) { gui->DeleteControl(popup, true); });
    user.pick("C");
    gui->event.SetMouseLocation({150, 225});
    gui->event.SetMouseButtonPressed(eMouseButtonLeft, true);
    bool hideCursor = false;
    const KCGUIEntryPoint entry(*gui);
    EXPECT_EQ(popup->MouseDown(&gui->event, nullptr, hideCursor), nullptr);
    // The choice of C, index 2, got as far as the extension. The parameter stays at 0, because
    // MouseDown returned no buffer that could carry the choice on.
    EXPECT_EQ(State(kMode), 0);
    EXPECT_EQ(menu.GetCurrentState(), 2);
}

TEST_F(DynamicPopup, ShowsAndTurnsWhatIsModulated) {
    KSModSourceTable table;
    table.count = 2;
    table.sources[0].color = {1, 2, 3, 255};
    std::strcpy(table.sources[0].label, "LFO");
    plugin.modSources = &table;
    auto& popup = Add<KCDynamicPopupModSource>(kLevel, {eRegisterMouseVertical});
    gui->Register(popup, kMode, {eRegisterPopUpRightButton});
    auto* label = new KCStaticText(instance.container);
    label->SetDrawableRect({200, 100, 210, 200});
    // Index 1 is the registration for kMode, as Add registered kLevel first.
    popup.GetParamRegDataVec()[1].SetLabelWin(label);
    popup.FinishCreate();
    AddMenu(kMode);

    scripted_user user;
    // State 0 stands for no source, and 3 and 10 lie beyond the two sources in the table. The
    // dismissal is queued so that a menu opened by the press ends without a choice.
    for (const double none : {0, 3, 10}) {
        SetState(kMode, none);
        EXPECT_FALSE(popup.IsModSourceConnected()) << none;
        user.dismiss_menu();
        gui->Press(150, 240);
        gui->Move(150, 220);
        gui->Release(150, 220);
        EXPECT_EQ(State(kLevel), 0) << none;
    }
    // State 1 is the first source, sources[0]. Now the same drag of 20 pixels moves the level by
    // 40.
    SetState(kMode, 1);
    gui->Press(150, 240);
    gui->Move(150, 220);
    gui->Release(150, 220);
    EXPECT_EQ(State(kLevel), 40);
    // Called for the drawing alone, before the label's text and colour are read.
    Images(popup);
    EXPECT_STREQ(label->GetText().c_str(), "LFO");
    EXPECT_EQ(label->GetTextColor(), table.sources[0].color);
    user.pick("A");
    Click(eMouseButtonRight);
    EXPECT_EQ(State(kMode), 0);
}

} // namespace
