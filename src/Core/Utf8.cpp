/*
 * Everything that works by characters rests on `UTF8DecodeChar`: `SkipChars` repeats it over
 * terminated text, and counting, copying, splitting and cutting are built from the places it
 * returns. The buffer functions write into memory that the caller provides, and may do so in
 * place. `FormatShortName` runs the abbreviation steps from the mildest to the harshest, each
 * working on what the one before left. The last two functions compare a whole text with a fixed
 * form.
 */
#include "Core/Utf8.h"

#include "Core/Errors.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <stdexcept>
#include <string_view>

namespace kvKelvoV13_1_0_186 {

namespace {

constexpr int64_t InvalidSequence = -3;

/// The place after `count` characters, or the terminator or invalid sequence before it.
const char* SkipChars(const char* text, uint64_t count) {
    for (int32_t codePoint = 0; count != 0; --count) {
        const int64_t bytes = UTF8DecodeChar(reinterpret_cast<const uint8_t*>(text), -1, codePoint);
        // The terminator decodes as a character of one byte with code point 0; without the second
        // test the walk would run past the end.
        if (bytes <= 0 || codePoint == 0) break;
        text += bytes;
    }
    return text;
}

// `dest` needs room for the range and a terminator. It may overlap the source, hence memmove, and
// the terminator is written only after the bytes have moved.
void CopyRange(const char* first, const char* last, char* dest) {
    const auto length = static_cast<uint64_t>(last - first);
    std::memmove(dest, first, length);
    dest[length] = 0;
}

// strchr also finds the terminator of its list, so 0 has to be excluded first.
bool IsVowel(char c) { return c != 0 && std::strchr("AEIOUaeiou", c); }

} // namespace

int64_t UTF8DecodeChar(const uint8_t* text, int64_t maxBytes, int32_t& codePoint) {
    codePoint = -1;
    if (maxBytes == 0) return 0;
    const uint8_t lead = text[0];
    if (lead < 0x80) {
        codePoint = lead;
        return 1;
    }
    // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could only start overlong forms, and
    // leads above 0xF4 lie beyond 0x10FFFF.
    if (lead < 0xC2 || lead > 0xF4) return InvalidSequence;
    const int length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    if (maxBytes > 0 && maxBytes < length) return InvalidSequence;
    // The mask keeps the payload of the lead: 5, 4 or 3 bits for 2, 3 or 4 bytes. E2 82 AC gives
    // 2, then 0x82, then 0x20AC.
    int32_t value = lead & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((text[i] & 0xC0) != 0x80) return InvalidSequence; // a terminator ends here too
        value = value << 6 | (text[i] & 0x3F);
    }
    // The smallest code point that needs each length. E0 80 80 yields 0, which is below 0x800, and
    // is refused as overlong.
    constexpr int32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool surrogate = value >= 0xD800 && value <= 0xDFFF;
    if (value < smallest[length] || value > 0x10FFFF || surrogate) return InvalidSequence;
    codePoint = value;
    return length;
}

int UTF8CharCount(const char* text) {
    int count = 0;
    // `SkipChars` returns its argument unchanged at the terminator and at an invalid sequence,
    // which ends the count.
    for (const char* next; (next = SkipChars(text, 1)) != text; text = next) ++count;
    return count;
}

bool UTF8IsValid(const char* bytes, uint64_t length) {
    for (int32_t codePoint = 0; length != 0;) {
        const int64_t taken =
            UTF8DecodeChar(reinterpret_cast<const uint8_t*>(bytes), static_cast<int64_t>(length), codePoint);
        if (taken <= 0 || codePoint == 0) return false;
        bytes += taken;
        length -= static_cast<uint64_t>(taken);
    }
    return true;
}

bool UTF8ConsistsOf(std::string_view text, std::string_view set) {
    for (int32_t codePoint = 0; !text.empty();) {
        const int64_t bytes = UTF8DecodeChar(reinterpret_cast<const uint8_t*>(text.data()),
                                             static_cast<int64_t>(text.size()), codePoint);
        // The bytes of the whole character are looked up, not single bytes, so a character that
        // shares only some bytes with one in the set doesn't match. An empty text passes.
        if (bytes <= 0 || set.find(text.substr(0, static_cast<uint64_t>(bytes))) == set.npos) return false;
        text.remove_prefix(static_cast<uint64_t>(bytes));
    }
    return true;
}

