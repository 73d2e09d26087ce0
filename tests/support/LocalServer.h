/*
 * Runs a WebSocket server inside the test, with blocking calls on threads of its own. The
 * constructor writes the settings file and starts Listen, which gives each accepted socket an
 * entry in m_Connections and a thread in Serve. Serve reads a message, records it and sends back
 * what the Answer function returns for it, until the stream fails. m_Mutex guards the requests and
 * the connections, which the test and the threads share. Shutting a socket down is how a blocked
 * thread is made to stop.
 */
#pragma once

#include "Files/Path.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/websocket.hpp>

#include <functional>
#include <list>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

/// The local server's side of the conversation, on a free port that its settings file names. While it lives,
/// the process has a root folder of its own.
class LocalServer {
public:
    /// The answers to a request, which may be none, or more than one.
    using Answer = std::function<std::vector<std::string>(const std::string& request)>;

    // Members come first: the acceptor already has its port, and the environment points to m_Root,
    // when the body asks for the folder.
    explicit LocalServer(Answer answer) : m_Answer(std::move(answer)) {
        const FM::KCStPath folder(eUserLocalDomain, eKelvoPontelConfigFolder);
        const std::string path = folder.GetNativePathString().c_str();
        std::filesystem::create_directories(path);
        std::ofstream(path + "/settings.txt")
            << R"({"pontel_url": "127.0.0.1", "pontel_port": )" << m_Acceptor.local_endpoint().port() << "}";
        m_Listener = std::thread([this] { Listen(); });
    }
    ~LocalServer() {
        // Wakes the accept in Listen with an error, which ends that thread. Once it is joined no
        // connection can be added, so the loop needs no lock; holding one would block a Serve
        // thread that wants to record a request, and the join with it.
        shutdown(m_Acceptor.native_handle(), SHUT_RDWR);
        m_Listener.join();
        for (Connection& connection : m_Connections) {
            shutdown(connection.stream.next_layer().native_handle(), SHUT_RDWR);
            connection.thread.join();
        }
    }

    std::string Address() const {
        return "ws://127.0.0.1:" + std::to_string(m_Acceptor.local_endpoint().port());
    }
    const TempFolder& Root() const { return m_Root; }
    /// What came in, in its order.
    std::vector<std::string> Requests() {
        const std::lock_guard lock(m_Mutex);
        return m_Requests;
    }
    // Counts ended connections too, since entries stay as long as the object.
    size_t NumConnections() {
        const std::lock_guard lock(m_Mutex);
        return m_Connections.size();
    }

    /// Ends all connections; new ones are welcome.
    void Disconnect() {
        const std::lock_guard lock(m_Mutex);
        for (Connection& connection : m_Connections)
            shutdown(connection.stream.next_layer().native_handle(), SHUT_RDWR);
    }

private:
    using tcp = boost::asio::ip::tcp;
    using Stream = boost::beast::websocket::stream<tcp::socket>;
    struct Connection {
        Stream stream;
        std::thread thread;
    };

    void Listen() {
        for (;;) {
            tcp::socket socket(m_Context);
            boost::system::error_code error;
            m_Acceptor.accept(socket, error);
            if (error) return;
            const std::lock_guard lock(m_Mutex);
            // A list, unlike a vector, leaves its elements in place as it grows, so the reference
            // that the thread keeps stays valid.
            Connection& connection = m_Connections.emplace_back(Connection{Stream(std::move(socket)), {}});
            connection.thread = std::thread([this, &connection] { Serve(connection.stream); });
        }
    }

    void Serve(Stream& stream) {
        boost::system::error_code error;
        // A failed handshake leaves its error set, and the loop then returns without reading.
        stream.accept(error);
        for (;;) {
            boost::beast::flat_buffer buffer;
            if (!error) stream.read(buffer, error);
            if (error) return;
            const std::string request = boost::beast::buffers_to_string(buffer.data());
            {
                const std::lock_guard lock(m_Mutex);
                m_Requests.push_back(request);
            }
            // Runs on the connection's thread without the lock, so an answer may call Requests()
            // and finds this request in it.
            for (const std::string& answer : m_Answer(request))
                if (!error) stream.write(boost::asio::buffer(answer), error);
        }
    }

    TempFolder m_Root;
    ScopedEnvironment m_Environment{"KELVO_PLATFORM_ROOT", m_Root.Text().c_str()};
    Answer m_Answer;
    boost::asio::io_context m_Context;
    // Port 0 lets the system pick a free one.
    tcp::acceptor m_Acceptor{m_Context, tcp::endpoint(boost::asio::ip::address_v4::loopback(), 0)};
    std::mutex m_Mutex;
    std::vector<std::string> m_Requests;
    std::list<Connection> m_Connections;
    std::thread m_Listener;
};
