/*
 * Computes the coefficients of second-order sections for bells, shelves, cuts and band-passes, and
 * the level and phase of a finished section. Most designs turn the frequency into an angle per
 * sample with `Translate_Frequency` and then either move a prototype there or mix a direct path
 * with an all-pass, whose turned phase adds or cancels. The denominator's leading coefficient is
 * scaled to 1 and not stored. The bells and shelves take their gain in dB, and 0 dB gives the
 * identity. `MitraBellWithRefSR` goes further and searches for a design that matches another one.
 */
#include "DSP/Biquad.h"

#include "DSP/Conversions.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kvKelvoV13_1_0_186 {

namespace {

using Complex = TKelvoComplex<double>;
constexpr double kPi = std::numbers::pi;
// Keeps frequencies just below half the rate, where the tangents of the designs would grow without
// bound.
constexpr double kHighestFraction = 0.49999999;

// Leaves `m_Shift` and `m_Frequency` alone. The values arrive as copies, so they may be computed
// from the very section that is overwritten.
void SetCoefs(BIQUAD* out, double b0, double b1, double b2, double a1, double a2) {
    out->b0 = b0;
    out->b1 = b1;
    out->b2 = b2;
    out->a1 = a1;
    out->a2 = a2;
}
void SetIdentity(BIQUAD* out) { SetCoefs(out, 1, 0, 0, 0, 0); }

double SqMagAt(double w, const BIQUAD& biquad) {
    return BiquadSqMag(std::polar(1.0, -w), std::polar(1.0, -2 * w), biquad);
}

/// The coefficient of an all-pass whose width is given by a tangent.
double WidthToCoef(double tangent) { return (1 - tangent) / (1 + tangent); }
// A greater Q gives a smaller tangent and a coefficient nearer to 1, hence a narrower all-pass. Q
// = 1 gives the tangent 0.5 and the coefficient 1/3.
double QToCoef(double Q) { return WidthToCoef(std::tan(std::atan(0.5) / Q)); }

/// How far a filter that was designed for a gain of 10 is mixed with a direct path to reach gain G.
struct KSMix {
    // With K = 10, G = 10 gives effect 1, the pure design; G = 1 gives one half each, which
    // cancels out; G = 0.1 gives effect 0, the inverted design. G and 1/G swap the two shares, so
    // a cut exactly undoes the boost. `effect` must be declared before `direct`, which is computed
    // from it.
    KSMix(double G, double K) : effect((10 * G - 1) / ((K - 1) * (G + 1))), direct(1 - effect) {}
    double effect, direct;
};

// Replaces each unit delay z1 by the all-pass (t + z1) / (1 + t * z1), which bends the frequency
// axis but keeps the levels; t = 0 changes nothing. `n` brings the leading coefficient of the
// denominator back to 1.
void MoveByAllPass(const BIQUAD& p, BIQUAD* out, double t) {
    const double tt = t * t;
    const double n = 1 / (p.a2 * tt + p.a1 * t + 1);
    SetCoefs(out, (p.b0 + p.b1 * t + p.b2 * tt) * n, (2 * p.b0 * t + (tt + 1) * p.b1 + 2 * p.b2 * t) * n,
             (p.b0 * tt + p.b1 * t + p.b2) * n, ((tt + 1) * p.a1 + 2 * t + 2 * p.a2 * t) * n,
             (p.a1 * t + tt + p.a2) * n);
}

} // namespace

// ---- Questions ----

double BiquadSqMag(const Complex& z1, const Complex& z2, const BIQUAD& b) {
    // The power of two restores what `Normalise_EqSec` took out of the numerator.
    const Complex numerator = std::ldexp(1.0, b.m_Shift) * (b.b0 + b.b1 * z1 + b.b2 * z2);
    return std::norm(numerator) / std::norm(1.0 + b.a1 * z1 + b.a2 * z2);
}

