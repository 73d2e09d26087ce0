#pragma once

#include "Core/Errors.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

/// How an element keeps its attributes: each as name, `="`, value, `"` and a carriage return, one after the
/// other. For the XML room itself; everybody else asks the element.
namespace kvKelvoV13_1_0_186::XML::AttribText {

inline constexpr std::string_view opening = "=\"";
inline constexpr std::string_view closing = "\"\r";

/// A value that holds the closing pair is stored with byte 1 in place of the carriage return.
inline constexpr const char* closing_in_value = "\"\1";

/// Both work in place from a position on, for `std::string` and `KCFixedStringBase`.
template <class Text> void Protect(Text& text, uint64_t from = 0) {
    for (auto at = text.find("\"\r", from); at != Text::npos; at = text.find("\"\r", at)) text[at + 1] = '\1';
}
template <class Text> void Restore(Text& text) {
    for (auto at = text.find(closing_in_value, 0); at != Text::npos; at = text.find(closing_in_value, at))
        text[at + 1] = '\r';
}

inline void Append(std::string& attribs, std::string_view name, std::string_view value) {
    const size_t needed = attribs.size() + name.size() + value.size() + opening.size() + closing.size();
    if (needed > attribs.capacity()) attribs.reserve(std::max(needed, 2 * attribs.capacity()));
    attribs.append(name).append(opening);
    const size_t begin = attribs.size();
    attribs += value;
    Protect(attribs, begin);
    attribs += closing;
}

/// Where the two characters stand side by side. Looks at eight places at a time: items are too short for the
/// library's search to pay off.
inline size_t FindPair(std::string_view text, char first, char second, size_t from) {
    constexpr uint64_t ones = 0x0101010101010101, highs = ones << 7;
    const uint64_t firsts = ones * static_cast<unsigned char>(first);
    const uint64_t seconds = ones * static_cast<unsigned char>(second);
    for (; std::endian::native == std::endian::little && from + 9 <= text.size(); from += 8) {
        uint64_t here, next;
        std::memcpy(&here, text.data() + from, 8);
        std::memcpy(&next, text.data() + from + 1, 8);
        const uint64_t others = (here ^ firsts) | (next ^ seconds); // a zero byte: both fit
        if (const uint64_t zeros = (others - ones) & ~others & highs)
            return from + static_cast<size_t>(std::countr_zero(zeros)) / 8;
    }
    while (from + 1 < text.size() && (text[from] != first || text[from + 1] != second)) ++from;
    return from + 1 < text.size() ? from : text.npos;
}

inline size_t FindOpening(std::string_view text, size_t from) { return FindPair(text, '=', '"', from); }
inline size_t FindClosing(std::string_view text, size_t from) { return FindPair(text, '"', '\r', from); }

/// The start of the item after this one.
inline size_t NextItem(std::string_view text, size_t item) {
    size_t quote = FindClosing(text, item);
    // A value that begins with a carriage return: its opening quote looks like a closing one.
    if (quote != text.npos && quote > item && text[quote - 1] == '=' && FindOpening(text, item) == quote - 1)
        quote = FindClosing(text, quote + 1);
    return quote == text.npos ? quote : quote + closing.size();
}

/// Whether an item begins here, at the start or behind a carriage return.
inline bool IsItem(std::string_view text, size_t at) {
    if (at < 4 || text[at - 2] != '"') return at == 0;
    if (text[at - 3] != '=') return true;
    size_t item = 0; // the quote may open a value that begins with a carriage return
    while (item < at) item = NextItem(text, item);
    return item == at;
}

/// Where the value of the first item of this name begins. A zero follows the text.
inline size_t FindValue(std::string_view text, const char* name) {
    for (size_t item = 0; item != text.npos;) {
        const char *at = text.data() + item, *wanted = name;
        while (*wanted && *at == *wanted) ++at, ++wanted;
        if (!*wanted && at[0] == '=' && at[1] == '"' && IsItem(text, item))
            return static_cast<size_t>(at - text.data()) + opening.size();
        item = FindPair(text, '\r', *name ? *name : '=', item);
        if (item != text.npos) ++item;
    }
    return text.npos;
}

/// Calls `visit(name, value)` for each item; the value is as stored. An item that doesn't end gives
/// eXMLAttribMissing.
template <class Visit> int ForEach(std::string_view attribs, Visit visit) {
    size_t item = 0;
    for (;;) {
        const size_t equals = FindOpening(attribs, item);
        if (equals == attribs.npos) return eNoErr;
        const size_t value = equals + opening.size();
        const size_t end = FindClosing(attribs, value);
        if (end == attribs.npos) return eXMLAttribMissing;
        visit(attribs.substr(item, equals - item), attribs.substr(value, end - value));
        item = end + closing.size();
    }
}

} // namespace kvKelvoV13_1_0_186::XML::AttribText
