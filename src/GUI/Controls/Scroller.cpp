/*
 * Implements a scroll bar whose thumb shows place and zoom, and a button that changes either of
 * them by a constant. Both find their parameters by register among their own registrations. The
 * bar stores no thumb position: GetThumb works it out from the parameters whenever it draws or
 * handles the mouse. A press on the thumb leaves m_GrabOffset and m_IsDragged for the drags that
 * follow, while a press beside it scrolls by a page at once.
 */
#include "GUI/Controls/Scroller.h"

#include "Algorithm/Algorithm.h"
#include "GUI/ControlBase/RegistrationValues.h"
#include "GraphicStream/Writer.h"
#include "PluginView/EventData.h"
#include "XML/Values.h"

#include <algorithm>
#include <cmath>

using PluginViewManager::KCEventData;

namespace {

constexpr double kPage = 10;  ///< what a click beside the thumb scrolls
constexpr int kMinThumb = 15; ///< as long as it stays, or a tenth of the track

constexpr const char* kTypes[] = {"IncDecTypeScroll", "IncDecTypeZoom"}; // by KEType

/// The last registration for one of the two; null: there is none.
template <class Control> auto* Find(Control& control, ERegisterType x, ERegisterType y) {
    auto& registrations = control.GetParamRegDataVec();
    // The pointer is const if the control's registrations are, so one template serves both reading
    // and changing. It points into the vector and is good just as long as that isn't resized.
    decltype(registrations.data()) found = nullptr;
    for (auto& registration : registrations)
        if (registration.GetRegisterFlag(x) || registration.GetRegisterFlag(y)) found = &registration;
    return found;
}
template <class Control> auto* FindScroll(Control& control) {
    return Find(control, eRegisterScrollX, eRegisterScrollY);
}
template <class Control> auto* FindZoom(Control& control) {
    return Find(control, eRegisterZoomX, eRegisterZoomY);
}

double GetRealWorld(const KCParamRegistrationData& registration) {
    return registration.StateToRealWorld(registration.GetValue());
}
/// Always above 0.
double GetZoom(const KCGUIControl& control) {
    const KCParamRegistrationData* registration = FindZoom(control);
    const double zoom = registration ? GetRealWorld(*registration) : 1;
    // Callers divide by the zoom, so 0 and negative values count as 1.
    return zoom > 0 ? zoom : 1;
}

} // namespace

// ---- The button ----

KCBaseControl* CScrollerButton::Clone() const { return new CScrollerButton(*this); }

KTBuffers* CScrollerButton::UpdateValue() {
    const KCParamRegistrationData* target = m_Type == eScrolls ? FindScroll(*this)
                                            : m_Type == eZooms ? FindZoom(*this)
                                                               : nullptr;
    // A button without a type ends here too, as its target is null.
    if (!target || !target->GetParam()) return nullptr;
    const double zoom = GetZoom(*this);
    // Scrolling adds to the present value, whereas zooming multiplies it: a constant of 1.5 turns
    // a zoom of 2 into 3. Both are in real-world units, not states.
    const double value = m_Type == eScrolls
                             ? (m_Constant / zoom + 1) * m_Constant / zoom + GetRealWorld(*target)
                             : zoom * m_Constant;
    return target->GetAlg()->UpdateParamRequestRealWorld(target->GetParamID(), value);
}

void CScrollerButton::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    // If both names occur, the later child decides.
    for (const XML::CXMLElement* child : element->m_SubElements)
        for (const KEType type : {eScrolls, eZooms})
            if (child->m_Name == kTypes[type]) m_Type = type;
    CIncDec::ReadFromXMLWithAlgSelf(element, alg);
}

XML::CXMLElement* CScrollerButton::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const {
    // The type is the index into kTypes, which has no name for eDoesNothing.
    if (m_Type != eDoesNothing) element->Add(kTypes[m_Type]);
    return CIncDec::WriteToXMLWithAlgSelf(element, alg);
}

// ---- The bar ----

CScroller::CScroller(CStandardGUI_X* gui) : KCGUIControl(gui) { m_Direction = eDirectionVertical; }

KCBaseControl* CScroller::Clone() const { return new CScroller(*this); }

CScroller::KSThumb CScroller::GetThumb() const {
    const int track = IsHorizontal() ? GetDrawableRect().Width() : GetDrawableRect().Height();
    // Limited to the track before the cast to int, since a tiny zoom would give a number that an
    // int can't hold.
    const double wanted = std::round(std::min(track / GetZoom(*this), double(track)));
    // The track has the last word: one of 10 pixels gets a thumb of 10, not 15.
    const int length = std::min(std::max({int(wanted), kMinThumb, track / 10}), track);
    const KCParamRegistrationData* scroll = FindScroll(*this);
    const double place = scroll ? GetFraction(*scroll, scroll->GetValue()) : 0;
    // A track of 200 at zoom 4 has a thumb of 50 and leaves 150 to move in. At a fraction of 0.2
    // it begins at 30 if horizontal, and at 120 if vertical, where the highest value is at the
    // top. Without a scroll parameter it rests at the low end.
    return {int(std::round((IsHorizontal() ? place : 1 - place) * (track - length))), length, track};
}

