#pragma once

#include "GUI/Toolbar/ToolbarButton.h"
#include "GraphicStream/VertexArrays.h"

/// Opens the preset menu.
///
/// "Preset" shows the name of the current preset, and behind it a line and a small triangle that points down.
/// "StaticPreset" keeps its own text.
class KELVO_API X_CPresetMenuButton : public KCPressButton {
public:
    explicit X_CPresetMenuButton(CStandardGUI_X* gui, bool isStatic = false)
        : KCPressButton(gui), m_bStatic(isStatic) {}

    using KCPressButton::UpdateText;
    void UpdateText(const char* text) override;
    /// The text leaves room for the triangle.
    void UpdateTextDrawableRect() override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;

protected:
    // In the button
    KCPoint2D<short> m_SeparatorFrom, m_SeparatorTo;
    KCPoint2D<float> m_Triangle[3];

private:
    const bool m_bStatic;
    kvGS::KCGSArrays m_TriangleArrays; ///< the stream may refer to them
    float m_TriangleScalingFactor = 1;
};
