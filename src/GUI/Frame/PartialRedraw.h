#pragma once

#include "Core/Geometry.h"
#include "GUI/Frame/Forward.h"

#include <cstddef>
#include <vector>

/// Finds out what a pass has to draw when only some controls have changed: the places of these, and every
/// control that reaches into them. While the same controls change again and again, as meters do, the answer
/// stays. Nothing is allocated once it has run.
class KELVO_API KCPartialRedraw {
public:
    /// A control, and which parts of it to draw, in GUI units.
    struct KSPart {
        KCGUIControl* control; ///< null: deleted meanwhile
        size_t firstClip, numClips;
    };

    /// The buttons lie below the controls; both go from the lowest to the topmost.
    void Update(const std::vector<X_CToolbarButton*>& buttons, const std::vector<KCGUIControl*>& controls);
    const std::vector<KSPart>& GetParts() const { return m_Parts; }
    /// Holds until the next call.
    const std::vector<KURect<short>>& GetClips(const KSPart& part);
    /// Those whose hover shows, or has just ended: they are drawn in the next pass, too.
    const std::vector<KCGUIControl*>& GetHovering() const { return m_Hovering; }
    /// Where all has to be drawn again, from the background on.
    const std::vector<KURect<short>>& GetDirtyRects() const { return m_Dirty; }

    /// The next pass starts from nothing. Needed whenever everything was drawn.
    void Clear();
    void ForgetControl(const KCGUIControl* control);

private:
    struct KSPlace {
        KCGUIControl* control = nullptr;
        KURect<short> rect;
        bool isDrawn = false; ///< by the GUI; its father draws a child
    };

    void Look(KSPlace& place, KCGUIControl& control, bool isDrawn);
    void FindParts();

    std::vector<KSPlace> m_Places; ///< of all controls; none moves without asking for a redraw
    std::vector<KURect<short>> m_Asking, m_PreviouslyAsking; ///< a pixel larger on each side, for soft edges
    std::vector<KURect<short>> m_Dirty, m_ControlClips, m_Clips;
    std::vector<KSPart> m_Parts;
    std::vector<KCGUIControl*> m_Hovering;
};
