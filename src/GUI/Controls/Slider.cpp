/*
 * Moves a thumb along a track and turns mouse positions back into parameter values. A value
 * reaches the screen through UpdatePointerSelf(), UpdateSliderGUI() and SetThumbRect(), which also
 * takes along whatever follows the thumb. A drag goes the other way, through
 * ThumbPositionToState() to the registrations. The described rectangles are resolved by LayOut()
 * against m_OwnRect, because the drawable rectangle may have shrunk to the thumb. LayOut() has to
 * run again after either of them changes, and the thumb's size must be known before it can be
 * placed.
 */
#include "GUI/Controls/Slider.h"

#include "GUI/ControlBase/RegistrationValues.h"
#include "GUI/ControlBase/StaticText.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Graphs/VuMeter.h"
#include "GraphicStream/Writer.h"
#include "PluginView/EventData.h"
#include "XML/Values.h"

#include <algorithm>
#include <cmath>

using namespace PluginViewManager;

CSlider_X::KSSlit::KSSlit(KTResContainerType*& container)
    : background(container, 0), foreground(container, 0), selection(container, eSelectLevelHover + 1) {}

CSlider_X::CSlider_X(CStandardGUI_X* gui) : KCGUIControl(gui), m_Shadow(ResourceContainer()) {
    // The meter in the slit is drawn in this direction. The thumb asks IsVertical() instead, which
    // goes by the lead registration.
    m_Direction = eDirectionVertical;
}

KCBaseControl* CSlider_X::Clone() const { return new CSlider_X(*this); }

// ---- Its places ----

void CSlider_X::SetDrawableRect(const KURect<short>& rect) {
    // Only this override records the full rectangle. MoveFollowers() calls the base directly, so
    // that shrinking the control to its thumb leaves m_OwnRect as it was.
    m_OwnRect = rect;
    KCGUIControl::SetDrawableRect(rect);
}

// The full rectangle is copied first and written back after the base has moved the control, so it
// keeps its size even if the base sets the drawable rectangle through the override. It is shifted
// by the distance the drawable rectangle really went, not by x and y. LayOut() comes last, since
// it works from the new m_OwnRect.
void CSlider_X::Move(int x, int y) {
    const KURect<short> before = GetDrawableRect();
    KURect<short> own = m_OwnRect;
    m_DescribedPictRect.Move(before, x, y);
    m_DescribedThumbArea.Move(before, x, y);
    KCGUIControl::Move(x, y);
    own.Offset(GetDrawableRect().TopLeft() - before.TopLeft());
    m_OwnRect = own;
    LayOut();
}

KURect<short> CSlider_X::GetShapeRect() {
    KURect<short> all = GetDrawableRect();
    if (!m_BackgroundImages.Empty()) all.Union(m_PictRect);
    if (!m_ThumbRect.IsEmpty()) all.Union(m_ThumbRect);
    return all;
}

KURect<short> CSlider_X::Place(const KCInnerRect& described) const {
    const KURect<short> rect = described.GetInGUI(m_OwnRect);
    return rect.IsEmpty() ? m_OwnRect : rect;
}

// The thumb may only move where its described area and the picture overlap: an area from 10 to 90
// over a picture from 0 to 80 leaves 10 to 80. CalcThumbSize() then puts the thumb back at its
// value within the new area.
void CSlider_X::LayOut() {
    const KURect<short> area = Place(m_DescribedThumbArea);
    m_PictRect = Place(m_DescribedPictRect);
    m_ThumbArea = {std::max(area.top, m_PictRect.top), std::max(area.left, m_PictRect.left),
                   std::min(area.bottom, m_PictRect.bottom), std::min(area.right, m_PictRect.right)};
    CalcThumbSize();
}

KCPoint2D<short> CSlider_X::CalcRelativeClickPoint(const KCPoint2D<short>& point) const {
    return point - m_ThumbRect.TopLeft();
}

