/*
 * Edits a value of several numbers in place, one field at a time. Typed characters go into
 * m_Fields and the window first, and m_TypedText remembers them until Enter hands them to the
 * parameter. Return, the arrow keys, a click on a field and the loss of the selection all enter
 * pending text through UpdateALGWithControlText. If it is refused, Return leaves it for
 * correction, while the others go back through Restore to what NoteValue saved.
 */
#include "GUI/Controls/MultiField.h"

#include "Algorithm/Algorithm.h"
#include "Core/System.h"
#include "GUI/Controls/SelectionTextWin.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"
#include "XML/Element.h"

using namespace PluginViewManager;

namespace {
bool IsTyped(char c) { return c == '-' || (c >= '0' && c <= '9'); }
} // namespace

X_CMultiField::X_CMultiField(CStandardGUI_X* gui) : KCGUIControl(gui), m_EditImage(ResourceContainer()) {
    m_Direction = eDirectionVertical;
}

KCBaseControl* X_CMultiField::Clone() const { return new X_CMultiField(*this); }

// ---- The window ----

KCSelectionTextWin* X_CMultiField::GetWindow() {
    const KCParamRegistrationData* lead = GetLeadParamRegData();
    // Null as well while the lead still has a plain window, that is, before FinishCreateSelf has
    // replaced it.
    return lead ? dynamic_cast<KCSelectionTextWin*>(lead->GetValueWin()) : nullptr;
}

void X_CMultiField::ShowText(const char* text) {
    // There must be a window; the handlers for clicks, keys and selection check that before they
    // get here.
    GetWindow()->SetText(text);
    SetNeedToRedrawControl();
}

void X_CMultiField::ShowTyped() {
    m_TypedText = m_Fields.GetText().c_str();
    ShowText(m_TypedText.c_str());
}

void X_CMultiField::SetFormat() { m_Fields.SetFormat(GetWindow()->GetText().view()); }

int X_CMultiField::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    GetDrawInstructionsSelectionBitmap(writer);
    if (KCSelectionTextWin* window = GetWindow()) {
        // The value may have been shown anew since the last key, so the fields are found again
        // before their selection is used.
        if (m_InEditMode) SetFormat();
        const KCFieldText::Range selection = m_Fields.GetSelection();
        window->SetSelectedText(int64_t(selection.first), int64_t(selection.last));
    }
    return KCGUIControl::GetDrawInstructions(writer);
}

void X_CMultiField::EnterTextEditMode() {
    KCSelectionTextWin& window = *GetWindow();
    // Must only run outside edit mode: a second time, it would save the black of editing as the
    // window's own colour.
    m_SavedTextColor = window.GetTextColor();
    window.SetTextColor({0, 0, 0, 255});
    NoteValue();
    m_TypedText.clear();
    // Nothing has been entered in this round, so Restore will leave the value alone until Enter
    // succeeds.
    m_EnteredState.reset();
    SetFormat();
    m_Fields.SelectAllFields();
    m_InEditMode = true;
}

void X_CMultiField::LeaveTextEditMode() {
    // Comes before the test for a window, so that the mode ends even if the window is gone.
    m_InEditMode = false;
    m_Fields.SelectNoField();
    KCSelectionTextWin* window = GetWindow();
    if (!window) return;
    window->SetTextColor(m_SavedTextColor);
    GetLeadParamRegData()->SetParamToUpdateFlag();
}

// ---- The value ----

KTBuffers* X_CMultiField::Enter(const char* text, bool& isAccepted) {
    ETranslateTextRetType result = eTextNotTranslated;
    KTBuffers* chain = EnterText(KCFixedString<255>(text), result);
    isAccepted = result != eTextNotTranslated;
    if (isAccepted) {
        m_TypedText.clear();
        // Read back from the parameter and not from the text, so that Restore can tell later
        // whether the value is still the one entered here.
        m_EnteredState = GetLeadParamRegData()->GetValue();
    }
    return chain;
}

KTBuffers* X_CMultiField::UpdateALGWithControlText(bool& isAccepted) {
    // Any other text shows the value as it is, but rounded.
    isAccepted = m_TypedText.empty() || !(GetWindow()->GetText() == m_TypedText);
    // Text is pending only if something was typed and the window still shows exactly that.
    // Otherwise there is nothing to enter, which counts as accepted.
    return isAccepted ? nullptr : Enter(m_TypedText.c_str(), isAccepted);
}

void X_CMultiField::NoteValue() {
    m_EditText = GetWindow()->GetText();
    m_EditState = GetLeadParamRegData()->GetValue();
}

KTBuffers* X_CMultiField::Restore() {
    KCParamRegistrationData& lead = *GetLeadParamRegData();
    ShowText(m_EditText.c_str());
    lead.SetParamToUpdateFlag(); // others may have changed it since
    // An empty m_EnteredState differs from any value, so this also returns when nothing was
    // entered.
    if (m_EnteredState != lead.GetValue()) return nullptr;
    bool isAccepted = false;
    KTBuffers* chain = Enter(m_EditText.c_str(), isAccepted);
    // The text alone would bring back a rounded value: if 12.34 was shown as 12, entering 12 gives
    // 12, and the saved state then makes it 12.34 again.
    return GetGUI()->ChainBuffers(chain, lead.SetParamValue(m_EditState, eRegisterNone, nullptr));
}

KTBuffers* X_CMultiField::EnterOrRestore() {
    bool isAccepted = false;
    KTBuffers* chain = UpdateALGWithControlText(isAccepted);
    return isAccepted ? chain : GetGUI()->ChainBuffers(chain, Restore());
}

