#include "Scanner/WebSocket.h"

#include "Core/Base64.h"
#include "Scanner/WebSocketFrames.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <functional>
#include <memory>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <random>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace kvKelvoV13_1_0_186::EasyWebsockets {
namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr size_t kChunk = 15000;
constexpr milliseconds kConnectTime{10}; ///< the servers run on this machine

bool WouldBlock() {
    return errno == EAGAIN || errno == EWOULDBLOCK || errno == EINPROGRESS || errno == EINTR;
}

/// Never waits for an operation: `Wait` does.
class KCSocket {
public:
    explicit KCSocket(int handle) : m_Handle(handle) {}
    KCSocket(const KCSocket&) = delete;
    KCSocket& operator=(const KCSocket&) = delete;
    ~KCSocket() { Close(); }

    int Get() const { return m_Handle; }
    void Close() {
        if (m_Handle >= 0) ::close(m_Handle);
        m_Handle = -1;
    }
    /// False when the time is up.
    bool Wait(int events, Clock::time_point end) const {
        constexpr int64_t longest = 1 << 30; // in one call
        for (;;) {
            const int64_t left = std::chrono::ceil<milliseconds>(end - Clock::now()).count();
            pollfd socket{m_Handle, short(events), 0};
            const int ready = ::poll(&socket, 1, int(std::clamp<int64_t>(left, 0, longest)));
            if (ready > 0) return true;
            if (ready == 0 ? left <= longest : errno != EINTR) return false;
        }
    }

private:
    int m_Handle;
};

struct KSAddress {
    char host[128] = "", path[128] = "";
    int port = 80;
};

bool ParseURL(const char* url, KSAddress& address) {
    const auto [host, path] = std::pair(address.host, address.path);
    if (std::sscanf(url, "ws://%127[^:/]:%d/%127s", host, &address.port, path) == 3) return true;
    if (std::sscanf(url, "ws://%127[^:/]:%d", host, &address.port) == 2) return true;
    address.port = 80;
    return std::sscanf(url, "ws://%127[^:/]/%127s", host, path) == 2 ||
           std::sscanf(url, "ws://%127[^:/]", host) == 1;
}

std::unique_ptr<KCSocket> Connect(const KSAddress& address) {
    addrinfo hints{}, *found = nullptr;
    hints.ai_family = AF_INET;
    hints.ai_socktype = SOCK_STREAM;
    if (getaddrinfo(address.host, std::to_string(address.port).c_str(), &hints, &found) != 0) return nullptr;
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> list(found, freeaddrinfo);
    for (; found; found = found->ai_next) {
        auto socket = std::make_unique<KCSocket>(::socket(
            found->ai_family, found->ai_socktype | SOCK_NONBLOCK | SOCK_CLOEXEC, found->ai_protocol));
        if (socket->Get() < 0) continue;
        if (::connect(socket->Get(), found->ai_addr, found->ai_addrlen) == 0) return socket;
        if (!WouldBlock() || !socket->Wait(POLLOUT, Clock::now() + kConnectTime)) continue;
        int error = 0; // a refused connection is ready for writing, too
        socklen_t size = sizeof error;
        if (getsockopt(socket->Get(), SOL_SOCKET, SO_ERROR, &error, &size) == 0 && !error) return socket;
    }
    return nullptr;
}

bool SendAll(const KCSocket& socket, std::string_view text, Clock::time_point end) {
    while (!text.empty()) {
        const ssize_t sent = ::send(socket.Get(), text.data(), text.size(), MSG_NOSIGNAL);
        if (sent > 0)
            text.remove_prefix(size_t(sent));
        else if (!WouldBlock() || !socket.Wait(POLLOUT, end))
            return false;
    }
    return true;
}

/// Up to its end of line, which it keeps. Frames may follow the headers, so nothing is read ahead.
bool ReadLine(const KCSocket& socket, std::string& line, size_t longest, Clock::time_point end) {
    line.clear();
    while (!line.ends_with("\r\n") && line.size() < longest) {
        if (Clock::now() > end) return false;
        char byte;
        const ssize_t received = ::recv(socket.Get(), &byte, 1, 0);
        if (received > 0)
            line += byte;
        else if (received == 0 || !WouldBlock() || !socket.Wait(POLLIN, end))
            return false;
    }
    return true;
}

std::string NewKey() {
    std::random_device random;
    std::array<uint32_t, 4> bytes;
    std::generate(bytes.begin(), bytes.end(), std::ref(random));
    std::string key;
    KCBase64::Encode(reinterpret_cast<const unsigned char*>(bytes.data()), sizeof bytes, key);
    std::erase(key, '\n');
    return key;
}

bool Greet(const KCSocket& socket, const KSAddress& address, const std::string& origin, const char* url,
           Clock::time_point end) {
    std::string request = std::string("GET /") + address.path + " HTTP/1.1\r\nHost: " + address.host;
    if (address.port != 80) request.append(":").append(std::to_string(address.port));
    request += "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n";
    if (!origin.empty()) request += "Origin: " + origin + "\r\n";
    request += "Sec-WebSocket-Key: " + NewKey() + "\r\nSec-WebSocket-Version: 13\r\n\r\n";
    if (!SendAll(socket, request, end)) return false;

    constexpr size_t longestStatus = 255, longestHeader = 65536;
    std::string line;
    if (!ReadLine(socket, line, longestStatus, end)) return false;
    if (line.size() == longestStatus) {
        std::fprintf(stderr, "ERROR: Got invalid status line connecting to: %s\n", url);
        return false;
    }
    int status = 0;
    if (std::sscanf(line.c_str(), "HTTP/1.1 %d", &status) != 1 || status != 101) {
        std::fprintf(stderr, "ERROR: Got bad status connecting to %s: %s", url, line.c_str());
        return false;
    }
    do {
        if (!ReadLine(socket, line, longestHeader, end)) return false;
    } while (line != "\r\n");
    return true;
}

