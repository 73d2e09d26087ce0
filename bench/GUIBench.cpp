/*
 * Times two jobs of a GUI: recording the drawing of 300 switches when one of them or all have to
 * be redrawn, and turning a knob when the undo step carries a megabyte of plug-in data. Panel and
 * Draw serve the first; a function passed in decides for each pass what is marked for redrawing.
 * Sampler, Knob and Step serve the second, with real presses and wheel notches sent through the
 * GUI. Packing the same megabyte alone is measured beside it for comparison.
 */
#include "GraphicStream/Writer.h"
#include "Params/ParamExtensions.h"
#include "Presets/PluginSpecific.h"
#include "Presets/PresetInfo.h"
#include "Versus.h"
#include "support/AllocationCount.h"
#include "support/ControlCase.h"
#include "support/InputGUI.h"
#include "support/XMLText.h"

#include <algorithm>
#include <random>

// A host asks for a picture up to a hundred times a second, and most of the time a single meter has moved.
namespace {

/// 300 switches, each with a picture for its state, and the state's name below.
struct Panel {
    Panel() {
        instance.Start();
        instance.plugin->SetParamValueString(0, KCFixedString<31>("Low cut"));
        // Top, left, bottom, right: 15 rows of 70 and 20 columns of 50 just fill it.
        gui.SetViewRect({0, 0, 1050, 1000});
        gui.EnableNoAlwaysDraw(true);
        // Parsed once; the image lists of all switches are read from it.
        const XML::CXMLElement pictures =
            XMLText::Element(R"(<X><Image ResID="1"/><Image ResID="2"/><Image ResID="3"/></X>)");
        for (int i = 0; i < 300; ++i) {
            const short x = short(i % 20 * 50), y = short(i / 20 * 70);
            KCParamRegistrationData state(instance.plugin.get(), 0, true,
                                          KCRegisterInfo(eRegisterMouseDown, ControlCase::kNoKeys));
            auto* images = new KCParamExtensionImage(instance.container);
            images->ReadFromXML(&pictures);
            state.SetSpecificData(images);
            // The control below takes the same rectangle. Switch 150 is in column 10 and row 7, so
            // it starts at 500 across and 490 down.
            state.SetImageRect({y, x, short(y + 40), short(x + 40)});
            auto* name = new KCStaticText(instance.container);
            name->SetDrawableRect({short(y + 45), x, short(y + 60), short(x + 40)});
            state.SetValueWin(name);
            switches.push_back(&gui.Add<PlainControl>("Switch", state.GetImageRect()));
            switches.back()->Register(state);
        }
    }

    // Declared before the GUI, which is built from it.
    TestInstance instance{"<Params>" + kSwitch + "</Params>"};
    InputGUI gui{instance};
    std::vector<KCGUIControl*> switches;
};

/// `changes(pass)`: which one changes; -1: all are drawn.
void Draw(benchmark::State& state, int (*changes)(int pass)) {
    Panel panel;
    kvGS::KCGraphicStreamBinaryWriter writer;
    int pass = 0;
    const auto draw = [&] {
        // Passes count from 1. A result that is not negative is an index into switches, so it has
        // to stay below 300.
        const int changed = changes(++pass);
        if (changed < 0)
            panel.gui.SetNeedToRedrawGUI();
        else
            panel.switches[size_t(changed)]->SetNeedToRedrawControl();
        // The stream holds just the current pass, so "bytes" below is the size of the last one.
        writer.ClearStream();
        panel.gui.GetDrawInstructions(writer);
    };
    // The first drawings may still set things up and let the stream grow; neither belongs in the
    // timing or in the count.
    for (int i = 0; i < 10; ++i) draw();
    const int before = allocationCount;
    for (auto _ : state) draw();
    state.counters["allocations"] = allocationCount - before;
    state.counters["bytes"] = double(writer.GetStreamMemObj().GetPtrSize());
}

KELVO_BENCH("draw 300 controls", "ours",
            [](benchmark::State& state) { Draw(state, [](int) { return 150; }); });
// Pass 1 marks switch 1, pass 300 switch 0, so one switch is marked anew in each pass.
KELVO_BENCH("draw 300 controls", "another changes each time",
            [](benchmark::State& state) { Draw(state, [](int pass) { return pass % 300; }); });
KELVO_BENCH("draw 300 controls", "everything",
            [](benchmark::State& state) { Draw(state, [](int) { return -1; }); });

/// A sampler brings a megabyte of its own data in each preset.
const std::vector<char> kSample = [] {
    // 1,048,576 bytes. The generator starts from its default seed, so the noise is the same in
    // each run, and it leaves a packer little to gain.
    std::vector<char> noise(1 << 20);
    std::generate(noise.begin(), noise.end(), std::minstd_rand());
    return noise;
}();
struct Sampler : TestPlugin {
    using TestPlugin::TestPlugin;
    // Puts the sample into whatever preset the plug-in saves, with the same format flags as the
    // packing measured alone at the end.
    int SaveToPresetSelf(Preset::CPresetInfo* preset, EPluginSetup setup) override {
        return preset->AddPluginSpecifcData(kSample.data(), kSample.size(), KCFixedString<63>("Sample"), 1,
                                            Preset::eCompressedBase64, setup, Preset::eKeepEndianity);
    }
};

struct Knob : InputGUI {
    using InputGUI::InputGUI;
    void AddUndoEventForSaveableSelectedControllers() override {
        // The qualified call goes straight to CStandardGUI_X, so an override in InputGUI is passed
        // by.
        CStandardGUI_X::AddUndoEventForSaveableSelectedControllers();
    }
    // A whole gesture. The press at 20, 20 has to lie on the knob, which covers 0 to 50 both ways.
    void Turn(short to) {
        Press(20, 20);
        Move(20, to);
        Release(20, to);
    }
};

/// Each press and each notch of the wheel is a step to undo, which has the plug-in's whole state.
void Step(benchmark::State& state, void (*act)(Knob&, int number)) {
    TestInstance instance("<Params>" + kSwitch + kGain + "</Params>");
    // The sampler takes the place of the instance's plug-in before Start, so that it is the one
    // being started.
    instance.plugin = std::make_unique<Sampler>(instance.info, instance.container);
    instance.Start();
    Knob knob(instance);
    // Parameter 1 is the gain, as the switch before it in the XML is 0.
    knob.Register(knob.Add("Gain", {0, 0, 50, 50}), 1, {eRegisterMouseVertical});
    knob.CreateUndoManager();
    int number = 0;
    for (auto _ : state) act(knob, ++number);
    // Shows how many steps the undo stack holds at the end.
    state.counters["steps"] = double(knob.GetUndoStackSize());
}

KELVO_BENCH("turn a sampler's knob", "ours", [](benchmark::State& state) {
    // Odd passes drag from 20 up to 10, even ones down to 30. The knob goes back and forth instead
    // of stopping at an end of its range, where nothing would change.
    Step(state, [](Knob& knob, int number) { knob.Turn(number % 2 ? 10 : 30); });
});
KELVO_BENCH("turn a sampler's knob", "by a notch of the wheel", [](benchmark::State& state) {
    // Opposite notches take turns for the same reason.
    Step(state, [](Knob& knob, int number) { knob.Wheel(20, 20, number % 2 ? 9 : -9); });
});
KELVO_BENCH("turn a sampler's knob", "its data packed for a file", [](benchmark::State& state) {
    for (auto _ : state)
        Preset::sPluginSpecific(kSample.data(), kSample.size(), KCFixedString<63>("Sample"), 1,
                                Preset::eCompressedBase64, Preset::eKeepEndianity);
});

} // namespace
