#include "DSP/OnTheFlySRC.h"

#include "DSP/SoundBuffer.h"
#include "support/SignalToNoise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <malloc.h>
#include <vector>

namespace {

/// Exactly as long as they have to be, so that the address sanitizer sees each step beyond.
struct CallersBuffers {
    explicit CallersBuffers(size_t half) : table((half + 1) * 1000), window(half + 1) {}
    std::vector<double> table, window;
    std::vector<float> ring = std::vector<float>(4096);

    int Init(KCOnTheFlySRC& converter, int inRate, int outRate, int channels) {
        return converter.InitPreallocated(inRate, outRate, 0, channels, table.data(), window.data(),
                                          ring.data());
    }
};

std::vector<float> Noise(size_t samples) {
    std::vector<float> noise(samples);
    for (float& sample : noise) sample = static_cast<float>(std::rand()) / (RAND_MAX / 2.0F) - 1;
    return noise;
}

/// Pushes interleaved frames and returns those that come out.
std::vector<float> Stream(KCOnTheFlySRC& converter, const std::vector<float>& in, size_t channels) {
    std::vector<float> out;
    int wait = 0;
    for (size_t i = 0; i < in.size(); i += channels, --wait)
        for (converter.ReadSample(&in[i]); wait == 0;) {
            out.resize(out.size() + channels);
            converter.OutSample(wait, &*out.end() - channels);
        }
    return out;
}

std::vector<float> Convert(const std::vector<float>& in, int inRate, int outRate, int* offset = nullptr) {
    const int n = static_cast<int>(in.size());
    std::vector<float> out(static_cast<size_t>(SampleRateConvertLength(n, inRate, outRate, 0)));
    EXPECT_EQ(RateConvertFIR(in.data(), out.data(), n, inRate, outRate, 0, offset, nullptr, nullptr, nullptr),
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
        EXPECT_EQ(converter.GetError(), latency != 0 ? 0 : eOutOfRangeNumber);
        EXPECT_EQ(converter.GetOutputLatency(), latency) << inRate << " " << outRate;
        EXPECT_EQ(converter.RateConvertLength(1000), convert) << inRate << " " << outRate;
        EXPECT_EQ(converter.RateUnConvertLength(1000), unconvert) << inRate << " " << outRate;
    }
}

TEST(OnTheFlySRC, ConvertsWholeBuffers) {
    int offset;
    const auto ones = Convert(std::vector<float>(1000, 1), 44100, 48000, &offset);
    EXPECT_EQ(offset, 79);
    EXPECT_NEAR(ones[600], 0.999795, 2e-6);
    EXPECT_NEAR(ones[601], 0.999903, 2e-6);

    std::vector<float> impulse(1000);
    impulse[500] = 1;
    const auto response = Convert(impulse, 44100, 48000);
    EXPECT_NEAR(response[623], 0.491804, 2e-6);
    EXPECT_NEAR(response[624], 0.831751, 2e-6);
    EXPECT_NEAR(response[625], -0.127471, 2e-6);

    const std::vector<float> few{0.5, -1, 0.25};
    EXPECT_EQ(Convert(few, 48000, 48000, &offset), few);
    EXPECT_EQ(offset, 0);

    // The guard band would leave nothing of so low a rate.
    EXPECT_NEAR(Convert(std::vector<float>(1000, 1), 2000, 1500)[400], 1, 0.01);
}

TEST(OnTheFlySRC, KeepsItsQuality) {
    const int rates[][2] = {{44100, 48000}, {48000, 44100}, {96000, 48000}};
    for (const auto& [inRate, outRate] : rates)
        for (const int frequency : {997, 15000}) {
            const auto sound = Convert(Sine(frequency, inRate, 1.1), inRate, outRate);
            const std::span second = std::span(sound).subspan(2000, static_cast<size_t>(outRate));
            EXPECT_GT(SignalToNoise(second, frequency), 58) << inRate << " " << outRate << " " << frequency;
        }
}

TEST(OnTheFlySRC, ChannelsAndBuffersMakeNoDifference) {
    for (size_t channels = 1; channels <= 8; ++channels) {
        const std::vector<float> in = Noise(2000 * channels);
        KCOnTheFlySRC own(44100, 48000, 0, static_cast<int>(channels)), callers;
        CallersBuffers buffers(55);
        const size_t before = mallinfo2().uordblks;
        const int error = buffers.Init(callers, 44100, 48000, static_cast<int>(channels));
        EXPECT_EQ(mallinfo2().uordblks, before);
        EXPECT_EQ(error, 0);

        const std::vector<float> out = Stream(own, in, channels);
        EXPECT_EQ(Stream(callers, in, channels), out) << channels;
        for (size_t c = 0; c < channels; ++c) {
            std::vector<float> mono;
            for (size_t i = c; i < in.size(); i += channels) mono.push_back(in[i]);
            KCOnTheFlySRC converter(44100, 48000, 0, 1);
            mono = Stream(converter, mono, 1);
            ASSERT_EQ(mono.size() * channels, out.size());
            for (size_t i = 0; i < mono.size(); ++i) ASSERT_NEAR(out[i * channels + c], mono[i], 1e-6);
        }
    }
}

TEST(OnTheFlySRC, CopiesStreamOnAndDesignsStartAnew) {
    const std::vector<float> in = Noise(1000), more = Noise(1000);
    CallersBuffers buffers(55);
    KCOnTheFlySRC first;
    buffers.Init(first, 44100, 48000, 1);
    const std::vector<float> start = Stream(first, in, 1);
    KCOnTheFlySRC second(first);
    EXPECT_EQ(Stream(second, more, 1), Stream(first, more, 1));

    EXPECT_EQ(second.Init(44100, 48000, 0, 1), 0);
    EXPECT_EQ(Stream(second, in, 1), start);
    EXPECT_EQ(second.Init(48000, 44100, 0, 1), 0);
    EXPECT_NE(Stream(second, in, 1), start);
    EXPECT_EQ(first.Init(44100, 48000, 0, 1), 0); // leaves the caller's buffers
    buffers = CallersBuffers(0);
    EXPECT_EQ(Stream(first, in, 1), start);
}

TEST(OnTheFlySRC, TheOutputGridFollowsThePosition) {
    // Frame 100 at 44100 Hz lies at 108.84 at 48000 Hz; the next output frame is 0.144 input frames away.
    KCOnTheFlySRC converter(44100, 48000, 0, 1);
    EXPECT_EQ(converter.InitGridState(100), 0);
    // At a half rate only every second frame has one.
    converter.Init(96000, 48000, 0, 1);
    EXPECT_EQ(converter.InitGridState(100), 0);
    EXPECT_EQ(converter.InitGridState(101), 1);

    KCOnTheFlySRCInt whole(44100, 48000, 0, 1);
    EXPECT_EQ(whole.InitGridState(100), 37200);
    EXPECT_EQ(KCOnTheFlySRCInt(96000, 48000, 0, 1).InitGridState(101), -48000);
}

TEST(OnTheFlySRC, RefusesWhatItCannotDo) {
    CallersBuffers buffers(2500);
    double* const table = buffers.table.data();
    double* const window = buffers.window.data();
    float* const ring = buffers.ring.data();
    const struct {
        int inRate, channels;
        double *table, *window;
        float* ring;
        int error;
    } cases[] = {
        {44100, 1, table, window, ring, 0},
        {44100, 1, nullptr, window, ring, eMemNullPointer},
        {44100, 1, table, nullptr, ring, eMemNullPointer},
        {44100, 1, table, window, nullptr, eMemNullPointer},
        {0, 1, table, window, ring, eOutOfRangeNumber},
        {44100, 0, table, window, ring, eOutOfRangeNumber},
        {44100, 9, table, window, ring, eOutOfRangeNumber},
        {48000 * 19, 1, table, window, ring, 0},
        {48000 * 19, 4, table, window, ring, eMemOutOfMemory}, // more frames than the ring holds
        {48000 * 48, 1, table, window, ring, eMemOutOfMemory},
    };
    for (const auto& c : cases) {
        KCOnTheFlySRC converter;
        EXPECT_EQ(converter.GetError(), eSomeThingNotInitailzed);
        EXPECT_EQ(converter.InitPreallocated(c.inRate, 48000, 0, c.channels, c.table, c.window, c.ring),
                  c.error);
        EXPECT_EQ(converter.GetError(), c.error);
        if (c.error == eOutOfRangeNumber) {
            EXPECT_EQ(converter.Init(c.inRate, 48000, 0, c.channels), c.error);
        }
        if (c.error != 0) {
            EXPECT_EQ(converter.Init(44100, 48000, 0, 1), 0);
            EXPECT_TRUE(converter.IsValid());
        }
    }
    EXPECT_EQ(KCOnTheFlySRC(1, INT32_MAX, 0, 8).GetError(), eMemOutOfMemory);
}

// ---- 16 bits ----

/// Runs a converter over interleaved sound.
struct Int16Case {
    explicit Int16Case(int inRate, int outRate = 24000, int channels = 1) {
        converter.Init(inRate, outRate, 0, channels);
    }
    bool Convert(const std::vector<float>& in) {
        made = 0;
        return converter.ProcessBufferStreamFromFloat(in.data(), static_cast<int>(in.size()), ring.data(),
                                                      end, static_cast<int>(ring.size()) - 1, &made) != 0;
    }
    void ConvertFast(const std::vector<float>& in) {
        made = 0;
        const int channels = converter.GetNumOfInternalChannels();
        std::vector<KPAPI_PROCESS_MEMORY::KelvoSoundBuf> buffers(static_cast<size_t>(channels));
        for (size_t c = 0; c < buffers.size(); ++c)
            buffers[c] = {const_cast<float*>(in.data()) + c, channels};
        converter.ProcessBufferStreamToInt16Fast(buffers.data(), static_cast<int>(in.size()) / channels,
                                                 ring.data(), end, static_cast<int>(ring.size()) - 1, &made,
                                                 peak);
    }
    int16_t Last() const { return ring[(static_cast<size_t>(end) - 1) % ring.size()]; }

