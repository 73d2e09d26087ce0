#pragma once

#include "GUI/ControlBase/GUIControl.h"

/// "VU": a bar that shows the state of its first parameter. The foreground picture covers the background as
/// far as the level goes, from below or from the left. Registrations for display only choose the pictures.
class KELVO_API CVuMeter_X : public KCGUIControl {
public:
    explicit CVuMeter_X(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    /// The level, from 0 to 1.
    static double CalculateVUValueByParamValue(double state);
    /// The bar, as large as `rect`, in the open frame. A disabled one is the picture that `selection` has for
    /// that.
    static int GetDrawVUMeterInstructions(kvGS::KCGraphicStreamBinaryWriter& writer,
                                          const KURect<short>& rect, KCBaseImageVector& background,
                                          KCBaseImageVector& foreground, const KCBaseImageVector& selection,
                                          EControlDirection direction, double level, bool isDisabled);

    void UpdatePointerSelf(size_t registration) override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    /// No selection rectangle catches it.
    bool DoYouIntersectSelf(const KURect<short>&, PluginViewManager::KCEventData*) override { return false; }
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

private:
    /// Without a picture of its own, the bar has that of the selection.
    void BorrowForeground();

    double m_Level = 0;
    short m_BorrowedImage = -1;
    bool m_IsFillControl = false; ///< only kept for the description
};
