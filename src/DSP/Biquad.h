#pragma once

// Second-order filter sections: equaliser bells, shelves, cuts, all-passes and Butterworth filters.
// Frequencies and rates are in Hz, gains in dB. Every function fills the coefficients that its filter has.

#include "Export.h"

#include <complex>
#include <cstdint>

namespace kvKelvoV13_1_0_186 {

template <class T> using TKelvoComplex = std::complex<T>;

/// H(z) = 2^shift (b0 + b1/z + b2/z²) / (1 + a1/z + a2/z²), with what its curve for the display needs.
struct BIQUAD {
    double b0 = 1, b1 = 0, b2 = 0;
    double a1 = 0, a2 = 0;
    int16_t* m_CurveCache = nullptr; ///< one value for each point of the curve; the caller's
    int16_t m_Computed = 0;          ///< 0: the section's curve must be computed
    int16_t m_Shift = 0;
    double m_Frequency = 0; ///< centre or corner, in radians a sample
    int32_t m_Position = 0; ///< the centre's place on the curve's axis, 0 to 1000
};
static_assert(sizeof(BIQUAD) == 72);

/// Bare coefficients, for code that filters sound.
template <class T> struct BqCfStruct { T b2{}, b0{}, b1{}, a2{}, a1{}; };
static_assert(sizeof(BqCfStruct<float>) == 20);

/// |H|² at a frequency, given as e^(-jw) and e^(-2jw).
KELVO_API double BiquadSqMag(const TKelvoComplex<double>& z1, const TKelvoComplex<double>& z2,
                             const BIQUAD& biquad);
KELVO_API double BiquadPhase(const TKelvoComplex<double>& z1, const TKelvoComplex<double>& z2,
                             const BIQUAD& biquad);
/// Scales the numerator down to 2 at most; returns the shift, which the section keeps. Coefficients that
/// aren't finite stay.
KELVO_API int Normalise_EqSec(BIQUAD* biquad);
/// The sum of the shifts, at most the limit.
KELVO_API int TotalShifts(int count, int limit, const BIQUAD* biquads);

/// Radians a sample, below half the rate.
KELVO_API double Translate_Frequency(double f, double rate);
/// First-order all-pass coefficients for a phase of 90° at w, and for one that moves w2 to w1.
KELVO_API double O1_Allp_90deg(double w);
KELVO_API double Ord1_Ph(double w);
KELVO_API double Ord1Ph2(double w1, double w2);

/// Move a prototype, designed at a quarter of the rate or at the fraction g of it, to the frequency.
KELVO_API void BiquadBilinear(const BIQUAD& proto, BIQUAD* out, double f, double rate);
KELVO_API void BiquadBilinearPreWarp(const BIQUAD& proto, BIQUAD* out, double f, double rate, double g);

KELVO_API void O2Butterworth(bool highpass, double f, BIQUAD* out, double rate);
KELVO_API void Ord1_AP(double f, BIQUAD* out, double rate);
KELVO_API void Ord2_AP(double f, double Q, BIQUAD* out, double rate);
KELVO_API void Ord2APPh(double f1, double f2, double k, BIQUAD* out, double rate);

/// Bells. Type 0 is symmetrical in boost and cut; the others keep the width of a fixed gain.
KELVO_API void OVBell(double f, double gain, double Q, BIQUAD* out, double rate);
KELVO_API void ComputeMitraBiquad(int type, double f, double Q, double gain, BIQUAD* out, double rate);
/// The bell that the design gives at `rate`, for code that runs at `refRate`.
KELVO_API void MitraBellWithRefSR(int type, double f, double Q, double gain, BIQUAD* out, double refRate,
                                  double rate);
KELVO_API void ComputeMitraBandPS(bool bandpass, double f, double Q, BIQUAD* out, double rate);
/// A copy whose gain at half the rate is multiplied by g, while 0 Hz and the given frequency keep theirs.
KELVO_API BIQUAD ModifyBQNom(const BIQUAD& biquad, double g, const TKelvoComplex<double>& z1,
                             const TKelvoComplex<double>& z2);

KELVO_API void Shelv(int type, bool high, double f, double gain, BIQUAD* out, double rate);
/// These two take the name of the side that they leave alone: true raises the low frequencies.
KELVO_API void ShelvCf(bool lowShelf, double f, double gain, BIQUAD* out, double rate);
KELVO_API void ResShelv(bool lowShelf, double f, double gain, double Q, BIQUAD* out, double rate);

/// The second section is a plain array: b0, b1, b2, a1, a2.
KELVO_API void Ord3_CutFilter(bool highpass, double f, double Q, BIQUAD* first, double* second, double rate);
/// The product of two first-order sections.
KELVO_API void DoubleOrd1(const BIQUAD& p, const BIQUAD& q, BIQUAD* out);
/// Fills (order + 1) / 2 sections, an odd one last. The base widens the filter.
KELVO_API void ButterworthOrd(bool highpass, int order, double f, double base, double rate, BIQUAD* out);
/// Fills `order` sections.
KELVO_API void Calc_Bandpass_ButterworthBiquads(double f0, double rate, int order, double Q, BIQUAD* out);
KELVO_API void CalcWarpedBandpassParams(double f0, double rate, double Q, double* w0, double* q);
KELVO_API void findResonatorRoots(const TKelvoComplex<double>& p, double W0, double Q,
                                  TKelvoComplex<double>* roots);
/// Coefficients of s², s and 1.
KELVO_API void Get_S_Domain_Filter_With_DC_Cutoff_And_Infinty_Gains(double W0, double Q, double gDC,
                                                                    double gMid, double gInf, double* num,
                                                                    double* den);
/// Moves real poles whose size lies between lo and hi to lo, and mirrors those above hi into the unit circle.
KELVO_API void FixBiquadStability(double* a1, double* a2, double lo, double hi);

} // namespace kvKelvoV13_1_0_186
