/*
 * Converts between frame counts, time code text, samples and milliseconds. Subframes are
 * hundredths of a frame. Drop rates skip label numbers but no frames, so text is handled in
 * labels: KUUnDropFrames turns frames into labels before writing, and KUDropFrames turns them back
 * after reading. Results that could leave the range of int are clamped by ToInt.
 */
#include "DSP/TimeCode.h"

#include "Core/Convert.h"
#include "Core/FixedString.h"

#include <algorithm>
#include <cmath>

namespace kvKelvoV13_1_0_186 {

namespace {

// Of labels and of frames.
constexpr int kLabelsPerMinute = 1800;
constexpr int kLabelsPerTenMinutes = 18000;
// Nine of ten minutes skip two labels: 18000 - 9 * 2.
constexpr int kFramesPerTenMinutes = 17982;

bool DropsLabels(EKelvoFrameRate rate) { return rate == eFrameRate2997Drop || rate == eFrameRate30Drop; }

int LabelsPerSecond(EKelvoFrameRate rate) {
    return rate == eFrameRate24 ? 24 : rate == eFrameRate25 ? 25 : 30;
}

template <class T> int ToInt(T value) {
    return static_cast<int>(std::clamp(value, T{INT32_MIN}, T{INT32_MAX}));
}

KCFixedStringBase& AppendTwoDigits(KCFixedStringBase& text, int value) {
    if (value < 10) text << '0';
    return text << value;
}

} // namespace

int KUDropFrames(int labels) {
    const int tens = labels / kLabelsPerTenMinutes;
    // Label 1802, written 0:01:00;02, is frame 1800.
    return labels - 18 * tens - 2 * (labels % kLabelsPerTenMinutes / kLabelsPerMinute);
}

int KUUnDropFrames(int frames) {
    const int tens = frames / kFramesPerTenMinutes;
    const int rest = frames % kFramesPerTenMinutes;
    // The first minute has all 1800 frames, each later one 1798. Frame 1800 is thus in minute 1
    // and gets label 1802, and frame 3598 in minute 2 gets 3602.
    const int minutes = rest < kLabelsPerMinute ? 0 : 1 + (rest - kLabelsPerMinute) / (kLabelsPerMinute - 2);
    return ToInt(int64_t{frames} + 18 * tens + 2 * minutes);
}

float KUFrameRateToFloat(EKelvoFrameRate rate) {
    switch (rate) {
    case eFrameRate24: return 24;
    case eFrameRate25: return 25;
    case eFrameRate2997:
    case eFrameRate2997Drop: return 30 / 1.001f;
    case eFrameRate30:
    case eFrameRate30Drop: return 30;
    case eFrameRateNone: break;
    }
    return 0;
}

void KUFramesToSMPTEString(int frames, bool withSubFrames, KCFixedStringBase& text, EKelvoFrameRate rate) {
    frames = std::max(frames, 0);
    // Must be taken before the division below discards it.
    const int subFrames = frames % 100;
    if (withSubFrames) frames /= 100;
    if (DropsLabels(rate)) frames = KUUnDropFrames(frames);

    const int second = LabelsPerSecond(rate);
    const int hours = frames / (second * 3600);
    // Takes off one day at most: 25 hours show as 1, but 48 as 24.
    text << (hours >= 24 ? hours - 24 : hours) << ':';
    AppendTwoDigits(text, frames / (second * 60) % 60) << ':';
    AppendTwoDigits(text, frames / second % 60);
    if (DropsLabels(rate))
        text << ';';
    else if (rate >= eFrameRateNone && rate <= eFrameRate30)
        text << ':';
    AppendTwoDigits(text, frames % second);
    if (withSubFrames) AppendTwoDigits(text << '.', subFrames);
}

int KUSMPTEStringToFrames(const char* text, bool withSubFrames, EKelvoFrameRate rate) {
    const int second = LabelsPerSecond(rate);
    // In subframes, for hours, minutes, seconds, frames and subframes.
    const int weights[] = {second * 360'000, second * 6000, second * 100, 100, 1};
    constexpr const char* separators = ":;.";
    std::string_view rest = text;
    int64_t subFrames = 0;
    for (const int weight : weights) {
        // A run of separators counts as one. Without any field left, the minimum turns npos into
        // the remaining size.
        rest.remove_prefix(std::min(rest.find_first_not_of(separators), rest.size()));
        const std::string_view field = rest.substr(0, rest.find_first_of(separators));
        subFrames += int64_t{weight} * TextToNumber<int>(field);
        rest.remove_prefix(field.size());
    }
    // Only whole labels are converted; the subframe is put back. At a drop rate 0:01:00;02 is
    // 180200, label 1802, and becomes 180000.
    if (DropsLabels(rate)) subFrames = int64_t{KUDropFrames(ToInt(subFrames / 100))} * 100 + subFrames % 100;
    return ToInt(withSubFrames ? subFrames : subFrames / 100);
}

int KUSamplesToSubFrames(int64_t samples, double fps, double sampleRate) {
    return sampleRate == 0 ? 0 : ToInt(std::round(double(samples) * 100 * fps / sampleRate));
}

int KUSubFramesToSamples(int subFrames, double fps, double sampleRate) {
    // At 25 frames a second and 48000 Hz, 2500 subframes make 48000 samples.
    return subFrames < 0 || fps == 0 ? 0 : ToInt(std::round(subFrames * sampleRate / (fps * 100)));
}

// Cuts where the sample conversions round. 1000 ms at 25 frames a second make 2500.
int KUMilisecToSubFrames(double ms, double fps) { return ToInt(std::trunc(ms * 0.1 * fps)); }

} // namespace kvKelvoV13_1_0_186
