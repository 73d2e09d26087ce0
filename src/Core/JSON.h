#pragma once

#include "Export.h"

#include <nlohmann/json_fwd.hpp>

#include <string>
#include <string_view>

namespace kvKelvoV13_1_0_186 {

/// Reads JSON from outside. What is malformed, or nested deeper than 100 levels, gives a discarded value
/// (`is_discarded()`): copying a deeper one could end the thread's stack.
KELVO_API nlohmann::json ReadJSON(std::string_view text);
/// On one line. What is no UTF-8, such as the rest of a text that was cut within a character, is replaced.
KELVO_API std::string WriteJSON(const nlohmann::json& value);

} // namespace kvKelvoV13_1_0_186
