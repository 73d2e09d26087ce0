#include "Core/Convert.h"

#include "Core/Errors.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace kvKelvoV13_1_0_186 {

namespace {

bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsHexDigit(char c) { return IsDigit(c) || ((c | 32) >= 'a' && (c | 32) <= 'f'); }

/// Takes one sign from the start; true for "-".
bool TakeSign(std::string_view& text) {
    if (text.empty() || (text[0] != '-' && text[0] != '+')) return false;
    const bool negative = text[0] == '-';
    text.remove_prefix(1);
    return negative;
}

void SkipBlanks(std::string_view& text) {
    while (!text.empty() && IsBlank(text[0])) text.remove_prefix(1);
}

/// Whether a number out of range is too large, not too small. The place of its first digit says it.
bool IsHuge(std::string_view number, char exponentMark, int placesOfDigit) {
    const uint64_t mark =
        std::min(number.find_first_of(std::string{exponentMark, char(exponentMark - 32)}), number.size());
    const uint64_t point = std::min(number.find('.'), mark);
    const uint64_t first = number.find_first_not_of("0.");
    int64_t place = static_cast<int64_t>(point) - static_cast<int64_t>(first);
    if (mark < number.size()) {
        std::string_view exponent = number.substr(mark + 1);
        const bool negative = TakeSign(exponent);
        int64_t value = 0;
        if (std::from_chars(exponent.data(), exponent.data() + exponent.size(), value).ec != std::errc{} ||
            value > INT32_MAX)
            return !negative;
        place = place * placesOfDigit + (negative ? -value : value);
    }
    return place > 0;
}

template <class T> struct KSReading {
    T m_Value = 0;
    std::errc m_Error = std::errc::invalid_argument;
};

template <class T> KSReading<T> ReadReal(std::string_view text) {
    SkipBlanks(text);
    const bool negative = TakeSign(text);
    if (text.empty() || text[0] == '-') return {};
    KSReading<T> result;
    const char* const end = text.data() + text.size();
    const char* next = text.data();
    const bool hex =
        text.size() > 2 && text[0] == '0' && (text[1] | 32) == 'x' && (IsHexDigit(text[2]) || text[2] == '.');
    if (hex) {
        const auto read = std::from_chars(next + 2, end, result.m_Value, std::chars_format::hex);
        result.m_Error = read.ec;
        next = read.ptr;
    }
    if (!hex || result.m_Error == std::errc::invalid_argument) {
        const auto read = std::from_chars(text.data(), end, result.m_Value);
        result.m_Error = read.ec;
        next = read.ptr;
    }
    if (result.m_Error == std::errc::result_out_of_range) {
        std::string_view number(text.data(), static_cast<uint64_t>(next - text.data()));
        if (hex) number.remove_prefix(2);
        result.m_Value =
            IsHuge(number, hex ? 'p' : 'e', hex ? 4 : 1) ? std::numeric_limits<T>::infinity() : 0;
    }
    if (negative) result.m_Value = -result.m_Value;
    return result;
}

template <class T> T ReadInteger(std::string_view text) {
    SkipBlanks(text);
    const bool negative = TakeSign(text);
    if (text.empty() || !IsDigit(text[0])) return 0;
    using Limits = std::numeric_limits<T>;
    std::make_unsigned_t<T> value = 0;
    const bool tooLarge =
        std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc::result_out_of_range;
    if constexpr (std::is_unsigned_v<T>) {
        if (tooLarge) return Limits::max();
    } else {
        if (negative && (tooLarge || value > std::make_unsigned_t<T>(Limits::max()))) return Limits::min();
        if (tooLarge || value > std::make_unsigned_t<T>(Limits::max())) return Limits::max();
    }
    return static_cast<T>(negative ? -value : value);
}

/// What the strict readers share: the magnitude, wrapped when it passes 64 bits.
struct KSStrictInteger {
    uint64_t m_Magnitude = 0;
    bool m_Negative = false;
    bool m_Wrapped = false;
    int m_Error = eNoErr;

