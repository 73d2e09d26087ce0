#pragma once

// Sample-rate conversion on the fly: frames go in one at a time, and frames of another rate come out. A
// windowed sinc filters them; its design takes about a millisecond, streaming allocates nothing.
// Unless the input rate is a multiple of the output rate, the gain varies by 0.3 % from frame to frame, and
// noise lies 60 dB below the sound.

#include "Core/Errors.h"
#include "Core/MemObj.h"
#include "DSP/Biquad.h"

namespace kvKelvoV13_1_0_186 {

namespace KPAPI_PROCESS_MEMORY {
struct KelvoSoundBuf;
}

/// How long the filter is. Every other value means the default.
enum E_SRC_Flags : int32_t {
    eSRCUndesigned = -1,
    eSRCDefault = 0,
    eSRCLong = 1,       ///< twice the default for output rates up to 44100 Hz
    eSRCShort = 2,      ///< a third of the default
    eSRCShortCoarse = 3 ///< also a lower cutoff and fewer phases
};

/// What a design sets and a stream changes: cleared and copied as a whole.
struct KSRateConversion {
    /// Weighs `taps` samples of each channel; the channels lie `plane` samples apart.
    using FrameSum = void (*)(const float* weights, const float* samples, ptrdiff_t plane, int taps,
                              float* frame);

    int32_t m_InRate = 0;
    int32_t m_OutRate = 0;
    int32_t m_Flags = eSRCUndesigned;
    int32_t m_Channels = 0;
    int32_t m_HalfLength = 0; ///< the filter weighs 2 * half + 1 frames
    double m_Cutoff = 0;      ///< as a part of the lower rate's Nyquist frequency

    int32_t m_Phases = 0; ///< places between two input frames where an output frame can lie
    // The finished weights for each of them, followed by their sum.
    float* m_Rows = nullptr;
    float* m_LastRow = nullptr; ///< a whole frame late

    // The newest input frames, one plane for each channel.
    float* m_Ring = nullptr;
    uint32_t m_Mask = 0;   ///< frames - 1, a power of two less one
    uint32_t m_Echo = 0;   ///< where a sample's second copy lies, which makes every window one straight run
    ptrdiff_t m_Plane = 0; ///< both copies
    uint32_t m_Read = 0;
    uint32_t m_Write = 0; ///< the newest frame

    double m_PhaseStep = 0; ///< input frames for each output frame
    double m_Phase = 0;
    int64_t m_Counter = 0; ///< for whole numbers: grows by the output rate, falls by the input rate
    FrameSum m_FrameSum = nullptr;
};

/// Converts floats; up to eight channels, whose samples are interleaved in a frame.
class KELVO_API KCOnTheFlySRC : public KUValidatable, protected KSRateConversion {
public:
    /// Invalid until a design succeeds. Only then may it stream.
    KCOnTheFlySRC();
    /// Only answers lengths.
    KCOnTheFlySRC(int inRate, int outRate, int flags);
    KCOnTheFlySRC(int inRate, int outRate, int flags, int channels);
    /// The copy streams on from the same place, in buffers of its own.
    KCOnTheFlySRC(const KCOnTheFlySRC& other);
    KCOnTheFlySRC& operator=(const KCOnTheFlySRC& other);
    ~KCOnTheFlySRC() override;

    /// Each design returns the converter's new code. The same design again just starts a new stream.
    int Init(int inRate, int outRate, int flags, int channels);
    /// Allocates nothing. The caller keeps the buffers for as long as the converter streams: half + 1 doubles
    /// for each of 1000 phases (eSRCShortCoarse: 512), half + 1 doubles, and 4096 floats.
    int InitPreallocated(int inRate, int outRate, int flags, int channels, double* table, double* window,
                         float* ring);
    /// Starts a new stream. The argument repeats whether the design is eSRCShortCoarse.
    void InitFilter(bool coarse);
    /// Back to no design. Its memory stays for the next one.
    void Dispose();

    /// Takes a frame of one channel, or of all.
    void ReadSample(float sample) {
        ++m_Write;
        Store(0, sample);
    }
    void ReadSample(const float* frame) {
        ++m_Write;
        for (int c = 0; c < m_Channels; ++c) Store(c, frame[c]);
    }
    /// Makes a frame. The next one is due after `consumed` more input frames.
    void OutSample(int& consumed, float* frame);
    /// Converts a mono buffer into RateConvertLength(n) samples. The input starts at their offset, which may
    /// be null.
    void Convert(const float* in, float* out, int n, int* offset);
    /// Moves the output's grid to where it is at input frame n; returns the input frames until then.
    virtual int InitGridState(int n);

    /// In output frames. Without valid rates each length is 0.
    int GetOutputLatency() const;
    int RateConvertLength(int n) const;
    int RateUnConvertLength(int n) const;

