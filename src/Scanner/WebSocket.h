#pragma once

#include "Export.h"

#include <cstdint>
#include <string>
#include <vector>

namespace kvKelvoV13_1_0_186::EasyWebsockets {

enum ReadyState : int { eClosing, eClosed, eConnecting, eOpen };

struct Callback_Imp {
    virtual ~Callback_Imp() = default;
    virtual void operator()(const std::string& message) = 0;
};
struct BytesCallback_Imp {
    virtual ~BytesCallback_Imp() = default;
    virtual void operator()(const std::vector<uint8_t>& message) = 0;
};

/// A connection to a "ws://" server. What is sent waits until `poll_io` moves it; what has arrived waits
/// until it is received. One thread at a time.
class KELVO_API WebSocket {
public:
    static constexpr int kOpeningTime = 2000;

    /// Null on any failure, after `timeout` milliseconds at the latest; the reason goes to the standard error
    /// stream. The caller owns the socket.
    static WebSocket* open_url(const std::string& url, bool useMask, const std::string& origin,
                               int timeout = kOpeningTime);
    virtual ~WebSocket() = default;

    /// Sends what waits and takes in what has arrived. Waits for the first bytes `timeout` milliseconds at
    /// most, for ever when that is negative.
    virtual void poll_io(int timeout) = 0;
    /// The last whole message that has arrived; without one the text stays.
    virtual void receive_text(std::string& message) = 0;
    virtual void send_text(const std::string& text) = 0;
    virtual void send_binary(const std::vector<uint8_t>& bytes) = 0;
    virtual void send_binary(const std::string& bytes) = 0;
    virtual void send_ping() = 0;
    /// Says goodbye; the next `poll_io` ends the connection.
    virtual void close() = 0;
    virtual ReadyState get_state() const = 0;

    /// Both hand over each whole message that has arrived.
    virtual void _dispatch(Callback_Imp& callback) = 0;
    virtual void _dispatch_bytes(BytesCallback_Imp& callback) = 0;
};

} // namespace kvKelvoV13_1_0_186::EasyWebsockets
