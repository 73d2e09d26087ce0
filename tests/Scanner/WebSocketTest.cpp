#include "Scanner/WebSocket.h"

#include "Scanner/WebSocketFrames.h"
#include "support/LocalServer.h"

#include <cstring>
#include <gtest/gtest.h>
#include <memory>

using namespace EasyWebsockets;

namespace {

std::string Hex(const std::string& bytes) {
    std::string text;
    for (const char byte : bytes) {
        char digits[4];
        std::snprintf(digits, sizeof digits, "%02X ", uint8_t(byte));
        text += digits;
    }
    return text;
}

std::vector<std::string> Payloads(KCFrameReader& reader) {
    std::vector<std::string> payloads;
    for (KSFrame frame; reader.Next(frame) == KCFrameReader::eFrame;) payloads.emplace_back(frame.payload);
    return payloads;
}

TEST(WebSocketFrames, LengthsTakeThreeForms) {
    struct {
        size_t size;
        const char* header;
    } const cases[] = {{100, "81 E4 "}, {300, "81 FE 01 2C "}, {70000, "81 FF 00 00 00 00 00 01 11 70 "}};
    for (const auto& [size, header] : cases) {
        const std::string text(size, 'x');
        std::string frame;
        AppendFrame(frame, eOpText, text, true);
        EXPECT_EQ(Hex(frame).substr(0, strlen(header)), header);
        EXPECT_EQ(frame.size(), strlen(header) / 3 + 4 + size);
        KCFrameReader reader;
        for (const char byte : frame) reader.Add(&byte, 1); // however it arrives
        EXPECT_EQ(Payloads(reader), std::vector{text});
    }
}

TEST(WebSocketFrames, AHugeLengthIsRefusedBeforeItArrives) {
    KCFrameReader reader;
    KSFrame frame;
    reader.Add("\x82\xff\xff\xff\xff\xff\xff\xff\xff\xf8", 10);
    EXPECT_EQ(reader.Next(frame), KCFrameReader::eIncomplete); // the key is missing
    reader.Add("keys", 4);
    EXPECT_EQ(reader.Next(frame), KCFrameReader::eTooLarge);
}

TEST(WebSocket, MessagesArriveWholeHoweverTheyWereCut) {
    const std::string large(100000, 'y');
    LocalServer server([&](const std::string& request) { return std::vector{request + "!", large}; });
    const std::unique_ptr<WebSocket> socket(WebSocket::open_url(server.Address(), true, ""));
    ASSERT_TRUE(socket);
    socket->send_ping();
    socket->send_text("hello");
    std::string last;
    while (last != large && socket->get_state() == eOpen) {
        socket->poll_io(-1);
        socket->receive_text(last);
    }
    EXPECT_EQ(last, large);
    socket->close();
    EXPECT_EQ(socket->get_state(), eClosing);
    socket->poll_io(-1);
    EXPECT_EQ(socket->get_state(), eClosed);
}

TEST(WebSocket, OpensOnlyWhatAnswers) {
    boost::asio::io_context context;
    using tcp = boost::asio::ip::tcp;
    auto silent =
        std::make_unique<tcp::acceptor>(context, tcp::endpoint(boost::asio::ip::address_v4::loopback(), 0));
    const std::string address = "ws://127.0.0.1:" + std::to_string(silent->local_endpoint().port());
    EXPECT_FALSE(WebSocket::open_url(address, true, "", 50));
    {
        std::thread babbling([&] {
            silent->accept(); // the connection of above
            tcp::socket socket = silent->accept();
            boost::system::error_code error;
            std::string greeting = "HTTP/1.1 101 Switching Protocols\r\n";
            for (int i = 0; i < 10'000; ++i) greeting += "X: y\r\n";
            while (!error) boost::asio::write(socket, boost::asio::buffer(greeting), error);
        });
        EXPECT_FALSE(WebSocket::open_url(address, true, "", 50));
        babbling.join();
    }
    silent.reset();
    EXPECT_FALSE(WebSocket::open_url(address, true, "")); // refused
    EXPECT_FALSE(WebSocket::open_url("ws://127.0.0.1/" + std::string(113, 'x'), true, ""));
    EXPECT_FALSE(WebSocket::open_url("http://127.0.0.1", true, ""));
}

} // namespace