// A finger that covers the whole free way changes the value by 1000, and upwards counts as
// positive. In an area 120 high with a thumb of 20, 10 pixels up give 10 * 1000 / 100 = 100. The
// lower bound of 1 prevents a division by zero when the thumb fills its area.
KCPoint2D<double> CSlider_X::GetTouchDelta(const KCPoint2D<short>& to, const KCPoint2D<short>& from) const {
    return {(to.x - from.x) * 1000.0 / std::max(1, m_ThumbArea.Width() - m_ThumbSize.x),
            (from.y - to.y) * 1000.0 / std::max(1, m_ThumbArea.Height() - m_ThumbSize.y)};
}

bool CSlider_X::IsPointInsideSelf(const KCPoint2D<short>& point, KCEventData* event) {
    if (!m_IsResetFromRect || !event || !event->GetKeyModifiers()[eModifierAlt]) return IsInside(point);
    // For a reset with Alt, the height of the click is replaced by the middle row of the thumb's
    // picture. Any height within the control will do, but the column must still meet a pixel that
    // isn't transparent.
    const KCPoint2D<short> pixel(short(point.x - m_ThumbRect.left), short(m_ThumbRect.Height() / 2));
    return GetDrawableRect().PointInRect(point) && !GetAlphaSelection().IsPixelTransparent(pixel);
}

// While the selection picture can't be loaded, touching the thumb's rectangle is enough; otherwise
// its pixels decide.
bool CSlider_X::DoYouIntersectSelf(const KURect<short>& rect, KCEventData*) {
    return rect.IsIntersecting(m_ThumbRect) && (!GetAlphaSelection().IsImageLoadable() ||
                                                AnalyzeIfSelectRectTouchesAlphaSelection(rect, &m_ThumbRect));
}

// ---- The thumb ----

bool CSlider_X::IsVertical() const {
    const size_t lead = GetLeadParamRegIndex();
    if (lead >= GetParamRegDataVec().size()) return false;
    const KCParamRegistrationData& registration = GetParamRegDataVec()[lead];
    return registration.GetRegisterFlag(eRegisterMouseVertical) ||
           registration.GetRegisterFlag(eRegisterMouseDrawHorizontal);
}

int CSlider_X::GetTravel() const {
    return std::max(0, IsVertical() ? m_ThumbArea.Height() - m_ThumbSize.y
                                    : m_ThumbArea.Width() - m_ThumbSize.x);
}

// Without a picture the size stays zero and the thumb's rectangle remains the whole area;
// GetDrawInstructions() tries again later. With one, only the extent across the way is set here.
// The extent along it follows from the value, through UpdatePointerSelf(), which needs m_ThumbSize
// to be set already.
void CSlider_X::CalcThumbSize() {
    m_ThumbRect = m_ThumbArea;
    KCBaseImage* thumb = m_SelectionImages.GetImagePtr(eSelectLevelIdle, 0);
    m_ThumbSize = thumb ? thumb->GetDefaultImageSize() : KCPoint2D<short>();
    if (!thumb) return;
    if (IsVertical())
        m_ThumbRect.right = short(m_ThumbRect.left + m_ThumbSize.x);
    else
        m_ThumbRect.bottom = short(m_ThumbRect.top + m_ThumbSize.y);
    UpdatePointerSelf(GetLeadParamRegIndex());
}

void CSlider_X::UpdatePointerSelf(size_t registration) { UpdateSliderGUI(registration, GetSliderPosition()); }

// This also writes: the value of the first registration, limited to 0 to 1000, becomes its current
// state. Without registrations the thumb stands at 0.
double CSlider_X::GetSliderPosition() {
    if (GetParamRegDataVec().empty()) return 0;
    KCParamRegistrationData& registration = GetParamRegDataVec().front();
    registration.SetCurrentState(std::clamp(registration.GetValue(), 0.0, 1000.0));
    return registration.GetCurrentState();
}

void CSlider_X::UpdateSliderGUI(size_t index, const double& position) {
    const auto& registrations = GetParamRegDataVec();
    // The meter's level follows the position, while a display-only registration uses its value as
    // the index of the foreground picture.
    if (m_Slit) {
        if (index < registrations.size() && registrations[index].GetRegisterFlag(eRegisterDisplayOnly))
            m_Slit->foreground.SetCurrentImage(size_t(registrations[index].GetValue()));
        m_Slit->level = CVuMeter_X::CalculateVUValueByParamValue(position);
    }
    double place = position * 0.001;
    if (GetControlFlag(eControlFlagSliderLogResolution))
        place = (std::pow(10, place * std::log10(1001)) - 1) * 0.001;
    // Pixels are truncated: from the upper end, and from the left one.
    if (IsVertical())
        SetThumbRect(m_ThumbArea.top + m_ThumbSize.y / 2 + int((1 - place) * GetTravel()));
    else
        SetThumbRect(m_ThumbArea.left + m_ThumbSize.x - m_ThumbSize.x / 2 + int(place * GetTravel()));
}