double BiquadPhase(const Complex& z1, const Complex& z2, const BIQUAD& b) {
    // Denominator minus numerator: a lag counts as positive. The difference of the two angles
    // isn't wrapped, so it can go beyond half a turn.
    return std::arg(1.0 + b.a1 * z1 + b.a2 * z2) - std::arg(b.b0 + b.b1 * z1 + b.b2 * z2);
}

int Normalise_EqSec(BIQUAD* b) {
    b->m_Shift = 0;
    // An infinite coefficient would never get down to 2 by halving, and the loop wouldn't end.
    if (!std::isfinite(b->b0) || !std::isfinite(b->b1) || !std::isfinite(b->b2)) return 0;
    double highest = std::max({std::abs(b->b0), std::abs(b->b1), std::abs(b->b2)});
    // A highest value of 9 is halved to 4.5, 2.25 and 1.125: the shift is 3, and the numerator is
    // divided by 8.
    for (; highest > 2; highest /= 2) ++b->m_Shift;
    for (double* coef : {&b->b0, &b->b1, &b->b2}) *coef = std::ldexp(*coef, -b->m_Shift);
    return b->m_Shift;
}

int TotalShifts(int count, int limit, const BIQUAD* biquads) {
    int sum = 0;
    for (int i = 0; i < count; ++i) sum += biquads[i].m_Shift;
    return std::min(sum, limit);
}

// ---- Frequencies and all-passes ----

double Translate_Frequency(double f, double rate) { return 2 * kPi * std::min(f / rate, kHighestFraction); }

double O1_Allp_90deg(double w) {
    if (std::cos(w) == 0) return 0;
    const double t = Ord1_Ph(w);
    // The two expressions are reciprocals of each other; the one of size at most 1 keeps the pole
    // of the all-pass from leaving the unit circle.
    return std::abs(t) > 1 ? (-1 - std::sin(w)) / std::cos(w) : t;
}
// The coefficient with which a first-order all-pass turns the phase by 90 degrees at w. A quarter
// of the rate gives 0, a plain delay.
double Ord1_Ph(double w) { return std::cos(w) == 0 ? 0 : (std::sin(w) - 1) / std::cos(w); }
double Ord1Ph2(double w1, double w2) {
    const double divisor = 1 - std::cos(w1 + w2);
    // With this coefficient the all-pass turns the phase at w1 by w2, so `MoveByAllPass` brings
    // what a prototype has at w2 to w1. Equal angles give 0; w2 at a quarter turn gives the same
    // as `Ord1_Ph(w1)`.
    return divisor == 0 ? 0 : (std::cos(w2) - std::cos(w1)) / divisor;
}

// The prototype has to be designed for a quarter of the rate; that place moves to f.
void BiquadBilinear(const BIQUAD& proto, BIQUAD* out, double f, double rate) {
    const double w = Translate_Frequency(f, rate);
    MoveByAllPass(proto, out, O1_Allp_90deg(w));
    out->m_Frequency = w;
}
// Here the prototype's place is free: `g` is its frequency as a fraction of the rate.
void BiquadBilinearPreWarp(const BIQUAD& proto, BIQUAD* out, double f, double rate, double g) {
    const double w = Translate_Frequency(f, rate);
    MoveByAllPass(proto, out, Ord1Ph2(w, 2 * kPi * std::min(g, kHighestFraction)));
    out->m_Frequency = w;
}

void Ord1_AP(double f, BIQUAD* out, double rate) {
    const double w = Translate_Frequency(f, rate);
    const double t = Ord1_Ph(w);
    SetCoefs(out, t, 1, 0, t, 0);
    out->m_Frequency = w;
}

void Ord2_AP(double f, double Q, BIQUAD* out, double rate) {
    const double c = QToCoef(Q);
    const double t = O1_Allp_90deg(Translate_Frequency(f, rate));
    const double n = 1 / (t * t * c + 1);
    const double outer = (t * t + c) * n, middle = 2 * n * t * (c + 1);
    // The numerator is the denominator in reverse order, which makes the level 1 at every
    // frequency. At f the phase is turned by 180 degrees. `m_Frequency` isn't set here.
    SetCoefs(out, outer, middle, 1, middle, outer);
}

