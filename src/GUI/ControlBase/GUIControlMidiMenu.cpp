/*
 * Builds the menu with which the user ties a control to a MIDI event, and carries out the choice.
 * A control flag selects one of two paths: the automation control with this control's name, or the
 * controllers of its lead parameter. Both look up the target, fill the menu from its state, ask,
 * look the target up again and change it under the algorithm's lock. The second lookup is needed
 * because messages run while the menu is open, so the earlier pointer may no longer hold.
 */
#include "GUI/ControlBase/GUIControl.h"

#include "Algorithm/Algorithm.h"
#include "Automation/AutomationControl.h"
#include "Automation/MidiParamController.h"
#include "Core/Errors.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Input/EventMenu.h"
#include "PluginView/EventData.h"
#include "PluginView/Menus/Menu.h"

using namespace PluginViewManager;

namespace {

/// What the user may choose: the items' user data.
enum KECommand : intptr_t { eNothing = 0, eLearn = 2, eMomentary = 3, eClear = 4, eCancelLearn = 5 };

// An event type that isn't listed gives an empty text. Pitch bend is shown without its number.
std::string Describe(int eventType, int number) {
    switch (eventType) {
    case MidiEventType::eNoteOn: return "MIDI Note ID: " + std::to_string(number);
    case MidiEventType::eControlChange: return "MIDI Control ID: " + std::to_string(number);
    case MidiEventType::ePitchWheelChange: return "MIDI Pitch Bend";
    default: return {};
    }
}

/// The thread's messages run meanwhile.
KECommand Ask(const KCEventMenu& menu, const CStandardGUI_X& gui, KCEventData* event) {
    KCMenuItemInfo chosen;
    // Reverses the cast in AddToMidiMenu. A result other than 0 becomes eNothing, on which both
    // callers leave without a change.
    return menu.Ask(gui, event, chosen) == 0 ? KECommand(reinterpret_cast<intptr_t>(chosen.GetUserData()))
                                             : eNothing;
}

} // namespace

int KCGUIControl::AddItemToMenu(KSMenu* menu, KCMenuItemInfo& item) {
    // Thrown as an int, so the code that fills a menu needs no checks of its own;
    // DoControlPopupMenuSelf catches it.
    if (const int error = AddMenuItem(menu, item)) throw error;
    return eNoErr;
}

void KCGUIControl::AddToMidiMenu(KSMenu* menu, const std::string& title, unsigned flags, int64_t command) {
    KCMenuItemInfo item;
    item.title = title.c_str();
    item.flags = flags;
    // The command itself travels in the pointer. Titles and separators carry none.
    if (command != eNothing) item.SetUserData(reinterpret_cast<void*>(command));
    AddItemToMenu(menu, item);
}

void KCGUIControl::DoControlPopupMenuSelf(KCEventData* event) {
    const KCGUIEntryPoint entry(*GetGUI());
    try {
        if (GetControlFlag(eControlFlagCanAttachToRTMIDI))
            DoRTMidiControlPopupMenu(event);
        else
            DoAutomationPopupMenu(event);
    } catch (int) {
        // Without its menu the click does nothing.
    }
}

// ---- The event that moves the host's automation control of this name ----

void KCGUIControl::DoAutomationPopupMenu(KCEventData* event) {
    CStandardGUI_X& gui = *GetGUI();
    const KCFixedString<127> name = GetName();
    // Searches by name each time, so that it can be repeated after the menu; an algorithm that is
    // gone gives null.
    const auto find = [&]() -> KCAutomationControl* {
        return gui.GetAlg() ? gui.GetAlg()->GetAutomationControlByName(name.c_str()) : nullptr;
    };
    const KCAutomationControl* shown = find();
    if (!shown) return;

    const KCEventMenu menu{KCMenuCreationOptions()};
    // -1 stands for no assigned event; "Clear" below writes the same value.
    const bool isAssigned = shown->GetMIDIControlID() != -1;
    AddToMidiMenu(menu, name.c_str(), eItemDisabled);
    if (isAssigned)
        AddToMidiMenu(menu, Describe(shown->GetMIDIEventType(), shown->GetMIDIControlID()), eItemDisabled);
    AddToMidiMenu(menu, "", eItemSeparator);
    if (isAssigned)
        AddToMidiMenu(menu, "Clear", 0, eClear);
    else if (shown->GetMIDILearnMode())
        AddToMidiMenu(menu, "Cancel Learn", 0, eCancelLearn);
    else
        AddToMidiMenu(menu, "Learn", 0, eLearn);
    const KECommand command = Ask(menu, gui, event);
    if (command == eNothing) return;

    KCAutomationControl* control = find(); // all may be different now
    if (!control) return;
    // The algorithm exists here, or find would have returned null.
    const KCAlgorithmLocker lock(*gui.GetAlg());
    if ((control->GetMIDIControlID() != -1) != isAssigned) return; // it has learned its event meanwhile
    if (command == eClear) {
        control->SetMIDIControlID(-1);
        control->SetMIDIChannel(0);
    } else {
        // Only eLearn and eCancelLearn get here: the first switches learning on, the second off.
        control->SetMIDILearnMode(command == eLearn);
    }
    // Follows both branches, still under the lock, and passes on the values that the control holds
    // now.
    gui.GetAlg()->SyncronizeMidiGroup(control->GetMIDILearnMode(), control->GetMIDIGroup(),
                                      control->GetMIDIControlID(), control->GetMIDIChannel());
}

