/*
 * Places values along a straight horizontal or vertical rectangle and decides which points belong
 * to the bar and which to its markers. States in thousandths become pixels in one shared
 * conversion, on which the bar's edges, the marker's place and the cursor's position after a
 * release all depend. The rectangle has to be settled by the base class before anything is
 * measured in it.
 */
#include "GUI/Graphs/Bar.h"

#include "XML/Values.h"

#include <algorithm>
#include <cmath>

using PluginViewManager::KCEventData;

namespace {
constexpr const char* kColors[] = {"BarColor",          "BarSwappedColor",
                                   "BarHighlightColor", "BarSwappedHighlightColor",
                                   "MarkColor",         "MarkHighlightColor"};
}

// ---- What bars and their markers have in common ----

CBarBase_X::CBarBase_X(CStandardGUI_X* gui) : KCValueShape(gui) { m_Direction = eDirectionHorizontal; }

// A state of 250 in a rectangle with left 10 and width 200 is at 60. Vertical bars grow upwards:
// with bottom 110 and height 100 the same state is at 85.
short CBarBase_X::GetPlace(double state) const {
    const KURect<short>& rect = m_GeneralRect1;
    return short(IsHorizontal() ? std::floor(state * rect.Width() * 0.001 + rect.left + 0.5)
                                : std::floor(rect.bottom + 0.5 - state * rect.Height() * 0.001));
}

void CBarBase_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (ReadColor(*child, kColors)) continue;
        if (child->m_Name == "BarMargin")
            XML::ReadFromXML_Int(child, m_BarMargin);
        else if (child->m_Name == "MarkThickness")
            m_MarkThickness = TextToNumber<float>(child->m_Text);
        else
            ReadFromXMLCustom(child);
    }
}

void CBarBase_X::FinishCreateSelf() {
    // A described rectangle is kept. Otherwise the margin is taken off both ends of the axis, and
    // the thickness across it stays that of the control.
    if (m_GeneralRect1.IsEmpty()) {
        m_GeneralRect1 = GetDrawableRect();
        m_GeneralRect1.Expand(IsHorizontal() ? short(-m_BarMargin) : 0,
                              IsHorizontal() ? 0 : short(-m_BarMargin));
    }
    FinishColors();
    ShowParams();
}

// ---- The bar ----

KCBaseControl* CBar_X::Clone() const { return new CBar_X(*this); }

void CBar_X::FinishCreateSelf() {
    CBarBase_X::FinishCreateSelf();
    // Needs the finished rectangle, so the base class goes first. It replaces any thickness that
    // was read from the description.
    m_MarkThickness = IsHorizontal() ? m_GeneralRect1.Height() : m_GeneralRect1.Width();
}

KURect<short> CBar_X::GetBarRect(bool* isSwapped) const {
    KURect<short> bar = m_GeneralRect1;
    // These are references into the copy, so setting or swapping them changes the bar itself. With
    // one value the second edge stays at the right or the bottom; without values both stay.
    short& first = IsHorizontal() ? bar.left : bar.top;
    short& second = IsHorizontal() ? bar.right : bar.bottom;
    std::array<double, 2> values;
    const size_t count = GetGraphValues(values);
    if (count > 0) first = GetPlace(values[0]);
    if (count > 1) second = GetPlace(values[1]);
    // Asked before the edges are put in order, as the answer is lost afterwards. Horizontal values
    // of 750 and 250 at left 10 and width 200 give edges 160 and 60: swapped, and the bar runs
    // from 60 to 160.
    if (isSwapped) *isSwapped = second < first;
    if (second < first) std::swap(first, second);
    return bar;
}

bool CBar_X::IsPointInsideSelf(const KCPoint2D<short>& point, KCEventData* event) {
    KURect<short> bar = GetBarRect();
    // One pixel more on each side leaves something to hit when both values are equal.
    bar.Expand(1, 1);
    return bar.PointInRect(point) && CBarBase_X::IsPointInsideSelf(point, event);
}

KTBuffers* CBar_X::MouseDrag(KCEventData* event, double dx, double dy, KURect<double>* limits) {
    return DragDirectly(event, dx, dy, limits);
}

KTBuffers* CBar_X::MouseUpSelf(KCEventData* event) {
    if (ShouldCursorFollowValue(*event)) m_CursorPosOnRelease = GetBarRect().Center();
    return nullptr;
}

// ---- Its marker ----

KCBaseControl* CBarMarker_X::Clone() const { return new CBarMarker_X(*this); }

void CBarMarker_X::UpdatePointerSelf(size_t) { UpdateSide(); }

short CBarMarker_X::GetMarkPlace() const {
    return GetParamRegDataVec().empty() ? 0 : GetPlace(GetParamRegDataVec().front().GetValue());
}

// Side 1 lies towards smaller values, which is left in a horizontal bar but down in a vertical
// one, hence the changed sign.
int CBarMarker_X::GetSide() const { return IsHorizontal() ? -m_Side : m_Side; }

bool CBarMarker_X::IsPointInsideSelf(const KCPoint2D<short>& point, KCEventData* event) {
    const int distance = (IsHorizontal() ? point.x : point.y) - GetMarkPlace();
    // Positive when the point and the marker's own side lie in the same direction. A point exactly
    // on the mark gives 0 and misses.
    return distance * GetSide() > 0 && CBarBase_X::IsPointInsideSelf(point, event);
}

KTBuffers* CBarMarker_X::MouseUpSelf(KCEventData* event) {
    if (!ShouldCursorFollowValue(*event)) return nullptr;
    const KURect<short>& control = GetDrawableRect();
    const int beside = GetMarkPlace() + GetSide() * m_BarMargin;
    const auto limit = [beside](short low, short high) {
        // With the mark at 12, a margin of 5 and its side to the left, the cursor would go to 7; a
        // control that begins at 10 holds it at 10.
        return short(std::max<int>(low, std::min<int>(beside, high)));
    };
    m_CursorPosOnRelease = m_GeneralRect1.Center();
    if (IsHorizontal())
        m_CursorPosOnRelease.x = limit(control.left, control.right);
    else
        m_CursorPosOnRelease.y = limit(control.top, control.bottom);
    return nullptr;
}
