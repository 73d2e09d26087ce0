/*
 * Lets a control open a menu and set a parameter from it, on top of a base class that holds the
 * pressed look, the cursor and the drawing of a picture. A press that isn't a reset makes the
 * popup menu handler show the menu, and the release goes to the same handler to set the chosen
 * item. The pressed flag links the two classes: a guard sets it around the menu, and drawing picks
 * the image by it. The handler also reads and writes the menu's description.
 */
#include "GUI/Controls/Popup.h"

#include "GUI/Frame/StandardGUI.h"
#include "GUI/Input/ControlPopupMenuHandler.h"
#include "GraphicStream/Writer.h"
#include "PluginView/Cursor.h"
#include "PluginView/EventData.h"

#include <algorithm>

using PluginViewManager::KCEventData;

// ---- What menu controls have in common ----

KCMenuControl::KCMenuControl(CStandardGUI_X* gui) : KCGUIControl(gui) { m_Direction = eDirectionToggle; }

// A guard for a scope: the flag and the request to redraw go together, and the destructor clears
// the flag however the scope is left.
KCMenuControl::Pressed::Pressed(KCMenuControl& control) : m_Control(control) { Set(true); }
KCMenuControl::Pressed::~Pressed() { Set(false); }
void KCMenuControl::Pressed::Set(bool pressed) {
    m_Control.m_IsPressed = pressed;
    m_Control.SetNeedToRedrawControl();
}

KTBuffers* KCMenuControl::MouseOverSelf(KCEventData*, bool over, bool* modifiers) {
    constexpr unsigned kMenuCursor = 2;
    const auto& registrations = GetParamRegDataVec();
    // The test for an empty vector protects front() below, which is reached only with the mouse
    // over the control. On leaving, the cursor is reset even without registrations.
    if (!GetControlFlag(eControlFlagDisplayCursor) || (over && registrations.empty())) return nullptr;
    const auto isFor = [&](ERegisterType type) {
        return registrations.front().IsRegisteredToType(type, modifiers);
    };
    KCCursorClass* cursor = over && (isFor(eRegisterPopUpRightButton) || isFor(eRegisterPopUp))
                                ? GetGUI()->GetColorCrsr(kMenuCursor)
                                : nullptr;
    cursor ? Utils::SetCursor(cursor) : Utils::InitCursor();
    return nullptr;
}

void KCMenuControl::DrawPicture(kvGS::KCGraphicStreamBinaryWriter& writer, KCBaseImage* image) {
    if (image && image->IsImageLoadable()) {
        writer.Remark("Selection bitmap");
        writer.DrawPNG(image->GetResID(), {});
    } else if (GetControlFlag(eControlFlagDefaultDraw)) {
        KURect<short> rect = GetSelectionBitmapRect();
        // The writer draws from the control's corner, so the corner is subtracted.
        rect -= GetDrawableRect().TopLeft();
        GetDrawInstructionsDefaultSelectionLevel(writer, rect);
    }
}

// ---- The menu of a parameter's states ----

CPopup_X::CPopup_X(CStandardGUI_X* gui, short) : KCMenuControl(gui) {}

KCBaseControl* CPopup_X::Clone() const { return new CPopup_X(*this); }

int CPopup_X::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    if (IsDisabled())
        GetDrawInstructionsSelectionBitmap(writer);
    else
        DrawPicture(writer,
                    m_SelectionImages.GetImagePtr(m_IsPressed ? eSelectLevelSelected : eSelectLevelIdle, 0));
    return GetDrawInstructionsParamsData(writer);
}

KTBuffers* CPopup_X::MouseDownSelf(KCEventData* event, KURect<double>*, bool&) {
    // One registration that needs a reset is enough to keep the menu closed.
    const bool isReset =
        std::ranges::any_of(GetParamRegDataVec(), [&](KCParamRegistrationData& registration) {
            return NeedToResetParam(event->GetKeyModifiers(), registration);
        });
    if (isReset || !IsInside(event->GetMouseLocation())) return nullptr;
    const Pressed pressed(*this);
    GetControlPopupMenuHandler()->ShowPopupMenu(event);
    return nullptr;
}

KTBuffers* CPopup_X::MouseUpSelf(KCEventData* event) {
    return GetControlPopupMenuHandler()->SetSelectedItemValue(event);
}

void CPopup_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    GetControlPopupMenuHandler()->ReadFromXML(*element);
}
void CPopup_X::UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    GetControlPopupMenuHandler()->ReadFromXML(*element);
}
XML::CXMLElement* CPopup_X::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    // The member is read directly because it may be null here; then the element goes back
    // unchanged.
    return m_PopupMenuHandler ? m_PopupMenuHandler->WriteToXML(element) : element;
}

void CPopup_X::FinishCreateSelf() {
    SetSelectableFlag(eNoMultipleSelection, true);
    GetControlPopupMenuHandler()->FinishCreate();
}