// Does nothing until the thumb has a size. The combined rectangle is taken before and after the
// move, because the followers can change it as well; a redraw of the GUI is requested only if it
// differs.
void CSlider_X::SetThumbRect(int center) {
    if (m_ThumbSize == KCPoint2D<short>()) return;
    const KURect<short> covered = GetCombinedRect();
    if (IsVertical()) {
        m_ThumbRect.top = short(center - m_ThumbSize.y / 2);
        m_ThumbRect.bottom = short(m_ThumbRect.top + m_ThumbSize.y);
    } else {
        // The right edge is set first, to match the rounding in UpdateSliderGUI(). With an odd
        // width of 21 at position 0, the centre is 21 - 10 = 11, the right edge 21 and the left
        // edge exactly 0.
        m_ThumbRect.right = short(center + m_ThumbSize.x / 2);
        m_ThumbRect.left = short(m_ThumbRect.right - m_ThumbSize.x);
    }
    MoveFollowers();
    if (GetCombinedRect() != covered) GetGUI()->SetNeedToRedrawGUI(); // also where it was
}

void CSlider_X::MoveFollowers() {
    KCParamRegistrationData* lead = GetLeadParamRegData();
    if (lead && GetControlFlag(eControlFlagSliderIconFollowKnob)) lead->SetBitmapWin(m_ThumbRect);
    KCStaticText* text = lead ? lead->GetValueWin() : nullptr;
    if (text && GetControlFlag(eControlFlagSliderTextFollowKnob)) {
        // m_TextFromThumb is relative to the thumb's upper left corner, so it is shifted there;
        // without a width, the text takes the thumb's own rectangle.
        KURect<short> place = m_TextFromThumb.Width() > 0 ? m_TextFromThumb : m_ThumbRect;
        if (m_TextFromThumb.Width() > 0) place.Offset(m_ThumbRect.TopLeft());
        text->SetTextWinRect(place);
        text->SetDrawableRect(place);
    }
    // The base is called on purpose: the override would store the thumb's rectangle in m_OwnRect,
    // and the next LayOut() would have lost the size of the control.
    if (GetControlFlag(eControlFlagSliderMouseTrackKnob)) KCGUIControl::SetDrawableRect(m_ThumbRect);
}

// Takes the hold off the pointer to get the thumb's centre, then half its size to get its
// beginning, measured along m_PictRect. With a height of 120, a thumb of 20 and a hold of 3, a
// pointer at 38 gives 35 - 10 = 25 of 100, so 750 counted from below. Beyond the ends the result
// leaves 0 to 1000, and the caller has to limit it.
double CSlider_X::ThumbPositionToState(const KCPoint2D<short>& hold, const KCPoint2D<short>& point) const {
    const bool isVertical = IsVertical();
    const int size = isVertical ? m_ThumbSize.y : m_ThumbSize.x;
    const int room = (isVertical ? m_PictRect.Height() : m_PictRect.Width()) - size;
    if (room <= 0) return 0;
    const int distance = isVertical ? point.y - m_PictRect.top - hold.y : point.x - m_PictRect.left - hold.x;
    const double place = double(distance - size / 2) / room;
    return (isVertical ? 1 - place : place) * 1000;
}

// ---- The mouse ----

KTBuffers* CSlider_X::MouseDownSelf(KCEventData* event, KURect<double>* limits, bool& hideCursor) {
    KTBuffers* chain = KCGUIControl::MouseDownSelf(event, limits, hideCursor);
    // Kept for the whole drag, so that the thumb doesn't jump to put its centre under the pointer.
    m_HoldPoint = event->GetMouseLocation() - m_ThumbRect.Center();
    return chain;
}

