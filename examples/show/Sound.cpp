/*
 * Plays a test tone through the plug-in, measures and saves the result, and prints the
 * coefficients that each change sends to the process code. Hear is the way through the process
 * code, and ShowLevel uses it with a sine of one second. ShowSound hooks ShowBuffer into the
 * process code while it turns knobs and switches the bypass, and unhooks it at the end.
 */
#include "Shows.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <numbers>

namespace {

/// A second of 1000 Hz at -12 dB.
std::vector<float> Sine(int sampleRate) {
    // As many samples as the rate has in a second. The amplitude of 0.25 is 20 * log10(0.25),
    // about -12 dB.
    std::vector<float> samples(static_cast<size_t>(sampleRate));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = 0.25f * float(std::sin(2 * std::numbers::pi * 1000 * double(i) / sampleRate));
    return samples;
}

/// A WAV file with 16 bits for each sample.
int Save(const std::vector<float>& samples, int numChannels, int sampleRate, const FM::KCStPath& file) {
    std::ofstream out(file.GetNativePathString().c_str(), std::ios::binary);
    // Writes as many bytes as the type of the value has, so the int and int16_t below decide the
    // layout of the header.
    const auto put = [&](auto value) { out.write(reinterpret_cast<const char*>(&value), sizeof value); };
    // Both in bytes: a second of stereo at 48000 Hz has frames of 4 bytes and a size of 192000.
    const int frame = numChannels * 2, size = int(samples.size()) * 2;
    out << "RIFF", put(size + 36), out << "WAVEfmt ", put(16), put(int16_t{1}), put(int16_t(numChannels));
    put(sampleRate), put(sampleRate * frame), put(int16_t(frame)), put(int16_t{16}), out << "data", put(size);
    // Without the clamp, a sample of 1.5 would become 49151, which 16 bits with a sign can't hold.
    for (const float sample : samples) put(int16_t(std::lround(std::clamp(sample, -1.f, 1.f) * 32767)));
    // A stream keeps its failed state, so this also notices a file that couldn't be opened.
    if (!out.flush()) return eFMWriteFailed;
    std::printf("  %s\n", file.GetNativePathString().c_str());
    return 0;
}

void Bypass(cALGORITHM& plugin, bool bypass) {
    std::puts(bypass ? "\nBypassing it" : "\nHearing it again");
    plugin.SetBypass(bypass);
    plugin.UpdateDSPCoefs(true);
}

} // namespace

void ShowBuffer(const KPAPI_PROCESS_MEMORY::BUFFER_HEADER& buffer) {
    if (buffer.m_MemorySpace != ProcessMemory::eCoefficients) return;
    // Offset and size count floats, not bytes: offset 10 and size 5 are coefficients 10 to 14.
    std::printf("  coefficients %d to %d:", buffer.m_Offset, buffer.m_Offset + buffer.m_Size - 1);
    for (int i = 0; i < buffer.m_Size; ++i)
        std::printf(" %.4f", reinterpret_cast<const float*>(buffer.m_Data)[i]);
    std::puts("");
}

std::vector<float> Hear(cALGORITHM& plugin, ProcessCode& code, std::vector<float>& samples) {
    const int numOutputs = plugin.GetNumOutputs();
    std::vector<float> heard(samples.size() * size_t(numOutputs));
    // Without outputs or samples there is no element whose address could be taken below.
    if (heard.empty()) return heard;
    std::vector<KPAPI_PROCESS_MEMORY::KelvoSoundBuf> inputs(size_t(plugin.GetNumInputs()), {samples.data()}),
        outputs;
    // Output i begins at element i and steps over the others: in stereo the first has 0, 2, 4 and
    // the second 1, 3, 5.
    for (int i = 0; i < numOutputs; ++i) outputs.push_back({&heard[size_t(i)], numOutputs});
    if (!code.Run(inputs, outputs, int(samples.size()))) heard.clear();
    return heard;
}

std::vector<float> ShowLevel(cALGORITHM& plugin, ProcessCode& code) {
    std::vector<float> samples = Sine(plugin.GetSampleRate()), heard = Hear(plugin, code, samples);
    if (heard.empty()) return heard;
    // Only the second half counts, so what happens while the plug-in settles after the start
    // doesn't. Silence has a peak of 0 and prints as -inf.
    const float peak = *std::max_element(heard.begin() + ptrdiff_t(heard.size() / 2), heard.end());
    std::printf("  1000 Hz at -12 dB comes out at %.1f dB\n", 20 * std::log10(peak));
    return heard;
}

int ShowSound(cALGORITHM& plugin, ProcessCode& code, const FM::KCStPath& folder) {
    std::puts("\nPlaying");
    ShowLevel(plugin, code);
    code.onBuffer = ShowBuffer;
    TurnGain(plugin, 6);
    const std::vector<float> heard = ShowLevel(plugin, code);
    plugin.GetMeterManager().ReadFromDSP();
    int error = 0;
    // A plug-in without sound writes no files, and that is no error.
    if (!heard.empty()) {
        const int rate = plugin.GetSampleRate();
        error = Save(Sine(rate), 1, rate, FM::KCStPath(folder, "Before.wav"));
        if (!error) error = Save(heard, plugin.GetNumOutputs(), rate, FM::KCStPath(folder, "After.wav"));
    }
    Bypass(plugin, true);
    Bypass(plugin, false);
    Turn(plugin, "Low Gain", -9);
    Turn(plugin, "High Gain", 3);
    code.onBuffer = nullptr;
    return error;
}
