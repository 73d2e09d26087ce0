/*
 * Draws modulation stripes beneath a slider and a dot above it. The description fills m_Stripes,
 * and the index of a stripe there decides which registrations hold its source and depth. On each
 * drawing the modulations are looked up afresh, so the stripes keep no values of their own. The
 * stripes and the dot are drawn in frames relative to the control, where a vertical way counts
 * pixels from the top although values grow upwards.
 */
#include "GUI/Controls/SliderModStripes.h"

#include "GUI/ControlBase/RegistrationValues.h"
#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/Writer.h"
#include "XML/Values.h"

#include <algorithm>

namespace {

/// 0 stands for the longest.
short Shorten(short length, short longest) { return length > 0 ? std::min(length, longest) : longest; }

} // namespace

KCBaseControl* CSliderModStripes_X::Clone() const { return new CSliderModStripes_X(*this); }

void CSliderModStripes_X::FinishCreateSelf() {
    m_Sources = GetModSources(GetGUI()->GetAlg());
    CSlider_X::FinishCreateSelf();
}

// ---- Their places ----

short CSliderModStripes_X::GetExtent() const {
    return HasVerticalStripes() ? GetDrawableRect().Height() : GetDrawableRect().Width();
}
// Lengths are limited in a chain: the stripe by the control, the dot's path by the stripe. In a
// control of 120, a length of 0 gives 120, and a path of 150 is cut to 120.
short CSliderModStripes_X::GetLength() const { return Shorten(m_Length, GetExtent()); }
short CSliderModStripes_X::GetPathLength() const { return Shorten(m_DotPathLength, GetLength()); }

KURect<int> CSliderModStripes_X::GetRect(const FilledStripeDataMod& stripe) const {
    const int begin = stripe.position, end = begin + m_Thickness;
    return HasVerticalStripes() ? KURect<int>(0, begin, GetExtent(), end)
                                : KURect<int>(begin, 0, end, GetExtent());
}

/// The dot sticks out of its stripe.
KURect<short> CSliderModStripes_X::GetShapeRect() {
    KURect<short> all = CSlider_X::GetShapeRect();
    // Leaves room for the dot on either side, whichever way it is shifted: a position of -4 gives
    // a margin of 9.
    const int margin = std::abs(int(m_DotPosition)) + 5;
    for (const FilledStripeDataMod& stripe : m_Stripes) {
        KURect<int> rect = GetRect(stripe);
        rect.Expand(margin, margin);
        rect.Offset(GetDrawableRect().left, GetDrawableRect().top);
        all.Union({short(rect.top), short(rect.left), short(rect.bottom), short(rect.right)});
    }
    return all;
}

// ---- The registrations ----

ERegisterType CSliderModStripes_X::DepthOf(size_t stripe) const {
    // The depths come right after the sources: with three stripes, the sources are User1 to User3,
    // and stripe 0 has its depth at User4.
    return ERegisterType(eRegisterUser1 + m_Stripes.size() + stripe);
}

std::optional<KSModulation> CSliderModStripes_X::GetStripeModulation(size_t stripe) const {
    const auto& registrations = GetParamRegDataVec();
    // One registration is the value, the others come in pairs: seven of them fit three stripes. If
    // the number doesn't fit, no stripe is drawn. A depth must also stay below User10, which is
    // taken by the value.
    const bool isComplete = !registrations.empty() && (registrations.size() - 1) / 2 == m_Stripes.size();
    if (!isComplete || DepthOf(stripe) >= eRegisterUser10) return std::nullopt;
    return GetModulation(registrations, m_Sources, ERegisterType(eRegisterUser1 + stripe), DepthOf(stripe));
}

// ---- Drawing ----

int CSliderModStripes_X::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    bool isModulated = false;
    // The stripes come first, so that the slider is drawn over them, and the dot last. It is left
    // out if not one stripe has a modulation.
    for (size_t stripe = 0; stripe < m_Stripes.size(); ++stripe) {
        const auto modulation = GetStripeModulation(stripe);
        if (!modulation) continue;
        isModulated = true;
        DrawStripe(writer, m_Stripes[stripe], *modulation);
    }
    CSlider_X::GetDrawInstructions(writer);
    if (isModulated) DrawDot(writer);
    return 0;
}

