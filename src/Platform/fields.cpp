/*
 * Writes records as lines of text and reads them back, keeping the order of the fields and any
 * repeated names. Escaping leaves no raw line break in a value, so the reader can split at line
 * ends first and unescape afterwards.
 */
#include "Platform/fields.h"

namespace platform {

static void append_escaped(std::string& text, std::string_view value) {
    for (char c : value) {
        if (c == '\\')
            text += "\\\\";
        else if (c == '\n')
            text += "\\n";
        else if (c == '\r')
            text += "\\r";
        else
            text += c;
    }
}

static std::string unescaped(std::string_view value) {
    std::string text;
    for (size_t i = 0; i < value.size(); ++i) {
        // A lone backslash at the very end stays. Pairs are consumed from the left, so a\\n gives
        // a\n as three characters, not a line break.
        if (value[i] != '\\' || i + 1 == value.size())
            text += value[i];
        else if (char c = value[++i]; c == 'n')
            text += '\n';
        else if (c == 'r')
            text += '\r';
        else
            text += c;
    }
    return text;
}

std::string to_text(const fields& record) {
    std::string text;
    for (const auto& [name, value] : record) {
        text += name;
        text += '=';
        append_escaped(text, value);
        text += '\n';
    }
    return text;
}

fields to_fields(std::string_view text) {
    fields record;
    while (!text.empty()) {
        size_t end = text.find('\n');
        std::string_view line = text.substr(0, end);
        text = end == text.npos ? std::string_view() : text.substr(end + 1);
        // Takes off the half of a CR LF line end; a value's own '\r' was escaped and survives.
        if (line.ends_with('\r')) line.remove_suffix(1);
        // The first '=' splits: "a=b=c" is the name "a" with the value "b=c".
        size_t equals = line.find('=');
        if (line.starts_with('#') || equals == line.npos) continue;
        record.emplace_back(line.substr(0, equals), unescaped(line.substr(equals + 1)));
    }
    return record;
}

} // namespace platform
