/*
 * Checks that choosing a tab shows the controls of its page and hides those of the other pages.
 * The tabs share one parameter, and each has a fixed state in it; a change of that parameter,
 * followed by an idle call, makes the tabs swap their pages and pictures. Helpers build the GUI's
 * XML from short pieces, and the tests compare the names of the controls that aren't hidden. Other
 * ways to show or hide a control, such as groups, GUI pages, disabling and skins, must agree with
 * the chosen tab.
 */
#include "GUI/Controls/Tab.h"

#include "Params/ControlGroups.h"
#include "support/StreamRecords.h"
#include "support/TestGUI.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

// Four states, 0 to 3. Tests use fewer tabs, so some states belong to no tab.
const char* const kParams = R"(<Params><Parameter Name="Page"><Scale><ScaleType>toggle</ScaleType>
    <Resolution>4</Resolution></Scale></Parameter></Params>)";

std::string Control(const std::string& name, const std::string& description) {
    return "<cCONTROLLER Name='" + name + "'>" + description + "</cCONTROLLER>";
}
/// 100 by 50, from the left to the right. Its images are 10 times its state, and one more while it is chosen.
std::string Tab(int state, const std::string& page, const std::string& flags = "") {
    // The number is used for the name, the left edge in hundreds, the image numbers and the fixed
    // state. Tab 2 thus begins at 200 and has images 20 and 21.
    const std::string number = std::to_string(state);
    return Control("Tab" + number,
                   "<ControlRect left='" + number + "00' top='0' width='100' height='50'/>" + flags +
                       "<MaxSelection>3</MaxSelection><Class Type='Tab' TabGroup='Main'>" + page +
                       "<Image Type='Released' ResID='" + number + "0'/><Image Type='Pushed' ResID='" +
                       number + "1'/><Image Type='Other' ResID='99'/></Class><ParameterList>" +
                       "<Param Name='Page' UpdateGraphics='true'><RegisterType>MouseDown</RegisterType>" +
                       "<RegisterType State='" + number +
                       "'>FixedState</RegisterType></Param></ParameterList>");
}
std::string Page(std::initializer_list<const char*> controls) {
    std::string page;
    for (const char* control : controls) page += std::string("<Control Name='") + control + "'/>";
    return page;
}

struct TabCase : TestGUI<> {
    explicit TabCase(const std::string& controls, const std::string& skins = "")
        : TestGUI("<Control_List>" + controls + "</Control_List>", kParams, skins) {
        // The first page is brought up by an idle call, so tests start with the page of state 0 in
        // place.
        Idle();
    }
    void Idle() { instance.plugin->DoIdle(1); }
    void Choose(int page) {
        // The change comes as a chain of buffers that must be executed. Then the parameter is
        // marked for an update, and the idle call passes it on to the tabs.
        KTBuffers* chain = instance.plugin->UpdateParamState(0, page, false);
        Get()->ExecuteAndDisposeBuffer(chain);
        instance.plugin->SetParamToUpdateFlag(0, 3);
        Idle();
    }
    /// What isn't hidden, in control order.
    std::string Visible() const {
        std::string names;
        Get()->DoOnAllControls([&](KCGUIControl* control) {
            if (!control->IsHidden(true)) names += control->GetName().c_str() + std::string(" ");
        });
        return names;
    }
    int Image(const char* tab) const {
        kvGS::KCGraphicStreamBinaryWriter writer;
        Get()->GetControlPtrByName(tab)->GetDrawInstructions(writer);
        // Takes the first record as the image, so a tab must draw nothing before it.
        return StreamRecords(writer).As<kvGS::SGSDrawImage>(0).ResID;
    }
};

TEST(Tab, ShowsItsPageInPlaceOfTheOthers) {
    const std::string grouped = "<Class Type='Box'/><Group Name='Lamps'/>";
    // "Lost" exists neither as a group nor as a control, and both kinds of unknown name must do no
    // harm.
    TabCase gui(Tab(0, Page({"A", "Both"}) + "<Group Name='Lamps'/><Group Name='Lost'/>") +
                Tab(1, Page({"B", "Both", "Off", "Lost"})) + Boxes({"A", "B", "Both"}) +
                Control("Lamp", grouped) + Control("Off", "<Class Type='Box'/><Flags><Hidden/></Flags>"));
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 A Both Lamp ");
    EXPECT_EQ(gui.Image("Tab0"), 1);
    EXPECT_EQ(gui.Image("Tab1"), 10);
    gui.Choose(1);
    // "Both" is on the old page and on the new one and has to stay visible. "Off" is on the new
    // page, but its own Hidden flag still holds.
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 B Both ");
    EXPECT_EQ(gui.Image("Tab0"), 0);
    EXPECT_EQ(gui.Image("Tab1"), 11);
    // The last page stays up, though its tab no longer looks chosen.
    gui.Choose(3); // no tab's
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 B Both ");
    EXPECT_EQ(gui.Image("Tab1"), 10);

    XML::CXMLElement written("Class");
    gui->GetControlPtrByName("Tab1")->WriteToXMLWithAlgSelf(&written, gui.instance.plugin.get());
    // A name that matched no control isn't written back.
    EXPECT_EQ(XMLText::Text(written).find("Lost"), std::string::npos);
    EXPECT_NE(XMLText::Text(written).find("Both"), std::string::npos);
}

