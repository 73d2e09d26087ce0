#pragma once

#include "Core/FixedString.h"

#include <type_traits>
#include <vector>

/// Numbers as text and back. Nothing here knows a locale: the decimal point is "." on every machine, so all
/// numbers in files, settings and displays are written and read with these functions.
namespace kvKelvoV13_1_0_186 {

/// Reads the number at the start of a text as the C library's strtol, strtoul, strtof and strtod do: blanks
/// are skipped, what follows is ignored, no number is 0, and a number out of range is the nearest limit of T.
/// For short, int, long, long long, their unsigned forms, float and double.
template <class T> KELVO_API T TextToNumber(std::string_view text);

/// A written number: keep it in a variable, or hand it on within the same statement.
class KELVO_API KCNumberText {
public:
    operator std::string_view() const { return {m_Text, m_Length}; }
    const char* c_str() const { return m_Text; }

private:
    friend KELVO_API KCNumberText FormatFixed(double value, int decimals);
    friend KELVO_API KCNumberText FormatGeneral(double value, int digits);
    friend KELVO_API KCNumberText FormatShortest(double value);

    KCNumberText() {} // the text stays unwritten until a function fills it
    void End(const char* end) {
        m_Length = static_cast<uint64_t>(end - m_Text);
        m_Text[m_Length] = 0;
    }

    uint64_t m_Length;
    char m_Text[400];
};

/// As printf writes "%.*f"; at most 80 decimals.
KELVO_API KCNumberText FormatFixed(double value, int decimals = 6);
/// As printf writes "%.*g"; at most 80 significant digits. "%g" is 6, which a text stream writes too.
KELVO_API KCNumberText FormatGeneral(double value, int digits = 6);
/// The same form with the fewest digits that read back as the same number.
KELVO_API KCNumberText FormatShortest(double value);

/// Strict readers. The value is always written (0 without digits, cut to its width when out of range); the
/// result is 0, eNotANumber, eNotJustANumber, eNegativeNumber (unsigned targets) or eOutOfRangeNumber.
KELVO_API int KUAtoi(const char* text, signed char& value);
KELVO_API int KUAtoi(const char* text, short& value);
KELVO_API int KUAtoi(const char* text, int& value);
KELVO_API int KUAtoi(const char* text, long& value);
KELVO_API int KUAtoi(const char* text, long long& value);
KELVO_API int KUAtou(const char* text, unsigned char& value);
KELVO_API int KUAtou(const char* text, unsigned short& value);
KELVO_API int KUAtou(const char* text, unsigned int& value);
KELVO_API int KUAtou(const char* text, unsigned long& value);
KELVO_API int KUAtou(const char* text, unsigned long long& value);

/// Tolerant: what follows the digits is ignored, no digits are 0.
KELVO_API int KUAtol(const char* text);

/// Reads the next integer of a list such as "1, -2,3 +4" and sets `next` to the one after it. Returns
/// eNotANumber at the end. For signed char, short, int, long and long long.
template <class T> KELVO_API int str_to_int(const char* text, const char*& next, T& value);

/// 0 when the text starts with no number or with one out of range.
KELVO_API double KUStod(const char* text);
/// What a user has typed or pasted, as these functions read it: "1,5" becomes "1.5", "20,000" becomes
/// "20000", and both "1,234.5" and "1.234,5" become "1234.5".
KELVO_API std::string WithDecimalPoint(std::string number);
/// Reads the decimals of old presets exactly as these were always read; `KUStod` is for everything else.
KELVO_API double KUAtof_Obsolete(const char* text);

/// Append the digits, upper-case letters above 9. A radix other than 2 to 36 writes none.
KELVO_API std::string& KUUtoa(unsigned int value, std::string& out, unsigned int radix);
KELVO_API KCFixedStringBase& KUUtoa(unsigned int value, KCFixedStringBase& out, unsigned int radix);
KELVO_API std::string& KULtoa(int value, std::string& out, unsigned int radix);
KELVO_API KCFixedStringBase& KULtoa(int value, KCFixedStringBase& out, unsigned int radix);

/// Appends the items with the separator between them. With line breaks the first line has `perLine` items and
/// so has each one after it; a line of one item has two all the same, and 0 means one single line.
template <class Text>
void JoinStringsWithLineBreaks(const std::vector<Text>& items, const char* separator, std::string& out,
                               uint64_t perLine);
template <class Text>
void JoinStrings(const std::vector<Text>& items, const char* separator, std::string& out);

/// The same for numbers: floating-point ones with up to 20 significant digits, so that they read back equal.
template <class T>
void FloatArrayToString(const T* values, uint64_t count, const char* separator, std::string& out,
                        uint64_t perLine);
template <class T>
void IntArrayToString(const T* values, uint64_t count, const char* separator, std::string& out,
                      uint64_t perLine);
template <class T>
void FloatVectorToString(const std::vector<T>& values, const char* separator, std::string& out,
                         uint64_t perLine) {
    FloatArrayToString(values.data(), values.size(), separator, out, perLine);
}
template <class T>
void IntVectorToString(const std::vector<T>& values, const char* separator, std::string& out,
                       uint64_t perLine) {
    IntArrayToString(values.data(), values.size(), separator, out, perLine);
}

/// Copies at most size - 1 characters, fills the rest with terminators. A size outside 1 to 255 does nothing.
KELVO_API void KUSafeStrcpy(char* dest, const char* src, unsigned int size);
/// 0 when the text is printable ASCII only, else kNotPrintable.
KELVO_API int KUIsAcceptableCharacters(const char* text);
/// Keeps the ASCII letters and digits.
KELVO_API void stringRemoveNonAlphaNum(char* text);

/// Places the texts that `append(i)` writes to `out` for each i below count.
template <class Append>
void JoinTexts(uint64_t count, const char* separator, std::string& out, uint64_t perLine, Append append) {
    uint64_t inLine = 0;
    for (uint64_t i = 0; i < count; ++i) {
        if (inLine != 0) out += separator;
        append(i);
        if (inLine == 0 || inLine < perLine - 1) { // 0 a line wraps round: no line ever ends
            ++inLine;
        } else {
            out += '\n';
            inLine = 0;
        }
    }
    if (count != 0 && inLine == 0) out.pop_back();
}

template <class Text>
void JoinStringsWithLineBreaks(const std::vector<Text>& items, const char* separator, std::string& out,
                               uint64_t perLine) {
    JoinTexts(items.size(), separator, out, perLine, [&](uint64_t i) { out += items[i].c_str(); });
}

template <class Text>
void JoinStrings(const std::vector<Text>& items, const char* separator, std::string& out) {
    JoinStringsWithLineBreaks(items, separator, out, 0);
}

template <class T>
void FloatArrayToString(const T* values, uint64_t count, const char* separator, std::string& out,
                        uint64_t perLine) {
    static_assert(std::is_floating_point_v<T>);
    JoinTexts(count, separator, out, perLine, [&](uint64_t i) { out += FormatGeneral(values[i], 20); });
}

template <class T>
void IntArrayToString(const T* values, uint64_t count, const char* separator, std::string& out,
                      uint64_t perLine) {
    static_assert(std::is_integral_v<T>);
    KCFixedString<31> number;
    JoinTexts(count, separator, out, perLine, [&](uint64_t i) {
        number.clear() << +values[i];
        out += number.c_str();
    });
}

} // namespace kvKelvoV13_1_0_186
