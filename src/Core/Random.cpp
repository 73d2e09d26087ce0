/*
 * Steps a linear congruential generator per thread and hands out bits 16 to 30 of the state: from
 * state 1 the first draw is 41.
 */
#include "Core/Random.h"

namespace kvKelvoV13_1_0_186 {

static thread_local std::uint32_t t_State = 1;

int KURandShort() {
    t_State = t_State * 214013u + 2531011u;
    return static_cast<int>(t_State >> 16 & 0x7FFF);
}

int KURand() {
    // A statement of its own fixes which draw comes first.
    const int upper = KURandShort();
    return (upper << 16) + KURandShort();
}

int KURand(std::int64_t seed) {
    t_State = static_cast<std::uint32_t>(seed);
    return KURand();
}

} // namespace kvKelvoV13_1_0_186
