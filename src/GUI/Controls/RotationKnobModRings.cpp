/*
 * Draws a knob with four rings of modulation and a dot for the result. Values become fractions,
 * fractions become indexes along a ring, and indexes become degrees for the band or the dot.
 * GetMiddle places a ring for DrawRing as well as for GetShapeRect, so what is drawn and what is
 * reported as covered rest on the same geometry. Reading the Ring element fills m_Rings, on which
 * that geometry depends, and FinishCreateSelf fetches the table of sources that is passed along
 * for each modulation.
 */
#include "GUI/Controls/RotationKnobModRings.h"

#include "GUI/ControlBase/RegistrationValues.h"
#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/Writer.h"
#include "XML/Values.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kNumRings = 4;
constexpr int kIndexes = 181; ///< of a full circle; the last one is the first again
// This is 181 / 360, so 180 degrees come to 90.5, which is cut to index 90.
constexpr double kIndexesPerDegree = 0.50277776f;
// Twice this is 32,766, which a short can still hold.
constexpr int kMaxRadius = 16'383;

// Like DepthOf, it needs the four registers to follow each other in ERegisterType.
ERegisterType SourceOf(int ring) { return ERegisterType(eRegisterUser1 + ring); }
ERegisterType DepthOf(int ring) { return ERegisterType(eRegisterUser5 + ring); }

// Index 180 gives 360 degrees; 181, the last index of a ring that ends at 360, wraps to 0.
int ToDegree(int index) { return index % kIndexes * 2; }

} // namespace

KCBaseControl* CRotationKnobModRings::Clone() const { return new CRotationKnobModRings(*this); }

void CRotationKnobModRings::FinishCreateSelf() {
    // Null until here. Clone copies just the pointer, so copies share the table.
    m_Sources = GetModSources(GetGUI()->GetAlg());
    CRotationKnob::FinishCreateSelf();
}

// ---- Drawing ----

int CRotationKnobModRings::FilledRingDataMod::GetFirstIndex() const {
    return int(startDegree / 360.0 * kIndexes);
}
int CRotationKnobModRings::FilledRingDataMod::GetLastIndex() const {
    return int(endDegree / 360.0 * kIndexes);
}
int CRotationKnobModRings::FilledRingDataMod::GetIndex(double fraction) const {
    // Counts from the middle of the arc: from 0 to 360 degrees, a fraction of 0.5 gives index 90,
    // and 0.75 adds 45.25 and gives 135.
    const int middle = (startDegree + endDegree) >> 1;
    return int((fraction - 0.5) * (GetLastIndex() - GetFirstIndex()) + middle * kIndexesPerDegree);
}

double CRotationKnobModRings::GetValueFraction() const {
    const KCParamRegistrationData* value = FindRegistration(GetParamRegDataVec(), eRegisterUser10);
    if (!value) return 0;
    // Rings and dot both start from this fraction, so they agree on the quantized state if the
    // knob is quantized.
    return GetFraction(*value, IsQuantized() ? GetQuantizedState(*value) : value->GetValue());
}

int CRotationKnobModRings::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // The order is from back to front: the knob lies over the rings, and the dot over the knob.
    // One modulated ring is enough for the dot.
    GetDrawInstructionsBackground(writer);
    bool isModulated = false;
    for (int ring = 0; ring < kNumRings; ++ring) {
        const auto modulation = GetModulation(GetParamRegDataVec(), m_Sources, SourceOf(ring), DepthOf(ring));
        if (!modulation) continue;
        isModulated = true;
        DrawRing(writer, ring, *modulation);
    }
    DrawKnob(writer);
    if (isModulated) DrawDot(writer);
    return 0;
}

