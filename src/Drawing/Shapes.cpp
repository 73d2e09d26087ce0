/*
 * Draws filled and coloured shapes: a solid rectangle, polygons, a band between two lines, and
 * series of separate lines, points and ovals. Settings come from XML, while the shapes themselves
 * lie in lists of points or descriptions that the accessors open to the owner. GetDrawInstructions
 * walks those lists; most shapes gather their vertices and colours in m_Arrays, begin each batch
 * with Start and finish it with a call that writes it to the stream. Coordinates are in graph
 * units, and GraphScale supplies the factors that fit them to the item's rectangle.
 */
#include "Drawing/Shapes.h"

#include "Drawing/DrawItem.h"
#include "XML/Element.h"

#include <algorithm>
#include <bit>
#include <limits>

using namespace DrawItem;

namespace {
using ShortPoint = KCPoint2D<short>;
// A point at this position ends one polygon and starts the next within the same list, so it can't
// serve as a corner.
constexpr ShortPoint kSeparator(-1000, -1000);
} // namespace

// ---- Colour rectangle ----

void KCDrawGraph_ColorRect::ReadFromXML(const XML::CXMLElement* element) {
    ReadTypeFromXML(*element);
    ReadFields(*element, {{"FillColor", &m_FillColor}});
}

XML::CXMLElement* KCDrawGraph_ColorRect::WriteToXML(XML::CXMLElement* element) const {
    element->SetAttrib("Type", m_Name.c_str());
    WriteField(*element, "FillColor", m_FillColor);
    return element;
}

int KCDrawGraph_ColorRect::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // Takes just the size of m_DrawableRect, not its position: the rectangle begins at 0, 0.
    writer.DrawSolidRect(m_FillColor, KURect<short>(0, 0, m_DrawableRect.Height(), m_DrawableRect.Width()));
    return 0;
}

KCGraphDataBase* KCDrawGraph_ColorRect::Clone() { return new KCDrawGraph_ColorRect(*this); }

// ---- Polygons ----

void KCDrawGraph_Polygon::ReadFromXML(const XML::CXMLElement* element) {
    ReadFields(*element, {{"OutlineColor", &m_OutlineColor},
                          {"FillColor", &m_FillColor},
                          {"OutlineThickness", &m_OutlineThickness},
                          {"NoAntialiasing", &m_NoAntialiasing}});
    KCGraphData::ReadFromXML(element);
}

XML::CXMLElement* KCDrawGraph_Polygon::WriteToXML(XML::CXMLElement* element) const {
    WriteField(*element, "OutlineColor", m_OutlineColor);
    WriteField(*element, "FillColor", m_FillColor);
    WriteField(*element, "OutlineThickness", m_OutlineThickness);
    WriteFlag(*element, "NoAntialiasing", m_NoAntialiasing);
    return KCGraphData::WriteToXML(element);
}

// Cuts m_Points at the separators and draws each stretch. A, B, C, separator, D, E, F gives the
// triangles ABC and DEF. Two separators in a row give an empty stretch, which DrawPolygon skips.
int KCDrawGraph_Polygon::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const kvGS::SGSScale scale = GraphScale(m_DrawableRect);
    const auto isSeparator = [](const sPointDescription& point) { return point.point == kSeparator; };
    for (auto first = m_Points.begin(); first != m_Points.end();) {
        const auto end = std::find_if(first, m_Points.end(), isSeparator);
        DrawPolygon(writer, scale, {first, end});
        // Steps over the separator itself. After the last stretch there is none, and end + 1 would
        // lie beyond the list.
        first = end == m_Points.end() ? end : end + 1;
    }
    return 0;
}

