#include "Platform/region.h"

#include <gtest/gtest.h>
#include <memory>

using namespace platform;

namespace {

struct Dropper {
    void operator()(region* r) const { drop(r); }
};
using Region = std::unique_ptr<region, Dropper>;

Region Make(rect r) { return Region(make_region(r)); }

} // namespace

TEST(Region, JoinsAndCutsAreas) {
    const rect left{0, 0, 10, 10}, right{20, -5, 30, 10};
    Region both = Make(left);
    EXPECT_TRUE(unite(both.get(), Make(right).get()));
    EXPECT_EQ(bounds(both.get()), (rect{0, -5, 30, 10}));
    EXPECT_FALSE(intersects(both.get(), {10, 0, 20, 10})) << "edges don't count";
    EXPECT_TRUE(intersects(both.get(), {9, 9, 21, 50}));
    EXPECT_TRUE(subtract(both.get(), Make(right).get()));
    EXPECT_TRUE(equal(both.get(), Make(left).get()));
    offset(both.get(), 5, -5);
    EXPECT_EQ(bounds(both.get()), (rect{5, -5, 15, 5}));
    EXPECT_EQ(bounds(Region(scaled(both.get(), 2, 1)).get()), (rect{10, -5, 30, 5}));
    EXPECT_TRUE(subtract(both.get(), both.get()));
    EXPECT_TRUE(is_empty(both.get()));
    EXPECT_EQ(scaled(both.get(), 2, 1), nullptr);
    EXPECT_EQ(bounds(Make({40000, 0, -40000, 5}).get()), (rect{-32768, 0, 32767, 5}));
}

TEST(Region, FillsPolygonsByTurns) {
    // A square drawn twice over a smaller one of the same line: the middle stays open.
    const point ring[] = {{0, 0},   {30, 0},  {30, 30}, {0, 30},  {0, 0}, {10, 10},
                          {20, 10}, {20, 20}, {10, 20}, {10, 10}, {0, 0}};
    Region r(make_region(ring));
    EXPECT_TRUE(intersects(r.get(), {1, 1, 5, 5}));
    EXPECT_FALSE(intersects(r.get(), {12, 12, 18, 18}));
    EXPECT_TRUE(is_empty(Region(make_region(std::span(ring, 2))).get()));
}
