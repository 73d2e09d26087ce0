#include "Algorithm/AraReader.h"

#include "Algorithm/Algorithm.h"
#include "Core/MemObj.h"

#include <limits>

using namespace KPAPI_PROCESS_MEMORY;

void cALGORITHM::ReadARASamples(KelvoSoundBuf* channels, sNativeShellInfo& info, int& numChannels,
                                int& numSamples) {
    KIAraDocument* document = nullptr;
    CallHost(eHostGetSampleAccess, &document);
    if (!document || document->GetNumAudioSources() == 0) return;
    const KSAraAudioSource source = document->GetAudioSource(0);
    if (source.m_NumSamples < 0 || source.m_NumSamples > std::numeric_limits<int>::max() ||
        source.m_NumChannels < 0)
        return;

    // All buffers first, so that a refused one changes nothing. A failed read leaves silence.
    std::vector<void*> buffers(size_t(source.m_NumChannels), nullptr);
    for (void*& buffer : buffers) {
        buffer = Utils::NewKTPtrClear(uint64_t(source.m_NumSamples) * sizeof(float));
        if (buffer || source.m_NumSamples == 0) continue;
        for (void*& allocated : buffers) Utils::DisposeKTPtr(allocated);
        return;
    }
    if (void* reader = document->createAudioReaderForSource(source.m_Ref, false)) {
        document->readAudioSamples(reader, 0, source.m_NumSamples, buffers.data());
        document->destroyAudioReader(reader);
    }

    for (size_t i = 0; i < buffers.size(); ++i) {
        void* previous = channels[i].m_Samples;
        Utils::DisposeKTPtr(previous);
        channels[i].m_Samples = static_cast<float*>(buffers[i]);
        channels[i].m_Step = channels[i].m_Reserved1 = 1;
    }
    numChannels = source.m_NumChannels;
    numSamples = int(source.m_NumSamples);
    info.m_SampleRate = int32_t(source.m_SampleRate);
    info.m_NumSamples = numSamples;
    info.m_Zero1 = info.m_Zero2 = 0;
    info.m_Three1 = info.m_Three2 = 3;
}
