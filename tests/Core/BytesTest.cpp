/*
 * Checks two byte helpers against results worked out by hand or by a plain loop.
 */
#include "Core/Bytes.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

TEST(Bytes, AlignsOffsetsToAddresses) {
    alignas(16) const char memory[64] = {};
    EXPECT_EQ(AlignBytes(16, memory, 0), 0);
    EXPECT_EQ(AlignBytes(16, memory + 4, 0), 12);
    // The address is 4 past a multiple of 16, so 4 + 13 = 17 rounds up to 32, which is offset 28.
    EXPECT_EQ(AlignBytes(16, memory + 4, 13), 28);
    EXPECT_EQ(AlignBytes(16, memory + 32, -17), -16);
}

TEST(Bytes, SwapsWordsAndKeepsTheRest) {
    using Bytes = std::vector<std::uint8_t>;
    for (std::size_t size = 0; size < 170; ++size) {
        Bytes from(size), expected(size), to(size);
        std::iota(from.begin(), from.end(), std::uint8_t{1});
        // i ^ 3 mirrors the index inside its four-byte word; the last size % 4 bytes stay put.
        for (std::size_t i = 0; i < size; ++i) expected[i] = from[i < size / 4 * 4 ? i ^ 3 : i];
        CopySwapEndian32(from.data(), from.data() + size, to.data());
        EXPECT_EQ(to, expected);
        CopySwapEndian32(from.data(), from.data() + size, from.data());
        EXPECT_EQ(from, expected);
    }
    std::uint8_t untouched = 7;
    CopySwapEndian32(&untouched, nullptr, &untouched);
    EXPECT_EQ(untouched, 7);
}