KTBuffers* X_CMultiField::ChangeStringByValue(int delta) {
    bool isAccepted = false;
    // Typed digits are entered first, so the step starts from them. If they are refused, there is
    // no step.
    KTBuffers* chain = UpdateALGWithControlText(isAccepted);
    if (!isAccepted) {
        Utils::DefaultSystemBeep();
        return GetGUI()->ChainBuffers(chain, Restore());
    }
    // Entering may have changed the shown text, so the fields are found again before the step.
    SetFormat();
    m_Fields.AddDeltaToField(delta);
    ShowTyped();
    return GetGUI()->ChainBuffers(chain, Enter(m_Fields.GetText().c_str(), isAccepted));
}

// ---- Clicks and keys ----

KTBuffers* X_CMultiField::MouseDownSelf(KCEventData* event, KURect<double>*, bool&) {
    KCSelectionTextWin* window = GetWindow();
    if (!window) return nullptr;
    SetNeedToRedrawControl();
    if (event->GetMouseClickCount() != eClickSingle) {
        m_InEditMode ? m_Fields.SelectAllFields() : EnterTextEditMode();
        return nullptr;
    }
    if (!m_InEditMode) {
        // Up and Down also work outside edit mode, so a single click already notes what Restore
        // would go back to.
        NoteValue();
        return nullptr;
    }
    SetFormat();
    const KCPoint2D<short> mouse = event->GetMouseLocation();
    // The field is picked while the window still shows the text that was clicked; EnterOrRestore
    // may replace it.
    m_Fields.SelectFieldAt(size_t(window->GetCharIndexFromMousePos(mouse.x, mouse.y)));
    const KCGestureLock lock(*GetGUI());
    KTBuffers* chain = EnterOrRestore();
    // The chain is sent here, under the gesture lock, and so the caller gets null.
    GetGUI()->ExecuteAndDisposeBuffer(chain);
    return nullptr;
}

KTBuffers* X_CMultiField::KeySelf(KCEventData* event, bool& handled) {
    if (!GetWindow()) return nullptr;
    SetFormat();
    if (!m_InEditMode) {
        const KEKeyCode key = event->GetKeyCode();
        if (GetSelection() != eSelectLevelActive) return nullptr;
        // The key that begins the edit isn't lost: HandleEditKey below puts it into the fields,
        // all of which are selected by then.
        if (IsTyped(event->GetKeyChar()))
            EnterTextEditMode();
        else if (key != eKeyCodeUp && key != eKeyCodeDown)
            return nullptr;
    }
    SetNeedToRedrawControl();
    return HandleEditKey(event, handled);
}

KTBuffers* X_CMultiField::HandleEditKey(KCEventData* event, bool& handled) {
    if (IsTyped(event->GetKeyChar())) {
        handled = true;
        // Only shown for now. The parameter changes when the text is entered, so half-typed
        // numbers don't reach it.
        m_Fields.ChangeStringByChar(event->GetKeyChar());
        ShowTyped();
        return nullptr;
    }
    bool isAccepted = false;
    KTBuffers* chain = nullptr;
    switch (event->GetKeyCode()) {
    case eKeyCodeEscape:
        LeaveTextEditMode();
        chain = Restore();
        break;
    case eKeyCodeReturn:
    case eKeyCodeKeypadEnter:
        chain = UpdateALGWithControlText(isAccepted);
        // Refused text stays in the window, and edit mode goes on.
        isAccepted ? LeaveTextEditMode() : Utils::DefaultSystemBeep();
        break;
    case eKeyCodeUp: chain = ChangeStringByValue(1); break;
    case eKeyCodeDown: chain = ChangeStringByValue(-1); break;
    case eKeyCodeLeft:
    case eKeyCodeRight:
        // Moves on before the text is entered, so the selection changes even if the text is
        // refused.
        m_Fields.MoveToField(event->GetKeyCode() == eKeyCodeLeft ? -1 : 1);
        chain = EnterOrRestore();
        break;
    default: return nullptr;
    }
    handled = true;
    return chain;
}

void X_CMultiField::SetSelectionSelf() {
    KCGUIControl::SetSelectionSelf();
    if (!m_InEditMode || GetSelection() == eSelectLevelActive || !GetWindow()) return;
    const KCGestureLock lock(*GetGUI());
    // Comes before LeaveTextEditMode, which has the value shown again: pending text is recognised
    // by what the window shows.
    KTBuffers* chain = EnterOrRestore();
    LeaveTextEditMode();
    GetGUI()->ExecuteAndDisposeBuffer(chain);
}

// ---- Its description ----

void X_CMultiField::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    for (const XML::CXMLElement* child : element->m_SubElements)
        if (child->m_Name == "Image" && child->GetAttribString("Type") == "Edit")
            m_EditImage.ReadFromXML(child);
}

void X_CMultiField::FinishCreateSelf() {
    // Gives the old window its own colour back before it is copied below; the copy would otherwise
    // begin in the colour of editing.
    if (m_InEditMode) LeaveTextEditMode();
    KCParamRegistrationData* lead = GetLeadParamRegData();
    if (!lead || !lead->GetValueWin()) return;
    lead->SetValueWin(new KCSelectionTextWin(*lead->GetValueWin()));
    // Has the value shown in the window that was just put in.
    lead->UpdateValue();
}

/// Copied registrations have a plain window.
void X_CMultiField::OnLRBChange() { FinishCreateSelf(); }
