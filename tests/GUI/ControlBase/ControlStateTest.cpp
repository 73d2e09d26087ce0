/*
 * Checks where a control lies, where it can be hit and when it can be seen or selected. The
 * fixture brings one control, 100 wide and 50 high with its corner at x 100, y 200. A case changes
 * its state through flags, windows, images or parents and then asks the control itself, so the
 * order of the cases doesn't matter. Rectangles are written top, left, bottom, right, whereas
 * points, Move and Resize take the horizontal value first.
 */
#include "GUI/ControlBase/ControlState.h"

#include "Drawing/GraphData.h"
#include "support/ControlCase.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace {

using Rect = KURect<short>;
using Point = KCPoint2D<short>;

struct ControlState : testing::Test, ControlCase {
    ControlState() : ControlCase(kGain + kSwitch) {}
};

TEST_F(ControlState, TakesItsWindowsAlong) {
    KCParamRegistrationData& gain = Register(0, {eRegisterNone});
    gain.SetValueWin(NewWindow({300, 100, 320, 200})); // below the control
    gain.SetLabelWin(NewWindow(control.GetDrawableRect()));
    control.GetGeneralRect1() = {1, 2, 3, 4};
    // From (100, 200) to (110, 220) is a shift of 10 across and 20 down. General rectangle 1 gets
    // the same shift, so {1, 2, 3, 4} becomes {21, 12, 23, 14}, and so does the value window
    // although it lies outside the control.
    control.Move(110, 220);
    EXPECT_EQ(control.GetDrawableRect(), Rect(220, 110, 270, 210));
    EXPECT_EQ(gain.GetValueWin()->GetDrawableRect(), Rect(320, 110, 340, 210));
    EXPECT_EQ(control.GetGeneralRect1(), Rect(21, 12, 23, 14));
    EXPECT_FALSE(gain.HasImageWin());

    gain.SetImageRect({220, 110, 230, 120});
    // Width 30 and height 40 give the right edge 110 + 30 and the bottom 220 + 40. The label
    // window had exactly the control's rectangle and takes the new size with it; the value window
    // and the image rectangle keep theirs.
    control.Resize(30, 40);
    EXPECT_EQ(control.GetDrawableRect(), Rect(220, 110, 260, 140));
    EXPECT_EQ(gain.GetLabelWin()->GetDrawableRect(), control.GetDrawableRect());
    EXPECT_EQ(gain.GetValueWin()->GetDrawableRect(), Rect(320, 110, 340, 210));
    EXPECT_EQ(gain.GetImageRect(), Rect(220, 110, 230, 120));

    EXPECT_EQ(control.GetValueRect(), Rect(320, 110, 340, 210));
    // The union of {220, 110, 260, 140} and {320, 110, 340, 210}. The units window then pushes its
    // right edge from 210 to 230.
    EXPECT_EQ(control.GetCombinedRect(), Rect(220, 110, 340, 210));
    gain.SetUnitsWin(NewWindow({300, 210, 320, 230}));
    EXPECT_EQ(control.GetCombinedRect(), Rect(220, 110, 340, 230))
        << "drawn again, a text outside gets bolder";
    EXPECT_TRUE(gui.isFullPass); // the old place has to be drawn, too
}

TEST_F(ControlState, IsHitInItsRectangleAndItsWindows) {
    KCParamRegistrationData& gain = Register(0, {eRegisterNone});
    gain.SetValueWin(NewWindow({300, 100, 320, 200}));
    gain.SetImageRect({0, 0, 10, 10});
    // The right and bottom edges lie outside: x runs from 100 to 199 and y from 200 to 249. (150,
    // 310) hits the value window and (5, 5) the image rectangle.
    for (const Point point : {Point(100, 200), Point(199, 249), Point(150, 310), Point(5, 5)})
        EXPECT_TRUE(control.IsPointInside(point, nullptr)) << point.x << ", " << point.y;
    for (const Point point : {Point(200, 200), Point(100, 250), Point(10, 5)})
        EXPECT_FALSE(control.IsPointInside(point, nullptr)) << point.x << ", " << point.y;
    // One row at y 0 starting at x 9 still meets the last column of the image rectangle. The next
    // rectangle covers y 20 to 199, which is the gap between the image and the control.
    EXPECT_TRUE(control.DoYouIntersect({0, 9, 1, 300}, nullptr));
    EXPECT_FALSE(control.DoYouIntersect({20, 0, 200, 300}, nullptr));

    // With this flag neither the value window nor the image rectangle counts any more.
    control.SetControlFlag("IgnoreMouseOnTextWin", true);
    EXPECT_FALSE(control.IsPointInside({150, 310}, nullptr));
    EXPECT_FALSE(control.DoYouIntersect({0, 9, 1, 300}, nullptr));
    // Now a rectangle is refused even if it covers the whole control, while a single point still
    // hits.
    control.SetControlFlag("NoMultipleSelection", true);
    EXPECT_FALSE(control.DoYouIntersect(control.GetDrawableRect(), nullptr));
    EXPECT_TRUE(control.IsPointInside({150, 225}, nullptr));
}