std::string UTF8FromChar(int32_t codePoint) {
    const bool surrogate = codePoint >= 0xD800 && codePoint <= 0xDFFF;
    if (codePoint < 0 || codePoint > 0x10FFFF || surrogate) return {};
    if (codePoint < 0x80) return {static_cast<char>(codePoint)};
    const int length = codePoint < 0x800 ? 2 : codePoint < 0x10000 ? 3 : 4;
    std::string text(static_cast<size_t>(length), 0);
    for (int i = length - 1; i > 0; --i, codePoint >>= 6)
        text[static_cast<size_t>(i)] = static_cast<char>(0x80 | (codePoint & 0x3F));
    // The shift puts the length mark into the low byte: 0xC0, 0xE0 or 0xF0 for 2, 3 or 4 bytes;
    // the cast drops the bits above. For 0x20AC the loop has written AC and 82 and left 2, so the
    // lead is E2.
    text[0] = static_cast<char>(0xF00 >> length | codePoint);
    return text;
}

std::string_view UTF8Cut(std::string_view text, uint64_t maxBytes) {
    // Past this return `text[maxBytes]` exists: it is the first byte to be cut off. If it
    // continues a character, the cut moves back to that character's lead. 61 E2 82 AC cut to 3
    // bytes keeps only 61.
    if (text.size() <= maxBytes) return text;
    while (maxBytes != 0 && (text[maxBytes] & 0xC0) == 0x80) --maxBytes;
    return text.substr(0, maxBytes);
}

char* UTF8SubString(const char* text, int64_t start, uint64_t count, char* dest) {
    const char* const first = SkipChars(text, start > 0 ? static_cast<uint64_t>(start) : 0);
    // Both ends are found before anything is written, so `dest` may be the text itself. A negative
    // start counts as 0, and a count beyond the end stops at the terminator.
    CopyRange(first, SkipChars(first, count), dest);
    return dest;
}

void UTF8SplitAtMiddle(const char* text, char* first, char* second) {
    // "abc" has 3 characters, so 1 goes into `first` and "bc" into `second`. Bytes from an invalid
    // sequence on aren't counted, but go along with the second half.
    const char* const middle = SkipChars(text, static_cast<uint64_t>(UTF8CharCount(text)) / 2);
    const char* const end = text + std::strlen(text);
    CopyRange(middle, end, second); // first the second half: `first` may be the text itself
    CopyRange(text, middle, first);
}

void UTF8RemoveFirstChar(char* text) {
    const char* const rest = SkipChars(text, 1);
    CopyRange(rest, rest + std::strlen(rest), text);
}

void UTF8RemoveLastChar(char* text) {
    const int count = UTF8CharCount(text);
    if (count > 0) text[SkipChars(text, static_cast<uint64_t>(count) - 1) - text] = 0;
}

void FormatShortName(uint64_t maxChars, std::string& name) {
    const auto count = static_cast<uint64_t>(UTF8CharCount(name.c_str()));
    if (count <= maxChars) return;
    AbbreviateKnownWords(name);
    // The removing steps compare bytes with the limit, the last step characters. "Frequency Group"
    // for 6 becomes "Frq Grp" and then "FrqGrp", and the later steps find nothing to do.
    RemoveSpacesAndDashes(maxChars, name);
    // A leading vowel is kept, since a name is hard to recognise without its first letter:
    // "Output" for 5 becomes "Outpt".
    if (!name.empty() && IsVowel(name[0])) {
        std::string tail = name.substr(1);
        RemoveVowelsFromEnd(maxChars - 1, tail);
        name.replace(1, std::string::npos, tail);
    } else {
        RemoveVowelsFromEnd(maxChars, name);
    }
    ShortenNameKeepEnds(maxChars, name);
}

void FormatFixedName(uint64_t maxChars, std::string& name) {
    FormatShortName(maxChars, name);
    FormatLongName(maxChars, name);
}

void FormatLongName(uint64_t maxChars, std::string& name) {
    if (name.size() < maxChars) name.resize(maxChars, ' ');
}

