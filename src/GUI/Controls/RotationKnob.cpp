/*
 * Shows a knob as one picture out of a sequence and turns a press on its scale marks into a
 * parameter value. Updates reduce the parameter to a position within a run of pictures, while
 * graph data may choose the run; together they give the frame that drawing, hit tests and the
 * release of the mouse use. Reading the description sets the sequence, the run length and the
 * points for the cursor, which must agree with each other. Angles are measured from a centre that
 * is worked out again whenever the rectangle or the description changes.
 */
#include "GUI/Controls/RotationKnob.h"

#include "Algorithm/Algorithm.h"
#include "GUI/ControlBase/RegistrationValues.h"
#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/Writer.h"
#include "PluginView/EventData.h"
#include "XML/Values.h"

#include <algorithm>
#include <cmath>

using PluginViewManager::KCEventData;

namespace {

constexpr int kMaxSteps = 65'535;

/// Nothing when it is no count.
size_t ReadCount(const XML::CXMLElement& element, const char* name) {
    // A count outside the range becomes 0, which the callers treat as missing.
    const int count = element.GetAttribInt(name);
    return count >= 1 && count <= kMaxSteps ? size_t(count) : 0;
}

/// One for each position, in order; anything else is no list.
std::vector<KCPoint2D<short>> ReadPoints(const XML::CXMLElement& list, size_t count) {
    // The list is indexed by position later, so one with too few or too many points is dropped
    // whole.
    if (list.m_SubElements.size() != count) return {};
    std::vector<KCPoint2D<short>> points(count);
    for (size_t i = 0; i < count; ++i) {
        const XML::CXMLElement* child = list.m_SubElements[i];
        int index = 0;
        if (child->m_Name != "Point" || !child->GetAttrib("Index", index)) continue;
        // An index out of order discards the list, while a child that is no point, or has no
        // index, just leaves its entry unread.
        if (index != int(i)) return {};
        XML::ReadFromXML_KCPoint(child, points[i]);
    }
    return points;
}

void WritePoints(XML::CXMLElement& parent, const std::vector<KCPoint2D<short>>& points) {
    XML::CXMLElement* list = parent.Add("KnobCenterPointsForMouseUp");
    for (size_t i = 0; i < points.size(); ++i) {
        XML::CXMLElement* point = list->Add("Point");
        point->SetAttrib("Index", int(i));
        XML::WriteToXML_KCPoint(points[i], point);
    }
}

/// A drag goes as far as the first of the controls that it moves.
void WidenLimits(const KCParamRegistrationData& registration, const bool* modifiers, KURect<double>& limits) {
    // A cyclic parameter has no end to stop at, so it doesn't limit the drag.
    if (registration.GetParam()->IsContinuousParamCyclic()) return;
    // Limits are in thousandths of the range: a value halfway through gives 500.
    const double state = GetFraction(registration, registration.GetValue()) * 1000;
    if (registration.IsRegisteredToType(eRegisterMouseVertical, modifiers))
        Coordinate::Widen(limits.top, limits.bottom, state);
    if (registration.IsRegisteredToType(eRegisterMouseHorizontal, modifiers))
        Coordinate::Widen(limits.left, limits.right, state);
}

} // namespace

CRotationKnob::CRotationKnob(CStandardGUI_X* gui) : KCGUIControl(gui) {
    SetControlFlag("DrawSelectionAboveControl", true);
    m_Direction = eDirectionToggle;
}

KCBaseControl* CRotationKnob::Clone() const { return new CRotationKnob(*this); }

void CRotationKnob::SetDrawableRect(const KURect<short>& rect) {
    KCGUIControl::SetDrawableRect(rect);
    // After the base class, because the centre is taken from the new rectangle.
    UpdateCenterPoint();
}

void CRotationKnob::UpdateCenterPoint() {
    const KURect<short>& rect = GetDrawableRect();
    // A centre from the description counts from the control's corner; m_Center has the corner
    // added, to be compared with mouse positions.
    m_Center = m_KnobCenter ? rect.TopLeft() + *m_KnobCenter : rect.Center();
}

KURect<short> CRotationKnob::GetShapeRect() {
    return m_Ring && m_Ring->IsOn() ? m_Ring->GetRect(GetDrawableRect()) : GetDrawableRect();
}

