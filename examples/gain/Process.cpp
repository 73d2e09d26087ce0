// The gain's process code. It is a module of its own, since it runs where the host makes the sound.

#include <Algorithm/NativeProcess.h>

using namespace KPAPI_PROCESS_MEMORY;

extern "C" KELVO_API void Gain(KelvoSoundBuf* in, int, int numSamples, KelvoSoundBuf* out, int numOutputs,
                               int*, char* coefs, char*, ExternStruct*, sNativeShellInfo*) {
    const float gain = *reinterpret_cast<float*>(coefs);
    for (int channel = 0; channel < numOutputs; ++channel, ++in, ++out)
        for (int i = 0; i < numSamples; ++i)
            out->m_Samples[i * out->m_Step] = in->m_Samples[i * in->m_Step] * gain;
}