void KCDrawGraph_Polygon::DrawPolygon(kvGS::KCGraphicStreamBinaryWriter& writer, const kvGS::SGSScale& scale,
                                      std::span<const sPointDescription> points) {
    // Fewer than three corners enclose no area; neither fill nor outline is drawn then.
    if (points.size() < 3) return;
    // This setting is for the fill. The outline follows m_NoAntialiasing through its own command.
    m_Arrays.Start().SetAntialias(false);
    m_Outline.clear();
    for (const sPointDescription& point : points) {
        // Each corner brings its own colour for the fill; the count of 1 ties a colour to one
        // vertex.
        m_Arrays.AddPoint_2Ds(point.point).AddColor_4ub(point.color, 1);
        m_Outline.push_back(point.point);
    }
    // Repeats the first corner so that the outline closes: a triangle has four outline points. The
    // list can't be empty here, thanks to the check at the top.
    m_Outline.push_back(m_Outline.front());
    // An outline colour equal to a default KCRGBAColor means no outline. Otherwise the outline is
    // written before the fill, although the fill's vertices were gathered first.
    if (m_OutlineColor != KCRGBAColor())
        // The next polygon takes the same place.
        writer.DataHere(m_Outline.data(), m_Outline.size(), kvGS::ePoint2D)
            .DrawVertices(LineCommand(scale, m_OutlineThickness, m_NoAntialiasing, m_OutlineColor));
    m_Arrays.GetDrawInstructionsPolygon(writer, scale, kGraphSize);
}

KCGraphDataBase* KCDrawGraph_Polygon::Clone() { return new KCDrawGraph_Polygon(*this); }

sPointDescription& KCDrawGraph_Polygon::GetPoint(unsigned int index) { return ElementAt(m_Points, index); }

// ---- Gradient pipe ----

KCDrawGraph_GradientPipe::KCDrawGraph_GradientPipe(const KCDrawGraph_GradientPipe& other)
    : KCGraphDataBase(other), m_BottomLine(other.m_BottomLine), m_TopLine(other.m_TopLine),
      m_XScale(other.m_XScale), m_YScale(other.m_YScale), m_NoAntialiasing(other.m_NoAntialiasing),
      m_BorderLineThickness(other.m_BorderLineThickness), m_ColorSets(other.m_ColorSets) {}

// Drops all colour sets but the first before reading, so sets from an earlier description don't
// linger. ReadFromXMLForGUI, called directly, keeps them and changes just what the description
// names.
void KCDrawGraph_GradientPipe::ReadFromXML(const XML::CXMLElement* element) {
    m_ColorSets.resize(1);
    ReadFromXMLForGUI(element);
}

void KCDrawGraph_GradientPipe::ReadFromXMLForGUI(const XML::CXMLElement* element) {
    ReadTypeFromXML(*element);
    ReadSizeFromXML(*element);
    ReadFields(*element, {{"NoAntialiasing", &m_NoAntialiasing},
                          {"XScale", &m_XScale},
                          {"YScale", &m_YScale},
                          {"BorderLineThickness", &m_BorderLineThickness}});
    // ReadColor below needs a first set to write to.
    if (m_ColorSets.empty()) m_ColorSets.resize(1);
    // Colours may stand directly under the element, and then belong to set 0, or inside "Colors"
    // with an index. The first set is looked up afresh for each child, because ReadColorSet may
    // enlarge the vector and move its contents.
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Colors")
            ReadColorSet(*child);
        else
            ReadColor(*child, m_ColorSets.front());
    }
    // The chosen set may be gone: with index 3 chosen and one set left after ReadFromXML, the
    // choice falls back to 0.
    if (m_ColorIndex >= m_ColorSets.size()) m_ColorIndex = 0;
}

void KCDrawGraph_GradientPipe::ReadColor(const XML::CXMLElement& child, KSColorSet& colors) {
    ReadField(child, {{"BorderLineColorTop", &colors.borderTop},
                      {"BorderLineColorBottom", &colors.borderBottom},
                      {"FillColorTop", &colors.fillTop},
                      {"FillColorBottom", &colors.fillBottom}});
}

