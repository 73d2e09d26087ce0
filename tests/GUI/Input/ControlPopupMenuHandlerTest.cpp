/*
 * Opens the pop-up menus of controls with scripted clicks and checks which state the choice leaves
 * in the parameter. The answers are queued on user before the click, because the menu is opened,
 * answered and closed within that click. An in_menu callback runs while the menu is open, and the
 * pick or dismissal queued after it ends the menu.
 */
#include "GUI/Input/ControlPopupMenuHandler.h"

#include "GUI/Controls/Popup.h"
#include "GUI/Controls/Toggle.h"
#include "Params/ParamExtensions.h"
#include "support/ControlsCase.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

// Sine names no state and gets 2, its index in this list with both separators counted, while Noise
// names 7. The entry with Separator="yes" is counted there but is not written back, so Sine is
// item 1 of the open menu.
const char kWaves[] = R"(<MenuItemList><MenuItem Separator="true"/><MenuItem Separator="yes"/>
    <MenuItem>Sine<Image Type="IdleBitmap" ResID="12"/></MenuItem><MenuItem State="7">Noise</MenuItem>
    </MenuItemList>)";

struct ControlPopupMenu : testing::Test, ControlsCase {
    ControlPopupMenu() { gui->ActivateWindow(view.view); }
    ~ControlPopupMenu() override { gui->Dispose(); }
    void Click(KEMouseButton button = eMouseButtonLeft) {
        gui->Press(150, 225, 1, button);
        gui->Release(150, 225);
    }

    TestView view;
    scripted_user user;
};

TEST_F(ControlPopupMenu, ItsItemsAreStates) {
    auto& popup = Add<CPopup_X>(kMode, {eRegisterPopUp}, kWaves);
    Click(eMouseButtonRight);
    EXPECT_TRUE(user.menus.empty()) << "it is for the left button";
    user.pick("Sine");
    Click();
    EXPECT_EQ(State(kMode), 2);
    user.in_menu("the check mark", [](platform::menu* menu) {
        platform::menu_item item;
        platform::read_item(menu, 1, item);
        EXPECT_TRUE(item.checked);
    });
    user.pick("Noise");
    Click();
    EXPECT_EQ(State(kMode), 7);
    user.dismiss_menu();
    Click();
    EXPECT_EQ(State(kMode), 7);
    // The state that Sine was given by its place is now written out, so reading this text again
    // keeps 2 although one entry fewer stands before it.
    EXPECT_EQ(Written(popup), R"(<Class><MenuItemList><MenuItem Separator="true"/><MenuItem State="2">Sine)"
                              R"(<Image ResID="12" Type="IdleBitmap"/></MenuItem><MenuItem State="7">Noise)"
                              "</MenuItem></MenuItemList></Class>");
}

TEST_F(ControlPopupMenu, AChoiceIsMadeOnce) {
    Add<CToggle_X>(kMode, {eRegisterPopUpRightButton}, kWaves);
    Add<CToggle_X>(kLevel, {eRegisterPopUpRightButton}, kWaves, {100, 100, 150, 200});
    user.pick("Noise");
    Click(eMouseButtonRight);
    ASSERT_EQ(State(kMode), 7);
    // State 3 belongs to neither item, so a choice applied a second time, old (7) or new (2),
    // would show.
    SetState(kMode, 3);
    gui->SetDrawableRect({0, 0, 300, 400});
    gui->Press(50, 50); // a rectangle around both
    gui->Move(190, 240);
    gui->Release(190, 240);
    ASSERT_TRUE(gui->IsMultipleControlsSelected());
    user.pick("Sine");
    gui->Press(150, 125, 1, eMouseButtonRight);
    gui->Release(150, 125);
    EXPECT_EQ(State(kLevel), 2);
    EXPECT_EQ(State(kMode), 3) << "the other menu was not open";
}