KTBuffers* CSlider_X::MouseUpSelf(KCEventData* event) {
    if (event->GetMouseClickCount() == eClickDouble) return nullptr;
    const bool isReset =
        event->GetKeyModifiers()[eModifierAlt] && GetValueRect().PointInRect(event->GetMouseLocation());
    // The cursor is to reappear on the spot of the thumb where it was grabbed, even if the pointer
    // went past the end of the track. After a double click or a reset in the value's rectangle the
    // stored position stays as it was.
    if (!isReset) m_CursorPosOnRelease = m_ThumbRect.Center() + m_HoldPoint;
    return nullptr;
}

KTBuffers* CSlider_X::MouseDrawSelf(KCEventData* event, double x, double y, KURect<double>*) {
    const bool* modifiers = event->GetKeyModifiers();
    const bool isReset = modifiers[eModifierAlt];
    // Without travel there is no position to take from the mouse, but a reset doesn't need one.
    if (!isReset && GetTravel() == 0) return nullptr;
    const double position = ThumbPositionToState(m_HoldPoint, {short(x), short(y)});
    KTBuffers* chain = nullptr;
    if (isReset) SetNeedToResetParams(true);
    for (KCParamRegistrationData& registration : GetParamRegDataVec()) {
        if (registration.GetRegisterFlag(eRegisterDisplayOnly)) continue;
        const ERegisterType type = registration.IsRegisteredToType(eRegisterMouseDrawHorizontal, modifiers)
                                       ? eRegisterMouseDrawHorizontal
                                       : eRegisterMouseDrawVertical;
        // Positions are spread over the states of each registration: if its last state is 4,
        // position 500 becomes 2. OffsetParamValue() takes a change, hence the difference from the
        // present value.
        const double state = std::clamp(position, 0.0, 1000.0) * GetLastState(registration) / 1000;
        chain = GetGUI()->ChainBuffers(
            chain, isReset ? registration.Reset()
                           : registration.OffsetParamValue(state - registration.GetValue(), type, modifiers));
    }
    if (isReset) SetNeedToResetParams(false);
    return chain;
}

// ---- Drawing ----

int CSlider_X::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    if (m_Slit)
        CVuMeter_X::GetDrawVUMeterInstructions(writer, GetDrawableRect(), m_Slit->background,
                                               m_Slit->foreground, m_Slit->selection, m_Direction,
                                               m_Slit->level, IsDisabled());
    if (m_ThumbSize == KCPoint2D<short>()) CalcThumbSize(); // its picture wasn't there yet
    if (!GetControlFlag(eControlFlagSliderNoBackground) && !m_BackgroundImages.Empty()) {
        // When the control is only as large as its thumb, its rectangle no longer tells where the
        // background belongs. With the picture at 100 and the thumb at 130, it is drawn at -30.
        const KURect<short>& place =
            GetControlFlag(eControlFlagSliderMouseTrackKnob) ? m_PictRect : GetDrawableRect();
        writer.Remark("Slider background");
        writer.DrawPNGAtPosition(m_BackgroundImages.GetCurrentImageResID(),
                                 place.TopLeft() - GetDrawableRect().TopLeft(), {});
    }
    KCGUIControl::GetDrawInstructions(writer);
    writer.Remark("Shadow");
    writer.DrawPNGAtPosition(m_Shadow.GetResID(), m_ThumbRect.TopLeft() - GetDrawableRect().TopLeft(), {});
    return 0;
}

int CSlider_X::GetDrawInstructionsControlBackground(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // If the whole GUI is being redrawn, this part of the base picture needs no separate repair.
    if (GetGUI()->NeedToRedrawGUI() || !GetControlFlag(eControlFlagEraseWithBackground)) return 0;
    KURect<short> place = m_PictRect;
    place -= GetDrawableRect().TopLeft();
    const kvGS::KCStGSFrameStructWriter frame(writer, {place.top, place.left, place.bottom, place.right},
                                              reinterpret_cast<int64_t>(this));
    return GetGUI()->GetDrawInstructionsBasePict(writer, m_PictRect);
}

// ---- Its description ----