void CSliderModStripes_X::DrawStripe(kvGS::KCGraphicStreamBinaryWriter& writer,
                                     const FilledStripeDataMod& stripe, const KSModulation& modulation) {
    const kvGS::KCStGSFrameStructWriter frame(writer, GetRect(stripe), reinterpret_cast<int64_t>(this));
    // Half of the modulated length lies on either side of the value. With an extent and length of
    // 100, a depth of 0.5 and a value at 0.6 of a vertical way, the reach is 25 and the value sits
    // at pixel 40. The stripe then goes up to 15 and down to 65.
    const int extent = GetExtent(), reach = int(GetLength() * modulation.depth) >> 1;
    const int distance = int(extent * GetFraction(modulation.value, modulation.value.GetValue()));
    const int value = HasVerticalStripes() ? extent - distance : distance;
    const auto fill = [&](int end, const KCRGBAColor& color) {
        // Both ends are cut to the control: from 90 to 115 in an extent of 100, only 90 to 100 is
        // filled. The ends may come in either order, as the reach can point both ways.
        const short low = short(std::clamp(std::min(value, end), 0, extent));
        const short high = short(std::clamp(std::max(value, end), 0, extent));
        if (low == high) return;
        writer.DrawSolidRect(color, HasVerticalStripes() ? KURect<short>(low, 0, high, m_Thickness)
                                                         : KURect<short>(0, low, m_Thickness, high));
    };
    const int up = HasVerticalStripes() ? -reach : reach;
    KCRGBAColor color = modulation.source.color;
    // Kind 1 fills only the side of growing values, -1 only the other, more transparent one, and 0
    // both. A negative depth makes the reach negative and so swaps the sides.
    const int kind = modulation.source.kind;
    if (kind == 1 || kind == 0) fill(value + up, color);
    color.alpha = 120;
    if (kind == -1 || kind == 0) fill(value - up, color);
}

void CSliderModStripes_X::DrawDot(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // The dot sits on the first stripe of a vertical slider, but on the fourth of a horizontal
    // one; with fewer stripes there is none.
    const size_t stripe = HasVerticalStripes() ? 0 : 3;
    const auto& registrations = GetParamRegDataVec();
    const KCParamRegistrationData* value = FindRegistration(registrations, eRegisterUser10);
    if (stripe >= m_Stripes.size() || !value) return;
    const auto fraction =
        GetModulatedFraction(registrations, DepthOf(stripe), GetFraction(*value, value->GetValue()));
    if (!fraction) return;
    const int path = GetPathLength();
    // A path shorter than the control is centred in it: for an extent of 100 and a path of 80, a
    // fraction of 0.5 gives 10 + 40 = 50. For a vertical slider this counts from below and is
    // turned round when the dot is drawn.
    const short along = short(((GetExtent() - path) >> 1) + int(*fraction * path));
    const short across = short(m_DotPosition + 2); // the dot is 5 pixels wide
    const kvGS::KCStGSFrameStructWriter frame(writer, GetRect(m_Stripes[stripe]),
                                              reinterpret_cast<int64_t>(this));
    DrawModDot(writer,
               HasVerticalStripes() ? KCPoint2D<short>(across, short(GetExtent() - along))
                                    : KCPoint2D<short>(along, across),
               m_DotColor);
}

// ---- Its description ----

void CSliderModStripes_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    // Each "Stripe" element appends one, so reading a description again would otherwise add to the
    // old stripes.
    m_Stripes.clear();
    CSlider_X::ReadFromXMLWithAlgSelf(element, alg);
}

int CSliderModStripes_X::ReadFromXMLCustom(const XML::CXMLElement* element) {
    if (element->m_Name == "AllStripes") {
        element->GetAttrib("Length", m_Length);
        element->GetAttrib("Thickness", m_Thickness);
    } else if (element->m_Name == "Stripe") {
        // The order of these elements matters: the first stripe belongs to User1, the next to
        // User2.
        element->GetAttrib("Position", m_Stripes.emplace_back().position);
    } else if (element->m_Name == "Dot") {
        element->GetAttrib("PathLength", m_DotPathLength);
        element->GetAttrib("Position", m_DotPosition);
        if (element->m_SubElements.size() == 1)
            XML::ReadFromXML_KCRGBAColor(element->m_SubElements.front(), m_DotColor);
    } else {
        return CSlider_X::ReadFromXMLCustom(element);
    }
    return eNoErr;
}

XML::CXMLElement* CSliderModStripes_X::WriteToXMLWithAlgSelf(XML::CXMLElement* element,
                                                             cALGORITHM* alg) const {
    CSlider_X::WriteToXMLWithAlgSelf(element, alg);
    // "Dot" is written only if something differs from the defaults. The colour is its only child,
    // which is what ReadFromXMLCustom() expects.
    const bool hasPath = GetPathLength() != GetLength(), hasColor = m_DotColor != kModDotColor;
    if (hasPath || m_DotPosition != 0 || hasColor) {
        XML::CXMLElement* dot = element->Add("Dot");
        if (hasPath) dot->SetAttrib("PathLength", m_DotPathLength);
        if (m_DotPosition != 0) dot->SetAttrib("Position", m_DotPosition);
        if (hasColor) XML::WriteToXML_KCRGBAColor(m_DotColor, dot->Add("Color"));
    }
    XML::CXMLElement* all = element->Add("AllStripes");
    // The length is written as described, not as limited by the control, so a 0 keeps meaning the
    // whole way.
    all->SetAttrib("Length", m_Length);
    all->SetAttrib("Thickness", m_Thickness);
    for (const FilledStripeDataMod& stripe : m_Stripes)
        element->Add("Stripe")->SetAttrib("Position", stripe.position);
    return element;
}
