/*
 * Edits text in place inside a buffer that the caller owns, tracked by its start, its capacity and
 * a pointer to the terminator. Whatever grows the text first clamps to the room left and then
 * passes through the append helpers or moves the end pointer and writes a new terminator. Searches
 * work on the tracked length, while comparing, parsing and stream output read up to the first zero
 * byte. The two agree as long as no zero lies inside the text.
 */
#include "Core/FixedString.h"

#include "Core/ASCII.h"
#include "Core/Convert.h"
#include "Core/Random.h"

#include <charconv>
#include <ctime>
#include <memory>
#include <ostream>
#include <sstream>

namespace kvKelvoV13_1_0_186 {

namespace {

// `strchr` also finds the terminator of the set, so a zero character is ruled out first and
// belongs to no set.
bool IsIn(const char* set, char c) { return c != 0 && std::strchr(set, c); }

} // namespace

// The size counts the whole destination, terminator included: with size 5, "Kelvin" arrives as
// "Kelv" and a zero.
void KCFixedStringBase::copy_to_buffer(uint64_t size, char* dest) const {
    if (size == 0 || !dest) return;
    // Size 0 has already returned, so `size - 1` can't wrap.
    const uint64_t length = std::min(size - 1, this->size());
    if (length != 0) std::memcpy(dest, m_Buffer, length);
    dest[length] = 0;
}

KCFixedStringBase& KCFixedStringBase::append(char c, uint64_t count) {
    count = std::min(count, m_Capacity - size());
    std::memset(m_End, c, count);
    m_End += count;
    *m_End = 0;
    return *this;
}

KCFixedStringBase& KCFixedStringBase::append_uint(uint64_t value, int radix) {
    if (radix < 2 || radix > 36) return *this;
    // Radix 2 needs the most digits, 64 for a 64-bit value, so `to_chars` can't run out of room.
    char digits[64];
    char* const last = std::to_chars(digits, std::end(digits), value, radix).ptr;
    if (radix > 10) std::transform(digits, last, digits, [](char c) { return c >= 'a' ? char(c - 32) : c; });
    // The copy starts `length` digits before the end: 12345 with room for three appends "345".
    const uint64_t length = std::min(static_cast<uint64_t>(last - digits), m_Capacity - size());
    return Append(last - length, length);
}

// Unlike `append_uint`, this keeps the front of a number that doesn't fit, since both cuts take
// from the end.
KCFixedStringBase& KCFixedStringBase::append_double_with_precision(double value, int precision) {
    const KCNumberText text = precision == -1 ? FormatGeneral(value, 20) : FormatFixed(value, precision);
    return Append(text.c_str(), std::min<uint64_t>(std::string_view(text).size(), 31));
}

// Walking from the last byte down prints a little-endian number in reading order: the bytes 34 12
// become "1234". With a single place left, only the high digit of a byte is written.
KCFixedStringBase& KCFixedStringBase::append_hex_binary(const unsigned char* bytes, uint64_t count) {
    constexpr char digits[] = "0123456789ABCDEF";
    while (count-- != 0 && size() != m_Capacity)
        *this << digits[bytes[count] >> 4] << digits[bytes[count] & 15];
    return *this;
}

KCFixedStringBase& KCFixedStringBase::append_random_chars(uint64_t count) {
    constexpr char alphanum[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    for (count = std::min(count, m_Capacity - size()); count != 0; --count)
        *this << alphanum[KURandShort() % 62];
    return *this;
}

// The scan stops at the capacity, so a buffer filled without a terminator gets one in its last
// slot from `resize`.
void KCFixedStringBase::reposition_end() { resize(strnlen(m_Buffer, m_Capacity)); }

KCFixedStringBase& KCFixedStringBase::operator<<(long long value) {
    if (value >= 0) return append_uint(static_cast<uint64_t>(value), 10);
    *this << '-';
    // Negating as unsigned also covers the smallest value, whose positive form doesn't fit a `long
    // long`. The sign is already written, so -12345 with room for three becomes "-45".
    return append_uint(-static_cast<uint64_t>(value), 10);
}

// Nothing is consumed: `text >> a >> b` parses the same number into both.
const KCFixedStringBase& KCFixedStringBase::operator>>(int& value) const {
    value = TextToNumber<int>(m_Buffer);
    return *this;
}
const KCFixedStringBase& KCFixedStringBase::operator>>(long& value) const {
    value = TextToNumber<long>(m_Buffer);
    return *this;
}
const KCFixedStringBase& KCFixedStringBase::operator>>(long long& value) const {
    value = TextToNumber<long long>(m_Buffer);
    return *this;
}
const KCFixedStringBase& KCFixedStringBase::operator>>(unsigned int& value) const {
    value = TextToNumber<unsigned int>(m_Buffer);
    return *this;
}
const KCFixedStringBase& KCFixedStringBase::operator>>(unsigned long& value) const {
    value = TextToNumber<unsigned long>(m_Buffer);
    return *this;
}
const KCFixedStringBase& KCFixedStringBase::operator>>(unsigned long long& value) const {
    value = TextToNumber<unsigned long long>(m_Buffer);
    return *this;
}
const KCFixedStringBase& KCFixedStringBase::operator>>(float& value) const {
    value = TextToNumber<float>(m_Buffer);
    return *this;
}
const KCFixedStringBase& KCFixedStringBase::operator>>(double& value) const {
    value = TextToNumber<double>(m_Buffer);
    return *this;
}

// An unknown word assigns nothing, so the caller sets the default in `value` beforehand.
const KCFixedStringBase& KCFixedStringBase::operator>>(bool& value) const {
    for (const char* yes : {"yes", "true", "1"})
        if (case_insensitive_compare(yes) == 0) value = true;
    for (const char* no : {"no", "false", "0"})
        if (case_insensitive_compare(no) == 0) value = false;
    return *this;
}

int KCFixedStringBase::compare(const char* other) const {
    if (!other) return 1;
    const int order = std::strcmp(m_Buffer, other);
    // `strcmp` promises only a sign, which this turns into exactly -1, 0 or 1.
    return (order > 0) - (order < 0);
}

int KCFixedStringBase::case_insensitive_compare(const char* other) const {
    return other ? CompareNames(m_Buffer, other) : 1;
}

uint64_t KCFixedStringBase::find(const char* text, uint64_t from) const {
    // A string view finds an empty text at `from`; the check turns that into `npos`.
    return *text ? view().find(text, from) : npos;
}

uint64_t KCFixedStringBase::find_case_insensitive(const char* text, uint64_t from) const {
    // A start past the end would give `std::search` an invalid range, and an empty text would
    // match at once.
    if (!*text || from >= size()) return npos;
    const char* const found = std::search(begin() + from, end(), text, text + std::strlen(text),
                                          [](char a, char b) { return ToLowerASCII(a) == ToLowerASCII(b); });
    return found == m_End ? npos : static_cast<uint64_t>(found - m_Buffer);
}

uint64_t KCFixedStringBase::rfind(const char* text) const { return *text ? view().rfind(text) : npos; }

// Here `from` is a lower bound, not the upper one of the standard function. In "a/b/c" the last
// "/" is at 3, so `from` 2 gives 3 and `from` 4 gives `npos`.
uint64_t KCFixedStringBase::find_last_of(const char* set, uint64_t from) const {
    const uint64_t last = view().find_last_of(set);
    return last != npos && last >= from ? last : npos;
}

uint64_t KCFixedStringBase::find_last_not_of(const char* set, uint64_t from) const {
    const uint64_t last = view().find_last_not_of(set);
    return last != npos && last >= from ? last : npos;
}

// Position -2 in "Kelvin" becomes 4. A position that is still outside the text changes nothing.
KCFixedStringBase& KCFixedStringBase::erase(int64_t position, uint64_t count) {
    const auto length = static_cast<int64_t>(size());
    if (position < 0) position += length;
    if (position < 0 || position >= length) return *this;
    char* const gap = m_Buffer + position;
    // Clamping to the tail lets a huge count mean "to the end" without overflowing the pointer.
    count = std::min(count, static_cast<uint64_t>(length - position));
    // The tail overlaps its new place, hence `memmove`. Erasing 2 at position 1 of "Kelvin" moves
    // three characters and leaves "Kvin".
    std::memmove(gap, gap + count, static_cast<uint64_t>(m_End - gap) - count);
    m_End -= count;
    *m_End = 0;
    return *this;
}

KCFixedStringBase& KCFixedStringBase::erase_all_of(const char* set) {
    // `remove_if` packs the kept characters forward in their order and returns the new end.
    m_End = std::remove_if(m_Buffer, m_End, [set](char c) { return IsIn(set, c); });
    *m_End = 0;
    return *this;
}

KCFixedStringBase& KCFixedStringBase::erase_all_not_of(const char* set) {
    m_End = std::remove_if(m_Buffer, m_End, [set](char c) { return !IsIn(set, c); });
    *m_End = 0;
    return *this;
}

uint64_t KCFixedStringBase::replace(char from, char to) {
    const char set[] = {from, 0};
    return replace(set, to);
}

uint64_t KCFixedStringBase::replace(const char* set, char to) {
    uint64_t replaced = 0;
    for (char* at = m_Buffer; at != m_End; ++at) {
        if (!IsIn(set, *at)) continue;
        *at = to;
        ++replaced;
    }
    return replaced;
}

uint64_t KCFixedStringBase::replace(char c, const char* text) {
    const auto replaced = static_cast<uint64_t>(std::count(m_Buffer, m_End, c));
    if (replaced == 0) return 0;
    // `clear` overwrites the first character, so both the old text and the replacement are copied
    // before it.
    const std::string old(view());
    // The replacement may lie in this text.
    const std::string replacement(text ? text : "");
    clear();
    for (const char each : old) {
        if (each == c)
            *this << replacement;
        else
            *this << each;
    }
    // Counts the matches in the old text, even when the capacity cut the new one.
    return replaced;
}

KCFixedStringBase& KCFixedStringBase::reverse() {
    reverse(m_Buffer, m_End);
    return *this;
}

void KCFixedStringBase::reverse(char* first, char* last) { std::reverse(first, last); }

KCFixedStringBase& KCFixedStringBase::to_lower() {
    std::transform(m_Buffer, m_End, m_Buffer, ToLowerASCII);
    return *this;
}

KCFixedStringBase& KCFixedStringBase::to_upper() {
    std::transform(m_Buffer, m_End, m_Buffer, ToUpperASCII);
    return *this;
}

KCFixedStringBase& PCurrentDateAndTime::operator()(KCFixedStringBase& out) const {
    const std::time_t now = std::time(nullptr);
    char text[26];
    // `ctime_r` writes 24 characters, a newline and a terminator; taking 24 drops the newline. On
    // failure the text stays as it was.
    return ctime_r(&now, text) ? out.append(text, 24) : out;
}

KCFixedStringBase& operator<<(KCFixedStringBase& out, std::stringstream& stream) {
    return out << stream.str();
}

KCFixedStringBase& operator<<(KCFixedStringBase& out, const void* pointer) {
    out << "(*";
    // Takes the bytes of the pointer variable itself, not those it points to, so leading zeros are
    // kept.
    out.append_hex_binary(reinterpret_cast<const unsigned char*>(&pointer), sizeof pointer);
    return out << ')';
}

std::ostream& operator<<(std::ostream& out, const KCFixedStringBase& text) { return out << text.c_str(); }

} // namespace kvKelvoV13_1_0_186