/// A page may have its tab, and others: showing them must not ask for the page again.
TEST(Tab, APageMayHoldItsTabs) {
    TabCase gui(Tab(0, Page({"A", "Tab0", "Tab1"})) + Tab(1, Page({"B", "Tab0", "Tab1"})) +
                Boxes({"A", "B"}));
    gui.Choose(1);
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 B ");
    kvGS::KCGraphicStreamBinaryWriter writer;
    // All drawing is finished first. A tab that asked for its page again because it was shown
    // itself would bring a new request in the idle call.
    gui->EnableNoAlwaysDraw(true);
    while (gui->NeedToRedrawGUI()) gui->GetDrawInstructions(writer);
    gui.Idle();
    EXPECT_FALSE(gui->NeedToRedrawGUI());
}

TEST(Tab, AClickChoosesIt) {
    TabCase gui(Tab(0, "") + Tab(2, ""));
    PluginViewManager::KCEventData event;
    // Within the second tab of the list, whose fixed state is 2. The click must give that state
    // and not the tab's position, which would be 1.
    event.SetMouseLocation({250, 25});
    event.SetMouseDownLocation({250, 25});
    event.SetMouseClickCount(PluginViewManager::eClickSingle);
    event.SetMouseButtonPressed(PluginViewManager::eMouseButtonLeft, true);
    gui->DoMouseDownBase(&event);
    gui->DoMouseUpBase(&event);
    EXPECT_EQ(gui.instance.plugin->GetParamState(0), 2);
}

TEST(Tab, AHiddenTabMayHideItsPage) {
    const char* const flags = "<Group Name='Tabs'/><Flags><HideChildrenWhenTabHidden/></Flags>";
    TabCase gui(Tab(0, Page({"A"}), flags) +
                Tab(1, Page({"B"}) + "<ViewRect top='0' left='0' bottom='80' right='90'/>", flags) +
                Boxes({"A", "B"}));
    // With the flag, a page is hidden along with its tab, and choosing another tab meanwhile shows
    // nothing.
    gui->GroupHide("Tabs");
    gui.Choose(1);
    EXPECT_EQ(gui.Visible(), "");
    // The size given by the tab's ViewRect, 90 wide and 80 high, applies even while the tab is
    // hidden.
    EXPECT_EQ(gui->GetDrawableRect(), KURect<short>(0, 0, 80, 90));
    gui->GroupShow("Tabs");
    // The choice made while they were hidden counts: the page of tab 1 comes up, not that of tab
    // 0.
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 B ");
}

TEST(Tab, OnlyATabShowsItsPage) {
    TabCase gui(Tab(0, Page({"A", "Both"})) + Tab(1, Page({"B", "Both"})) + Boxes({"A", "Both"}) +
                Control("B", "<Class Type='Box'/><Flags><HideWhenDisabled/></Flags>"));
    KCGUIControl* const control = gui->GetControlPtrByName("B");
    // HideWhenDisabled hides the control here and would show it again when it is enabled. As its
    // tab isn't chosen, it must stay hidden, and a change of the GUI's page must not show it
    // either.
    control->SetDisabled();
    control->ClearDisabled();
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 A Both ");
    gui->SwitchPages(1);
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 A Both ");

    // The other way round: its tab is chosen while it is disabled, so it has to wait, and it
    // appears as soon as it is enabled.
    control->SetDisabled();
    gui.Choose(1);
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 Both ");
    control->ClearDisabled();
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 Both B ");
}

TEST(Tab, FollowsASkin) {
    TabCase gui(Tab(0, Page({"A"})) + Control("Tab1", "<Class Type='Box'/>") + Boxes({"A", "B"}),
                "<Skins><Skin Name='Dark' FatherName='Default'><Control_List>" + Tab(1, Page({"B"})) +
                    "</Control_List></Skin></Skins>");
    // The skin turns the plain box "Tab1" into a tab that has "B" on its page. "B" belonged to no
    // page before and must now be hidden, since state 0 is still chosen.
    gui->UpdateSkin("Dark");
    gui.Idle();
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 A ");
    gui.Choose(1);
    EXPECT_EQ(gui.Visible(), "Tab0 Tab1 B ");
}

} // namespace