    explicit KSStrictInteger(const char* text) {
        while (*text == ' ' || *text == '\t') ++text;
        m_Negative = *text == '-';
        if (*text == '-' || *text == '+') ++text;
        if (!IsDigit(*text)) {
            m_Error = eNotANumber;
            return;
        }
        for (; IsDigit(*text); ++text) {
            const auto digit = static_cast<uint64_t>(*text - '0');
            m_Wrapped |= m_Magnitude > (UINT64_MAX - digit) / 10;
            m_Magnitude = m_Magnitude * 10 + digit;
        }
        if (*text) m_Error = eNotJustANumber;
    }
};

template <class T> int ReadStrictSigned(const char* text, T& value) {
    const KSStrictInteger number(text);
    const auto whole = static_cast<int64_t>(number.m_Negative ? -number.m_Magnitude : number.m_Magnitude);
    value = static_cast<T>(whole);
    if (number.m_Error != eNoErr) return number.m_Error;
    if (number.m_Wrapped) return eOutOfRangeNumber;
    // Within 64 bits a 64-bit target takes every text.
    if (sizeof(T) == 8) return eNoErr;
    const bool fits = number.m_Magnitude <= uint64_t{std::numeric_limits<T>::max()} + number.m_Negative;
    return fits ? eNoErr : eOutOfRangeNumber;
}

template <class T> int ReadStrictUnsigned(const char* text, T& value) {
    const KSStrictInteger number(text);
    value = static_cast<T>(number.m_Magnitude);
    if (number.m_Error != eNoErr) return number.m_Error;
    if (number.m_Negative) return eNegativeNumber;
    return number.m_Wrapped || number.m_Magnitude > std::numeric_limits<T>::max() ? eOutOfRangeNumber
                                                                                  : eNoErr;
}

constexpr int MostDigits = 80;

} // namespace

template <class T> T TextToNumber(std::string_view text) {
    if constexpr (std::is_floating_point_v<T>)
        return ReadReal<T>(text).m_Value;
    else
        return ReadInteger<T>(text);
}
template KELVO_API short TextToNumber(std::string_view);
template KELVO_API int TextToNumber(std::string_view);
template KELVO_API long TextToNumber(std::string_view);
template KELVO_API long long TextToNumber(std::string_view);
template KELVO_API unsigned short TextToNumber(std::string_view);
template KELVO_API unsigned int TextToNumber(std::string_view);
template KELVO_API unsigned long TextToNumber(std::string_view);
template KELVO_API unsigned long long TextToNumber(std::string_view);
template KELVO_API float TextToNumber(std::string_view);
template KELVO_API double TextToNumber(std::string_view);

KCNumberText FormatFixed(double value, int decimals) {
    decimals = decimals < 0 ? 6 : std::min(decimals, MostDigits);
    KCNumberText text;
    text.End(
        std::to_chars(text.m_Text, std::end(text.m_Text), value, std::chars_format::fixed, decimals).ptr);
    return text;
}

KCNumberText FormatGeneral(double value, int digits) {
    digits = digits < 0 ? 6 : std::min(digits, MostDigits);
    KCNumberText text;
    text.End(
        std::to_chars(text.m_Text, std::end(text.m_Text), value, std::chars_format::general, digits).ptr);
    return text;
}

KCNumberText FormatShortest(double value) {
    KCNumberText text;
    text.End(std::to_chars(text.m_Text, std::end(text.m_Text), value, std::chars_format::general).ptr);
    return text;
}

int KUAtoi(const char* text, signed char& value) { return ReadStrictSigned(text, value); }
int KUAtoi(const char* text, short& value) { return ReadStrictSigned(text, value); }
int KUAtoi(const char* text, int& value) { return ReadStrictSigned(text, value); }
int KUAtoi(const char* text, long& value) { return ReadStrictSigned(text, value); }
int KUAtoi(const char* text, long long& value) { return ReadStrictSigned(text, value); }
int KUAtou(const char* text, unsigned char& value) { return ReadStrictUnsigned(text, value); }
int KUAtou(const char* text, unsigned short& value) { return ReadStrictUnsigned(text, value); }
int KUAtou(const char* text, unsigned int& value) { return ReadStrictUnsigned(text, value); }
int KUAtou(const char* text, unsigned long& value) { return ReadStrictUnsigned(text, value); }
int KUAtou(const char* text, unsigned long long& value) { return ReadStrictUnsigned(text, value); }

int KUAtol(const char* text) {
    const KSStrictInteger number(text);
    const auto magnitude = static_cast<uint32_t>(number.m_Magnitude);
    return static_cast<int>(number.m_Negative ? -magnitude : magnitude);
}

