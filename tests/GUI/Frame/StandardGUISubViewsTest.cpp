/*
 * Tests controls that are made from templates and shown or taken away in groups. A description
 * names sub views, each filled with numbered copies of a batch of templates, and a path of indexes
 * such as {0, 0} picks a sub view or one nested in it. The copies exist from the start; adding and
 * removing only decides whether they are in the window's order. The tests follow that order
 * through pages, skins, deletion and a drag that is under way.
 */
#include "GUI/Frame/StandardGUISubViews.h"

#include "support/TestGUI.h"

#include <gtest/gtest.h>

#include <utility>

namespace {

struct SubViewsGUI : X_CStandardGUI_SubViews {
    using X_CStandardGUI_SubViews::GetBatchIndex;
    using X_CStandardGUI_SubViews::X_CStandardGUI_SubViews;

    /// A step of a drag with the left button.
    void Mouse(int (KCStandardGUIMouse::*step)(PluginViewManager::KCEventData*), short x, short y) {
        // The left button counts as pressed in each step, also when the step is the one that lets
        // it go.
        PluginViewManager::KCEventData event;
        event.SetMouseLocation({x, y});
        event.SetMouseClickCount(PluginViewManager::eClickSingle);
        event.SetMouseButtonPressed(PluginViewManager::eMouseButtonLeft, true);
        (this->*step)(&event);
    }
};

/// Two bands of "Gain" and "Freq", with one more inside the first, beside the control "Out".
struct StandardGUISubViews : testing::Test {
    // The batch is used four times, and the nested sub view is numbered before the one around it:
    // Inner has copy 1, Bands 2 and 3, Other 4. Misspelt has no template and leaves an empty place
    // in each copy.
    TestGUI<SubViewsGUI> gui{"<Control_List>" + Boxes({"Out"}) + "</Control_List><Control_Template_List>" +
                                 Boxes({"Gain", "Freq"}) + R"(</Control_Template_List><SubViewRect_List>
        <SubViewRect Name="Bands"><Rect left="10" top="20" width="200" height="100"/>
          <Alignment horizontal="left"/><Control_Template_Batch_Data Name="Band" Num="2"/><SubViewRect_List>
            <SubViewRect Name="Inner"><Control_Template_Batch_Data Name="Band" Num="1"/></SubViewRect>
          </SubViewRect_List></SubViewRect>
        <SubViewRect Name="Other"><Control_Template_Batch_Data Name="Band" Num="1"/></SubViewRect>
      </SubViewRect_List><Control_Template_Batch_List>
        <Control_Template_Batch Name="Band" width="50" height="30"><Control_Template_Data Name="Gain"/>
          <Control_Template_Data Name="Misspelt"/><Control_Template_Data Name="Freq" HorizontalMove="25"/>
        </Control_Template_Batch></Control_Template_Batch_List>)",
                             "", R"(<Skins><Skin Name="Dark" FatherName="Default"/></Skins>)"};
};

TEST_F(StandardGUISubViews, ShowWhatWasAdded) {
    EXPECT_EQ(gui.Order(), "Out ");
    // Adding what is already there succeeds and changes nothing, so the second round finds the
    // same order.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(gui->AddSubViewControls({0}), 0);
        EXPECT_EQ(gui.Order(), "Out Gain 2 Freq 2 Gain 3 Freq 3 Gain 1 Freq 1 ");
    }
    EXPECT_EQ(gui->ReplaceSubView({0}, {0}), 0);
    // Copy 1 goes as well, since replacing Bands takes out the Inner that is nested in it.
    EXPECT_EQ(gui->ReplaceSubView({0}, {1}), 0);
    EXPECT_EQ(gui.Order(), "Out Gain 4 Freq 4 ");
    gui->AddSubViewControls({0, 0});
    // Inner has no eighth child, so the path is refused and the order stays as it was.
    EXPECT_EQ(gui->AddSubViewControls({0, 7}), -19);
    gui->RemoveSubViewControls({1}); // only its own, wherever they are
    EXPECT_EQ(gui.Order(), "Out Gain 1 Freq 1 ");
    // An empty path stands for all sub views.
    gui->RemoveSubViewControls({});
    EXPECT_EQ(gui.Order(), "Out ");
}

