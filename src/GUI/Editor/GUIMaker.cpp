/*
 * Turns mouse events into edits of the controls of a live GUI. A press picks the control to grab
 * and, with the menu gesture, opens a menu whose items carry the control's number and the action
 * in one integer. `ShowMenu` splits it again, and `Do` switches the drag mode, deletes the control
 * or exchanges a picture. A drag changes nothing until a mode is chosen. Edits are noted in the
 * owner's changes for this GUI and control, which `Exit` has stored.
 */
#include "GUI/Editor/GUIMaker.h"

#include "Core/Convert.h"
#include "Files/Dialogs.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Editor/EditModes.h"
#include "GUI/Frame/ControlWalk.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"
#include "PluginView/Menus/Menu.h"
#include "PluginView/PluginView.h"
#include "XML/Element.h"

#include <algorithm>
#include <memory>

using namespace PluginViewManager;

namespace {

// Codes of menu items, to which 100 times the control's number is added: 204 is the background of
// the second control. 1 and 2 have to equal those of `KEMode`, since `Do` casts them. A code below
// 100 belongs to no control and ends the editor, also from a line that merely shows a value.
enum KEAction {
    eExitAction = 0,
    eRepositionAction = 1,
    eResizeAction = 2,
    eForeground = 3,
    eBackground = 4,
    eFirstState = 5, ///< of five
    eDelete = 10,
    eActionsPerControl = 100, ///< the control's number stands above them
};

struct KSState {
    const char *name, *type; ///< in the menu and in descriptions
    bool resizes;            ///< the control gets the size of a new picture
};
// The order is that of the first index of the selection bitmaps, because `GetImage` passes the
// kind minus 5: kind 7 is entry 2, Selected. Five entries fill the codes 5 to 9; a sixth would
// collide with `eDelete`.
constexpr KSState kStates[] = {{"Idle", "Idle", true},
                               {"Auto", "Automated", false},
                               {"Selected", "Selected", true},
                               {"Active", "Active", true},
                               {"Disabled", "Disabled", false}};

/// Of an animation, the frame that shows.
KCBaseImage* GetImage(KCGUIControl& control, int kind) {
    KCBaseImage* const image =
        kind == eForeground   ? control.GetForegroundBitmapVector().GetCurrentImage()
        : kind == eBackground ? control.GetBackgroundBitmapVector().GetCurrentImage()
                              : control.GetSelectionBitmapVector().GetImagePtr(size_t(kind - eFirstState), 0);
    auto* const animation = dynamic_cast<KCAnimation*>(image);
    return animation ? animation->GetCurrentImage() : image;
}

void AddLine(KCEditorMenu& menu, const char* title, int value, int action = eExitAction) {
    menu.Add((KCFixedString<63>(title) << "\t= " << value).c_str(), action);
}

// `first` is the control's base code, 100 for the first control. Sub-menus are filled before their
// parent takes over the items.
void AddControl(KCEditorMenu& menu, KCGUIControl& control, int first) {
    KCEditorMenu images(3000), items(2000);
    for (const auto& [title, kind] : {std::pair("bmpBKG", eBackground), {"bmpFG", eForeground}}) {
        if (KCBaseImage* image = GetImage(control, kind))
            AddLine(images, title, image->GetResID(), first + kind);
        else
            images.Add((KCFixedString<63>(title) << "\t= No image").c_str(), first + kind);
    }
    images.Add("Bmp Selection:", eExitAction, eItemDisabled);
    for (size_t i = 0; i < std::size(kStates); ++i)
        if (KCBaseImage* image = GetImage(control, int(eFirstState + i)))
            AddLine(images, kStates[i].name, image->GetResID(), first + int(eFirstState + i));

    const KURect<short>& rect = control.GetDrawableRect();
    items.Add("Reposition", first + eRepositionAction);
    items.Add("Resize", first + eResizeAction);
    AddLine(items, "Position X", rect.left);
    AddLine(items, "Position Y", rect.top);
    AddLine(items, "Width", rect.Width());
    AddLine(items, "Height", rect.Height());
    items.AddSeparator();
    items.Add("Images", images);
    items.Add((KCFixedString<127>("Delete \"") << control.GetName() << "\"").c_str(), first + eDelete);
    menu.Add(control.GetName().c_str(), items);
}

} // namespace

// ---- The mouse ----

void KCGUIEditorGUIMaker::DoMouseDown(KCEventData* event) {
    const KCPoint2D<short> location = event->GetMouseLocation();
    std::vector<CSelectable*> clicked;
    m_GUI->CreateClickedList(clicked, location, event);
    std::vector<KCGUIControl*> controls;
    m_Grabbed = nullptr;
    // No break on a hit: the last visible control in the list that contains the point wins. Hidden
    // ones are still collected, so that the menu can reach them.
    for (CSelectable* selectable : clicked) {
        auto* control = dynamic_cast<KCGUIControl*>(selectable);
        if (!control) continue;
        controls.push_back(control);
        if (control->IsHidden(true) || !control->IsPointInside(location, event)) continue;
        m_Grabbed = control;
        // Keeps the grabbed point under the mouse: bounds at (40, 30) pressed at (45, 32) give (5,
        // 2), and a mouse at (60, 50) then moves the control to (55, 48).
        m_GrabOffset = location - control->GetBounds().TopLeft();
    }
    if (IsEditMenuGesture(event)) ShowMenu(controls, event);
}