    // The filter before the fast conversion to 16 bits.
    static double Translate_Frequency(double f, double rate);
    static double O1_Allp_90deg(double w);
    static void BiquadBilinear(const BIQUAD& proto, BIQUAD* out, double f, double rate);
    static void O2Butterworth(bool highpass, double f, BIQUAD* out, double rate);
    static void SaveBiquadCoefs(const BIQUAD& biquad, BqCfStruct<float>* coefs);

protected:
    static double CalcCutoffCorrection(int inRate, int outRate);
    int SetFilter(int inRate, int outRate, int32_t* halfLength, int flags);
    int64_t CalcTableLen() const { return (m_HalfLength + int64_t{1}) * 1000; }
    int64_t CalcTableLenPython() const { return (m_HalfLength + int64_t{1}) * 512; }
    /// The bare sinc from its centre outwards, with R entries for each input frame.
    void CalcTable(double* table, int64_t length, int R) const;
    /// From the outermost value to the centre, which is 1.
    void CalcWindow(double* window, int count);
    void ChooseOutSampleFunc();

    float* Row(int phase) const {
        return phase < m_Phases ? m_Rows + phase * (2 * m_HalfLength + ptrdiff_t{2}) : m_LastRow;
    }
    void Store(int channel, float sample) {
        float* const at = m_Ring + channel * m_Plane + (m_Write & m_Mask);
        at[0] = at[m_Echo] = sample;
    }
    /// Weighs the frames from `first` on.
    void SumFrames(const float* row, uint32_t first, float* frame) const {
        const int taps = 2 * m_HalfLength + 1;
        first &= m_Mask;
        if (first + taps > m_Plane) return SumWrappedFrames(row, first, frame);
        m_FrameSum(row, m_Ring + first, m_Plane, taps, frame);
    }

    int32_t m_WindowKind = 0; ///< 0, 1, 3: Kaiser with a beta of 20, of m_KaiserBeta, of 8.56; 2: sine slopes
    double m_KaiserBeta = 13.5;
    BqCfStruct<float> m_PreFilter;
    struct {
        float x1, x2, y1, y2;
    } m_PreFilterState[8] = {};

private:
    int SetRates(int inRate, int outRate, int flags, int channels);
    bool IsDesign(int inRate, int outRate, int flags, int channels) const;
    int Fail(int error);
    /// For a caller's ring without room for second copies.
    void SumWrappedFrames(const float* row, uint32_t first, float* frame) const;
    bool LayOutRing(uint64_t capacity);
    bool UseOwnMemory();
    void Design();

    Utils::KCStMemObj m_RowMemory;
    Utils::KCStMemObj m_RingMemory;
};

/// Makes 16-bit samples from a host's buffers and counts rates in whole numbers, so that it never drifts.
class KELVO_API KCOnTheFlySRCInt : public KCOnTheFlySRC {
public:
    using Buffers = const KPAPI_PROCESS_MEMORY::KelvoSoundBuf*;

    KCOnTheFlySRCInt() : KCOnTheFlySRCInt(false) {}
    /// A steep filter passes more below the cutoff, and stops less far above it.
    explicit KCOnTheFlySRCInt(bool steep) { m_WindowKind = steep ? 3 : 1; }
    KCOnTheFlySRCInt(int inRate, int outRate, int flags);
    KCOnTheFlySRCInt(int inRate, int outRate, int flags, int channels);

    int GetNumOfInternalChannels() const { return m_Channels; }

    void ReadSample(float sample) {
        KCOnTheFlySRC::ReadSample(sample);
        m_Counter += m_OutRate;
    }
    void ReadSample(const float* frame) {
        KCOnTheFlySRC::ReadSample(frame);
        m_Counter += m_OutRate;
    }
    bool NeedToOutput() const { return m_Counter >= m_OutRate; }
    /// Makes a frame that is due. `consumed` stays as it is.
    void OutSample(int& consumed, float* frame);
    /// Moves the output's grid to where it is at input frame n; returns the counter.
    int InitGridState(int n) override;

    /// Convert one buffer for each channel and write interleaved samples into a ring of mask + 1, a power of
    /// two. `produced` grows by the number of frames; `peak` is the highest input. Returns 1 if any sample
    /// was negative or above 63, else 0.
    int ProcessBufferStreamToInt16(Buffers buffers, int frames, int16_t* out, int& writeIndex, int mask,
                                   int* produced, double& peak);
    /// Always makes 24000 Hz, with a filter that costs next to nothing.
    int ProcessBufferStreamToInt16Fast(Buffers buffers, int frames, int16_t* out, int& writeIndex, int mask,
                                       int* produced, double& peak);
    /// Takes n interleaved samples.
    int ProcessBufferStreamFromFloat(const float* in, int n, int16_t* out, int& writeIndex, int mask,
                                     int* produced);

private:
    void FilteredFrame(double* frame) const;
    void FastFrame(double* frame) const;
    float PreFilter(int channel, float x);
    template <class Take, class Make>
    int Stream(Buffers buffers, int frames, int outRate, int16_t* out, int& writeIndex, int mask,
               int* produced, double& peak, Take take, Make make);
};

/// How many samples RateConvertFIR makes of n.
KELVO_API int SampleRateConvertLength(int n, int inRate, int outRate, int flags);
/// Converts a whole mono buffer. Without a table it allocates its buffers, else see InitPreallocated. Returns
/// the code of the design.
KELVO_API int RateConvertFIR(const float* in, float* out, int n, int inRate, int outRate, int flags,
                             int* offset, double* table, double* window, float* ring);

} // namespace kvKelvoV13_1_0_186
