#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/Writer.h"
#include "Versus.h"
#include "support/AllocationCount.h"

// A host asks for a picture up to a hundred times a second, and most of the time a single meter has moved.
namespace {

/// Draws what knobs have: a picture, a value and a label.
class Knob : public KCGUIControl {
public:
    using KCGUIControl::KCGUIControl;
    KCBaseControl* Clone() const override { return new Knob(*this); }
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override {
        writer.DrawPNGAtPosition(1000, {0, 0}, {});
        for (const char* text : {"-12.5", "Gain"}) {
            const kvGS::KCStGSFrameStructWriter window(writer, {0, 20, 10, 40}, 0);
            writer.Font("Arial", 10, {255, 255, 255, 255}, 1);
            writer.DrawTheText(text, 0, kvGS::eHCenter, kvGS::eVCenter);
        }
        return KCGUIControl::GetDrawInstructions(writer);
    }
};

/// `changes(pass)`: which knob is turned; -1: all are drawn.
void Draw(benchmark::State& state, int (*changes)(int pass)) {
    KTResContainerType* container = nullptr;
    CStandardGUI_X gui(container, "Primary");
    gui.SetViewRect({0, 0, 600, 800});
    gui.EnableNoAlwaysDraw(true);
    std::vector<Knob*> knobs;
    for (short i = 0; i < 300; ++i) {
        const auto top = short(i / 20 * 40), left = short(i % 20 * 40);
        knobs.push_back(new Knob(&gui));
        knobs.back()->SetDrawableRect({top, left, short(top + 20), short(left + 20)});
        gui.AddNewControl(knobs.back(), false);
    }
    kvGS::KCGraphicStreamBinaryWriter writer;
    int pass = 0;
    const auto draw = [&] {
        const int knob = changes(++pass);
        if (knob < 0)
            gui.SetNeedToRedrawGUI();
        else
            knobs[size_t(knob)]->SetNeedToRedrawControl();
        writer.ClearStream();
        gui.GetDrawInstructions(writer);
    };
    for (int i = 0; i < 10; ++i) draw();
    const int allocated = allocationCount;
    for (auto _ : state) draw();
    if (allocationCount != allocated) state.SkipWithError("a pass allocated");
    gui.Dispose();
}

KELVO_BENCH("300 controls", "ours", [](benchmark::State& state) { Draw(state, [](int) { return 150; }); });
KELVO_BENCH("300 controls", "another one changes each time",
            [](benchmark::State& state) { Draw(state, [](int pass) { return pass % 300; }); });
KELVO_BENCH("300 controls", "everything",
            [](benchmark::State& state) { Draw(state, [](int) { return -1; }); });

} // namespace
