#pragma once

#include "Export.h"

#include <cstdint>
#include <string>
#include <string_view>

/// Texts character by character, names that fit narrow displays, and two checks of texts from outside. A
/// character is one code point; what counts bytes says so.
namespace kvKelvoV13_1_0_186 {

/// The number of bytes of the character at the start of the text: 1 to 4, 0 when maxBytes is 0, and -3 (with
/// the code point -1) for a sequence that is invalid or cut off. -1 as maxBytes means that the text is
/// terminated.
KELVO_API int64_t UTF8DecodeChar(const uint8_t* text, int64_t maxBytes, int32_t& codePoint);

/// Counts up to the terminator or the first invalid sequence.
KELVO_API int UTF8CharCount(const char* text);
/// True when the bytes are whole characters, none of them a terminator.
KELVO_API bool UTF8IsValid(const char* bytes, uint64_t length);
/// True when each character of the text occurs in the set.
KELVO_API bool UTF8ConsistsOf(std::string_view text, std::string_view set);
/// Empty for a number that is no character.
KELVO_API std::string UTF8FromChar(int32_t codePoint);
/// At most so many bytes of the text, and whole characters.
KELVO_API std::string_view UTF8Cut(std::string_view text, uint64_t maxBytes);

/// Copies `count` characters from the one at `start` to `dest`, and returns it.
KELVO_API char* UTF8SubString(const char* text, int64_t start, uint64_t count, char* dest);
/// The second half gets the middle character. A text of one character goes into `second`.
KELVO_API void UTF8SplitAtMiddle(const char* text, char* first, char* second);
/// Both leave an empty text, and one that starts with an invalid sequence.
KELVO_API void UTF8RemoveFirstChar(char* text);
KELVO_API void UTF8RemoveLastChar(char* text);

/// Abbreviates a name to maxChars characters: known words first, then separators and vowels go, then the
/// middle.
KELVO_API void FormatShortName(uint64_t maxChars, std::string& name);
/// The same, filled up with spaces to maxChars bytes.
KELVO_API void FormatFixedName(uint64_t maxChars, std::string& name);
/// Only fills up.
KELVO_API void FormatLongName(uint64_t maxChars, std::string& name);
/// Replaces the middle by ".." so that maxLen bytes stay. Returns eValueWrongSize when maxLen is below
/// minLen; throws std::out_of_range when there is no room for the dots.
KELVO_API int StrShortenWithMdlDots(uint64_t maxLen, std::string& text, uint64_t minLen);

/// The steps of `FormatShortName`. The two that remove stop as soon as the name has maxLen bytes.
KELVO_API void AbbreviateKnownWords(std::string& name);
KELVO_API void RemoveSpacesAndDashes(uint64_t maxLen, std::string& name);
KELVO_API void RemoveVowelsFromEnd(uint64_t maxLen, std::string& text);
KELVO_API void ShortenNameKeepEnds(uint64_t maxChars, std::string& name);

/// Hexadecimal digits in groups of 8-4-4-4-12, without braces.
KELVO_API bool IsValidGUID(const std::string& text);

inline constexpr char KelvoWebDomain[] = "kelvo.example";
/// True for a web address on `KelvoWebDomain` itself, with or without "www.".
KELVO_API bool IsValidKelvoURL(const std::string& text);

} // namespace kvKelvoV13_1_0_186
