/*
 * Converts levels and times with closed formulas, except for the two gain stages, which share one
 * loop that splits a gain into a halved value and the number of halvings.
 */
#include "DSP/Conversions.h"

#include <cmath>

namespace kvKelvoV13_1_0_186 {

double dbToGain(double dB) { return std::pow(10.0, dB * 0.05); }
double dbToGainWithOff(double dB, double off) { return dB > off ? dbToGain(dB) : 0; }
double GainTodb(double gain) { return gain < 6.31e-8 ? -144 : 20 * std::log10(gain); }

namespace {

template <class Value, class Count, class IsTooHigh>
void HalveIntoRange(Value& value, Count& shift, IsTooHigh isTooHigh) {
    shift = 0;
    // Halving never brings infinity into range, so the loop wouldn't end.
    if (std::isinf(value)) return;
    for (; isTooHigh(value); ++shift) value /= 2;
    if (shift != 0) return;
    value /= 2;
    shift = 1;
}

} // namespace

void dbToGainStage(double* value, short* shift) {
    *value = dbToGain(*value);
    HalveIntoRange(*value, *shift, [](double gain) { return gain > 1; });
}

void gainToGainStage(float* value, int* shift) {
    // -1 counts as in range but 1 doesn't: -2 ends as -1 with shift 1, 2 as 0.5 with shift 2.
    HalveIntoRange(*value, *shift, [](float gain) { return std::abs(gain) >= 1 && gain != -1; });
}

double msToDspCoef(double ms, double rate) {
    constexpr double onceE = 0.36787944117;
    const double samples = ms * rate * 0.001;
    // 10 ms at 48000 Hz are 480 samples, which gives about 0.9979; its 480th power is 1/e.
    return samples <= 0 ? 0 : std::pow(onceE, 1 / samples);
}

int msToSamples(double ms, double rate) { return int(std::round(ms * rate * 0.001)); }

} // namespace kvKelvoV13_1_0_186
