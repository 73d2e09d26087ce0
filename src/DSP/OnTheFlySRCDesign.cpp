/*
 * Turns two rates and a flag into a filter length, a cutoff and a number of phases, then lays out
 * the rows of weights and the ring of input frames and fills the rows. Init and InitPreallocated
 * take the same path, from SetRates through LayOutRing and Design to InitFilter, and differ in
 * whose buffers hold the result. The order counts: each step reads what earlier ones have set, and
 * Design leaves the ring full of ones, which InitFilter clears. A failure on this path empties the
 * design and leaves its error code.
 */
#include "DSP/OnTheFlySRC.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <utility>

namespace kvKelvoV13_1_0_186 {

namespace {

constexpr double kPi = std::numbers::pi;
// In floats. Eight channels of 512 frames fill it exactly, without second copies.
constexpr uint64_t kCallersRing = 4096;

int PhasesOfFrame(int flags) { return flags == eSRCShortCoarse ? 512 : 1000; }

double Sinc(double x) { return x == 0 ? 1 : std::sin(x) / x; }

/// The modified Bessel function of order 0 (Abramowitz and Stegun, 9.8.1 and 9.8.2).
double I0(double x) {
    // Horner's rule, so the coefficients run from the highest power down to the constant: 2, 3, 4
    // gives (2t + 3)t + 4.
    const auto polynomial = [](double t, auto... coefs) {
        double sum = 0;
        ((sum = sum * t + coefs), ...);
        return sum;
    };
    x = std::abs(x);
    if (x < 3.75) {
        const double t = x / 3.75;
        return polynomial(t * t, 0.0045813, 0.0360768, 0.2659732, 1.2067492, 3.0899424, 3.5156229, 1.0);
    }
    return std::exp(x) / std::sqrt(x) *
           polynomial(3.75 / x, 0.00392377, -0.01647633, 0.02635537, -0.02057706, 0.00916281, -0.00157565,
                      0.00225319, 0.01328592, 0.39894228);
}

/// At a distance from the centre of 0 to 1.
double Kaiser(double beta, double distance) {
    // Falls from 1 at the centre to 1 / I0(beta) at a distance of 1. The maximum keeps rounding
    // from putting a negative number under the root.
    return I0(beta * std::sqrt(std::max(1 - distance * distance, 0.0))) / I0(beta);
}

} // namespace

// ---- Lengths and cutoff ----

int KCOnTheFlySRC::SetFilter(int inRate, int outRate, int32_t* halfLength, int flags) {
    m_Flags = flags;
    const int lower = std::min(inRate, outRate);
    const double ratio = static_cast<double>(std::max(inRate, outRate)) / lower;
    // The first case that holds decides, so eSRCLong above 44100 Hz falls through to the lengths
    // by the lower rate. From 48000 to 16000 Hz the default gives 101 * 3 + 0.5, cut to 303 taps,
    // and thus a half of 151.
    const int length = outRate <= 44100 && flags == eSRCLong ? 201
                       : flags == eSRCShort                  ? 33
                       : flags == eSRCShortCoarse            ? 32
                       : lower <= 48000                      ? 101
                       : lower <= 90000                      ? 47
                                                             : 33;
    // The limit is far beyond all memory.
    const auto taps = static_cast<int>(std::min(length * ratio + 0.5, 1e9));
    *halfLength = taps / 2;
    return 0;
}

double KCOnTheFlySRC::CalcCutoffCorrection(int inRate, int outRate) {
    const int lower = std::min(inRate, outRate);
    const double guard = lower < 48000 ? 1000 : lower < 64000 ? 2000 : lower < 90000 ? 10000 : 16000;
    const double nyquist = lower / 2.0;
    // For 44100 Hz this is 21050 / 22050, about 0.955. At 2000 Hz or less the guard band would
    // leave nothing, hence the fixed value.
    return nyquist > guard ? (nyquist - guard) / nyquist : 0.85;
}

int KCOnTheFlySRC::SetRates(int inRate, int outRate, int flags, int channels) {
    // Clears the pointers too, so refused arguments leave nothing behind that could stream.
    Dispose();
    if (inRate < 1 || outRate < 1 || channels < 1 || channels > 8) return Fail(eOutOfRangeNumber);
    m_InRate = inRate;
    m_OutRate = outRate;
    m_Channels = channels;
    SetFilter(inRate, outRate, &m_HalfLength, flags);
    m_Cutoff = flags == eSRCShortCoarse ? 0.85 : CalcCutoffCorrection(inRate, outRate);
    m_Phases = PhasesOfFrame(flags);
    // Design steps through the sinc by m_Phases entries for each input frame, so fewer phases
    // stretch it and the cutoff follows the output's lower Nyquist frequency: 48000 to 16000 Hz
    // turns 1000 into 333.
    if (outRate < inRate)
        m_Phases = static_cast<int>(m_Phases * (static_cast<double>(outRate) / inRate) + 0.5);
    m_PhaseStep = static_cast<double>(inRate) / outRate;
    SetError(0);
    return 0;
}

// ---- Memory ----

KCOnTheFlySRC::KCOnTheFlySRC() : KUValidatable(eSomeThingNotInitailzed) {}
KCOnTheFlySRC::KCOnTheFlySRC(int inRate, int outRate, int flags) : KCOnTheFlySRC() {
    SetRates(inRate, outRate, flags, 1);
}
KCOnTheFlySRC::KCOnTheFlySRC(int inRate, int outRate, int flags, int channels) : KCOnTheFlySRC() {
    Init(inRate, outRate, flags, channels);
}
KCOnTheFlySRC::KCOnTheFlySRC(const KCOnTheFlySRC& other) : KCOnTheFlySRC() { *this = other; }
KCOnTheFlySRC::~KCOnTheFlySRC() = default;

KCOnTheFlySRC& KCOnTheFlySRC::operator=(const KCOnTheFlySRC& other) {
    if (this == &other) return *this;
    KUValidatable::operator=(other);
    // This also copies the pointers to the other converter's buffers. UseOwnMemory replaces them
    // below, or clears them when memory runs out.
    KSRateConversion::operator=(other);
    m_WindowKind = other.m_WindowKind;
    m_KaiserBeta = other.m_KaiserBeta;
    m_PreFilter = other.m_PreFilter;
    std::copy(std::begin(other.m_PreFilterState), std::end(other.m_PreFilterState), m_PreFilterState);
    if (!other.m_Rows || !UseOwnMemory()) return *this;
    const ptrdiff_t row = 2 * (m_HalfLength + ptrdiff_t{1});
    std::copy_n(other.m_Rows, m_Phases * row, m_Rows);
    std::copy_n(other.m_LastRow, row, m_LastRow);
    std::copy_n(other.m_Ring, m_Channels * m_Plane, m_Ring);
    return *this;
}

void KCOnTheFlySRC::Dispose() {
    // The window kind and the Kaiser beta lie outside this part, so they hold for later designs.
    KSRateConversion::operator=({});
    SetError(eSomeThingNotInitailzed);
}

int KCOnTheFlySRC::Fail(int error) {
    Dispose();
    SetError(error);
    return error;
}

bool KCOnTheFlySRC::LayOutRing(uint64_t capacity) {
    // A window of 2 * half + 1 frames must fit, and a power of two lets a mask wrap the index. A
    // half of 55 asks for 142 and gets the minimum of 512; a half of 303 asks for 638 and gets
    // 1024.
    const uint64_t frames = std::max(std::bit_ceil(2 * (m_HalfLength + uint64_t{16})), uint64_t{512});
    const uint64_t floats = frames * static_cast<uint64_t>(m_Channels);
    if (floats > capacity) return false;
    // Without room for second copies the echo is 0: Store then writes one place twice, and
    // SumFrames hands windows that run past the end to SumWrappedFrames.
    const bool twice = 2 * floats <= capacity;
    m_Mask = static_cast<uint32_t>(frames - 1);
    m_Echo = twice ? static_cast<uint32_t>(frames) : 0;
    m_Plane = static_cast<ptrdiff_t>(frames + m_Echo);
    return true;
}

bool KCOnTheFlySRC::UseOwnMemory() {
    const auto row = 2 * (m_HalfLength + uint64_t{1});
    // The count before scaling by the rates, which m_Phases doesn't exceed. One more row follows
    // for m_LastRow.
    const auto rows = static_cast<uint64_t>(PhasesOfFrame(m_Flags));
    const auto ring = static_cast<uint64_t>(m_Channels * m_Plane);
    if (m_RowMemory.ResizePtr((rows + 1) * row * sizeof(float)) != 0 ||
        m_RingMemory.ResizePtr(ring * sizeof(float)) != 0) {
        m_RowMemory.DisposePtr();
        Fail(eMemOutOfMemory);
        return false;
    }
    m_Rows = static_cast<float*>(m_RowMemory.GetPtr());
    m_LastRow = m_Rows + rows * row;
    m_Ring = static_cast<float*>(m_RingMemory.GetPtr());
    return true;
}

// ---- Design ----

bool KCOnTheFlySRC::IsDesign(int inRate, int outRate, int flags, int channels) const {
    return inRate == m_InRate && outRate == m_OutRate && flags == m_Flags && channels == m_Channels;
}

int KCOnTheFlySRC::Init(int inRate, int outRate, int flags, int channels) {
    // After InitPreallocated the rows are the caller's, so even an equal design must be made again
    // in the converter's own memory.
    const bool hasOwnMemory = m_Rows && m_Rows == m_RowMemory.GetPtr();
    if (!hasOwnMemory || !IsDesign(inRate, outRate, flags, channels)) {
        if (const int error = SetRates(inRate, outRate, flags, channels)) return error;
        // Can't fail without a limit, so the result needs no check.
        LayOutRing(UINT64_MAX);
        if (!UseOwnMemory()) return GetError();
        Design();
    }
    InitFilter(flags == eSRCShortCoarse);
    SetError(0);
    return 0;
}

int KCOnTheFlySRC::InitPreallocated(int inRate, int outRate, int flags, int channels, double* table,
                                    double* window, float* ring) {
    if (!table || !window || !ring) {
        SetError(eMemNullPointer);
        return eMemNullPointer;
    }
    // A row is 2 * half + 1 weights and their sum, which take exactly the space of half + 1
    // doubles: for a half of 50, 102 floats in 51 doubles. The table thus holds a row for each
    // phase, and the window the last row.
    auto* const rows = reinterpret_cast<float*>(table);
    auto* const lastRow = reinterpret_cast<float*>(window);
    const bool sameBuffers = rows == m_Rows && lastRow == m_LastRow && ring == m_Ring;
    if (!sameBuffers || !IsDesign(inRate, outRate, flags, channels)) {
        if (const int error = SetRates(inRate, outRate, flags, channels)) return error;
        if (!LayOutRing(kCallersRing)) return Fail(eMemOutOfMemory);
        m_Rows = rows;
        m_LastRow = lastRow;
        m_Ring = ring;
        Design();
    }
    InitFilter(flags == eSRCShortCoarse);
    SetError(0);
    return 0;
}

void KCOnTheFlySRC::CalcTable(double* table, int64_t length, int R) const {
    for (int64_t k = 0; k < length; ++k) table[k] = Sinc(static_cast<double>(k) * m_Cutoff * kPi / R);
}

void KCOnTheFlySRC::CalcWindow(double* window, int count) {
    const int H = count - 1;
    if (m_WindowKind == 3) m_KaiserBeta = 8.555504641634386;
    for (int i = 0; i < H; ++i) {
        switch (m_WindowKind) {
        case 0: // in steps of a 5000th
            window[i] = static_cast<float>(Kaiser(20, 1 - std::floor(i * 5000.0 / H + 0.5) / 5000));
            break;
        case 2: {
            // The slope covers the outer half, and the rest is 1. With H = 50 it is 25 values long
            // and reaches 1 at i = 24; counting from i + 1 keeps the outermost value above 0.
            const int slope = H / 2;
            const double sine = i < slope ? std::sin((i + 1) * (kPi / 2) / slope) : 1;
            window[i] = sine * sine;
            break;
        }
        default: window[i] = Kaiser(m_KaiserBeta, static_cast<double>(H - i) / H);
        }
    }
    window[H] = 1;
}

/// Finishes the weights of each phase, so that a frame is a plain sum of products. The last row's memory
/// holds the window until then, and the ring that row.
void KCOnTheFlySRC::Design() {
    const int H = m_HalfLength, taps = 2 * H + 1;
    const int R = PhasesOfFrame(m_Flags);
    const int64_t tableLength = m_Flags == eSRCShortCoarse ? CalcTableLenPython() : CalcTableLen();
    // Brings the sum of each row close to 1, since a sinc stretched by a lower cutoff or output
    // rate adds up to proportionally more.
    const double gain = m_OutRate < m_InRate ? m_Cutoff * m_OutRate / m_InRate : m_Cutoff;
    auto* const window = reinterpret_cast<double*>(m_LastRow);
    CalcWindow(window, H + 1);

    // From here Row(m_Phases) lies in the ring, because the loop still reads the window from the
    // real last row. The ring has at least 2 * half + 32 floats, enough for one row.
    float* const lastRow = std::exchange(m_LastRow, m_Ring);
    for (int a = 0; a <= H; ++a) {
        // Frame H - a lies a + phase / m_Phases input frames from the output's place, and in the
        // mirrored row frame H + a + 1 lies just as far away on the other side. For a = 2 and
        // phase 250 of 1000 that is 2.25, and in row 750 it is 3 - 0.75. So one sinc value serves
        // both, while the window stays fixed to the frames.
        const double left = window[H - a] * gain, right = a < H ? window[H - a - 1] * gain : 0;
        for (int phase = 0; phase <= m_Phases; ++phase) {
            const int64_t entry = int64_t{a} * m_Phases + phase;
            // With as many phases as R, the last phase at a = H gives entry (H + 1) * R, just past
            // the table's end, and its weight is 0.
            const double sinc =
                entry < tableLength ? Sinc(static_cast<double>(entry) * m_Cutoff * kPi / R) : 0;
            Row(phase)[H - a] = static_cast<float>(left * sinc);
            if (a < H) Row(m_Phases - phase)[H + a + 1] = static_cast<float>(right * sinc);
        }
    }
    m_LastRow = std::copy_n(m_Ring, taps, lastRow) - taps;

    // Summed like samples, so that a constant input comes out unchanged.
    ChooseOutSampleFunc();
    std::fill_n(m_Ring, m_Channels * m_Plane, 1.0F);
    for (int phase = 0; phase <= m_Phases; ++phase) {
        float sums[8];
        SumFrames(Row(phase), 0, sums);
        // All channels hold ones, so the first sum serves every channel. It goes behind the last
        // weight, where FilteredFrame reads it as its divisor.
        Row(phase)[taps] = sums[0];
    }

    BIQUAD preFilter;
    O2Butterworth(false, 12000, &preFilter, m_InRate);
    SaveBiquadCoefs(preFilter, &m_PreFilter);
}

void KCOnTheFlySRC::InitFilter(bool) {
    if (!m_Ring) return;
    std::fill_n(m_Ring, m_Channels * m_Plane, 0.0F);
    m_Phase = 0;
    m_Read = 0;
    // The first windows reach back into cleared frames, so a stream starts out of silence.
    m_Write = static_cast<uint32_t>(2 * m_HalfLength + 17);
    for (auto& state : m_PreFilterState) state = {};
}

// ---- The filter before the fast conversion ----

double KCOnTheFlySRC::Translate_Frequency(double f, double rate) {
    // The namespace is needed: the bare name would find this member and call it without end. The
    // same holds for the next three.
    return kvKelvoV13_1_0_186::Translate_Frequency(f, rate);
}
double KCOnTheFlySRC::O1_Allp_90deg(double w) { return kvKelvoV13_1_0_186::O1_Allp_90deg(w); }
void KCOnTheFlySRC::BiquadBilinear(const BIQUAD& proto, BIQUAD* out, double f, double rate) {
    kvKelvoV13_1_0_186::BiquadBilinear(proto, out, f, rate);
}
void KCOnTheFlySRC::O2Butterworth(bool highpass, double f, BIQUAD* out, double rate) {
    kvKelvoV13_1_0_186::O2Butterworth(highpass, f, out, rate);
}
// The values go in by position, starting with b2, so sorting them by name would swap coefficients.
void KCOnTheFlySRC::SaveBiquadCoefs(const BIQUAD& b, BqCfStruct<float>* coefs) {
    *coefs = {static_cast<float>(b.b2), static_cast<float>(b.b0), static_cast<float>(b.b1),
              static_cast<float>(b.a2), static_cast<float>(b.a1)};
}

} // namespace kvKelvoV13_1_0_186