void Ord2APPh(double f1, double f2, double k, BIQUAD* out, double rate) {
    const double w1 = Translate_Frequency(f1, rate);
    const double d = -std::cos(w1);
    const Complex u = std::polar(1.0, -Translate_Frequency(f2, rate));
    // The all-pass is to have this value at f2, a point on the unit circle with the real part k.
    // The maximum guards the root against a k slightly beyond 1.
    const Complex T(k, -std::sqrt(std::max(1 - k * k, 0.0)));
    // Solves the all-pass equation at f2 for c, with d already fixing the half turn at f1. The
    // solution is real, and `real()` drops what rounding leaves.
    const double c = ((T + T * d * u - d * u - u * u) / (1.0 + d * u - T * d * u - T * u * u)).real();
    SetCoefs(out, c, d * (1 + c), 1, d * (1 + c), c);
    out->m_Frequency = w1;
}

// ---- Bells and bands ----

void OVBell(double f, double gain, double Q, BIQUAD* out, double rate) {
    // Without this return the division by G * G - 1 below would be 0 / 0.
    if (gain == 0) return SetIdentity(out);
    const double G = dbToGain(gain);
    // The ratio from the centre to either edge of the band: Q = 1 gives 1.618, so the edges are
    // 0.618 f and 1.618 f, and their distance is f / Q.
    const double e = (std::sqrt(1 / (Q * Q) + 4) + 1 / Q) / 2;
    // The third argument equals (G - 1) / (G + 1). With this cosine the squared level at the lower
    // edge is G, which is half the gain in dB.
    Ord2APPh(f, f / e, (1 - G) * (1 - G) / (G * G - 1), out, rate);
    const BIQUAD a = *out;
    const double plus = 1 + G, minus = 1 - G;
    // Half of (1 + G) + (1 - G) * all-pass: where the all-pass gives 1 the level is 1, and at the
    // centre, where it gives -1, the level is G.
    SetCoefs(out, (minus * a.b0 + plus) / 2, (plus * a.a1 + minus * a.b1) / 2,
             (plus * a.a2 + minus * a.b2) / 2, a.a1, a.a2);
}

void ComputeMitraBiquad(int type, double f, double Q, double gain, BIQUAD* out, double rate) {
    const double w = Translate_Frequency(f, rate);
    out->m_Frequency = w;
    if (gain == 0) return SetIdentity(out);
    const double G = dbToGain(gain);
    // The bound keeps the angle below a quarter turn, beyond which the tangent turns negative.
    const double c = WidthToCoef(std::tan(std::min(w / Q / 2, 1.5)));
    const double d = (c + 1) * -std::cos(w);
    // Type 0 designs for the wanted gain directly. The other types design for 10 and reach G
    // through `KSMix`, which makes boost and cut mirror images.
    const double K = type != 0 ? 10 : G;
    const double m = (1 - K) / 2, p = (K + 1) / 2;
    const double b0 = m * c + p, b2 = p * c + m;
    if (type == 0) return SetCoefs(out, b0, d, b2, d, c);
    const KSMix mix(G, K);
    // The leading coefficient of the mixed denominator; dividing by it makes that 1 again.
    const double s = b0 * mix.direct + mix.effect;
    SetCoefs(out, (b0 * mix.effect + mix.direct) / s, d / s, (b2 * mix.effect + mix.direct * c) / s, d / s,
             (b2 * mix.direct + mix.effect * c) / s);
}

void ComputeMitraBandPS(bool bandpass, double f, double Q, BIQUAD* out, double rate) {
    const double w = Translate_Frequency(f, rate);
    const double c = WidthToCoef(std::tan(std::min(w / Q / 2, 1.5676547341413052)));
    const double s = bandpass ? -1 : 1;
    const double a1 = (c + 1) * -std::cos(w);
    // Half of 1 minus the all-pass passes the band, half of 1 plus the all-pass stops it: at f the
    // all-pass gives -1, so the results are 1 and 0.
    SetCoefs(out, (c * s + 1) / 2, (s + 1) * a1 / 2, (c + s) / 2, a1, c);
}

