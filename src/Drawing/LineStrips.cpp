/*
 * Turns lists of points into draw commands for curves: a plain strip, a closed ring around a
 * centre, and a strip with a second line around it that may be smoothed and cut into pieces.
 * ReadFromXML takes in colours, widths and flags, WriteToXML puts them back, and
 * GetDrawInstructions hands the points and the matching draw command to the stream writer. For the
 * third kind, reading also settles what drawing relies on later: the length of a piece, the room
 * for smoothed points and the choice among several colours.
 */
#include "Drawing/LineStrips.h"

#include "Drawing/DrawItem.h"
#include "XML/Element.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <numbers>
#include <stdexcept>
#include <type_traits>
#include <utility>

using namespace DrawItem;

namespace {

constexpr KCRGBAColor kBlack{0, 0, 0, 255};
// Alternating bits, 1010101010101010. The header starts m_PatternBits with the same value; the two
// must agree, or a pattern that nobody set would be written out with its "Bits".
constexpr unsigned short kDashed = 0xAAAA;

// Reads binary digits up to the first other character, so "1100" gives 12 and "102" gives 2. Text
// that doesn't begin with a binary number throws, empty text included, and so does a number too
// large for int. Of the rest the low 16 bits are kept: a one followed by sixteen zeros becomes 0.
unsigned short BitsFromText(std::string_view text) {
    int bits = 0;
    const std::errc error = std::from_chars(text.data(), text.data() + text.size(), bits, 2).ec;
    if (error == std::errc::invalid_argument) throw std::invalid_argument("invalid stoi argument");
    if (error == std::errc::result_out_of_range) throw std::out_of_range("stoi argument out of range");
    return static_cast<unsigned short>(bits);
}

// Gives 16 digits, highest bit first and with the leading zeros, so 12 becomes 0000000000001100,
// which BitsFromText turns back into 12.
KCFixedString<31> BitsToText(unsigned short bits) {
    KCFixedString<31> text;
    for (int bit = 15; bit >= 0; --bit) text << (bits >> bit & 1 ? '1' : '0');
    return text;
}

} // namespace

// ---- Plain ----

void KCDrawGraph_LineStrip::ReadFromXML(const XML::CXMLElement* element) {
    ReadFields(*element, {{"LineColor", &m_Color},
                          {"LineThickness", &m_LineThickness},
                          {"NoAntialiasing", &m_NoAntialiasing},
                          {"Pattern", &m_Pattern},
                          {"XOR", &m_XOR}});
    KCGraphData::ReadFromXML(element);
}

XML::CXMLElement* KCDrawGraph_LineStrip::WriteToXML(XML::CXMLElement* element) const {
    WriteField(*element, "LineColor", m_Color);
    WriteField(*element, "LineThickness", m_LineThickness);
    WriteFlag(*element, "NoAntialiasing", m_NoAntialiasing);
    WriteFlag(*element, "Pattern", m_Pattern);
    WriteFlag(*element, "XOR", m_XOR);
    return KCGraphData::WriteToXML(element);
}

int KCDrawGraph_LineStrip::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    kvGS::SGSDrawVertices command =
        LineCommand(GraphScale(m_DrawableRect), m_LineThickness, m_NoAntialiasing, m_Color);
    // Without these two flags the command keeps the pattern and mode that LineCommand gave it.
    if (m_Pattern) command.stroke_pattern = kDashed;
    if (m_XOR) command.flags.Set(kvGS::SGSDrawVertices::eDrawInXORMode);
    writer.Data(static_cast<const KCPoint2D<short>*>(GetGraphData()), m_Elements.size(), kvGS::ePoint2D)
        .DrawVertices(command);
    return 0;
}

KCGraphDataBase* KCDrawGraph_LineStrip::Clone() { return new KCDrawGraph_LineStrip(*this); }

// ---- Surround scope ----

