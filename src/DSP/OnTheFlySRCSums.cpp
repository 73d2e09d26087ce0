/*
 * Multiplies a row of weights with the matching window of each channel and adds up the products,
 * several at a time. One template, SumProducts, is built for two vector widths and for one to
 * eight channels, and ChooseOutSampleFunc picks the build that fits the processor and the channel
 * count. Float sums depend on the order of additions, so a design must pick before it sums its
 * rows.
 */
#include "DSP/OnTheFlySRC.h"

#include <cstring>
#include <utility>

// The sums of products that make a frame, for one to eight channels: with 16-byte vectors everywhere, and
// with 32-byte ones on processors that have them.
namespace kvKelvoV13_1_0_186 {

namespace {

using Vector4 = float __attribute__((vector_size(16)));
using Vector8 = float __attribute__((vector_size(32)));

// Copying bytes allows any address, which matters because a window can start at any frame of the
// ring.
template <class Vector> [[gnu::always_inline]] inline void Load(Vector& vector, const float* from) {
    std::memcpy(&vector, from, sizeof vector);
}

[[gnu::always_inline]] inline float Total(const Vector4& v) { return (v[0] + v[2]) + (v[1] + v[3]); }
[[gnu::always_inline]] inline float Total(const Vector8& v) {
    Vector4 low, high;
    std::memcpy(&low, &v, sizeof low);
    // Folds the upper four floats onto the lower four.
    std::memcpy(&high, reinterpret_cast<const char*>(&v) + sizeof low, sizeof high);
    return Total(low + high);
}

/// All channels of more than one are summed in the same order.
template <class Vector, int Channels>
[[gnu::always_inline]] inline void SumProducts(const float* weights, const float* samples, ptrdiff_t plane,
                                               int taps, float* frame) {
    // Five channels become 2 + 3 and eight become 4 + 4, so at most eight running sums are kept at
    // once. The second call starts half the planes further on.
    if constexpr (Channels > 4) {
        constexpr int half = Channels / 2;
        SumProducts<Vector, half>(weights, samples, plane, taps, frame);
        SumProducts<Vector, Channels - half>(weights, samples + half * plane, plane, taps, frame + half);
    } else {
        constexpr int width = sizeof(Vector) / sizeof(float);
        constexpr int chains = Channels == 1 ? 4 : 2; // additions that don't wait for each other
        Vector sums[Channels][chains] = {};
        Vector weight, sample;
        int i = 0;
        for (; i + chains * width <= taps; i += chains * width)
            for (int k = 0; k < chains; ++k) {
                Load(weight, weights + i + k * width);
                for (int c = 0; c < Channels; ++c) {
                    Load(sample, samples + c * plane + i + k * width);
                    sums[c][k] += weight * sample;
                }
            }
        for (; i + width <= taps; i += width) {
            Load(weight, weights + i);
            for (int c = 0; c < Channels; ++c) {
                Load(sample, samples + c * plane + i);
                sums[c][0] += weight * sample;
            }
        }
        // Needs at least one whole vector of taps. With 101 taps and a width of 8, the loops stop
        // at i = 96. The mask starts at entry 5 and reads three zeros and five ones, so of weights
        // 93 to 100 the first three, already added, count as 0. Nothing past the window is read.
        if (i < taps) { // the last vector again, without what was added already
            static constexpr float isNew[] = {0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1};
            Vector part;
            Load(part, isNew + 8 - width + taps - i);
            Load(weight, weights + taps - width);
            weight *= part;
            for (int c = 0; c < Channels; ++c) {
                Load(sample, samples + c * plane + taps - width);
                sums[c][1] += weight * sample;
            }
        }
        for (int c = 0; c < Channels; ++c) {
            Vector sum = sums[c][0] + sums[c][1];
            if constexpr (chains == 4) sum += sums[c][2] + sums[c][3];
            frame[c] = Total(sum);
        }
    }
}

template <int Channels>
void SumNarrow(const float* weights, const float* samples, ptrdiff_t plane, int taps, float* frame) {
    SumProducts<Vector4, Channels>(weights, samples, plane, taps, frame);
}

#ifdef __x86_64__
// The attribute allows these instructions in this function only, and inlining SumProducts carries
// them into its loops. It may run only where HasWideVectors is true.
template <int Channels>
[[gnu::target("avx2,fma")]] void SumWide(const float* weights, const float* samples, ptrdiff_t plane,
                                         int taps, float* frame) {
    SumProducts<Vector8, Channels>(weights, samples, plane, taps, frame);
}
bool HasWideVectors() { return __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma"); }
#else
// Gives the table of wide functions valid entries on other processors too.
template <int Channels> constexpr auto SumWide = SumNarrow<Channels>;
bool HasWideVectors() { return false; }
#endif

} // namespace

void KCOnTheFlySRC::ChooseOutSampleFunc() {
    // The numbers 0 to 7 unfold into tables for one to eight channels, so m_Channels must already
    // be set and in that range.
    m_FrameSum = [this]<int... Less>(std::integer_sequence<int, Less...>) {
        static constexpr FrameSum narrow[] = {SumNarrow<Less + 1>...};
        static constexpr FrameSum wide[] = {SumWide<Less + 1>...};
        return (HasWideVectors() ? wide : narrow)[m_Channels - 1];
    }
    (std::make_integer_sequence<int, 8>());
}

} // namespace kvKelvoV13_1_0_186
