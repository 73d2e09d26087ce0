/*
 * Times two things that reach a plug-in from outside, a new automation value for one control and a
 * MIDI event that no control listens to, each with 2,000 and with 20 controls. Automated builds
 * the plug-in from generated XML, with one parameter for each control. The value goes in through
 * SetControllerValue and the event through MidiProcessInput. HearMidi also reports the allocations
 * made during its timed loop.
 */
#include "Automation/AutomationControl.h"
#include "Automation/AutomationManager.h"
#include "Versus.h"
#include "support/AllocationCount.h"
#include "support/TestPlugin.h"

// A host automates one of 2,000 controls, beside a plug-in that has only 20. The counter "allocations" stays
// 0.
namespace {

struct Automated {
    explicit Automated(int numControls) {
        std::string params = "<Params>", controls = "<GUITree version='4'><Control_List>";
        for (int i = 0; i < numControls; ++i) {
            const std::string name = "P" + std::to_string(i);
            // Parameter and control share a name such as "P7", and the control's list refers to
            // its parameter by it.
            params += "<Parameter Name='" + name +
                      "'><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum>"
                      "<Resolution>0.1</Resolution></Scale></Parameter>";
            controls += "<cCONTROLLER Name='" + name +
                        "'><Flags><Automatable/><CanAttachToMIDI/></Flags>"
                        "<ParameterList><Param Name='" +
                        name + "' LeadParam='true'/></ParameterList></cCONTROLLER>";
        }
        instance = std::make_unique<TestInstance>(params + "</Params>");
        // The controls are written into the bundle before Start, which comes next.
        instance->bundle.Write("GUIXML/1000.xml", controls + "</Control_List></GUITree>");
        instance->Start(numControls);
        for (int i = 0; i < numControls; ++i) instance->plugin->SetAutomationRefCons(i, 1, i);
    }
    std::unique_ptr<TestInstance> instance;
};

template <int NumControls> void AutomateValue(benchmark::State& state) {
    const Automated automated(NumControls);
    TestInstance& instance = *automated.instance;
    double value = 0;
    const auto automate = [&] {
        // Runs from 1 to 901 and begins again at 1, so two passes in a row never set the same
        // value.
        value = value > 900 ? 1 : value + 1;
        instance.plugin->SetControllerValue(7, value);
        // What the test plug-in and the host have noted is dropped in each pass, or it would pile
        // up with the number of passes.
        instance.plugin->updated.clear();
        instance.host.Forget();
    };
    // Work that is done just the first few times is over before the timing starts.
    for (int i = 0; i < 100; ++i) automate();
    for (auto _ : state) automate();
}

template <int NumControls> void HearMidi(benchmark::State& state) {
    const Automated automated(NumControls);
    for (int i = 0; i < NumControls; ++i) {
        KCAutomationControl* control = automated.instance->plugin->GetAutomationControl(unsigned(i));
        control->SetMIDIEventType(kvMIDI::KelvoMidiEvent::eControlChange);
        // The controls use the controller numbers 0 to 99. Among 2,000, twenty share each number;
        // among 20, each has its own.
        control->SetMIDIControlID(i % 100);
    }
    // Controller 101 with the value 64. No control was given a number above 99, so the event
    // matches none.
    const unsigned char data[4] = {0, 101, 64, 0};
    kvMIDI::KelvoMidiEvent event(0, 0, kvMIDI::KelvoMidiEvent::eControlChange, 3, data, nullptr);
    const int before = allocationCount;
    for (auto _ : state) automated.instance->plugin->MidiProcessInput(event);
    // This is the sum over all passes, not an average, so even a single allocation shows.
    state.counters["allocations"] = allocationCount - before;
}

KELVO_BENCH("automate a control among 2,000", "ours", AutomateValue<2000>);
KELVO_BENCH("automate a control among 2,000", "among 20", AutomateValue<20>);
KELVO_BENCH("a MIDI event that moves nothing", "ours", HearMidi<2000>);
KELVO_BENCH("a MIDI event that moves nothing", "with 20 controls", HearMidi<20>);

} // namespace