int KCDrawGraph_SurroundScope::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    if (m_Elements.size() < 5) return 0;
    // Maps 1000 units to half the height less a margin of 10. With a height of 220 the scale is
    // 0.1, so an x of 1000 lies 100 from the centre and an x of 500 lies 50 from it.
    const double scale = (m_DrawableRect.Height() - 20) * 0.5 * 0.001;
    const auto radius = [&](size_t i) { return static_cast<float>(m_Elements[i].x * scale); };
    // Radii and angles; both ends repeat, so that the curve closes on itself.
    const KCPoint2D<float> control[] = {
        {radius(4), -0.52359915f}, {radius(0), 0},          {radius(1), 0.5235988f}, {radius(2), 2.0943952f},
        {radius(3), 4.1887903f},   {radius(4), 5.7595863f}, {radius(0), 6.2831855f}, {radius(1), 6.806784f}};
    const double centerX = (m_DrawableRect.left + m_DrawableRect.right) * 0.5;
    const double centerY = (m_DrawableRect.top + m_DrawableRect.bottom) * 0.5;
    // Takes an offset from the centre with dy pointing up, hence the minus sign: the drawing's y
    // grows downwards.
    const auto add = [&](double dx, double dy) {
        constexpr short pixel = 1;
        m_Arrays.AddPoint_2Ds(Coordinate::Scale(pixel, centerX + dx), Coordinate::Scale(pixel, centerY - dy));
    };

    // The curve is dashed whatever m_Pattern says; the other inherited settings apply as they are.
    m_Arrays.Start()
        .SetAntialias(!m_NoAntialiasing)
        .SetXorMode(m_XOR)
        .SetStrokePattern(kDashed)
        .SetDrawColor(m_Color)
        .SetStrokeWidth(m_LineThickness);
    // Angle 0 is straight above the centre, at the distance of the first point. The loop then
    // starts with vertex 1.
    add(0, control[1].x);
    // With 72 curve points a step is 5 degrees: the loop adds 71 vertices, and the first and the
    // closing one make 73. With 0 the loop doesn't run, and the top vertex is simply added twice.
    const double step = 2 * std::numbers::pi / m_NumCurvePoints;
    double angle = step;
    // Four neighbouring control points, of which the curve runs between the middle two, window[1]
    // and window[2].
    const KCPoint2D<float>* window = control;
    for (unsigned int i = 1; i < m_NumCurvePoints; ++i) {
        KCPoint2D<float> offset;
        // Where both ends of the stretch are nearer than 1 to the centre, no curve is computed and
        // the offset keeps its default.
        if (window[1].x >= 1 || window[2].x >= 1) offset = CatmullCirclePoint(window, angle);
        add(offset.x, offset.y);
        angle += step;
        // Moves on once the next angle has passed the end of the stretch. With steps of 5 degrees,
        // the first move comes when the angle reaches 35, past the point at 30. The second
        // condition keeps four entries in the window, so it stops at control + 4, whose stretch
        // ends at the full circle.
        if (angle > window[2].y && window + 4 < std::end(control)) ++window;
    }
    add(0, control[1].x);
    m_Arrays.GetDrawInstructionsLineStrip(writer, {}, {});
    return 0;
}

// Needed although the base class has a Clone: that one would make a plain strip of the copy.
KCGraphDataBase* KCDrawGraph_SurroundScope::Clone() { return new KCDrawGraph_SurroundScope(*this); }

// ---- With an outer line ----

template <class T> void TKCDrawGraph_LineStrip<T>::ReadFromXML(const XML::CXMLElement* element) {
    this->m_Color = m_LineColor; // unless there is another one
    ReadFields(*element, {{"LineColor", &this->m_Color},
                          {"FGLineColor", &m_FGLineColor},
                          {"BGLineColor", &m_BGLineColor},
                          {"OuterFGLineColor", &m_OuterFGLineColor},
                          {"OuterBGLineColor", &m_OuterBGLineColor},
                          {"LineThickness", &m_LineThickness},
                          {"OuterLineThickness", &m_OuterLineThickness},
                          {"NoAntialiasing", &m_NoAntialiasing},
                          {"Pattern", &m_Pattern},
                          {"XOR", &m_XOR},
                          {"SubStripSize", &m_SubStripSize}});
    for (const XML::CXMLElement* child : element->m_SubElements)
        if (child->m_Name == "Interpolation") ReadFromXML_Interpolation(child, m_Interpolation);
    KCGraphData<T>::ReadFromXML(element);

    // Needs the final graph size, so it comes after the base class has read its part. A piece
    // longer than the curve means one piece: 200 for a curve of 100 points becomes -1. The cast
    // keeps the comparison signed; otherwise -1 would count as a huge number.
    if (m_SubStripSize > static_cast<int>(DrawnPoints())) m_SubStripSize = -1;
    ReserveInterpolated();
    ChooseColors();

    // Last: what isn't a pattern throws, and all the rest has been read.
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name != "Pattern") continue;
        KCFixedString<255> bits;
        // The new value is stored after the conversion, so a throw leaves the old bits in place. A
        // "Pattern" without "Bits" means the default dashes.
        m_PatternBits = child->GetAttrib("Bits", bits) ? BitsFromText(bits.view()) : kDashed;
    }
}

