/*
 * Follows the selection levels of three controls and of the GUI itself through clicks, drags over
 * empty space, deletions and calls by index. Level 3 marks the one that leads, 2 those selected
 * along with it and 0 the rest; the GUI holds 3 itself when no control is selected. The controls
 * lie side by side, 20 wide, so the x of a point tells which one is meant. The last test closes
 * the window from the host's callback while a text field is being left.
 */
#include "GUI/Input/StandardGUISelection.h"

#include "support/InputGUI.h"
#include "support/TestGUI.h"

#include <gtest/gtest.h>

namespace {

struct StandardGUISelection : testing::Test {
    TestInstance instance;
    InputGUI gui{instance};
    TestControl &a = gui.Add("A", {0, 0, 20, 20}), &b = gui.Add("B", {0, 20, 20, 40}),
                &c = gui.Add("C", {0, 40, 20, 60});
    // The order is A, B, C, GUI: {3, 2, 0, 0} reads as A leading and B selected with it.
    std::vector<int> Levels() const {
        return {a.GetSelection(), b.GetSelection(), c.GetSelection(), gui.GetSelection()};
    }
    using Is = std::vector<int>;
};

TEST_F(StandardGUISelection, AControlIsSelectedByItsIndex) {
    gui.SelectControl(1);
    gui.PrepareCurrSelectedList();
    EXPECT_EQ(Levels(), (Is{0, 3, 0, 0}));
    EXPECT_EQ(gui.Active(), "B");
    EXPECT_TRUE(gui.IsControlSelected("B"));
    EXPECT_FALSE(gui.IsControlSelected(nullptr));
    // Valid indices are 0 to 2. Index 3 is refused with 0, and the selection stays as it was.
    EXPECT_EQ(gui.SelectControl(3), 0);
    EXPECT_EQ(gui.Active(), "B");
    gui.DeSelectAllControls();
    EXPECT_EQ(Levels(), (Is{0, 0, 0, 3}));
    EXPECT_TRUE(gui.GetSelectedControllerList().empty());
}

TEST_F(StandardGUISelection, HiddenControlsAreOutOfReach) {
    gui.SelectControl(1);
    b.CDrawable::Hide();
    gui.PrepareCurrSelectedList();
    EXPECT_FALSE(gui.IsControlSelected("B"));
}

TEST_F(StandardGUISelection, TheNextOneLeadsWhenOneIsDeletedOrDisabled) {
    gui.Click(10, 10);
    gui.event.SetKeyModifier(eModifierShift, true);
    gui.Click(30, 10);
    // The rest makes sense only from this state, so the test stops here if it isn't reached.
    ASSERT_EQ(Levels(), (Is{3, 2, 0, 0}));
    gui.ForgetControl(&a);
    EXPECT_EQ(gui.Active(), "B");
    EXPECT_FALSE(gui.IsThisYours(&a));

    gui.DeSelectControl(&b);
    // With a maximum of 0, B can't be selected any more. As no control is left to lead, the level
    // 3 goes back to the GUI.
    b.SetMinMax(0, 0);
    EXPECT_EQ(gui.Active(), "");
    EXPECT_EQ(gui.GetSelection(), 3);
    gui.Click(50, 10); // still with Shift
    EXPECT_EQ(gui.Active(), "C");
}

TEST_F(StandardGUISelection, AClickWithShiftTakesTheLeadingOneOut) {
    // A and C form a ring without B, so the lead must pass to B by its being selected and not by
    // neighbours.
    a.SetNeighbor(eNextHorizontal, &c); // Tab never comes to B
    c.SetNeighbor(eNextHorizontal, &a);
    gui.Click(10, 10);
    gui.event.SetKeyModifier(eModifierShift, true);
    gui.Click(30, 10);
    gui.Click(10, 10);
    EXPECT_EQ(Levels(), (Is{0, 3, 0, 0}));
    EXPECT_EQ(gui.Active(), "B");
    // Shift is still set, so this takes out B, the last one selected, and the next click starts
    // anew with C.
    gui.Click(30, 10);
    gui.Click(50, 10);
    EXPECT_EQ(gui.Active(), "C");
}

TEST_F(StandardGUISelection, ADragOverEmptySpaceSelectsWhatItTouches) {
    gui.SetDrawableRect({0, 0, 100, 100});
    // Begins on empty space, as C ends at x 60. A control is selected when the rectangle from here
    // to the pointer touches it: at x 50 only C, at 5 all three, with C keeping the lead.
    gui.Press(70, 50);
    gui.Move(50, 10);
    EXPECT_EQ(Levels(), (Is{0, 0, 3, 0}));
    gui.Move(5, 10);
    EXPECT_EQ(Levels(), (Is{2, 2, 3, 0}));
    gui.Move(500, 10); // outside nothing changes
    EXPECT_EQ(Levels(), (Is{2, 2, 3, 0}));
    gui.Move(30, 10);
    EXPECT_EQ(Levels(), (Is{0, 2, 3, 0}));
    // The rectangle has shrunk to one pixel, from 69 to 70, and touches nothing, so the GUI gets
    // its level 3 back.
    gui.Move(69, 49);
    EXPECT_EQ(Levels(), (Is{0, 0, 0, 3}));
    gui.Move(30, 10);
    gui.Release(30, 10);
    EXPECT_TRUE(gui.IsMultipleControlsSelected());
    // The last growth started from an empty selection and touched B and C together; the first of
    // them leads.
    EXPECT_EQ(gui.Active(), "B");
    EXPECT_EQ(a.log + b.log + c.log, ""); // no gesture reached them
}

TEST_F(StandardGUISelection, OneOfTheTouchedControlsAlwaysLeads) {
    gui.SetDrawableRect({0, 0, 100, 100});
    gui.Press(40, 50);
    gui.Move(59, 10);
    // The rectangle now spans 5 to 40: C, which led, drops out in the same move that brings in A
    // and B, and A takes the lead.
    gui.Move(5, 10); // from C to the others at once
    EXPECT_EQ(Levels(), (Is{3, 2, 0, 0}));
    gui.Move(25, 10);
    EXPECT_EQ(Levels(), (Is{0, 3, 0, 0}));
    gui.Release(25, 10);
    EXPECT_EQ(gui.Active(), "B");

    gui.event.SetKeyModifier(eModifierShift, true);
    gui.Press(70, 50);
    // With Shift the earlier selection counts as well, so B goes on leading and A and C join with
    // level 2.
    gui.Move(5, 10); // adds the others
    EXPECT_EQ(Levels(), (Is{2, 3, 2, 0}));
}

TEST(StandardGUI, TheHostMayCloseTheWindowWhenAFieldIsLeft) {
    using KTLeave = void (*)(CStandardGUI_X&);
    constexpr KTLeave kWays[] = {[](CStandardGUI_X& gui) { gui.SelectControl(1); },
                                 [](CStandardGUI_X& gui) { gui.DeSelectAllControls(); },
                                 [](CStandardGUI_X& gui) { gui.GoHome(true); },
                                 [](CStandardGUI_X& gui) { gui.ResetSelectedList(); },
                                 [](CStandardGUI_X& gui) { gui.SetAssignMode(true); },
                                 [](CStandardGUI_X& gui) { gui.AddNewControl(new TestControl(&gui), true); },
                                 [](CStandardGUI_X& gui) { gui.GetControlPtrByIndex(0)->SetDisabled(); },
                                 [](CStandardGUI_X& gui) {
                                     ETranslateTextRetType result = eTextNotTranslated;
                                     gui.SetControllerValueFromText(0, KCFixedString<7>("7"), result);
                                 }};
    // The reference matters: the message below subtracts the array's start from the address of the
    // element to tell which way failed. A copy would have another address.
    for (const KTLeave& leave : kWays) {
        TestGUI gui(
            "<cCONTROLLER Name='Time'><Class Type='MFTextKnob'/><Flags><Automatable/></Flags>"
            "<MaxSelection>3</MaxSelection><ParameterList><Param Name='Time'><TextWin Type='Value'/>"
            "</Param></ParameterList></cCONTROLLER>" +
                Boxes({"Other"}),
            "<Params><Parameter Name='Time'><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum>"
            "</Scale><DisplayFunction>DisplayFloat0</DisplayFunction></Parameter></Params>");
        TestPlugin& plugin = *gui.instance.plugin;
        plugin.DoIdle(3);
        gui->SelectControl(0);
        PluginViewManager::KCEventData key;
        // Typing leaves an unfinished entry in the field. Leaving the field hands the value to the
        // host, and the host's answer is to close the window.
        key.SetKeyChar('6');
        bool handled = false;
        gui->DoKey(&key, handled);
        plugin.SetAutomationRefCons(0, 1, 1);
        gui.instance.host.onOther = [&](const FakeHost::Entry&) { plugin.DisposeAdditionalGUIs(); };
        // The reference is dead once this returns, so the check below asks for the pointer anew.
        leave(*gui.Get());
        EXPECT_EQ(gui.Get(), nullptr) << "way " << &leave - kWays;
    }
}

} // namespace
