/*
 * Places arcs, arc markers and a knob in a test GUI, sets the states of their parameters and reads
 * the resulting drawing stream back. Lines collects the polylines with their colors, GetOverhang
 * measures how far strokes leave the rectangle a control claims. Other tests ask for hits at a
 * degree, or send mouse and wheel events and look at the cursor or the parameters. With the
 * default settings a state from 0 to 1000 runs from 5 to 355 degrees, so 200 stands at 75 and 800
 * at 285.
 */
#include "GUI/Graphs/Arc.h"

#include "GUI/Controls/RotationKnob.h"
#include "support/ControlsCase.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

using namespace PluginViewManager;

const KURect<short> kPlace(0, 0, 100, 100);
// The second color is the first with red and blue exchanged.
constexpr KCRGBAColor kPlain{0, 100, 200, 255}, kSwapped{200, 100, 0, 255};

/// At a degree, counted from the bottom clockwise.
KCPoint2D<short> At(double degree) {
    const double angle = degree * std::numbers::pi / 180;
    // The point lies 40 pixels from the middle of kPlace. Since y grows downwards, 0 degrees gives
    // (50, 90), 90 gives (10, 50) on the left and 180 gives (50, 10) at the top.
    return {short(std::lround(50 - 40 * std::sin(angle))), short(std::lround(50 + 40 * std::cos(angle)))};
}

struct Arc : testing::Test, ControlsCase {
    struct KSLine {
        size_t points;
        KCRGBAColor color;
        bool operator==(const KSLine&) const = default;
        friend void PrintTo(const KSLine& line, std::ostream* out) {
            *out << line.points << " points, red " << int(line.color.red);
        }
    };
    static std::vector<KSLine> Lines(KCGUIControl& control) {
        kvGS::KCGraphicStreamBinaryWriter writer;
        control.GetDrawInstructions(writer);
        const StreamRecords records(writer);
        std::vector<KSLine> lines;
        for (size_t i = 0; i < records.size(); ++i) {
            if (records.As<kvGS::SGSCommandHeader>(i).code != kvGS::eDrawVertices) continue;
            const auto& color = records.As<kvGS::SGSDrawVertices>(i).draw_color;
            // The points stand in the record just before the draw command, as pairs of shorts,
            // hence i - 1 and the division by two.
            lines.push_back({records.Values(i - 1).size() / 2,
                             KCRGBAColor(color.red, color.green, color.blue, color.alpha)});
        }
        return lines;
    }
};

/// By how many pixels its lines leave what it says that it covers.
double GetOverhang(KCGUIControl& control) {
    kvGS::KCGraphicStreamBinaryWriter writer;
    control.GetDrawInstructions(writer);
    const StreamRecords records(writer);
    const KURect<short> covered = control.GetCombinedRect();
    kvGS::SGSRect frame; // its control is at (0, 0)
    // Starts far below zero, so that lines well inside give a negative result instead of 0.
    double overhang = -1000;
    for (size_t i = 0; i < records.size(); ++i) {
        const int code = records.As<kvGS::SGSCommandHeader>(i).code;
        if (code == kvGS::eBeginFrame) frame = records.As<kvGS::SGSFrame>(i).rect;
        if (code != kvGS::eDrawVertices) continue;
        const auto& line = records.As<kvGS::SGSDrawVertices>(i);
        // A stroke reaches half its width to either side of its points.
        const double half = line.stroke_width / 2;
        const std::vector<short> points = records.Values(i - 1);
        for (size_t j = 0; j + 1 < points.size(); j += 2) {
            const double x = frame.x + points[j] * double(line.scale.h);
            // The vertical scale may be negative; only its size matters here.
            const double y = frame.y + points[j + 1] * std::abs(double(line.scale.v));
            // A point at x = 97 with a half width of 5 passes a right edge of 100 by 2 pixels. The
            // largest such value over the four sides and all points is kept.
            overhang = std::max({overhang, covered.left + half - x, x + half - covered.right,
                                 covered.top + half - y, y + half - covered.bottom});
        }
    }
    return overhang;
}

TEST_F(Arc, ShowsAValueOrARange) {
    auto& arc = Add<CArc_X>(kLevel, {eRegisterGraph}, "", kPlace);
    // The arc is drawn 3 pixels inside its place on each side.
    EXPECT_EQ(arc.GetGeneralRect1(), KURect<short>(3, 3, 97, 97));
    SetState(kLevel, 500); // 5 to 179 degrees
    // From 5 to 179 degrees, both included, there are 175 points at one for each degree.
    EXPECT_EQ(Lines(arc), (std::vector<KSLine>{{350, kPlain}, {175, kPlain}, {175, kPlain}}));
    SetState(kLevel, 3); // a line needs two points
    // State 3 is only about one degree from the start, so each line is held at the minimum of two
    // points.
    EXPECT_EQ(Lines(arc), (std::vector<KSLine>{{2, kPlain}, {2, kPlain}, {2, kPlain}}));

    SetState(kLevel, 800);
    SetState(kDepth, 200);
    gui->Register(arc, kDepth, {eRegisterGraph});
    // Level with 800 was registered first and Depth with 200 second, so the range runs backwards
    // and takes the exchanged color. 75 to 284 makes 210 points.
    EXPECT_EQ(Lines(arc)[1], (KSLine{210, kSwapped})); // 75 to 284
    for (const auto& [degree, isInside] : {std::pair(60, false), {75, true}, {284, true}, {300, false}})
        EXPECT_EQ(arc.IsPointInside(At(degree), nullptr), isInside) << degree;
    // A disabled arc keeps its values but draws no line.
    arc.SetDisabled();
    EXPECT_TRUE(Lines(arc).empty());
}