TEST_F(ControlPopupMenu, ThePressIsHeardBeforeItOpens) {
    // One press serves two parameters: it toggles kMode and opens the menu for kLevel. The host
    // must already have the toggled 1 when the menu opens, and the 5 set meanwhile must outlast
    // the rest of the click.
    gui->Register(Add<CToggle_X>(kMode, {eRegisterMouseDown}, kWaves), kLevel, {eRegisterPopUp});
    user.in_menu("automation", [&](platform::menu*) {
        EXPECT_EQ(instance.host.Word<float>(ProcessMemory::eCoefficients, kMode), 1);
        SetState(kMode, 5);
    });
    user.dismiss_menu();
    Click();
    EXPECT_EQ(State(kMode), 5);
    EXPECT_EQ(instance.host.Word<float>(ProcessMemory::eCoefficients, kMode), 5);
}

TEST_F(ControlPopupMenu, TheParameterMayNameAndDisableThem) {
    Add<CPopup_X>(kMode, {eRegisterPopUpRightButton}, "<PopulateMenuFromParameter/>")
        .SetControlFlag("PopupAppearOnMousePos", true);
    auto* extension = new KCParamExtensionMenu(instance.container);
    plugin.GetParam(kMode)->SetParamExtension(extension);
    // There are eleven states, 0 to 10, so item 10 is the last one and its title is the
    // parameter's own text for state 10.
    extension->SetMenuItemEnabledStates(std::vector<eMenuItemEnabledState>(11, eMenuItemDisabled));
    user.in_menu("a disabled item", [](platform::menu* menu) {
        platform::menu_item item;
        platform::read_item(menu, 10, item);
        EXPECT_TRUE(item.disabled);
    });
    user.dismiss_menu();
    Click(eMouseButtonRight);
    KCFixedString<127> text;
    plugin.TranslateParam(kMode, 10, text);
    ASSERT_EQ(user.menus[0].titles.size(), 11u);
    EXPECT_EQ(user.menus[0].titles[10], text.c_str());
}

TEST_F(ControlPopupMenu, ASkinMayReplaceTheMenuThatIsOpen) {
    auto& popup = Add<CPopup_X>(kMode, {eRegisterPopUp}, kWaves);
    user.in_menu("another skin", [&](platform::menu*) {
        // The new skin has an empty list, yet Noise must still give 7: the choice counts by the
        // items the menu was opened with.
        const XML::CXMLElement skin = XMLText::Element("<Class><MenuItemList/></Class>");
        popup.UpdateFromXMLWithAlgSelf(&skin, &plugin);
    });
    user.pick("Noise");
    Click();
    EXPECT_EQ(State(kMode), 7);
}

TEST_F(ControlPopupMenu, TheControlMayGoWhileItIsOpen) {
    // Made with new and not through Add, since DeleteControl destroys it while its own MouseDown
    // is still running. Nothing may touch popup after that call, so the test reads just the
    // parameter, which the late pick must leave at 0.
    auto* const popup = new CPopup_X(gui.get());
    popup->SetDrawableRect({200, 100, 250, 200});
    gui->Register(*popup, kMode, {eRegisterPopUp});
    gui->AddNewControl(popup, true);
    const XML::CXMLElement element = XMLText::Element((std::string("<Class>") + kWaves + "</Class>").c_str());
    popup->ReadFromXMLWithAlgSelf(&element, &plugin);
    user.in_menu("deleting the control", [&](platform::menu*) { gui->DeleteControl(popup, true); });
    user.pick("Noise");
    // MouseDown is called on the control directly, so the event has to be given its place and
    // button first.
    gui->event.SetMouseLocation({150, 225});
    gui->event.SetMouseButtonPressed(eMouseButtonLeft, true);
    bool hideCursor = false;
    const KCGUIEntryPoint entry(*gui);
    popup->MouseDown(&gui->event, nullptr, hideCursor);
    EXPECT_EQ(State(kMode), 0);
}

} // namespace
