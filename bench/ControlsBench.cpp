/*
 * Records the drawing of one modulated knob, with its image, rings and text, either unchanged or
 * with its level moving on before each pass. Knob sets up the control on top of ModulationCase,
 * and Draw clears the writer, lets the knob write itself and reports how often that allocated and
 * how many bytes it took. A long run through all levels comes first, so that the timed passes show
 * the steady state.
 */
#include "GUI/Controls/RotationKnobModRings.h"
#include "Versus.h"
#include "support/AllocationCount.h"
#include "support/ModulationCase.h"

#include "GUI/ControlBase/StaticText.h"

// Modulated knobs move all the time: each pass draws their pictures, rings and texts anew.
namespace {

struct Knob : ModulationCase {
    // The member `knob` below is initialised before this body runs, so it can be registered here.
    Knob() {
        gui->Register(knob, kLevel, {eRegisterMouseVertical, eRegisterGraph, eRegisterUser10});
        gui->Register(knob, kMode, {eRegisterUser1, eRegisterUser2, eRegisterUser3, eRegisterUser4});
        gui->Register(knob, kDepth, {eRegisterUser5, eRegisterUser6, eRegisterUser7, eRegisterUser8});
        auto* text = new KCStaticText(instance.container);
        text->SetDrawableRect({250, 100, 265, 200});
        // Needs the registrations made above, as it takes the first of them.
        knob.GetParamRegDataVec()[0].SetValueWin(text);
        knob.FinishCreate();
        SetGraph(kDepth, 100);
        Set(kBothWays, 500, 750);
    }

    CRotationKnobModRings& knob = Add<CRotationKnobModRings>(
        kLevel, {},
        R"(<Image ResID="300" SequenceSteps="101"/><Ring InnerRadius="40" Thickness="6" EndDegree="360"/>
           <DrawFilledRing><Thickness>4</Thickness><EndDegree>300</EndDegree></DrawFilledRing>)");
};

void Draw(benchmark::State& state, bool isTurned) {
    Knob panel;
    kvGS::KCGraphicStreamBinaryWriter writer;
    int pass = 0, allocations = 0;
    const auto draw = [&] {
        if (isTurned) {
            // Goes through the levels 1 to 1000 and then 0, so the knob differs from the pass
            // before.
            panel.SetState(Knob::kLevel, ++pass % 1001);
            panel.knob.UpdatePointer(0);
        }
        // Without this the stream would grow from pass to pass, and "bytes" would not be the size
        // of one drawing.
        writer.ClearStream();
        // Read right around the drawing, so that what changing the level allocates is left out.
        const int before = allocationCount;
        panel.knob.GetDrawInstructions(writer);
        allocations += allocationCount - before;
    };
    // 1,001 passes bring each level up once. The tally is then set back, so what a level needs the
    // first time is not reported.
    for (int i = 0; i < 1001; ++i) draw();
    allocations = 0;
    for (auto _ : state) draw();
    state.counters["allocations"] = allocations;
    state.counters["bytes"] = double(writer.GetStreamMemObj().GetPtrSize());
}

KELVO_BENCH("draw a knob with rings", "ours", [](benchmark::State& state) { Draw(state, false); });
KELVO_BENCH("draw a knob with rings", "while it turns", [](benchmark::State& state) { Draw(state, true); });

} // namespace
