#pragma once

#include "GUI/ControlBase/GUIControl.h"
#include "GUI/ControlBase/InnerRect.h"

/// "Slider": a thumb, the picture of the control's selection, moves over a background. It is vertical when
/// its lead registration follows vertical drags, or horizontal sweeps across a row of sliders.
///
/// By its flags the value's text, or its picture, goes with the thumb; or the control is only as large as the
/// thumb, and goes with it too. A slit in it may show a level.
class KELVO_API CSlider_X : public KCGUIControl {
public:
    explicit CSlider_X(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    // Its places, in GUI units
    void SetDrawableRect(const KURect<short>& rect) override;
    void Move(int x, int y) override;
    /// That of the background picture.
    KURect<short> GetMovementRect() override { return m_PictRect; }
    KURect<short> GetMouseDragRect() const override { return m_ThumbArea; }
    KURect<short> GetDynamicDrawableRect() override { return m_ThumbRect; }
    const KURect<short>& GetSelectionBitmapRect() override { return m_ThumbRect; }
    KURect<short> GetShapeRect() override;
    KCPoint2D<short> CalcRelativeClickPoint(const KCPoint2D<short>& point) const override;
    /// The thumb stays under the finger.
    KCPoint2D<double> GetTouchDelta(const KCPoint2D<short>& to, const KCPoint2D<short>& from) const override;
    bool IsPointInsideSelf(const KCPoint2D<short>& point, PluginViewManager::KCEventData* event) override;
    bool DoYouIntersectSelf(const KURect<short>& rect, PluginViewManager::KCEventData* event) override;

    // The thumb. Positions go from 0 to 1000.
    void UpdatePointerSelf(size_t registration) override;
    /// Lays it out anew.
    void CalcThumbSize();
    /// `center`: along its way.
    virtual void SetThumbRect(int center);
    virtual double GetSliderPosition();
    virtual void UpdateSliderGUI(size_t registration, const double& position);
    /// Where the thumb would be, held at `hold` from its centre. 0 when it has no room.
    double ThumbPositionToState(const KCPoint2D<short>& hold, const KCPoint2D<short>& point) const;

    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
    KTBuffers* MouseDrawSelf(PluginViewManager::KCEventData* event, double x, double y,
                             KURect<double>* limits) override;
    void ResetHoldPoint() override { m_HoldPoint = {}; }

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    int GetDrawInstructionsControlBackground(kvGS::KCGraphicStreamBinaryWriter& writer) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    void UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

private:
    /// A meter (VuMeter.h) inside the slider.
    struct KSSlit {
        explicit KSSlit(KTResContainerType*& container);

        KCBaseImageVector background, foreground, selection;
        double level = 0;
    };

    bool IsVertical() const;
    /// How far the thumb can go. Without a picture it has no size.
    int GetTravel() const;
    /// What is empty in the description is the whole control.
    KURect<short> Place(const KCInnerRect& described) const;
    void LayOut();
    void MoveFollowers();
    void ReadFromXMLSliderSlit(const XML::CXMLElement* element);
    void WriteToXMLSliderSlit(XML::CXMLElement* element) const;

    KURect<short> m_OwnRect; ///< the control's, also while it is only as large as its thumb
    KCInnerRect m_DescribedPictRect, m_DescribedThumbArea;
    KURect<short> m_PictRect, m_ThumbArea; ///< where these are now
    KURect<short> m_ThumbRect;
    KCPoint2D<short> m_ThumbSize;
    KCPoint2D<short> m_HoldPoint;  ///< where the mouse holds the thumb, from its centre
    KURect<short> m_TextFromThumb; ///< the place of a text that goes with it; empty: the thumb's
    KCBaseImage m_Shadow;          ///< under the thumb
    std::optional<KSSlit> m_Slit;
    bool m_IsResetFromRect = false; ///< a click with Alt counts anywhere
};
