#pragma once

// Decibels, gains, milliseconds and samples.

#include "Export.h"

namespace kvKelvoV13_1_0_186 {

KELVO_API double dbToGain(double dB);
/// 0 unless the level lies above `off`.
KELVO_API double dbToGainWithOff(double dB, double off);
/// -144 for everything below that.
KELVO_API double GainTodb(double gain);
/// Halve a gain until it fits below 1, at least once, and count how often. An infinite gain stays, shift 0.
KELVO_API void dbToGainStage(double* value, short* shift);
KELVO_API void gainToGainStage(float* value, int* shift);

/// The one-pole coefficient that covers 1 - 1/e of a step in this time; 0: at once.
KELVO_API double msToDspCoef(double ms, double rate);
KELVO_API int msToSamples(double ms, double rate);

} // namespace kvKelvoV13_1_0_186