// Sets may come in any order and with gaps. With one set present, an "Index" of 3 enlarges the
// list to four, and sets 1 and 2 hold default colours until something fills them. A repeated index
// writes to the same set again.
void KCDrawGraph_GradientPipe::ReadColorSet(const XML::CXMLElement& element) {
    constexpr int maxIndex = std::numeric_limits<unsigned short>::max();
    int index = 0;
    // A missing, negative or too large index skips the whole element. The upper limit also bounds
    // the growth below to 65536 sets.
    if (!element.GetAttrib("Index", index) || index < 0 || index > maxIndex) return;
    const auto set = static_cast<size_t>(index);
    if (set >= m_ColorSets.size()) m_ColorSets.resize(set + 1);
    for (const XML::CXMLElement* child : element.m_SubElements) ReadColor(*child, m_ColorSets[set]);
}

XML::CXMLElement* KCDrawGraph_GradientPipe::WriteToXML(XML::CXMLElement* element) const {
    element->SetAttrib("Type", m_Name.c_str());
    element->Add("DataSize", static_cast<long long>(m_TopLine.size()), std::dec);
    WriteField(*element, "BorderLineThickness", m_BorderLineThickness);
    WriteFlag(*element, "NoAntialiasing", m_NoAntialiasing);
    int index = 0;
    // Each set is written with its position as the index, the first one too, so that ReadColorSet
    // puts it back in the same place.
    for (const KSColorSet& set : m_ColorSets) {
        XML::CXMLElement* colors = element->Add("Colors");
        colors->AddAttrib("Index", index++);
        WriteField(*colors, "BorderLineColorTop", set.borderTop);
        WriteField(*colors, "BorderLineColorBottom", set.borderBottom);
        WriteField(*colors, "FillColorTop", set.fillTop);
        WriteField(*colors, "FillColorBottom", set.fillBottom);
    }
    return element;
}

int KCDrawGraph_GradientPipe::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // Without any colour set there is nothing to choose from, so default colours are used.
    const KSColorSet colors = m_ColorSets.empty() ? KSColorSet() : CurrentColors();
    kvGS::SGSScale scale = GraphScale(m_DrawableRect);
    // A scale other than 0 replaces the computed factor, for each axis on its own; 0 leaves the
    // fit to the item's rectangle.
    if (m_XScale != 0) scale.h = static_cast<float>(m_XScale);
    if (m_YScale != 0) scale.v = static_cast<float>(m_YScale);

    m_Arrays.Start().SetAntialias(false);
    const size_t count = GetGraphSize();
    // Top and bottom points alternate, as a triangle strip needs: T0, B0, T1, B1 gives the
    // triangles T0 B0 T1 and B0 T1 B1, which fill the stretch between two neighbouring positions.
    // Each pair has the fill colour of its side, so the colour blends from top to bottom.
    for (size_t i = 0; i < count; ++i)
        m_Arrays.AddPoint_2Ds(m_TopLine[i])
            .AddColor_4ub(colors.fillTop, 1)
            .AddPoint_2Ds(m_BottomLine[i])
            .AddColor_4ub(colors.fillBottom, 1);
    m_Arrays.GetDrawInstructionsTriangleStrip(writer, scale, kGraphSize);

    // A thickness of 0 leaves the fill without borders. Otherwise they come after the fill and lie
    // on top of it, with the same scale so that they meet its edges.
    if (m_BorderLineThickness == 0) return 0;
    const auto drawBorder = [&](const std::vector<ShortPoint>& line, KCRGBAColor color) {
        writer.Data(line.data(), line.size(), kvGS::ePoint2D)
            .DrawVertices(LineCommand(scale, m_BorderLineThickness, m_NoAntialiasing, color));
    };
    drawBorder(m_TopLine, colors.borderTop);
    drawBorder(m_BottomLine, colors.borderBottom);
    return 0;
}

