/*
 * Handles clicks on two channel boxes and the link between them, and changes the registrations of
 * the dependent controls to match. FinishCreateSelf first notes what the dependents turn and picks
 * a channel, then brings the current controls in line with m_Channel and m_IsLinked. Later, a
 * click changes one of these two members before ChangeLinkLR or SetCurrentChan carries it to the
 * controls, which are looked up by name each time. Bind exchanges the parameters and needs an
 * algorithm, so the paths that lead to it return early without one.
 */
#include "GUI/Controls/LRB.h"

#include "Algorithm/Algorithm.h"
#include "Automation/AutomationControl.h"
#include "GUI/ControlBase/TypedImages.h"
#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/Writer.h"
#include "PluginView/EventData.h"
#include "XML/Values.h"

#include <algorithm>
#include <ranges>

using PluginViewManager::KCEventData;

namespace {

constexpr char kGraph[] = "Graph";

/// Off and on for the left box, the right one, and the link.
constexpr const char* kImages[] = {"LRB_LEFT_OFF", "LRB_LEFT_ON",    "LRB_RIGHT_OFF",
                                   "LRB_RIGHT_ON", "LRB_nCHANS_OFF", "LRB_nCHANS_ON"};
// Follows eLeft and eRight, so that a channel and the link can both serve as the part whose pair
// of images is picked from kImages.
constexpr size_t kLink = 2;

/// The index of a registration, counted without those that no selector changes. Behind the end: there are
/// fewer.
size_t FindSwitched(const KCBaseControl& control, size_t number) {
    const auto& registrations = control.GetParamRegDataVec();
    // `number` is only counted down at registrations that aren't ignored, because || skips its
    // right side for the others. With an ignored one, then A and B, number 1 passes the ignored
    // one, counts down at A and stops at B: index 2.
    size_t index = 0;
    while (index < registrations.size() && (registrations[index].IsIgnoreLRB() || number-- != 0)) ++index;
    return index;
}

/// Nothing of it is shown; the state that clicks set stays.
void RemoveDrawAttributes(KCParamRegistrationData& registration) {
    // Read before the attributes go and set again afterwards, so the order of these three lines
    // matters.
    const double fixedState = registration.GetFixedState();
    registration.RemoveDrawAttributes();
    registration.SetFixedState(fixedState);
}

} // namespace

CLRB_X::CLRB_X(CStandardGUI_X* gui) : KCGUIControl(gui), m_Images(ResourceContainer(), std::size(kImages)) {}

KCBaseControl* CLRB_X::Clone() const { return new CLRB_X(*this); }

// ---- Its boxes ----

KURect<short> CLRB_X::GetLinkBox() const {
    // Reaches from the right edge of the left box to the left edge of the right one, at the height
    // of the left box. Boxes from 0 to 20 and from 30 to 50 leave 20 to 30 for the link.
    const KURect<short>& left = m_Boxes[eLeft];
    return {left.top, left.right, left.bottom, m_Boxes[eRight].left};
}

int CLRB_X::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // Each part has its image for off at an even index and the one for on right behind it: the
    // chosen right channel is 1 * 2 + 1 = 3, the closed link 2 * 2 + 1 = 5. A part without an
    // image is left out.
    const auto draw = [&](size_t part, bool isOn, const KURect<short>& box) {
        if (KCBaseImage* image = m_Images.GetImagePtr(part * 2 + isOn, 0))
            writer.DrawPNGScaled(image->GetResID(), box, {});
    };
    writer.DrawPNG(m_BackgroundImages.GetCurrentImageResID(), {});
    draw(kLink, m_IsLinked, GetLinkBox());
    for (const KEChannel channel : {eLeft, eRight}) draw(channel, channel == m_Channel, m_Boxes[channel]);
    return KCGUIControl::GetDrawInstructions(writer);
}

KTBuffers* CLRB_X::MouseDownSelf(KCEventData* event, KURect<double>*, bool&) {
    const KCPoint2D<short> mouse = CalcRelativeClickPoint(event->GetMouseLocation());
    // The link is tested before the boxes, so it wins where they overlap.
    if (GetLinkBox().PointInRect(mouse)) {
        m_IsLinked = !m_IsLinked;
        ChangeLinkLR();
    } else {
        const auto box =
            std::ranges::find_if(m_Boxes, [mouse](auto& rect) { return rect.PointInRect(mouse); });
        // A click outside both boxes keeps the channel; SetCurrentChan then isn't called, but the
        // parameter below is still set.
        const auto channel = box == std::end(m_Boxes) ? m_Channel : KEChannel(box - m_Boxes);
        if (std::exchange(m_Channel, channel) != channel) SetCurrentChan();
    }
    SetNeedToRedrawControl();
    std::vector<KCParamRegistrationData>& registrations = GetParamRegDataVec();
    // Searched from the back, so the last registration with the flag gets the value. Linked with
    // the right channel chosen, that is 1 + 2 = 3.
    for (auto last = registrations.rbegin(); last != registrations.rend(); ++last)
        if (last->GetRegisterFlag(eRegisterUser1))
            return last->SetParamValue(m_IsLinked + 2 * (m_Channel == eRight), eRegisterNone, nullptr);
    return nullptr;
}

