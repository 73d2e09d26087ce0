/*
 * Builds a tree of XML elements while the base engine walks the stream. The open elements form a
 * stack: the beginning of a stream or frame pushes one, its end pops it, and what is drawn in
 * between goes into the top one. A stream must therefore be open before anything is drawn. Text
 * and shapes combine their own record with earlier ones: the latest data, the font and the current
 * frame.
 */
#include "GraphicStream/ToSVG.h"

#include "Core/Errors.h"
#include "XML/Element.h"

#include <algorithm>
#include <optional>

namespace kvKelvoV13_1_0_186::kvGS {
namespace {

/// How a text stands on one axis of its frame; without a position it begins at the frame's origin.
struct Alignment {
    const char* name;
    std::optional<int> position;
};

// In a frame 80 wide, eRight gives "end" at 80, so the text ends at the right edge; eHCenter gives
// "middle" at 40.
Alignment HorizontalAlignment(int code, int width) {
    switch (code) {
    case eHCenter: return {"middle", width / 2};
    case eRight: return {"end", width};
    default: return {"start", {}};
    }
}

Alignment VerticalAlignment(int code, int height) {
    switch (code) {
    case eBottom: return {"bottom", height};
    case eVCenter: return {"middle", height / 2};
    case eTop: return {"hanging", {}};
    // Unlike eVCenter, an unknown code gets no y, so the text's middle lies on the frame's upper
    // edge.
    default: return {"middle", {}};
    }
}

/// Null for methods without a shape in SVG.
const char* ShapeName(int method) {
    switch (method) {
    case ePolygon: return "polygon";
    case eStraightLines:
    case eLineStrip:
    case eTriangleStrip: return "polyline";
    default: return nullptr;
    }
}

void SetSize(XML::CXMLElement& element, const SGSRect& rect) {
    element.SetAttrib("width", rect.w);
    element.SetAttrib("height", rect.h);
}

void SetPixels(XML::CXMLElement& element, const char* name, auto pixels) {
    KCFixedString<31> text;
    element.SetAttrib(name, (text << pixels << "px").c_str());
}

/// Keeps the sign and the last digits.
void SetPosition(XML::CXMLElement& element, const char* name, std::optional<int> position) {
    if (position) element.SetAttrib(name, KCFixedString<4>(*position).c_str());
}

/// Negative factors mirror the shape within the space of its points.
KCFixedString<127> Mirroring(const SGSDrawVertices& record, const SGSRect& frame) {
    const SGSSize& logical = record.logical_size;
    const bool mirrorX = record.scale.h < 0, mirrorY = record.scale.v < 0;
    KCFixedString<127> transform("translate(");
    // Scaling by -1 alone would move the shape to negative coordinates, so it is shifted back by
    // the extent of its space. With a logical width of 200, x = 30 becomes -30 and then 170. Only
    // the sign of the factors counts here.
    transform << (mirrorX ? logical.w != 0 ? logical.w : frame.w : 0) << ", "
              << (mirrorY ? logical.h != 0 ? logical.h : frame.h : 0) << ") scale(" << (mirrorX ? -1 : 1)
              << ", " << (mirrorY ? -1 : 1) << ')';
    return transform;
}

/// At most `count` of the values, from the first one on.
SGSData Part(const SGSData& values, int first, int count) {
    SGSData part = values;
    part.code = eDataPtr;
    // The address must come from the original: inline values lie right behind its header, and the
    // copy has none behind it. For 16-bit values, first = 4 skips 8 bytes.
    part.address = reinterpret_cast<uint64_t>(values.Payload()) +
                   static_cast<uint64_t>(first) * DataElementSize(values.data_type);
    part.count = std::min(count, values.count - first);
    return part;
}

void DescribeShape(XML::CXMLElement& shape, const SGSDrawVertices& record, const SGSData& points,
                   const SGSRGBAColor& color) {
    std::string coordinates;
    shape.SetAttrib("points", SGSDataToText(points, " ", coordinates));
    KCFixedString<31> colorText;
    SGSRGBAColorToHTMLColor(color, colorText);
    // SVG fills a polyline black unless told "none".
    shape.SetAttrib("fill", record.method == ePolygon ? colorText.c_str() : "none");
    shape.SetAttrib("stroke", colorText.c_str());
    SetPixels(shape, "stroke-width", record.stroke_width);
    shape.SetAttrib("stroke-pattern", record.stroke_pattern);
    // Keeps the line width in pixels although the viewBox may stretch the points.
    shape.SetAttrib("vector-effect", "non-scaling-stroke");
}

} // namespace

// Writes the counter with its highest byte first, then advances it. The start value makes the
// names begin with a letter, as XML ids must, until the counter wraps to 0.
const char* KCGraphicStreamToSVG::NextID(KCFixedStringBase& out) {
    for (int shift = 24; shift >= 0; shift -= 8) {
        const auto byte = static_cast<unsigned char>(m_NextID >> shift);
        out.append_hex_binary(&byte, 1);
    }
    ++m_NextID;
    return out.c_str();
}

XML::CXMLElement& KCGraphicStreamToSVG::Add(const char* name) { return *m_Elements.back()->Add(name); }

int KCGraphicStreamToSVG::BeginStream(SGSStream& record) {
    // The outermost stream fills the caller's element; one that begins inside it gets a nested
    // svg.
    XML::CXMLElement& svg = m_Elements.empty() ? *m_Root : Add("svg");
    m_Elements.push_back(&svg);
    svg.SetAttrib("xmlns", "http://www.w3.org/2000/svg");
    svg.SetAttrib("xmlns:xlink", "http://www.w3.org/1999/xlink");
    svg.SetAttrib("version", "1.1");
    SetPixels(svg, "width", record.rect.w);
    SetPixels(svg, "height", record.rect.h);
    return eNoErr;
}

int KCGraphicStreamToSVG::BeginFrame(SGSFrame& record) {
    XML::CXMLElement& group = Add("g");
    m_Elements.push_back(&group);
    KCFixedString<63> transform("translate(");
    // Translations of nested groups add up: a frame at 10, 20 inside one at 5, 5 has its origin at
    // 15, 25.
    transform << record.rect.x << ", " << record.rect.y << ')';
    group.SetAttrib("transform", transform.c_str());
    SetSize(group, record.rect);
    return eNoErr;
}

int KCGraphicStreamToSVG::CloseElement() {
    const XML::CXMLElement* closed = m_Elements.back();
    m_Elements.pop_back();
    // Only child elements count as content. Nothing is added to a parent while its child is open,
    // so the closed element is still the parent's last and pop_back removes the right one. The
    // outermost element leaves the stack empty and is kept, as the caller owns it.
    if (closed->m_SubElements.empty() && !m_Elements.empty()) {
        m_Elements.back()->m_SubElements.pop_back();
        delete closed;
    }
    return eNoErr;
}

int KCGraphicStreamToSVG::EndStream(SGSCommandHeader&) { return CloseElement(); }
int KCGraphicStreamToSVG::EndFrame(SGSCommandHeader&) { return CloseElement(); }

int KCGraphicStreamToSVG::RotateFrame(SGSFrameRotate& record) {
    // SVG has no such element, so the rotation is noted but not applied. The marker still counts
    // as content and keeps its frame.
    XML::CXMLElement& marker = Add("rf");
    marker.SetAttrib("angleDegrees", record.angleDegrees);
    marker.SetAttrib("xOffset", record.xOffset);
    marker.SetAttrib("yOffset", record.yOffset);
    return eNoErr;
}

int KCGraphicStreamToSVG::Remark(SGSData& record) {
    Add("desc").m_Text = record.Text();
    return eNoErr;
}

int KCGraphicStreamToSVG::ResourcesBaseURL(SGSData& record) {
    const KCFixedString<1023> folder(record.Text().data(), record.Text().size());
    m_ImageFolder = FM::KCStPath(folder.c_str());
    m_ImageFolder.Append("Contents/Resources/PNG_");
    const std::string url = std::string("file://") + m_ImageFolder.GetNativePathString().c_str() + '/';
    // Image references such as "12.png" are resolved against this base. Without the slash at its
    // end, the last folder would be dropped from the result.
    m_Elements.front()->SetAttrib("xml:base", url.c_str());
    return eNoErr;
}

int KCGraphicStreamToSVG::DrawImage(SGSDrawImage& record) {
    if (record.ResID == -1) return eNoErr;
    XML::CXMLElement& image = Add("image");
    SetSize(image, CurrentFrame().frame.rect);
    KCFixedString<31> file;
    image.SetAttrib("href", (file << record.ResID << ".png").c_str());
    return eNoErr;
}

int KCGraphicStreamToSVG::DrawTheText(SGSDrawText& record) {
    XML::CXMLElement& text = Add("text");
    if (const SGSData* data = GetLatestDataOfPurpose(eText)) text.m_Text = data->Text();
    const SGSFont& font = GetFont();
    text.SetAttrib("font-family", KCFixedString<31>(font.name, sizeof font.name).c_str());
    text.SetAttrib("font-size", font.font_size);

    const SGSRect& frame = CurrentFrame().frame.rect;
    const Alignment horizontal = HorizontalAlignment(record.horizontal, frame.w);
    const Alignment vertical = VerticalAlignment(record.vertical, frame.h);
    SetPosition(text, "x", horizontal.position);
    SetPosition(text, "y", vertical.position);
    KCFixedString<127> style("text-anchor: ");
    style << horizontal.name << ";dominant-baseline: " << vertical.name << ';';
    text.SetAttrib("style", style.c_str());
    KCFixedString<31> color;
    text.SetAttrib("fill", SGSRGBAColorToHTMLColor(font.color, color));
    return eNoErr;
}

/// Colours may follow the points that they belong to.
const SGSData* KCGraphicStreamToSVG::LatestPoints() const {
    // The newest record wins, and float points are found as well as integer ones.
    for (auto record = m_LatestData.rbegin(); record != m_LatestData.rend(); ++record)
        if ((*record)->purpose != eRGBColor && (*record)->purpose != eRGBAColor) return *record;
    return nullptr;
}

/// The vertex's own colour when the shape has one for each.
SGSRGBAColor KCGraphicStreamToSVG::ColorOf(const SGSDrawVertices& record, uint64_t vertex) const {
    if (!record.flags.Test(SGSDrawVertices::eColorsInData)) return record.draw_color;
    for (auto data = m_LatestData.rbegin(); data != m_LatestData.rend(); ++data) {
        const uint64_t channels = (*data)->purpose == eRGBAColor ? 4 : (*data)->purpose == eRGBColor ? 3 : 0;
        // A record too short for this vertex is passed over for an older one: vertex 3 needs 16
        // bytes of RGBA or 12 of RGB.
        if (channels == 0 || (*data)->PayloadSize() < (vertex + 1) * channels) continue;
        const auto* color = static_cast<const uint8_t*>((*data)->Payload()) + vertex * channels;
        return {color[0], color[1], color[2], 255};
    }
    return record.draw_color;
}

int KCGraphicStreamToSVG::DrawVertices(SGSDrawVertices& record) {
    const SGSData* points = LatestPoints();
    const char* shapeName = ShapeName(record.method);
    // Checked before anything is added, since an empty svg would keep an otherwise empty frame.
    if (!points || !points->Payload() || !shapeName) return eNoErr;

    const SGSRect& frame = CurrentFrame().frame.rect;
    const SGSSize& logical = record.logical_size;
    XML::CXMLElement& svg = Add("svg");
    SetSize(svg, frame);
    // Maps the logical space onto the frame, each axis on its own because the aspect ratio isn't
    // preserved: 200 by 100 in a frame of 50 by 50 scales x by 0.25 and y by 0.5.
    if (logical.w != 0 && logical.h != 0) {
        KCFixedString<63> viewBox("0 0 ");
        svg.SetAttrib("viewBox", (viewBox << logical.w << ' ' << logical.h).c_str());
    }
    svg.SetAttrib("preserveAspectRatio", "none");
    XML::CXMLElement& group = *svg.Add("g");
    group.SetAttrib("transform", Mirroring(record, frame).c_str());

    // Straight lines are a shape for every two points; all others are one.
    const int step = record.method == eStraightLines ? 4 : points->count;
    // The count is of coordinates, two to a vertex. Eight values of straight lines give two
    // shapes, from 0 and 4, coloured by vertices 0 and 2; other methods run once and take the
    // colour of vertex 0.
    for (int first = 0; first < points->count; first += step)
        DescribeShape(*group.Add(shapeName), record, Part(*points, first, step),
                      ColorOf(record, static_cast<uint64_t>(first) / 2));
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::kvGS
