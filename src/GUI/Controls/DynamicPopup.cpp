/*
 * Opens a menu on a press, waits for the user and turns the chosen item's index into parameter
 * values. The basic control borrows its menu from the extension of the pressed parameter. The
 * modulation variant reuses that path and only changes which button opens the menu, what a drag
 * does and what is shown, while the third variant lets the algorithm build the menu and handle the
 * choice. Both waits run inside Activate, during which the control itself may go away, so the code
 * checks for this before it touches members again. Buffers from the parameter changes are chained
 * and handed back to the caller.
 */
#include "GUI/Controls/DynamicPopup.h"

#include "Algorithm/Algorithm.h"
#include "GUI/ControlBase/StaticText.h"
#include "GUI/ControlBase/TypedImages.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Input/EventRecord.h"
#include "Params/ParamExtensions.h"
#include "PluginView/Cursor.h"
#include "PluginView/Menus/Menu.h"
#include "PluginView/PluginView.h"
#include "XML/Element.h"

#include <algorithm>
#include <cstring>

using namespace PluginViewManager;

namespace {

enum KEImage : size_t { ePushed, eReleased };
constexpr const char* kImages[] = {"Pushed", "Released"}; // by KEImage

/// Whether this press opens the menu for it.
bool OpensMenu(const KCParamRegistrationData& registration, const KCEventData& event) {
    // The right button needs only its flag, whatever keys are held, while the left one must also
    // match the registration's modifier keys.
    const bool* buttons = event.GetMouseButtonPressed();
    return (buttons[eMouseButtonRight] && registration.GetRegisterFlag(eRegisterPopUpRightButton)) ||
           (buttons[eMouseButtonLeft] &&
            registration.IsRegisteredToType(eRegisterPopUp, event.GetKeyModifiers()));
}

/// Null: the parameter has none.
KCParamExtensionMenu* GetMenuExtension(const CStandardGUI_X& gui, size_t id) {
    // No algorithm, no such parameter and an extension of another kind all end as null, so callers
    // need a single test.
    const sCONTROL_PARAM* param = gui.GetAlg() ? gui.GetAlg()->GetParam(id) : nullptr;
    return param ? dynamic_cast<KCParamExtensionMenu*>(param->GetParamExtension()) : nullptr;
}

KCPopupActivateInfo AtMouse(const CStandardGUI_X& gui, const KCEventData& event, KSMenu* menu) {
    KCPopupActivateInfo where{
        .menu = menu, .view = GetEventView(gui, event), .scale = event.GetEventScalingFactor()};
    KCPoint2D<short> cursor;
    // The position counts only if the call returns 0. It is made local to the view first and
    // scaled to units afterwards, the form in which the popup gets its location.
    if (Utils::GetCursorPos(cursor) == 0) PVMGlobalToLocal(where.view, cursor, where.location);
    where.location.Scale(GetUnitsPerPixel(event));
    return where;
}

/// Waits for the user; all may be different afterwards. 0: he has chosen.
int Activate(KCEventData* event, const KCPopupActivateInfo& where, KCMenuItemInfo& chosen) {
    const int error = ActivatePopup(where, chosen);
    // A cancelled menu has also run in the middle of the mouse press, so the event is marked for
    // it as well; other errors leave the event as it was.
    if (error == 0 || error == eUserCanceled) event->SetModalWindowOnMouseDownFlag(true);
    return error;
}

} // namespace

// ---- The menu of the parameter's extension ----

KCDynamicPopup::KCDynamicPopup(CStandardGUI_X* gui)
    : KCMenuControl(gui), m_Images(ResourceContainer(), std::size(kImages)) {
    SetSelectableFlag(eNoMultipleSelection, true);
}

KCBaseControl* KCDynamicPopup::Clone() const { return new KCDynamicPopup(*this); }

void KCDynamicPopup::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    // An "Image" child whose type is not in kImages is skipped; children with other names go to
    // the custom reader.
    for (const XML::CXMLElement* child : element->m_SubElements)
        if (!ReadTypedImage(*child, kImages, m_Images) && child->m_Name != "Image") ReadFromXMLCustom(child);
}

int KCDynamicPopup::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    DrawPicture(writer, m_Images.GetImagePtr(m_IsPressed ? ePushed : eReleased, 0));
    return KCMenuControl::GetDrawInstructions(writer);
}

KTBuffers* KCDynamicPopup::MouseDownSelf(KCEventData* event, KURect<double>*, bool& hideCursor) {
    hideCursor = false;
    if (!IsInside(event->GetMouseLocation())) return nullptr;
    // The first registration that accepts the press supplies the menu. SetState later writes the
    // result to all registrations, not just to this one.
    for (const KCParamRegistrationData& registration : GetParamRegDataVec())
        if (OpensMenu(registration, *event)) return ShowMenu(event, registration.GetParamID());
    return nullptr;
}