// The copy constructor behind this names its members one by one. m_ColorIndex is not among them,
// so a clone starts with the default choice of set; a new field has to be added there to reach the
// clone.
KCGraphDataBase* KCDrawGraph_GradientPipe::Clone() { return new KCDrawGraph_GradientPipe(*this); }

void KCDrawGraph_GradientPipe::ResizeGraph(unsigned int count) {
    m_BottomLine.resize(count);
    m_TopLine.resize(count);
}

// Counts complete pairs: with 10 top and 8 bottom points it is 8. The fill loop relies on this to
// stay within both lines.
size_t KCDrawGraph_GradientPipe::GetGraphSize() const {
    return std::min(m_TopLine.size(), m_BottomLine.size());
}

// Covers one line, not the two together.
size_t KCDrawGraph_GradientPipe::GetGraphSizeInBytes() const { return GetGraphSize() * sizeof(ShortPoint); }

// The top line alone answers this; the bottom line plays no part.
double KCDrawGraph_GradientPipe::GetAmpOfFreq(double x) {
    return KCGraphDataBase::GetAmpOfFreq(m_TopLine, x);
}

// Sends the bare points, all of the top line and then all of the bottom one, with no draw command.
int KCDrawGraph_GradientPipe::GetGraphDataAsGraphicStream(kvGS::KCGraphicStreamBinaryWriter& writer) {
    writer.DataHere(m_TopLine.data(), m_TopLine.size(), kvGS::ePoint2D);
    writer.DataHere(m_BottomLine.data(), m_BottomLine.size(), kvGS::ePoint2D);
    return 0;
}

// An index without a set is ignored and the earlier choice stays, so m_ColorIndex isn't moved
// beyond the list.
void KCDrawGraph_GradientPipe::SetColorIndex(unsigned int index) {
    if (index < m_ColorSets.size()) m_ColorIndex = index;
}

// Replaces all four colours of an existing set and does not add one; sets come from the
// description. Borders come before fills here, the other way round than in GetColorForIndex, and
// since all are of one type the compiler won't notice a mix-up.
void KCDrawGraph_GradientPipe::SetColorForIndex(unsigned int index, KCRGBAColor borderTop,
                                                KCRGBAColor borderBottom, KCRGBAColor fillTop,
                                                KCRGBAColor fillBottom) {
    if (index < m_ColorSets.size()) m_ColorSets[index] = {borderTop, borderBottom, fillTop, fillBottom};
}

void KCDrawGraph_GradientPipe::GetColorForIndex(unsigned int index, KCRGBAColor& fillTop,
                                                KCRGBAColor& fillBottom, KCRGBAColor& borderTop,
                                                KCRGBAColor& borderBottom) const {
    // The caller's four colours stay untouched for an unknown index, so they should hold usable
    // values beforehand.
    if (index >= m_ColorSets.size()) return;
    const KSColorSet& set = m_ColorSets[index];
    fillTop = set.fillTop;
    fillBottom = set.fillBottom;
    borderTop = set.borderTop;
    borderBottom = set.borderBottom;
}

// ---- Series ----

void KCDrawGraph_LineSeries::ReadFromXML(const XML::CXMLElement* element) {
    ReadFields(*element, {{"LineThickness", &m_LineThickness}});
    KCGraphData::ReadFromXML(element);
}

XML::CXMLElement* KCDrawGraph_LineSeries::WriteToXML(XML::CXMLElement* element) const {
    WriteField(*element, "LineThickness", m_LineThickness);
    return KCGraphData::WriteToXML(element);
}

int KCDrawGraph_LineSeries::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    m_Arrays.Start().SetStrokeWidth(m_LineThickness);
    // Each line adds two vertices and one colour that counts for both. A line that starts and ends
    // at the same point is left out together with its colour, which keeps vertices and colours in
    // step.
    for (const sLineDescription& line : m_Elements)
        if (line.start != line.end)
            m_Arrays.AddPoint_2Ds(line.start).AddPoint_2Ds(line.end).AddColor_4ub(line.color, 2);
    m_Arrays.GetDrawInstructionsStraightLines(writer, GraphScale(m_DrawableRect), kGraphSize);
    return 0;
}

