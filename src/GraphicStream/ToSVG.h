#pragma once

#include "Files/Path.h"
#include "GraphicStream/Engine.h"

namespace kvKelvoV13_1_0_186 {

namespace XML {
class CXMLElement;
}

namespace kvGS {

/// Turns a graphics stream into an SVG document. Clips and ovals are left out; images refer to the files of
/// the plug-in's resources. One object converts one stream.
class KELVO_API KCGraphicStreamToSVG : public KCGraphicStreamEngineBase {
public:
    /// Fills the element, which the caller owns.
    explicit KCGraphicStreamToSVG(XML::CXMLElement* root) : m_Root(root) {}

    /// For derived engines that need names in the document: appends eight hexadecimal digits, new ones with
    /// each call, and returns the text of `out`.
    const char* NextID(KCFixedStringBase& out);

    int BeginStream(SGSStream& record) override;
    int EndStream(SGSCommandHeader& record) override;
    /// Frames in which nothing was drawn don't stay.
    int BeginFrame(SGSFrame& record) override;
    int EndFrame(SGSCommandHeader& record) override;
    int RotateFrame(SGSFrameRotate& record) override;
    int DrawImage(SGSDrawImage& record) override;
    int DrawTheText(SGSDrawText& record) override;
    int DrawVertices(SGSDrawVertices& record) override;
    int Remark(SGSData& record) override;
    int ResourcesBaseURL(SGSData& record) override;

    int DrawOldStyle(SGSOldStyleDraw&) override { return 0; }
    int DrawImageMultipleClips(SGSDrawImageMultipleClips&) override { return 0; }
    int DrawOval(SGSDrawOval&) override { return 0; }
    int ClipVertices(SGSDrawVertices&) override { return 0; }
    int ClipRect(SGSClipRect&) override { return 0; }
    int ClipMultipleRects(SGSClipMultipleRects&) override { return 0; }

private:
    /// In the current element.
    XML::CXMLElement& Add(const char* name);
    int CloseElement();
    const SGSData* LatestPoints() const;
    SGSRGBAColor ColorOf(const SGSDrawVertices& record, uint64_t vertex) const;

    XML::CXMLElement* m_Root;
    std::vector<XML::CXMLElement*> m_Elements; ///< the open ones
    FM::KCStPath m_ImageFolder;
    uint32_t m_NextID = 0xAAAAAAAA;
};

} // namespace kvGS
} // namespace kvKelvoV13_1_0_186
