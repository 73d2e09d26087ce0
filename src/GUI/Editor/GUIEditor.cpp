/*
 * Gives the GUI editors what they share: finding the control under the mouse, building and showing
 * menus, and keeping track of clicked controls with a label for them. A KCEditorMenu owns its menu
 * until it is attached to another one. Showing a menu gives the chosen item's action or -1; the
 * plug-in or the editor may be gone by then, so callers have to check the result before they go
 * on.
 */
#include "GUI/Editor/GUIEditor.h"

#include "GUI/ControlBase/GUIControl.h"
#include "GUI/ControlBase/StaticText.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"
#include "PluginView/Keys.h"
#include "PluginView/Menus/Menu.h"

#include <algorithm>

using namespace PluginViewManager;

KCGUIEditor::~KCGUIEditor() = default;

// The first match in index order wins; hidden controls and those without a selection are passed
// over.
KCGUIControl* KCGUIEditor::FindControl(KCEventData* event) const {
    for (size_t i = 0; i < m_GUI->GetNumGUIControllers(); ++i) {
        KCGUIControl* control = m_GUI->GetControlPtrByIndex(i);
        if (control && !control->IsHidden(true) && control->GetMaxSelection() > 0 &&
            control->IsInside(event->GetMouseLocation()))
            return control;
    }
    return nullptr;
}

int KCGUIEditor::Show(KCEditorMenu& menu, KCEventData* event) const {
    const int chosen = menu.Show(*m_GUI, event);
    // The editor may have ended while the menu was open; the choice then no longer counts.
    return m_IsDone ? -1 : chosen;
}

bool IsEditMenuGesture(const KCEventData* event) {
    const bool* modifiers = event->GetKeyModifiers();
    return modifiers[eModifierShift] && modifiers[eModifierWin] && !modifiers[eModifierAlt];
}

// ---- Menus ----

KCEditorMenu::KCEditorMenu(short id) : m_ID(id) { CreatePopupMenu(KCMenuCreationOptions(14), m_Menu); }
KCEditorMenu::~KCEditorMenu() {
    if (m_Menu) DisposeMenu(m_Menu);
}

void KCEditorMenu::Add(const char* title, int action, unsigned flags) {
    KCMenuItemInfo item;
    item.title = title;
    item.menuID = m_ID;
    item.flags = flags;
    // Show reads the number back from the pointer. An action of -1 would look like no choice.
    item.SetUserData(reinterpret_cast<void*>(intptr_t{action}));
    AddMenuItem(m_Menu, item);
}

void KCEditorMenu::AddWithID(const char* title, short id) {
    KCMenuItemInfo item;
    item.title = title;
    item.menuID = id;
    item.SetUserData(nullptr);
    AddMenuItem(m_Menu, item);
}

void KCEditorMenu::Add(const char* title, KCEditorMenu& subMenu, unsigned flags) {
    KCMenuItemInfo item;
    item.title = title;
    item.menuID = m_ID;
    item.flags = flags;
    // Once attached, the submenu belongs to its parent; if that fails, its own destructor disposes
    // of it.
    if (AddSubMenu(m_Menu, item, subMenu.m_Menu) == 0) subMenu.Release();
}

int KCEditorMenu::Show(KSMenu* menu, CStandardGUI_X& gui, KCEventData* event, KCFixedStringBase* title) {
    KCPopupActivateInfo where;
    where.menu = menu;
    where.view = gui.GetPluginView();
    where.location = event->GetMouseLocation();
    where.offset = event->GetParentWindowOffset();
    where.scale = event->GetEventScalingFactor();
    KCMenuItemInfo chosen;
    const int result = ActivatePopup(where, chosen);
    if (result && result != eUserCanceled) return -1;
    // Set after a cancel too, but not when the popup failed.
    event->SetModalWindowOnMouseDownFlag(true);
    if (result || !gui.GetAlg()) return -1; // the host may have removed the plug-in meanwhile
    if (title) *title = chosen.title;
    return int(reinterpret_cast<intptr_t>(chosen.GetUserData()));
}

// ---- Clicked controls ----

bool KCClickedControls::Has(const KCGUIControl* control) const {
    // Null is ruled out first, as forgotten controls leave null entries behind.
    return control && std::ranges::find(m_Entries, control, &KSEntry::control) != m_Entries.end();
}

void KCClickedControls::Clear() {
    m_Entries.clear();
    m_Label.reset();
}

void KCClickedControls::ForgetControl(const KCGUIControl* control) {
    for (KSEntry& entry : m_Entries)
        if (entry.control == control) entry.control = nullptr;
}

void KCClickedControls::PlaceLabel(KCGUIControl* control, const char* text, KCPoint2D<short> size,
                                   KCPoint2D<short> room) {
    const KURect<short>& gui = m_GUI.GetDrawableRect();
    int x = 100, y = 100;
    if (control) {
        const KURect<short>& rect = control->GetDrawableRect();
        // Pulls the label back so that room fits: with a right edge of 800, a room of 300 and a
        // control at 700, x is 500. It doesn't go below 0.
        x = std::max(0, std::min<int>(rect.left, gui.right - room.x));
        y = std::max(0, std::min<int>(rect.top, gui.bottom - room.y));
    }
    m_Label = std::make_shared<KCStaticText>(m_GUI.ResourceContainer());
    m_Label->SetDrawableRect(KURect<short>(short(y), short(x), short(y + size.y), short(x + size.x)));
    m_Label->SetText(text);
    m_GUI.SetNeedToRedrawGUI();
}
