/*
 * Counts nesting in one pass before nlohmann's parser builds anything, then parses with exceptions
 * off.
 */
#include "Core/JSON.h"

#include <nlohmann/json.hpp>

namespace kvKelvoV13_1_0_186 {

// Brackets inside strings don't count, and a backslash skips the next character, so an escaped
// quote ends no string. The scan stops at the 101st open level.
static bool IsTooDeep(std::string_view text) {
    constexpr int deepest = 100;
    int depth = 0;
    bool isInText = false;
    for (size_t i = 0; i < text.size() && depth <= deepest; ++i) {
        const char c = text[i];
        if (c == '"')
            isInText = !isInText;
        else if (isInText)
            i += c == '\\';
        else
            depth += (c == '[' || c == '{') - (c == ']' || c == '}');
    }
    return depth > deepest;
}

nlohmann::json ReadJSON(std::string_view text) {
    if (IsTooDeep(text)) return nlohmann::json::value_t::discarded;
    return nlohmann::json::parse(text, nullptr, false);
}

std::string WriteJSON(const nlohmann::json& value) {
    return value.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

} // namespace kvKelvoV13_1_0_186