// Sizes the buffer that GetDrawInstructionsSubStrip fills for each piece. For 300 samples and 200
// points it holds 300, or, when adapting to the resolution, 500 but no more than kMaxGraphSize.
// This happens on reading alone, so resizing the graph later doesn't change the buffer.
template <class T> void TKCDrawGraph_LineStrip<T>::ReserveInterpolated() {
    const int points = static_cast<int>(std::min<size_t>(this->GetGraphSize(), kMaxGraphSize));
    const int samples = m_Interpolation.CountSamples(); // each window and skin reads its part anew
    int& budget = m_Interpolation.pointBudget;
    budget = m_Interpolation.adaptToResolution ? std::min(samples + points, static_cast<int>(kMaxGraphSize))
                                               : std::max(samples, points);
    if (m_Interpolation.kind != sInterpolation::eOff) m_Interpolated.resize(static_cast<size_t>(budget));
}

template <class T> void TKCDrawGraph_LineStrip<T>::ChooseColors() {
    // Moves the colour just read into m_LineColor, where the next ReadFromXML finds it as the
    // fallback. The black left in m_Color keeps WriteToXML from writing "LineColor" as well as
    // "FGLineColor".
    m_LineColor = std::exchange(this->m_Color, kBlack);
    // Black stands for a colour that was not given. The flag is set here but not cleared, so an
    // outer line stays through later descriptions.
    if (m_OuterFGLineColor != kBlack || m_OuterBGLineColor != kBlack) m_HasOuterLine = true;
    if (GetLineColor() == kBlack && m_BGLineColor == kBlack) m_RuntimeLineColor = true;
}

// The foreground colour wins unless it is black: red over green gives red, black over green gives
// green.
template <class T> KCRGBAColor TKCDrawGraph_LineStrip<T>::GetLineColor() const {
    return m_FGLineColor == kBlack ? m_LineColor : m_FGLineColor;
}

template <class T> XML::CXMLElement* TKCDrawGraph_LineStrip<T>::WriteToXML(XML::CXMLElement* element) const {
    const auto writeColor = [element](const char* name, const KCRGBAColor& color) {
        if (color != kBlack) WriteField(*element, name, color);
    };
    writeColor("LineColor", this->m_Color);
    writeColor("FGLineColor", GetLineColor());
    writeColor("BGLineColor", m_BGLineColor);
    writeColor("OuterFGLineColor", m_OuterFGLineColor);
    writeColor("OuterBGLineColor", m_OuterBGLineColor);
    WriteField(*element, "LineThickness", m_LineThickness);
    if (m_HasOuterLine) WriteField(*element, "OuterLineThickness", m_OuterLineThickness);
    WriteFlag(*element, "NoAntialiasing", m_NoAntialiasing);
    if (m_Pattern) {
        XML::CXMLElement* pattern = element->Add("Pattern");
        // The default dashes need no "Bits", since ReadFromXML fills them in for a "Pattern"
        // without any.
        if (m_PatternBits != kDashed) pattern->AddAttrib("Bits", BitsToText(m_PatternBits).c_str());
    }
    WriteFlag(*element, "XOR", m_XOR);
    WriteToXML_Interpolation(element, m_Interpolation);
    if (m_SubStripSize != -1) element->Add("SubStripSize", m_SubStripSize, std::dec);
    return KCGraphData<T>::WriteToXML(element);
}

template <class T>
void TKCDrawGraph_LineStrip<T>::ReadFromXML_Interpolation(const XML::CXMLElement* element,
                                                          sInterpolation& interpolation) {
    // For short points this does nothing, so an "Interpolation" in their description has no effect
    // here.
    if constexpr (std::is_same_v<T, KCPoint2D<float>>) interpolation.ReadFromXML(element);
}

