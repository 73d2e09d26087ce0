/*
 * Prints what a plug-in does to a sine. Play sends the tone through the process code and prints
 * what the plug-in's own meter says, while ShowLevel works out the level from the samples.
 * ShowSound plays before and after a change of gain, and listens to the buffers meanwhile, so that
 * the coefficients sent for a change or a bypass appear as they arrive.
 */
#include "Shows.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>

namespace {

/// A second of a sine at -12 dB.
std::vector<float> Sine(double frequency, double sampleRate) {
    std::vector<float> samples(static_cast<size_t>(sampleRate));
    // 20 * log10(0.25) is -12.04 dB. At 48000 Hz, a tone of 1000 Hz repeats after 48 samples.
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = 0.25f * float(std::sin(2 * std::numbers::pi * frequency * double(i) / sampleRate));
    return samples;
}

/// The plug-in's meter reads it.
void Play(ProcessCode& code, cALGORITHM& plugin, double frequency) {
    std::vector<float> samples = Sine(frequency, plugin.GetSampleRate());
    code.Run(samples);
    plugin.GetMeterManager().ReadFromDSP();
    plugin.DoIdle(kRefreshDisplay);
    if (const sCONTROL_PARAM* meter = plugin.GetParam(plugin.GetParamIDFromName("Output Meter")))
        std::printf("  %.0f Hz at -12 dB comes out at %s\n", frequency, meter->GetStringValue().c_str());
}

void Bypass(cALGORITHM& plugin, bool bypass) {
    std::puts(bypass ? "\nBypassing it" : "\nHearing it again");
    plugin.SetBypass(bypass);
    plugin.UpdateDSPCoefs(true);
}

} // namespace

void ShowBuffer(const KPAPI_PROCESS_MEMORY::BUFFER_HEADER& buffer) {
    if (buffer.m_MemorySpace != ProcessMemory::eCoefficients) return;
    // Both ends count: offset 10 with 5 words prints "10 to 14".
    std::printf("  coefficients %d to %d:", buffer.m_Offset, buffer.m_Offset + buffer.m_Size - 1);
    for (int i = 0; i < buffer.m_Size; ++i)
        std::printf(" %.4f", reinterpret_cast<const float*>(buffer.m_Data)[i]);
    std::puts("");
}

void ShowSound(cALGORITHM& plugin, ProcessCode& code) {
    std::puts("\nPlaying");
    Play(code, plugin, 1000);
    // Set after the first tone, so that the printout begins with the turn of Mid Gain.
    code.onBuffer = ShowBuffer;
    Turn(plugin, "Mid Gain", 6);
    Play(code, plugin, 1000);
    Bypass(plugin, true);
    Bypass(plugin, false);
    Turn(plugin, "Low Gain", -9);
    Turn(plugin, "High Gain", 3);
    code.onBuffer = nullptr;
}

void ShowLevel(cALGORITHM& plugin, ProcessCode code, double frequency) {
    std::vector<float> samples = Sine(frequency, plugin.GetSampleRate());
    code.Run(samples);
    // Searches the second half, so that the onset of the tone doesn't count. A peak of 0.5 prints
    // as -6.0 dB.
    const float peak = *std::max_element(samples.begin() + ptrdiff_t(samples.size() / 2), samples.end());
    std::printf("  %.0f Hz at -12 dB comes out at %.1f dB\n", frequency, 20 * std::log10(peak));
}
