/*
 * Checks the filled and outlined shapes: rectangles, polygons, the gradient pipe, and series of
 * lines, points and ovals. Drawing draws an item once, expects success and keeps both the writer
 * and its records for the checks. A coloured shape writes its points, then one colour for each
 * point, then the draw command that uses both. Record numbers in the tests follow from that order,
 * so an added or missing record shifts the ones after it.
 */
#include "Drawing/Shapes.h"

#include "support/DrawItemCase.h"

#include <bit>
#include <memory>

namespace {

using ShortPoint = KCPoint2D<short>;
using kvGS::SGSDrawVertices;
using kvGS::SGSRGBAColor;

constexpr KCRGBAColor kRed(255, 0, 0, 255), kBlue(0, 0, 255, 255), kBlack(0, 0, 0, 255);
// This point is no vertex but ends one polygon and starts the next.
constexpr ShortPoint kSeparator(-1000, -1000);

struct Drawing {
    explicit Drawing(KCGraphDataBase& item, uint64_t threshold = 0) : writer(threshold) {
        EXPECT_EQ(item.GetDrawInstructions(writer), 0);
        records = std::make_unique<StreamRecords>(writer);
    }
    // Lets a test reach the records with an arrow, as in drawing->Values(0).
    const StreamRecords* operator->() const { return records.get(); }

