/*
 * Fills vertex and colour arrays, lets them write draw instructions into a stream and reads the
 * records back. The arrays keep points, colours, style and range between calls, so one object can
 * draw several times and later settings affect later draws only. The tests cover how that state
 * ends up in records, how long strips are split and what happens when colours are missing.
 */
#include "GraphicStream/VertexArrays.h"

#include "Core/Errors.h"
#include "support/StreamRecords.h"

#include <cmath>

namespace {

using namespace kvGS;

// Makes members of the base reachable for the tests. Point i lies at (i, i), so a value tells
// which point it came from.
struct Arrays : KCGSArrays {
    using KCGSArrays::CheckVerticesAndDimensionsConsistancy;
    using KCGSArrays::VerticesTypeToString;

    explicit Arrays(short points = 0) {
        for (short i = 0; i < points; ++i) AddPoint_2Ds(i, i);
    }
};

TEST(VertexArrays, DrawWithTheirStyle) {
    KCGraphicStreamBinaryWriter writer;
    Arrays arrays(10);
    arrays.GetDrawInstructionsLineStrip(writer, {}, {});
    arrays.SetAntialias(false).SetXorMode(true);
    arrays.GetDrawInstructionsPointSquares(writer, {1, -1, 1}, {1000, 1000});
    // Adds the colour ten times, once for each point. That gives the 40 colour values below and
    // sets flag 2 in the last command.
    arrays.AddColor_4ub(1, 2, 3, 4, 10);
    arrays.GetDrawInstructionsForClipLine(writer, {}, {}, ePolygon);
    const StreamRecords records(writer);
    ASSERT_EQ(records.Names(), "DataHere DrawVertices DataHere DrawVertices DataHere DataHere ClipVertices");
    EXPECT_EQ(records.As<SGSData>(0).count, 20);
    const struct {
        size_t record;
        int method;
        // 5 is 1 for no antialiasing plus 4 for XOR; 7 adds 2 for colours in the data.
        unsigned flags;
    } commands[] = {{1, eLineStrip, 0}, {3, ePointSquares, 5}, {6, ePolygon, 7}};
    for (const auto& c : commands) {
        EXPECT_EQ(records.As<SGSDrawVertices>(c.record).method, c.method);
        EXPECT_EQ(records.As<SGSDrawVertices>(c.record).flags.Word(), c.flags);
    }
    EXPECT_EQ(records.As<SGSDrawVertices>(3).scale.v, -1);
    EXPECT_EQ(records.As<SGSData>(5).purpose, eRGBAColor);
    EXPECT_EQ(records.As<SGSData>(5).count, 40);
}

TEST(VertexArrays, SplitLongStrips) {
    std::vector<KCPoint2D<short>> points(40000);
    std::vector<KCRGBColor> colors(40000);
    for (size_t i = 0; i < points.size(); ++i) {
        points[i].x = static_cast<short>(i);
        colors[i].red = static_cast<uint8_t>(i);
    }
    for (const bool byReference : {false, true}) {
        KCGraphicStreamBinaryWriter writer;
        Arrays arrays;
        arrays.AddPoints_2Ds(points.data(), points.size(), byReference);
        arrays.AddColors_3ub(colors.data(), colors.size(), byReference);
        // By reference the arrays use the caller's memory, which must outlive them. Otherwise they
        // hold a copy, and as the records point into it, the arrays must still exist when the
        // records are read.
        EXPECT_EQ(arrays.GetVerticesPtr() == points.data(), byReference);
        EXPECT_EQ(arrays.GetDrawInstructionsLineStrip(writer, {}, {}), 0);
        const StreamRecords records(writer);
        ASSERT_EQ(records.Names(), "DataPtr DataPtr DrawVertices DataPtr DataPtr DrawVertices");
        // A part holds at most 32767 points, 65534 values. The next part starts again at point
        // 32766, the last one of the part before, so that the line has no gap: 40000 - 32766 =
        // 7234 points, 14468 values. Colours are split at the same point.
        EXPECT_EQ(records.As<SGSData>(0).count, 65534);
        EXPECT_EQ(records.As<SGSData>(3).count, 14468);
        EXPECT_EQ(records.Values(3).front(), 32766);
        EXPECT_EQ(records.Values<uint8_t>(4).front(), 32766 % 256);
    }
}

TEST(VertexArrays, DrawARange) {
    const struct {
        uint64_t first, end;
        // The end is exclusive: 2 to 4 draws points 2 and 3. A range behind the five points writes
        // nothing at all, while an empty range such as 3 to 3 means all points.
        std::vector<short> expected;
    } cases[] = {{2, 4, {2, 2, 3, 3}}, {8, 12, {}}, {3, 3, {0, 0, 1, 1, 2, 2, 3, 3, 4, 4}}};
    for (const auto& c : cases) {
        KCGraphicStreamBinaryWriter writer;
        Arrays arrays(5);
        arrays.SetRange(c.first, c.end).GetDrawInstructionsPoints(writer, {}, {});
        const StreamRecords records(writer);
        ASSERT_EQ(records.size(), c.expected.empty() ? 0 : 2);
        if (records.size() != 0) {
            EXPECT_EQ(records.Values(0), c.expected);
        }
    }
}

TEST(VertexArrays, ReportMissingColors) {
    KCGraphicStreamBinaryWriter writer;
    Arrays arrays(10);
    arrays.AddColor_4ub(1, 2, 3, 4, 2);
    EXPECT_EQ(arrays.GetDrawInstructionsLineStrip(writer, {}, {}), eGMNoColors);
    // The points are already in the stream when the shortage of colours, 2 for 10 points, is
    // noticed. The draw command is left out.
    EXPECT_EQ(StreamRecords(writer).Names(), "DataHere");
}

TEST(VertexArrays, CountThePointsOfTheLastKind) {
    Arrays arrays(3);
    EXPECT_FALSE(arrays.CheckVerticesAndDimensionsConsistancy(Arrays::eFloatVerticesType, 3));
    // Adding points of another kind makes the three short points stop counting: two points of
    // three floats are 24 bytes. Colours are counted apart, five of 3 bytes.
    arrays.AddPoint_3Df(1, 2, 3).AddPoint_3Df(4, 5, 6).AddColor_3ub(1, 2, 3, 5);
    EXPECT_TRUE(arrays.CheckVerticesAndDimensionsConsistancy(Arrays::eFloatVerticesType, 3));
    EXPECT_EQ(arrays.GetNumVertices(), 2u);
    EXPECT_EQ(arrays.GetVerticesSizeInBytes(), 24u);
    EXPECT_EQ(arrays.GetColorsSizeInBytes(), 15u);

    // The copy has its own counts, so clearing the source leaves it alone.
    kvOGL::Draw::KCOGLArrays copy(arrays);
    arrays.Start();
    EXPECT_EQ(arrays.GetNumVerticesTotal(), 0u);
    EXPECT_EQ(arrays.GetVerticesPtr(), nullptr);
    EXPECT_EQ(arrays.GetSingleVerticeSizeInBytes(), 0u);
    EXPECT_EQ(arrays.GetNumColors(), 0u);
    EXPECT_EQ(copy.GetNumVertices(), 2u);
    EXPECT_STREQ(Arrays::VerticesTypeToString(7), "Unknown vertices type");
}

TEST(VertexArrays, DrawAnOvalAsAFan) {
    // Even with a threshold of 1 the fan's points go inline, so they do not depend on memory
    // outside the stream.
    KCGraphicStreamBinaryWriter writer(1);
    Arrays arrays;
    arrays.GetDrawInstructionsOval(writer, {0, 0, 50, 100}, 4, 0, 360);
    const StreamRecords records(writer);
    ASSERT_EQ(records.Names(), "BeginFrame DataHere DrawVertices EndFrame");
    // The rectangle is 100 wide and 50 high. The frame's origin is its centre, (50, 25), and the
    // points are relative to that.
    EXPECT_EQ(records.As<SGSFrame>(0).rect, (SGSRect{50, 25, 0, 0}));
    EXPECT_EQ(records.As<SGSDrawVertices>(2).method, eTriangleFan);
    std::vector<float> points = records.Values<float>(1);
    // Sine and cosine leave tiny remainders, which rounding to thousandths removes. Adding 0.0f
    // turns a negative zero into a plain one.
    for (float& coordinate : points) coordinate = std::round(coordinate * 1000) / 1000 + 0.0f;
    // Four slices need the centre and five rim points, the last repeating the first to close the
    // oval.
    EXPECT_EQ(points, (std::vector<float>{0, 0, 0, -25, 50, 0, 0, 25, -50, 0, 0, -25}));
}

} // namespace
