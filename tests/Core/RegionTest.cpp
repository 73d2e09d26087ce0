#include "Core/Region.h"

#include <gtest/gtest.h>

namespace {

KURect<short> Bounds(const KCRegion& region) {
    KURect<short> bounds(1, 1, 1, 1);
    region.GetBounds(bounds);
    return bounds;
}

} // namespace

TEST(Region, CombinesAreas) {
    const KURect<short> a(0, 0, 10, 10), b(20, 30, 40, 60);
    KCRegion region(a);
    region += b;
    EXPECT_EQ(Bounds(region), KURect<short>(0, 0, 40, 60));
    EXPECT_TRUE(region.IsIntersecting({25, 35, 26, 36}));
    EXPECT_FALSE(region.IsIntersecting({0, 10, 20, 30}));
    region -= a;
    EXPECT_TRUE(region == b);
    region.OffsetBy({-30, -20});
    EXPECT_TRUE(region == KCRegion(0, 0, 30, 20));
    region.Scale(15, 20);
    EXPECT_EQ(Bounds(region), KURect<short>(0, 0, 40, 45));
    region.Clear();
    EXPECT_TRUE(region.IsEmpty());
    region.Scale(5, 5);
    region = b;
    EXPECT_EQ(Bounds(region), b);
}

TEST(Region, WithoutOneNothingHappens) {
    const KCPoint2D<short> triangle[] = {{0, 0}, {20, 0}, {0, 20}};
    KCRegion none(triangle, 1), region(triangle, 3);
    EXPECT_EQ(none.GetHandle(), nullptr);
    EXPECT_TRUE(none.IsEmpty());
    EXPECT_EQ(Bounds(none), KURect<short>());
    EXPECT_FALSE(none == none);
    EXPECT_TRUE(none != region);
    EXPECT_TRUE(region.IsIntersecting({1, 1, 2, 2}));
    EXPECT_FALSE(region.IsIntersecting({18, 18, 20, 20}));
    const KURect<short> before = Bounds(region);
    region = none;
    region += none;
    EXPECT_EQ(Bounds(region), before);
    none = KURect<short>(0, 0, 5, 5);
    EXPECT_TRUE(none.IsEmpty());
    none = region;
    EXPECT_TRUE(none == region);
}
