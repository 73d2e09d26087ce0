// The equaliser's process code: three sections with two states each, a gain, and the peak for the meter.

#include <Algorithm/NativeProcess.h>

#include <algorithm>
#include <cmath>

using namespace KPAPI_PROCESS_MEMORY;

extern "C" KELVO_API void Equaliser(KelvoSoundBuf* inputs, int, int numSamples, KelvoSoundBuf* outputs, int,
                                    int*, char* coefs, char* states, ExternStruct*, sNativeShellInfo*) {
    const auto* coef = reinterpret_cast<const float*>(coefs);
    auto* state = reinterpret_cast<float*>(states);
    for (int i = 0; i < numSamples; ++i) {
        float sample = inputs->m_Samples[i * inputs->m_Step];
        for (int band = 0; band < 3; ++band) {
            const float* c = coef + band * 5;
            float* s = state + band * 2;
            // Both states belong to one band and carry its past into the next sample. s[0] takes
            // over the old s[1], so it must be written first. The feedback terms are subtracted,
            // which fits coefficients divided by a0.
            const float out = c[0] * sample + s[0];
            s[0] = c[1] * sample - c[3] * out + s[1];
            s[1] = c[2] * sample - c[4] * out;
            sample = out;
        }
        sample *= coef[15];
        // The peak only grows here, over all calls that get the same states.
        state[6] = std::max(state[6], std::abs(sample));
        outputs->m_Samples[i * outputs->m_Step] = sample;
    }
}
