#pragma once

#include "Export.h"

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <iosfwd>
#include <string>
#include <string_view>

namespace kvKelvoV13_1_0_186 {

/// A text in a buffer that somebody else owns: the type of every text out-parameter. What passes the capacity
/// is cut silently, the text is always terminated, and no null pointer does harm unless a search is given
/// one.
class KELVO_API KCFixedStringBase {
public:
    static constexpr uint64_t npos = ~uint64_t{0};

    /// The buffer holds capacity + 1 characters and outlives this object.
    KCFixedStringBase(char* buffer, uint64_t capacity)
        : m_Buffer(buffer), m_Capacity(capacity), m_End(buffer) {
        *buffer = 0;
    }
    KCFixedStringBase(const KCFixedStringBase&) = delete;

    const char* data() const { return m_Buffer; }
    const char* c_str() const { return m_Buffer; }
    const char* begin() const { return m_Buffer; }
    const char* end() const { return m_End; }
    std::string_view view() const { return {m_Buffer, size()}; }
    uint64_t size() const { return static_cast<uint64_t>(m_End - m_Buffer); }
    uint64_t length() const { return size(); }
    uint64_t capacity() const { return m_Capacity; }
    uint64_t max_size() const { return m_Capacity; }
    bool empty() const { return m_End == m_Buffer; }
    explicit operator bool() const { return !empty(); }
    /// An index past the capacity means the last slot of the buffer.
    char& operator[](uint64_t index) { return m_Buffer[std::min(index, m_Capacity)]; }
    char operator[](uint64_t index) const { return m_Buffer[std::min(index, m_Capacity)]; }
    /// For writing into the buffer directly; call `reposition_end` afterwards.
    char* peek() { return m_Buffer; }
    void copy_to_buffer(uint64_t size, char* dest) const;

    KCFixedStringBase& operator=(const KCFixedStringBase& other) {
        return Assign(other.m_Buffer, other.size());
    }
    KCFixedStringBase& operator=(const char* text) { return assign(text); }
    KCFixedStringBase& operator=(char c) { return Assign(&c, 1); }
    KCFixedStringBase& assign(const char* text) { return text ? Assign(text, std::strlen(text)) : clear(); }
    KCFixedStringBase& assign(const char* first, const char* last) {
        return assign(first, Distance(first, last));
    }
    KCFixedStringBase& assign(const char* text, uint64_t count) {
        return text ? Assign(text, strnlen(text, count)) : clear();
    }

    KCFixedStringBase& append(const char* text) { return text ? Append(text, std::strlen(text)) : *this; }
    KCFixedStringBase& append(const char* first, const char* last) {
        return append(first, Distance(first, last));
    }
    /// At most count characters; stops at a terminator.
    KCFixedStringBase& append(const char* text, uint64_t count) {
        return text ? Append(text, strnlen(text, count)) : *this;
    }
    KCFixedStringBase& append(char c, uint64_t count);
    /// A number that doesn't fit keeps its last digits. The radix is 2 to 36.
    KCFixedStringBase& append_uint(uint64_t value, int radix);
    /// So many decimals, or up to 20 significant digits when the precision is -1; at most 31 characters.
    KCFixedStringBase& append_double_with_precision(double value, int precision);
    /// Two digits a byte, the last byte first.
    KCFixedStringBase& append_hex_binary(const unsigned char* bytes, uint64_t count);
    /// Letters and digits.
    KCFixedStringBase& append_random_chars(uint64_t count);

    KCFixedStringBase& clear() {
        m_End = m_Buffer;
        *m_End = 0;
        return *this;
    }
    /// Returns the new length. Growing shows what the buffer holds there.
    uint64_t resize(uint64_t length) {
        m_End = m_Buffer + std::min(length, m_Capacity);
        *m_End = 0;
        return size();
    }
    /// Ends the text at the first terminator in the buffer.
    void reposition_end();

    KCFixedStringBase& operator<<(const KCFixedStringBase& text) {
        return Append(text.m_Buffer, text.size());
    }
    KCFixedStringBase& operator<<(const char* text) { return append(text); }
    KCFixedStringBase& operator<<(char c) { return Append(&c, 1); }
    KCFixedStringBase& operator<<(short value) { return *this << static_cast<long long>(value); }
    KCFixedStringBase& operator<<(int value) { return *this << static_cast<long long>(value); }
    KCFixedStringBase& operator<<(long value) { return *this << static_cast<long long>(value); }
    KCFixedStringBase& operator<<(long long value);
    KCFixedStringBase& operator<<(unsigned int value) { return append_uint(value, 10); }
    KCFixedStringBase& operator<<(unsigned long value) { return append_uint(value, 10); }
    KCFixedStringBase& operator<<(unsigned long long value) { return append_uint(value, 10); }
    /// With 5 decimals.
    KCFixedStringBase& operator<<(float value) { return append_double_with_precision(value, 5); }
    /// With 10 decimals.
    KCFixedStringBase& operator<<(double value) { return append_double_with_precision(value, 10); }
    KCFixedStringBase& operator<<(bool value) { return append(value ? "true" : "false"); }