// ---- The picture of a value ----

short CRotationKnob::KSSequence::GetResID(size_t index) const {
    // Pictures have consecutive numbers: with the first at 200, index 12 is 212. An index past the
    // count, or a sequence without a first number, gives -1.
    return index < count && first != -1 ? short(first + int(index)) : short(-1);
}

void CRotationKnob::KSSequence::WriteToXML(XML::CXMLElement& image) const {
    if (first != -1) image.SetAttrib("ResID", first);
    image.SetAttrib("SequenceSteps", int(count));
}

void CRotationKnob::UpdatePointerSelf(size_t index) {
    // Without pictures there is no position, and FindPosition relies on this when it subtracts 1
    // from the count.
    if (index >= GetParamRegDataVec().size() || m_Frames.count == 0) return;
    const KCParamRegistrationData& registration = GetParamRegDataVec()[index];
    const bool isLead = index == GetLeadParamRegIndex();
    // A stepped knob also listens to registrations other than the lead; FindPosition sorts out
    // which of them may move it.
    if (!registration.GetParam() || !(isLead || m_IsStepped)) return;
    m_Position = FindPosition(registration, isLead);
    // Without a number in the graph data the run stays as it was.
    if (registration.GetRegisterFlag(eRegisterGraph))
        m_Run = GetGraphNumber<int16_t>(registration).value_or(m_Run);
}

size_t CRotationKnob::FindPosition(const KCParamRegistrationData& registration, bool isLead) const {
    const size_t last = m_Frames.count - 1;
    if (!m_IsStepped) {
        const double state = m_IsQuantized ? GetQuantizedState(registration) : registration.GetValue();
        // The state goes up to 1000: with 101 pictures in a run, 500 gives round(100 * 500 *
        // 0.001) = 50.
        return std::min(size_t(std::round(double(m_RunLength - 1) * state * 0.001)), m_RunLength - 1);
    }
    if (isLead && registration.IsActiveControllerParameterDiscrete()) {
        // At least one state, so that the remainder below never divides by 0. State 3 of 5 shows
        // position 3, or the last picture if there are fewer.
        const size_t states = size_t(std::max(registration.GetNumStates(), 1.0));
        return std::min(size_t(registration.GetValue()) % states, last);
    }
    // Without a mouse drag registered, a parameter leaves the knob where it is.
    if (!registration.GetRegisterFlag(eRegisterMouseHorizontal) &&
        !registration.GetRegisterFlag(eRegisterMouseVertical))
        return m_Position;
    // Measured in real units, not in states: from -10 to 10, a value of 5 with 40 as the last
    // picture gives 15 / 20 * 40 = 30. A falling range works too, as both signs turn, and an empty
    // one gives 0.
    const double first = registration.StateToRealWorld(0),
                 range = registration.StateToRealWorld(1000) - first;
    const double value = registration.GetAlg()->GetParamRealWorld(registration.GetParamID());
    return range != 0 ? size_t(std::clamp((value - first) / range, 0.0, 1.0) * double(last)) : 0;
}

size_t CRotationKnob::GetFrame() const {
    // Runs lie one after the other: with 32 pictures each, position 5 of run 2 is 2 * 32 + 5 = 69.
    // The signed type lets a negative run be noticed, and a frame outside the sequence falls back
    // to the position alone.
    const int64_t frame = int64_t(m_RunLength) * m_Run + int64_t(m_Position);
    return frame >= 0 && size_t(frame) < m_Frames.count ? size_t(frame) : m_Position;
}

// ---- The mouse ----

bool CRotationKnob::IsOnKnob(const KCPoint2D<short>& pixel) const {
    const short mask = m_Masks.GetResID(GetFrame());
    // Without a mask no pixel counts as the knob, so a press on the marks is taken as such
    // wherever it is.
    if (mask == -1) return false;
    KCBaseImage image(GetGUI()->ResourceContainer());
    image.SetResID(mask);
    return !image.IsPixelTransparent(pixel);
}