/// The sides that the ring's middle line touches, from the control's corner. Empty: it isn't drawn.
KURect<short> CRotationKnobModRings::GetMiddle(int ring) const {
    const int width = GetDrawableRect().Width(), height = GetDrawableRect().Height();
    int radius = m_Rings.GetRadius(ring);
    if (radius == 0) radius = std::min(width, height) - 2 * int(m_Rings.thickness * 0.5 + 0.5);
    // The inner radius comes from the description and may be negative or large, so it is checked
    // before the cast to short.
    if (radius < 1 || radius > kMaxRadius) return {};
    const KCPoint2D<short> center = KCPoint2D<short>(short(width / 2), short(height / 2)) + m_Rings.offset;
    KURect<short> rect(center.y, center.x, center.y, center.x);
    rect.Expand(short(radius), short(radius));
    return rect;
}

/// The dot goes round inside the square, and sticks out by less than 4 pixels.
KURect<short> CRotationKnobModRings::GetShapeRect() {
    const int size = GetDotSize();
    const KCPoint2D<short> corner = GetDotCorner();
    // The corner is the bottom one, so the square extends from it towards smaller y.
    KURect<short> all(short(corner.y - size), corner.x, corner.y, short(corner.x + size));
    all.Expand(4, 4);
    for (int ring = 0; ring < kNumRings; ++ring) {
        const KURect<short> middle = GetMiddle(ring);
        if (!middle.IsEmpty()) all.Union(GetRingRect(middle, m_Rings.thickness));
    }
    // So far all is measured from the control's corner. The knob's own rect is added after the
    // shift, so that it isn't moved too.
    all.Offset(GetDrawableRect().TopLeft());
    all.Union(CRotationKnob::GetShapeRect());
    return all;
}

void CRotationKnobModRings::DrawRing(kvGS::KCGraphicStreamBinaryWriter& writer, int ring,
                                     const KSModulation& modulation) {
    const KURect<short> rect = GetMiddle(ring);
    const int first = m_Rings.GetFirstIndex(), last = m_Rings.GetLastIndex();
    // std::clamp below needs first <= last; a ring described backwards would break that.
    if (rect.IsEmpty() || last < first) return;

    const int range = m_Rings.endDegree - m_Rings.startDegree;
    // Rounded to whole degrees first, then cut to an index: a depth of 0.25 on 360 degrees is 90
    // degrees, or 45 indexes.
    const int reach = int(std::floor(modulation.depth * range + 0.5) * kIndexesPerDegree);
    const int value = m_Rings.GetIndex(GetValueFraction());
    const int kind = modulation.source.kind;
    const KCRGBAColor& color = modulation.source.color;
    // Kind 1 reaches up from the value, -1 down, and 0 both ways. With the value at 90 and a reach
    // of 45, the upper arc has indexes 135 to 91 and the lower one 90 to 46, so they don't
    // overlap. A negative depth swaps the sides.
    if (kind == 1 || kind == 0) DrawArc(writer, rect, std::clamp(value + reach, first, last), value, color);
    if (kind == -1 || kind == 0) DrawArc(writer, rect, value, std::clamp(value - reach, first, last), color);
}

void CRotationKnobModRings::DrawArc(kvGS::KCGraphicStreamBinaryWriter& writer, const KURect<short>& rect,
                                    int from, int to, const KCRGBAColor& color) {
    m_Band.Start(rect, m_Rings.thickness);
    // Stepping by one towards the end works in both directions; equal ends add no point.
    for (int index = from; index != to; index += from < to ? 1 : -1) m_Band.Add(ToDegree(index));
    m_Band.Draw(writer, color);
}

int CRotationKnobModRings::GetDotSize() const {
    // With an inner radius of 20 and a step of 3, the last ring has a radius of 29, so the size is
    // 58 unless the control is narrower.
    const int size = m_DotSize != 0 ? m_DotSize : 2 * m_Rings.GetRadius(kNumRings - 1);
    return std::min<int>(size, GetDrawableRect().Width());
}

KCPoint2D<short> CRotationKnobModRings::GetDotCorner() const {
    // In a control of 60 by 60, a size of 58 without offset gives the corner (1, 59).
    return {short((GetDrawableRect().Width() - GetDotSize()) / 2 + m_Rings.offset.x),
            short((GetDrawableRect().Height() + GetDotSize()) / 2 + m_Rings.offset.y)};
}

