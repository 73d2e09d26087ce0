/*
 * Checks a meter that draws its level as coloured rectangles, one for each zone the level reaches.
 * The fixture gives every colour its own red value, reads the drawing commands back and turns them
 * into short text, so that a test can compare colour and place at once. Levels are states from 0
 * to 1000, while the zone limits are percentages. Other tests cover the first drawing, the XML
 * that the meter writes and a click on it.
 */
#include "GUI/Graphs/PolygonMeter.h"

#include "support/ControlsCase.h"

#include <gtest/gtest.h>

namespace {

/// 100 by 50 in an open frame.
struct PolygonMeter : testing::Test, ControlsCase {
    // Red 1 to 3 stand for the three zones and 4 for the clip colour; the limits go last, in the
    // order in which the meter writes its elements.
    static std::string Description(const std::string& limits) {
        return R"(<MeterColor1 red="1" green="0" blue="0" alpha="255"/><MeterColor2 red="2" green="0" blue="0" alpha="255"/>)"
               R"(<MeterColor3 red="3" green="0" blue="0" alpha="255"/><MeterClipColor red="4" green="0" blue="0" alpha="255"/>)" +
               limits;
    }
    /// Each rectangle as its red, and its left, top, right and bottom, with a blank behind it.
    std::string Rects(KCGUIControl& control) const {
        kvGS::KCGraphicStreamBinaryWriter writer;
        control.GetDrawInstructions(writer);
        const StreamRecords records(writer);
        std::string rects;
        // The records come in pairs: the four corners, then the command with their colour. The
        // corners may be in whatever order, as the smallest and largest coordinates are taken.
        for (size_t i = 1; i < records.size(); i += 2) {
            const std::vector<short> points = records.Values(i - 1);
            const auto [left, right] = std::minmax({points[0], points[2], points[4], points[6]});
            const auto [top, bottom] = std::minmax({points[1], points[3], points[5], points[7]});
            rects += std::to_string(records.As<kvGS::SGSDrawVertices>(i).draw_color.red) + ':';
            for (const int edge : {left, top, right, bottom}) rects += std::to_string(edge) + ',';
            // Turns the comma behind the last edge into the blank that ends the rectangle.
            rects.back() = ' ';
        }
        return rects;
    }
};

TEST_F(PolygonMeter, EachZoneHasItsColor) {
    const std::string limits = "<ColorSwitchValues>60 90</ColorSwitchValues>",
                      horizontal = "<C><Direction>horizontal</Direction></C>";
    // The limits 60 and 90 lie at 30 and 45 of 50 pixels. Level 750 is 37.5 high, so zone 1 covers
    // 20 to 50 and zone 2 covers 13 to 20. In clip mode one rectangle in the clip colour replaces
    // the zones, and level 0 draws nothing in either mode.
    const struct {
        double state;
        bool isClipping;
        const char *vertical, *horizontal;
    } cases[] = {
        {0, false, "", ""},
        {300, false, "1:0,35,100,50 ", "1:0,0,30,50 "},
        {750, false, "1:0,20,100,50 2:0,13,100,20 ", "1:0,0,60,50 2:60,0,75,50 "},
        {1000, false, "1:0,20,100,50 2:0,5,100,20 3:0,0,100,5 ", "1:0,0,60,50 2:60,0,90,50 3:90,0,100,50 "},
        {750, true, "4:0,13,100,50 ", "4:0,0,75,50 "},
        {0, true, "", ""},
    };
    auto& meter = Add<KCPolygonMeter>(kLevel, {eRegisterNone}, Description(limits));
    for (const auto& c : cases) {
        SetState(kLevel, c.state);
        meter.UpdatePointerSelf(0);
        meter.SetMeterClipMode(c.isClipping);
        EXPECT_EQ(Rects(meter), c.vertical) << c.state;
    }
    // The skin names nothing but the direction, so colours and limits have to survive it for the
    // second loop to pass.
    const XML::CXMLElement skin = XMLText::Element(horizontal.c_str());
    meter.UpdateFromXMLWithAlg(&skin, &plugin, false);
    for (const auto& c : cases) {
        SetState(kLevel, c.state);
        meter.UpdatePointerSelf(0);
        meter.SetMeterClipMode(c.isClipping);
        EXPECT_EQ(Rects(meter), c.horizontal) << c.state;
    }
}

TEST_F(PolygonMeter, ANewOneShowsItsParameter) {
    // The state is set before the meter exists, and UpdatePointerSelf is not called here: creation
    // alone must pick up the level.
    SetState(kLevel, 300);
    const std::string limits = "<ColorSwitchValues>60 90</ColorSwitchValues>";
    EXPECT_EQ(Rects(Add<KCPolygonMeter>(kLevel, {eRegisterNone}, Description(limits))), "1:0,35,100,50 ");
}

TEST_F(PolygonMeter, WritesWhatItRead) {
    const std::string background = R"(<BackgroundColor red="5" green="0" blue="0" alpha="255"/>)";
    for (const std::string& more : {std::string(), background}) {
        auto& meter = Add<KCPolygonMeter>(
            kLevel, {}, Description(more + "<ColorSwitchValues>60 90 95</ColorSwitchValues>"));
        // Two limits separate three colours, so the third one, 95, is read without effect and not
        // written.
        EXPECT_EQ(Written(meter), "<Class>" +
                                      Description(more + "<ColorSwitchValues>60 90</ColorSwitchValues>") +
                                      "</Class>");
        meter.UpdatePointerSelf(0);
        // Without a parameter there is no bar, and what remains is the background over the whole
        // area, if a colour for it was given.
        EXPECT_EQ(Rects(meter), more.empty() ? "" : "5:0,0,100,50 ") << "it has no parameter";
    }
}

TEST_F(PolygonMeter, AClickStepsItsParameters) {
    Add<KCPolygonMeter>(kMode, {eRegisterMouseDown});
    gui->Click(150, 225);
    EXPECT_EQ(State(kMode), 1);
}

} // namespace
