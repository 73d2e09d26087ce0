#pragma once

#include "Core/Errors.h"
#include "Core/FourCC.h"
#include "Core/MemObj.h"
#include "Files/Path.h"

namespace kvKelvoV13_1_0_186 {

// The codes in WAV files and in the library's own impulse responses.
inline constexpr KCFourCC WavContainer{"RIFF"};
inline constexpr KCFourCC WavForm{"WAVE"};
inline constexpr KCFourCC WavFormatChunk{"fmt "};
inline constexpr KCFourCC WavDataChunk{"data"};
inline constexpr KCFourCC WavVersionTag{"ver1"};
inline constexpr KCFourCC WavImpulseResponseChunk{"kvIR"};

/// A WAV or impulse-response file in memory. Plug-ins read the files that they need: their reader derives
/// from this record, fills it and sets its code. Until then it is invalid.
class KELVO_API cWavFileRead : public KUValidatable {
public:
    cWavFileRead() : KUValidatable(eFMFileNotOpened) {}
    ~cWavFileRead() override;

    int GetSampleRate() const { return m_SampleRate; }
    int GetBitDepth() const { return m_BitDepth; }
    int GetNumChans() const { return m_NumChans; }
    /// For each channel.
    int GetNumSamples() const { return m_NumSamples; }
    void SetNumSamples(int samples) { m_NumSamples = samples; }
    FM::KCStPath& GetFilePath() { return m_FilePath; }
    const FM::KCStPath& GetFilePath() const { return m_FilePath; }

protected:
    int32_t m_SampleRate = 0;
    int32_t m_BitDepth = 0;
    int32_t m_NumChans = 0;
    int32_t m_NumSamples = 0;
    FM::KCStPath m_FilePath;
    Utils::KCStMemObj m_Samples;
};

} // namespace kvKelvoV13_1_0_186
