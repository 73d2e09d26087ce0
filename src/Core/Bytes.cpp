#include "Core/Bytes.h"

#include <cstring>

namespace kvKelvoV13_1_0_186 {

int AlignBytes(unsigned alignment, const char* base, int offset) {
    const auto beyond =
        (reinterpret_cast<std::uintptr_t>(base) + static_cast<std::intptr_t>(offset)) % alignment;
    return beyond == 0 ? offset : offset + static_cast<int>(alignment - beyond);
}

/// Four words as halves, which every processor swaps at once.
using Halves = std::uint16_t __attribute__((vector_size(16)));

static void SwapWord(const std::uint8_t* from, std::uint8_t* to) {
    std::uint32_t word;
    std::memcpy(&word, from, sizeof(word));
    word = __builtin_bswap32(word);
    std::memcpy(to, &word, sizeof(word));
}

void CopySwapEndian32(const std::uint8_t* begin, const std::uint8_t* end, std::uint8_t* destination) {
    if (!begin || !end || !destination || end <= begin) return;
    const auto size = static_cast<std::size_t>(end - begin);
    const std::size_t whole = size & ~std::size_t{3};
    std::size_t i = 0;
    // Eight words at a time, all read before the first is written.
    for (; i + 32 <= whole; i += 32) {
        Halves words[2];
        std::memcpy(words, begin + i, sizeof(words));
        for (Halves& halves : words) {
            halves = __builtin_shufflevector(halves, halves, 1, 0, 3, 2, 5, 4, 7, 6);
            halves = halves << 8 | halves >> 8;
        }
        std::memcpy(destination + i, words, sizeof(words));
    }
    for (; i < whole; i += 4) SwapWord(begin + i, destination + i);
    std::memmove(destination + whole, begin + whole, size - whole);
}

} // namespace kvKelvoV13_1_0_186
