#include "Core/Geometry.h"

#include <gtest/gtest.h>

namespace {

using Point = KCPoint2D<short>;
using Rect = KURect<short>;

static_assert(std::is_trivially_copyable_v<Point> && sizeof(Point) == 4 && sizeof(KCPoint3D<short>) == 6);
static_assert(std::is_trivially_copyable_v<Rect> && sizeof(Rect) == 8 && sizeof(KCSize2D<int>) == 8);

TEST(Point, ComputesInSixteenBits) {
    EXPECT_EQ(Point(1, 2) + Point(3, -5), Point(4, -3));
    EXPECT_EQ(Point(32767, 0) + Point(1, 0), Point(-32768, 0));
    EXPECT_EQ(Point(-32768, 0) - Point(1, 0), Point(32767, 0));
    EXPECT_EQ(-Point(-32768, 7), Point(-32768, -7));
    EXPECT_EQ(KCPoint2D<int>(INT32_MAX, 0) + KCPoint2D<int>(1, 0), KCPoint2D<int>(INT32_MIN, 0));
    EXPECT_EQ(Point(-5, 8) >> 1, Point(-3, 4));
    EXPECT_EQ(Point(-5, 8) >> 33, Point(-3, 4));
}

TEST(Point, MeasuresDistances) {
    EXPECT_EQ(Point(1, 9).GetDistanceFrom(Point(4, 2)), Point(3, 7));
    EXPECT_EQ(Point(1, 9).GetDifference(Point(4, 2), false), Point(-3, 7));
    EXPECT_EQ(Point(1, 9).GetDifference(Point(4, 2), true), Point(-3, -7));
}

TEST(Point, ScalesTowardZero) {
    EXPECT_EQ(Point(3, -3).Scale(0.5), Point(1, -1));
    // What fits no integer at all must not be undefined.
    EXPECT_EQ(Point(3, 0).Scale(1e300), Point(0, 0));
    EXPECT_EQ(KCPoint2D<double>(3, -3).Scale(0.5), KCPoint2D<double>(1.5, -1.5));
}

TEST(Rect, HoldsItsTopLeftEdgesOnly) {
    const Rect r(10, 20, 30, 40);
    EXPECT_EQ(r.Width(), 20);
    EXPECT_EQ(r.Height(), 20);
    EXPECT_TRUE(r.PointInRect({20, 10}));
    EXPECT_FALSE(r.PointInRect({40, 10}));
    EXPECT_FALSE(r.PointInRect({20, 30}));
    EXPECT_EQ(r.TopRight(), Point(40, 10));
    EXPECT_EQ(r.BottomLeft(), Point(20, 30));
    EXPECT_EQ(Rect(Point(40, 10), Point(20, 30)), r);
}

TEST(Rect, FindsItsCentre) {
    EXPECT_EQ(Rect(0, -3, 0, 0).Center(), Point(-1, 0));
    EXPECT_EQ(Rect(32767, 32767, 32767, 32767).Center(), Point(32767, 32767));
    EXPECT_EQ(KURect<double>(0, -3, 1, 0).Center(), KCPoint2D<double>(-1.5, 0.5));
}

TEST(Rect, IntersectsOnlyWhenAreasOverlap) {
    const Rect r(0, 0, 10, 10);
    Rect out(1, 1, 1, 1);
    EXPECT_TRUE(r.GetIntersection({5, 6, 20, 20}, out));
    EXPECT_EQ(out, Rect(5, 6, 10, 10));
    EXPECT_FALSE(r.GetIntersection({0, 10, 10, 20}, out));
    EXPECT_TRUE(out.IsReset());
    EXPECT_TRUE(r.RectInRect(r));
    EXPECT_FALSE(r.RectInRect({0, 0, 10, 11}));

    Rect self = r;
    EXPECT_TRUE(self.GetIntersection({5, 6, 20, 20}, self));
    EXPECT_EQ(self, Rect(5, 6, 10, 10));
}

TEST(Rect, UnitesWithEmptyOnesToo) {
    Rect r(10, 20, 30, 40), out;
    r.Union(&r, &out);
    EXPECT_EQ(out, r);
    r.Union({5, 30, 20, 50});
    EXPECT_EQ(r, Rect(5, 20, 30, 50));
    r.Union(Rect());
    EXPECT_EQ(r, Rect(0, 0, 30, 50));
}

TEST(Rect, MovesAndGrows) {
    Rect r(10, 20, 30, 50);
    r.Offset(1, 2);
    EXPECT_EQ(r, Rect(12, 21, 32, 51));
    r -= Point(1, 2);
    EXPECT_EQ(r, Rect(10, 20, 30, 50));
    r.MoveTo(5, 6);
    EXPECT_EQ(r, Rect(6, 5, 26, 35));
    r.MoveToOrigin();
    EXPECT_EQ(r, Rect(0, 0, 20, 30));
    r.Expand(1, 2);
    EXPECT_EQ(r, Rect(-2, -1, 22, 31));
    r.Scale(0.5);
    EXPECT_EQ(r, Rect(-1, 0, 11, 15));
    r.SetTopLeftWidthHeight(1, 2, 3, 4);
    EXPECT_EQ(r, Rect(1, 2, 5, 5));
}

} // namespace