KTBuffers* KCDynamicPopup::ShowMenu(KCEventData* event, size_t param) {
    const CStandardGUI_X& gui = *GetGUI();
    KCParamExtensionMenu* extension = GetMenuExtension(gui, param);
    if (!extension) return nullptr;
    const Pressed pressed(*this);
    Utils::InitCursor();
    KCMenuItemInfo item;
    bool checkCurrentItem = true;
    // The extension prepares its menu before GetKCMenuRef is asked for it below, and gets to
    // preset the item and the check mark before both are used.
    extension->PrepareMenu(event);
    extension->PreActivate(item, checkCurrentItem);

    KCPopupActivateInfo where = AtMouse(gui, *event, extension->GetKCMenuRef());
    // Without the flag the menu hangs from the lower left corner of the control, and the offset of
    // the parent window is passed along with that position.
    if (!GetControlFlag(eControlFlagPopupAppearOnMousePos)) {
        where.location = GetDrawableRect().BottomLeft();
        where.offset = event->GetParentWindowOffset();
    }
    where.checkCurrentItem = checkCurrentItem;
    const bool isChosen = Activate(event, where, item) == 0;

    // The pointer from before the wait may be stale, so the extension is looked up again by
    // parameter number. If it has gone, nothing is set and no further call is made on it.
    extension = GetMenuExtension(gui, param);
    if (!extension) return nullptr;
    // -1 tells the extension that nothing was chosen. A cancel still reaches MenuSelect and the
    // clean-up below, but no parameter is changed.
    const short state = isChosen ? item.GetIndex() : -1;
    extension->SetCurrentState(state);
    // IsGone comes before SetState because that method reads the registrations, which are members
    // of this control.
    KTBuffers* chain = isChosen && !IsGone() ? SetState(*event, state) : nullptr;
    extension->MenuSelect();
    if (extension->GetDestroyMenuAfterActivate()) extension->DestroyMenu();
    return chain;
}

// Writes the state to each registration under the button that opened the menu, so a registration
// can tell a right-button choice from a left one with modifier keys. The buffers are joined into
// one chain.
KTBuffers* KCDynamicPopup::SetState(const KCEventData& event, short state) {
    const bool isRight = event.GetMouseButtonPressed()[eMouseButtonRight];
    KTBuffers* chain = nullptr;
    for (KCParamRegistrationData& registration : GetParamRegDataVec())
        chain = GetGUI()->ChainBuffers(
            chain, isRight ? registration.SetParamValue(state, eRegisterPopUpRightButton, nullptr)
                           : registration.SetParamValue(state, eRegisterPopUp, event.GetKeyModifiers()));
    return chain;
}

KTBuffers* KCDynamicPopup::TouchUp(KCEventData* event) {
    bool hideCursor = true;
    KTBuffers* chain = PressByTouch(event, nullptr, hideCursor);
    // The press has already run the whole menu by now. If the control vanished meanwhile, neither
    // its gui nor its release may be used, and the chain is returned as it is.
    return IsGone() ? chain : GetGUI()->ChainBuffers(chain, ReleaseByTouch(event));
}

// ---- What modulates a parameter ----

KCBaseControl* KCDynamicPopupModSource::Clone() const { return new KCDynamicPopupModSource(*this); }

// Finds the source by its right-button flag, not by its position, so the two registrations may
// come in either order. With one or three registrations the result is null and the control behaves
// as if no source were chosen.
KCParamRegistrationData* KCDynamicPopupModSource::GetSourceRegistration() {
    auto& registrations = GetParamRegDataVec();
    const auto source = std::ranges::find_if(registrations, [](const KCParamRegistrationData& registration) {
        return registration.GetRegisterFlag(eRegisterPopUpRightButton);
    });
    return registrations.size() == 2 && source != registrations.end() ? &*source : nullptr;
}

const KSModSource* KCDynamicPopupModSource::GetModSource() {
    const KCParamRegistrationData* source = GetSourceRegistration();
    return source ? FindModSource(m_Sources, source->GetValue()) : nullptr;
}

void KCDynamicPopupModSource::FinishCreateSelf() {
    KCParamRegistrationData* source = GetSourceRegistration();
    // The table belongs to the algorithm of the source parameter; GetModSource looks up the
    // parameter's current value in it each time, so no chosen source is stored here.
    m_Sources = source ? GetModSources(source->GetAlg()) : nullptr;
    if (source && source->GetLabelWin()) source->GetLabelWin()->SetTruncMode(eTruncNone);
}

