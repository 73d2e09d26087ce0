/*
 * Checks the connection to Redis against a real server that can be paused or killed. The first
 * tests cover values, the matching of answers to commands, and the removal of a connection's keys
 * when it ends. The others cover subscriptions, whose messages arrive on a thread of their own.
 * Listener therefore guards its messages with a mutex, and a second connection publishes and asks
 * the server how many are listening. A test waits for that number before it goes on, since
 * subscriptions begin and end in the background.
 */
#include "Redis/RedisConnection.h"

#include "Core/Threads.h"
#include "support/RedisServer.h"

#include <chrono>
#include <condition_variable>
#include <gmock/gmock.h>

namespace {

using namespace Redis;
using testing::ElementsAre;

double SecondsOf(const std::function<void()>& call) {
    // A steady clock, so that a change of the system time can't disturb the limits.
    const auto start = std::chrono::steady_clock::now();
    call();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

struct Connection : KCRedisConnection {
    explicit Connection(const RedisServer& server) : Connection(server.port) {}
    explicit Connection(int port) {
        // Address and timeout have to be set before connecting.
        set_connection_details("127.0.0.1", port);
        set_timeout(500);
        connect();
    }
};

/// Hears messages until one says "enough".
struct Listener {
    static bool Hear(const char*, const char* message, void* self) {
        auto& listener = *static_cast<Listener*>(self);
        std::lock_guard lock(listener.mutex);
        listener.messages.emplace_back(message);
        listener.arrived.notify_all();
        // Runs while the mutex is held, so onMessage may not call Await or Heard, which would wait
        // for that mutex forever.
        if (listener.onMessage) listener.onMessage();
        return listener.messages.back() != "enough";
    }
    void Await(size_t count) {
        std::unique_lock lock(mutex);
        // The condition looks at the messages themselves, so those that came before the call count
        // too. There is no time limit.
        arrived.wait(lock, [&] { return messages.size() >= count; });
    }

    std::vector<std::string> Heard() {
        std::lock_guard lock(mutex);
        return messages;
    }

    std::mutex mutex;
    std::condition_variable arrived;
    std::vector<std::string> messages;
    std::function<void()> onMessage;
};

std::string CountListeners(Connection& connection, const std::string& channel) {
    // The callers ask in a loop, and this keeps them from flooding the server.
    kvThread::sleep_milliseconds(1);
    // NUMSUB answers with the channel and its number of subscribers, so [2] is the number. It
    // takes the way through a key because the result is read with get_value.
    connection.run_lua_1_params(
        "return redis.call('SET','listeners',redis.call('PUBSUB','NUMSUB',KEYS[1])[2])", channel);
    return connection.get_value("listeners");
}
void AwaitEnd(Connection& connection, const std::string& channel) {
    while (CountListeners(connection, channel) != "0") {
    }
}
/// The last subscription may still be ending.
void Subscribe(KCRedisConnection& redis, Connection& other, const std::string& channel, Listener& listener) {
    // A call that comes while the old subscription is still ending may have no effect, so it is
    // repeated until the server counts exactly one listener.
    do {
        redis.subscribe(channel.c_str(), Listener::Hear, &listener);
    } while (CountListeners(other, channel) != "1");
}

TEST(RedisConnection, EveryKindOfValueComesBack) {
    RedisServer server;
    Connection redis(server);
    ASSERT_TRUE(redis.is_connected());

    // These 13 bytes include a zero and a format specifier. The length has to travel along, and
    // the text may not be taken for a format.
    redis.set_value_now("text", std::string("100 %s\0 bytes", 13));
    EXPECT_EQ(redis.get_value("text"), std::string("100 %s\0 bytes", 13));
    EXPECT_EQ(redis.get_type("text"), "string");
    EXPECT_EQ(redis.get_type("nothing"), "none");
    EXPECT_EQ(redis.increment_value("count", 5), 5);
    EXPECT_EQ(redis.increment_value("count", -7), -2);

    // The pairs gather on the connection's own stack until the hash is written from it.
    redis.append_key_value_to_stack("int", -42);
    redis.append_key_value_to_stack("double", 0.25);
    redis.append_key_value_to_stack("flag", true);
    redis.append_key_hex_value_to_stack("hex", 255); // in decimal
    redis.set_hash_from_stack_pending("first");
    // With a stack of the caller's the same number is written as 0x and sixteen digits instead,
    // 255 as 0x00000000000000FF.
    KTRedisStack own;
    redis.append_key_hex_value_to_stack("hex", 255, own);
    redis.set_hash_from_stack_now("second", own);
    std::map<KCFixedString<511>, KCFixedString<1023>> hash;
    redis.get_hash("first", hash);
    EXPECT_EQ(hash.size(), 4u);
    EXPECT_STREQ(hash["int"].c_str(), "-42");
    EXPECT_STREQ(hash["double"].c_str(), "0.2500000000");
    EXPECT_STREQ(hash["flag"].c_str(), "true");
    EXPECT_STREQ(hash["hex"].c_str(), "255");
    EXPECT_EQ(redis.get_hash_value("second", "hex"), "0x00000000000000FF");
    // Neither condition holds: the hash "second" has no field "other", and there is no hash
    // "third". Nothing may be written.
    redis.set_hash_item_now_if_key_exists("second", "other", "x");
    redis.set_hash_item_now_if_hash_exists("third", "other", "x");
    EXPECT_FALSE(redis.is_hash_key("second", "other"));
    EXPECT_EQ(redis.get_type("third"), "none");

    // The list grows to b, a, b, and then to first, b, a, b. Removing with a count of 0 takes out
    // every b, which leaves first, a.
    for (const char* item : {"b", "a", "b"}) redis.right_push_to_list_pending("list", item);
    redis.left_push_to_list_now("list", "first");
    redis.remove_from_list_by_value_now("list", "b", 0);
    std::vector<KCFixedString<1023>> items;
    redis.get_list("list", items);
    EXPECT_THAT(items, ElementsAre("first", "a"));
    EXPECT_EQ(redis.right_pop_list_value("list"), "a");

    redis.add_set_item_now("set", "one");
    redis.move_value_from_set_to_set_now("set", "other set", "one");
    redis.get_set("set", items);
    // The vector still held the two items of the list, so reading an empty set has to clear it.
    EXPECT_TRUE(items.empty());
    redis.get_set("other set", items);
    EXPECT_THAT(items, ElementsAre("one"));
}

TEST(RedisConnection, OnlyAnAnswerCounts) {
    RedisServer server;
    Connection redis(server);
    redis.add_set_item_now("set", "x");
    // The key holds a set, so the server answers with an error. The text of that error may not
    // pass for a value: reading gives an empty string, and incrementing gives -1.
    EXPECT_EQ(redis.get_value("set"), "");
    EXPECT_EQ(redis.increment_value("set", 1), -1);
    // A negative lifetime is refused and leaves no lock behind, so the next call can take it. The
    // third then finds it held.
    EXPECT_FALSE(redis.set_value_if_not_exist("lock", "me", -5));
    EXPECT_TRUE(redis.set_value_if_not_exist("lock", "me", 1500));
    EXPECT_FALSE(redis.set_value_if_not_exist("lock", "you", 1500));
    redis.set_value_pending("pending", "1"); // its "OK" is nobody else's answer
    EXPECT_EQ(redis.get_value("lock"), "me");
    EXPECT_EQ(redis.get_value("pending"), "1");

    // More than a script may name in one command.
    for (int i = 0; i < 9000; ++i) redis.set_value_pending("p:" + std::to_string(i), "");
    redis.set_value_now("q", "stays");
    // "pending" stays because the pattern wants a colon after the p.
    redis.del_keys_pattern_now("p:*");
    std::set<KCFixedString<511>> keys;
    redis.get_all_keys(keys, "[pq]*");
    EXPECT_THAT(keys, ElementsAre("pending", "q"));
}

TEST(RedisConnection, WhatItWroteGoesWithIt) {
    RedisServer server;
    Connection other(server);
    {
        Connection redis(server);
        redis.set_value_now("gone", "1");
        redis.set_hash_item_pending("gone, too", "field", "1");
        redis.set_value_now("shared", "1");
        redis.remove_from_keys_to_delete("shared");
        // From here on new keys are not marked for deletion. Those written before still are, so
        // "gone" goes and "kept" stays.
        redis.set_should_delete_current_keys(false);
        redis.set_value_now("kept", "1");
        redis.disconnect();
        EXPECT_EQ(redis.GetError(), kNotConnected);
        // After disconnecting, a write is dropped. It neither connects again nor waits for a later
        // connection.
        redis.set_value_now("never", "1");
    }
    std::set<KCFixedString<511>> keys;
    other.get_all_keys(keys, "*");
    EXPECT_THAT(keys, ElementsAre("kept", "shared"));
}

TEST(RedisConnection, AServerThatHangsOrDiesCostsNobodyMuch) {
    RedisServer server;
    Connection redis(server);
    // A stopped process keeps its sockets open but says nothing, so only the timeout can end the
    // wait.
    kill(server.pid, SIGSTOP);
    EXPECT_LT(SecondsOf([&] { EXPECT_EQ(redis.get_value("x"), ""); }), 5);
    EXPECT_FALSE(redis.is_connected());
    EXPECT_LT(SecondsOf([&] { redis.set_value_now("x", "y"); }), 0.2); // it has given up
    kill(server.pid, SIGCONT);
    redis.set_value_pending("lost", "y");
    redis.connect();
    ASSERT_TRUE(redis.is_connected());
    redis.commit_pending_commands();
    // The command queued while there was no connection may not leave an answer behind, or this
    // call would get that one instead of 1.
    EXPECT_EQ(redis.increment_value("n", 1), 1);

    server.Kill();
    // Each value is 4 MiB. Writing to a socket whose other end has gone raises SIGPIPE, which by
    // default would end the whole test.
    for (int i = 0; i < 3; ++i) redis.set_value_now("x", std::string(4 << 20, 'x')); // and no signal ends us
    EXPECT_FALSE(redis.is_connected());
    redis.connect();
    EXPECT_EQ(redis.GetError(), kConnectionFailed);
}

TEST(RedisSubscription, MessagesArriveUntilItIsOver) {
    RedisServer server;
    Listener listener;
    Connection redis(server), other(server);
    Subscribe(redis, other, "channel", listener);
    // Only the lower-case "quit" ends a subscription, and it isn't passed on. "Quit" is a message
    // like any other.
    other.publish_now("channel", "Quit");
    other.publish_now("channel", "second");
    listener.Await(2);
    other.publish_now("channel", "quit");
    AwaitEnd(other, "channel");
    Subscribe(redis, other, "channel", listener);
    // This one is heard, and ends the subscription because Hear returns false for it.
    other.publish_now("channel", "enough");
    AwaitEnd(other, "channel");
    EXPECT_THAT(listener.Heard(), ElementsAre("Quit", "second", "enough"));

    // Set while nobody is listening, so the other thread can't be reading it at the same time.
    listener.onMessage = [&] { redis.unsubscribe(); }; // from its own thread: it can't wait for itself
    Subscribe(redis, other, "channel", listener);
    other.publish_now("channel", "last");
    AwaitEnd(other, "channel");
    other.publish_now("channel", "nobody hears it");
    EXPECT_EQ(listener.Heard().back(), "last");
}

TEST(RedisSubscription, EndsWheneverItIsTold) {
    // The server drops clients that are idle for a second. The listener below stays silent for two
    // and a half.
    RedisServer server("timeout 1\n");
    Listener listener;
    const std::string longName(300, 'x');
    {
        Connection redis(server), other(server);
        Subscribe(redis, other, longName, listener);
        kvThread::sleep_milliseconds(2500); // the server closes idle connections, but never a listener's
        EXPECT_LT(SecondsOf([&] { redis.unsubscribe(); }), 2);
    }
    Connection redis(server);
    // Every third round unsubscribes at once, and the others wait a little longer each time, so
    // that the end meets the start at different moments.
    for (int i = 0; i < 300; ++i) { // at every point of its start
        redis.subscribe("channel", Listener::Hear, &listener);
        if (i % 3 != 0) kvThread::sleep(i);
        redis.unsubscribe();
    }
    redis.subscribe("channel", Listener::Hear, &listener);
    // The thread may be waiting for a server that no longer exists, and unsubscribing still has to
    // return soon.
    server.Kill();
    EXPECT_LT(SecondsOf([&] { redis.unsubscribe(); }), 2);
    EXPECT_TRUE(listener.Heard().empty());
}

} // namespace
