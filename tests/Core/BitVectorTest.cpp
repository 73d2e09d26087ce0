/*
 * Checks that a bit vector reaches the top bit of its word and ignores numbers beyond: setting bit
 * 32 of an unsigned 5 leaves 5.
 */
#include "Core/BitVector.h"

#include <gtest/gtest.h>

#include <cstdint>

TEST(BitVector, ReachesEveryBitAndNoneBeyond) {
    TBitVector<std::uint64_t> wide;
    EXPECT_EQ(wide.Set(63).Word(), std::uint64_t{1} << 63);
    EXPECT_TRUE(wide.Test(63));
    EXPECT_FALSE(wide.Clear(63).Any());

    TBitVector<unsigned> flags(5);
    EXPECT_TRUE(flags.Test(0) && !flags.Test(1) && flags.Test(2));
    EXPECT_EQ(flags.Set(32), TBitVector<unsigned>(5));
    EXPECT_FALSE(flags.Test(32));
    flags |= TBitVector<unsigned>(2);
    EXPECT_EQ(flags.Word(), 7u);
}