TEST_F(Arc, AParameterChoosesItsColor) {
    auto& arc = Add<CArc_X>(kMode, {eRegisterUser2},
                            R"(<ArcColor red="1" green="0" blue="0"/><ArcColor red="2" green="0" blue="0"/>
        <ArcHighlightColor red="7" green="0" blue="0"/><ArcStartDeg>400</ArcStartDeg>)",
                            kPlace);
    EXPECT_TRUE(Lines(arc).empty()); // it starts where it ends
    auto& other = Add<CArc_X>(kMode, {eRegisterUser2},
                              R"(<ArcColor red="1" green="0" blue="0"/><ArcColor red="2" green="0" blue="0"/>
        <ArcHighlightColor red="7" green="0" blue="0"/>)",
                              kPlace);
    const auto red = [&] { return int(Lines(other)[0].color.red); };
    // The mode picks the ArcColor. There is one highlight color for two arc colors, so the mouse
    // changes red from 1 to 7 in the first mode, while the second mode keeps its 2.
    const struct {
        double mode;
        bool over;
        int red;
    } cases[] = {{0, false, 1}, {0, true, 7}, {10, true, 2}, {10, false, 2}};
    for (const auto& c : cases) {
        SetState(kMode, c.mode);
        other.MouseOver(&gui->event, c.over, gui->event.GetKeyModifiers());
        EXPECT_EQ(red(), c.red) << c.mode << c.over;
    }
}

TEST_F(Arc, MarkersShareTheFreeArc) {
    SetState(kLevel, 200); // 75 degrees
    SetState(kDepth, 800); // 285 degrees
    auto& low = Add<CArcMarker_X>(kLevel, {eRegisterNone}, "", kPlace);
    EXPECT_FALSE(low.IsPointInside(At(60), nullptr)); // it is alone
    // Each marker gets the other's parameter as its second registration. That is how it learns
    // where the other stands; alone it covers nothing.
    gui->Register(low, kDepth, {});
    auto& high = Add<CArcMarker_X>(kDepth, {eRegisterNone}, "", kPlace);
    gui->Register(high, kLevel, {});
    Idle();
    // 68 and 292 lie just outside the values 75 and 285. Low takes what is before its value, high
    // what is after its own, and the arc between them belongs to neither.
    for (const int degree : {5, 40, 68, 100, 180, 260, 292, 320, 355}) {
        EXPECT_EQ(low.IsPointInside(At(degree), nullptr), degree < 75) << degree;
        EXPECT_EQ(high.IsPointInside(At(degree), nullptr), degree > 285) << degree;
    }
    EXPECT_EQ(Lines(low), (std::vector<KSLine>{{2, {255, 255, 255, 255}}}));
}

TEST_F(Arc, TheCursorShowsAgainAtTheValue) {
    auto& arc = Add<CArc_X>(kLevel, {eRegisterGraph}, "<ArcThickness>0</ArcThickness>", kPlace);
    SetState(kLevel, 500); // the middle is at 92 degrees
    // Presses and releases at (70, 70) with a fresh event each time, so clicks and keys don't
    // carry over.
    const auto release = [&](KEClickCount clicks, bool alt) {
        KCEventData event;
        event.SetMouseLocation({70, 70});
        event.SetMouseClickCount(clicks);
        event.SetKeyModifier(eModifierAlt, alt);
        bool hideCursor = false;
        arc.MouseDown(&event, nullptr, hideCursor);
        arc.MouseUp(&event);
        return event.GetCursorReleaseLocation();
    };
    // 92 degrees is just past the left, so the point is on the left edge, one pixel above the
    // middle. With Alt or after a double click the cursor comes back where it was pressed.
    EXPECT_EQ(release(eClickSingle, false), (KCPoint2D<short>(0, 49)));
    EXPECT_EQ(release(eClickSingle, true), (KCPoint2D<short>(70, 70)));
    EXPECT_EQ(release(eClickDouble, false), (KCPoint2D<short>(70, 70)));
}

/// A partial pass cleans the combined rectangle: what is drawn outside would stay when the value falls.
TEST_F(Arc, DrawsOnlyWhereItIsCleaned) {
    const std::string thick = "<ArcThickness>10</ArcThickness><MarkThickness>9</MarkThickness>";
    const std::string ring =
        "<DrawFilledRing><Thickness>10</Thickness><EndDegree>360</EndDegree></DrawFilledRing>";
    // Narrower than high, square, and wider than high.
    for (const short width : {50, 100, 150}) {
        const KURect<short> place(0, 0, 100, width);
        for (KCGUIControl* control :
             std::initializer_list<KCGUIControl*>{&Add<CArc_X>(kLevel, {eRegisterGraph}, thick, place),
                                                  &Add<CArcMarker_X>(kLevel, {eRegisterGraph}, thick, place),
                                                  &Add<CRotationKnob>(kLevel, {eRegisterGraph}, ring, place)})
            for (const double state : {1, 250, 500, 750, 1000}) {
                SetState(kLevel, state);
                // The tenth of a pixel allows for the fractions of scaled coordinates.
                EXPECT_LT(GetOverhang(*control), 0.1) << control->GetCombinedRect().right << ", " << state;
            }
    }
}

TEST_F(Arc, TheWheelTurnsEachAxis) {
    auto& arc = Add<CArc_X>(kLevel, {eRegisterMouseVertical}, "", kPlace);
    gui->Register(arc, kDepth, {eRegisterScrollX});
    // One wheel event carries both amounts: the horizontal 20 goes to the registration for
    // ScrollX, the vertical 10 to the one for vertical mouse movement.
    Send(arc.MouseWheel(&gui->event, 20, 10, nullptr));
    EXPECT_EQ(State(kLevel), 10);
    EXPECT_EQ(State(kDepth), 20);
}

} // namespace