    kvGS::KCGraphicStreamBinaryWriter writer;
    std::unique_ptr<StreamRecords> records;
};

struct Polygon : DrawItemCase<KCDrawGraph_Polygon> {
    Polygon(std::initializer_list<ShortPoint> points, const char* description) : DrawItemCase(description) {
        // Sets the points one by one through the item's own method, which makes room for them.
        for (unsigned int i = 0; const ShortPoint& point : points) SetPoint(i++, {point, kRed});
    }
};
constexpr const char* kOutlined =
    R"(<DrawClass><OutlineColor red="0" green="0" blue="255"/><OutlineThickness>2</OutlineThickness></DrawClass>)";

TEST(ColorRect, FillsItsSize) {
    DrawItemCase<KCDrawGraph_ColorRect> rect(
        R"(<DrawClass Type="DrawColorRect"><FillColor red="255" green="0" blue="0"/></DrawClass>)");
    rect.SetDrawableRect({10, 20, 40, 60});
    const Drawing drawing(rect);
    const std::vector<short> corners = drawing->Values(0);
    // The width is 60 - 20 = 40, and the smallest value is 0: corners count from the item's own
    // corner, not from its place in the window.
    EXPECT_EQ(std::ranges::max(corners), 40);
    EXPECT_EQ(std::ranges::min(corners), 0);
    // The description gives no alpha, and the colour is opaque.
    EXPECT_EQ(drawing->As<SGSDrawVertices>(1).draw_color, (SGSRGBAColor{255, 0, 0, 255}));
    EXPECT_EQ(
        rect.Written(),
        R"(<DrawClass Type="DrawColorRect"><FillColor red="255" green="0" blue="0" alpha="255"/></DrawClass>)");
}

TEST(Polygons, AreSeparatedAndClosed) {
    const ShortPoint a(1, 1), b(2, 1), c(2, 2);
    // The leading and the doubled separator enclose empty polygons, which must draw nothing.
    Polygon polygon({kSeparator, a, b, c, kSeparator, kSeparator, a, b}, kOutlined);
    const Drawing drawing(polygon);
    // The outline first; the two points at the end are no polygon.
    ASSERT_EQ(drawing->Names(), "DataHere DrawVertices DataHere DataHere DrawVertices");
    // The outline repeats its first point to close, while the filled polygon in record 2 does not.
    EXPECT_EQ(drawing->Values(0), (std::vector<short>{1, 1, 2, 1, 2, 2, 1, 1}));
    EXPECT_EQ(drawing->As<SGSDrawVertices>(1).stroke_width, 2);
    EXPECT_EQ(drawing->As<SGSDrawVertices>(1).draw_color, (SGSRGBAColor{0, 0, 255, 255}));
    EXPECT_EQ(drawing->Values(2), (std::vector<short>{1, 1, 2, 1, 2, 2}));
    EXPECT_EQ(drawing->As<SGSDrawVertices>(4).method, kvGS::ePolygon);

    // Without a description there is no outline, and just the filled polygon is drawn.
    Polygon plain({a, b, c}, nullptr);
    EXPECT_EQ(Drawing(plain)->Names(), "DataHere DataHere DrawVertices");
}

// The renderer walks the stream after all polygons were computed in the same buffers.
TEST(Polygons, KeepTheirPointsWhenThereAreSeveral) {
    Polygon polygon({}, kOutlined);
    const short levels[] = {100, 700};
    unsigned int index = 0;
    for (short level : levels) {
        for (short x = 0; x < 40; ++x) polygon.SetPoint(index++, {{x, level}, kRed});
        polygon.SetPoint(index++, {kSeparator, kRed});
    }
    // With 40 points of four bytes, both outline and filling exceed the threshold of 128, where a
    // pointer could be stored instead of a copy.
    const Drawing drawing(polygon, 128);
    ASSERT_EQ(drawing->size(), 10u);
    for (size_t i = 0; i < 2; ++i)
        for (size_t record : {5 * i, 5 * i + 2})
            for (size_t point = 0; point < 40; ++point) {
                EXPECT_EQ(drawing->Values(record)[2 * point], static_cast<short>(point)) << record;
                EXPECT_EQ(drawing->Values(record)[2 * point + 1], levels[i]) << record;
            }
}

struct Pipe : DrawItemCase<KCDrawGraph_GradientPipe> {
    using DrawItemCase::DrawItemCase;
    /// Fill top of a set; transparent when there is no such set.
    KCRGBAColor FillTop(unsigned int index) const {
        KCRGBAColor fillTop, other;
        // The getter begins with the fill colours, whereas the setter SetColorForIndex takes the
        // line colours first.
        GetColorForIndex(index, fillTop, other, other, other);
        return fillTop;
    }
};

TEST(GradientPipe, IsAStripWithTwoBorders) {
    Pipe pipe("<DrawClass><DataSize>2</DataSize></DrawClass>");
    pipe.GetTopLine()[1] = {1000, 900};
    pipe.GetBottomLine()[1] = {1000, 100};
    // Four different red values show where each colour ends up: 1 and 2 in the top and bottom
    // line, 3 and 4 in the filling.
    pipe.SetColorForIndex(0, {1, 0, 0, 0}, {2, 0, 0, 0}, {3, 0, 0, 0}, {4, 0, 0, 0});
    const Drawing drawing(pipe);
    ASSERT_EQ(drawing->Names(), "DataHere DataHere DrawVertices DataHere DrawVertices DataHere DrawVertices");
    // Top and bottom points alternate, as a triangle strip needs them. The first pair was not set
    // and stays at 0.
    EXPECT_EQ(drawing->Values(0), (std::vector<short>{0, 0, 0, 0, 1000, 900, 1000, 100}));
    EXPECT_EQ(drawing->Values<uint32_t>(1), (std::vector<uint32_t>{3, 4, 3, 4}));
    EXPECT_EQ(drawing->As<SGSDrawVertices>(2).method, kvGS::eTriangleStrip);
    EXPECT_EQ(drawing->Values(3), (std::vector<short>{0, 0, 1000, 900}));
    EXPECT_EQ(drawing->As<SGSDrawVertices>(4).draw_color.red, 1);
    EXPECT_EQ(drawing->Values(5), (std::vector<short>{0, 0, 1000, 100}));
    EXPECT_EQ(drawing->As<SGSDrawVertices>(6).draw_color.red, 2);
    // The top line answers, with the next point at or after 500, which is the one at 1000.
    EXPECT_EQ(pipe.GetAmpOfFreq(500), 900);
    // Both lines exceed a threshold of one byte and still have to be copied.
    kvGS::KCGraphicStreamBinaryWriter points(1);
    EXPECT_EQ(pipe.GetGraphDataAsGraphicStream(points), 0);
    EXPECT_EQ(StreamRecords(points).Names(), "DataHere DataHere") << "the reader may come after the pipe";

    // A thickness of 0 drops both border lines. The description read next says nothing about it,
    // so they stay away.
    pipe.SetLineThickness(0);
    pipe.Read("<DrawClass><XScale>0.5</XScale><YScale>-2</YScale></DrawClass>");
    const Drawing bare(pipe);
    ASSERT_EQ(bare->size(), 3u);
    EXPECT_EQ(bare->As<SGSDrawVertices>(2).scale.h, 0.5f);
    EXPECT_EQ(bare->As<SGSDrawVertices>(2).scale.v, -2);
    Pipe neverRead;
    neverRead.ResizeGraph(1);
    EXPECT_EQ(Drawing(neverRead)->Values<uint32_t>(1)[0], 0xFF000000) << "black";
}

TEST(GradientPipe, KeepsItsColorSetWhenItIsReadAgain) {
    constexpr const char* description = R"(<DrawClass Type="DrawGradientPipe">
        <FillColorTop red="255" green="0" blue="0"/>
        <Colors Index="2"><FillColorTop red="0" green="0" blue="255"/></Colors>
        <Colors Index="-1"/><Colors Index="65536"/><Colors Index="x"/><Colors/></DrawClass>)";
    // Index 2 creates set 1 as well, filled with black. A negative, too large, unreadable or
    // missing index adds no set, so there are three and number 3 is transparent.
    Pipe pipe(description);
    const KCRGBAColor sets[] = {kRed, kBlack, kBlue, KCRGBAColor()};
    for (unsigned int i = 0; i < 4; ++i) EXPECT_EQ(pipe.FillTop(i), sets[i]) << i;
    // There is no set 3, so the choice is ignored and 0 remains.
    pipe.SetColorIndex(3);
    EXPECT_EQ(pipe.GetColorIndex(), 0u);
    pipe.SetColorIndex(2);
    pipe.Read(description);
    EXPECT_EQ(pipe.GetColorIndex(), 2u);
    EXPECT_EQ(pipe.FillTop(0), kRed);
    EXPECT_EQ(pipe.FillTop(2), kBlue);
    // Colours from a window go into set 0, even while set 2 is chosen.
    pipe.ReadForGUI(R"(<FillColorTop red="0" green="0" blue="255"/>)");
    EXPECT_EQ(pipe.GetColorIndex(), 2u);
    EXPECT_EQ(pipe.FillTop(0), kBlue);
    // Brings back the red of set 0, on which the comparisons after copying and writing rely.
    pipe.Read(description);