// Makes a new numerator that keeps the level at frequency 0 and at the place of z1 and z2, while
// the level at half the rate is multiplied by g. The denominator stays. z2 must not be 1, or
// `alpha`, the divisor, is 0.
BIQUAD ModifyBQNom(const BIQUAD& biquad, double g, const Complex& z1, const Complex& z2) {
    BIQUAD out = biquad;
    const double sum = biquad.b0 + biquad.b1 + biquad.b2, difference = biquad.b0 - biquad.b1 + biquad.b2;
    // The sum b0 + b2 that, together with the new b1, meets the conditions at 0 and at half the
    // rate. How it is split between b0 and b2 is still free.
    const double outer = (sum + g * difference) / 2;
    out.b1 = (sum - g * difference) / 2;
    const Complex rest = out.b1 * z1 + outer * z2;
    // With b2 = outer - b0, the squared size of the numerator at z1 is a quadratic in b0; its
    // greater root is taken.
    const double alpha = std::norm(1.0 - z2);
    const double beta = 2 * ((1.0 - z2) * std::conj(rest)).real();
    const double gamma = std::norm(rest) - std::norm(biquad.b0 + biquad.b1 * z1 + biquad.b2 * z2);
    out.b0 = (std::sqrt(std::max(beta * beta - 4 * alpha * gamma, 0.0)) - beta) / (2 * alpha);
    out.b2 = outer - out.b0;
    return out;
}

namespace {

/// Looks between two places for the one whose level is the wanted one: each pass interpolates, the place
/// being nearer to the end with the smaller error. `measure(x)` answers dB / wanted - 1, and falls from
/// `above` to `below`.
template <class Measure>
double FindLevel(double start, double above, double below, double tolerance, Measure measure) {
    // The assumed errors at the ends, 1 and -1, fit a measure that is 1 at full gain and -1 at 0
    // dB.
    double x = start, aboveError = 1, belowError = -1;
    for (int pass = 0; pass < 20; ++pass) {
        const double error = measure(x);
        if (std::abs(error) <= tolerance) break;
        (error > 0 ? above : below) = x;
        (error > 0 ? aboveError : belowError) = error;
        // Say the ends are 0.25 and 4, and x = 1 has the error 0.5. Then `above` becomes 1, and
        // the next x is (1 * 1 + 4 * 0.5) / 1.5 = 2. The errors have opposite signs, so the
        // divisor stays positive.
        x = (above * -belowError + below * aboveError) / (aboveError - belowError);
    }
    return x;
}

} // namespace

// Designs a bell for `refRate` that follows the one designed at `rate`. It matches the level at
// half of `refRate` and at the centre, and then adjusts Q until the half-gain place agrees too.
void MitraBellWithRefSR(int type, double f, double Q, double gain, BIQUAD* out, double refRate, double rate) {
    if (gain == 0) return SetIdentity(out);
    BIQUAD original;
    ComputeMitraBiquad(type, f, Q, gain, &original, rate);
    const double nyquistGain = std::sqrt(SqMagAt(kPi * refRate / rate, original));
    // The centre can't be reached at `refRate`, so its upper limit becomes the centre, with the
    // level that the original has there.
    if (f > refRate / 2) {
        gain = GainTodb(nyquistGain);
        f = refRate / 2;
        if (gain == 0) return SetIdentity(out);
    }
    const double half = gain / 2;
    const auto error = [half](double w, const BIQUAD& biquad) {
        // 0 where the level is half the gain in dB. Dividing by the signed half makes boosts and
        // cuts behave alike.
        return 10 * std::log10(SqMagAt(w, biquad)) / half - 1;
    };

    const double w = Translate_Frequency(f, rate);
    const double e = (std::sqrt(4 * Q * Q + 1) + 1) / (2 * Q);
    // The search runs below the centre, between w with the full gain and 0 with none, and begins
    // at the edge that Q suggests.
    const double halfPlace = FindLevel(w / e, w, 0, 0.05, [&](double x) { return error(x, original); });
    const double refW = Translate_Frequency(f, refRate);
    // The same frequency as an angle at `refRate`.
    const double refHalfPlace = halfPlace * refW / w;

    BIQUAD matched;
    // The result is left in `matched` by the last pass; the returned factor isn't needed. A
    // greater q narrows the bell and lowers the level at the half-gain place, as `FindLevel`
    // requires.
    FindLevel(1, 0.25, 4, 0.01, [&](double q) {
        ComputeMitraBiquad(type, f, q * Q, gain, &matched, refRate);
        // A plain bell has the level 1 at half the rate, so multiplying by `nyquistGain` gives the
        // level wanted there.
        matched = ModifyBQNom(matched, nyquistGain, std::polar(1.0, -refW), std::polar(1.0, -2 * refW));
        return error(refHalfPlace, matched);
    });
    SetCoefs(out, matched.b0, matched.b1, matched.b2, matched.a1, matched.a2);
    out->m_Frequency = matched.m_Frequency;
}