    /// Each reads the whole text from its start: blanks are skipped, what follows the number is ignored, no
    /// number is 0, and a number out of range is the nearest limit.
    const KCFixedStringBase& operator>>(int& value) const;
    const KCFixedStringBase& operator>>(long& value) const;
    const KCFixedStringBase& operator>>(long long& value) const;
    const KCFixedStringBase& operator>>(unsigned int& value) const;
    const KCFixedStringBase& operator>>(unsigned long& value) const;
    const KCFixedStringBase& operator>>(unsigned long long& value) const;
    const KCFixedStringBase& operator>>(float& value) const;
    const KCFixedStringBase& operator>>(double& value) const;
    /// "yes", "true", "1", "no", "false" and "0" in any case; another text leaves the value.
    const KCFixedStringBase& operator>>(bool& value) const;

    /// -1, 0 or 1 by unsigned bytes; 1 against null.
    int compare(const KCFixedStringBase& other) const { return compare(other.m_Buffer); }
    int compare(const char* other) const;
    int case_insensitive_compare(const KCFixedStringBase& other) const {
        return case_insensitive_compare(other.m_Buffer);
    }
    int case_insensitive_compare(const char* other) const;
    static bool IsEqualText(const KCFixedStringBase& a, const KCFixedStringBase& b) {
        if (!b.m_Buffer) return false;
        if (a.size() == b.size() && std::memcmp(a.m_Buffer, b.m_Buffer, a.size()) == 0) return true;
        // A text may have grown past its first terminator, where it ends for every reader.
        return *a.m_Buffer == *b.m_Buffer && std::strcmp(a.m_Buffer, b.m_Buffer) == 0;
    }

    bool begins_with(const char* text) const { return view().starts_with(text); }
    bool ends_with(const char* text) const { return view().ends_with(text); }
    uint64_t find(char c) const { return view().find(c); }
    uint64_t rfind(char c) const { return view().rfind(c); }
    /// An empty text is never found.
    uint64_t find(const char* text, uint64_t from = 0) const;
    uint64_t find_case_insensitive(const char* text, uint64_t from = 0) const;
    uint64_t rfind(const char* text) const;
    uint64_t find_first_of(const char* set, uint64_t from = 0) const {
        return view().find_first_of(set, from);
    }
    uint64_t find_first_not_of(const char* set, uint64_t from = 0) const {
        return view().find_first_not_of(set, from);
    }
    /// The last position at or after `from`.
    uint64_t find_last_of(const char* set, uint64_t from = 0) const;
    uint64_t find_last_not_of(const char* set, uint64_t from = 0) const;

    /// A negative position counts from the end.
    KCFixedStringBase& erase(int64_t position, uint64_t count);
    KCFixedStringBase& erase_all_of(const char* set);
    KCFixedStringBase& erase_all_not_of(const char* set);
    /// Each returns how often it replaced.
    uint64_t replace(char from, char to);
    uint64_t replace(const char* set, char to);
    uint64_t replace(char c, const char* text);
    KCFixedStringBase& reverse();
    static void reverse(char* first, char* last);
    KCFixedStringBase& to_lower();
    KCFixedStringBase& to_upper();

protected:
    ~KCFixedStringBase() = default;

    /// For a text that is already in the buffer, terminated.
    void EndAt(char* end) { m_End = end; }

private:
    static uint64_t Distance(const char* first, const char* last) {
        return first < last ? static_cast<uint64_t>(last - first) : 0;
    }

    KCFixedStringBase& Append(const char* text, uint64_t length) {
        length = std::min(length, m_Capacity - size());
        if (length != 0) std::memcpy(m_End, text, length);
        m_End += length;
        *m_End = 0;
        return *this;
    }
    /// The text may be a part of this one.
    KCFixedStringBase& Assign(const char* text, uint64_t length) {
        length = std::min(length, m_Capacity);
        if (length != 0) std::memmove(m_Buffer, text, length);
        m_End = m_Buffer + length;
        *m_End = 0;
        return *this;
    }