TEST(ControlStateImages, TransparentPixelsAreNotHit) {
    TestBundle bundle;
    bundle.Write("PNG_/7.png", TestImages::File(TestImages::kPNG));
    bundle.Write("PNG_/8.png", TestImages::File(TestImages::kOpaquePNG));
    KTResContainerType* container = bundle.Open();
    {
        // GUI and control end with this scope, before the container they were built on is closed.
        PlainGUI gui(container);
        PlainControl control(&gui);
        control.SetDrawableRect({20, 10, 22, 12});
        control.GetAlphaSelection().SetResID(7); // all but its top right pixel
        control.GetScaleMarksMask().SetResID(7);
        EXPECT_TRUE(control.IsInside({10, 20}));
        EXPECT_FALSE(control.IsInside({11, 20}));
        // The flag makes the scale marks mask count as well, but image 7 has the same hole there.
        // With the opaque image 8 as the mask, (11, 20) is hit.
        control.SetControlFlag("JumpToScaleMarks", true);
        EXPECT_FALSE(control.IsInside({11, 20}));
        control.GetScaleMarksMask().SetResID(8);
        EXPECT_TRUE(control.IsInside({11, 20}));

        // The first rectangle takes in column 10, which is opaque; the second meets the control in
        // the pixel (11, 20) alone. That one is missed although image 8 is still the scale marks
        // mask, so the mask doesn't count for rectangles.
        const Rect left(0, 0, 50, 11), topRight(0, 11, 21, 50);
        EXPECT_TRUE(control.DoYouIntersect(left, nullptr));
        EXPECT_FALSE(control.DoYouIntersect(topRight, nullptr));
        control.GetAlphaSelection().SetResID(8);
        EXPECT_TRUE(control.DoYouIntersect(topRight, nullptr));
        control.GetAlphaSelection().SetResID(7); // what was found of the other image doesn't count
        EXPECT_FALSE(control.DoYouIntersect(topRight, nullptr));
    }
    RM::CloseResContainer(container);
}

TEST_F(ControlState, ADisabledControlCannotBeSelected) {
    control.m_MaxSelectionLevel = 3;
    control.ClearDisabled();
    control.MaxSelect();
    EXPECT_EQ(control.GetSelection(), 3);
    control.SetDisabled();
    EXPECT_EQ(control.GetSelection(), 0);
    EXPECT_EQ(control.GetMaxSelection(), 0);
    EXPECT_FALSE(control.IsHidden(false));

    control.SetControlFlag("HideWhenDisabled", true);
    // Disabled once more, because the flag was set after the first call. Show can't bring the
    // control back while it is disabled, but ClearDisabled does.
    control.SetDisabled();
    EXPECT_TRUE(control.IsHidden(false));
    control.Show();
    EXPECT_TRUE(control.IsHidden(false));
    control.ClearDisabled();
    EXPECT_FALSE(control.IsHidden(false));
}

TEST_F(ControlState, WhatAppearsIsUpToDate) {
    Register(0, {eRegisterNone});
    control.Hide();
    plugin.DoIdle(0);
    // A hidden control skips its updates. Show asks for a redraw, and the next idle pass delivers
    // the one that was left out.
    control.UpdatePointer(0);
    EXPECT_TRUE(control.updated.empty());
    control.Show();
    EXPECT_TRUE(control.NeedToRedrawControl());
    plugin.DoIdle(1);
    EXPECT_EQ(control.updated, std::vector<size_t>{0});
}

TEST_F(ControlState, TheTabKeyPassesOverHiddenControls) {
    PlainControl b(&gui), c(&gui), d(&gui);
    PlainControl* const ring[] = {&control, &b, &c, &d};
    for (int i = 0; i < 4; ++i) {
        ring[i]->SetNeighbor(eNextHorizontal, ring[(i + 1) % 4]);
        ring[i]->SetMinMax(0, 3);
    }
    control.SetSelection(3, false);
    b.SetSelection(2, false); // the next one, if it could be seen
    CDrawable page;
    page.Hide();
    // b is hidden through its parent, and c has the range 0 to 0, so there is nothing in it to
    // select. The tab from control passes both and ends on d.
    b.addParent(&page);
    c.SetMinMax(0, 0);
    EXPECT_EQ(control.DoTab(eNextHorizontal), &d);
    EXPECT_EQ(d.GetSelection(), 3);

    // With the whole ring hidden there is nowhere to stop, so the search has to end by itself
    // instead of going round for ever. The loop variable hides the fixture's control here.
    for (PlainControl* control : ring) control->addParent(&page);
    EXPECT_NE(d.DoTab(eNextHorizontal), &b); // and it returns
}

} // namespace