KTBuffers* CRotationKnob::MouseDownSelf(KCEventData* event, KURect<double>* limits, bool&) {
    const bool* modifiers = event->GetKeyModifiers();
    const KCPoint2D<short> point = event->GetMouseLocation();
    const KCPoint2D<short> pixel = point - GetDrawableRect().TopLeft();
    const bool isOnMarks = !GetScaleMarksMask().IsPixelTransparent(pixel);
    // Limited to the knob's range first, so that a press in the gap between its ends still gives
    // an angle within it.
    const double angle = m_Range.Limit(KCKnobRange::GetAngle(point - m_Center));
    KTBuffers* chain = nullptr;
    for (KCParamRegistrationData& registration : GetParamRegDataVec()) {
        if (!registration.GetParam()) continue;
        // The press has two uses. Off the marks, or for a registration that doesn't take it, the
        // parameter only widens the limits of the drag; on the marks it is set, unless the knob's
        // own picture is there.
        if (!isOnMarks || !registration.IsRegisteredToType(eRegisterMouseDown, modifiers)) {
            if (limits) WidenLimits(registration, modifiers, *limits);
        } else if (!IsOnKnob(pixel)) {
            const double last = GetLastState(registration);
            // The angle gives a first state, such as 0.25 * 1000 = 250, which the marks may shift
            // to their nearest one. The clamp keeps the result within the parameter's states.
            const double state =
                m_Marks.GetNearestState(m_Range.GetFraction(angle) * last, angle, registration);
            chain = GetGUI()->ChainBuffers(
                chain, registration.SetParamValue(std::clamp(state, 0.0, last), eRegisterNone, nullptr));
        }
    }
    // Remembered for the release. The remainder drops the run, so that a change of run alone
    // doesn't count as a turn.
    if (m_RunLength != 0) m_PositionAtPress = GetFrame() % m_RunLength;
    return chain;
}

KTBuffers* CRotationKnob::MouseUpSelf(KCEventData*) {
    if (m_ReleasePoints.empty()) return nullptr;
    // Reading fills the points only when there are pictures, with one for each position of a run,
    // so the remainder has a divisor and the index is within the list.
    const size_t position = GetFrame() % m_RunLength;
    // The cursor gets a new place only if the knob has turned since the press.
    if (position != m_PositionAtPress)
        m_CursorPosOnRelease = m_ReleasePoints[position] + GetDrawableRect().TopLeft();
    return nullptr;
}

// ---- Drawing ----

int CRotationKnob::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    GetDrawInstructionsBackground(writer);
    return DrawKnob(writer);
}

int CRotationKnob::GetDrawInstructionsBackground(kvGS::KCGraphicStreamBinaryWriter& writer) {
    writer.DrawPNG(m_BackgroundImages.GetCurrentImageResID(), {});
    return 0;
}

int CRotationKnob::DrawKnob(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const auto drawSelection = [&] {
        GetDrawInstructionsSelectionBitmap(writer);
        GetDrawInstructionsDragDropImage(writer);
    };
    // The ring comes first, so the knob is drawn over it.
    if (m_Ring && m_Ring->IsOn())
        m_Ring->Draw(writer, GetDrawableRect(), FindRegistration(GetParamRegDataVec(), eRegisterGraph));
    // A clipable knob draws the parameters' images here, before its own picture, which then covers
    // them. Otherwise they are drawn after it.
    for (size_t i = 0; m_IsClipable && i < GetParamRegDataVec().size(); ++i) {
        const KCParamRegistrationData& registration = GetParamRegDataVec()[i];
        // Needs a variable of its own, because it is shifted to the control's corner in place.
        KURect<short> place = registration.GetImageRect();
        writer.DrawPNGScaled(registration.GetParamCurrentImageResID(), place -= GetDrawableRect().TopLeft(),
                             {});
    }
    const bool isSelectionAbove = GetControlFlag(eControlFlagDrawSelectionAboveControl);
    if (!isSelectionAbove) drawSelection();
    writer.DrawPNG(m_Frames.GetResID(GetFrame()), {});
    if (!m_IsClipable) GetDrawInstructionsParamsData(writer);
    if (isSelectionAbove) drawSelection();
    return 0;
}

// ---- Its description ----