void CRotationKnobModRings::DrawDot(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const auto fraction =
        GetModulatedFraction(GetParamRegDataVec(), DepthOf(kNumRings - 1), GetValueFraction());
    const int first = m_Rings.GetFirstIndex(), last = m_Rings.GetLastIndex();
    if (!fraction || last < first) return;
    // Strong modulation may lead beyond the arc; the dot then stops at its end.
    const int index = std::clamp(m_Rings.GetIndex(*fraction), first, last);
    KCPoint2D<short> place = GetRingPoint(ToDegree(index), kRingRadius);
    place.Scale(double(GetDotSize()) / kRingBox);
    const KCPoint2D<short> corner = GetDotCorner();
    // The point on the ring counts upwards from the bottom corner, while y in the control grows
    // downwards, hence the minus.
    DrawModDot(writer, {short(corner.x + place.x), short(corner.y - place.y)}, m_DotColor);
}

// ---- Its description ----

int CRotationKnobModRings::ReadFromXMLCustom(const XML::CXMLElement* element) {
    if (element->m_Name == "Ring") {
        // Clears the defaults of 2 and 360 as well as an earlier Ring, so that neither shows
        // through where an attribute sets nothing.
        m_Rings = {.thickness = 0, .offset = {}, .endDegree = 0};
        element->GetAttrib("InnerRadius", m_Rings.innerRadius);
        element->GetAttrib("Thickness", m_Rings.thickness);
        element->GetAttrib("OffsetX", m_Rings.offset.x);
        element->GetAttrib("OffsetY", m_Rings.offset.y);
        element->GetAttrib("StartDegree", m_Rings.startDegree);
        element->GetAttrib("EndDegree", m_Rings.endDegree);
        m_Rings.thickness = LimitRingThickness(m_Rings.thickness);
        // Follows the limited thickness, so it must come after the limit; a thickness of 2 puts
        // the rings 3 pixels apart.
        m_Rings.radiusStep = short(m_Rings.thickness + 1);
        return eNoErr;
    }
    if (element->m_Name != "Dot") return CRotationKnob::ReadFromXMLCustom(element);
    // A negative size becomes 0, which GetDotSize takes as that of the last ring.
    m_DotSize = std::max(element->GetAttribInt("DrawRectSize"), 0);
    if (element->m_SubElements.size() == 1)
        XML::ReadFromXML_KCRGBAColor(element->m_SubElements.front(), m_DotColor);
    return eNoErr;
}

XML::CXMLElement* CRotationKnobModRings::WriteToXMLWithAlgSelf(XML::CXMLElement* element,
                                                               cALGORITHM* alg) const {
    CRotationKnob::WriteToXMLWithAlgSelf(element, alg);
    // The step starts at 0 and is set just by reading a Ring, so another value means that there
    // was one.
    if (m_Rings.radiusStep != 0) {
        XML::CXMLElement* ring = element->Add("Ring");
        ring->SetAttrib("InnerRadius", m_Rings.innerRadius);
        ring->SetAttrib("Thickness", int(m_Rings.thickness));
        if (m_Rings.offset.x != 0) ring->SetAttrib("OffsetX", m_Rings.offset.x);
        if (m_Rings.offset.y != 0) ring->SetAttrib("OffsetY", m_Rings.offset.y);
        ring->SetAttrib("StartDegree", m_Rings.startDegree);
        ring->SetAttrib("EndDegree", m_Rings.endDegree);
    }
    if (GetDotSize() != 2 * m_Rings.GetRadius(kNumRings - 1)) {
        XML::CXMLElement* dot = element->Add("Dot");
        dot->SetAttrib("DrawRectSize", GetDotSize());
        if (m_DotColor != kModDotColor) XML::WriteToXML_KCRGBAColor(m_DotColor, dot->Add("Color"));
    }
    return element;
}
