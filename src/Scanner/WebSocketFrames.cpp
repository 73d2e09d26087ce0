/*
 * Writes web socket frames and cuts received bytes back into frames. Writing keeps nothing between
 * calls, while reading works on a buffer that lasts: bytes go in with Add, and Next is called
 * until it stops returning eFrame. Payloads are unmasked in place and handed out as views into
 * that buffer.
 */
#include "Scanner/WebSocketFrames.h"

#include <array>
#include <cstring>
#include <random>

namespace kvKelvoV13_1_0_186::EasyWebsockets {
namespace {

constexpr uint8_t kLast = 0x80, kMasked = 0x80;
constexpr size_t kKeySize = 4;

void Mask(char* bytes, size_t count, const char* key) {
    for (size_t i = 0; i < count; ++i) bytes[i] ^= key[i % kKeySize];
}

// The most significant byte goes first: 300 in two bytes becomes 1, 44.
void AppendBigEndian(std::string& out, uint64_t value, int size) {
    while (size--) out += char(value >> (8 * size));
}

uint64_t ReadBigEndian(const char* bytes, size_t size) {
    uint64_t value = 0;
    while (size--) value = value << 8 | uint8_t(*bytes++);
    return value;
}

} // namespace

void AppendFrame(std::string& out, KEOpcode opcode, std::string_view payload, bool mask) {
    const uint8_t masked = mask ? kMasked : 0;
    const size_t size = payload.size();
    out += char(kLast | opcode);
    if (size < 126) {
        out += char(masked | size);
    } else if (size < 65536) {
        out += char(masked | 126);
        AppendBigEndian(out, size, 2);
    } else {
        out += char(masked | 127);
        AppendBigEndian(out, size, 8);
    }
    if (!mask) {
        out += payload;
        return;
    }
    const uint32_t random = std::random_device()();
    std::array<char, kKeySize> key;
    std::memcpy(key.data(), &random, kKeySize);
    out.append(key.data(), kKeySize);
    out += payload;
    Mask(out.data() + out.size() - size, size, key.data());
}

void KCFrameReader::Add(const char* bytes, size_t count) {
    // Bytes handed out before leave the buffer only here, so Next moves nothing under a payload
    // view.
    m_Bytes.erase(0, m_Read);
    m_Read = 0;
    m_Bytes.append(bytes, count);
}

KCFrameReader::KEResult KCFrameReader::Next(KSFrame& frame) {
    char* begin = m_Bytes.data() + m_Read;
    const size_t left = m_Bytes.size() - m_Read;
    if (left < 2) return eIncomplete;
    const uint8_t length = uint8_t(begin[1]) & 0x7f;
    // A second byte of 0xFE means masked and 126: the header then has 2 + 2 + 4 = 8 bytes.
    const size_t lengthSize = length == 127 ? 8 : length == 126 ? 2 : 0;
    const bool isMasked = uint8_t(begin[1]) & kMasked;
    const size_t header = 2 + lengthSize + (isMasked ? kKeySize : 0);
    if (left < header) return eIncomplete;
    const uint64_t size = lengthSize ? ReadBigEndian(begin + 2, lengthSize) : length;
    // Comes before the wait for the payload, so that a huge announced length is refused at once.
    if (size > kMaxSize) return eTooLarge;
    // Nothing has changed up to here, so the frame is read afresh once more bytes are in;
    // unmasking sooner would apply the key twice.
    if (left - header < size) return eIncomplete;
    if (isMasked) Mask(begin + header, size, begin + header - kKeySize);
    frame = {uint8_t(begin[0] & 0x0f), bool(uint8_t(begin[0]) & kLast), {begin + header, size_t(size)}};
    m_Read += header + size;
    return eFrame;
}

void KCFrameReader::Clear() {
    m_Bytes.clear();
    m_Read = 0;
}

} // namespace kvKelvoV13_1_0_186::EasyWebsockets