int CScroller::GetPlace(KCPoint2D<short> point) const {
    // The mouse comes in GUI coordinates; the thumb is measured from the left or top of the
    // control.
    return IsHorizontal() ? point.x - GetDrawableRect().left : point.y - GetDrawableRect().top;
}

int CScroller::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const short width = GetDrawableRect().Width(), height = GetDrawableRect().Height();
    const KSThumb thumb = GetThumb();
    const short begin = short(thumb.begin), end = short(thumb.begin + thumb.length);
    // The black track must come first, as the thumb is painted over it.
    writer.DrawSolidRect({0, 0, 0, 255}, KURect<short>(0, 0, height, width));
    writer.DrawSolidRect(m_ScrollColor, IsHorizontal() ? KURect<short>(0, begin, height, end)
                                                       : KURect<short>(begin, 0, end, width));
    return 0;
}

KTBuffers* CScroller::MouseDownSelf(KCEventData* event, KURect<double>* limits, bool& hideCursor) {
    if (!event->GetMouseButtonPressed()[PluginViewManager::eMouseButtonLeft]) return nullptr;
    hideCursor = false;
    if (limits) *limits = {50'000, 50'000, -50'000, -50'000}; // no end stops the drag
    const KSThumb thumb = GetThumb();
    // Kept for the whole drag, so that the thumb stays under the mouse at the point where it was
    // grabbed.
    m_GrabOffset = GetPlace(event->GetMouseLocation()) - thumb.begin;
    m_IsDragged = m_GrabOffset >= 0 && m_GrabOffset < thumb.length;
    if (m_IsDragged) {
        // Alt makes the drag a zoom, in which the thumb doesn't follow the mouse.
        hideCursor = event->GetKeyModifiers()[eModifierAlt];
        return nullptr;
    }
    const KCParamRegistrationData* scroll = FindScroll(*this);
    if (!scroll) return nullptr;
    auto& registrations = GetParamRegDataVec();
    const bool isBefore = m_GrabOffset < 0;
    // OffsetParamIter wants an iterator, so the pointer is turned back into one. Left of a
    // horizontal thumb and below a vertical one the page is negative, on the other sides positive.
    return OffsetParamIter(registrations.begin() + (scroll - registrations.data()),
                           isBefore == IsHorizontal() ? -kPage : kPage); // the upper end is 1000
}

KTBuffers* CScroller::MouseDragSelf(KCEventData* event, double dx, double dy, KURect<double>*) {
    // After a press beside the thumb, dragging does nothing more.
    if (!m_IsDragged) return nullptr;
    if (event->GetKeyModifiers()[eModifierAlt]) {
        // Zooming uses the movement across the track, the one that scrolling ignores.
        const double across = IsHorizontal() ? dy : dx;
        KCParamRegistrationData* zoom = across != 0 ? FindZoom(*this) : nullptr;
        return zoom ? zoom->OffsetParamValueToNextDifferentValue(across, eRegisterNone, nullptr) : nullptr;
    }
    KCParamRegistrationData* scroll = FindScroll(*this);
    // Taken anew for each drag, because zooming during the same press changes the thumb's length.
    // At 0 the thumb fills the track, and the division below would fail.
    const int slack = GetThumb().Slack();
    if (!scroll || slack == 0 || (IsHorizontal() ? dx : dy) == 0) return nullptr;
    // Uses the mouse's place rather than summing up dx or dy, so rounding doesn't pile up. Grabbed
    // at offset 10 and moved to 70 with a slack of 150, it gives 0.4.
    const double place = double(GetPlace(event->GetMouseLocation()) - m_GrabOffset) / slack;
    const double fraction = std::clamp(IsHorizontal() ? place : 1 - place, 0.0, 1.0);
    // The fraction is scaled to a state: 0.4 becomes 400 if the last state is 1000.
    return scroll->SetParamValue(fraction * GetLastState(*scroll), eRegisterNone, nullptr);
}

KTBuffers* CScroller::TouchDown(KCEventData* event, KURect<double>* limits, bool& hideCursor) {
    return PressByTouch(event, limits, hideCursor);
}
KTBuffers* CScroller::TouchUp(KCEventData* event) { return ReleaseByTouch(event); }

// ---- Its description ----

void CScroller::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    if (const XML::CXMLElement* color = element->SubElement("ScrollColor"))
        XML::ReadFromXML_KCRGBAColor(color, m_ScrollColor);
}

XML::CXMLElement* CScroller::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    // Black isn't written, whatever its alpha.
    if (m_ScrollColor.red || m_ScrollColor.green || m_ScrollColor.blue)
        XML::WriteToXML_KCRGBAColor(m_ScrollColor, element->Add("ScrollColor"));
    return element;
}