// ---- Shelves ----

void Shelv(int type, bool high, double f, double gain, BIQUAD* out, double rate) {
    const double w = Translate_Frequency(f, rate);
    out->m_Frequency = w;
    if (gain == 0) return SetIdentity(out);
    const double G = dbToGain(gain);
    const double t = O1_Allp_90deg(w);
    const double K = type != 0 ? 10 : G;
    // The sign of m decides on the side: at frequency 0 the all-pass gives 1, so the level is p +
    // m, which is 1 for a high shelf and K for a low one. At half the rate it is p - m.
    const double m = high ? (1 - K) / 2 : (K - 1) / 2, p = (K + 1) / 2;
    const double b0 = m * t + p, b1 = p * t + m;
    if (type == 0) return SetCoefs(out, b0, b1, 0, t, 0);
    const KSMix mix(G, K);
    const double s = b0 * mix.direct + mix.effect;
    SetCoefs(out, (b0 * mix.effect + mix.direct) / s, (b1 * mix.effect + mix.direct * t) / s, 0,
             (b1 * mix.direct + mix.effect * t) / s, 0);
}

void ShelvCf(bool lowShelf, double f, double gain, BIQUAD* out, double rate) {
    if (gain == 0) return SetIdentity(out);
    const double G = dbToGain(gain);
    const double w = Translate_Frequency(f, rate);
    const double sign = lowShelf ? -1 : 1;
    // q is the cosine of the phase that the all-pass needs at f for a squared level of G, half the
    // gain in dB. A high shelf with G = 4 has q = 0.6 and the level 2 at f.
    const double q = sign * (G - 1) / (G + 1), h = sign * (1 - G) / 2;
    const double r = std::sqrt(1 - q * q);
    const double a1 = (q - std::cos(w)) / (1 - q * std::cos(w) + r * std::sin(w));
    SetCoefs(out, a1 * h + (G + 1) / 2, a1 * (G + 1) / 2 + h, 0, a1, 0);
    out->m_Frequency = w;
}

void ResShelv(bool lowShelf, double f, double gain, double Q, BIQUAD* out, double rate) {
    if (gain == 0) return SetIdentity(out);
    // A low shelf is a high shelf of the opposite gain, raised as a whole by k: the upper end
    // returns to 1 and the lower end gets the gain.
    const double k = lowShelf ? dbToGain(gain) : 1;
    const double A = std::pow(10.0, (lowShelf ? -gain : gain) / 40);
    const double w = Translate_Frequency(f, rate);
    const double T = std::tan(w / 2), TT = T * T;
    const double p = T / (std::sqrt(A) * Q), q = std::sqrt(A) * T / Q;
    const double n = 1 / (p + TT + 1 / A);
    SetCoefs(out, (q + TT + A) * n * k, 2 * n * k * (TT - A), (TT - q + A) * n * k, 2 * n * (TT - 1 / A),
             (TT - p + 1 / A) * n);
    out->m_Frequency = w;
}

