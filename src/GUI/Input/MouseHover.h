#pragma once

#include "Export.h"

#include <cstdint>

/// The hover of a control: a resting mouse, a key or a click turns it on after a second, leaving turns it
/// off. While it is on, the control may show what it hides otherwise.
class KELVO_API KCMouseHover {
public:
    enum KEHoverState : int32_t { eHoverOff, eHoverWillBeOn, eHoverOn, eHoverWillBeOff };

    explicit KCMouseHover(bool noAlwaysDraw = false) : m_NoAlwaysDraw(noAlwaysDraw) {}
    KCMouseHover(const KCMouseHover&) = default;
    KCMouseHover& operator=(const KCMouseHover&) = default;
    virtual ~KCMouseHover();

    bool operator==(const KCMouseHover& other) const;

    virtual void SetMouseHover();
    virtual void ClearMouseHover();
    virtual void SetKeyOnHover();
    virtual void SetMouseDownOnHover();
    virtual void SetMouseUpOnHover();

    /// Also lets a delay end that is over.
    bool GetHoverVisibility() { return m_State != eHoverOff && EndDelay(); }
    /// True once after a hover ended, for the last redraw.
    bool IsHoverToBeCleaned() { return m_PreviousState != eHoverOff && TakeLastRedraw(); }

    /// After each pass: it shows, or has just ended.
    bool NeedsHoverRedraw() { return IsHoverToBeCleaned() || GetHoverVisibility(); }

    int GetHoverState() const { return m_State; }
    int GetLastHoverState() const { return m_PreviousState; }
    /// Seconds; when the current delay began.
    double GetHoverStartTime() const { return m_StartTime; }
    /// Whether the delay of a second applies.
    bool GetMeasureTime() const { return m_MeasureTime; }
    void SetMeasureTime(bool measure) { m_MeasureTime = measure; }
    bool GetIsNoAlwaysDraw() const { return m_NoAlwaysDraw; }
    static const char* HoverStateToText(int state);

protected:
    void setHoverState(int state);

private:
    void StartDelay(int state);
    // Behind the two questions that every pass asks every control.
    bool EndDelay();
    bool TakeLastRedraw();

    int32_t m_State = eHoverOff;
    int32_t m_PreviousState = eHoverOff;
    double m_StartTime = 0;
    bool m_MeasureTime = true;
    bool m_NoAlwaysDraw;
};