class RealWebSocket final : public WebSocket {
public:
    RealWebSocket(std::unique_ptr<KCSocket> socket, bool useMask)
        : m_Socket(std::move(socket)), m_UseMask(useMask) {}

    void poll_io(int timeout) override {
        const auto end = timeout < 0 ? Clock::time_point::max() : Clock::now() + milliseconds(timeout);
        if (m_State == eClosed) {
            if (timeout > 0) std::this_thread::sleep_until(end);
            return;
        }
        for (;;) {
            Send();
            if (m_State == eClosing && m_ToSend.empty()) Close();
            if (m_State == eClosed || Receive()) return;
            if (!m_Socket->Wait(m_ToSend.empty() ? POLLIN : POLLIN | POLLOUT, end)) return;
        }
    }

    void receive_text(std::string& message) override {
        DispatchMessages([&](const std::string& text) { message = text; });
    }
    void _dispatch(Callback_Imp& callback) override {
        DispatchMessages([&](const std::string& text) { callback(text); });
    }
    void _dispatch_bytes(BytesCallback_Imp& callback) override {
        DispatchMessages([&](const std::string& text) { callback({text.begin(), text.end()}); });
    }

    void send_text(const std::string& text) override { Queue(eOpText, text); }
    void send_binary(const std::vector<uint8_t>& bytes) override {
        Queue(eOpBinary, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    }
    void send_binary(const std::string& bytes) override { Queue(eOpBinary, bytes); }
    void send_ping() override { Queue(eOpPing, {}); }
    void close() override {
        Queue(eOpClose, {});
        if (m_State == eOpen) m_State = eClosing;
    }
    ReadyState get_state() const override { return m_State; }

private:
    void Queue(KEOpcode opcode, std::string_view payload) {
        if (m_State == eOpen) AppendFrame(m_ToSend, opcode, payload, m_UseMask);
    }

    void Close() {
        m_Socket->Close();
        m_State = eClosed;
    }

    void Send() {
        while (!m_ToSend.empty()) {
            const ssize_t sent = ::send(m_Socket->Get(), m_ToSend.data(), m_ToSend.size(), MSG_NOSIGNAL);
            if (sent < 0) {
                if (!WouldBlock()) Close();
                return;
            }
            m_ToSend.erase(0, size_t(sent));
        }
    }

    /// True when something has arrived, or the connection has ended. Takes no more than the largest message
    /// at once, so that a flood can't fill the memory.
    bool Receive() {
        std::array<char, kChunk> chunk;
        for (uint64_t count = 0; count <= KCFrameReader::kMaxSize;) {
            const ssize_t received = ::recv(m_Socket->Get(), chunk.data(), chunk.size(), 0);
            if (received < 0 && WouldBlock()) return count != 0;
            if (received <= 0) {
                std::fprintf(stderr, "Disconnected with socketerrno: %d\n", received ? errno : 0);
                Close();
                return true;
            }
            m_Received.Add(chunk.data(), size_t(received));
            count += uint64_t(received);
        }
        return true;
    }

    template <class Callback> void DispatchMessages(Callback callback) {
        KSFrame frame;
        KCFrameReader::KEResult result;
        while ((result = m_Received.Next(frame)) == KCFrameReader::eFrame)
            if (!Handle(frame, callback)) break;
        if (result != KCFrameReader::eIncomplete) Refuse();
    }

    /// False for what no server of ours sends.
    template <class Callback> bool Handle(const KSFrame& frame, Callback& callback) {
        switch (frame.opcode) {
        case eOpContinuation:
        case eOpText:
        case eOpBinary:
            if (m_Message.size() + frame.payload.size() > KCFrameReader::kMaxSize) return false;
            m_Message += frame.payload;
            if (frame.isLast) callback(std::exchange(m_Message, {}));
            return true;
        case eOpPing: Queue(eOpPong, frame.payload); return true;
        case eOpPong: return true;
        case eOpClose: close(); return true;
        default: return false;
        }
    }

    void Refuse() {
        std::fputs("ERROR: Got unexpected WebSocket message.\n", stderr);
        m_Received.Clear();
        m_Message.clear();
        close();
    }

    const std::unique_ptr<KCSocket> m_Socket;
    const bool m_UseMask;
    ReadyState m_State = eOpen;
    KCFrameReader m_Received;
    std::string m_ToSend;
    std::string m_Message; ///< of which the last frame is still to come
};

} // namespace

WebSocket* WebSocket::open_url(const std::string& url, bool useMask, const std::string& origin, int timeout) {
    const auto refuse = [](const char* reason, const std::string& text) {
        std::fprintf(stderr, "ERROR: %s: %s\n", reason, text.c_str());
        return nullptr;
    };
    KSAddress address;
    if (url.size() >= 128) return refuse("url size limit exceeded", url);
    if (origin.size() >= 200) return refuse("origin size limit exceeded", origin);
    if (!ParseURL(url.c_str(), address)) return refuse("Could not parse WebSocket url", url);

    const auto end = Clock::now() + milliseconds(timeout);
    std::unique_ptr<KCSocket> socket = Connect(address);
    if (!socket || !Greet(*socket, address, origin, url.c_str(), end)) return nullptr;
    const int on = 1;
    setsockopt(socket->Get(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    return new RealWebSocket(std::move(socket), useMask);
}

} // namespace kvKelvoV13_1_0_186::EasyWebsockets
