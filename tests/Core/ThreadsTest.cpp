#include "Core/Threads.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>
#include <vector>

namespace {

using namespace kvThread;
using Clock = std::chrono::steady_clock;

constexpr int Second = 1'000'000;

long MillisecondsSince(Clock::time_point start) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start).count();
}

/// A condition as its owners use it, with a count that it guards.
class Condition : public ThreadConditionSignal {
public:
    bool Await(int timeoutMicroseconds) {
        obtain_mutex();
        ++m_Entered;
        const bool signalled = await_condition(timeoutMicroseconds);
        release_mutex();
        return signalled;
    }
    /// Returns with the mutex held and that many threads waiting, or having waited.
    void ObtainWhenEntered(int count) {
        for (;; release_mutex(), sleep_milliseconds(0)) {
            obtain_mutex();
            if (m_Entered >= count) return;
        }
    }
    using ThreadConditionSignal::obtain_mutex;
    using ThreadConditionSignal::release_mutex;
    using ThreadConditionSignal::tryobtain_mutex;

private:
    int m_Entered = 0;
};

TEST(Thread, IsJoinedAsOftenAsAsked) {
    std::atomic<bool> go = false;
    const ThreadHandle h = StartThread(
        [](void* go) {
            while (!*static_cast<std::atomic<bool>*>(go)) sleep(1);
            return 7;
        },
        &go, ThreadPriority::Normal);
    ASSERT_FALSE(h.is_invalid());
    SetThreadName(h, "a name that is longer than the system likes");
    int code = 1;
    EXPECT_FALSE(JoinThread(h, &code, 0));
    EXPECT_EQ(code, 1);
    go = true;
    EXPECT_TRUE(JoinThread(h, &code, 5000));
    EXPECT_EQ(code, 7);
    EXPECT_TRUE(JoinThread(h, nullptr, 0));
    EXPECT_FALSE(KillThread(h));
    Close(h);
}

TEST(Thread, CanBeKilled) {
    const auto forever = [](void*) {
        for (;;) sleep_milliseconds(1000);
        return 0;
    };
    const ThreadHandle h = StartThread(forever, nullptr, 99);
    EXPECT_TRUE(KillThread(h));
    int code = 0;
    EXPECT_TRUE(JoinThread(h, &code, 5000));
    EXPECT_EQ(code, -1);
    Close(h);
}

TEST(Thread, MayBeNone) {
    EXPECT_TRUE(ThreadHandle().is_invalid());
    EXPECT_EQ(ThreadHandle(), ThreadHandle::Invalid);
    EXPECT_FALSE(JoinThread(ThreadHandle(), nullptr, 1000));
    EXPECT_FALSE(KillThread(ThreadHandle()));
    Close(ThreadHandle());
    EXPECT_TRUE(KCThreadRef().is_invalid());

    KCThreadRef other;
    std::thread([&other] { other = GetCurrentThreadRef(); }).join();
    EXPECT_FALSE(other.is_invalid());
    EXPECT_NE(other, GetCurrentThreadRef());
    EXPECT_EQ(GetCurrentThreadRef(), GetCurrentThreadRef());
}

TEST(MutexInited, LocksNothingUntilInit) {
    ThreadMutexInited mutex;
    const auto othersGetIt = [&mutex] {
        bool taken = false;
        std::thread([&] {
            taken = mutex.tryobtain();
            if (taken) mutex.release();
        }).join();
        return taken;
    };
    mutex.obtain();
    EXPECT_TRUE(mutex.tryobtain());
    mutex.release();

    mutex.init();
    mutex.init();
    mutex.obtain();
    EXPECT_TRUE(mutex.tryobtain());
    mutex.release();
    EXPECT_FALSE(othersGetIt());
    mutex.release();
    EXPECT_TRUE(othersGetIt());
    mutex.uninit();
    EXPECT_FALSE(mutex.is_init());
}