template <class T> int str_to_int(const char* text, const char*& next, T& value) {
    value = 0;
    const auto starts = [](char c) { return c == '+' || c == '-' || IsDigit(c); };
    while (*text && !starts(*text)) ++text;
    bool negative = false;
    for (; *text == '+' || *text == '-'; ++text) negative ^= *text == '-';
    const char* const digits = text;
    uint64_t magnitude = 0;
    for (; IsDigit(*text); ++text) magnitude = magnitude * 10 + static_cast<uint64_t>(*text - '0');
    const bool found = text != digits;
    while (*text && !starts(*text)) ++text;
    next = text;
    if (!found) return eNotANumber;
    value = static_cast<T>(negative ? -magnitude : magnitude);
    return eNoErr;
}
template KELVO_API int str_to_int(const char*, const char*&, signed char&);
template KELVO_API int str_to_int(const char*, const char*&, short&);
template KELVO_API int str_to_int(const char*, const char*&, int&);
template KELVO_API int str_to_int(const char*, const char*&, long&);
template KELVO_API int str_to_int(const char*, const char*&, long long&);

double KUStod(const char* text) {
    const KSReading<double> reading = ReadReal<double>(text);
    return reading.m_Error == std::errc{} && std::fpclassify(reading.m_Value) != FP_SUBNORMAL
               ? reading.m_Value
               : 0;
}

std::string WithDecimalPoint(std::string number) {
    const size_t comma = number.find(','), point = number.find('.');
    if (comma == number.npos) return number;
    const size_t first = number.find_first_of("0123456789");
    const auto dividesThousands = [&](size_t at) {
        const size_t end = std::min(number.find_first_not_of("0123456789", at + 1), number.size());
        return first < at && at - first <= 3 && number[first] != '0' && end - at == 4;
    };
    if (point < comma && dividesThousands(point))
        std::erase(number, '.');
    else if (dividesThousands(comma))
        std::erase(number, ',');
    std::ranges::replace(number, ',', '.');
    return number;
}

double KUAtof_Obsolete(const char* text) {
    constexpr double MantissaFull = 72057594037927936.0; // 2^56
    while (*text == ' ') ++text;
    const bool negative = *text == '-';
    if (*text == '-' || *text == '+') ++text;

    double mantissa = 0;
    uint32_t exponent = 0;
    for (; IsDigit(*text); ++text) {
        if (mantissa < MantissaFull)
            mantissa = mantissa * 10 + (*text - '0');
        else
            ++exponent;
    }
    if (*text == '.') {
        for (++text; IsDigit(*text); ++text) {
            if (mantissa >= MantissaFull) continue;
            mantissa = mantissa * 10 + (*text - '0');
            --exponent;
        }
    }
    if (*text == 'e' || *text == 'E')
        exponent += static_cast<uint32_t>(IsBlank(text[1]) ? 0 : KUAtol(text + 1));

    const int power = static_cast<int>(exponent);
    if (mantissa == 0 || power < -400) return negative ? -0.0 : 0.0;
    double five = 1;
    double factor = 5;
    for (unsigned bits = std::min(std::abs(power), 511); bits != 0; bits >>= 1, factor *= factor)
        if (bits & 1) five *= factor;
    const double value = std::ldexp(power >= 0 ? mantissa * five : mantissa / five, power);
    return negative ? -value : value;
}

std::string& KUUtoa(unsigned int value, std::string& out, unsigned int radix) {
    KCFixedString<63> digits;
    return out += KUUtoa(value, digits, radix).c_str();
}

KCFixedStringBase& KUUtoa(unsigned int value, KCFixedStringBase& out, unsigned int radix) {
    KCFixedString<63> digits;
    if (radix <= 36) digits.append_uint(value, static_cast<int>(radix));
    return out << digits;
}

std::string& KULtoa(int value, std::string& out, unsigned int radix) {
    KCFixedString<63> digits;
    return out += KULtoa(value, digits, radix).c_str();
}

KCFixedStringBase& KULtoa(int value, KCFixedStringBase& out, unsigned int radix) {
    if (value >= 0) return KUUtoa(static_cast<unsigned int>(value), out, radix);
    return KUUtoa(-static_cast<unsigned int>(value), out << '-', radix);
}

void KUSafeStrcpy(char* dest, const char* src, unsigned int size) {
    if (!dest || !src || size == 0 || size > 255) return;
    const uint64_t length = strnlen(src, size - 1);
    std::memmove(dest, src, length);
    std::memset(dest + length, 0, size - length);
}

int KUIsAcceptableCharacters(const char* text) {
    for (; *text; ++text)
        if (*text < 0x20 || *text > 0x7E) return kNotPrintable;
    return 0;
}

void stringRemoveNonAlphaNum(char* text) {
    const auto isOther = [](char c) { return !IsDigit(c) && !((c | 32) >= 'a' && (c | 32) <= 'z'); };
    *std::remove_if(text, text + std::strlen(text), isOther) = 0;
}

} // namespace kvKelvoV13_1_0_186