void KCDynamicPopupModSource::UpdatePointerSelf(size_t) {
    // Without a source there is no target value to show, so a hover left from before is cleared.
    if (!IsModSourceConnected()) ClearMouseHover();
}

int KCDynamicPopupModSource::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const KSModSource* source = GetModSource();
    // A source that was found implies a source registration, so this second lookup cannot give
    // null.
    KCStaticText* window = source ? GetSourceRegistration()->GetLabelWin() : nullptr;
    if (window) {
        // The label may fill its array without a closing zero, so its length is bounded by the
        // array size before it is copied into a terminated string.
        window->SetText(
            KCFixedString<4>(source->label, strnlen(source->label, sizeof source->label)).c_str());
        window->SetTextColor(source->color);
    }
    return KCDynamicPopup::GetDrawInstructions(writer);
}

int KCDynamicPopupModSource::GetDrawInstructionsParamValueWindow(kvGS::KCGraphicStreamBinaryWriter& writer,
                                                                 KCParamRegistrationData& registration) {
    return IsModSourceConnected() ? KCDynamicPopup::GetDrawInstructionsParamValueWindow(writer, registration)
                                  : 0;
}

KTBuffers* KCDynamicPopupModSource::MouseDownSelf(KCEventData* event, KURect<double>* limits,
                                                  bool& hideCursor) {
    GetGUI()->SetCaptureMouseUpEvent();
    // The flag is set anew on every press because the connection may have changed since the last
    // one. Without a source it lets the left button pass OpensMenu; with one it is cleared, which
    // leaves the left button to the drag and the menu to the right button.
    if (KCParamRegistrationData* source = GetSourceRegistration())
        source->SetRegisterFlag(eRegisterPopUp, !IsModSourceConnected());
    return KCDynamicPopup::MouseDownSelf(event, limits, hideCursor);
}

KTBuffers* KCDynamicPopupModSource::MouseDrag(KCEventData* event, double dx, double dy,
                                              KURect<double>* limits) {
    return IsModSourceConnected() ? KCDynamicPopup::MouseDrag(event, dx, dy, limits) : nullptr;
}

// ---- The plug-in's own menu ----

KCBaseControl* KCDynamicPopupWithAlg::Clone() const { return new KCDynamicPopupWithAlg(*this); }

int KCDynamicPopupWithAlg::CreateMenu(KCEventData*, KURect<double>*, bool&) {
    KSMenu* menu = nullptr;
    if (cALGORITHM* alg = GetGUI()->GetAlg()) alg->CreateMenuWithAlg(menu, GetLeadParamID());
    // The menu is owned from here on. A menu left from an earlier call is disposed of by this
    // reset.
    m_Menu.reset(menu, [](KSMenu* created) { DisposeMenu(created); });
    return 0;
}

int KCDynamicPopupWithAlg::HandleWithSelection(int choice, bool& setsParam) {
    if (cALGORITHM* alg = GetGUI()->GetAlg())
        alg->HandleWithSelectionMenuToAlg(GetLeadParamID(), choice, setsParam);
    return 0;
}

KTBuffers* KCDynamicPopupWithAlg::MouseDownSelf(KCEventData* event, KURect<double>* limits,
                                                bool& hideCursor) {
    CreateMenu(event, limits, hideCursor);
    // Ownership moves into a local, so the menu outlives the wait even if the control is destroyed
    // in it, and is let go on every way out, including the next line.
    const std::shared_ptr<KSMenu> menu = std::move(m_Menu);
    if (!IsRegisteredToType(eRegisterMouseDown)) return nullptr;
    const Pressed pressed(*this);
    KCMenuItemInfo chosen;
    // The order matters: IsGone is asked after Activate has returned, as the control may disappear
    // while the menu is open.
    if (Activate(event, AtMouse(*GetGUI(), *event, menu.get()), chosen) != 0 || IsGone()) return nullptr;
    bool setsParam = true;
    HandleWithSelection(chosen.GetIndex(), setsParam);
    // The algorithm may have done all the work itself, or its handling may have removed the
    // control; in both cases no registration is touched.
    if (!setsParam || IsGone()) return nullptr;
    // Only the first registration with the mouse-down flag is set, and to 1 whatever the choice
    // was; the choice itself has gone to the algorithm.
    for (KCParamRegistrationData& registration : GetParamRegDataVec())
        if (registration.GetRegisterFlag(eRegisterMouseDown))
            return registration.SetParamValue(1, eRegisterMouseDown, event->GetKeyModifiers());
    return nullptr;
}