// ---- Cuts ----

void O2Butterworth(bool highpass, double f, BIQUAD* out, double rate) {
    BIQUAD proto;
    // A prototype for a quarter of the rate, where its a1 is 0. The low-pass has the level 4 *
    // 0.2929 / 1.1716 = 1 at frequency 0.
    const double outer = highpass ? 0.292893218813453 : 0.292893218813452;
    SetCoefs(&proto, outer, highpass ? -0.585786437626906 : 0.585786437626904, outer, 0, 0.17157287525381);
    BiquadBilinear(proto, out, f, rate);
}

void Ord3_CutFilter(bool highpass, double f, double Q, BIQUAD* first, double* second, double rate) {
    const double c = QToCoef(Q);
    const double t = Ord1_Ph(Translate_Frequency(f, rate));
    const double n = 1 / (t * t * c + 1);
    const double a2 = (t * t + c) * n, a1 = 2 * n * t * (c + 1);
    // The low-pass is half the sum of a first-order and a second-order all-pass, the high-pass
    // half their difference. Their numerator contains the factor 1 + s * z1, which goes into
    // `first`; the remaining quadratic goes into `second`.
    const double s = highpass ? -1 : 1;
    const double u = s * a2 + t;
    // `second` is laid out as b0, b1, b2, a1, a2.
    second[0] = second[2] = s * u / 2;
    second[1] = ((t * a2 + a1) * s + t * a1 + 1 - u * s) * s / 2;
    second[3] = a1;
    second[4] = a2;
    SetCoefs(first, 1, s, 0, t, 0);
}

void DoubleOrd1(const BIQUAD& p, const BIQUAD& q, BIQUAD* out) {
    // Multiplies two first-order sections into one; their b2 and a2 are taken to be 0.
    SetCoefs(out, p.b0 * q.b0, p.b1 * q.b0 + q.b1 * p.b0, p.b1 * q.b1, p.a1 + q.a1, p.a1 * q.a1);
}

// Writes (order + 1) / 2 sections: one for each pair of poles and, for an odd order, a first-order
// one at the end. f must lie above 0 and below half the rate, as it isn't limited here.
void ButterworthOrd(bool highpass, int order, double f, double base, double rate, BIQUAD* out) {
    const double K = 1 / std::tan(kPi * f / rate), KK = K * K;
    const double g = std::pow(base, 2.0 / order);
    for (int k = 1; k <= order / 2; ++k, ++out) {
        // Order 2 with base 1 at a quarter of the rate has K = 1 and b = 1.414, so n = 0.2929, a1
        // = 0 and a2 = 0.1716, as in `O2Butterworth`.
        const double b = -2 * std::cos((2 * k + order - 1) * kPi / (2 * order)) / g;
        const double n = 1 / (KK + b * K + 1);
        const double top = highpass ? KK * n : n;
        SetCoefs(out, top, highpass ? -2 * top : 2 * top, top, 2 * (1 - KK) * n, (KK - b * K + 1) * n);
    }
    if (order % 2 == 0) return;
    const double n = 1 / (1 + K);
    SetCoefs(out, highpass ? K * n : n, highpass ? -K * n : n, 0, (1 - K) * n, 0);
}

// ---- Butterworth band-passes ----

namespace {

struct KSBand {
    KSBand(double f0, double rate, double Q) {
        const double lowEdge = f0 * (std::sqrt(1 / (Q * Q) + 4) - 1 / Q) / 2;
        const double low = 2 * rate * std::tan(kPi * lowEdge / rate);
        centre = 2 * rate * std::tan(kPi * f0 / rate);
        // The edges lie at equal ratios around the centre, so centre * centre / low is the upper
        // one.
        width = std::abs(centre * centre / low - low);
    }
    double centre, width; ///< in radians a second, as the bilinear mapping bends them
};

} // namespace