KCGraphDataBase* KCDrawGraph_LineSeries::Clone() { return new KCDrawGraph_LineSeries(*this); }

sLineDescription& KCDrawGraph_LineSeries::GetLine(unsigned int index) { return ElementAt(m_Elements, index); }

void KCDrawGraph_PointSeries::ReadFromXML(const XML::CXMLElement* element) {
    ReadFields(*element, {{"PointSize", &m_PointSize}, {"DrawSquarePoints", &m_DrawSquarePoints}});
    KCGraphData::ReadFromXML(element);
}

XML::CXMLElement* KCDrawGraph_PointSeries::WriteToXML(XML::CXMLElement* element) const {
    WriteField(*element, "LineColor", m_Color);
    WriteField(*element, "PointSize", m_PointSize);
    WriteFlag(*element, "DrawSquarePoints", m_DrawSquarePoints);
    return KCGraphData::WriteToXML(element);
}

int KCDrawGraph_PointSeries::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // The size of the points travels as the stroke width.
    m_Arrays.Start().SetStrokeWidth(m_PointSize);
    for (const sPointDescription& point : m_Elements)
        m_Arrays.AddPoint_2Ds(point.point).AddColor_4ub(point.color, 1);
    m_Arrays.GetDrawInstructionsArrays(writer, kvGS::eDrawVertices,
                                       m_DrawSquarePoints ? kvGS::ePointSquares : kvGS::ePoints,
                                       GraphScale(m_DrawableRect), kGraphSize);
    return 0;
}

KCGraphDataBase* KCDrawGraph_PointSeries::Clone() { return new KCDrawGraph_PointSeries(*this); }

void KCDrawGraph_PointSeries::AddPoint(unsigned int index, sPointDescription point) {
    ElementAt(m_Elements, index) = point;
}

// Writes one oval command for each description, without m_Arrays. The frame object isn't mentioned
// again but lives until the return, so its destructor runs after the last oval has been written.
int KCDrawGraph_OvalSeries::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const int height = m_DrawableRect.Height();
    const kvGS::SGSScale scale = GraphScale(m_DrawableRect);
    // Cuts off the fraction: 7 units at a factor of 0.5 give 3.
    const auto pixels = [](int units, float factor) {
        return static_cast<int32_t>(static_cast<float>(units) * factor);
    };
    // The origin is the bottom left corner.
    kvGS::KCStGSFrameStructWriter frame(writer, {height, 0, height, 0}, 0);
    kvGS::SGSDrawOval command;
    command.slices_num = 20;
    for (const auto& [bounds, color, value] : m_Elements) {
        if (bounds.IsEmpty()) continue;
        // Passes the bits of the value unchanged, not its rounded number. The type of value must
        // be 32 bits wide, or this won't compile.
        command.extra = std::bit_cast<uint32_t>(value);
        // The last two entries are width and height, scaled from the differences rather than taken
        // between scaled edges. From 3 to 6 at a factor of 0.5 gives a left edge of 1 and a width
        // of 1.
        command.rect = {pixels(bounds.left, scale.h), pixels(bounds.top, scale.v),
                        pixels(bounds.right - bounds.left, scale.h),
                        pixels(bounds.bottom - bounds.top, scale.v)};
        kvGS::KCRGBAColorToSGSRGBAColor(color, command.draw_color);
        writer.DrawOval(command);
    }
    return 0;
}

KCGraphDataBase* KCDrawGraph_OvalSeries::Clone() { return new KCDrawGraph_OvalSeries(*this); }

sOvalDescription& KCDrawGraph_OvalSeries::GetOval(unsigned int index) { return ElementAt(m_Elements, index); }
