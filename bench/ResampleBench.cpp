/*
 * Compares sample rate converters under equal conditions. A small class wraps each converter and
 * gives it the same constructor and the same Push, so that the templates Convert and Measure can
 * drive them all. Convert sends a sound through in blocks, with a clock and a count of
 * allocations; Measure repeats that for the speed and then uses two sines for the quality. The
 * benchmarks are registered while the program starts, for three pairs of rates each.
 */
#include "Versus.h"

#include "DSP/OnTheFlySRC.h"
#include "support/SignalToNoise.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <span>
#include <string>
#include <vector>

#include <samplerate.h>
#include <soxr.h>
#include <zita-resampler/resampler.h>

// A converter lives in the process code of a plug-in: blocks of 512 samples go in, and what is ready comes
// out. Each line tells the speed, the best of seven runs over 20 seconds of sound, together with the quality
// and the allocations that this speed has.

static int allocations = 0;

extern "C" {
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
void* malloc(size_t size) {
    // These definitions replace the C library's for the whole program, so allocations inside the
    // converter libraries count too. The memory still comes from glibc, and its own free can take
    // it back.
    ++allocations;
    return __libc_malloc(size);
}
void* calloc(size_t count, size_t size) {
    ++allocations;
    return __libc_calloc(count, size);
}
void* realloc(void* block, size_t size) {
    ++allocations;
    return __libc_realloc(block, size);
}
}

