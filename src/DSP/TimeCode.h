#pragma once

// SMPTE time code, as in "1:02:03:04". Sub-frames are hundredths of a frame.

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

class KCFixedStringBase;

enum EKelvoFrameRate : int {
    eFrameRateNone = 0,
    eFrameRate24 = 1,
    eFrameRate25 = 2,
    eFrameRate2997 = 3,
    eFrameRate2997Drop = 4,
    eFrameRate30 = 5,
    eFrameRate30Drop = 6,
};

/// Drop-frame time code skips two labels at the start of every minute, but not of every tenth: from labels,
/// counted at 30 a second, to frames, and back.
KELVO_API int KUDropFrames(int labels);
KELVO_API int KUUnDropFrames(int frames);

/// Frames a second; 0 for no rate.
KELVO_API float KUFrameRateToFloat(EKelvoFrameRate rate);

/// Appends to the text. The frames are sub-frames when these are asked for; a negative count shows as 0.
KELVO_API void KUFramesToSMPTEString(int frames, bool withSubFrames, KCFixedStringBase& text,
                                     EKelvoFrameRate rate);
/// A field that is missing counts as 0.
KELVO_API int KUSMPTEStringToFrames(const char* text, bool withSubFrames, EKelvoFrameRate rate);

/// Rounded; 0 when a rate is 0.
KELVO_API int KUSamplesToSubFrames(int64_t samples, double fps, double sampleRate);
/// And for a negative count.
KELVO_API int KUSubFramesToSamples(int subFrames, double fps, double sampleRate);
KELVO_API int KUMilisecToSubFrames(double ms, double fps);

} // namespace kvKelvoV13_1_0_186
