/*
 * Moves a control's hover through four states: off, about to turn on, on, about to turn off.
 * Mouse, key and click events change the state through setHoverState, which also keeps the state
 * just left, and the redraw and mouse-up checks rely on that history. No timer runs here: a delay
 * ends only when EndDelay is called more than kDelay seconds after m_StartTime.
 */
#include "GUI/Input/MouseHover.h"

#include "Core/System.h"

namespace {
constexpr double kDelay = 1; // seconds
}

KCMouseHover::~KCMouseHover() = default;

bool KCMouseHover::operator==(const KCMouseHover& other) const {
    return m_State == other.m_State && m_PreviousState == other.m_PreviousState &&
           m_StartTime == other.m_StartTime && m_MeasureTime == other.m_MeasureTime &&
           m_NoAlwaysDraw == other.m_NoAlwaysDraw;
}

void KCMouseHover::setHoverState(int state) {
    m_PreviousState = m_State;
    m_State = state;
}

void KCMouseHover::StartDelay(int state) {
    setHoverState(state);
    m_StartTime = Utils::GetSecondsCount();
}

void KCMouseHover::SetMouseHover() {
    if (m_State == eHoverWillBeOff || (m_State == eHoverOff && !m_MeasureTime))
        setHoverState(eHoverOn);
    else if (m_State == eHoverOff)
        StartDelay(eHoverWillBeOn);
}

void KCMouseHover::ClearMouseHover() {
    if (m_State == eHoverOn)
        setHoverState(eHoverWillBeOff); // its delay counts from the arrival
    else if (m_State != eHoverOff)
        setHoverState(eHoverOff);
}

void KCMouseHover::SetKeyOnHover() {
    // A key shows the hover at once, because EndDelay counts eHoverWillBeOff as visible. Another
    // key during that second restarts it.
    if (m_State == eHoverWillBeOn)
        setHoverState(eHoverOn);
    else if (m_State != eHoverOn)
        StartDelay(eHoverWillBeOff);
}

void KCMouseHover::SetMouseDownOnHover() {
    if (m_State == eHoverOff || m_State == eHoverWillBeOn) setHoverState(eHoverOn);
}

void KCMouseHover::SetMouseUpOnHover() {
    // A previous eHoverOff means the hover came on without a delay, as a press does. One that went
    // through eHoverWillBeOn stays on after the release.
    if (m_State == eHoverOn && m_PreviousState == eHoverOff) StartDelay(eHoverWillBeOff);
}

bool KCMouseHover::EndDelay() {
    // After an arrival at 10.0 s and a departure at 14.0 s, the first call already finds the
    // second over and turns the hover off.
    if (m_MeasureTime && (m_State == eHoverWillBeOn || m_State == eHoverWillBeOff) &&
        Utils::GetSecondsCount() - m_StartTime > kDelay) {
        if (m_State == eHoverWillBeOn)
            setHoverState(eHoverOn);
        else
            ClearMouseHover();
    }
    return m_State == eHoverOn || m_State == eHoverWillBeOff;
}

bool KCMouseHover::TakeLastRedraw() {
    // A hover that got no further than eHoverWillBeOn was not visible, so it leaves nothing to
    // redraw.
    if (m_State != eHoverOff || (m_PreviousState != eHoverOn && m_PreviousState != eHoverWillBeOff))
        return false;
    m_PreviousState = eHoverOff;
    return true;
}

const char* KCMouseHover::HoverStateToText(int state) {
    switch (state) {
    case eHoverOff: return "HOVER_OFF";
    case eHoverWillBeOn: return "HOVER_WILL_BE_ON";
    case eHoverOn: return "HOVER_ON";
    case eHoverWillBeOff: return "HOVER_WILL_BE_OFF";
    default: return "UNKNOWN_HOVER_STATE";
    }
}
