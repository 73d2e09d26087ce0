/*
 * Writes a stream of points, draw commands and metadata, runs the extractor over it and checks
 * which parameter each graph belongs to. Points and parameter stay in force from one draw command
 * to the next.
 */
#include "GraphicStream/GraphExtractor.h"

#include "GraphicStream/Writer.h"

#include <gtest/gtest.h>

namespace {

using namespace kvGS;

TEST(GraphExtractor, FindsTheGraphsOfParameters) {
    const KCPoint2D<short> points[] = {{1, 2}, {3, 4}};
    const KCPoint2D<float> others[] = {{1, 2}};
    const SGSDrawVertices vertices;
    KCGraphicStreamBinaryWriter writer;
    writer.OpenStream({})
        .DrawVertices(vertices)
        .Data(points, 2, ePoint2D)
        .DrawVertices(vertices)
        .MetaData("ParamID: 12")
        .Data(others, 1, eFloatPoint2D)
        .DrawVertices(vertices);
    // None of these is the exact prefix followed by digits alone, so the five draws keep parameter
    // 12.
    for (const char* text : {"ParamID: x7", "ParamID: -7", "ParamID: 7 ", "ParamID: ", "Param: 7"})
        writer.MetaData(text).DrawVertices(vertices);
    writer.MetaData("ParamID: 7")
        .DrawVertices(vertices)
        .ClipVertices(SGSDrawVertices(eClipVertices))
        .CloseFrame(eEndStream);

    std::vector<GraphInfo> graphs;
    KCGSGraphExtractor extractor(graphs);
    EXPECT_EQ(extractor.ExecStream(static_cast<char*>(writer.GetStreamMemObj().GetPtr())), 0);
    std::vector<uint64_t> ids;
    for (const GraphInfo& graph : graphs) {
        ids.push_back(graph.paramID);
        // Two short points make 4 values. The single float point has another purpose and does not
        // replace them.
        EXPECT_EQ(graph.points->count, 4);
        EXPECT_EQ(graph.vertices.method, eLineStrip);
    }
    EXPECT_EQ(ids, (std::vector<uint64_t>{GraphInfo::kNoParam, 12, 12, 12, 12, 12, 12, 7}));
}

} // namespace