    char* m_Buffer;
    uint64_t m_Capacity;
    char* m_End;
};

/// A number, not a character or a flag.
template <class T>
concept KCInteger = std::integral<T> && !std::same_as<T, char> && !std::same_as<T, bool>;

/// A text of at most N characters that never allocates.
template <uint64_t N> class KCFixedString : public KCFixedStringBase {
public:
    KCFixedString() : KCFixedStringBase(m_Text, N) {}
    KCFixedString(const KCFixedString& other) : KCFixedString() { *this << other; }
    KCFixedString(const KCFixedStringBase& text, const char* suffix = nullptr) : KCFixedString() {
        *this << text << suffix;
    }
    KCFixedString(const char* first, const char* second = nullptr) : KCFixedString() {
        *this << first << second;
    }
    KCFixedString(const char* text, uint64_t count) : KCFixedString() { append(text, count); }
    KCFixedString(char c, uint64_t count) : KCFixedString() { append(c, count); }
    /// With 10 decimals.
    template <std::floating_point T> explicit KCFixedString(T value) : KCFixedString() {
        *this << static_cast<double>(value);
    }
    template <KCInteger T> explicit KCFixedString(T value) : KCFixedString() { *this << value; }

    using KCFixedStringBase::operator=;
    KCFixedString& operator=(const KCFixedString& other) {
        if constexpr (N < 64) {
            // The whole buffer: faster than a copy of any length, and what follows the end doesn't matter.
            std::memmove(m_Text, other.m_Text, N + 1);
            EndAt(m_Text + (other.end() - other.m_Text));
        } else {
            KCFixedStringBase::operator=(other);
        }
        return *this;
    }

    /// A negative count leaves out so many characters at the end.
    KCFixedString substr(uint64_t position, int64_t count = INT64_MAX) const {
        const uint64_t start = std::min(position, size());
        const int64_t rest = static_cast<int64_t>(size() - start);
        const int64_t taken = count >= 0 ? std::min(count, rest) : std::max<int64_t>(rest + count, 0);
        return {data() + start, static_cast<uint64_t>(taken)};
    }

private:
    char m_Text[N + 1] = {};
};

/// A name and its value.
template <uint64_t N1, uint64_t N2> struct KCFixedStringPair {
    KCFixedString<N1> m_Name;
    KCFixedString<N2> m_Value;
};

/// Writes a number with so many decimals into a `<<` chain, or with up to 20 significant digits for -1.
struct KELVO_API PDoubleWithPrecision {
    double m_Value;
    int m_Precision;

    KCFixedStringBase& operator()(KCFixedStringBase& out) const {
        return out.append_double_with_precision(m_Value, m_Precision);
    }
};

/// Writes the local date and time into a `<<` chain, as in "Wed Jan 02 02:03:55 1980".
struct KELVO_API PCurrentDateAndTime {
    KCFixedStringBase& operator()(KCFixedStringBase& out) const;
};

inline KCFixedStringBase& operator<<(KCFixedStringBase& out, const std::string& text) {
    return out.append(text.c_str());
}
/// The stream's whole contents; the stream keeps them.
KELVO_API KCFixedStringBase& operator<<(KCFixedStringBase& out, std::stringstream& stream);
inline KCFixedStringBase& operator<<(KCFixedStringBase& out, const PDoubleWithPrecision& number) {
    return number(out);
}
inline KCFixedStringBase& operator<<(KCFixedStringBase& out, const PCurrentDateAndTime& now) {
    return now(out);
}
/// As in "(*00007FFE12345678)".
KELVO_API KCFixedStringBase& operator<<(KCFixedStringBase& out, const void* pointer);
/// A chain may begin with a temporary text.
template <class T> KCFixedStringBase& operator<<(KCFixedStringBase&& out, const T& value) {
    return out << value;
}

KELVO_API std::ostream& operator<<(std::ostream& out, const KCFixedStringBase& text);

/// By SIGNED characters, unlike `compare`: the key order of maps and sets.
inline bool operator<(const KCFixedStringBase& a, const KCFixedStringBase& b) {
    const uint64_t shared = std::min(a.size(), b.size());
    uint64_t i = 0;
    for (uint64_t eightOfA, eightOfB; i + 8 <= shared; i += 8) {
        std::memcpy(&eightOfA, a.data() + i, 8);
        std::memcpy(&eightOfB, b.data() + i, 8);
        if (eightOfA == eightOfB) continue;
        // Eight signed characters as one number of the same order.
        const auto order = [](uint64_t chars) { return __builtin_bswap64(chars ^ 0x8080808080808080); };
        return order(eightOfA) < order(eightOfB);
    }
    for (; i < shared; ++i)
        if (a.data()[i] != b.data()[i])
            return static_cast<signed char>(a.data()[i]) < static_cast<signed char>(b.data()[i]);
    return a.size() < b.size();
}

inline bool operator==(const KCFixedStringBase& a, const KCFixedStringBase& b) {
    return KCFixedStringBase::IsEqualText(a, b);
}
inline bool operator==(const KCFixedStringBase& a, const std::string& b) { return a.compare(b.c_str()) == 0; }
inline bool operator==(const KCFixedStringBase& a, const char* b) { return a.compare(b) == 0; }

} // namespace kvKelvoV13_1_0_186
