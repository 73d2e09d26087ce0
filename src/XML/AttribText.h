#pragma once

#include "Core/Errors.h"

#include <algorithm>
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

/// Where the opening pair begins: step by step, because names are short.
inline size_t FindOpening(std::string_view text, size_t from) {
    while (from + 1 < text.size() && (text[from] != '=' || text[from + 1] != '"')) ++from;
    return from + 1 < text.size() ? from : text.npos;
}

inline size_t FindClosing(std::string_view text, size_t from) {
    size_t at = text.find('"', from);
    while (at != text.npos && (at + 1 == text.size() || text[at + 1] != '\r')) at = text.find('"', at + 1);
    return at;
}

/// The start of the item after this one: past the next carriage return, when a closing quote stands before
/// it.
inline size_t NextItem(std::string_view text, size_t item) {
    size_t end = text.find('\r', item);
    const auto isInValue = [&] {
        return text[end - 1] != '"' || (text[end - 2] == '=' && FindOpening(text, item) == end - 2);
    };
    while (end != text.npos && (end < item + 2 || isInValue())) end = text.find('\r', end + 1);
    return end == text.npos ? end : end + 1;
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
