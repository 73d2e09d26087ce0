#include "Core/Base64.h"

#include "Core/Errors.h"
#include "Core/MemObj.h"

#include <algorithm>
#include <cstring>

namespace kvKelvoV13_1_0_186 {

namespace {

constexpr char Alphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/// Beside the values 0 to 63. Padding counts as 63 where a value is needed.
constexpr std::uint8_t Padding = 0x7F, Skipped = 0xFF;

constexpr auto Values = [] {
    std::array<std::uint8_t, 256> values{};
    values.fill(Skipped);
    for (std::uint8_t value = 0; value < 64; ++value)
        values[static_cast<std::uint8_t>(Alphabet[value])] = value;
    values['='] = Padding;
    return values;
}();

/// Reads each group before it writes its text, so the two may overlap as `EncodeInPlace` lays them out.
char* EncodeGroups(const std::uint8_t* data, std::size_t n, char* to) {
    for (; n >= 3; n -= 3, data += 3, to += 4) {
        const std::uint32_t group = data[0] << 16 | data[1] << 8 | data[2];
        to[0] = Alphabet[group >> 18];
        to[1] = Alphabet[group >> 12 & 63];
        to[2] = Alphabet[group >> 6 & 63];
        to[3] = Alphabet[group & 63];
    }
    if (n == 0) return to;
    const std::uint32_t group = data[0] << 16 | (n == 2 ? data[1] << 8 : 0);
    to[0] = Alphabet[group >> 18];
    to[1] = Alphabet[group >> 12 & 63];
    to[2] = n == 2 ? Alphabet[group >> 6 & 63] : '=';
    to[3] = '=';
    return to + 4;
}

/// The room that `DecodeGroups` needs for `n` characters.
std::size_t RoomForDecoding(std::size_t n) { return (n / 4 + (n % 4 != 0)) * 3; }

/// `to` may be the text's own beginning.
std::uint8_t* DecodeGroups(const std::uint8_t* text, std::size_t n, std::uint8_t* to) {
    const std::uint8_t* const end = text + n;
    for (;;) {
        while (end - text >= 4) {
            const std::uint8_t a = Values[text[0]], b = Values[text[1]], c = Values[text[2]],
                               d = Values[text[3]];
            if ((a | b | c | d) > 63) break;
            to[0] = static_cast<std::uint8_t>(a << 2 | b >> 4);
            to[1] = static_cast<std::uint8_t>(b << 4 | c >> 2);
            to[2] = static_cast<std::uint8_t>(c << 6 | d);
            text += 4;
            to += 3;
        }
        // A group with padding or other characters in it, or the last one.
        std::uint8_t group[4] = {};
        int count = 0;
        while (count < 4 && text != end)
            if (const std::uint8_t value = Values[*text++]; value != Skipped) group[count++] = value;
        if (count == 0) return to;
        const int a = group[0] & 63, b = group[1] & 63, c = group[2] & 63, d = group[3] & 63;
        *to++ = static_cast<std::uint8_t>(a << 2 | b >> 4);
        if (group[2] != Padding) *to++ = static_cast<std::uint8_t>(b << 4 | c >> 2);
        if (group[3] != Padding) *to++ = static_cast<std::uint8_t>(c << 6 | d);
    }
}

} // namespace

void KCBase64::Encode(const unsigned char* data, std::size_t n, std::string& out) {
    const std::size_t before = out.size();
    const std::size_t lineFeeds = n / 57 + (n % 57 != 0);
    out.resize(before + size_for_encoding(n) + lineFeeds);
    char* to = out.data() + before;
    for (std::size_t line = 3; n > 0; line = 57) {
        const std::size_t taken = std::min(line, n);
        to = EncodeGroups(data, taken, to);
        if (taken > line - 3) *to++ = '\n';
        data += taken;
        n -= taken;
    }
}

void KCBase64::Encode(const std::vector<std::uint8_t>& data, std::string& out) {
    Encode(data.data(), data.size(), out);
}

void KCBase64::Decode(const unsigned char* text, std::size_t n, std::vector<std::uint8_t>& out) {
    const std::size_t before = out.size();
    out.resize(before + RoomForDecoding(n));
    const std::uint8_t* end = DecodeGroups(text, n, out.data() + before);
    out.resize(static_cast<std::size_t>(end - out.data()));
}

void KCBase64::Decode(const std::string& text, std::vector<std::uint8_t>& out) {
    Decode(reinterpret_cast<const unsigned char*>(text.data()), text.size(), out);
}

int KCBase64::EncodeInPlace(Utils::KCStMemObj& block) {
    const std::size_t n = block.GetPtrSize();
    const std::size_t length = size_for_encoding(n);
    if (length < n) return eMemOutOfMemory;
    if (const int error = block.ResizePtr(length)) return error;
    if (n == 0) return 0;
    auto* text = static_cast<char*>(block.GetPtr());
    char* data = text + (length - n);
    std::memmove(data, text, n);
    EncodeGroups(reinterpret_cast<const std::uint8_t*>(data), n, text);
    return 0;
}

int KCBase64::DecodeInPlace(Utils::KCStMemObj& block) {
    const std::size_t n = block.GetPtrSize();
    if (const int error = block.ReservePtr(RoomForDecoding(n))) return error;
    auto* text = static_cast<std::uint8_t*>(block.GetPtr());
    return block.ResizePtr(static_cast<std::uint64_t>(DecodeGroups(text, n, text) - text));
}

KC16BytesID::KC16BytesID(const char* bytes) { std::memcpy(m_Bytes.data(), bytes, m_Bytes.size()); }

std::string KC16BytesID::Encode() const {
    std::string text;
    KCBase64::Encode(m_Bytes.data(), m_Bytes.size(), text);
    return text;
}

void KC16BytesID::Decode(const std::string& text) {
    std::vector<std::uint8_t> bytes;
    KCBase64::Decode(text, bytes);
    clear();
    std::copy_n(bytes.begin(), std::min(bytes.size(), m_Bytes.size()), m_Bytes.begin());
}

} // namespace kvKelvoV13_1_0_186
