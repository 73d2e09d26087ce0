#include "DSP/EqCurve.h"

#include "Params/Param.h"

#include <gtest/gtest.h>
#include <vector>

namespace {

constexpr int kPoints = 201;

TEST(EqCurve, EachSectionAddsWhatItShows) {
    sCONTROL_PARAM frequency;
    frequency.SetScaleLog(20, 20000, 0.01);
    std::vector<KCPoint2D<short>> points(kPoints);
    std::vector<TKelvoComplex<double>> z1(kPoints), z2(kPoints);
    KUInit_ZPlain_Axes(kPoints, points.data(), frequency, z1.data(), z2.data(), 48000, 100.0);
    EXPECT_EQ(points[100], KCPoint2D<short>(500, 100));

    std::vector<int16_t> caches[2] = {std::vector<int16_t>(kPoints), std::vector<int16_t>(kPoints)};
    BIQUAD sections[2];
    const double centres[] = {100, 5000};
    for (int i = 0; i < 2; ++i) {
        OVBell(centres[i], 6, 1, &sections[i], 48000);
        sections[i].m_CurveCache = caches[i].data();
        sections[i].m_Position = int(frequency.RealWorldToState(centres[i]));
    }
    const auto compute = [&] {
        Compute_Eq_Curve(kPoints, 2, sections, points.data(), z1.data(), z2.data(), 100);
    };
    compute();
    const auto curve = points;
    EXPECT_NEAR(curve[47].y, 160, 2); // 100 Hz
    EXPECT_NEAR(curve[160].y, 160, 2);
    EXPECT_EQ(curve[200].y, 100 + caches[0][200] + caches[1][200]);

    sections[0].m_Computed = 0;
    compute();
    EXPECT_EQ(points, curve);
    OVBell(100, 0, 1, &sections[0], 48000);
    sections[0].m_Computed = 0;
    compute();
    EXPECT_EQ(points[0].y, 100);
    EXPECT_EQ(points[160].y, curve[160].y);
}

} // namespace
