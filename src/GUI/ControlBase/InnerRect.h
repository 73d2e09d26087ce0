#pragma once

#include "Core/Geometry.h"

#include <utility>

/// An area of a control, such as the one where its digits stand. Descriptions give it in GUI units; it keeps
/// its place within the control wherever that goes. An empty one is the whole control.
class KCInnerRect {
public:
    /// As a description has it.
    void Set(const KURect<short>& rect) {
        m_Rect = rect;
        m_IsInGUI = true;
    }
    /// From the control's `Move`, before the control itself moves.
    void Move(const KURect<short>& control, int x, int y) {
        if (m_IsInGUI) m_Rect.Offset(short(x - control.left), short(y - control.top));
    }
    /// From the control's `FinishCreateSelf`: it has the place now that the description meant.
    void Finish(const KURect<short>& control) {
        if (std::exchange(m_IsInGUI, false) && !m_Rect.IsEmpty()) m_Rect -= control.TopLeft();
    }

    /// From the control's corner.
    KURect<short> Get(const KURect<short>& control) const {
        return m_Rect.IsEmpty() ? KURect<short>(0, 0, control.Height(), control.Width()) : m_Rect;
    }
    /// As a description has it; empty for the whole control.
    KURect<short> GetInGUI(const KURect<short>& control) const {
        KURect<short> rect = m_Rect;
        if (!m_IsInGUI && !rect.IsEmpty()) rect.Offset(control.TopLeft());
        return rect;
    }

private:
    KURect<short> m_Rect;
    bool m_IsInGUI = false;
};