// ---- Its dependents ----

KCGUIControl* CLRB_X::GetControl(const LRB_List& list) const {
    return GetGUI()->GetControlPtrByName(list.name.c_str());
}

CLRB_X::KEChannel CLRB_X::GetPassiveChannel(const LRB_List& list) const {
    // For a "Gain" list the right channel is passive whatever m_Channel says, which keeps the left
    // one in front.
    return m_Channel == eLeft || list.IsGain() ? eRight : eLeft;
}

void CLRB_X::ChangeLinkLR() {
    // m_IsLinked has already changed by now. UpdateLRBDependent compares it with what each control
    // has, and so makes up for a change that was skipped here.
    if (!GetGUI()->GetAlg()) return;
    for (const LRB_List& list : m_Lists) ChangeLinkLR(list);
}
void CLRB_X::ChangeLinkLR(const LRB_List& list) {
    KCGUIControl* const control = GetControl(list);
    if (!control) return;
    // Half of the records belong to one channel, so one registration per pass is added or removed.
    // Linking registers a copy, and the record stays for the next time.
    for (size_t i = 0; i < list.GetHalf(); ++i) {
        if (m_IsLinked) {
            KCParamRegistrationData passive = list.GetRecord(GetPassiveChannel(list), i);
            control->Register(passive);
        } else {
            // The position is the same in each pass: once a registration is gone, the next one of
            // the second half has moved up to it. The index is searched anew because ignored
            // registrations may stand in between.
            control->UnRegister(FindSwitched(*control, list.GetHalf()));
        }
    }
    control->OnLRBChange();
    control->SetNeedToRedrawControl();
}

void CLRB_X::SetCurrentChan() {
    if (!GetGUI()->GetAlg()) return;
    for (const LRB_List& list : m_Lists) SetCurrentChan(list);
    // Looked up by name at each change, like the other dependents, and passed over if the present
    // skin has none.
    KCGUIControl* const graph = m_HasGraph ? GetGUI()->GetControlPtrByName(kGraph) : nullptr;
    if (graph) graph->UpdatePointer(0);
}
void CLRB_X::SetCurrentChan(const LRB_List& list) {
    // The chosen channel has no effect on these, so neither their automation nor their control is
    // touched.
    if (list.IsGain()) return;
    // The automation control has the same name as the visible one but is bound separately, and
    // even when no visible control is found.
    if (KCAutomationControl* automation = GetGUI()->GetAlg()->GetAutomationControlByName(list.name.c_str()))
        Bind(*automation, list);
    KCGUIControl* const control = GetControl(list);
    if (!control) return;
    Bind(*control, list);
    for (size_t i = 0; i < list.GetHalf(); ++i)
        if (list.records[i].IsRegisteredToUpdateController())
            control->UpdatePointer(FindSwitched(*control, i));
    control->SetNeedToRedrawControl();
}

/// The chosen channel's parameters come first. Where the others are bound, too, they change places: the
/// host's automation would move a parameter twice that a control has twice.
void CLRB_X::Bind(KCBaseControl& control, const LRB_List& list) const {
    const KCAlgorithmLocker lock(GetGUI()->GetAlg()); // which the host may be playing
    const KEChannel passive = GetPassiveChannel(list);
    for (size_t i = 0; i < list.GetHalf(); ++i) {
        // With two channels, 1 - passive is the other one. For a "Gain" list, passive is 1 and the
        // chosen one therefore 0, the left.
        const size_t chosen = list.GetRecord(KEChannel(1 - passive), i).GetParamID();
        const size_t other = list.GetRecord(passive, i).GetParamID();
        const bool updateGraphics = list.records[i].IsRegisteredToUpdateController();
        control.ChgRegister(GetGUI()->GetAlg(), chosen, other, updateGraphics);
        control.ChgRegister(GetGUI()->GetAlg(), other, chosen, updateGraphics);
    }
}

// ---- When all controls exist ----

