/*
 * Turns clicks on the system bar into broadcasts that others carry out. Setup, reset and plug-in
 * buttons act on the release, while help, save and side chain act on the press. Some buttons
 * change their own text or picture around the broadcast; the side chain button leaves its look
 * alone.
 */
#include "GUI/Toolbar/ToolbarButtons.h"

#include "Algorithm/Algorithm.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Input/EventRecord.h"
#include "XML/Element.h"

using PluginViewManager::KCEventData;

// ---- Setups ----

void X_CSwitchButton::ReadFromXMLWithAlgSelf(const XML::CXMLElement*, cALGORITHM*) {
    // Supplies two names only if there are none yet, so that MouseUpSelf has a pair to switch
    // between.
    if (m_Texts.empty()) m_Texts = {"Setup A", "Setup B"};
}

KTBuffers* X_CSwitchButton::MouseUpSelf(KCEventData* event) {
    if (IsReleasedInside(event)) {
        if (event->GetKeyModifiers()[eModifierCtrl]) {
            Broadcast_ExecuteRenameSetup();
        } else {
            // The bool serves as the index of the next text: with "Setup A" showing it is 1 and
            // picks "Setup B", otherwise it is 0. With a single text it stays 0, and so does any
            // shown text that differs from the first.
            const bool isFirst = m_CurrentText == GetText(0) && m_Texts.size() > 1;
            UpdateText(GetText(isFirst).c_str());
            Broadcast_ExecuteSwitch();
        }
    }
    return X_CToolbarButton::MouseUpSelf(event);
}

// ---- Reset ----

void CToolReset_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    // An element without a list leaves the existing registrations in place.
    if (element->SubElement("ParameterList")) UnRegisterAll(); // a skin may bring another one
    for (const XML::CXMLElement* list : element->m_SubElements) {
        if (list->m_Name != "ParameterList") continue;
        for (const XML::CXMLElement* param : list->m_SubElements) {
            KCFixedString<127> name;
            if (param->m_Name != "Param" || !param->GetAttrib("Name", name)) continue;
            const size_t id = alg->GetParamIDFromName(name.c_str());
            // Entries without a name, or whose id is not below the number of parameters, are
            // skipped and the rest of the list still counts.
            if (id >= alg->GetNumParams()) continue;
            KCParamRegistrationData registration(alg, id, false, KCRegisterInfo());
            registration.ReadFromXMLForGUI(param, ResourceContainer(), GetDrawableRect());
            Register(registration);
        }
    }
}

XML::CXMLElement* CToolReset_X::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    // No empty list is written, because reading one back would unregister everything.
    if (GetParamRegDataVec().empty()) return element;
    XML::CXMLElement* list = element->Add("ParameterList");
    for (const KCParamRegistrationData& registration : GetParamRegDataVec())
        registration.WriteToXML(list->Add("Param"), GetDrawableRect());
    return element;
}

KTBuffers* CToolReset_X::MouseUpSelf(KCEventData* event) {
    KTBuffers* chain = X_CToolbarButton::MouseUpSelf(event);
    if (!GetDrawableRect().PointInRect(event->GetMouseLocation())) return chain;
    // The undo step is opened before the first reset, so that the resets come after its start.
    GetGUI()->BeginUndoStep();
    SetNeedToResetParams(true);
    // The loop runs over a copy, since reading a skin can call UnRegisterAll and would invalidate
    // iterators into the original. The algorithm is checked anew for each parameter for the same
    // reason.
    for (KCParamRegistrationData& registration : std::vector(GetParamRegDataVec())) // it may bring a skin
        if (GetGUI()->GetAlg()) chain = GetGUI()->ChainBuffers(chain, registration.Reset());
    SetNeedToResetParams(false);
    Broadcast_ExecuteReset();
    return chain;
}

// ---- Commands of the plug-in ----

void X_CPluginSpecificButton::ReadFromXMLWithAlg(const XML::CXMLElement* element, cALGORITHM* alg,
                                                 bool updateGraphics) {
    // The base class reads the element first, and the two flags are taken from the control only
    // afterwards.
    X_CToolbarButton::ReadFromXMLWithAlg(element, alg, updateGraphics);
    m_bActsLikeToggle = GetControlFlag(eControlFlagSpecificToolbarActsLikeToggle);
    m_bShowText = !GetControlFlag(eControlFlagReceiveEmptyTextEntry);
}

void X_CPluginSpecificButton::SetToggleState(bool on) {
    // Nothing is broadcast here, so the plug-in can set the look in answer to a command without
    // causing another one.
    m_bToggleState = on;
    SetBMPMode(on ? eBMPSelectionMode : eBMPIdleMode);
}

void X_CPluginSpecificButton::ReplaceImage(size_t index, short resourceID) {
    if (KCBaseImage* image = m_bmps.GetImagePtr(index, 0)) image->SetResID(resourceID);
}

KTBuffers* X_CPluginSpecificButton::MouseUpSelf(KCEventData* event) {
    const KCFixedString<127> command = m_Texts.empty() ? GetName() : m_Texts.front();
    // A toggle keeps its picture on release, because SetToggleState decides it.
    if (!m_bActsLikeToggle) SetBMPMode(eBMPIdleMode);
    if (m_bActsLikeToggle || IsReleasedInside(event)) Broadcast_ExecutePluginSpecific(command);
    EndPress();
    return nullptr;
}

// ---- At the press ----

KTBuffers* X_CHelpButton::MouseDownSelf(KCEventData* event, KURect<double>*, bool&) {
    Broadcast_ExecuteHelp(GetDrawableRect().BottomLeft() - event->GetParentWindowOffset(),
                          event->GetEventScalingFactor());
    event->SetModalWindowOnMouseDownFlag(true);
    return nullptr;
}

KTBuffers* X_CSaveButton::MouseDownSelf(KCEventData* event, KURect<double>*, bool& hideCursor) {
    hideCursor = false;
    SetBMPMode(eBMPSelectionMode);
    m_bInModalAction = true;
    KCPoint2D<short> corner = GetDrawableRect().BottomLeft();
    // The corner is brought to pixels before the window's offset is taken off. At 2 units per
    // pixel, (40, 60) becomes (20, 30) and then loses the offset.
    Broadcast_ExecuteSavePreset(corner.Scale(1 / GetUnitsPerPixel(*event)) - event->GetParentWindowOffset());
    SetBMPMode(eBMPIdleMode);
    m_bInModalAction = false;
    event->SetModalWindowOnMouseDownFlag(true);
    SetNeedToRedrawControl();
    return nullptr;
}

KTBuffers* X_CSideChainButton::MouseDownSelf(KCEventData*, KURect<double>*, bool&) {
    // In any other picture mode, such as a disabled one, a press does nothing. An idle button asks
    // for true and a selected one for false; m_BmpMode itself is not touched here.
    if (m_BmpMode == eBMPSelectionMode || m_BmpMode == eBMPIdleMode)
        Broadcast_ExecuteSideChainActive(m_BmpMode == eBMPIdleMode);
    return nullptr;
}

// ---- The loader ----

void X_CPresetLoader::FinishCreate() {
    // The text window is made first, so that UpdateText has somewhere to put the text.
    MakeTextWin();
    UpdateText(m_Texts.empty() ? "" : m_Texts.back().c_str());
}

KTBuffers* X_CPresetLoader::MouseDownSelf(KCEventData*, KURect<double>*, bool&) {
    m_BmpMode = eBMPSelectionMode;
    return nullptr;
}
KTBuffers* X_CPresetLoader::MouseUpSelf(KCEventData*) {
    m_BmpMode = eBMPIdleMode;
    return nullptr;
}
