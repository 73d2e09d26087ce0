#include "DSP/OnTheFlySRC.h"

#include "Algorithm/SoundBuffer.h"
#include "support/AllocationCount.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

using KPAPI_PROCESS_MEMORY::KelvoSoundBuf;

[[maybe_unused]] std::vector<float> Sine(double frequency, double rate, int samples) {
    std::vector<float> sine(static_cast<size_t>(samples));
    for (size_t i = 0; i < sine.size(); ++i)
        sine[i] = static_cast<float>(
            0.9 * std::sin(2 * std::numbers::pi * frequency * static_cast<double>(i) / rate));
    return sine;
}

/// Power of a sine against that of everything else but a constant, in dB, in the middle half of a sound.
template <class T> double SignalToNoise(const std::vector<T>& sound, double frequency, double rate) {
    const size_t first = sound.size() / 4, count = sound.size() / 2;
    const double w = 2 * std::numbers::pi * frequency / rate;
    // Whole periods make sine, cosine and constant independent of each other.
    const auto periods = std::floor(static_cast<double>(count) * frequency / rate);
    const auto used = static_cast<size_t>(std::lround(periods * rate / frequency));
    double sines = 0, cosines = 0, sum = 0, power = 0;
    for (size_t i = first; i < first + used; ++i) {
        const double x = sound[i], t = w * static_cast<double>(i);
        sines += x * std::sin(t);
        cosines += x * std::cos(t);
        sum += x;
        power += x * x;
    }
    const auto n = static_cast<double>(used);
    const double signal = 2 * (sines * sines + cosines * cosines) / n;
    return 10 * std::log10(signal / (power - signal - sum * sum / n));
}

struct CallersBuffers {
    std::vector<double> table, window;
    std::vector<float> ring = std::vector<float>(4096);
    explicit CallersBuffers(size_t half) : table((half + 1) * 1000), window(half + 1) {}
};

std::vector<float> Convert(const std::vector<float>& in, int inRate, int outRate, int flags = 0,
                           int* offset = nullptr, CallersBuffers* buffers = nullptr) {
    const int n = static_cast<int>(in.size());
    std::vector<float> out(static_cast<size_t>(SampleRateConvertLength(n, inRate, outRate, flags)));
    EXPECT_EQ(RateConvertFIR(in.data(), out.data(), n, inRate, outRate, flags, offset,
                             buffers ? buffers->table.data() : nullptr,
                             buffers ? buffers->window.data() : nullptr,
                             buffers ? buffers->ring.data() : nullptr),
              0);
    return out;
}

TEST(OnTheFlySRC, LengthsFollowTheRates) {
    const struct {
        int inRate, outRate, flags, latency, convert, unconvert;
    } cases[] = {
        {44100, 48000, 0, 232, 1243, 777}, {48000, 48000, 0, 66, 1000, 1000},
        {48000, 44100, 1, 345, 1149, 839}, {96000, 48000, 0, 176, 617, 1766},
        {44100, 48000, 3, 108, 1161, 853}, {0, 48000, 0, 0, 0, 0},
        {44100, -1, 0, 0, 0, 0},
    };
    for (const auto& [inRate, outRate, flags, latency, convert, unconvert] : cases) {
        const KCOnTheFlySRC converter(inRate, outRate, flags);
        EXPECT_EQ(converter.GetError(), inRate > 0 && outRate > 0 ? 0 : eOutOfRangeNumber);
        EXPECT_EQ(converter.GetOutputLatency(), latency) << inRate << " " << outRate;
        EXPECT_EQ(converter.RateConvertLength(1000), convert) << inRate << " " << outRate;
        EXPECT_EQ(converter.RateUnConvertLength(1000), unconvert) << inRate << " " << outRate;
    }
}

TEST(OnTheFlySRC, ConvertsKnownSignals) {
    int offset;
    const auto ones = Convert(std::vector<float>(1000, 1), 44100, 48000, 0, &offset);
    EXPECT_EQ(offset, 79);
    ASSERT_EQ(ones.size(), 1243);
    EXPECT_NEAR(ones[600], 0.999795, 2e-6);
    EXPECT_NEAR(ones[601], 0.999903, 2e-6);

    std::vector<float> impulse(1000);
    impulse[500] = 1;
    const auto response = Convert(impulse, 44100, 48000);
    EXPECT_NEAR(response[623], 0.491804, 2e-6);
    EXPECT_NEAR(response[624], 0.831751, 2e-6);
    EXPECT_NEAR(response[625], -0.127471, 2e-6);
}

} // namespace
