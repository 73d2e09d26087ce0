#pragma once

#include "GraphicStream/Engine.h"

namespace kvKelvoV13_1_0_186::kvGS {

/// A graph as it was drawn. The points lie in the walked stream, or in the object that drew them.
struct GraphInfo {
    static constexpr uint64_t kNoParam = ~uint64_t{0};

    SGSDrawVertices vertices;
    SGSData* points = nullptr;
    uint64_t paramID = kNoParam; ///< of the parameter whose graph it is
};

/// Collects the graphs of a stream, for readers that want their points. Metadata such as "ParamID: 12" names
/// the parameter of all graphs after it.
class KELVO_API KCGSGraphExtractor : public KCGraphicStreamEngineBase {
public:
    /// Appends to the list, which must outlive this object.
    explicit KCGSGraphExtractor(std::vector<GraphInfo>& graphs) : m_Graphs(graphs) {}

    int MetaData(SGSData& record) override;
    int DrawVertices(SGSDrawVertices& record) override;

    int BeginStream(SGSStream&) override { return 0; }
    int EndStream(SGSCommandHeader&) override { return 0; }
    int BeginFrame(SGSFrame&) override { return 0; }
    int EndFrame(SGSCommandHeader&) override { return 0; }
    int RotateFrame(SGSFrameRotate&) override { return 0; }
    int DrawOldStyle(SGSOldStyleDraw&) override { return 0; }
    int DrawImage(SGSDrawImage&) override { return 0; }
    int DrawImageMultipleClips(SGSDrawImageMultipleClips&) override { return 0; }
    int DrawTheText(SGSDrawText&) override { return 0; }
    int DrawOval(SGSDrawOval&) override { return 0; }
    int ClipVertices(SGSDrawVertices&) override { return 0; }
    int ClipRect(SGSClipRect&) override { return 0; }
    int ClipMultipleRects(SGSClipMultipleRects&) override { return 0; }

private:
    std::vector<GraphInfo>& m_Graphs;
    uint64_t m_ParamID = GraphInfo::kNoParam;
};

} // namespace kvKelvoV13_1_0_186::kvGS