int StrShortenWithMdlDots(uint64_t maxLen, std::string& text, uint64_t minLen) {
    if (maxLen < minLen) return eValueWrongSize;
    if (text.size() <= maxLen) return eNoErr;
    // With less than 2 the subtraction below would wrap around. A text that fits has returned
    // already.
    if (maxLen < 2) throw std::out_of_range("StrShortenWithMdlDots: no room for the dots");
    const uint64_t kept = maxLen - 2;
    const uint64_t first = kept / 2;
    // "Compressor" for 8 keeps 6 bytes, 3 at each end: "Com..sor". An odd byte goes to the end.
    text.replace(first, text.size() - kept, "..");
    return eNoErr;
}

void AbbreviateKnownWords(std::string& name) {
    // The search respects case, which is why some words are listed twice, and only the first
    // occurrence of each is replaced.
    constexpr std::string_view words[][2] = {
        {"Microphone", "Mic"}, {"Stomp", "Stmp"},     {"Frequency", "Frq"}, {"SideChain", "SC"},
        {"Quenlar", "Qnlr"},   {"Dorvasil", "DrvSl"}, {"Channel", "Chn"},   {"Group", "Grp"},
        {"channel", "chn"},    {"group", "grp"},      {"Thresh", "Thr"},
    };
    for (const auto& [word, abbreviation] : words)
        if (const uint64_t at = name.find(word); at != std::string::npos)
            name.replace(at, word.size(), abbreviation);
}

void RemoveSpacesAndDashes(uint64_t maxLen, std::string& name) {
    // After a removal the next character is passed over: of two adjacent separators the second one stays.
    for (uint64_t i = 0; i < name.size() && name.size() > maxLen; ++i)
        if (name[i] != 0 && std::strchr(" \t\n\r-", name[i])) name.erase(i, 1);
}

void RemoveVowelsFromEnd(uint64_t maxLen, std::string& text) {
    // Going backwards, a removal doesn't shift the characters still to be looked at.
    for (uint64_t i = text.size(); i != 0 && text.size() > maxLen; --i)
        if (IsVowel(text[i - 1])) text.erase(i - 1, 1);
}

void ShortenNameKeepEnds(uint64_t maxChars, std::string& name) {
    const auto count = static_cast<uint64_t>(UTF8CharCount(name.c_str()));
    if (count <= maxChars) return;
    const char* const text = name.c_str();
    const auto first = static_cast<uint64_t>(SkipChars(text, maxChars / 2) - text);
    // The odd character goes to the end: of 10 characters for 5, the first 2 and the last 3 stay.
    // Both places are byte offsets, taken before the erase changes the string.
    const auto last = static_cast<uint64_t>(SkipChars(text, count - maxChars / 2 - maxChars % 2) - text);
    name.erase(first, last - first);
}

bool IsValidGUID(const std::string& text) {
    constexpr std::string_view form = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx";
    if (text.size() != form.size()) return false;
    for (uint64_t i = 0; i < form.size(); ++i)
        if (form[i] == '-' ? text[i] != '-' : !std::isxdigit(static_cast<unsigned char>(text[i])))
            return false;
    return true;
}

bool IsValidKelvoURL(const std::string& text) {
    std::string_view rest = text;
    // Removes the prefix only when it is there, so optional parts can be tried without a test.
    const auto take = [&rest](std::string_view prefix) {
        const bool found = rest.starts_with(prefix);
        if (found) rest.remove_prefix(prefix.size());
        return found;
    };
    if (rest.find_first_of("\r\n") != rest.npos) return false;
    if (!take("https://") && !take("http://")) return false;
    take("www.");
    if (!take(KelvoWebDomain)) return false;
    // The port may have any number of digits; when digits reach to the end, the search yields
    // npos, which the minimum turns into the remaining size.
    if (take(":")) rest.remove_prefix(std::min(rest.find_first_not_of("0123456789"), rest.size()));
    // The host must end here. Otherwise a longer host name that merely begins with the domain
    // would pass.
    return rest.empty() || rest.find_first_of("/?#") == 0;
}

} // namespace kvKelvoV13_1_0_186