TEST(StandardGUISubViewsPages, WhatIsAddedFollowsThePage) {
    const TestGUI<SubViewsGUI> gui(
        R"(<Control_Template_List><cCONTROLLER Name="Gain" Page="2"><Class Type="Box"/>
        </cCONTROLLER></Control_Template_List><SubViewRect_List><SubViewRect><Rect width="200" height="50"/>
        <Control_Template_Batch_Data Name="Band" Num="1"/></SubViewRect></SubViewRect_List>
        <Control_Template_Batch_List><Control_Template_Batch Name="Band" width="50" height="30">
        <Control_Template_Data Name="Gain"/></Control_Template_Batch></Control_Template_Batch_List>)");
    const auto add = [&](int page) {
        // Emptying the window first makes each call add the control anew, which is when the page
        // has to be applied. Page 0 means that none is chosen.
        gui->RemoveSubViewControls({});
        if (page != 0) gui->SwitchPages(page);
        gui->AddSubViewControls({0});
        return !gui.Box("Gain 1")->IsHidden(true);
    };
    EXPECT_TRUE(add(0)) << "until a page is chosen all are shown";
    EXPECT_FALSE(add(1));
    EXPECT_TRUE(add(2));
    // The control's own flag outlasts the page: it belongs to page 2 and stays hidden there all
    // the same.
    gui.Box("Gain 1")->SetControlFlag("Hidden", true);
    EXPECT_FALSE(add(2));
}

TEST(StandardGUISubViewsHand, HoldsOnlyWhatIsThere) {
    const auto box = [](const char* name) {
        return std::string("<cCONTROLLER Name='") + name +
               "'><Class Type='Box'/><ControlRect width='50' height='50'/><MaxSelection>3</MaxSelection>"
               "</cCONTROLLER>";
    };
    // Own covers x from 0 to 50 and Gain 1 from 100 to 150, so the presses at 10 and 110 below hit
    // one each.
    const TestGUI<SubViewsGUI> gui(
        "<Control_List>" + box("Own") + "</Control_List><Control_Template_List>" + box("Gain") +
        R"(</Control_Template_List><SubViewRect_List><SubViewRect><Rect left="100" width="100" height="50"/>
        <Alignment horizontal="left"/><Control_Template_Batch_Data Name="Band" Num="1"/></SubViewRect>
        </SubViewRect_List><Control_Template_Batch_List><Control_Template_Batch Name="Band" width="50"
        height="50"><Control_Template_Data Name="Gain"/></Control_Template_Batch></Control_Template_Batch_List>)");
    TestControl &own = *gui.Box("Own"), &gain = *gui.Box("Gain 1");
    // Reading the log empties it, so each check sees just what came since the last one.
    const auto heard = [](TestControl& control) { return std::exchange(control.log, {}); };
    gui->AddSubViewControls({0});
    // The control has to be under the mouse as well as pressed, for its removal to tell it both
    // "out" and "release".
    gain.SetMouseOver(true);
    gui->Mouse(&KCStandardGUIMouse::DoMouseDownBase, 110, 10);
    heard(gain);
    gui->RemoveSubViewControls({0});
    EXPECT_EQ(heard(gain), "out release ");
    // Coming back does not give it the hand again: the rest of the drag passes it by, and it is no
    // longer selected.
    gui->AddSubViewControls({0});
    gui->Mouse(&KCStandardGUIMouse::DoMouseMoveBase, 110, 20);
    gui->Mouse(&KCStandardGUIMouse::DoMouseUpBase, 110, 20);
    EXPECT_EQ(heard(gain), "");
    EXPECT_TRUE(gui->GetSelectedControllerList().empty());

    gui->Mouse(&KCStandardGUIMouse::DoMouseDownBase, 10, 10);
    heard(own);
    // The first round removes the other control and the second adds it again, neither of which may
    // break off the drag of Own. The y changes each time, from 10 to 20 to 30, so that there is a
    // movement to hear.
    for (const bool add : {false, true}) {
        add ? gui->AddSubViewControls({0}) : gui->RemoveSubViewControls({0});
        gui->Mouse(&KCStandardGUIMouse::DoMouseMoveBase, 10, add ? 30 : 20);
        EXPECT_EQ(heard(own), "drag ") << add;
    }
    gui->Mouse(&KCStandardGUIMouse::DoMouseUpBase, 10, 30);

    // Tab passes over what is away.
    for (const ENeighbors direction : {eNextHorizontal, ePreviousHorizontal}) {
        own.SetNeighbor(direction, &gain);
        gain.SetNeighbor(direction, &own);
    }
    gui->SelectControl(0);
    EXPECT_EQ(own.FindNextHighestSelectable(eNextHorizontal), &gain);
    // With Gain 1 away, the search goes on through its neighbour and ends at Own again.
    gui->RemoveSubViewControls({0});
    EXPECT_EQ(own.FindNextHighestSelectable(eNextHorizontal), &own);
}

