/*
 * Checks how CalculateDiff turns an alignment, a count, a size and a span into the first position
 * and the step between instances.
 */
#include "GUI/Frame/SubView.h"

#include <gtest/gtest.h>

namespace {

struct Layout : KCSubView {
    using KCSubView::CalculateDiff;
};

TEST(SubView, LaysItsInstancesOut) {
    // Three of size 20 aligned right in 10 to 110 start at 110 - 60 = 50. Spread over 10 to 111
    // they step by (101 - 20) / 2 = 40.5; nine don't fit and get step 0.
    const struct {
        KEAllignmentType alignment;
        int count, size, start, end;
        double step;
        short first;
    } cases[] = {
        {eAllignLeft, 3, 20, 10, 110, 20, 10},     {eAllignRight, 3, 20, 10, 110, 20, 50},
        {eAllignCenter, 3, 20, 10, 110, 0, 50},    {eAllignCenter, 3, 200, 10, 110, 0, 10},
        {eAllignSpread, 3, 20, 10, 111, 40.5, 10}, {eAllignSpread, 1, 20, 10, 110, 40, 10},
        {eAllignSpread, 9, 20, 10, 110, 0, 10},    {eAllignNone, 3, 20, 10, 110, -7, 5},
    };
    for (const auto& each : cases) {
        // Recognizable values: eAllignNone must leave both untouched.
        double step = -7;
        short first = 5;
        EXPECT_EQ(Layout::CalculateDiff(each.alignment, each.count, each.size, each.start, each.end, 0, step,
                                        first),
                  0);
        EXPECT_EQ(step, each.step) << &each - cases;
        EXPECT_EQ(first, each.first) << &each - cases;
    }
    double step = 0;
    short first = 0;
    // No instances, or a span without length, is refused with -1.
    EXPECT_EQ(Layout::CalculateDiff(eAllignLeft, 0, 20, 0, 100, 0, step, first), -1);
    EXPECT_EQ(Layout::CalculateDiff(eAllignLeft, 3, 20, 100, 100, 0, step, first), -1);
}

} // namespace
