/*
 * Checks the typed point container behind the graphs: looking up amplitudes, exporting to a
 * graphic stream, and reading and writing descriptions. Graph puts elements straight into the
 * container, so a test can start from known data without a description. What was drawn or exported
 * is judged by the records that StreamRecords finds in the writer.
 */
#include "Drawing/GraphData.h"

#include "XML/Element.h"
#include "support/StreamRecords.h"

#include <memory>

namespace {

using ShortPoint = KCPoint2D<short>;

KTResContainerType* s_NoContainer = nullptr;

template <class T> struct Graph : KCGraphData<T> {
    Graph() : KCGraphData<T>(s_NoContainer) {}
    explicit Graph(std::vector<T> elements) : Graph() { this->m_Elements = std::move(elements); }
};

XML::CXMLElement Description(const char* type, int size) {
    XML::CXMLElement element("DrawClass");
    element.AddAttrib("Type", type);
    element.Add("DataSize", size, std::dec);
    return element;
}

TEST(GraphData, AnswersTheAmplitudeAtAFrequency) {
    Graph<ShortPoint> curve({{0, 100}, {10, 200}, {20, 300}});
    // The first point whose x is not below the frequency answers: 10.5 passes over 10 and takes
    // the 300 of point 20. Before the first point its own value holds, and past the last one the
    // answer is 500.
    const double cases[][2] = {{-5, 100}, {10, 200}, {10.5, 300}, {20, 300}, {21, 500}};
    for (const auto& [x, y] : cases) EXPECT_EQ(curve.GetAmpOfFreq(x), y) << x;
    EXPECT_EQ(Graph<ShortPoint>().GetAmpOfFreq(0), 500);
    // Float points answer 0 even where a point matches exactly.
    EXPECT_EQ(Graph<KCPoint2D<float>>({{0, 100}}).GetAmpOfFreq(0), 0);
}

TEST(GraphData, ExportsItsPoints) {
    kvGS::KCGraphicStreamBinaryWriter writer;
    EXPECT_EQ(Graph<ShortPoint>({{1, 2}}).GetGraphDataAsGraphicStream(writer), 0);
    EXPECT_EQ(Graph<ShortPoint>().GetGraphDataAsGraphicStream(writer), 0);
    EXPECT_EQ(Graph<KCPoint2D<float>>({{3, 4}}).GetGraphDataAsGraphicStream(writer), 0);
    // An element type that is no point is refused and leaves no record, so four calls make three
    // records.
    EXPECT_EQ(Graph<int>({1}).GetGraphDataAsGraphicStream(writer), -18001);
    const StreamRecords records(writer);
    ASSERT_EQ(records.size(), 3u);
    EXPECT_EQ(records.Values(0), (std::vector<short>{1, 2}));
    // An empty graph still writes its data record, with a count of 0.
    EXPECT_EQ(records.As<kvGS::SGSData>(1).count, 0);
    EXPECT_EQ(records.As<kvGS::SGSData>(2).purpose, 0x32747066);
}

TEST(GraphData, KeepsWhatADescriptionSays) {
    XML::CXMLElement description = Description("GraphData", 3);
    auto* color = description.Add("GraphColor");
    for (const char* channel : {"red", "green", "blue", "alpha"}) color->AddAttrib(channel, 7);
    auto* rect = description.Add("PositionRect");
    rect->AddAttrib("right", 200);
    Graph<double> graph({1, 2});
    graph.ReadFromXML(&description);
    ASSERT_EQ(graph.GetGraphSize(), 3u);
    EXPECT_EQ(static_cast<double*>(graph.GetGraphData())[0], 0) << "new elements replace the old ones";

    // Writing a clone instead of the graph shows that colour, rectangle and size are copied too.
    const std::unique_ptr<KCGraphDataBase> clone(graph.Clone());
    XML::CXMLElement written("DrawClass");
    EXPECT_EQ(clone->WriteToXML(&written), &written);
    EXPECT_STREQ(written.GetAttribString("Type").c_str(), "GraphData");
    EXPECT_STREQ(written.GetAttribString("DataType").c_str(), "double");
    EXPECT_STREQ(written.SubElementText("DataSize"), "3");
    Graph<double> again;
    again.ReadFromXML(&written);
    EXPECT_EQ(again.GetColor(), KCRGBAColor(7, 7, 7, 7));
    // Just the right edge was given, the last argument here; the other edges read as 0.
    EXPECT_EQ(again.GetDrawableRect(), (KURect<short>(0, 0, 0, 200)));

    // An item of another name says all with it; no rectangle is written when there is none.
    XML::CXMLElement other = Description("DrawLineStrip", 0), plain("DrawClass");
    Graph<ShortPoint> strip;
    strip.ReadFromXML(&other);
    strip.WriteToXML(&plain);
    EXPECT_FALSE(plain.AttribExists("DataType"));
    EXPECT_EQ(plain.SubElement("PositionRect"), nullptr);
}

TEST(GraphData, IgnoresSizesBeyondReason) {
    Graph<ShortPoint> graph({{1, 2}});
    // One above a million, one above a signed 32-bit number and one above 64 bits. Each must leave
    // the existing element alone.
    for (const char* size : {"1000001", "4000000000", "99999999999999999999"}) {
        XML::CXMLElement description("DrawClass");
        description.Add("DataSize", size);
        graph.ReadFromXML(&description);
        EXPECT_EQ(graph.GetGraphSize(), 1u) << size;
    }
}

TEST(GraphData, CopiesWhatItComputesForADrawing) {
    Graph<ShortPoint> graph;
    // Four points take 16 bytes and so exceed the threshold of 8. The first round must copy them
    // all the same, because byReference is false; the second may store a pointer.
    kvGS::KCGraphicStreamBinaryWriter writer(8);
    const ShortPoint stored[4] = {};
    for (const bool byReference : {false, true}) {
        graph.GetGSArrays().Start().AddPoints_2Ds(stored, 4, byReference);
        graph.GetGSArrays().GetDrawInstructionsLineStrip(writer, {}, {});
    }
    EXPECT_EQ(StreamRecords(writer).Names(), "DataHere DrawVertices DataPtr DrawVertices");
}

} // namespace
