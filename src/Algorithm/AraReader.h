#pragma once

// The host's audio random access, as far as an instance reads through it.

#include "Export.h"

#include <cstddef>
#include <cstdint>

namespace kvKelvoV13_1_0_186 {

struct KSAraAudioSource {
    int64_t m_NumSamples = 0; ///< per channel
    double m_SampleRate = 0;
    int32_t m_NumChannels = 0;
    void* m_Ref = nullptr; ///< the host's
};

/// What the host hands out for an instance that it has bound to a document.
class KELVO_API KIAraDocument {
public:
    virtual ~KIAraDocument() = default;
    virtual size_t GetNumAudioSources() const = 0;
    virtual KSAraAudioSource GetAudioSource(size_t index) const = 0;
    virtual void* createAudioReaderForSource(void* source, bool use64BitSamples) = 0;
    /// One buffer for each channel.
    virtual bool readAudioSamples(void* reader, int64_t position, int64_t count, void* const* buffers) = 0;
    virtual void destroyAudioReader(void* reader) = 0;
};

} // namespace kvKelvoV13_1_0_186