template <class T>
void TKCDrawGraph_LineStrip<T>::WriteToXML_Interpolation(XML::CXMLElement* parent,
                                                         const sInterpolation& interpolation) const {
    if constexpr (std::is_same_v<T, KCPoint2D<float>>) interpolation.WriteToXML(parent);
}

// The limit comes from GetDrawInstructionsSubStrip, which takes its start and count as unsigned
// short. Of 70000 points 65535 are drawn.
template <class T> size_t TKCDrawGraph_LineStrip<T>::DrawnPoints() const {
    return std::min<size_t>(this->GetGraphSize(), std::numeric_limits<unsigned short>::max());
}

template <class T>
int TKCDrawGraph_LineStrip<T>::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const size_t count = DrawnPoints();
    // The size must not be 0, or the loop below would never advance. Ten points in pieces of 4
    // give pieces of 4, 4 and 2, starting at 0, 4 and 8. Neighbouring pieces share no point, so no
    // line joins them.
    const size_t size =
        m_SubStripSize == 0 || m_SubStripSize == -1 ? count : static_cast<unsigned short>(m_SubStripSize);
    for (size_t first = 0; first < count; first += size)
        GetDrawInstructionsSubStrip(writer, static_cast<unsigned short>(first),
                                    static_cast<unsigned short>(std::min(size, count - first)));
    return 0;
}

template <class T>
int TKCDrawGraph_LineStrip<T>::GetDrawInstructionsSubStrip(kvGS::KCGraphicStreamBinaryWriter& writer,
                                                           unsigned short first, unsigned short count) {
    const T* points = static_cast<const T*>(this->GetGraphData()) + first;
    const bool smooth = m_Interpolation.kind != sInterpolation::eOff && !m_Interpolated.empty();
    if constexpr (std::is_same_v<T, KCPoint2D<float>>) {
        if (smooth) {
            const int computed = CalcPointsForSpline(
                points, m_Interpolated.data(), count, static_cast<int>(m_Interpolated.size()),
                m_Interpolation.step, 1000, m_Interpolation.kind, m_Interpolation.adaptToResolution);
            // The next piece is computed in the same place.
            writer.DataHere(m_Interpolated.data(), static_cast<uint64_t>(computed), kvGS::ePoint2D);
        }
    }
    if (!smooth) writer.Data(points, count, kvGS::ePoint2D);

    kvGS::SGSDrawVertices command = LineCommand(GraphScale(this->m_DrawableRect), m_OuterLineThickness,
                                                m_NoAntialiasing, m_OuterFGLineColor);
    if (m_Pattern) command.stroke_pattern = m_PatternBits;
    if (m_XOR) command.flags.Set(kvGS::SGSDrawVertices::eDrawInXORMode);
    // The outer line goes first, so that the inner one is painted over its middle. Both use the
    // points sent above and the same command; just width and colour change in between, so pattern
    // and XOR mode hold for both.
    if (m_HasOuterLine) writer.DrawVertices(command);
    command.stroke_width = m_LineThickness;
    kvGS::KCRGBAColorToSGSRGBAColor(GetLineColor(), command.draw_color);
    writer.DrawVertices(command);
    return 0;
}

template <class T>
int TKCDrawGraph_LineStrip<T>::GetTextDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer,
                                                       const char* text, KCPoint2D<short> position,
                                                       KCRGBAColor color) {
    // All labels go through this one text object, so each call replaces the colour, text and
    // position of the last. They must be set before the instructions are written.
    PluginViewManager::KCTextObject& label = this->m_TextObject;
    label.SetTextColor(color);
    label.SetText(text);
    label.SetCurrentDrawPosition(position);
    label.GetDrawInstructions(writer);
    return 0;
}

template <class T> KCGraphDataBase* TKCDrawGraph_LineStrip<T>::Clone() {
    return new TKCDrawGraph_LineStrip(*this);
}

// The member functions are defined in this source file and the header declares these two instances
// extern, so a further point type needs a line here and one there.
template class TKCDrawGraph_LineStrip<KCPoint2D<short>>;
template class TKCDrawGraph_LineStrip<KCPoint2D<float>>;
