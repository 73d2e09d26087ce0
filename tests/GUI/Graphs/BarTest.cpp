/*
 * Builds bars and bar markers of 100 by 100 pixels in both directions and checks which points they
 * cover and which parameter a drag moves. A bar with one registration covers one side of its
 * value; a second registration turns it into the range between both values. A marker needs the
 * other marker's parameter as its second registration to know its own side.
 */
#include "GUI/Graphs/Bar.h"

#include "support/ControlsCase.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

struct Bar : testing::Test, ControlsCase {
    /// 100 by 100 at the corner.
    template <class T> T& Add(size_t param, bool isVertical) {
        T& bar = gui->Add<T>("Bar", {0, 0, 100, 100});
        // Without a margin a state of 250 stands exactly at a quarter of the length.
        const XML::CXMLElement element = XMLText::Element(
            isVertical ? "<C><Class><BarMargin>0</BarMargin></Class><Direction>vertical</Direction></C>"
                       : "<C><Class><BarMargin>0</BarMargin></Class></C>");
        bar.ReadFromXMLWithAlg(&element, &plugin, true);
        gui->Register(bar, param, {eRegisterGraph});
        bar.FinishCreate();
        return bar;
    }
};

TEST_F(Bar, CoversItsValues) {
    SetState(kLevel, 250);
    SetState(kDepth, 750);
    struct {
        bool isVertical;
        // With 250 alone, the vertical bar covers its lower end and the horizontal one its right
        // end. With 750 added only the middle from 250 to 750 is left, so the first point falls
        // out again.
        KCPoint2D<short> single, range, outside; // in the bar of one value, in that of both, in none
    } const cases[] = {{true, {50, 90}, {50, 50}, {50, 10}}, {false, {90, 50}, {50, 50}, {10, 50}}};
    for (const auto& c : cases) {
        CBar_X& bar = Add<CBar_X>(kLevel, c.isVertical);
        EXPECT_TRUE(bar.IsPointInside(c.single, nullptr));
        EXPECT_FALSE(bar.IsPointInside(c.outside, nullptr));
        gui->Register(bar, kDepth, {eRegisterGraph});
        EXPECT_TRUE(bar.IsPointInside(c.range, nullptr));
        EXPECT_FALSE(bar.IsPointInside(c.single, nullptr));
        // The covered area has to follow a move at once, without being drawn in between.
        bar.Move(100, 100);
        EXPECT_TRUE(bar.IsPointInside(c.range + KCPoint2D<short>(100, 100), nullptr));
    }
}

TEST_F(Bar, MarkersTakeTheirOwnSide) {
    SetState(kLevel, 250);
    SetState(kDepth, 750);
    for (const bool isVertical : {false, true}) {
        CBarMarker_X& low = Add<CBarMarker_X>(kLevel, isVertical);
        CBarMarker_X& high = Add<CBarMarker_X>(kDepth, isVertical);
        gui->Register(low, kDepth, {});
        gui->Register(high, kLevel, {});
        Idle();
        // The low end is at the bottom of a vertical bar and at the left of a horizontal one.
        const KCPoint2D<short> below = isVertical ? KCPoint2D<short>(50, 90) : KCPoint2D<short>(10, 50);
        const KCPoint2D<short> above = isVertical ? KCPoint2D<short>(50, 10) : KCPoint2D<short>(90, 50);
        for (const auto& point : {below, {50, 50}, above}) {
            // The middle lies between 250 and 750 and belongs to neither marker.
            EXPECT_EQ(low.IsPointInside(point, nullptr), point == below) << isVertical << point.x;
            EXPECT_EQ(high.IsPointInside(point, nullptr), point == above) << isVertical << point.x;
        }
    }
}

/// A drag takes each key as it is: a registration without Ctrl doesn't move while it is held.
TEST_F(Bar, CtrlChoosesARegistration) {
    CBar_X& bar = Add<CBar_X>(kLevel, true);
    // Add registered this one for the graph only, so it has to be told to follow the mouse.
    bar.GetParamRegDataVec()[0].SetRegisterFlag(eRegisterMouseVertical, true);
    gui->Register(bar, kDepth, {eRegisterMouseVertical});
    bar.GetParamRegDataVec()[1].SetRegisterModifier(eModifierCtrl, true);
    Send(bar.MouseDrag(&gui->event, 0, 30, nullptr));
    gui->event.SetKeyModifier(eModifierCtrl, true);
    Send(bar.MouseDrag(&gui->event, 0, 50, nullptr));
    // The second drag, with Ctrl held, moved only Depth: Level still has the 30 of the first.
    EXPECT_EQ(State(kLevel), 30);
    EXPECT_EQ(State(kDepth), 50);
}

} // namespace
