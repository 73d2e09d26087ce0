#include "Core/Ranged.h"

#include <gtest/gtest.h>

#include <climits>

namespace {

using Ranged = TRanged<int>;

void ExpectState(const Ranged& r, int minimum, int maximum, int value) {
    EXPECT_EQ(r.RangeMin(), minimum);
    EXPECT_EQ(r.RangeMax(), maximum);
    EXPECT_EQ(r.Value(), value);
}

TEST(Ranged, StaysInItsRange) {
    ExpectState(Ranged(5, 1, 3), 0, 0, 0);
    Ranged r(0, 10, 12);
    ExpectState(r, 0, 10, 10);
    EXPECT_EQ(++r, 10);
    EXPECT_EQ(r--, 10);
    EXPECT_EQ(r, 9);
    r += INT_MAX;
    EXPECT_EQ(r, 10);
    r -= 100;
    EXPECT_EQ(r, 0);
    r = 7;
    EXPECT_EQ(r, 7);
}

TEST(Ranged, NarrowsToTheSharedPart) {
    const struct {
        int low, high, minimum, maximum, value;
    } cases[] = {
        {2, 8, 2, 8, 8},  {20, 30, 0, 10, 9}, {-5, 20, 0, 10, 9},
        {-5, 4, 0, 4, 4}, {5, 20, 5, 10, 9},  {10, 20, 10, 10, 10},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.low);
        Ranged r(0, 10, 9);
        r.NarrowRange({c.low, c.high, c.low});
        ExpectState(r, c.minimum, c.maximum, c.value);
    }
}

TEST(Ranged, TakesAndWidensRanges) {
    Ranged r(0, 10, 9);
    r.WidenRange({-5, 20, 0});
    ExpectState(r, -5, 20, 9);
    r.SetRange({1, 3, 2});
    ExpectState(r, 1, 3, 3);
}

} // namespace
