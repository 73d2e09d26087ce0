#pragma once

#include "Core/FixedString.h"

#include <compare>

namespace kvKelvoV13_1_0_186 {

/// The kind of a thing in four characters, the first one in the most significant byte; "????" while unknown.
class KELVO_API KCFourCC {
public:
    constexpr KCFourCC() = default;
    constexpr KCFourCC(uint32_t code) : m_Code(code) {}
    /// A text that hasn't exactly four characters gives "????".
    constexpr KCFourCC(const char* text) {
        const std::string_view chars = text ? text : "";
        if (chars.size() != 4) return;
        m_Code = 0;
        for (const char c : chars) m_Code = m_Code << 8 | static_cast<unsigned char>(c);
    }

    explicit constexpr operator uint32_t() const { return m_Code; }
    constexpr auto operator<=>(const KCFourCC&) const = default;

private:
    uint32_t m_Code = 0x3F3F3F3F;
};

/// The library's creator code, carried by its file types.
inline constexpr KCFourCC CreatorCode{"Kelv"};

/// Ends at the first zero byte.
KELVO_API KCFixedString<4> FourCCToString(const KCFourCC& code);
KELVO_API KCFixedStringBase& operator<<(KCFixedStringBase& out, const KCFourCC& code);

/// Steps each character through 0-9, A-Z, a-z, in a circle; a related code comes out.
KELVO_API KCFourCC OffsetOSTypeAlphanumerically(KCFourCC code, int offset);
/// Steps only the character at the index: 0 (the first) to 3.
KELVO_API KCFourCC OffsetOSTypeAlphanumerically(KCFourCC code, unsigned int index, int offset);

} // namespace kvKelvoV13_1_0_186
