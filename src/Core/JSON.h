#pragma once

#include "Export.h"

#include <nlohmann/json_fwd.hpp>

#include <string_view>

namespace kvKelvoV13_1_0_186 {

/// Reads JSON from outside. What is malformed, or nested deeper than 100 levels, gives a discarded value
/// (`is_discarded()`): copying a deeper one could end the thread's stack.
KELVO_API nlohmann::json ReadJSON(std::string_view text);

} // namespace kvKelvoV13_1_0_186
