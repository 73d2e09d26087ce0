#pragma once

// How messages of a web socket look on the wire (RFC 6455): bytes in, frames out, and back. Knows no socket.

#include "Export.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace kvKelvoV13_1_0_186::EasyWebsockets {

enum KEOpcode : uint8_t {
    eOpContinuation = 0,
    eOpText = 1,
    eOpBinary = 2,
    eOpClose = 8,
    eOpPing = 9,
    eOpPong = 10,
};

/// Appends one whole frame. Masked ones get a fresh random key.
KELVO_API void AppendFrame(std::string& out, KEOpcode opcode, std::string_view payload, bool mask);

struct KSFrame {
    uint8_t opcode = 0; ///< any of 16 values, since it comes from outside
    bool isLast = false;
    std::string_view payload; ///< until more bytes are added
};

/// Cuts received bytes into frames.
class KELVO_API KCFrameReader {
public:
    /// A frame or a message above it comes from no server of ours.
    static constexpr uint64_t kMaxSize = 64 << 20;
    enum KEResult { eIncomplete, eFrame, eTooLarge };

    void Add(const char* bytes, size_t count);
    KEResult Next(KSFrame& frame);
    void Clear();

private:
    std::string m_Bytes;
    size_t m_Read = 0; ///< of these, handed out before
};

} // namespace kvKelvoV13_1_0_186::EasyWebsockets
