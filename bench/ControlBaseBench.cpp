/*
 * Times the search for the control under the mouse and the dragging of a knob, both on a panel of
 * 300 knobs with a text below each. FindHits asks all knobs about one point per pass, and the
 * caller supplies the test: the control's own IsPointInside, or a bare comparison of the same
 * rectangles. DragKnob sends moves through the GUI between one press and one release, and counts
 * allocations during the timed moves.
 */
#include "Versus.h"
#include "support/AllocationCount.h"
#include "support/ControlCase.h"
#include "support/InputGUI.h"

// What every move of the mouse does in a GUI with 300 controls. The counter "allocations" stays 0.
namespace {

/// Knobs with their values below them.
struct Panel {
    Panel() {
        instance.Start();
        for (int i = 0; i < 300; ++i) {
            // 20 columns, 50 apart, and 15 rows, 70 apart. Knob 127 is in column 7 and row 6, so
            // its rectangle (top, left, bottom, right) is 420, 350, 460, 390 and its text starts
            // at 465.
            const short x = short(i % 20 * 50), y = short(i / 20 * 70);
            auto& knob = gui.Add<PlainControl>("Knob", {y, x, short(y + 40), short(x + 40)});
            KCParamRegistrationData gain(instance.plugin.get(), 0, true,
                                         KCRegisterInfo(eRegisterMouseVertical, ControlCase::kNoKeys));
            auto* value = new KCStaticText(instance.container);
            value->SetDrawableRect({short(y + 45), x, short(y + 60), short(x + 40)});
            // The text joins the registration before the knob gets it. HitRectangles relies on
            // each registration having one.
            gain.SetValueWin(value);
            knob.Register(gain);
            knobs.push_back(&knob);
        }
    }

    // The order matters: the GUI is built from the instance, so the instance has to be declared
    // first.
    TestInstance instance{"<Params>" + kGain + "</Params>"};
    InputGUI gui{instance};
    std::vector<KCGUIControl*> knobs;
};

template <class IsHit> void FindHits(benchmark::State& state, IsHit isHit) {
    const Panel panel;
    short x = 0;
    for (auto _ : state) {
        // Steps of 7 reach each of the 1,000 columns before one repeats. The height 300 lies in
        // the row from 280 to 320, so some points hit a knob and others the gap between two.
        x = short((x + 7) % 1000);
        int hits = 0;
        for (KCGUIControl* knob : panel.knobs) hits += isHit(*knob, KCPoint2D<short>(x, 300));
        benchmark::DoNotOptimize(hits);
    }
}

void HitControls(benchmark::State& state) {
    FindHits(state,
             [](KCGUIControl& knob, KCPoint2D<short> point) { return knob.IsPointInside(point, nullptr); });
}

/// The same rectangles, and nothing around them.
void HitRectangles(benchmark::State& state) {
    FindHits(state, [](const KCGUIControl& knob, KCPoint2D<short> point) {
        // The knob itself is tried first, then the text and the image of each registration, and
        // the first hit ends the search.
        if (knob.GetDrawableRect().PointInRect(point)) return true;
        for (const KCParamRegistrationData& registration : knob.GetParamRegDataVec())
            if (registration.GetValueWin()->GetDrawableRect().PointInRect(point) ||
                registration.GetImageRect().PointInRect(point))
                return true;
        return false;
    });
}

void DragKnob(benchmark::State& state) {
    Panel panel;
    // Hits knob 82, which covers 100 to 140 across and 280 to 320 down. The moves below need this
    // press to be a drag.
    panel.gui.Press(120, 300);
    short y = 0;
    const auto move = [&] {
        // The pointer wanders between 200 and 399 and never stays where it was, so each move is a
        // real one.
        y = short((y + 7) % 200);
        panel.gui.Move(120, short(200 + y));
        panel.instance.plugin->updated.clear();
        panel.instance.plugin->notified.clear();
        panel.instance.host.Forget();
    };
    // The first moves may still allocate; they are done before the count is taken.
    for (int i = 0; i < 100; ++i) move();
    const int before = allocationCount;
    for (auto _ : state) move();
    state.counters["allocations"] = allocationCount - before;
    // The release comes after the counter has been read, so its allocations do not count.
    panel.gui.Release(120, 300);
}

KELVO_BENCH("find what is under the mouse", "ours", HitControls);
KELVO_BENCH("find what is under the mouse", "rectangles alone", HitRectangles);
KELVO_BENCH("drag a knob", "ours", DragKnob);

} // namespace