    const std::unique_ptr<KCGraphDataBase> copy(pipe.Clone());
    // A copy takes over the colours but starts with set 0.
    EXPECT_EQ(dynamic_cast<KCDrawGraph_GradientPipe&>(*copy).GetColorIndex(), 0u);
    Pipe again(pipe.Written().c_str());
    for (unsigned int i = 0; i < 4; ++i) EXPECT_EQ(again.FillTop(i), sets[i]) << i;
    EXPECT_TRUE(again.Written().starts_with(R"(<DrawClass Type="DrawGradientPipe"><DataSize>0</DataSize>)"));

    // Set 2 is gone with this description, so the choice must fall back to an existing one.
    pipe.Read("<DrawClass/>");
    EXPECT_EQ(pipe.GetColorIndex(), 0u);
}

TEST(LineSeries, LeavesOutLinesWithoutLength) {
    DrawItemCase<KCDrawGraph_LineSeries> lines;
    lines.SetLine(2, {{1, 2}, {3, 4}, kRed});
    EXPECT_EQ(lines.GetGraphSize(), 3u);
    const Drawing drawing(lines);
    ASSERT_EQ(drawing->Names(), "DataHere DataHere DrawVertices");
    EXPECT_EQ(drawing->Values(0), (std::vector<short>{1, 2, 3, 4}));
    // Red is the lowest byte and alpha the highest, once for each end of the line.
    EXPECT_EQ(drawing->Values<uint32_t>(1), (std::vector<uint32_t>{0xFF0000FF, 0xFF0000FF}));
    EXPECT_EQ(drawing->As<SGSDrawVertices>(2).method, kvGS::eStraightLines);
    EXPECT_EQ(drawing->As<SGSDrawVertices>(2).stroke_width, 2);
}

TEST(PointSeries, DrawsDotsOrSquares) {
    DrawItemCase<KCDrawGraph_PointSeries> points("<DrawClass><PointSize>3</PointSize></DrawClass>");
    points.AddPoint(0, {{1, 2}, kRed});
    EXPECT_EQ(Drawing(points)->As<SGSDrawVertices>(2).method, kvGS::ePoints);
    EXPECT_EQ(points.Written().find("DrawSquarePoints"), std::string::npos);
    // Reading adds the squares and keeps both the point and the size of 3, since the description
    // mentions neither.
    points.Read("<DrawClass><DrawSquarePoints/></DrawClass>");
    const Drawing drawing(points);
    EXPECT_EQ(drawing->As<SGSDrawVertices>(2).method, kvGS::ePointSquares);
    EXPECT_EQ(drawing->As<SGSDrawVertices>(2).stroke_width, 3);
    EXPECT_NE(points.Written().find("<PointSize>3.000000</PointSize><DrawSquarePoints/>"), std::string::npos);
}

TEST(OvalSeries, StandsOnTheBottomLeftCorner) {
    DrawItemCase<KCDrawGraph_OvalSeries> ovals;
    ovals.SetOval(0, {{100, 50, 200, 50}, kRed, 0}); // no width
    ovals.SetOval(1, {{100, 50, 200, 250}, kRed, 1.5f});
    const Drawing drawing(ovals);
    ASSERT_EQ(drawing->Names(), "BeginFrame DrawOval EndFrame");
    // Moves the origin to the bottom left corner, so that heights count upwards as negative y.
    EXPECT_EQ(drawing->As<kvGS::SGSFrame>(0).rect, (kvGS::SGSRect{0, 100, 0, 0}));
    const auto& oval = drawing->As<kvGS::SGSDrawOval>(1);
    // With scales of 0.2 and -0.1, left 50 becomes 10 and width 200 becomes 40; top 100 becomes
    // -10 and height 100 becomes -10.
    EXPECT_EQ(oval.rect, (kvGS::SGSRect{10, -10, 40, -10}));
    // The field is an integer that carries the bits of the float unchanged; converting the number
    // instead would lose the half.
    EXPECT_EQ(std::bit_cast<float>(uint32_t{oval.extra}), 1.5f);
    EXPECT_EQ(oval.slices_num, 20);
}

} // namespace
