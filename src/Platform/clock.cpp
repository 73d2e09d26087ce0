#include "Platform/clock.h"

#include <atomic>
#include <chrono>

namespace platform {

static constinit std::atomic<int64_t (*)()> g_clock{nullptr};

int64_t now() {
    if (auto clock = g_clock.load(std::memory_order_acquire)) return clock();
    return std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void set_clock(int64_t (*clock)()) { g_clock.store(clock, std::memory_order_release); }

} // namespace platform
