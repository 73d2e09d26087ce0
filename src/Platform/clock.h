#pragma once

#include "Export.h"

#include <cstdint>

namespace platform {

/// Monotonic time in nanoseconds: the one clock behind timers, ramps and timeouts that tests may move.
KELVO_API int64_t now();

/// Replaces the clock for the whole process; null brings the real one back.
KELVO_API void set_clock(int64_t (*clock)());

} // namespace platform
