/*
 * Works out, once per pass, which rectangles are dirty and which controls have to be drawn into
 * them. `Update` lets `Look` gather the rectangles of the controls that ask; if they equal those
 * of the pass before, the earlier parts are kept, otherwise `Reduce` and `FindParts` build them
 * anew. Buttons precede controls in `m_Places`, and the parts inherit this drawing order.
 */
#include "GUI/Frame/PartialRedraw.h"

#include "GUI/Toolbar/ToolbarButton.h"

namespace {

/// Takes out those that lie in another one. Of two equal ones the first stays.
void Reduce(std::vector<KURect<short>>& rects) {
    // Rectangles are emptied here and erased after the loops, which keeps the indices valid.
    for (size_t i = 0; i + 1 < rects.size(); ++i) {
        for (size_t j = i + 1; j < rects.size() && !rects[i].IsEmpty(); ++j) {
            if (rects[j].IsEmpty()) continue;
            if (rects[i].RectInRect(rects[j]))
                rects[j].Reset();
            else if (rects[j].RectInRect(rects[i]))
                rects[i].Reset();
        }
    }
    std::erase_if(rects, [](const KURect<short>& rect) { return rect.IsEmpty(); });
}

} // namespace

void KCPartialRedraw::Update(const std::vector<X_CToolbarButton*>& buttons,
                             const std::vector<KCGUIControl*>& controls) {
    m_Asking.clear();
    m_Hovering.clear();
    m_Places.resize(buttons.size() + controls.size());
    for (size_t i = 0; i < buttons.size(); ++i) Look(m_Places[i], *buttons[i], true);
    for (size_t i = 0; i < controls.size(); ++i)
        Look(m_Places[buttons.size() + i], *controls[i], !controls[i]->IsChild());
    // Compares the lists as gathered, because `m_Dirty` is reduced afterwards and would differ
    // from an unchanged request.
    if (m_Asking == m_PreviouslyAsking) return;
    m_PreviouslyAsking = m_Asking;
    m_Dirty = m_Asking;
    Reduce(m_Dirty);
    FindParts();
}

void KCPartialRedraw::Look(KSPlace& place, KCGUIControl& control, bool isDrawn) {
    if (control.NeedsHoverRedraw()) m_Hovering.push_back(&control);
    const bool asks = control.NeedToRedrawControl();
    // The rectangle is fetched again only on a request or when the slot holds another control, as
    // after an insertion or `ForgetControl`.
    if (asks || place.control != &control) place = {&control, control.GetCombinedRect(), isDrawn};
    if (!asks || !isDrawn || control.IsHidden(true)) return;
    m_Asking.push_back(place.rect);
    m_Asking.back().Expand(1, 1);
}

void KCPartialRedraw::FindParts() {
    m_Parts.clear();
    m_Clips.clear();
    KURect<short> around;
    if (!m_Dirty.empty()) around = m_Dirty[0];
    for (const KURect<short>& dirty : m_Dirty) around.Union(dirty);
    for (const KSPlace& place : m_Places) {
        if (!place.isDrawn || !around.IsIntersecting(place.rect)) continue; // most lie elsewhere
        m_ControlClips.clear();
        for (const KURect<short>& dirty : m_Dirty) {
            KURect<short> clip;
            if (dirty.GetIntersection(place.rect, clip)) m_ControlClips.push_back(clip);
        }
        if (m_ControlClips.empty() || place.control->IsHidden(true)) continue;
        // Cutting can make clips equal though the dirty rectangles were not: 0 to 50 and 30 to 80
        // both leave 35 to 45 of a control that spans just this.
        Reduce(m_ControlClips);
        // An offset and a count, since `m_Clips` may reallocate while it grows.
        m_Parts.push_back({place.control, m_Clips.size(), m_ControlClips.size()});
        m_Clips.insert(m_Clips.end(), m_ControlClips.begin(), m_ControlClips.end());
    }
}

const std::vector<KURect<short>>& KCPartialRedraw::GetClips(const KSPart& part) {
    const auto first = m_Clips.begin() + ptrdiff_t(part.firstClip);
    m_ControlClips.assign(first, first + ptrdiff_t(part.numClips));
    return m_ControlClips;
}

void KCPartialRedraw::Clear() {
    m_Places.clear();
    m_PreviouslyAsking.clear();
    m_Dirty.clear();
    m_Clips.clear();
    m_Parts.clear();
}

void KCPartialRedraw::ForgetControl(const KCGUIControl* control) {
    // Nulled, not erased, so that the order and the clip ranges stay. `Update` refills or cuts off
    // a nulled slot before `FindParts` reads it.
    for (KSPart& part : m_Parts)
        if (part.control == control) part.control = nullptr;
    for (KSPlace& place : m_Places)
        if (place.control == control) place.control = nullptr;
    std::erase(m_Hovering, control);
}
