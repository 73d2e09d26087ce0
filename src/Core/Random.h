#pragma once

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// Pseudo-random numbers. Each thread draws from its own sequence, which starts alike in all of them.

/// One draw, 0 to 32767.
KELVO_API int KURandShort();
/// Two draws, the first one in the upper half: 0 to 0x7FFF7FFF.
KELVO_API int KURand();
/// Starts the calling thread's sequence at the seed's low 32 bits, then draws.
KELVO_API int KURand(std::int64_t seed);

/// The step of a simple generator whose state the caller keeps.
constexpr int rand_gen_formula(int x) {
    return static_cast<int>(static_cast<std::uint32_t>(x) * 11863283u + 1u);
}

} // namespace kvKelvoV13_1_0_186
