#pragma once

#include "Export.h"

#include <cstddef>
#include <string_view>

// Names, keys and extensions are the same in every country: of their letters only the ASCII ones have two
// cases, whatever the user's locale says.

namespace kvKelvoV13_1_0_186 {

constexpr char ToLowerASCII(char c) { return c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c; }
constexpr char ToUpperASCII(char c) { return c >= 'a' && c <= 'z' ? char(c - ('a' - 'A')) : c; }
constexpr bool IsAlphaNumASCII(char c) {
    return (c >= '0' && c <= '9') || (ToLowerASCII(c) >= 'a' && ToLowerASCII(c) <= 'z');
}

/// Below 0, 0 or above it, in the order of the small letters. A null character ends a text.
constexpr int CompareNames(std::string_view a, std::string_view b) {
    const auto at = [](std::string_view text, size_t i) {
        return i < text.size() ? static_cast<unsigned char>(ToLowerASCII(text[i])) : 0;
    };
    size_t i = 0;
    while (at(a, i) != 0 && at(a, i) == at(b, i)) ++i;
    return at(a, i) - at(b, i);
}

constexpr bool HasName(std::string_view text, std::string_view name) {
    for (; text.size() >= name.size(); text.remove_prefix(1)) {
        if (CompareNames(text.substr(0, name.size()), name) == 0) return true;
        if (text.empty()) break;
    }
    return false;
}

} // namespace kvKelvoV13_1_0_186