void KCGUIEditorGUIMaker::DoMouseMove(KCEventData* event) {
    if (!m_Grabbed || (m_Mode != eReposition && m_Mode != eResize)) return;
    KCGUIChanges::KSChange& change = m_Owner->GetChanges().Of(*m_GUI, m_Grabbed);
    const KCPoint2D<short> location = event->GetMouseLocation();
    const KURect<short> bounds = m_Grabbed->GetBounds();
    // The top left corner stays when resizing: with the left edge at 40, a mouse at x 25 gives
    // -15, which becomes a width of 1.
    if (m_Mode == eReposition)
        m_Grabbed->Move(location.x - m_GrabOffset.x, location.y - m_GrabOffset.y);
    else // what has no size can't be grabbed again
        m_Grabbed->Resize(std::max(1, location.x - bounds.left), std::max(1, location.y - bounds.top));
    // `ForgetControl` nulls the member if the control is deleted during the call above.
    if (m_Grabbed) change.now = m_Grabbed->GetDrawableRect();
    m_GUI->SetNeedToRedrawGUI();
}

void KCGUIEditorGUIMaker::ForgetControl(const KCGUIControl* control) {
    if (m_Grabbed == control) m_Grabbed = nullptr;
}

// ---- Its menu ----

void KCGUIEditorGUIMaker::ShowMenu(const std::vector<KCGUIControl*>& controls, KCEventData* event) {
    KCEditorMenu menu(1000);
    int first = 0;
    for (KCGUIControl* control : controls) AddControl(menu, *control, first += eActionsPerControl);
    menu.Add("New Control (Not Implemented)");
    menu.AddSeparator();
    menu.Add("Exit");
    const KCControlWalk remaining(*m_GUI, controls); // while the menu is open they may go
    const int action = Show(menu, event);
    if (action == -1) return;
    const size_t number = size_t(action / eActionsPerControl);
    if (number == 0) return Exit();
    // The chosen pointer may be stale by now, so it is merely compared with what the walk still
    // finds; without a match nothing happens.
    for (KCGUIControl* control : remaining)
        if (control == controls[number - 1]) return Do(action % eActionsPerControl, control);
}

void KCGUIEditorGUIMaker::Do(int action, KCGUIControl* control) {
    if (action == eRepositionAction || action == eResizeAction) {
        m_Mode = KEMode(action);
    } else if (action == eDelete) {
        // Noted first, while the control is still there to look up its record.
        m_Owner->GetChanges().Of(*m_GUI, control).isDeleted = true;
        m_GUI->DeleteControl(control, true);
    } else {
        if (short id; ChooseImage(id) && !control->IsGone() && !IsDone())
            SetControlImage(control, id, action,
                            action >= eFirstState && kStates[action - eFirstState].resizes);
    }
}

bool KCGUIEditorGUIMaker::ChooseImage(short& id) {
    FM::KCDialogCreationOptions options;
    options.m_FileTypes = {{"PNG files", "png", "PNG ", CreatorCode}};
    options.m_Flags = FM::eDialogUseFileTypes;
    options.m_Title = "Open";
    options.m_Prompt = "Please Select Image To Open:";
    options.m_StartFolder = m_ImageFolder;
    GetNativeView(m_GUI->GetPluginView(), options.m_ParentWindow);
    FM::KCDialogReply reply;
    if (FM::SelectFileSystemObjectDialog(options, reply) != eNoErr || !reply.m_Chosen ||
        !reply.m_Path.IsExist() || !m_GUI->GetAlg())
        return false;
    m_ImageFolder = reply.m_Path.GetParent();
    // The file's base name is the picture's number. The range is tested on the long, since 40000
    // would wrap to -25536 as a short; `id` is written even when the result is false.
    const long number = KUAtol(reply.m_Path.GetBase().c_str());
    id = short(number);
    return number >= 1 && number <= 32767;
}

void KCGUIEditorGUIMaker::SetControlImage(KCGUIControl* control, short id, int kind, bool resize) {
    KCBaseImage* image = GetImage(*control, kind);
    if (!image) return;
    KCGUIChanges::KSChange& change = m_Owner->GetChanges().Of(*m_GUI, control);
    const char* const type = kind == eForeground   ? "ForeGround"
                             : kind == eBackground ? "BackGround"
                                                   : kStates[kind - eFirstState].type;
    // The old number has to be read before `SetResID` replaces it.
    change.pictures.push_back({type, image->GetResID(), id});
    image->SetResID(id);
    // Asked after the new number is set. At top 10 and left 20, a size of 64 by 32 gives bottom 42
    // and right 84; without a positive size the control keeps its rectangle.
    const KCPoint2D<short> size = image->GetDefaultImageSize();
    if (resize && size.x > 0 && size.y > 0) {
        const KURect<short>& rect = control->GetDrawableRect();
        control->SetDrawableRect(
            KURect<short>(rect.top, rect.left, short(rect.top + size.y), short(rect.left + size.x)));
    }
    change.now = control->GetDrawableRect();
    m_GUI->SetNeedToRedrawGUI();
}

void KCGUIEditorGUIMaker::Exit() {
    KCGUIEditor::Exit();
    m_Owner->GetChanges().Store(*m_GUI);
}
