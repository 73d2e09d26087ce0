#pragma once

#include "GUI/Controls/Slider.h"

/// "QuantizedSlider": for a discrete parameter. The thumb goes with the mouse while the parameter steps from
/// state to state; the next update puts it where the state is.
class KELVO_API CQuantizedSlider : public CSlider_X {
public:
    using CSlider_X::CSlider_X;
    KCBaseControl* Clone() const override;

    void UpdatePointerSelf(size_t registration) override;
    double GetSliderPosition() override;
    /// The states from the parameter to the thumb.
    virtual double CalcMouseDelta() const;

    KTBuffers* MouseDrag(PluginViewManager::KCEventData* event, double dx, double dy,
                         KURect<double>* limits) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
    KTBuffers* TouchDown(PluginViewManager::KCEventData* event, KURect<double>* limits,
                         bool& hideCursor) override;
    KTBuffers* TouchDrag(PluginViewManager::KCEventData* event, double dx, double dy,
                         KURect<double>* limits) override;

private:
    /// Where the thumb comes with a mouse that was at `last`.
    double GetSliderPositionFromMouse(const PluginViewManager::KCEventData* event,
                                      const KCPoint2D<short>& last) const;
    KTBuffers* DragAccordingToSliderPosition(PluginViewManager::KCEventData* event, double dx, double dy,
                                             KURect<double>* limits);
    void SetGUIUpdate();

    double m_Position = 0;      ///< of the thumb, up to 1000
    bool m_FollowsState = true; ///< not for the first update after a drag
    KCPoint2D<short> m_Finger;  ///< where it was last
};
