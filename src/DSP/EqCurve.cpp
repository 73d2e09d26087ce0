/*
 * Draws equaliser curves from squared magnitudes, either one section on its own or the sum of
 * several. The sum is kept up to date by differences: a section's cache holds exactly what it last
 * added to the points, so that this can be subtracted before the new curve goes in. Both ways skip
 * a section marked as computed and set that mark when done, so whoever changes coefficients must
 * clear it. The axis has to be laid out first, since the curves read its unit-circle values.
 */
#include "DSP/EqCurve.h"

#include "Params/Param.h"

#include <algorithm>
#include <cmath>

namespace kvKelvoV13_1_0_186 {

namespace {

using Complex = TKelvoComplex<double>;

/// The point at a section's own centre.
int CentrePoint(int count, const BIQUAD& biquad) {
    // Position 500 among 201 points gives 100.5, cut to point 100; the clamp keeps the index
    // inside the arrays.
    return std::clamp(int(biquad.m_Position * (count - 1) * 0.001 + 0.5), 0, count - 1);
}

double Level(double squaredMagnitude, double lowest, double scale) {
    return std::log10(std::max(lowest, squaredMagnitude)) * scale; // in this order NaN is the lowest, too
}
double CentreLevel(const BIQUAD& biquad, double scale) {
    const double w = biquad.m_Frequency;
    return Level(BiquadSqMag(std::polar(1.0, -w), std::polar(1.0, -2 * w), biquad), 1e-5, scale);
}

// Converting a double outside the range of int16_t is undefined, hence the clamp first. The
// fraction is cut towards zero, so levels between -1 and 1 become 0.
int16_t ToCache(double level) { return int16_t(std::clamp(level, -32768.0, 32767.0)); }

// The change is a whole number, so float points that start at whole heights get back to them
// without drift.
template <class T> void Add(KCPoint2D<T>& point, int change) { point.y = T(point.y + change); }

} // namespace

template <class T>
void KUInit_ZPlain_Axes(int count, KCPoint2D<T>* points, const sCONTROL_PARAM& frequency, Complex* z1,
                        Complex* z2, double sampleRate, double y) {
    const double step = count > 1 ? 1000.0 / (count - 1) : 0;
    double position = 0;
    for (int i = 0; i < count; ++i, position += step) {
        const double w = Translate_Frequency(frequency.StateToRealWorld(position), sampleRate);
        z1[i] = std::polar(1.0, -w);
        z2[i] = std::polar(1.0, -2 * w);
        points[i] = KCPoint2D<T>(T(std::round(position)), T(std::round(y)));
    }
}

template <class T>
void ComputeSingleBiquadCurve(int count, BIQUAD* biquad, KCPoint2D<T>* points, const Complex* z1,
                              const Complex* z2, double scale) {
    if (!points || biquad->m_Computed || count < 1) return;
    for (int i = 0; i < count; ++i) points[i].y = T(Level(BiquadSqMag(z1[i], z2[i], *biquad), 1e-10, scale));
    // The centre usually falls between two points; taking the level at the exact frequency keeps a
    // narrow peak at its full height.
    points[CentrePoint(count, *biquad)].y = T(CentreLevel(*biquad, scale));
    biquad->m_Computed = 1;
}

template <class T>
int Compute_Eq_Curve(int count, int sections, BIQUAD* biquads, KCPoint2D<T>* points, const Complex* z1,
                     const Complex* z2, double scale) {
    if (count < 1) return 0;
    for (BIQUAD* biquad = biquads; biquad != biquads + sections; ++biquad) {
        int16_t* cache = biquad->m_CurveCache;
        if (biquad->m_Computed || !cache) continue;
        // Must run before the cache is refilled, as the old values are known nowhere else.
        for (int i = 0; i < count; ++i) Add(points[i], -cache[i]);

        const int centre = CentrePoint(count, *biquad);
        // The walk below can stop early, and a stale value beyond its end would be subtracted next
        // time without having been added.
        std::fill_n(cache, count, int16_t{0});
        cache[centre] = ToCache(CentreLevel(*biquad, scale));
        Add(points[centre], cache[centre]);
        // Each side goes on while the previous point's value isn't 0. Levels of 3.2, 1.4, 0.6 are
        // stored as 3, 1, 0, and the 0 ends that side; a centre of 0 ends both at once.
        for (const int step : {-1, 1})
            for (int i = centre + step; i >= 0 && i < count && cache[i - step] != 0; i += step) {
                cache[i] = ToCache(Level(BiquadSqMag(z1[i], z2[i], *biquad), 1e-5, scale));
                Add(points[i], cache[i]);
            }
        biquad->m_Computed = 1;
    }
    return 0;
}

template KELVO_API void KUInit_ZPlain_Axes(int, KCPoint2D<short>*, const sCONTROL_PARAM&, Complex*, Complex*,
                                           double, double);
template KELVO_API void KUInit_ZPlain_Axes(int, KCPoint2D<float>*, const sCONTROL_PARAM&, Complex*, Complex*,
                                           double, double);
template KELVO_API void ComputeSingleBiquadCurve(int, BIQUAD*, KCPoint2D<short>*, const Complex*,
                                                 const Complex*, double);
template KELVO_API void ComputeSingleBiquadCurve(int, BIQUAD*, KCPoint2D<float>*, const Complex*,
                                                 const Complex*, double);
template KELVO_API int Compute_Eq_Curve(int, int, BIQUAD*, KCPoint2D<short>*, const Complex*, const Complex*,
                                        double);
template KELVO_API int Compute_Eq_Curve(int, int, BIQUAD*, KCPoint2D<float>*, const Complex*, const Complex*,
                                        double);

} // namespace kvKelvoV13_1_0_186
