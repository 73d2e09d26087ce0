/*
 * Checks the Redis client as a named instance that registers with the server, and as a reader and
 * writer of data in several places. While connected, a client is listed in a set of active
 * instances and has a hash that describes it; when it goes, its name moves to another set and the
 * hash disappears. The tests also cover how the client finds the server through a settings file,
 * which error it reports when it can't connect, and that it overwrites no existing settings.
 * Places to read from or write to are given as YAML.
 */
#include "Redis/RedisClient.h"

#include "support/RedisServer.h"

#include <gmock/gmock.h>
#include <yaml-cpp/yaml.h>

namespace {

using namespace Redis;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

std::vector<KCFixedString<1023>> SetOf(KCRedisClient& client, const char* key) {
    std::vector<KCFixedString<1023>> members;
    client.get_set(key, members);
    return members;
}

TEST(RedisClient, IsAnInstanceWhileItIsConnected) {
    RedisServer server;
    EXPECT_TRUE(KCRedisClient::is_redis_enabled());
    KCRedisClient observer("", "");
    observer.connect();
    ASSERT_TRUE(observer.is_connected());
    EXPECT_STREQ(observer.instance_name(), "kv:1");

    // Spaces in the name become underscores, and the number at the end follows the order of
    // connecting. "staying" is constructed first but connects second, so it gets 3.
    const char* first = "kv:active_plugins:My_Plugin:ABCD:2";
    const char* second = "kv:active_plugins:My_Plugin:ABCD:3";
    KCRedisClient staying("My Plugin:ABCD", "active_plugins");
    {
        KCRedisClient going("My Plugin:ABCD", "active_plugins");
        going.connect();
        staying.connect();
        EXPECT_STREQ(going.instance_name(), first);
        EXPECT_EQ(observer.get_hash_value(first, "redis key"), first);
        EXPECT_EQ(observer.get_hash_value(first, "process id"), std::to_string(getpid()));
        EXPECT_THAT(SetOf(observer, "kv:active_instances"), UnorderedElementsAre("kv:1", first, second));
    }
    // "going" has left its scope. Its name has moved from the active to the deactive set, and its
    // hash is deleted, while "staying" keeps both.
    EXPECT_THAT(SetOf(observer, "kv:active_instances"), UnorderedElementsAre("kv:1", second));
    EXPECT_THAT(SetOf(observer, "kv:deactive_instances"), ElementsAre(first));
    EXPECT_EQ(observer.get_type(first), "none");
    EXPECT_EQ(observer.get_type(second), "hash");
}

TEST(RedisClient, FindsTheServerByItsSettings) {
    const struct {
        const char* settings;
        const char* host;
        int port;
    } cases[] = {
        {"port 6400\nbind 127.0.0.1 ::1\n", "127.0.0.1", 6400},
        {"# port 1\n  port\t 7 \r\nport 8\nbind ::1\nbind localhost", "localhost", 7},
        {"ports 12\nbind\nport 99999999999\n", "127.0.0.1", 63179},
        {"", "127.0.0.1", 63179},
    };
    TempFolder folder;
    for (const auto& [settings, host, port] : cases) {
        KCRedisClient client("", "");
        client.set_config_file_path(folder.Write("server.conf", settings).GetPathString().c_str());
        client.read_config_file();
        KCFixedString<127> foundHost;
        int foundPort = 0;
        client.get_connection_details(foundHost, foundPort);
        EXPECT_STREQ(foundHost.c_str(), host) << settings;
        EXPECT_EQ(foundPort, port) << settings;
    }
}

TEST(RedisClient, SaysWhyItIsNotConnected) {
    const TempFolder& folder = RedisServer::Root();
    // Uses a new client each time, so that no error is carried over from the case before.
    const auto errorWith = [](const std::string& file) {
        KCRedisClient client("", "");
        client.set_config_file_path(file.c_str());
        client.connect();
        return client.GetError();
    };
    // Without a settings file no connection counts as tried. That differs from the next case,
    // where there is a port but nobody answers on it.
    EXPECT_EQ(errorWith(folder / "missing.conf"), kNotConnected);
    folder.Write("nobody.conf", "port 1");
    EXPECT_EQ(errorWith(folder / "nobody.conf"), kConnectionFailed);
    // This server runs, but demands a password that the client doesn't give, which counts as a
    // failed connection.
    RedisServer server("requirepass secret\n");
    EXPECT_EQ(errorWith(KCRedisClient::get_default_config_file_path().GetPathString().c_str()),
              kConnectionFailed);
}

TEST(RedisClient, LeavesTheServersOwnSettingsAlone) {
    const TempFolder& folder = RedisServer::Root();
    std::filesystem::remove(folder / RedisServer::kSettings);
    KCRedisClient client("", "");
    client.write_config_file();
    KCRedisClient copy("", "");
    // The folder "new" doesn't exist yet, so writing the settings has to create it.
    copy.set_config_file_path((folder / "new/other.yaml").c_str());
    copy.write_config_file();
    EXPECT_EQ(YAML::Load(folder.Read("new/other.yaml"))["redis_port"].as<int>(), 63179);

    folder.Write(RedisServer::kSettings, "port 7000\n");
    // A file is there already, and has to stay as it is to the last byte.
    client.write_config_file();
    EXPECT_EQ(folder.Read(RedisServer::kSettings), "port 7000\n");
    // The folder is shared with the other tests, so the settings may not stay behind for them.
    std::filesystem::remove(folder / RedisServer::kSettings);
}

TEST(RedisClient, MovesDataBetweenPlaces) {
    RedisServer server;
    TempFolder folder;
    KCRedisClient client("", "");
    client.connect();
    const std::string path = folder / "sub/file.txt";

    // One call writes to every place that is named: a file, whose folder is created, a plain key
    // and a field of a hash.
    EXPECT_EQ(
        client.write_data("text", YAML::Load("{path: " + path + ", key: k, hash-name: h, hash-key: f}")), 0);
    EXPECT_EQ(client.write_data("left", YAML::Load("{list-left: l, list-right: l}")), 0);
    // The path is a folder, which can't be written as a file. The kind of error is left open.
    EXPECT_EQ(client.write_data("text", YAML::Load("{path: " + folder.Text() + "}")) == 0, false);
    // A hash without a field is no complete place, so nothing is written.
    EXPECT_EQ(client.write_data("text", YAML::Load("{hash-name: h}")), kNotDone);
    EXPECT_EQ(folder.Read("sub/file.txt"), "text");
    EXPECT_EQ(client.get_hash_value("h", "f"), "text");
    {
        // A second client adds to the hash that the first has begun, and goes again at the end of
        // the block.
        KCRedisClient other("", "");
        other.connect();
        other.write_data("more", YAML::Load("{hash-name: h, hash-key: g, set: s}"));
    }
    EXPECT_EQ(client.get_hash_value("h", "f"), "text") << "answers stay when one who gave some goes";
    EXPECT_EQ(client.get_type("s"), "set");

    std::string text = "before";
    // Naming no place at all is an error, but a file that doesn't exist is not: the next call
    // returns 0 and leaves the text alone.
    EXPECT_EQ(client.read_data(YAML::Load("{}"), text), kNotDone);
    EXPECT_EQ(client.read_data(YAML::Load("{path: /no/such/file}"), text), 0);
    EXPECT_EQ(text, "before");
    EXPECT_EQ(client.read_data(YAML::Load("{path: " + path + "}"), text), 0);
    EXPECT_EQ(text, "text");
    // Both places hold something, "text" in the key and "left" in the list. The one from the list
    // is what remains.
    EXPECT_EQ(client.read_data(YAML::Load("{key: k, list-left: l}"), text), 0);
    EXPECT_EQ(text, "left");
    // A list can't be converted to a key's name, and the exception of the YAML library reaches the
    // caller.
    EXPECT_THROW(client.read_data(YAML::Load("{key: [a, b]}"), text), YAML::Exception);
}

} // namespace
