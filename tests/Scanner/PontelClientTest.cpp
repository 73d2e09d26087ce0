#include "Scanner/PontelClient.h"

#include "Scanner/RequestAndResponse.h"
#include "support/LocalServer.h"

#include <atomic>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

using namespace Pontel;
using nlohmann::json;

namespace {

std::string Reply(const std::string& request, const json& results, int code = 0) {
    return json{
        {"error_code", code}, {"request_id", json::parse(request)["request_id"]}, {"results", results}}
        .dump();
}

/// Answers pings; everything else is the test's.
LocalServer::Answer WithPings(LocalServer::Answer answer) {
    return [=](const std::string& request) {
        return request.find("kpontel.ping") != request.npos ? std::vector{Reply(request, nullptr)}
                                                            : answer(request);
    };
}

TEST(PontelClient, AsksAndIsAnswered) {
    LocalServer server(WithPings([](const std::string& request) {
        const json asked = json::parse(request);
        return std::vector{Reply(request, asked["args"], asked["action"] == "fail" ? 7 : 0)};
    }));
    KCPontelClient client(eLocalServer);
    EXPECT_EQ(client.GetError(), kNeverConnected);
    EXPECT_FALSE(client.is_connected());
    ASSERT_TRUE(client.verify_connection());
    EXPECT_TRUE(client.verify_connection()); // by a ping; the connection stays
    EXPECT_EQ(server.NumConnections(), 1u);

    KCRequestAndResponse search("olp.search", "12");
    search.request()["args"].push_back("b\xc3\xa4ss");
    search.request()["depth"] = {0};
    EXPECT_EQ(search.send_and_recv(client), 0);
    EXPECT_EQ(search.results(), json({"b\xc3\xa4ss"}));
    EXPECT_EQ(server.Requests().back(),
              "{\"action\":\"olp.search\",\"args\":[\"b\xc3\xa4ss\"],\"depth\":[0],\"request_id\":\"12\"}");
    EXPECT_EQ(KCRequestAndResponse("fail").send_and_recv(client), 7);

    client.disconnect();
    EXPECT_EQ(client.GetError(), eCommSocketDisconnected);
    std::string reply = "as before";
    client.send_and_recv("{}", reply);
    EXPECT_EQ(reply, "as before");
}

TEST(PontelClient, LateRepliesReachNobody) {
    std::string late;
    std::atomic<size_t> count = 0; // each connection has a thread
    LocalServer server(WithPings([&](const std::string& request) -> std::vector<std::string> {
        const json asked = json::parse(request);
        if (!asked.contains("request_id"))
            return count++ ? std::vector<std::string>{"second"} : std::vector<std::string>{};
        if (asked["action"] != "slow") return {std::exchange(late, "{}"), Reply(request, "right")};
        late = Reply(request, "late");
        return {};
    }));
    KCPontelClient client(eLocalServer);
    ASSERT_TRUE(client.verify_connection());
    client.SetReplyTimeout(30);
    EXPECT_EQ(KCRequestAndResponse("slow").send_and_recv(client), eXMLParserFailed);
    client.SetReplyTimeout(10000);
    KCRequestAndResponse quick("quick");
    EXPECT_EQ(quick.send_and_recv(client), 0);
    EXPECT_EQ(quick.results(), "right");
    EXPECT_EQ(server.NumConnections(), 1u);

    // Without ids only another connection keeps them apart.
    client.SetReplyTimeout(30);
    std::string reply;
    client.send_and_recv(R"({"page": 1})", reply);
    EXPECT_EQ(reply, "");
    client.SetReplyTimeout(10000);
    client.send_and_recv(R"({"page": 2})", reply);
    EXPECT_EQ(reply, "second");
    EXPECT_EQ(server.NumConnections(), 2u);
    EXPECT_EQ(client.GetError(), 0);
}

TEST(PontelClient, NobodyWaitsForAServerThatHasGone) {
    auto server = std::make_unique<LocalServer>(WithPings({}));
    KCPontelClient client(eLocalServer);
    client.SetReplyTimeout(20000);
    ASSERT_TRUE(client.verify_connection());
    server.reset();
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(client.is_connected());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}

TEST(PontelClient, OpensAgainWhatTheServerHasDropped) {
    LocalServer server(WithPings({}));
    KCPontelClient client(eLocalServer);
    ASSERT_TRUE(client.verify_connection());
    server.Disconnect();
    EXPECT_TRUE(client.is_connected());
    EXPECT_EQ(server.NumConnections(), 2u);
}

TEST(PontelClient, WaitsOnceForAServerThatEndsAtItsStart) {
    const TempFolder root;
    const ScopedEnvironment environment("KELVO_PLATFORM_ROOT", root.Text().c_str());
    const FM::KCStPath program(
        eLocalDomain, eKelvoAppDataFolder,
        "KelvoLocalServer/KelvoLocalServer.bundle/Contents/Win64/KelvoLocalServer.exe");
    const std::string path = program.GetNativePathString().c_str();
    std::filesystem::create_directories(path.substr(0, path.rfind('/')));
    std::ofstream(path) << "#!/bin/sh\necho >> \"$0.starts\"\n";
    std::filesystem::permissions(path, std::filesystem::perms::owner_all);
    EXPECT_FALSE(KCPontelClient(eLocalServer).verify_connection());
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(KCPontelClient(eLocalServer).verify_connection());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
    EXPECT_EQ(std::filesystem::file_size(path + ".starts"), 1u);
}

/// Of those that wait for a server that hangs, only the first one does so for long.
TEST(PontelClient, WaitsOnceForAServerThatHangs) {
    std::atomic<bool> hangs = true;
    LocalServer server([&](const std::string& request) {
        return hangs ? std::vector<std::string>{} : std::vector{Reply(request, nullptr)};
    });
    for (const int longest : {9000, 1000, 1000}) {
        const auto start = std::chrono::steady_clock::now();
        KCPontelClient client(eLocalServer);
        if (client.verify_connection()) KCRequestAndResponse("olp.search").send_and_recv(client);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(longest));
    }
    hangs = false;
    EXPECT_TRUE(KCPontelClient(eLocalServer).verify_connection());
}

TEST(PontelClient, ReadsWhereTheServerListens) {
    const TempFolder root;
    const ScopedEnvironment environment("KELVO_PLATFORM_ROOT", root.Text().c_str());
    KCPontelClient client(ePluginServer1);
    EXPECT_EQ(client.read_config_file(), eFMFileNotFound);
    EXPECT_FALSE(client.verify_connection()); // and there is no program to start
    EXPECT_EQ(client.GetError(), kNoLocalServer);

    const FM::KCStPath folder(eUserLocalDomain, eKelvoPluginServerConfigFolder);
    const std::string path = std::string(folder.GetNativePathString().c_str()) + ".1";
    std::filesystem::create_directories(path);
    const auto read = [&](const char* settings) {
        std::ofstream(path + "/settings.txt") << settings;
        return client.read_config_file();
    };
    EXPECT_EQ(read(R"({"url": "127.0.0.1", "port": 5000})"), 0);
    for (const char* bad :
         {"", "[]", "{", R"({"url": "127.0.0.1"})", R"({"url": "127.0.0.1", "port": "5000"})",
          R"({"url": "127.0.0.1", "port": true})", R"({"url": "127.0.0.1", "port": 1e300})"})
        EXPECT_EQ(read(bad), kNoContent) << bad;
    EXPECT_STREQ(client.get_full_address().c_str(), "ws://127.0.0.1:5000");
}

} // namespace
