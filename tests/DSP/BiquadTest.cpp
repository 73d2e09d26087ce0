#include "DSP/Biquad.h"

#include "DSP/Conversions.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <numbers>

namespace {

constexpr double kRate = 48000;

double DbAt(double f, const BIQUAD& biquad, double rate = kRate) {
    const double w = 2 * std::numbers::pi * f / rate;
    return 10 * std::log10(BiquadSqMag(std::polar(1.0, -w), std::polar(1.0, -2 * w), biquad));
}
template <size_t N> double DbAt(double f, const BIQUAD (&sections)[N]) {
    double sum = 0;
    for (const BIQUAD& section : sections) sum += DbAt(f, section);
    return sum;
}

TEST(Biquad, BellsRaiseTheirCentreAlone) {
    BIQUAD bell;
    OVBell(1000, 6, 1, &bell, kRate);
    const double expected[] = {1.044036, -1.895155, 0.867472, -1.895155, 0.911509};
    const double coefs[] = {bell.b0, bell.b1, bell.b2, bell.a1, bell.a2};
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(coefs[i], expected[i], 1e-6) << i;
    for (const int type : {0, 1}) {
        BIQUAD mitra;
        ComputeMitraBiquad(type, 1000, 1, 6, &mitra, kRate);
        EXPECT_NEAR(DbAt(1000, mitra), 6, 0.01) << type;
        EXPECT_NEAR(DbAt(1, mitra), 0, 0.01) << type;
    }
    EXPECT_NEAR(DbAt(1000, bell), 6, 0.01);
    EXPECT_NEAR(DbAt(0, bell), 0, 0.01);
}

TEST(Biquad, ABellSoundsAlikeAtAnotherRate) {
    for (const double centre : {8000.0, 30000.0}) { // the second one lies beyond the other rate's range
        BIQUAD original, matched;
        ComputeMitraBiquad(0, centre, 1, 9, &original, 96000);
        MitraBellWithRefSR(0, centre, 1, 9, &matched, 44100, 96000);
        for (const double f : {100.0, 4000.0, 8000.0, 12000.0, 20000.0})
            EXPECT_NEAR(DbAt(f, matched, 44100), DbAt(f, original, 96000), 0.5) << centre << ' ' << f;
    }
}

TEST(Biquad, ShelvesRaiseOneSide) {
    BIQUAD high, low, cut, resonant;
    Shelv(0, true, 1000, 6, &high, kRate);
    Shelv(1, false, 1000, 6, &low, kRate);
    ShelvCf(true, 1000, 6, &cut, kRate);
    ResShelv(true, 1000, 6, 0.7, &resonant, kRate);
    EXPECT_NEAR(DbAt(0, high), 0, 0.01);
    EXPECT_NEAR(DbAt(24000, high), 6, 0.01);
    for (const BIQUAD* shelf : {&low, &cut, &resonant}) {
        EXPECT_NEAR(DbAt(0, *shelf), 6, 0.01);
        EXPECT_NEAR(DbAt(24000, *shelf), 0, 0.01);
    }
}

TEST(Biquad, ButterworthFiltersHaveTheirOrder) {
    BIQUAD lowpass[2], highpass[1], bandpass[3];
    ButterworthOrd(false, 3, 1000, 1, kRate, lowpass);
    EXPECT_NEAR(DbAt(1000, lowpass), -3.01, 0.01);
    EXPECT_NEAR(DbAt(2000, lowpass), -18.24, 0.01);
    O2Butterworth(true, 1000, highpass, kRate);
    EXPECT_NEAR(DbAt(1000, highpass), -3.01, 0.01);
    EXPECT_NEAR(DbAt(24000, highpass), 0, 0.01);
    Calc_Bandpass_ButterworthBiquads(1000, kRate, 3, 1, bandpass);
    EXPECT_NEAR(DbAt(1000, bandpass), 0, 0.01);
    EXPECT_LT(DbAt(100, bandpass), -50);
}

TEST(Biquad, IdentityWithoutGain) {
    void (*const designs[])(BIQUAD*) = {
        [](BIQUAD* out) { OVBell(1000, 0, 1, out, kRate); },
        [](BIQUAD* out) { ComputeMitraBiquad(1, 1000, 1, 0, out, kRate); },
        [](BIQUAD* out) { MitraBellWithRefSR(0, 1000, 1, 0, out, 44100, kRate); },
        [](BIQUAD* out) { Shelv(0, true, 1000, 0, out, kRate); },
        [](BIQUAD* out) { ShelvCf(true, 1000, 0, out, kRate); },
        [](BIQUAD* out) { ResShelv(false, 1000, 0, 1, out, kRate); },
    };
    for (const auto design : designs) {
        BIQUAD out;
        out.b1 = 5;
        design(&out);
        EXPECT_EQ(DbAt(3000, out), 0) << std::size_t(&design - designs);
    }
}

TEST(Biquad, UnstablePolesAreMovedIntoTheCircle) {
    const struct {
        double before[2], after[2];
    } cases[] = {{{0.5, -0.5}, {0.5, -0.5}}, {{0.995, -0.995}, {0.99, -0.99}}, {{2, 0.5}, {0.5, 0.5}},
                 {{-4, 0.5}, {-0.25, 0.5}},  {{-4, -2}, {-0.25, -0.5}},        {{4, 2}, {0.25, 0.5}}};
    for (const auto& [before, after] : cases) {
        double a1 = -(before[0] + before[1]), a2 = before[0] * before[1];
        FixBiquadStability(&a1, &a2, 0.99, 1);
        EXPECT_NEAR(a1, -(after[0] + after[1]), 1e-12) << before[0] << ' ' << before[1];
        EXPECT_NEAR(a2, after[0] * after[1], 1e-12) << before[0] << ' ' << before[1];
    }
    double a1 = 0, a2 = 4; // a complex pair
    FixBiquadStability(&a1, &a2, 0.99, 1);
    EXPECT_EQ(a2, 4);
}

TEST(Biquad, NumeratorsAreScaledIntoRange) {
    BIQUAD biquad;
    biquad.b0 = 3, biquad.b1 = -5, biquad.b2 = 1;
    const double before = DbAt(3000, biquad);
    EXPECT_EQ(Normalise_EqSec(&biquad), 2);
    EXPECT_EQ(biquad.b0, 0.75);
    EXPECT_EQ(biquad.b1, -1.25);
    EXPECT_NEAR(DbAt(3000, biquad), before, 1e-9);
    biquad.b0 = std::numeric_limits<double>::infinity();
    EXPECT_EQ(Normalise_EqSec(&biquad), 0);
    EXPECT_EQ(biquad.b1, -1.25);
}

TEST(Conversions, GainsAreHalvedIntoRange) {
    const struct {
        double dB, value;
        short shift;
    } cases[] = {{12, 0.995268, 2}, {-6, 0.250594, 1}, {-std::numeric_limits<double>::infinity(), 0, 1}};
    for (const auto& c : cases) {
        double value = c.dB;
        short shift = -1;
        dbToGainStage(&value, &shift);
        EXPECT_NEAR(value, c.value, 1e-6);
        EXPECT_EQ(shift, c.shift);
    }
    double endless = std::numeric_limits<double>::infinity();
    short shift = -1;
    dbToGainStage(&endless, &shift);
    EXPECT_EQ(shift, 0);
    float gain = -1;
    int count = 0;
    gainToGainStage(&gain, &count);
    EXPECT_EQ(gain, -0.5f);
    EXPECT_NEAR(msToDspCoef(1, 48000), 0.979382, 1e-6);
    EXPECT_EQ(GainTodb(1e-9), -144);
}

} // namespace
