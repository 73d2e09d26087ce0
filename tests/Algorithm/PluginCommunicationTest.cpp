#include "Algorithm/PluginCommunication.h"

#include "support/TestPlugin.h"

#include <atomic>
#include <chrono>
#include <gtest/gtest.h>
#include <latch>
#include <thread>

using namespace std::chrono_literals;

namespace {

std::string Type(const char* code) {
    return std::string("<A><cALGORITHM><AlgType>") + code + "</AlgType></cALGORITHM></A>";
}

template <class Condition> bool Await(Condition condition) {
    for (int i = 0; i < 2000 && !condition(); ++i) std::this_thread::sleep_for(1ms);
    return condition();
}

class PluginCommunication : public testing::Test {
protected:
    PluginCommunication() {
        for (TestInstance* instance : {&a, &b, &c})
            instance->plugin->RegisterAsyncMessageListener(instance->plugin.get());
        KCPluginCommunicationManager::Get().Init();
    }
    size_t Count(TestInstance& instance) {
        const KCAlgorithmLocker lock(*instance.plugin);
        return instance.plugin->messages.size();
    }

    TestInstance a{"", Type("XXXX")}, b{"", Type("XXXX")}, c{"", Type("YYYY")};
};

TEST_F(PluginCommunication, MessagesReachTheTypeThatIsMeant) {
    char text[] = "hello";
    a.plugin->SendAsyncMessageToInstances("XXXX", "mesg", text, sizeof text, false, false);
    EXPECT_TRUE(Await([&] { return Count(b) == 1; }));
    a.plugin->SendAsyncMessageToInstances("AllP", "mesg", nullptr, -1, false, false);
    EXPECT_TRUE(Await([&] { return Count(b) == 2 && Count(c) == 1; }));
    EXPECT_EQ(Count(a), 0u);
    a.plugin->SendAsyncMessageToInstances("AllP", "self", nullptr, 0, true, false);
    EXPECT_EQ(Count(a), 1u); // at once
    a.plugin->SendSyncMessageToInstances("YYYY", "sync", text, sizeof text, false, true);
    EXPECT_GE(Count(c), 2u);
}

TEST_F(PluginCommunication, ABusyReceiverGetsItsMessagesLater) {
    b.plugin->LockAlg();
    a.plugin->SendAsyncMessageToInstances("XXXX", "one_", nullptr, 0, false, false);
    a.plugin->SendAsyncMessageToInstances("XXXX", "two_", nullptr, 0, false, false);
    std::this_thread::sleep_for(50ms);
    EXPECT_TRUE(b.plugin->messages.empty());
    b.plugin->UnLockAlg();
    EXPECT_TRUE(Await([&] { return Count(b) == 2; }));
    EXPECT_EQ(b.plugin->messages[0].first, KCFourCC("one_"));
}

TEST_F(PluginCommunication, WhoRefusesOrIsBusyDelaysOnlyHimself) {
    std::atomic<int> answer = -1;
    b.plugin->onMessage = [&answer] { return answer.load(); };
    for (int i = 0; i < 1000; ++i)
        a.plugin->SendAsyncMessageToInstances("AllP", i ? "next" : "1st_", nullptr, 0, false, false);
    EXPECT_TRUE(Await([&] { return Count(c) == 1000; }));
    const KCAlgorithmLocker busy(*b.plugin);
    EXPECT_LT(b.plugin->messages.size(), 100u);
    for (const auto& [type, data] : b.plugin->messages) EXPECT_EQ(type, KCFourCC("1st_"));
    b.plugin->messages.clear();
    answer = 0;
    for (int i = 0; i < 1000; ++i)
        a.plugin->SendAsyncMessageToInstances("AllP", "next", nullptr, 0, false, false);
    EXPECT_TRUE(Await([&] { return Count(c) == 2000; }));
    b.plugin->UnLockAlg();
    EXPECT_TRUE(Await([&] { return Count(b) == 1024; })); // no more can wait for one
    b.plugin->LockAlg();
    EXPECT_EQ(b.plugin->messages[0].first, KCFourCC("1st_"));
}

TEST_F(PluginCommunication, AReceiverThatFailsStopsNobody) {
    b.plugin->onMessage = []() -> int { throw std::bad_alloc(); };
    a.plugin->SendAsyncMessageToInstances("XXXX", "mesg", nullptr, 0, false, false);
    a.plugin->SendAsyncMessageToInstances("YYYY", "mesg", nullptr, 0, false, false);
    EXPECT_TRUE(Await([&] { return Count(b) == 1 && Count(c) == 1; }));
}

TEST_F(PluginCommunication, InstancesMayGoAtAnyTime) {
    b.plugin->LockAlg();
    a.plugin->SendAsyncMessageToInstances("XXXX", "mesg", nullptr, 0, false, false);
    std::this_thread::sleep_for(30ms);
    b.plugin->UnLockAlg();
    b.plugin->Dispose();
    b.plugin.reset();
    c.plugin->onMessage = [this] {
        c.plugin->UnregisterAsyncMessageListener(c.plugin.get());
        return 0;
    };
    a.plugin->SendSyncMessageToInstances("AllP", "mesg", nullptr, 0, false, false);
    a.plugin->SendSyncMessageToInstances("AllP", "mesg", nullptr, 0, false, false);
    EXPECT_EQ(Count(c), 1u);
}

TEST_F(PluginCommunication, AnInstanceStaysForWhatItsMessagesHavePutOff) {
    std::atomic<bool> hasBegun = false, isOver = false;
    b.plugin->onMessage = [&] {
        b.plugin->RunWithoutLock([&] { // the host hears of a touch, say
            hasBegun = true;
            std::this_thread::sleep_for(30ms);
            isOver = true;
        });
        return 0;
    };
    a.plugin->SendAsyncMessageToInstances("XXXX", "mesg", nullptr, 0, false, false);
    ASSERT_TRUE(Await([&] { return hasBegun.load(); }));
    b.plugin->Dispose();
    EXPECT_TRUE(isOver);
}

TEST_F(PluginCommunication, ANewcomerGetsNothingThatWasMeantForAnother) {
    b.plugin->LockAlg();
    a.plugin->SendAsyncMessageToInstances("XXXX", "old_", nullptr, 0, false, false);
    b.plugin->UnregisterAsyncMessageListener(b.plugin.get());
    b.plugin->RegisterAsyncMessageListener(b.plugin.get());
    b.plugin->UnLockAlg();
    a.plugin->SendAsyncMessageToInstances("XXXX", "new_", nullptr, 0, false, false);
    ASSERT_TRUE(Await([&] { return Count(b) != 0; }));
    EXPECT_EQ(b.plugin->messages[0].first, KCFourCC("new_"));
}

TEST_F(PluginCommunication, AReceiverMayStartEverythingAnew) {
    c.plugin->onMessage = [this] {
        c.plugin->onMessage = nullptr;
        for (TestInstance* instance : {&a, &b, &c})
            instance->plugin->UnregisterAsyncMessageListener(instance->plugin.get());
        c.plugin->RegisterAsyncMessageListener(c.plugin.get());
        KCPluginCommunicationManager::Get().Init();
        a.plugin->SendAsyncMessageToInstances("YYYY", "two_", nullptr, 0, false, false);
        std::this_thread::sleep_for(50ms); // the new thread begins while the old one is still here
        return 0;
    };
    a.plugin->SendAsyncMessageToInstances("YYYY", "one_", nullptr, 0, false, false);
    EXPECT_TRUE(Await([&] { return Count(c) == 2; }));
    std::this_thread::sleep_for(50ms);
    EXPECT_EQ(Count(c), 2u);
}

TEST_F(PluginCommunication, OfSendersThatWaitForEachOtherTheLaterOneGivesUp) {
    std::latch bothLocked(2);
    const auto send = [&](TestInstance& from, const char* to) {
        const KCAlgorithmLocker lock(*from.plugin);
        bothLocked.arrive_and_wait();
        from.plugin->SendSyncMessageToInstances(to, "mesg", nullptr, 0, false, true);
    };
    b.plugin->UnregisterAsyncMessageListener(b.plugin.get());
    const auto start = std::chrono::steady_clock::now();
    std::thread other([&] { send(c, "XXXX"); });
    send(a, "YYYY");
    other.join();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);
    EXPECT_EQ(Count(a) + Count(c), 1u);
}

TEST(LastListener, MayLeaveWhileItGetsAMessage) {
    static std::atomic<bool> s_IsWorkerGone = false;
    struct KSLast { // the worker's last act
        ~KSLast() {
            std::this_thread::sleep_for(20ms);
            s_IsWorkerGone = true;
        }
        int answer = 0;
    };
    TestInstance instance;
    TestPlugin* plugin = instance.plugin.get();
    std::atomic<bool> hasLeft = false;
    plugin->onMessage = [&] {
        static thread_local const KSLast t_Last;
        plugin->UnregisterAsyncMessageListener(plugin);
        hasLeft = true;
        return t_Last.answer;
    };
    plugin->RegisterAsyncMessageListener(plugin);
    KCPluginCommunicationManager::Get().Init();
    plugin->SendAsyncMessageToInstances("AllP", "mesg", nullptr, 0, true, true);
    EXPECT_TRUE(Await([&] { return hasLeft.load(); }));
    plugin->Dispose();
    EXPECT_TRUE(s_IsWorkerGone);
}

} // namespace