void CSlider_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    const auto readRect = [](const XML::CXMLElement& from) {
        KURect<short> rect;
        XML::ReadFromXML_KURect(&from, rect);
        return rect;
    };
    // Children are recognised by name, in any order. What isn't known here, including an image of
    // another type, goes to ReadFromXMLCustom(), where derived sliders read their own elements.
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const auto& name = child->m_Name;
        if (name == "Slit")
            ReadFromXMLSliderSlit(child);
        else if (name == "ThumbMovementArea")
            m_DescribedThumbArea.Set(readRect(*child));
        else if (name == "BackGroundPictRect")
            m_DescribedPictRect.Set(readRect(*child));
        else if (name == "TextWindowRelativeToThumb")
            m_TextFromThumb = readRect(*child);
        else if (name == "Image" && child->GetAttribString("Type") == "Shadow")
            m_Shadow.ReadFromXML(child);
        else if (name == "ResetFromRect")
            m_IsResetFromRect = true;
        else
            ReadFromXMLCustom(child);
    }
}

void CSlider_X::ReadFromXMLSliderSlit(const XML::CXMLElement* element) {
    // Starts from an empty slit, also when there was one. A list counts only as the first child of
    // its element, and the selection only as the first child of its list.
    m_Slit.emplace(ResourceContainer());
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const XML::CXMLElement* list = child->m_SubElements.empty() ? nullptr : child->m_SubElements.front();
        if (!list || list->m_Name != "ImageList") continue;
        if (child->m_Name == "ForeGroundImageList") m_Slit->foreground.ReadFromXML(list);
        if (child->m_Name == "BackGroundImageList") m_Slit->background.ReadFromXML(list);
        const bool hasSelection =
            !list->m_SubElements.empty() && list->m_SubElements.front()->m_Name == "Selection";
        if (child->m_Name == "SelectionImageList" && hasSelection)
            ReadSelectionImages(list->m_SubElements.front(), m_Slit->selection);
    }
}

void CSlider_X::UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    // Emptied first, so that a place missing from the new description means the whole control
    // again and doesn't keep its old value.
    m_DescribedThumbArea.Set({});
    m_DescribedPictRect.Set({});
    ReadFromXMLWithAlgSelf(element, alg);
}

XML::CXMLElement* CSlider_X::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    const auto addPlace = [&](const char* name, const KCInnerRect& described) {
        const KURect<short> rect = Place(described);
        // A place equal to the control's rectangle is left out; when read back it is empty, and
        // Place() gives the whole control for that.
        if (rect != GetDrawableRect()) XML::WriteToXML_KURect(rect, element->Add(name));
    };
    if (m_Slit) WriteToXMLSliderSlit(element->Add("Slit"));
    addPlace("ThumbMovementArea", m_DescribedThumbArea);
    addPlace("BackGroundPictRect", m_DescribedPictRect);
    if (m_TextFromThumb.Width() > 0)
        XML::WriteToXML_KURect(m_TextFromThumb, element->Add("TextWindowRelativeToThumb"));
    if (m_IsResetFromRect) element->Add("ResetFromRect");
    if (m_Shadow.IsImageLoadable()) m_Shadow.WriteToXML(element->Add("Image"))->SetAttrib("Type", "Shadow");
    return element;
}

void CSlider_X::WriteToXMLSliderSlit(XML::CXMLElement* element) const {
    const auto addList = [element](const char* name) { return element->Add(name)->Add("ImageList"); };
    m_Slit->foreground.WriteToXML(addList("ForeGroundImageList"));
    m_Slit->background.WriteToXML(addList("BackGroundImageList"));
    WriteSelectionImages(*addList("SelectionImageList"), m_Slit->selection);
}

void CSlider_X::FinishCreateSelf() {
    m_DescribedPictRect.Finish(m_OwnRect);
    m_DescribedThumbArea.Finish(m_OwnRect);
    KCParamRegistrationData* lead = GetLeadParamRegData();
    // The text must exist before LayOut(), which places it by way of MoveFollowers().
    if (lead && GetControlFlag(eControlFlagSliderTextFollowKnob) && !lead->GetValueWin())
        lead->SetValueWin(new KCStaticText(ResourceContainer()));
    LayOut();
    ShowParams();
    if (lead) lead->UpdateValue(); // its text has its place now
}
