#pragma once

#include "Export.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace Utils {
class KCStMemObj;
}

/// Bytes as text of letters, digits, "+" and "/", padded with "=". Decoding skips every other character; text
/// that lacks its padding decodes to whole groups of three bytes, filled up with zeros.
class KELVO_API KCBase64 {
public:
    /// Appends to `out`: a line of 4 characters, then lines of 76; each full line ends with a line feed.
    static void Encode(const unsigned char* data, std::size_t n, std::string& out);
    static void Encode(const std::vector<std::uint8_t>& data, std::string& out);
    /// Appends to `out`.
    static void Decode(const unsigned char* text, std::size_t n, std::vector<std::uint8_t>& out);
    static void Decode(const std::string& text, std::vector<std::uint8_t>& out);

    /// Both replace the block's bytes; after an error (no memory) the block is unchanged. No line feeds.
    static int EncodeInPlace(Utils::KCStMemObj& block);
    static int DecodeInPlace(Utils::KCStMemObj& block);

    /// The length of the text of `n` bytes without line feeds.
    static constexpr std::size_t size_for_encoding(std::size_t n) { return (n / 3 + (n % 3 != 0)) * 4; }
};

/// An identifier of 16 bytes, for example of a plug-in class. All zero means none.
class KELVO_API KC16BytesID {
public:
    KC16BytesID() = default;
    /// Copies 16 bytes.
    explicit KC16BytesID(const char* bytes);

    bool operator==(const KC16BytesID&) const = default;
    bool operator<(const KC16BytesID& other) const { return m_Bytes < other.m_Bytes; }
    bool IsDefault() const { return *this == KC16BytesID(); }
    void clear() { m_Bytes = {}; }

    std::string Encode() const;
    /// A text of fewer bytes leaves the rest zero.
    void Decode(const std::string& text);

private:
    std::array<std::uint8_t, 16> m_Bytes{};
};

} // namespace kvKelvoV13_1_0_186
