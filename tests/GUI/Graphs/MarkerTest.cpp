/*
 * Checks a marker control by itself: where it stands, what it draws, where it is hit, and what its
 * gestures do to a parameter or report to a home. A test builds the marker from XML text through
 * MarkerCase, sends it input or calls it directly, and compares rectangles, states or short text
 * logs. Parameter states run from 0 to 1000 with y counted upwards, while pixels count downwards,
 * so state (500, 250) in the 200 by 100 area is pixel (100, 75). Pictures are written as
 * ResID@left,top, one pixel up and left of the marker's centre.
 */
#include "GUI/Graphs/Marker.h"

#include "Drawing/LineStrips.h"
#include "GUI/ControlBase/StaticText.h"
#include "GUI/Graphs/MarkerHome.h"
#include "support/GraphCase.h"

#include <gtest/gtest.h>

namespace {

using PluginViewManager::KCEventData;

/// Writes down what the marker tells it.
struct Home : KCMarkerHome {
    void UpdateMarkersRelease(CMarker_X*, bool moved) override { log += moved ? "moved " : "released "; }
    void UpdateMarkersFocus(CMarker_X*, bool focused) override { log += focused ? "focus " : "blur "; }
    // The vertical distance arrives counted upwards, so it is negated for pixels: 10,-20 takes the
    // centre from (100, 50) to (110, 70).
    void UpdateMarkersPosition(CMarker_X* marker, double dx, double dy) override {
        marker->SetPosition(marker->GetPositionRect().Center() + KCPoint2D<short>(short(dx), short(-dy)));
        log += "by " + std::to_string(int(dx)) + "," + std::to_string(int(dy)) + ' ';
    }
    // Leaves the move to the base class and adds just the log entry.
    void UpdateMarkersPosition(CMarker_X* marker, KCPoint2D<short> point) override {
        KCMarkerHome::UpdateMarkersPosition(marker, point);
        log += "to " + std::to_string(point.x) + "," + std::to_string(point.y) + ' ';
    }
    void UpdateMarkersKey(CMarker_X*, PluginViewManager::KEKeyCode, bool&) override { log += "key "; }
    std::string log;
};

// Rectangles are given as top, left, bottom, right, so this one is 100 high and 200 wide.
constexpr KURect<short> kArea(0, 0, 100, 200);
const std::string kXY = GraphCase::Params({{"X", "MouseHorizontal"}, {"Y", "MouseVertical"}});
const std::string kOnOff = GraphCase::Params({{"On", "OnOff"}});
const std::string kPictures = "<Image ResID='7' Type='Off'/><Image ResID='8' Type='On'/>";

/// One marker in an area of 200 by 100.
struct MarkerCase : GraphCase {
    // The first text holds elements of the marker's own class, such as pictures or NoHideMouse,
    // the second the parameters and flags of the control.
    MarkerCase(const std::string& inside, const std::string& more)
        : GraphCase(Controls(Marker("Dot", kArea, inside, more))) {}
    // The base GraphCase is complete before this member is initialised, so the marker can already
    // be looked up by name.
    CMarker_X& marker = Get<CMarker_X>("Dot");
};

TEST(Marker, StandsWhereItsParametersAre) {
    MarkerCase test("", kXY);
    // Both states are still 0, which is the lower left corner: centre (0, 100), with one pixel to
    // each side.
    EXPECT_EQ(test.marker.GetPositionRect(), (KURect<short>{99, -1, 101, 1}));
    test.SetState(GraphCase::kX, 500);
    test.SetState(GraphCase::kY, 250);
    EXPECT_EQ(test.marker.GetPositionRect(), (KURect<short>{74, 99, 76, 101}));
    EXPECT_EQ(test.Images("Dot"), "100@99,74 ");

    test.marker.Move(30, 10);
    EXPECT_EQ(test.Images("Dot"), "100@129,84 ");
    EXPECT_TRUE(test.marker.IsPointInside({130, 85}, nullptr));
    // The new rectangle starts at 100 and is 20 wide, so state 500 falls on x = 110. The shift by
    // (30, 10) is gone too, as y is back at 75.
    const XML::CXMLElement skin =
        XMLText::Element("<C><ControlRect left='100' top='0' width='20' height='100'/></C>");
    test.marker.UpdateFromXMLWithAlg(&skin, &test.plugin, false);
    EXPECT_EQ(test.Images("Dot"), "100@109,74 ");
}

TEST(Marker, StandsOnTheFirstPointOfAGraph) {
    MarkerCase test("", GraphCase::Params({{"X", "Graph"}}));
    KCDrawGraph_LineStrip curve(test.instance.container);
    // The first round sets a graph without points, so the check at the start of the second still
    // expects the middle. After that the first point, (100, 900), gives x = 20 and y = 100 - 90 =
    // 10.
    for (const unsigned count : {0u, 2u}) {
        EXPECT_EQ(test.Images("Dot"), "100@99,49 ") << "the middle, without points";
        curve.ResizeGraph(count);
        if (count != 0) *static_cast<KCPoint2D<short>*>(curve.GetGraphData()) = {100, 900};
        test.plugin.GetParam(GraphCase::kX)->SetGraphDataObject(curve);
        test.SetState(GraphCase::kX, 1 + count);
    }
    EXPECT_EQ(test.Images("Dot"), "100@19,9 ");
}

TEST(Marker, IsHitWhereItShows) {
    MarkerCase test(GraphCase::Rect("ClippingRect", {0, 0, 100, 100}), kXY);
    // Tries a pixel both as a point and as a rectangle of one by one, since the two ways of asking
    // have to agree.
    const auto isHit = [&](short x, short y) {
        const bool isTouched = test.marker.DoYouIntersect({y, x, short(y + 1), short(x + 1)}, nullptr);
        EXPECT_EQ(test.marker.IsPointInside({x, y}, nullptr), isTouched);
        return isTouched;
    };
    test.marker.SetPosition({100, 50});
    EXPECT_TRUE(isHit(99, 49));
    EXPECT_FALSE(isHit(98, 49));
    // The clipping rectangle ends at x = 100 and excludes that edge, so the marker's left column
    // at 99 is hit and its right column at 100 is not.
    EXPECT_FALSE(isHit(100, 49)) << "outside the clipping rectangle";
    // From here on picture 100 decides by its transparency: the marker's upper left pixel is a
    // hit, the one to the right of it is not.
    test.marker.GetAlphaSelection().SetResID(100);
    test.marker.SetPosition({50, 50});
    EXPECT_FALSE(isHit(50, 49)) << "a transparent pixel";
    EXPECT_TRUE(isHit(49, 49));
    test.marker.Hide();
    EXPECT_FALSE(test.marker.IsPointInside({49, 49}, nullptr));
}

TEST(Marker, GesturesSwitchIt) {
    // The click count goes with the press; before and after are states of the On parameter. The
    // two MarkerSwitchOnClick rows differ just in the drag, and the DisplayCursor row must switch
    // nothing.
    const struct {
        const char* flag;
        int clicks;
        bool isDragged;
        double before, after;
    } cases[] = {
        {"MarkerSwitchOnDoubleClick", 2, false, 0, 1},
        {"MarkerSwitchOnDoubleClick", 2, false, 1, 0},
        {"MarkerSwitchOnDoubleClick", 1, false, 0, 0},
        {"MarkerSwitchOnClick", 1, true, 0, 1},
        {"MarkerSwitchOnClick", 1, false, 0, 0},
        {"MarkerSwitchOnMouseUp", 1, false, 0, 1},
        {"DisplayCursor", 2, true, 0, 0},
    };
    for (const auto& c : cases) {
        MarkerCase test(kPictures, kOnOff + "<Flags><" + c.flag + "/></Flags>");
        test.SetState(GraphCase::kOn, c.before);
        test.gui->Press(100, 50, c.clicks);
        if (c.isDragged) test.gui->Move(110, 50);
        test.gui->Release(100, 50);
        test.Refresh();
        EXPECT_EQ(test.State(GraphCase::kOn), c.after) << c.flag << c.clicks;
        EXPECT_EQ(test.Images("Dot"), c.after != 0 ? "8@99,49 " : "7@99,49 ") << "selected";
    }
}

/// The system turns each tap into a click, and the second one into a double click.
TEST(Marker, TwoTapsSwitchIt) {
    // Without a Y parameter the marker stands at half height, and X is 0, so the taps have to go
    // to (0, 50).
    MarkerCase test("", GraphCase::Params({{"X", "MouseHorizontal"}, {"On", "OnOff"}}) +
                            "<Flags><MarkerSwitchOnDoubleClick/></Flags>");
    for (const int tap : {1, 2}) {
        // In the second round this proves that the whole first tap, touch and click together, has
        // switched nothing.
        EXPECT_EQ(test.State(GraphCase::kOn), 0);
        for (const auto flags :
             {PluginViewManager::KCTouchEvent::eWentDown, PluginViewManager::KCTouchEvent::eWentUp}) {
            PluginViewManager::KCTouchEvent touch;
            touch.flags = flags;
            touch.location = {0, 50};
            Utils::KCStMemObj touches(&touch, sizeof touch);
            bool handled = false;
            test.gui->DoTouch(touches, handled);
        }
        test.gui->Click(0, 50, tap);
    }
    EXPECT_EQ(test.State(GraphCase::kOn), 1);
}

TEST(Marker, TellsItsHome) {
    for (const std::string inside : {"", "<NoHideMouse/>"}) {
        MarkerCase test(inside, "");
        Home home;
        home.AddMarker(&test.marker);
        test.gui->Press(99, 50);
        EXPECT_EQ(home.log, "focus focus ") << "selected, and pressed";
        home.log.clear();
        test.gui->Release(99, 50);
        test.gui->Press(99, 50);
        test.gui->Move(109, 70);
        // The press was one pixel left of the centre. Normally the home hears the distance; with
        // NoHideMouse it hears the new centre, which keeps that pixel: 109 + 1 = 110.
        EXPECT_EQ(home.log, inside.empty() ? "released focus by 10,-20 " : "released focus to 110,70 ");
        home.log.clear();
        test.gui->Release(109, 70);
        // This hits the marker in both rounds, because Home has put it on (110, 70) either way.
        test.gui->Press(109, 70);
        test.gui->event.SetKeyModifier(eModifierAlt, true);
        test.gui->Move(119, 70);
        test.gui->Release(119, 70); // Alt resets, and drags nothing
        test.gui->event.SetKeyModifier(eModifierAlt, false);
        test.gui->Key(PluginViewManager::eKeyCodeUp);
        test.marker.SetDisabled();
        EXPECT_EQ(home.log, "moved focus released key blur ");
        // Home is declared after the test case and is destroyed before it, so the marker has to
        // let go of it first.
        test.marker.SetMarkerHome(nullptr);
    }
}

TEST(Marker, AValueTextGoesWithIt) {
    const auto getPlace = [](const std::string& inside) {
        MarkerCase test(inside, kXY);
        auto& registration = test.marker.GetParamRegDataVec()[0];
        auto* value = new KCStaticText(test.instance.container);
        // Gives the text a picture, so that its place shows among the drawn images as well as in
        // GetValueRect.
        value->SetEraseBitmapResID(9);
        registration.SetValueWin(value);
        test.marker.SetPosition({60, 40});
        const KURect<short> rect = test.marker.GetValueRect();
        return test.Images("Dot") + std::to_string(rect.left) + ',' + std::to_string(rect.top);
    };
    EXPECT_EQ(getPlace(""), "100@59,39 9@59,39 59,39");
    // The offset counts in pixels from the marker's upper left corner, and negative means up: 59 +
    // 5 = 64 and 39 - 10 = 29.
    EXPECT_EQ(getPlace("<TextValueOffset hOffset='5' vOffset='-10'/>"), "100@59,39 9@64,29 64,29");
}

TEST(Marker, WritesWhatItRead) {
    // This is compared literally, so elements and attributes must stand in the order in which the
    // marker writes them.
    const std::string all =
        R"(<Image ResID="7" Type="Off"/><Image ResID="8" Type="On"/>)"
        R"(<MovementBorder left="1" top="2" width="3" height="4"/>)"
        R"(<ClippingRect left="5" top="6" width="7" height="8"/><NoHideMouse/><Cursor ResID="9"/>)";
    // The text offset is read but not written back, which is why it is kept out of the expected
    // text.
    MarkerCase test(all + "<TextValueOffset hOffset='5'/>", "");
    EXPECT_EQ(test.Written(test.marker), "<Class>" + all + "</Class>");
    EXPECT_EQ(test.Written(CMarker_X(test.marker)), "<Class>" + all + "</Class>");
}

TEST(Marker, IsAsFastAsAFinger) {
    MarkerCase test("", "");
    // Ten pixels to the right are 50 thousandths of 200, and twenty pixels up are 200 thousandths
    // of 100. The newer point comes first.
    EXPECT_EQ(test.marker.GetTouchDelta({60, 30}, {50, 50}), (KCPoint2D<double>{50, 200}));
    // An empty rectangle has no size to relate the distance to, and the result is zero.
    test.marker.SetDrawableRect({});
    EXPECT_EQ(test.marker.GetTouchDelta({60, 30}, {50, 50}), KCPoint2D<double>());
}

} // namespace
