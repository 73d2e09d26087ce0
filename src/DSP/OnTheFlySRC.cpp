/*
 * Converts a sample rate by pushing input samples into a ring and, whenever enough have arrived,
 * summing a stretch of it weighted by a filter row. The fractional phase picks the row and carries
 * over from one output to the next, which also decides how many inputs must come in between. The
 * length functions count the same filter tail that the conversion flushes out with zeros, so they
 * have to change together.
 */
#include "DSP/OnTheFlySRC.h"

#include <algorithm>
#include <cmath>

namespace kvKelvoV13_1_0_186 {

// For a stretch that runs past the ring's end: with a plane of 100, a start of 70 and 65 taps, 30
// samples come from the end and 35 from the beginning. Taps times channels must fit into the 4096
// floats.
void KCOnTheFlySRC::SumWrappedFrames(const float* row, uint32_t first, float* frame) const {
    const int taps = 2 * m_HalfLength + 1;
    const auto untilEnd = m_Plane - first;
    float straight[4096];
    for (int c = 0; c < m_Channels; ++c) {
        const float* const plane = m_Ring + c * m_Plane;
        std::copy_n(plane, taps - untilEnd, std::copy_n(plane + first, untilEnd, straight + c * taps));
    }
    m_FrameSum(row, straight, taps, taps, frame);
}

void KCOnTheFlySRC::OutSample(int& consumed, float* frame) {
    const float* const row = Row(static_cast<int>(m_Phases * m_Phase));
    // The sum needs the place from before the read position moves on.
    const uint32_t first = m_Read;
    const double next = m_PhaseStep + m_Phase;
    consumed = static_cast<int>(next);
    // A step of 1.5 on a phase of 0.75 makes 2.25: 2 inputs are consumed and 0.25 remains, so the
    // phase stays below 1.
    m_Phase = next - consumed;
    m_Read += static_cast<uint32_t>(consumed);
    SumFrames(row, first, frame);
}

void KCOnTheFlySRC::Convert(const float* in, float* out, int n, int* offset) {
    if (m_InRate == m_OutRate) {
        if (n > 0) std::copy_n(in, n, out);
        if (offset) *offset = 0;
        return;
    }
    if (!m_Ring) return;
    // The output buffer needs room for this many samples, not just n.
    const float* const end = out + RateConvertLength(n);
    int wait = 0;
    const auto push = [&](float sample) {
        ReadSample(sample);
        // When the step is below 1 the wait can stay 0, and one input yields several outputs.
        for (; wait == 0 && out != end; ++out) {
            float frame[8];
            OutSample(wait, frame);
            *out = frame[0];
        }
        --wait;
    };
    std::for_each_n(in, std::max(n, 0), push);
    // Zeros push the last real samples through the filter; a half length of 32 takes 96.
    for (int i = 0; i < 2 * (m_HalfLength + 16); ++i) push(0);
    if (offset) *offset = static_cast<int>(std::lround((m_HalfLength + 18.0) * m_OutRate / m_InRate));
}

// Sets the phase for a start at input n and returns the whole inputs before the next output. With
// 2.5 inputs to an output, n = 1 lies at 0.4; the missing 0.6 are 1.5 inputs, so it returns 1 and
// keeps 0.5.
int KCOnTheFlySRC::InitGridState(int n) {
    if (m_InRate < 1) return 0;
    const double place = static_cast<double>(n) * m_OutRate / m_InRate;
    const double untilNext = std::ceil(place) - place;
    const double frames = untilNext * m_InRate / m_OutRate;
    m_Phase = frames - std::floor(frames);
    return static_cast<int>(frames);
}

// ---- Lengths ----

int KCOnTheFlySRC::GetOutputLatency() const {
    if (m_InRate < 1) return 0;
    if (m_InRate == m_OutRate) return m_HalfLength + 16;
    return static_cast<int>(std::ceil(static_cast<double>(m_OutRate) / m_InRate * 3 * (m_HalfLength + 16)));
}

int KCOnTheFlySRC::RateConvertLength(int n) const {
    if (m_InRate < 1) return 0;
    if (m_InRate == m_OutRate) return n;
    return static_cast<int>(
        std::ceil(static_cast<double>(m_OutRate) / m_InRate * (n + 2.0 * (m_HalfLength + 16))));
}

// Undoes the length above: at double rate and half length 32, 100 inputs give 392 outputs, and 392
// / 2 - 96 is 100. Short outputs give a negative result.
int KCOnTheFlySRC::RateUnConvertLength(int n) const {
    if (m_InRate < 1) return 0;
    if (m_InRate == m_OutRate) return n;
    return static_cast<int>(std::ceil(static_cast<double>(m_InRate) / m_OutRate * n)) -
           2 * (m_HalfLength + 16);
}

int SampleRateConvertLength(int n, int inRate, int outRate, int flags) {
    return KCOnTheFlySRC(inRate, outRate, flags).RateConvertLength(n);
}

int RateConvertFIR(const float* in, float* out, int n, int inRate, int outRate, int flags, int* offset,
                   double* table, double* window, float* ring) {
    KCOnTheFlySRC converter;
    // A null table selects the converter's own setup, and window and ring are then ignored. After
    // an error, neither the output nor the offset is written.
    const int error = table ? converter.InitPreallocated(inRate, outRate, flags, 1, table, window, ring)
                            : converter.Init(inRate, outRate, flags, 1);
    if (error == 0) converter.Convert(in, out, n, offset);
    return error;
}

} // namespace kvKelvoV13_1_0_186
