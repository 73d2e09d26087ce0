#include "Shows.h"

#include <Automation/AutomationControl.h>

#include <cstdio>

/// The host's automation moves a control, then a MIDI knob that the user has taught to it.
void ShowAutomation(cALGORITHM& plugin) {
    const int index = plugin.GetAutomationControlIndexByName("Mid Gain");
    KCAutomationControl* control = plugin.GetAutomationControl(unsigned(index));
    if (!control) return;
    std::printf("\nOne of its %zu automation controls\n", plugin.GetNumAutomationControllers());
    plugin.SetControllerValue(unsigned(index), 250);
    ShowGains(plugin, "automated by the host");

    const auto turnKnob = [&plugin](unsigned char value) {
        const unsigned char data[4] = {0, 21, value, 0};
        kvMIDI::KelvoMidiEvent event(0, 0, kvMIDI::KelvoMidiEvent::eControlChange, 3, data, nullptr);
        plugin.MidiProcessInput(event);
    };
    control->SetMIDIControlID(-1);   // a preset may have one for it
    control->SetMIDILearnMode(true); // as the control's menu does it, after "Clear"
    turnKnob(0);
    std::printf("  learned the MIDI controller %d\n", control->GetMIDIControlID());
    turnKnob(64);
    ShowGains(plugin, "turned by MIDI");
}