void CalcWarpedBandpassParams(double f0, double rate, double Q, double* w0, double* q) {
    const KSBand band(f0, rate, Q);
    *w0 = band.centre;
    *q = band.centre / band.width;
}

void findResonatorRoots(const Complex& p, double W0, double Q, Complex* roots) {
    // Turns one low-pass pole p into two band-pass poles, the roots of s * s - b * s + W0 * W0.
    // Their product is W0 * W0, their sum b.
    const Complex b = W0 / Q * p;
    const Complex root = std::sqrt(b * b - 4 * W0 * W0);
    roots[0] = (b - root) / 2.0;
    roots[1] = (b + root) / 2.0;
}

// Writes `order` sections, so `out` needs room for that many.
void Calc_Bandpass_ButterworthBiquads(double f0, double rate, int order, double Q, BIQUAD* out) {
    const KSBand band(f0, rate, Q);
    const double c = 2 * rate, cc = c * c;
    // A section with the poles whose sum and product are given.
    const auto add = [&](double sum, double product) {
        // The bilinear mapping of width * s / (s * s - sum * s + product), with s = c * (1 - z1) /
        // (1 + z1).
        const double n = 1 / (cc + product - sum * c);
        SetCoefs(out++, band.width * c * n, 0, -band.width * c * n, 2 * (product - cc) * n,
                 (cc + product + sum * c) * n);
    };
    Complex roots[2];
    // An odd order has the real pole -1. Its two roots are conjugate or both real, and share one
    // section in either case.
    if (order % 2 == 1) {
        findResonatorRoots(-1.0, band.centre, band.centre / band.width, roots);
        add((roots[0] + roots[1]).real(), (roots[0] * roots[1]).real());
    }
    for (int k = 0; k < order / 2; ++k) {
        const double angle = (2 * k + order + 1) * kPi / (2 * order);
        // The negative real part puts the pole on the stable side.
        const Complex pole(-std::abs(std::cos(angle)), std::sin(angle));
        findResonatorRoots(pole, band.centre, band.centre / band.width, roots);
        // Each root pairs with its conjugate, which stems from the conjugate low-pass pole; that
        // is why half of the poles suffice. Such a pair has the sum 2 * real part and the product
        // norm.
        for (const Complex& root : roots) add(2 * root.real(), std::norm(root));
    }
}

void Get_S_Domain_Filter_With_DC_Cutoff_And_Infinty_Gains(double W0, double Q, double gDC, double gMid,
                                                          double gInf, double* num, double* den) {
    // Highest power of s first. At s = 0 only the last terms count and give gDC, at infinity only
    // the first and give gInf. At W0 the outer terms of the denominator cancel, so with equal
    // outer gains the level is gMid.
    const double terms[] = {1 / (W0 * W0), 1 / (W0 * Q), 1};
    const double gains[] = {gInf, gMid, gDC};
    for (int i = 0; i < 3; ++i) {
        den[i] = terms[i];
        num[i] = gains[i] * terms[i];
    }
}

void FixBiquadStability(double* a1, double* a2, double lo, double hi) {
    const double discriminant = *a1 * *a1 - 4 * *a2;
    // Complex poles stay as they are, and so does a NaN, for which the comparison fails.
    if (!(discriminant >= 0)) return;
    double p1 = (-*a1 - std::sqrt(discriminant)) / 2, p2 = (-*a1 + std::sqrt(discriminant)) / 2;
    // With lo = 0.9 and hi = 1, a1 = -1.75 and a2 = 0.625 have the poles 0.5 and 1.25. The second
    // becomes 0.8, which gives a1 = -1.3 and a2 = 0.4. A pole of 0.95 would be pulled back to 0.9
    // with its sign kept.
    for (double* pole : {&p1, &p2}) {
        const double size = std::abs(*pole);
        if (size > hi)
            *pole = 1 / *pole;
        else if (size > lo && size < hi)
            *pole = std::copysign(lo, *pole);
    }
    *a1 = -(p1 + p2);
    *a2 = p1 * p2;
}

} // namespace kvKelvoV13_1_0_186
