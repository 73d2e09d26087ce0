/*
 * Checks the resampling of curves on an x range of 0 to 1000 and the spline formulas themselves.
 * The Interpolation tests that draw go through one helper, which passes the input to
 * CalcPointsForSpline and trims a prefilled buffer to the count that comes back. They compare the
 * drawn points with exact values, with bounds or with the input itself. The Splines tests call the
 * formulas directly, with inputs whose results can be worked out by hand.
 */
#include "Drawing/Splines.h"

#include "XML/Element.h"

#include <gtest/gtest.h>

#include <cmath>
#include <stdexcept>
#include <vector>

namespace {

using Point = KCPoint2D<float>;
using Points = std::vector<Point>;

constexpr int Kinds[] = {sInterpolation::eSpline1, sInterpolation::eSpline2, sInterpolation::eCosine};

/// The points to draw.
Points Resample(const Points& in, float step, int kind, bool adapt = false, int room = 1001) {
    // The mark (-7, -7) stays wherever the call writes nothing, so a count that is higher than
    // what was written shows in the result.
    Points out(static_cast<size_t>(room), Point(-7, -7));
    out.resize(static_cast<size_t>(CalcPointsForSpline(in.data(), out.data(), static_cast<int>(in.size()),
                                                       room, step, 1000, kind, adapt)));
    return out;
}

TEST(Interpolation, ReadsAndWritesItsSettings) {
    // A null pointer leaves the attribute out. The budget is NumPoints plus one and the step is
    // 1000 / NumPoints, so "100" gives 101 and 10. Both -5 and 2000000000 fall back to 1001 and 1,
    // and an unknown type falls back to kind 2.
    const struct {
        const char *type, *points;
        int kind, budget;
        float step;
    } cases[] = {
        {nullptr, nullptr, 2, 1001, 1},           {"Cosine", "100", 3, 101, 10},
        {"Spline1", "101", 1, 102, 1000.f / 101}, {"Wild", "-5", 2, 1001, 1},
        {"Off", "2000000000", 0, 1001, 1},
    };
    for (const auto& c : cases) {
        XML::CXMLElement element("Interpolation"), parent("Graph");
        if (c.type) element.AddAttrib("Type", c.type);
        if (c.points) element.AddAttrib("NumPoints", c.points);
        element.AddAttrib("AdaptToResolution", "False"); // its presence counts
        sInterpolation settings;
        settings.ReadFromXML(&element);
        EXPECT_EQ(settings.kind, c.kind);
        EXPECT_EQ(settings.pointBudget, c.budget);
        EXPECT_FLOAT_EQ(settings.step, c.step);
        EXPECT_TRUE(settings.adaptToResolution);

        settings.WriteToXML(&parent);
        const XML::CXMLElement* written = parent.SubElement("Interpolation");
        // An interpolation that is off leaves no element behind. Otherwise NumPoints holds the
        // budget, so a 100 that was read goes out as 101.
        ASSERT_EQ(written != nullptr, c.kind != sInterpolation::eOff);
        if (written) {
            EXPECT_EQ(written->GetAttribInt("NumPoints"), c.budget);
        }
    }
    sInterpolation unknown;
    unknown.kind = 4;
    XML::CXMLElement parent("Graph");
    EXPECT_THROW(unknown.WriteToXML(&parent), std::out_of_range);
}

TEST(Interpolation, GoesThroughThePoints) {
    const Points in{{0, 100}, {250, 600}, {500, 400}, {750, 700}, {1000, 100}};
    for (const int kind : Kinds) {
        const Points out = Resample(in, 10, kind);
        // Step 10 samples x = 0, 10 and so on up to 990. The input points lie 250 apart, so a
        // point's sample is its index times 25; the fifth point, at x = 1000, has no sample.
        ASSERT_EQ(out.size(), 100u) << "the sample at the end isn't drawn";
        for (const size_t at : {0u, 1u, 2u, 3u}) {
            EXPECT_FLOAT_EQ(out[at * 25].x, in[at].x);
            EXPECT_NEAR(out[at * 25].y, in[at].y, 0.01) << kind;
        }
    }
    // Cosine: half way is the mean.
    EXPECT_NEAR(Resample(in, 125, sInterpolation::eCosine)[1].y, 350, 0.01);
}

TEST(Interpolation, StaysInsideItsInput) {
    // Equal x values, or ones 0.0005 apart, make the gaps a spline divides by zero or tiny. The
    // heights must stay finite even so, and at least one point must come back.
    const Points inputs[] = {
        {{0, 100}, {400, 200}, {800, 300}}, // ends before the range does
        {{-300, 1}, {-200, 2}, {-100, 3}},  // never gets there
        {{-100, 5}, {500, 6}, {900, 7}},
        {{0, 1}, {0.0005f, 2}, {500, 3}, {500, 4}, {500.0005f, 5}, {1000, 6}},
        {{999, 1}, {1000, 2}, {1001, 3}},
    };
    for (const Points& in : inputs)
        for (const int kind : Kinds)
            for (const bool adapt : {false, true}) {
                const Points out = Resample(in, 7, kind, adapt);
                EXPECT_GE(out.size(), 1u);
                for (const Point& p : out) EXPECT_TRUE(std::isfinite(p.y)) << p.x;
            }
}

TEST(Interpolation, StaysNearItsPoints) {
    // The inputs lie between 200 and 800, so the bounds of 100 and 900 allow a small overshoot
    // beside a step. An unwritten point, at -7, would fail too.
    const Points inputs[] = {
        {{0, 500}, {0, 200}, {300, 200}, {300, 800}, {600, 800}, {600.0005f, 300}, {1000, 300}}, // steps
        {{300, 500}, {350, 510}, {400, 490}, {450, 500}, {1000, 500}}, // begins late
        {{300, 500}, {300, 510}, {400, 490}, {1000, 500}},
    };
    for (const Points& in : inputs)
        for (const int kind : Kinds)
            for (const Point& p : Resample(in, 10, kind)) EXPECT_NEAR(p.y, 500, 400) << kind << ": " << p.x;
}

TEST(Interpolation, LimitsTheRiseBesideAPeak) {
    // A plateau of 200 above its neighbours is drawn as if it stood only 75 above them.
    const Points high{{0, 0}, {200, 300}, {400, 500}, {600, 500}, {800, 300}, {1000, 0}};
    // Sample 5 is x = 500, the middle of the plateau. Raising its neighbours from 300 to 425 cuts
    // the rise from 200 to 75, yet the height there must stay the same.
    Points low = high;
    low[1].y = low[4].y = 425;
    EXPECT_FLOAT_EQ(Resample(high, 100, sInterpolation::eSpline2)[5].y,
                    Resample(low, 100, sInterpolation::eSpline2)[5].y);
}

TEST(Interpolation, CopiesWhatItCannotSmooth) {
    const Points two{{0, 1}, {500, 2}};
    const auto same = [](const Points& a, const Points& b) { return a == b; };
    EXPECT_PRED2(same, Resample(two, 1, sInterpolation::eSpline2), two);
    const Points three{{0, 1}, {500, 2}, {1001, 3}};
    // None of these steps can advance, so the points are copied, without the one past 1000. NaN
    // needs its own case because a check such as step <= 0 is false for it.
    for (const float step : {0.f, -1.f, std::nanf("")})
        EXPECT_PRED2(same, Resample(three, step, sInterpolation::eCosine), two);

    // Too far right: one point, and it isn't written.
    const Points right{{1000, 1}, {1001, 2}, {1002, 3}};
    EXPECT_PRED2(same, Resample(right, 1, sInterpolation::eSpline2), (Points{{-7, -7}}));

    // Adapting: points denser than the step are taken as they are, up to the room there is.
    Points dense;
    for (int i = 0; i <= 200; ++i) dense.emplace_back(static_cast<float>(i * 5), static_cast<float>(i % 7));
    const Points adapted = Resample(dense, 100, sInterpolation::eSpline2, true, 300);
    EXPECT_PRED2(same, Points(adapted.end() - 100, adapted.end()), Points(dense.end() - 100, dense.end()));
    EXPECT_EQ(Resample(dense, 100, sInterpolation::eSpline2, true, 50).size(), 50u);
}

TEST(Splines, FollowTheirFormulas) {
    const Point points[] = {{0, 0}, {1, 10}, {3, 20}, {4, 0}};
    EXPECT_FLOAT_EQ(NonUniformXDistSpline_Vosk(points, 1), 10);
    EXPECT_FLOAT_EQ(NonUniformXDistSpline_Vosk(points, 3), 20);
    const Point line[] = {{0, 0}, {1, 2}, {3, 6}, {4, 8}};
    EXPECT_FLOAT_EQ(NonUniformXDistSpline_Vosk(line, 2), 4);

    EXPECT_FLOAT_EQ(CatmullSpline(0, 10, 20, 30, 0.5), 15);
    EXPECT_FLOAT_EQ(CatmullSpline(5, 10, 20, 5, 1), 20);

    // Radius and angle; a quarter turn.
    const Point circle[] = {{2, 0}, {2, 1}, {2, 2}, {2, 3}};
    const Point at = CatmullCirclePoint(circle, std::acos(0.0));
    EXPECT_NEAR(at.x, -2, 1e-6);
    EXPECT_NEAR(at.y, 0, 1e-6);
}

TEST(Splines, BezierRunsFromEndToEnd) {
    const Point points[] = {{0, 0}, {1, 4}, {2, 0}};
    // The 2 is the index of the last point, not the count. Half way the weights are 1/4, 1/2 and
    // 1/4, which gives (1, 2).
    EXPECT_EQ(Bezier(points, 2, 0), points[0]);
    EXPECT_EQ(Bezier(points, 2, 1), points[2]);
    EXPECT_EQ(Bezier(points, 2, 0.5), Point(1, 2));
    EXPECT_EQ(Bezier(points, -1, 0.5), Point());
}

TEST(Splines, BSplinesBlendTheirControlPoints) {
    int knots[8];
    // With 4 as the last control index and 3 as the order there are 4 + 3 + 1 = 8 knots. The
    // threefold knots at both ends make the curve start and end on its outer control points.
    SplineKnots(knots, 4, 3);
    EXPECT_EQ(std::vector(knots, knots + 8), (std::vector{0, 0, 0, 1, 2, 3, 3, 3}));
    for (const double v : {0.0, 0.5, 1.7, 2.99}) {
        double sum = 0;
        for (int k = 0; k <= 4; ++k) sum += SplineBlend(k, 3, knots, v);
        EXPECT_NEAR(sum, 1, 1e-9) << v;
    }
    const Point line[] = {{0, 0}, {1, 1}, {2, 2}, {3, 3}, {4, 4}};
    Point curve[5];
    SplineCurve(line, 4, knots, 3, curve, 5);
    EXPECT_EQ(curve[0], line[0]);
    EXPECT_EQ(curve[4], line[4]);
    for (const Point& p : curve) EXPECT_FLOAT_EQ(p.x, p.y);
    EXPECT_NEAR(curve[2].x, 2, 1e-5);
}

} // namespace