void CLRB_X::FinishCreateSelf() {
    if (!GetGUI()->GetAlg()) return;
    // Done only while there are no lists. Later calls keep the records and the channel, and so
    // does a clone, which copies both.
    if (m_Lists.empty()) {
        const std::vector<KCGUIControl*>& dependents = GetControlDependentsVector();
        m_HasGraph = !dependents.empty() && dependents.front()->GetName() == kGraph;
        // m_HasGraph counts as 1 or 0 here, so a leading graph is skipped and gets no list.
        for (size_t i = m_HasGraph; i < dependents.size(); ++i) AddNewLRBDependent(*dependents[i]);
        // Needs the lists filled above, and must come before UpdateControlDependents, which binds
        // by m_Channel.
        m_Channel = GetAutomatedChannel();
    }
    UpdateControlDependents();
}

void CLRB_X::AddNewLRBDependent(const KCGUIControl& dependent) {
    LRB_List& list = m_Lists.emplace_back();
    list.name = dependent.GetName();
    // The order is kept, since GetRecord finds a channel by position: of four records, the right
    // channel's number 1 is 2 * 1 + 1 = 3. The records lose their draw attributes because
    // ChangeLinkLR registers copies of them for the passive channel, which mustn't be shown.
    for (const KCParamRegistrationData& registration : dependent.GetParamRegDataVec())
        if (!registration.IsIgnoreLRB()) RemoveDrawAttributes(list.records.emplace_back(registration));
}

CLRB_X::KEChannel CLRB_X::GetAutomatedChannel() const {
    for (const LRB_List& list : m_Lists) {
        const KCAutomationControl* const control =
            list.IsGain() ? nullptr : GetGUI()->GetAlg()->GetAutomationControlByName(list.name.c_str());
        if (!control || list.GetHalf() == 0) continue;
        // The first registration that matches the first parameter of either channel decides. A
        // control that has both thus yields the one that stands in front, and one that has neither
        // leaves the choice to the next list.
        for (const KCParamRegistrationData& registration : control->GetParamRegDataVec())
            for (const KEChannel channel : {eLeft, eRight})
                if (registration.GetParamID() == list.GetRecord(channel, 0).GetParamID()) return channel;
    }
    return eLeft;
}

void CLRB_X::UpdateControlDependents() {
    for (LRB_List& list : m_Lists) UpdateLRBDependent(list);
}

/// A skin may have brought another control, which is as it was read, or as it was left.
void CLRB_X::UpdateLRBDependent(LRB_List& list) {
    KCGUIControl* const control = GetControl(list);
    if (!control) return;
    for (const KCParamRegistrationData& registration : control->GetParamRegDataVec()) {
        // Matched by parameter and not by position, because the control may have the channels in
        // another order than the records.
        const auto record =
            std::ranges::find(list.records, registration.GetParamID(), &KCParamRegistrationData::GetParamID);
        if (registration.IsIgnoreLRB() || record == list.records.end()) continue;
        *record = registration;
        // The registration was just copied with its attributes, which a record must not have.
        RemoveDrawAttributes(*record);
    }
    // Puts the chosen channel in front before the link is compared, since ChangeLinkLR adds or
    // removes only what lies behind the first half.
    Bind(*control, list);
    // A control is linked if it has a registration at the first position of the second half. With
    // a half of 2, four registrations give an index within the vector; two give its size, which
    // means not linked.
    const bool isLinked = FindSwitched(*control, list.GetHalf()) < control->GetParamRegDataVec().size();
    if (isLinked != m_IsLinked) ChangeLinkLR(list);
    // Comes last, when the second half holds the passive channel. A control fresh from its
    // description may still have draw attributes there.
    if (m_IsLinked && !list.IsGain()) RemoveDrawAttributesFromPassiveParams(list);
}

void CLRB_X::RemoveDrawAttributesFromPassiveParams(const LRB_List& list) {
    // The control must exist; UpdateLRBDependent has checked that.
    KCGUIControl& control = *GetControl(list);
    std::vector<KCParamRegistrationData>& registrations = control.GetParamRegDataVec();
    for (size_t i = 0; i < list.GetHalf(); ++i)
        if (const size_t index = FindSwitched(control, list.GetHalf() + i); index < registrations.size())
            RemoveDrawAttributes(registrations[index]);
}

// ---- Its description ----

void CLRB_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Image")
            ReadTypedImage(*child, kImages, m_Images);
        else if (child->m_Name == "LeftBox")
            XML::ReadFromXML_KURect(child, m_Boxes[eLeft]);
        else if (child->m_Name == "RightBox")
            XML::ReadFromXML_KURect(child, m_Boxes[eRight]);
        else
            ReadFromXMLCustom(child);
    }
}

// Reading only touches what the element names, so the same code serves for an update.
void CLRB_X::UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    ReadFromXMLWithAlgSelf(element, alg);
}

XML::CXMLElement* CLRB_X::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    WriteTypedImages(*element, kImages, m_Images);
    return element;
}
