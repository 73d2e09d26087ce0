#include "Core/Random.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

TEST(Random, RepeatsItselfAfterASeed) {
    const int first = KURand(42);
    const int second = KURand();
    EXPECT_NE(first, second);
    EXPECT_EQ(KURand((std::int64_t{1} << 32) + 42), first);
    std::thread([] { KURand(7); }).join();
    EXPECT_EQ(KURand(), second);
}

TEST(Random, UsesBothHalves) {
    std::set<int> upper, lower;
    for (int i = 0; i < 1000; ++i) {
        const int number = KURand();
        ASSERT_EQ(number & ~0x7FFF7FFF, 0);
        upper.insert(number >> 16);
        lower.insert(number & 0x7FFF);
    }
    EXPECT_GT(upper.size(), 900u);
    EXPECT_GT(lower.size(), 900u);
}

TEST(Random, FormulaWraps) {
    EXPECT_EQ(rand_gen_formula(0), 1);
    EXPECT_EQ(rand_gen_formula(1), 11863284);
    EXPECT_EQ(rand_gen_formula(-1), -11863282);
    EXPECT_EQ(rand_gen_formula(INT32_MIN), INT32_MIN + 1);
}
