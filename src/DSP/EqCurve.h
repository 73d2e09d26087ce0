#pragma once

// The magnitude curve of a section or a whole equaliser, for the display. The frequencies of its points come
// as e^(-jw) and e^(-2jw), so that nothing needs trigonometry while a knob turns. T is short or float.

#include "Core/Geometry.h"
#include "DSP/Biquad.h"

namespace kvKelvoV13_1_0_186 {

class sCONTROL_PARAM;

/// Spreads the points over the scale of a frequency parameter, and puts them at height y.
template <class T>
KELVO_API void KUInit_ZPlain_Axes(int count, KCPoint2D<T>* points, const sCONTROL_PARAM& frequency,
                                  TKelvoComplex<double>* z1, TKelvoComplex<double>* z2, double sampleRate,
                                  double y);

/// Writes a section's curve, in dB with a scale of 10, unless it is marked as computed.
template <class T>
KELVO_API void ComputeSingleBiquadCurve(int count, BIQUAD* biquad, KCPoint2D<T>* points,
                                        const TKelvoComplex<double>* z1, const TKelvoComplex<double>* z2,
                                        double scale);

/// Brings the sum curve up to date: each section that isn't marked as computed takes back what it added, and
/// adds its present curve, from its centre outwards as far as it shows. Always 0.
template <class T>
KELVO_API int Compute_Eq_Curve(int count, int sections, BIQUAD* biquads, KCPoint2D<T>* points,
                               const TKelvoComplex<double>* z1, const TKelvoComplex<double>* z2,
                               double scale);

} // namespace kvKelvoV13_1_0_186
