#include "GUI/Toolbar/UndoButtons.h"

#include "GUI/Frame/StandardGUI.h"
#include "GUI/Input/EventMenu.h"
#include "PluginView/EventData.h"
#include "Presets/UndoAPI.h"
#include "XML/Element.h"

using namespace PluginViewManager;

unsigned short KCHistoryButton::GetUndoLevel() const {
    unsigned short level = 1;
    return Undo::API::GetUndoLevel(GetGUI()->GetUndoManagerRef(), level) == 0 ? level : 1;
}

// ---- The look ----

bool KCHistoryButton::NeedToRedrawControl() {
    return m_IsShownDisabled != IsDisabled() || X_CToolbarButton::NeedToRedrawControl();
}

int KCHistoryButton::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    m_IsShownDisabled = IsDisabled();
    return X_CToolbarButton::GetDrawInstructions(writer);
}

// ---- Clicks and the menu ----

KTBuffers* KCHistoryButton::MouseDownSelf(KCEventData* event, KURect<double>* limits, bool& hideCursor) {
    X_CToolbarButton::MouseDownSelf(event, limits, hideCursor);
    m_bMenuShownOnPress = false;
    if (m_bHistoryMenu) ShowHistoryMenu(event);
    return nullptr;
}

KTBuffers* KCHistoryButton::MouseUpSelf(KCEventData* event) {
    if (!m_bMenuShownOnPress) TakeSteps(1);
    return X_CToolbarButton::MouseUpSelf(event);
}

void KCHistoryButton::ShowHistoryMenu(KCEventData* event) {
    m_bMenuShownOnPress = true;
    if (GetUndoLevel() <= 1 || GetNumSteps() == 0) return;
    const KCEventMenu menu;
    bool isComplete = true;
    for (size_t index = GetNumSteps(); index > 0 && isComplete; --index)
        isComplete = menu.Add(GetStepName(index - 1).c_str()) == 0;
    KCMenuItemInfo chosen;
    if (isComplete) HandleHistoryMenuSelection(event, menu.Ask(*GetGUI(), event, chosen), chosen);
    X_CToolbarButton::MouseUpSelf(event);
}

void KCHistoryButton::HandleHistoryMenuSelection(KCEventData* event, int result,
                                                 const KCMenuItemInfo& chosen) {
    event->SetModalWindowOnMouseDownFlag(true);
    const int steps = chosen.GetIndex() + 1;
    if (result == 0 && steps >= 1 && size_t(steps) <= GetNumSteps())
        TakeSteps(static_cast<unsigned short>(steps));
}

// ---- Their stacks ----

bool X_CUndoButton::IsAvailable() const {
    Undo::KTUndoManagerType* const undo = GetGUI()->GetUndoManagerRef();
    const unsigned short level = GetUndoLevel();
    return (level > 0 && Undo::API::CanUndo(undo)) || (level == 1 && Undo::API::CanRedo(undo));
}
size_t X_CUndoButton::GetNumSteps() const {
    return Undo::API::GetUndoStackSize(GetGUI()->GetUndoManagerRef());
}
KCFixedString<255> X_CUndoButton::GetStepName(size_t index) const {
    KCFixedString<255> name;
    Undo::API::GetUndoCommandName(GetGUI()->GetUndoManagerRef(), index, name);
    return name;
}

bool X_CRedoButton::IsAvailable() const { return Undo::API::CanRedo(GetGUI()->GetUndoManagerRef()); }
size_t X_CRedoButton::GetNumSteps() const {
    return Undo::API::GetRedoStackSize(GetGUI()->GetUndoManagerRef());
}
KCFixedString<255> X_CRedoButton::GetStepName(size_t index) const {
    KCFixedString<255> name;
    Undo::API::GetRedoCommandName(GetGUI()->GetUndoManagerRef(), index, name);
    return name;
}

// ---- Their description ----

void KCHistoryButton::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    if (element->SubElement("HistoryMenu")) m_bHistoryMenu = true;
}

XML::CXMLElement* KCHistoryButton::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    if (m_bHistoryMenu) element->Add("HistoryMenu");
    return element;
}