TEST_F(StandardGUISubViews, StayThroughAChangeOfTheSkin) {
    gui->AddSubViewControls({1});
    // The new skin must show the sub view that was added, and going back to Default must not
    // revive it after its removal.
    gui->UpdateSkin("Dark");
    EXPECT_EQ(gui.Order(), "Out Gain 4 Freq 4 ");
    gui->RemoveSubViewControls({1});
    gui->UpdateSkin("Default");
    EXPECT_EQ(gui.Order(), "Out ");
}

TEST_F(StandardGUISubViews, AreFoundByNameNumberAndPlace) {
    // Nothing has been added yet, and still the copies are found by name; there are four, so no
    // Gain 5.
    EXPECT_TRUE(gui->HasControl(KCFixedString<63>("Freq 3")));
    EXPECT_FALSE(gui->HasControl(KCFixedString<63>("Gain 5")));
    EXPECT_EQ(gui->GetNumGUIControllers(), 1u + 4 * 3); // placeholders count
    const char* expected[] = {"Out", "Gain 1", nullptr, "Freq 1", "Gain 2", nullptr, "Freq 2"};
    for (int i = 0; i < 7; ++i) {
        const KCGUIControl* control = gui->GetControlPtrControlIndex(i);
        EXPECT_STREQ(control ? control->GetName().c_str() : nullptr, expected[i]);
    }
    // The second batch of Bands is copy 3 and its third place is Freq, counted with the empty one
    // between.
    EXPECT_EQ(gui->GetSubViewControlPtr(1, 2, {0}), gui->GetControlPtrByName("Freq 3"));
    EXPECT_EQ(gui->GetSubViewControlPtr(1, 2, {5}), nullptr);
    EXPECT_EQ(gui->SetControlHighlightInfo(1u, true, true), 0);
    // Number 2 is the empty place that Misspelt left, so there is no control to highlight.
    EXPECT_EQ(gui->SetControlHighlightInfo(2u, true, true), -5016);
    unsigned column, row;
    // Bands starts at 10, 20 with cells of 50 by 30: 65 - 10 = 55 falls in column 1, and 30 - 20 =
    // 10 in row 0.
    EXPECT_EQ(gui->GetBatchIndex({0}, 65, 30, column, row), 0);
    EXPECT_EQ(column, 1u);
    EXPECT_EQ(row, 0u);
    EXPECT_EQ(gui->GetBatchIndex({0}, 5, 30, column, row), 0);
    // A point left of the sub view gives -1, which the unsigned column holds as its largest value.
    EXPECT_EQ(column, unsigned(-1));
    EXPECT_EQ(gui->GetBatchIndex({9}, 5, 30, column, row), -19);
}

TEST_F(StandardGUISubViews, PutTheirControlsInRows) {
    const struct {
        const char* name;
        // The second batch starts one width further on, 10 + 50 = 60, and Freq sits 25 to the
        // right of its Gain.
        KCPoint2D<short> place;
    } cases[] = {{"Gain 2", {10, 20}}, {"Freq 2", {35, 20}}, {"Gain 3", {60, 20}}, {"Freq 3", {85, 20}}};
    for (const auto& [name, place] : cases)
        EXPECT_EQ(gui.Box(name)->GetDrawableRect().TopLeft(), place) << name;
}

TEST_F(StandardGUISubViews, LoseADeletedControl) {
    gui->AddSubViewControls({1});
    gui->DeleteControl(gui.Box("Gain 4"), true);
    EXPECT_EQ(gui->GetControlPtrByName("Gain 4"), nullptr);
    gui->RemoveSubViewControls({1});
    // Adding the sub view again must skip the deleted control and not bring it back.
    gui->AddSubViewControls({1});
    EXPECT_EQ(gui.Order(), "Out Freq 4 ");
}

} // namespace
