#pragma once

#include "GUI/ControlBase/GUIControl.h"

#include <array>

/// "PolygonVU": the state of its first parameter as a bar of up to three colours, which begins at the bottom
/// or on the left. It needs no pictures.
class KELVO_API KCPolygonMeter : public KCGUIControl {
public:
    explicit KCPolygonMeter(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    /// The whole bar takes the colour for clipping.
    virtual void SetMeterClipMode(bool on);

    /// The level, from 0 to 1.
    static double CalculateVUValueByParamValue(double state);
    // A bar that begins at the corner of the open frame. Always 0.
    /// Three zones, each in its colour; the first one is where the bar begins.
    static int GetDrawVUMeterInstructions(kvGS::KCGraphicStreamBinaryWriter& writer,
                                          const KURect<short>* zones, const KCRGBAColor* colors,
                                          EControlDirection direction, double level);
    static int GetDrawVUMeterInstructions(kvGS::KCGraphicStreamBinaryWriter& writer, KURect<short> rect,
                                          KCRGBAColor color, EControlDirection direction, double level);

    void UpdatePointerSelf(size_t registration) override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    bool DoYouIntersectSelf(const KURect<short>&, PluginViewManager::KCEventData*) override { return false; }
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

private:
    void MakeZones();

    double m_Level = 0;
    bool m_IsClipping = false;
    std::array<KURect<short>, 3> m_Zones; ///< all empty unless there are a parameter and two limits
    std::array<KCRGBAColor, 3> m_ZoneColors;
    KCRGBAColor m_ClipColor{0, 0, 0, 255};
    std::optional<KCRGBAColor> m_BackgroundColor; ///< none: it has no background
    std::vector<double>
        m_ColorSwitchValues; ///< where the second and the third zone begin, as real-world values
};