    KCOnTheFlySRCInt converter;
    std::vector<int16_t> ring = std::vector<int16_t>(1 << 18);
    int end = 0, made = 0;
    double peak = -1;
};

TEST(OnTheFlySRCInt, ConstantsComeOutExactly) {
    const struct {
        float level;
        int16_t sample;
        bool isAudible;
    } cases[] = {
        {0, 0, false},      {63.5F / 32768, 63, false}, {64.5F / 32768, 64, true}, {-1.5F / 32768, -1, true},
        {0.5, 16384, true}, {1.5, 32767, true},         {-1.5, -32768, true},
    };
    const int rates[][2] = {{44100, 48000}, {48000, 48000}, {96000, 24000}};
    for (const auto& [inRate, outRate] : rates) {
        Int16Case test(inRate, outRate, 2);
        for (const auto& [level, sample, isAudible] : cases) {
            test.Convert(std::vector<float>(2000, level));
            EXPECT_EQ(test.Convert(std::vector<float>(960, level)), isAudible) << level;
            EXPECT_NEAR(test.made, 480.0 * outRate / inRate, 1);
            EXPECT_EQ(test.Last(), sample) << inRate;
        }
    }
}

TEST(OnTheFlySRCInt, CallersBuffersHoldEveryPhase) {
    CallersBuffers buffers(50);
    Int16Case own(48000, 48000), callers(44100);
    EXPECT_EQ(buffers.Init(callers.converter, 48000, 48000, 1), 0);
    const std::vector<float> in = Noise(1000);
    own.Convert(in);
    callers.Convert(in);
    EXPECT_EQ(own.made, 1000);
    EXPECT_EQ(callers.ring, own.ring);
}

TEST(OnTheFlySRCInt, FramesOneByOneAreTheSame) {
    Int16Case test(44100, 48000);
    KCOnTheFlySRCInt converter(44100, 48000, 0, 1);
    const std::vector<float> in = Noise(1000);
    test.Convert(in);
    size_t made = 0;
    for (const float sample : in)
        for (converter.ReadSample(sample); converter.NeedToOutput(); ++made) {
            float frame;
            int consumed = 7;
            converter.OutSample(consumed, &frame);
            EXPECT_EQ(consumed, 7);
            ASSERT_NEAR(test.ring[made], std::clamp(frame * 32768, -32768.0F, 32767.0F), 1.01);
        }
    EXPECT_EQ(made, static_cast<size_t>(test.made));
}

TEST(OnTheFlySRCInt, FastConversionFollowsTheSound) {
    const struct {
        int inRate, position;
        double quality;
    } cases[] = {{44100, 0, 50}, {44100, 19, 50}, {48000, 0, 90},
                 {48000, 1, 90}, {16000, 0, 20},  {192000, 0, 60}};
    for (const auto& [inRate, position, quality] : cases) {
        Int16Case test(inRate);
        test.converter.InitGridState(position);
        test.ConvertFast(Sine(997, inRate, 1.1));
        EXPECT_NEAR(test.made, 26400, 2);
        EXPECT_NEAR(test.peak, 0.9, 1e-4);
        EXPECT_GT(SignalToNoise(std::span<const int16_t>(test.ring).subspan(1000, 24000), 997), quality)
            << inRate << " " << position;
    }
}

TEST(OnTheFlySRCInt, FastConversionTakesEightChannels) {
    Int16Case test(44100, 24000, 8);
    std::vector<float> in(8 * 4410);
    for (size_t i = 0; i < in.size(); ++i) in[i] = static_cast<float>(i % 8 + 1) / 16;
    test.ConvertFast(in);
    for (int c = 0; c < 8; ++c)
        EXPECT_NEAR(test.ring[static_cast<size_t>(test.end - 8 + c)], 2048 * (c + 1), 1);
}

} // namespace
