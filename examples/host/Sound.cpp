#include "Shows.h"

#include <cmath>
#include <cstdio>
#include <numbers>

namespace {

/// A second of a sine, loud enough to read the meter.
void Play(ProcessCode& code, cALGORITHM& plugin, double frequency) {
    std::vector<float> samples(size_t(plugin.GetSampleRate()));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] =
            0.25f * float(std::sin(2 * std::numbers::pi * frequency * double(i) / double(samples.size())));
    code.Run(samples);
    plugin.GetMeterManager().ReadFromDSP();
    plugin.DoIdle(kRefreshDisplay);
    std::printf("  %.0f Hz at -12 dB comes out at %s\n", frequency,
                plugin.GetParam(plugin.GetParamIDFromName("Output Meter"))->GetStringValue().c_str());
}

void Bypass(cALGORITHM& plugin, bool bypass) {
    std::puts(bypass ? "\nBypassing it" : "\nHearing it again");
    plugin.SetBypass(bypass);
    plugin.UpdateDSPCoefs(true);
}

void ShowBuffer(const KPAPI_PROCESS_MEMORY::BUFFER_HEADER& buffer) {
    if (buffer.m_MemorySpace != ProcessMemory::eCoefficients) return;
    std::printf("  coefficients %d to %d:", buffer.m_Offset, buffer.m_Offset + buffer.m_Size - 1);
    for (int i = 0; i < buffer.m_Size; ++i)
        std::printf(" %.4f", reinterpret_cast<const float*>(buffer.m_Data)[i]);
    std::puts("");
}

} // namespace

void ShowSound(cALGORITHM& plugin, ProcessCode& code) {
    std::puts("\nPlaying");
    Play(code, plugin, 1000);
    code.onBuffer = ShowBuffer;
    Turn(plugin, "Mid Gain", 6);
    Play(code, plugin, 1000);
    Bypass(plugin, true);
    Bypass(plugin, false);
    Turn(plugin, "Low Gain", -9);
    Turn(plugin, "High Gain", 3);
    code.onBuffer = nullptr;
}
