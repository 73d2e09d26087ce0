/*
 * Checks the curves drawn as line strips: how they are cut into pieces, styled, smoothed and
 * written back, and the closed curve of the surround scope. Most tests build an item from a
 * description, set its points, draw into a writer and compare the resulting records. A piece of a
 * curve is a data record followed by one draw command for each line on it. Large data may be
 * stored as a pointer, so the tests with a threshold of 128 check what is copied and what is
 * referred to.
 */
#include "Drawing/LineStrips.h"

#include "support/DrawItemCase.h"

#include <cmath>
#include <memory>
#include <stdexcept>

namespace {

using ShortPoint = KCPoint2D<short>;
using FloatPoint = KCPoint2D<float>;
using ShortStrip = DrawItemCase<TKCDrawGraph_LineStrip<ShortPoint>>;
using FloatStrip = DrawItemCase<TKCDrawGraph_LineStrip<FloatPoint>>;
using kvGS::SGSDrawVertices;
using kvGS::SGSRGBAColor;

constexpr const char* kRed = R"(<LineColor red="255" green="0" blue="0" alpha="255"/>)";

std::string Description(const std::string& content) { return "<DrawClass>" + content + "</DrawClass>"; }

// Takes every second record, so it suits curves with one draw command for each piece. Counts are
// coordinates, two for each point.
std::vector<int> DataSizes(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const StreamRecords records(writer);
    std::vector<int> sizes;
    for (size_t i = 0; i < records.size(); i += 2) sizes.push_back(records.As<kvGS::SGSData>(i).count);
    return sizes;
}

TEST(LineStrips, AreDrawnInPieces) {
    // 7 points in pieces of 3 give 3, 3 and 1 points, hence 6, 6 and 2 coordinates; neighbouring
    // pieces share no point. Sizes of 0, -1 or beyond the curve mean one piece. A curve ends after
    // 65535 points: with pieces of 30000 the last one has 65535 - 60000 = 5535 points, or 11070
    // coordinates.
    const struct {
        unsigned int points;
        short pieceSize;
        std::vector<int> sizes;
    } cases[] = {
        {7, 3, {6, 6, 2}}, {6, 3, {6, 6}},
        {7, -1, {14}},     {7, 0, {14}},
        {7, 100, {14}},    {70'000, -1, {2 * 65535}},
        {0, 3, {}},        {70'000, 30'000, {60000, 60000, 11070}},
    };
    for (const auto& [points, pieceSize, sizes] : cases) {
        ShortStrip strip;
        strip.ResizeGraph(points);
        strip.SetSubStripSize(pieceSize);
        kvGS::KCGraphicStreamBinaryWriter writer;
        EXPECT_EQ(strip.GetDrawInstructions(writer), 0);
        EXPECT_EQ(DataSizes(writer), sizes) << points << " points, pieces of " << pieceSize;
    }
    ShortStrip read("<DrawClass><SubStripSize>8</SubStripSize><DataSize>7</DataSize></DrawClass>");
    EXPECT_EQ(read.GetSubStripSize(), -1) << "longer than the curve";
}

TEST(LineStrips, DrawTheOuterLineBelowTheInnerOne) {
    ShortStrip strip(R"(<DrawClass>
        <FGLineColor red="1" green="2" blue="3" alpha="4"/><OuterBGLineColor red="9" green="9" blue="9"/>
        <LineThickness>1.5</LineThickness><Pattern Bits="1111000011110000"/><XOR/><NoAntialiasing/>
        <DataSize>2</DataSize></DrawClass>)");
    strip.SetPoints<ShortPoint>({{1, 2}, {3, 4}});
    kvGS::KCGraphicStreamBinaryWriter writer;
    strip.GetDrawInstructions(writer);
    const StreamRecords records(writer);
    // Both lines use the same points, so the data is written once.
    ASSERT_EQ(records.Names(), "DataHere DrawVertices DrawVertices");
    EXPECT_EQ(records.Values(0), (std::vector<short>{1, 2, 3, 4}));
    const auto& outer = records.As<SGSDrawVertices>(1);
    EXPECT_EQ(outer.stroke_width, 3);
    // The description gives the outer line a background colour but no foreground one, and the
    // black default is drawn.
    EXPECT_EQ(outer.draw_color, (SGSRGBAColor{0, 0, 0, 255}));
    const auto& inner = records.As<SGSDrawVertices>(2);
    EXPECT_EQ(inner.stroke_width, 1.5f);
    EXPECT_EQ(inner.draw_color, (SGSRGBAColor{1, 2, 3, 4}));
    // The first digit of the text is the highest bit.
    EXPECT_EQ(inner.stroke_pattern, 0xF0F0);
    // XOR and pattern without NoAntialiasing give 4 in the PlainLineStrip test; the added 1 comes
    // from switching antialiasing off.
    EXPECT_EQ(inner.flags, TBitVector<unsigned int>(5u));
    EXPECT_EQ(inner.method, kvGS::eLineStrip);
    EXPECT_EQ(inner.logical_size.w, 1000);
    EXPECT_EQ(inner.scale.h, 0.2f);
    // Negative because values grow upwards while pixels grow downwards.
    EXPECT_EQ(inner.scale.v, -0.1f);
    EXPECT_EQ(inner.scale.z, 1);
}

TEST(LineStrips, ChooseTheirColorWhenTheDescriptionDoes) {
    // A colour from the description becomes the strip's own line colour and is written back as
    // FGLineColor; the general graph colour stays black.
    ShortStrip red(Description(kRed).c_str());
    EXPECT_FALSE(red.GetIsRuntimeLineColor());
    EXPECT_EQ(red.GetColor(), KCRGBAColor(0, 0, 0, 255));
    EXPECT_NE(red.Written().find("<FGLineColor red=\"255\" green=\"0\""), std::string::npos);
    EXPECT_TRUE(ShortStrip("<DrawClass/>").GetIsRuntimeLineColor());
}

// The renderer walks the stream after all pieces were computed in one buffer.
TEST(LineStrips, SmoothEveryPieceByItself) {
    FloatStrip strip(R"(<DrawClass><Interpolation Type="Cosine" NumPoints="100"/>
        <SubStripSize>3</SubStripSize><DataSize>6</DataSize></DrawClass>)");
    strip.SetPoints<FloatPoint>({{0, 100}, {500, 100}, {1000, 100}, {0, 700}, {500, 700}, {1000, 700}});
    // A smoothed piece is well over 128 bytes, yet it must be copied: a pointer would lead into
    // the shared buffer, which by then holds the last piece.
    kvGS::KCGraphicStreamBinaryWriter writer(128);
    strip.GetDrawInstructions(writer);
    const StreamRecords records(writer);
    ASSERT_EQ(records.Names(), "DataHere DrawVertices DataHere DrawVertices");
    // Each piece lies flat at its own level. Smoothing across the border, or a buffer overwritten
    // by the second piece, would bring other heights into the first.
    for (const auto& [record, level] : {std::pair(0, 100.0f), std::pair(2, 700.0f)}) {
        const std::vector<float> values = records.Values<float>(static_cast<size_t>(record));
        // Three points are six values, so this many prove that the piece was smoothed.
        ASSERT_GT(values.size(), 150u);
        // Odd positions hold the y values.
        for (size_t i = 1; i < values.size(); i += 2) EXPECT_FLOAT_EQ(values[i], level) << record << ' ' << i;
    }
}

TEST(LineStrips, FollowTheLastWindow) {
    const auto blue = [](int value) {
        return "<LineColor red='0' green='0' blue='" + std::to_string(value) + "' alpha='255'/>";
    };
    FloatStrip strip(Description(blue(1) + "<Interpolation NumPoints='300' AdaptToResolution=''/>"
                                           "<DataSize>500</DataSize>")
                         .c_str());
    for (int i = 0; i < 500; ++i) static_cast<FloatPoint*>(strip.GetGraphData())[i] = {float(2 * i), 500};
    /// The blue of the line, and its points.
    const auto drawn = [&strip] {
        kvGS::KCGraphicStreamBinaryWriter writer(128);
        strip.GetDrawInstructions(writer);
        const StreamRecords records(writer);
        return std::pair(int(records.As<SGSDrawVertices>(1).draw_color.blue),
                         records.As<kvGS::SGSData>(0).count);
    };
    // The count before any window has been read is the one to keep.
    const int points = drawn().second;
    // None of these names a number of points, not even the one with an Interpolation element. The
    // setting from the first description has to survive while the colour changes.
    for (const char* content :
         {"", "<LineThickness>2</LineThickness>", "<Interpolation AdaptToResolution=''/>"}) {
        strip.ReadForGUI(content + blue(2));
        EXPECT_EQ(drawn(), std::pair(2, points)) << content;
    }
    strip.ReadForGUI(blue(0));
    EXPECT_EQ(drawn().first, 0) << "black is a colour, too";
    // A colour set by code outranks those that windows bring later, so the 3 below has no effect.
    strip.SetLineColor({0, 0, 2, 255});
    strip.ReadForGUI(blue(3));
    EXPECT_EQ(drawn().first, 2) << "the plug-in's goes before it";
}

TEST(LineStrips, ReferToTheirOwnPoints) {
    FloatStrip strip("<DrawClass><DataSize>40</DataSize></DrawClass>");
    kvGS::KCGraphicStreamBinaryWriter writer(128);
    strip.GetDrawInstructions(writer);
    const StreamRecords records(writer);
    ASSERT_EQ(records.Names(), "DataPtr DrawVertices");
    // 40 float points take 320 bytes and need no computing, so the stream points into the strip
    // itself. The strip must stay alive and unchanged until the stream has been read.
    EXPECT_EQ(records.As<kvGS::SGSData>(0).Payload(), strip.GetGraphData());
}

TEST(LineStrips, WriteWhatTheyRead) {
    // Elements stand in the order in which they are written, with six decimals, since the whole
    // text is searched for as one piece.
    const std::string texts[] = {
        R"(<LineThickness>2.500000</LineThickness><NoAntialiasing/><Pattern Bits="0000000000000101"/><XOR/>)"
        R"(<SubStripSize>2</SubStripSize>)",
        R"(<OuterFGLineColor red="1" green="2" blue="3" alpha="4"/><LineThickness>1.000000</LineThickness>)"
        R"(<OuterLineThickness>4.000000</OuterLineThickness><Pattern/>)",
    };
    for (const std::string& text : texts) {
        // Five points leave room for the piece size of 2, which would be dropped if it were longer
        // than the curve.
        ShortStrip strip(Description(text + "<DataSize>5</DataSize>").c_str());
        // Written from a clone, so that a setting forgotten in copying is noticed as well.
        const std::unique_ptr<KCGraphDataBase> copy(strip.Clone());
        XML::CXMLElement written("DrawClass");
        copy->WriteToXML(&written);
        EXPECT_NE(XMLText::Text(written).find(text), std::string::npos) << XMLText::Text(written);
    }
    // Only float points are smoothed.
    constexpr const char* smooth = R"(<DrawClass><Interpolation Type="Cosine"/></DrawClass>)";
    EXPECT_NE(FloatStrip(smooth).Written().find(R"(<Interpolation Type="Cosine" )"), std::string::npos);
    EXPECT_EQ(ShortStrip(smooth).Written().find("Interpolation"), std::string::npos);
}

TEST(LineStrips, RefusePatternsThatAreNoBits) {
    // The exceptions leave the constructor, which reads the description. The second pattern is all
    // digits, but 32 ones exceed a signed 32-bit number.
    EXPECT_THROW(ShortStrip(R"(<DrawClass><Pattern Bits="x"/></DrawClass>)"), std::invalid_argument);
    EXPECT_THROW(ShortStrip(R"(<DrawClass><Pattern Bits="11111111111111111111111111111111"/></DrawClass>)"),
                 std::out_of_range);
}

TEST(PlainLineStrip, DrawsInTheGraphColor) {
    DrawItemCase<KCDrawGraph_LineStrip> strip(
        Description(std::string(kRed) + "<Pattern/><XOR/><LineThickness>2</LineThickness>").c_str());
    strip.SetPoints<ShortPoint>({{5, 6}});
    kvGS::KCGraphicStreamBinaryWriter writer;
    strip.GetDrawInstructions(writer);
    const StreamRecords records(writer);
    ASSERT_EQ(records.Names(), "DataHere DrawVertices");
    const auto& command = records.As<SGSDrawVertices>(1);
    // Unlike the strips above, this one takes LineColor as its graph colour and draws with it.
    EXPECT_EQ(command.draw_color, (SGSRGBAColor{255, 0, 0, 255}));
    // A Pattern element without bits stands for alternating ones and zeros.
    EXPECT_EQ(command.stroke_pattern, 0xAAAA);
    EXPECT_EQ(command.stroke_width, 2);
    EXPECT_EQ(command.flags, TBitVector<unsigned int>(4u));
    EXPECT_NE(strip.Written().find("<LineThickness>2.000000</LineThickness><Pattern/><XOR/><Font>"),
              std::string::npos)
        << strip.Written();
}

struct SurroundScope : DrawItemCase<KCDrawGraph_SurroundScope> {
    explicit SurroundScope(short radius, unsigned int curvePoints) {
        // The order is top, left, bottom, right, so the area is 400 wide and 220 high.
        SetDrawableRect({0, 0, 220, 400}); // 0.1 pixels for a unit, centre (200, 110)
        // Five equal radii, so the curve through them should be a circle.
        SetPoints<ShortPoint>({{radius, 0}, {radius, 0}, {radius, 0}, {radius, 0}, {radius, 0}});
        SetNumCurvePoints(curvePoints);
    }
    std::vector<short> Vertices() {
        kvGS::KCGraphicStreamBinaryWriter writer(128);
        GetDrawInstructions(writer);
        // The first stream is read after this change, so its vertices must be a copy and not a
        // pointer into the object.
        SetPoints<ShortPoint>({}); // drawn again elsewhere, the same object changes
        kvGS::KCGraphicStreamBinaryWriter other;
        GetDrawInstructions(other);
        EXPECT_EQ(other.GetStreamMemObj().GetPtrSize(), 0u) << "nothing without its five points";
        return StreamRecords(writer).Values(0);
    }
};

TEST(SurroundScope, IsAClosedCurveAroundTheCentre) {
    // A radius of 1000 units is 100 pixels, which from the centre (200, 110) leads up to y = 10.
    const std::vector<short> top = {200, 10};
    // Too few points to go round; what remains is the start and its repetition that closes the
    // curve.
    for (unsigned int count : {0u, 1u})
        EXPECT_EQ(SurroundScope(1000, count).Vertices(), (std::vector<short>{200, 10, 200, 10}));
    const std::vector<short> circle = SurroundScope(1000, 90).Vertices();
    // 90 points and the first one again, with two coordinates each.
    ASSERT_EQ(circle.size(), 2 * 91u);
    EXPECT_EQ(std::vector(circle.begin(), circle.begin() + 2), top);
    EXPECT_EQ(std::vector(circle.end() - 2, circle.end()), top);
    for (size_t i = 0; i < circle.size(); i += 2)
        EXPECT_NEAR(std::hypot(circle[i] - 200, circle[i + 1] - 110), 100, 1.5) << i;
    // The second point lies to the left of the top.
    EXPECT_LT(circle[2], 200) << "counter-clockwise";
    for (short coordinate : SurroundScope(0, 4).Vertices())
        EXPECT_TRUE(coordinate == 200 || coordinate == 110);
}

} // namespace
