/*
 * Streams frames into 16-bit samples, with all timing kept in one whole number, m_Counter. Each
 * input frame adds the output rate, each output frame takes off the input rate, and a frame is due
 * while the counter is at least the output rate. Stream runs this loop for both conversions: one
 * weighs raw samples with the designed rows, the other filters them on the way into the ring and
 * interpolates between two frames. Both need a design first; without a ring Stream makes nothing.
 */
#include "DSP/OnTheFlySRC.h"

#include "DSP/SoundBuffer.h"

#include <algorithm>
#include <cmath>

namespace kvKelvoV13_1_0_186 {

namespace {

constexpr int kFastRate = 24000;

int16_t ToInt16(double sample) {
    // The order of the arguments turns NaN into 32767, so the cast always gets a number in range.
    // It cuts towards zero, and an input of 1.0 becomes 32767.
    return static_cast<int16_t>(std::max(-32768.0, std::min(32767.0, sample * 32768)));
}

} // namespace

KCOnTheFlySRCInt::KCOnTheFlySRCInt(int inRate, int outRate, int flags)
    : KCOnTheFlySRC(inRate, outRate, flags) {
    // Still in time, as the base constructor has only set lengths and no window has been made.
    m_WindowKind = 1;
}
KCOnTheFlySRCInt::KCOnTheFlySRCInt(int inRate, int outRate, int flags, int channels) : KCOnTheFlySRCInt() {
    Init(inRate, outRate, flags, channels);
}

int KCOnTheFlySRCInt::InitGridState(int n) {
    if (m_InRate < 1) return 0;
    // From 48000 to 16000 Hz, n = 1 gives a place of 16000, which isn't below the output rate, so
    // the counter becomes -32000: just what streaming one frame from 0 leaves.
    const int64_t place = int64_t{n % m_InRate} * m_OutRate % m_InRate;
    m_Counter = place < m_OutRate ? place : place - m_InRate;
    return static_cast<int>(m_Counter);
}

void KCOnTheFlySRCInt::FilteredFrame(double* frame) const {
    // From 16000 to 48000 Hz a counter of 80000 gives a third of the phases, row 333 of 1000; then
    // 64000 gives row 666 and 48000 the last row. The clamp below keeps the row valid if the
    // counter lies outside this range.
    const int64_t phase = (2 * int64_t{m_OutRate} - m_Counter) * m_Phases / m_OutRate;
    const float* const row = Row(static_cast<int>(std::clamp<int64_t>(phase, 0, m_Phases)));
    float sums[8];
    SumFrames(row, m_Write - 2 * static_cast<uint32_t>(m_HalfLength), sums);
    const double all = row[2 * m_HalfLength + 1];
    for (int c = 0; c < m_Channels; ++c) frame[c] = sums[c] / all;
}

void KCOnTheFlySRCInt::OutSample(int&, float* frame) {
    double exact[8];
    FilteredFrame(exact);
    std::copy_n(exact, m_Channels, frame);
    m_Counter -= m_InRate;
}

/// Lies between two frames, so far behind the newest that the later one has always arrived.
void KCOnTheFlySRCInt::FastFrame(double* frame) const {
    // At 44100 Hz the start is 48000. A counter of 24000 then puts the output 27900 / 24000 frames
    // behind the newest: the later frame is the one before the newest, and the earlier one gets a
    // part of 0.1625.
    const int64_t start = (int64_t{m_InRate} + kFastRate - 1) / kFastRate * kFastRate;
    const int64_t behind = start - m_InRate + m_Counter; // in parts of an input frame
    const uint32_t later = m_Write - static_cast<uint32_t>(behind / kFastRate);
    const double earlierPart = static_cast<double>(behind % kFastRate) / kFastRate;
    for (int c = 0; c < m_Channels; ++c) {
        const float* const plane = m_Ring + c * m_Plane;
        frame[c] = plane[(later - 1) & m_Mask] * earlierPart + plane[later & m_Mask] * (1 - earlierPart);
    }
}

float KCOnTheFlySRCInt::PreFilter(int channel, float x) {
    // The state spans calls, so each channel's samples must pass exactly once and in order.
    auto& [x1, x2, y1, y2] = m_PreFilterState[channel];
    const BqCfStruct<float>& f = m_PreFilter;
    const float y = f.b0 * x + f.b1 * x1 + f.b2 * x2 - f.a1 * y1 - f.a2 * y2;
    x2 = x1;
    x1 = x;
    y2 = y1;
    y1 = y;
    return y;
}

template <class Take, class Make>
int KCOnTheFlySRCInt::Stream(Buffers buffers, int frames, int outRate, int16_t* out, int& writeIndex,
                             int mask, int* produced, double& peak, Take take, Make make) {
    peak = 0;
    if (frames < 1 || !m_Ring) return 0;
    float highest = 0;
    bool isAudible = false;
    for (int i = 0; i < frames; ++i) {
        ++m_Write;
        for (int c = 0; c < m_Channels; ++c) {
            const float sample = buffers[c].m_Samples[ptrdiff_t{buffers[c].m_Step} * i];
            // Taken before any filtering. A NaN leaves the maximum as it was.
            highest = std::max(highest, std::abs(sample));
            Store(c, take(c, sample));
        }
        // Ends below the output rate, so the counter carries the remainder into the next call.
        // With a higher input rate many frames make no output.
        for (m_Counter += outRate; m_Counter >= outRate; m_Counter -= m_InRate) {
            double frame[8];
            make(frame);
            for (int c = 0; c < m_Channels; ++c) {
                const int16_t sample = out[writeIndex] = ToInt16(frame[c]);
                // 63 has none of these bits, 64 has the lowest, and a negative sample has the sign
                // bit.
                isAudible |= (sample & 0xFFC0) != 0;
                writeIndex = (writeIndex + 1) & mask;
            }
            ++*produced;
        }
    }
    peak = highest;
    return isAudible;
}

int KCOnTheFlySRCInt::ProcessBufferStreamToInt16(Buffers buffers, int frames, int16_t* out, int& writeIndex,
                                                 int mask, int* produced, double& peak) {
    return Stream(
        buffers, frames, m_OutRate, out, writeIndex, mask, produced, peak,
        [](int, float sample) { return sample; }, [this](double* frame) { FilteredFrame(frame); });
}

int KCOnTheFlySRCInt::ProcessBufferStreamToInt16Fast(Buffers buffers, int frames, int16_t* out,
                                                     int& writeIndex, int mask, int* produced, double& peak) {
    return Stream(
        buffers, frames, kFastRate, out, writeIndex, mask, produced, peak,
        [this](int channel, float sample) { return PreFilter(channel, sample); },
        [this](double* frame) { FastFrame(frame); });
}

int KCOnTheFlySRCInt::ProcessBufferStreamFromFloat(const float* in, int n, int16_t* out, int& writeIndex,
                                                   int mask, int* produced) {
    if (m_Channels < 1) return 0;
    KPAPI_PROCESS_MEMORY::KelvoSoundBuf buffers[8];
    for (int c = 0; c < m_Channels; ++c) {
        // Channel c starts at sample c and steps over the others. Samples of an incomplete last
        // frame are dropped: 7 samples of two channels make 3 frames.
        buffers[c].m_Samples = const_cast<float*>(in) + c; // only read
        buffers[c].m_Step = m_Channels;
    }
    double peak;
    return ProcessBufferStreamToInt16(buffers, n / m_Channels, out, writeIndex, mask, produced, peak);
}

} // namespace kvKelvoV13_1_0_186