namespace {

constexpr size_t kBlock = 512;

// Each converter appends what a block gives and returns the new end.

class Ours {
public:
    Ours(int inRate, int outRate, int flags) : m_Converter(inRate, outRate, flags, 1) {}
    // m_Wait tells how many input samples must still come before the next output. If OutSample
    // sets it to 2, this sample lowers it to 1 and the next to 0, and the one after that gives
    // output again. When the rate goes up, one input can give two outputs. The count carries over
    // from block to block.
    float* Push(std::span<float> block, float* out) {
        for (const float sample : block) {
            m_Converter.ReadSample(sample);
            while (m_Wait == 0) m_Converter.OutSample(m_Wait, out++);
            --m_Wait;
        }
        return out;
    }

private:
    KCOnTheFlySRC m_Converter;
    int m_Wait = 0;
};

class SampleRate {
public:
    SampleRate(int inRate, int outRate, int kind) : m_State(src_new(kind, 1, nullptr)) {
        m_Data.src_ratio = static_cast<double>(outRate) / inRate;
    }
    ~SampleRate() { src_delete(m_State); }
    float* Push(std::span<float> block, float* out) {
        m_Data.data_in = block.data();
        m_Data.input_frames = static_cast<long>(block.size());
        m_Data.data_out = out;
        // Room for 2048 samples, far more than a block gives: at 44100 to 48000, 512 samples
        // become about 557.
        m_Data.output_frames = 4 * kBlock;
        src_process(m_State, &m_Data);
        return out + m_Data.output_frames_gen;
    }

private:
    SRC_STATE* m_State;
    // Zeroed, so end_of_input stays 0 and each block counts as part of a longer stream.
    SRC_DATA m_Data{};
};

class Zita {
public:
    Zita(unsigned inRate, unsigned outRate, unsigned half) { m_Converter.setup(inRate, outRate, 1, half); }
    float* Push(std::span<float> block, float* out) {
        m_Converter.inp_count = static_cast<unsigned>(block.size());
        m_Converter.inp_data = block.data();
        m_Converter.out_count = 4 * kBlock;
        m_Converter.out_data = out;
        m_Converter.process();
        // process() moves out_data forward as it writes, so it already points to the new end.
        return m_Converter.out_data;
    }

private:
    Resampler m_Converter;
};

class Soxr {
public:
    Soxr(double inRate, double outRate, unsigned long quality) {
        const soxr_quality_spec_t wanted = soxr_quality_spec(quality, 0);
        // The null pointers ask for the defaults, which for the samples means 32-bit floats.
        m_Converter = soxr_create(inRate, outRate, 1, nullptr, nullptr, &wanted, nullptr);
    }
    ~Soxr() { soxr_delete(m_Converter); }
    float* Push(std::span<float> block, float* out) {
        size_t taken, made;
        soxr_process(m_Converter, block.data(), block.size(), &taken, out, 4 * kBlock, &made);
        return out + made;
    }

private:
    soxr_t m_Converter;
};

struct Run {
    double seconds;
    int allocations; ///< from the third block on
    // Points into the caller's output buffer, so the next Convert into that buffer overwrites it.
    std::span<const float> sound;
};

template <class Converter>
Run Convert(Converter&& converter, std::vector<float>& in, std::vector<float>& out) {
    float* end = out.data();
    int before = 0;
    const auto start = std::chrono::steady_clock::now();
    // Only whole blocks are sent: of 882000 samples, 1722 blocks take 881664 and the last 336 are
    // left out.
    for (size_t i = 0; i + kBlock <= in.size(); i += kBlock) {
        // The first two blocks may still allocate while a converter settles; the count starts with
        // the third.
        if (i == 2 * kBlock) before = allocations;
        end = converter.Push({in.data() + i, kBlock}, end);
    }
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    return {time.count(), allocations - before, {out.data(), end}};
}

template <class Converter> void Measure(benchmark::State& state, int inRate, int outRate, int quality) {
    // One second more than the longest sound, so that even the last block finds the room that Push
    // promises.
    std::vector<float> out(static_cast<size_t>(21 * outRate));
    const auto convert = [&](std::vector<float>& in) {
        // Each run gets a new converter, built before the clock starts, so no state is left from
        // the run before.
        return Convert(Converter(inRate, outRate, quality), in, out);
    };

    constexpr int seconds = 20;
    std::vector<float> sound = Sine(997, inRate, seconds);
    Run best = convert(sound);
    // Only the time is taken from the later runs; the number of allocations is that of the first.
    for (int run = 1; run < 7; ++run) best.seconds = std::min(best.seconds, convert(sound).seconds);
    for (auto _ : state) state.SetIterationTime(best.seconds);
    state.counters["x_real_time"] = seconds / best.seconds;
    state.counters["allocations"] = best.allocations;

    for (const int frequency : {997, 15000}) {
        std::vector<float> sine = Sine(frequency, inRate, 2);
        const Run run = convert(sine);
        const auto second = static_cast<size_t>(outRate);
        // Takes the second from 0.5 to 1.5 of a two-second sine, which keeps the converter's start
        // and end out of the result. At 48000 Hz, these are 48000 samples from 24000 on.
        state.counters["dB_at_" + std::to_string(frequency)] =
            SignalToNoise(run.sound.subspan(second / 2, second), frequency);
    }
}

template <class Converter> void Register(const char* who, int quality) {
    constexpr int rates[][2] = {{44100, 48000}, {48000, 44100}, {96000, 48000}};
    for (const auto& [inRate, outRate] : rates) {
        const std::string name = std::to_string(inRate) + " to " + std::to_string(outRate) + "/" + who;
        benchmark::RegisterBenchmark(name.c_str(), Measure<Converter>, inRate, outRate, quality)
            ->Iterations(1)
            ->UseManualTime()
            ->Unit(benchmark::kMillisecond);
    }
}

// The value isn't used; initializing it is what registers the benchmarks before main starts.
const bool registered = [] {
    Register<Ours>("ours", eSRCDefault);
    Register<Zita>("zita-resampler 16", 16);
    Register<Zita>("zita-resampler 48", 48);
    Register<Zita>("zita-resampler 96", 96);
    Register<SampleRate>("libsamplerate fastest", SRC_SINC_FASTEST);
    Register<SampleRate>("libsamplerate medium", SRC_SINC_MEDIUM_QUALITY);
    Register<SampleRate>("libsamplerate best", SRC_SINC_BEST_QUALITY);
    Register<Soxr>("soxr HQ", SOXR_HQ);
    Register<Soxr>("soxr VHQ", SOXR_VHQ);
    return true;
}();

} // namespace