// ---- The events that move its lead parameter in real time ----

std::string KCGUIControl::GetMidiControlID(MidiParamController* midi) {
    // With several controllers only the first one is described.
    const std::vector<ControllerInfo> controllers = midi->GetControllerList(int(GetLeadParamID()));
    return controllers.empty() ? "" : Describe(controllers.front().m_Type, controllers.front().m_Number);
}

int KCGUIControl::SetRTMidiPopupMenu(KSMenu* menu, MidiParamController* midi, bool hasControllers) {
    const int param = int(GetLeadParamID());
    AddToMidiMenu(menu, GetName().c_str(), eItemDisabled);
    if (hasControllers) AddToMidiMenu(menu, GetMidiControlID(midi), eItemDisabled);
    AddToMidiMenu(menu, "", eItemSeparator);
    // Learning is tested first: while it runs, "Cancel Learn" is the only command, even if
    // controllers are assigned already.
    if (midi->IsLearning(param)) {
        AddToMidiMenu(menu, "Cancel Learn", 0, eCancelLearn);
        return eNoErr;
    }
    if (!hasControllers) {
        AddToMidiMenu(menu, "Learn", 0, eLearn);
        return eNoErr;
    }
    if (m_GUIControlClass == "Toggle" || m_GUIControlClass == "TempTouch") {
        const bool isLatching = midi->GetParam(param).GetIsLatching();
        // The tick means the opposite of latching: a parameter that doesn't latch is shown as
        // momentary.
        AddToMidiMenu(menu, "Momentary", isLatching ? 0U : unsigned{eItemChecked}, eMomentary);
        AddToMidiMenu(menu, "", eItemSeparator);
    }
    AddToMidiMenu(menu, "Clear", 0, eClear);
    return eNoErr;
}

void KCGUIControl::DoRTMidiControlPopupMenu(KCEventData* event) {
    CStandardGUI_X& gui = *GetGUI();
    const int param = int(GetLeadParamID());
    const auto find = [&] { return gui.GetAlg() ? gui.GetAlg()->GetMidiParamController() : nullptr; };
    MidiParamController* midi = find();
    if (!midi || param < 0) return;

    const KCEventMenu menu{KCMenuCreationOptions()};
    {
        // The lock ends with this block, before the menu opens; otherwise it would be held for as
        // long as the user takes to choose.
        const KCAlgorithmLocker lock(*gui.GetAlg()); // events move it on their own thread
        SetRTMidiPopupMenu(menu, midi, !midi->GetControllerList(param).empty());
    }
    const KECommand command = Ask(menu, gui, event);

    midi = find(); // all may be different now
    if (!midi || command == eNothing) return;
    {
        const KCAlgorithmLocker lock(*gui.GetAlg());
        switch (command) {
        case eLearn: midi->StartMidiLearn(param); break;
        // Flips the value that holds now, which may differ from the one the menu showed.
        case eMomentary: midi->GetParam(param).SetLatching(!midi->GetParam(param).GetIsLatching()); break;
        case eClear: midi->RemoveParamFromAllControlsExceptNotes(param); break;
        case eCancelLearn: midi->StopMidiLearn(); break;
        default: return;
        }
    }
    // Reached only after one of the four commands, and with the lock released.
    gui.GetAlg()->UpdateMidiParamSelf();
}