TEST(ConditionSignal, RemembersNothing) {
    Condition condition;
    condition.signal_condition_single();
    condition.signal_condition_broadcast();
    const auto start = Clock::now();
    EXPECT_FALSE(condition.Await(20'000));
    EXPECT_GE(MillisecondsSince(start), 20);
    EXPECT_FALSE(condition.Await(500));

    // Two quick signals to one waiter leave nothing for the next.
    std::thread waiter([&condition] { EXPECT_TRUE(condition.Await(10 * Second)); });
    condition.ObtainWhenEntered(3);
    condition.signal_condition_single();
    condition.signal_condition_single();
    condition.release_mutex();
    waiter.join();
    EXPECT_FALSE(condition.Await(1000));
}

TEST(ConditionSignal, BroadcastReachesExactlyThoseWhoWait) {
    for (int round = 0; round < 20; ++round) {
        Condition condition;
        std::atomic<int> woken = 0;
        std::vector<std::thread> waiters;
        for (int i = 0; i < 4; ++i) waiters.emplace_back([&] { woken += condition.Await(20 * Second); });
        condition.ObtainWhenEntered(4);
        condition.release_mutex();

        std::atomic<bool> stop = false;
        std::thread passer([&] {
            while (!stop) condition.Await(501);
        });
        condition.ObtainWhenEntered(5);
        condition.signal_condition_broadcast(); // the mutex is held: the woken can't have it yet
        EXPECT_EQ(woken, 0);
        condition.release_mutex();
        for (std::thread& waiter : waiters) waiter.join();
        EXPECT_EQ(woken, 4);
        stop = true;
        passer.join();
    }
}

TEST(ConditionSignal, LosesNoSignal) {
    Condition condition;
    constexpr int Rounds = 50'000; // of two signals each
    int turn = 0;
    const auto play = [&](int me) {
        int lost = 0;
        condition.obtain_mutex();
        for (int round = 0; round < Rounds; ++round) {
            while (turn != me) lost += !condition.await_condition(10 * Second);
            turn = 1 - me;
            condition.signal_condition_single();
        }
        condition.release_mutex();
        EXPECT_EQ(lost, 0);
    };
    std::thread other(play, 1);
    play(0);
    other.join();
}

TEST(AtomicLock, TriesOnceASecond) {
    KCAtomicLock lock;
    EXPECT_TRUE(lock.obtain(1));
    const auto start = Clock::now();
    EXPECT_FALSE(lock.obtain(1));
    EXPECT_LT(MillisecondsSince(start), 900);
    EXPECT_FALSE(KCAtomicLock(lock).obtain(2));
    EXPECT_GE(MillisecondsSince(start), 1000);
    lock.release();
    EXPECT_TRUE(lock.obtain(0));
}

TEST(Doorbell, WakesAWaiter) {
    KCDoorbell doorbell;
    std::atomic<bool> heard = false;
    std::thread waiter([&] {
        doorbell.AwaitNotify();
        heard = true;
    });
    while (!heard) {
        doorbell.Notify();
        sleep_milliseconds(1);
    }
    waiter.join();
}

TEST(SharedMutexLocker, SharesOrExcludes) {
    std::shared_mutex mutex;
    const auto othersMay = [&mutex](bool share) {
        bool taken = false;
        std::thread([&] {
            taken = share ? mutex.try_lock_shared() : mutex.try_lock();
            if (taken) share ? mutex.unlock_shared() : mutex.unlock();
        }).join();
        return taken;
    };
    {
        const KCSharedMutexLocker lock(mutex, true);
        EXPECT_TRUE(othersMay(true));
        EXPECT_FALSE(othersMay(false));
    }
    {
        const KCSharedMutexLocker lock(mutex, false);
        EXPECT_FALSE(othersMay(true));
    }
    EXPECT_TRUE(othersMay(false));
}

TEST(ThreadSpecificData, DiffersBetweenThreads) {
    int value = 0;
    static KCThreadSpecificDataKey s_Key;
    KCThreadSpecificGlobalData shared(&s_Key), again(&s_Key);
    KCThreadSpecificPrivateData own, other;
    EXPECT_NE(own.GetKey(), other.GetKey());
    shared.SetData(&value);
    own.SetData(&value);
    std::thread([&] {
        EXPECT_EQ(again.GetData(), nullptr);
        EXPECT_EQ(own.GetData(), nullptr);
        own.SetData(&own);
    }).join();
    EXPECT_EQ(again.GetData(), &value);
    EXPECT_EQ(own.GetData(), &value);
    EXPECT_EQ(other.GetData(), nullptr);
}

} // namespace
