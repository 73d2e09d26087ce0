/*
 * Turns four-character codes into text and derives related codes by moving characters through the
 * digits, capitals and small letters. Each step works on one byte of the packed number and leaves
 * the others alone.
 */
#include "Core/FourCC.h"

#include "Core/ASCII.h"

#include <cstdlib>

namespace kvKelvoV13_1_0_186 {

namespace {

bool IsAlphaNum(int c) { return c < 128 && IsAlphaNumASCII(char(c)); }

// Scans upward and wraps from 127 to 32, so '9' leads to 'A' and 'z' to '0'.
int StepUp(int c) {
    for (int next = c >= 127 ? 32 : c + 1; next != c; next = next >= 127 ? 32 : next + 1)
        if (IsAlphaNum(next)) return next;
    return c;
}

// Only the first character of each run needs a jump. Others go down one code, so '?' becomes '>',
// while `StepUp` takes it straight to 'A'.
int StepDown(int c) {
    if (IsAlphaNum(c - 1)) return c - 1;
    switch (c) {
    case '0': return 'z';
    case 'A': return '9';
    case 'a': return 'Z';
    default: return c - 1;
    }
}

uint32_t StepAt(uint32_t code, unsigned int index, int offset) {
    // Index 0 is the top byte, shift 24. An index above 3 would make the shift invalid, so callers
    // keep it below 4.
    const unsigned int shift = 24 - 8 * index;
    int c = static_cast<int>(code >> shift & 0xFF);
    // Widened before `abs`, because the smallest `int` has no positive form.
    for (int64_t steps = std::abs(int64_t{offset}); steps != 0; --steps)
        c = offset > 0 ? StepUp(c) : StepDown(c);
    return (code & ~(uint32_t{0xFF} << shift)) | static_cast<uint32_t>(c & 0xFF) << shift;
}

} // namespace

KCFixedString<4> FourCCToString(const KCFourCC& code) {
    KCFixedString<4> text;
    text << code;
    return text;
}

KCFixedStringBase& operator<<(KCFixedStringBase& out, const KCFourCC& code) {
    const auto value = static_cast<uint32_t>(code);
    const char chars[] = {static_cast<char>(value >> 24), static_cast<char>(value >> 16),
                          static_cast<char>(value >> 8), static_cast<char>(value)};
    return out.append(chars, 4);
}

KCFourCC OffsetOSTypeAlphanumerically(KCFourCC code, int offset) {
    auto value = static_cast<uint32_t>(code);
    // Nothing carries between characters: "Az09" moved by 1 is "B01A".
    for (unsigned int index = 0; index < 4; ++index) value = StepAt(value, index, offset);
    return value;
}

KCFourCC OffsetOSTypeAlphanumerically(KCFourCC code, unsigned int index, int offset) {
    return index < 4 ? KCFourCC(StepAt(static_cast<uint32_t>(code), index, offset)) : code;
}

} // namespace kvKelvoV13_1_0_186
