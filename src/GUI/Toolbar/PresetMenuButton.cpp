/*
 * Lays out and draws a toolbar button that opens the preset menu, with a separator line and a
 * triangle beside its text. UpdateTextDrawableRect computes the geometry from
 * m_TriangleScalingFactor and GetDrawInstructions only draws what it stored, so a new factor shows
 * only after another layout. A static button skips both and refuses new text.
 */
#include "GUI/Toolbar/PresetMenuButton.h"

#include "Core/Convert.h"
#include "PluginView/EventData.h"
#include "XML/Element.h"

#include <cmath>

void X_CPresetMenuButton::UpdateText(const char* text) {
    if (!m_bStatic) X_CToolbarButton::UpdateText(text);
}

void X_CPresetMenuButton::UpdateTextDrawableRect() {
    if (!m_pTextWin || m_bStatic) return X_CToolbarButton::UpdateTextDrawableRect();
    const KURect<short>& button = GetDrawableRect();
    const float width = button.Width(), unit = 5 * m_TriangleScalingFactor;
    const double middle = button.Height() / 2;
    // The corners count from the button's own top left. A button 100 wide and 20 high with factor
    // 1 has unit 5, which gives (92.5, 13), (90, 8) and (95, 8).
    m_Triangle[0] = {float(width - unit - 0.5 * unit), float(middle + 0.6 * unit)};
    m_Triangle[1] = {width - 2 * unit, float(middle - 0.4 * unit)};
    m_Triangle[2] = {width - unit, float(middle - 0.4 * unit)};

    KURect<short> text = button;
    text.left += 2;
    text.right -= GetControlFlag(eControlFlagDisableMenuTriangle) ? short(2) : short(3 * unit);
    m_pTextWin->SetDrawableRect(text);
    const auto margin = short(3 * m_TriangleScalingFactor);
    // The text rectangle shares the button's coordinates, so its left edge is taken off here. For
    // a button from 40 to 140 with factor 1, text.right is 125 and the line stands at x = 85, just
    // left of the triangle.
    m_SeparatorFrom = {short(text.right - button.left), margin};
    m_SeparatorTo = {m_SeparatorFrom.x, short(button.Height() - margin)};
    SetNeedToRedrawControl();
}

int X_CPresetMenuButton::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // The base class draws first, so that the triangle and the line end up on top of it.
    X_CToolbarButton::GetDrawInstructions(writer);
    if (m_bStatic || !m_pTextWin || GetControlFlag(eControlFlagDisableMenuTriangle)) return 0;
    const KCRGBAColor color = m_pTextWin->GetTextColor();
    m_TriangleArrays.Start().SetAntialias(false);
    for (const KCPoint2D<float>& corner : m_Triangle)
        m_TriangleArrays.AddPoint_2Df(corner).AddColor_4ub(color, 1);
    m_TriangleArrays.GetDrawInstructionsTriangleStrip(writer, {}, {});
    writer.DrawLine(color, m_SeparatorFrom, m_SeparatorTo, 1, true, 0xFFFF);
    return 0;
}

KTBuffers* X_CPresetMenuButton::MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>*,
                                              bool& hideCursor) {
    hideCursor = false;
    m_bInModalAction = true;
    SetBMPMode(eBMPSelectionMode);
    Broadcast_ExecutePresetMenu(event);
    SetBMPMode(eBMPIdleMode);
    m_bInModalAction = false;
    event->SetModalWindowOnMouseDownFlag(true);
    SetNeedToRedrawControl();
    return nullptr;
}

void X_CPresetMenuButton::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    constexpr float kLargest = 100; // the triangle stays a place on the screen
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name != "TriangleScalingFactor") continue;
        const auto factor = TextToNumber<float>(child->m_Text);
        // NaN fails the comparison and becomes 0 too. The limit also keeps 3 * unit, at most 1500,
        // within a short. With 0 the triangle shrinks to a point.
        m_TriangleScalingFactor = std::abs(factor) <= kLargest ? factor : 0;
    }
}

XML::CXMLElement* X_CPresetMenuButton::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    KCFixedString<31> factor;
    factor.append_double_with_precision(m_TriangleScalingFactor, 6);
    element->Add("TriangleScalingFactor", factor.c_str());
    return element;
}