void CRotationKnob::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    // Zero stands for "not read", so an update whose description has no picture doesn't keep the
    // old sequence.
    m_Frames.count = m_Masks.count = m_RunLength = 0;
    m_KnobCenter.reset();
    const XML::CXMLElement* releasePoints = nullptr;
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const auto& name = child->m_Name;
        if (name == "Image") {
            ReadImage(*child);
        } else if (name == "DiscreteStep") {
            m_IsStepped = true;
        } else if (name == "SequenceQuantize") {
            m_IsQuantized = true;
        } else if (name == "Clipable") {
            m_IsClipable = true;
        } else if (name == "AngleRange") {
            m_Range.ReadFromXML(*child);
        } else if (name == "KnobCenter") {
            XML::ReadFromXML_KCPoint(child, m_KnobCenter.emplace());
        } else if (name == "ScaleMarksScaling") {
            m_Marks.ReadFromXML(*child);
        } else if (name == "KnobCenterPointsForMouseUp") {
            // Only remembered, because the number of points is checked against the run length, and
            // the image that sets it may come later.
            releasePoints = child;
        } else if (name == "DrawFilledRing") {
            if (!m_Ring) m_Ring.emplace(ResourceContainer());
            m_Ring->ReadFromXML(*child);
        } else {
            ReadFromXMLCustom(child);
        }
    }
    // Without a length of its own, a run is the whole sequence.
    if (m_RunLength == 0) m_RunLength = m_Frames.count;
    // Until here the count of the masks only says that there are some. It now follows the
    // pictures, whichever of the two was read first.
    if (m_Masks.count != 0) m_Masks.count = m_Frames.count;
    m_ReleasePoints.clear();
    if (releasePoints && m_Frames.count != 0) m_ReleasePoints = ReadPoints(*releasePoints, m_RunLength);
    UpdateCenterPoint();
}

void CRotationKnob::ReadImage(const XML::CXMLElement& image) {
    const bool isMask = image.GetAttribString("Type") == "Alpha";
    // An image of another type is skipped; one without a type holds the pictures.
    if (image.AttribExists("Type") && !isMask) return;
    KSSequence& sequence = isMask ? m_Masks : m_Frames;
    sequence.first = image.AttribExists("ResID") ? short(image.GetAttribInt("ResID")) : short(-1);
    sequence.count = isMask ? 1 : ReadCount(image, "SequenceSteps"); // a mask for each picture
    if (isMask) return;
    if (const size_t length = ReadCount(image, "SubSequenceSteps")) m_RunLength = length;
}

void CRotationKnob::UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    ReadFromXMLWithAlgSelf(element, alg);
}

XML::CXMLElement* CRotationKnob::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    if (m_Frames.count != 0) {
        XML::CXMLElement* frames = element->Add("Image");
        m_Frames.WriteToXML(*frames);
        // Left out when a run is the whole sequence, since reading assumes that.
        if (m_RunLength != m_Frames.count) frames->SetAttrib("SubSequenceSteps", int(m_RunLength));
    }
    if (m_Masks.count != 0) {
        XML::CXMLElement* masks = element->Add("Image");
        m_Masks.WriteToXML(*masks);
        // This attribute is how ReadImage tells the masks from the pictures.
        masks->SetAttrib("Type", "Alpha");
    }
    if (m_IsStepped) element->Add("DiscreteStep");
    if (m_IsQuantized) element->Add("SequenceQuantize");
    m_Range.WriteToXML(*element);
    // Written only when it isn't the middle of the rectangle, and from the corner, as it is read.
    if (m_Center != GetDrawableRect().Center())
        XML::WriteToXML_KCPoint(m_Center - GetDrawableRect().TopLeft(), element->Add("KnobCenter"));
    m_Marks.WriteToXML(*element);
    if (!m_ReleasePoints.empty()) WritePoints(*element, m_ReleasePoints);
    if (m_Ring) m_Ring->WriteToXML(*element);
    return element;
}

void CRotationKnob::FinishCreateSelf() {
    UpdateCenterPoint();
    const KCParamRegistrationData* lead = GetLeadParamRegData();
    // A discrete lead parameter makes the knob stepped even if the description doesn't ask for it.
    if (lead && lead->IsActiveControllerParameterDiscrete()) m_IsStepped = true;
    // Position and run are kept when an update has nothing for them, so they need a start before
    // the parameters are shown.
    m_Position = 0;
    m_Run = 0;
    ShowParams();
}
