#pragma once

#include "GUI/Controls/IncDec.h"

// Both have a registration for "ScrollX" or "ScrollY", the place, and one for "ZoomX" or "ZoomY". Of several,
// the last one counts; without the zoom it is 1.

/// "ScrollerButton": each step scrolls on, the less the larger the zoom is, or multiplies the zoom.
class KELVO_API CScrollerButton : public CIncDec {
public:
    using CIncDec::CIncDec;
    KCBaseControl* Clone() const override;

    KTBuffers* UpdateValue() override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;

private:
    enum KEType : int { eScrolls = 0, eZooms = 1, eDoesNothing = 2 };

    KEType m_Type = eDoesNothing;
};

/// "Scrollbar": the thumb is as long as the zoom leaves of the track. It can be dragged, with Alt to zoom; a
/// click beside it scrolls on.
class KELVO_API CScroller : public KCGUIControl {
public:
    explicit CScroller(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;

    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseDragSelf(PluginViewManager::KCEventData* event, double dx, double dy,
                             KURect<double>* limits) override;
    KTBuffers* TouchDown(PluginViewManager::KCEventData* event, KURect<double>* limits,
                         bool& hideCursor) override;
    KTBuffers* TouchUp(PluginViewManager::KCEventData* event) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;

private:
    /// Along the bar, from its beginning: the left end, or the top.
    struct KSThumb {
        int begin, length, track;
        int Slack() const { return track - length; }
    };

    bool IsHorizontal() const { return m_Direction == eDirectionHorizontal; }
    KSThumb GetThumb() const;
    /// Of a point in GUI units, along the bar.
    int GetPlace(KCPoint2D<short> point) const;

    KCRGBAColor m_ScrollColor{118, 124, 127, 255};
    bool m_IsDragged = false;
    int m_GrabOffset = 0; ///< the press, from the beginning of the thumb
};
