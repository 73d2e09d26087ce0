/*
 * Lays out the frequency axis of a curve by stepping evenly through a parameter's range of 0 to
 * 1000 and storing, for each point, the two unit-circle values that the magnitude formula takes.
 */
#include "DSP/EqCurve.h"

#include "Params/Param.h"

#include <cmath>

namespace kvKelvoV13_1_0_186 {

template <class T>
void KUInit_ZPlain_Axes(int count, KCPoint2D<T>* points, const sCONTROL_PARAM& frequency,
                        TKelvoComplex<double>* z1, TKelvoComplex<double>* z2, double sampleRate, double y) {
    // 501 points lie 2 apart; a single point stays at 0, without a division by zero.
    const double step = count > 1 ? 1000.0 / (count - 1) : 0;
    double position = 0;
    for (int i = 0; i < count; ++i, position += step) {
        const double w = Translate_Frequency(frequency.StateToRealWorld(position), sampleRate);
        z1[i] = std::polar(1.0, -w);
        z2[i] = std::polar(1.0, -2 * w);
        // Only the drawn place is rounded: at a step of 3.33 the second point sits at 3, but its
        // angle belongs to 3.33.
        points[i] = KCPoint2D<T>(T(std::round(position)), T(std::round(y)));
    }
}

template KELVO_API void KUInit_ZPlain_Axes(int, KCPoint2D<short>*, const sCONTROL_PARAM&,
                                           TKelvoComplex<double>*, TKelvoComplex<double>*, double, double);
template KELVO_API void KUInit_ZPlain_Axes(int, KCPoint2D<float>*, const sCONTROL_PARAM&,
                                           TKelvoComplex<double>*, TKelvoComplex<double>*, double, double);

} // namespace kvKelvoV13_1_0_186
