/*
 * Times one step of a knob in two ways: through KCParam_Base, and through the bare pow, log and
 * snprintf that lead to a similar text. Both loops get each new state from NextState, which counts
 * up to 1000 and then starts again at 0.
 */
#include "Params/ParamBase.h"
#include "Versus.h"
#include "support/AllocationCount.h"

#include <cmath>
#include <cstdio>

// What every step of a knob does: a state becomes a frequency and its text. The counter "allocations" stays
// 0.
namespace {

double NextState(double state) { return state < 1000 ? state + 1 : 0; }

void ShowState(benchmark::State& state) {
    KCParam_Base param;
    param.SetScaleLog(20, 20000, 0.1);
    param.SetDisplayFunc([](double, double realWorld, KCFixedStringBase& text) {
        text.append_double_with_precision(realWorld, 1) << " Hz";
    });
    // Read after the setup, so that only what the loop allocates is counted.
    const int before = allocationCount;
    for (auto _ : state) {
        param.SetStateAndUpdate(NextState(param.dState[eSetupA]), eSetupA);
        param.UpdateValueString(eSetupA);
        benchmark::DoNotOptimize(param);
    }
    state.counters["allocations"] = allocationCount - before;
}

void PrintState(benchmark::State& state) {
    double knob = 0;
    char text[128];
    for (auto _ : state) {
        knob = NextState(knob);
        // A logarithmic scale in 1000 steps: state 0 gives 20, 500 gives about 632.5 and 1000
        // gives 20000.
        const double value = 20 * std::pow(std::pow(1000, 0.001), knob);
        const double back = std::log(value / 20) / std::log(std::pow(1000, 0.001));
        benchmark::DoNotOptimize(back);
        std::snprintf(text, sizeof text, "%.1f Hz", std::round(value * 10) / 10);
        benchmark::DoNotOptimize(text);
    }
}

KELVO_BENCH("show a state", "ours", ShowState);
KELVO_BENCH("show a state", "snprintf", PrintState);

} // namespace
