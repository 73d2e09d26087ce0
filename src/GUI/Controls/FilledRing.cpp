/*
 * Draws the part of a ring that corresponds to a parameter's value, with an optional rotating
 * picture at its centre and an optional gloss picture, and reads and writes the settings for this.
 * GetMiddle is the shared basis: drawing and GetRect both start from the same middle line, so the
 * area reported matches what is painted. Drawing takes place in the control's own coordinates,
 * starting at 0, 0. Settings that a description does not mention keep their present values.
 */
#include "GUI/Controls/RotationKnob.h"

#include "GraphicStream/Writer.h"
#include "XML/Values.h"

#include <algorithm>
#include <cmath>

namespace {

void ReadPicture(const XML::CXMLElement& element, KCBaseImage& image) {
    // "Off" removes the picture: with the number -1 it is meant to fail the IsImageLoadable tests
    // in Draw and WriteToXML.
    if (element.GetAttribString("Value") == "Off")
        image.SetResID(-1);
    else
        image.ReadFromXML(&element);
}

} // namespace

CRotationKnob::FilledRingData::FilledRingData(KTResContainerType*& container)
    : m_Gloss(container), m_Rotating(container) {}

/// The sides that its middle line touches.
KURect<short> CRotationKnob::FilledRingData::GetMiddle(KURect<short> control) const {
    // Half the thickness, rounded, keeps the outer edge of the band within the control: a
    // thickness of 5 gives an inset of 3.
    const short inset = short(m_Thickness * 0.5 + 0.5);
    control.Expand(short(-inset), short(-inset));
    return control;
}

KURect<short> CRotationKnob::FilledRingData::GetRect(const KURect<short>& control) const {
    return GetRingRect(GetMiddle(control), m_Thickness);
}

void CRotationKnob::FilledRingData::Draw(kvGS::KCGraphicStreamBinaryWriter& writer,
                                         const KURect<short>& control, const KCParamRegistrationData* value) {
    const KURect<short> ring = GetMiddle({0, 0, control.Height(), control.Width()});
    if (ring.IsEmpty()) return;
    // The value counts in thousandths of the range. From 30 to 330 degrees, a value of 500 fills
    // 300 * 500 * 0.001 = 150 degrees, so the band ends at 180. An end before the start, or no
    // value at all, fills nothing.
    const double filled = value ? std::max(m_EndDegree - m_StartDegree, 0) * value->GetValue() * 0.001 : 0;
    const int end = m_StartDegree + int(filled + 0.5);
    m_Band.Start(ring, m_Thickness);
    // The end degree itself is not added, so a value of 0 leaves the band empty, while the hand
    // still points to the start.
    for (int degree = m_StartDegree; degree < end; ++degree) m_Band.Add(degree);
    m_Band.Draw(writer, m_Color);
    // The order is that of the layers: band, then hand, then gloss.
    if (m_Rotating.IsImageLoadable()) DrawHand(writer, ring.Center(), end);
    if (m_Gloss.IsImageLoadable()) writer.DrawPNGAtPosition(m_Gloss.GetResID(), m_Gloss.GetPosition(), {});
}

void CRotationKnob::FilledRingData::DrawHand(kvGS::KCGraphicStreamBinaryWriter& writer,
                                             const KCPoint2D<short>& center, int degree) {
    const int64_t owner = reinterpret_cast<int64_t>(this);
    // The outer frame marks the centre of the ring and the inner one, nested in it, is turned.
    // Both objects live until the method returns, so the picture is drawn while they are open.
    const kvGS::KCStGSFrameStructWriter hub(writer, {center.y, center.x, center.y + 1, center.x + 1}, owner);
    const kvGS::KCStGSFrameStructWriter turned(writer, {0, 0, 0, 0}, owner);
    kvGS::SGSFrameRotate rotation;
    rotation.angleDegrees = degree;
    writer.RotateFrame(rotation);
    const KCPoint2D<short> size = m_Rotating.GetDefaultImageSize();
    TBitVector<unsigned int> state;
    state.Set(0);
    // Moving the picture back by half its size puts its middle on the pivot; a width of 64 starts
    // at -32.
    writer.DrawPNGAtPosition(m_Rotating.GetResID(), {short(-(size.x / 2)), short(-(size.y / 2))}, state);
}

void CRotationKnob::FilledRingData::ReadFromXML(const XML::CXMLElement& element) {
    // A missing "Value" counts as on, since only "Off" switches the ring off.
    m_IsOn = element.GetAttribString("Value") != "Off";
    for (const XML::CXMLElement* child : element.m_SubElements) {
        const auto& name = child->m_Name;
        if (name == "Thickness") {
            // The thickness is limited here, on its way in, so the drawing code can use it
            // unchecked.
            m_Thickness = LimitRingThickness(TextToNumber<float>(child->m_Text));
        } else if (name == "StartDegree") {
            XML::ReadFromXML_Int(child, m_StartDegree);
        } else if (name == "EndDegree") {
            XML::ReadFromXML_Int(child, m_EndDegree);
        } else if (name == "Color") {
            XML::ReadFromXML_KCRGBAColor(child, m_Color);
        } else if (name == "ImageList") {
            for (const XML::CXMLElement* image : child->m_SubElements) {
                const KCFixedString<63> type = image->GetAttribString("Type");
                if (type == "Gloss") ReadPicture(*image, m_Gloss);
                if (type == "Rotating") ReadPicture(*image, m_Rotating);
            }
        }
    }
}

void CRotationKnob::FilledRingData::WriteToXML(XML::CXMLElement& parent) const {
    XML::CXMLElement* ring = parent.Add("DrawFilledRing");
    ring->SetAttrib("Value", m_IsOn ? "On" : "Off");
    XML::WriteToXML_KCRGBAColor(m_Color, ring->Add("Color"));
    ring->Add("Thickness", m_Thickness, std::fixed);
    ring->Add("StartDegree", m_StartDegree, std::dec);
    ring->Add("EndDegree", m_EndDegree, std::dec);
    // The list is held apart until it is known to have a picture. Then release() hands it to the
    // ring; otherwise it is deleted here and no empty element is written.
    auto images = std::make_unique<XML::CXMLElement>("ImageList");
    for (const auto& [type, image] : {std::pair("Gloss", &m_Gloss), std::pair("Rotating", &m_Rotating)})
        if (image->IsImageLoadable()) image->WriteToXML(images->Add("Image"))->SetAttrib("Type", type);
    if (!images->m_SubElements.empty()) ring->push_back(images.release());
}
