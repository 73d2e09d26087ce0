/*
 * Keeps a thumb position from 0 to 1000 that moves smoothly with the mouse or finger, while the
 * parameter gets the distance to it in states. A drag first moves the position, then turns it into
 * a delta for the base slider, and finally asks for an update of the lead parameter. A flag
 * decides whether that update shows the dragged position or takes it anew from the parameter's
 * value.
 */
#include "GUI/Controls/QuantizedSlider.h"

#include "GUI/ControlBase/RegistrationValues.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"

#include <algorithm>

using PluginViewManager::KCEventData;

KCBaseControl* CQuantizedSlider::Clone() const { return new CQuantizedSlider(*this); }

// ---- The thumb ----

void CQuantizedSlider::UpdatePointerSelf(size_t registration) {
    // Others must not use up the place of the mouse.
    UpdateSliderGUI(registration, registration == GetLeadParamRegIndex() ? GetSliderPosition() : m_Position);
}

double CQuantizedSlider::GetSliderPosition() {
    const KCParamRegistrationData* lead = GetLeadParamRegData();
    // The exchange makes the flag good for one call: after a drag this returns the mouse's
    // position once, and the next call reads the state again. Without a lead the thumb goes to 0.
    if (std::exchange(m_FollowsState, true))
        m_Position = lead ? GetFraction(*lead, lead->GetValue()) * 1000 : 0;
    return m_Position;
}

double CQuantizedSlider::GetSliderPositionFromMouse(const KCEventData* event,
                                                    const KCPoint2D<short>& last) const {
    const KCPoint2D<short> distance = event->GetMouseLocation() - last;
    const KURect<short> area = GetMouseDragRect();
    // Movement counts as a share of the drag area: 20 pixels right in a width of 200 adds 100, and
    // from 950 the clamp stops at 1000. Up is positive, hence the minus. An area without extent
    // moves nothing.
    double moved = 0;
    if (m_Direction == eDirectionHorizontal && area.Width() > 0) moved = double(distance.x) / area.Width();
    if (m_Direction == eDirectionVertical && area.Height() > 0) moved = -double(distance.y) / area.Height();
    return std::clamp(m_Position + moved * 1000, 0.0, 1000.0);
}

void CQuantizedSlider::SetGUIUpdate() {
    if (KCParamRegistrationData* lead = GetLeadParamRegData()) lead->SetParamToUpdateFlag();
}

// ---- The mouse and fingers ----

double CQuantizedSlider::CalcMouseDelta() const {
    const size_t index = GetLeadParamRegIndex();
    if (index >= GetParamRegDataVec().size()) return 0;
    const KCParamRegistrationData& lead = GetParamRegDataVec()[index];
    // With a last state of 4, position 750 and value 1, this gives 3 - 1 = 2 states.
    return m_Position / 1000 * GetLastState(lead) - lead.GetValue();
}

KTBuffers* CQuantizedSlider::DragAccordingToSliderPosition(KCEventData* event, double dx, double dy,
                                                           KURect<double>* limits) {
    if (m_Direction == eDirectionHorizontal) dx = CalcMouseDelta();
    if (m_Direction == eDirectionVertical) dy = CalcMouseDelta();
    KTBuffers* chain = CSlider_X::MouseDrag(event, dx, dy, limits);
    SetGUIUpdate();
    // Cleared after the base class's drag, so that an update during it can't use up the flag.
    m_FollowsState = false;
    return chain;
}

KTBuffers* CQuantizedSlider::MouseDrag(KCEventData* event, double dx, double dy, KURect<double>* limits) {
    m_Position = GetSliderPositionFromMouse(event, GetGUI()->GetLastMousePositin());
    return DragAccordingToSliderPosition(event, dx, dy, limits);
}

KTBuffers* CQuantizedSlider::MouseUpSelf(KCEventData* event) {
    KTBuffers* chain = CSlider_X::MouseUpSelf(event);
    SetGUIUpdate();
    m_FollowsState = true;
    return chain;
}

KTBuffers* CQuantizedSlider::TouchDown(KCEventData* event, KURect<double>* limits, bool& hideCursor) {
    m_Finger = event->GetMouseLocation();
    return CSlider_X::TouchDown(event, limits, hideCursor);
}

KTBuffers* CQuantizedSlider::TouchDrag(KCEventData* event, double dx, double dy, KURect<double>* limits) {
    m_HasFingerDragged = true;
    // The exchange hands over the previous place of the finger and stores the new one for the next
    // drag.
    m_Position = GetSliderPositionFromMouse(event, std::exchange(m_Finger, event->GetMouseLocation()));
    return DragAccordingToSliderPosition(event, dx, dy, limits);
}
