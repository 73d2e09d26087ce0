/*
 * Sends key codes to a GUI with two neighbouring controls and checks who gets them. Ordinary keys
 * go to the selected control, while Escape and Tab change the selection itself. Key returns
 * whether the GUI used the key; false leaves it to the host. Heard empties the log it returns, so
 * a bare call throws away what a click has written.
 */
#include "GUI/Input/StandardGUIKeys.h"

#include "support/InputGUI.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

struct StandardGUIKeys : testing::Test {
    TestInstance instance;
    InputGUI gui{instance};
    TestControl &a = gui.Add("A", {0, 0, 20, 20}), &b = gui.Add("B", {0, 20, 20, 40});
};

TEST_F(StandardGUIKeys, ReachTheSelectedControls) {
    EXPECT_FALSE(gui.Key(eKeyCodeUp));
    gui.Click(10, 10);
    Heard(a);
    gui.Key(eKeyCodeUp);
    EXPECT_EQ(Heard(a), "key ");
    EXPECT_EQ(Heard(b), "");
    a.SetControlFlag("IgnoreKeyboard", true);
    gui.Key(eKeyCodeUp);
    EXPECT_EQ(Heard(a), "");
}

TEST_F(StandardGUIKeys, EscapeEndsTheSelection) {
    EXPECT_FALSE(gui.Key(eKeyCodeEscape)); // the host's
    gui.Click(10, 10);
    EXPECT_TRUE(gui.Key(eKeyCodeEscape));
    Heard(a);
    EXPECT_FALSE(gui.Key(eKeyCodeUp));
    EXPECT_EQ(Heard(a), "");
    EXPECT_FALSE(gui.Key(eKeyCodeReturn));
}

TEST_F(StandardGUIKeys, TabHandsTheSelectionOn) {
    a.SetNeighbor(eNextHorizontal, &b);
    b.SetNeighbor(ePreviousHorizontal, &a);
    gui.Click(10, 10);
    EXPECT_TRUE(gui.Key(eKeyCodeTab));
    EXPECT_EQ(gui.Active(), "B");
    // The modifier stays set in the shared event, so the next Tab follows the previous neighbour,
    // from B back to A.
    gui.event.SetKeyModifier(eModifierShift, true);
    gui.Key(eKeyCodeTab);
    EXPECT_EQ(gui.Active(), "A");
}

TEST_F(StandardGUIKeys, TabBeginsWithTheFirstControlThatIsShown) {
    // With nothing selected, Tab starts from the GUI's own neighbour. That is A, but A is hidden,
    // so the search goes on along A's neighbour to B.
    gui.SetNeighbor(eNextHorizontal, &a);
    a.SetNeighbor(eNextHorizontal, &b);
    a.CDrawable::Hide(); // on another page
    gui.Key(eKeyCodeTab);
    EXPECT_TRUE(gui.IsControlSelected("B"));
    EXPECT_EQ(a.GetSelection(), 0);
}

} // namespace
