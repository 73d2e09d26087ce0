#pragma once
// Small records as text: a "name=value" line for each field.

#include "Export.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace platform {

using fields = std::vector<std::pair<std::string, std::string>>;

/// Line breaks and "\" in values are escaped; names have neither these nor "=".
std::string to_text(const fields&);
/// Blank lines, comments ("#") and lines without "=" don't count.
fields to_fields(std::string_view text);

} // namespace platform
