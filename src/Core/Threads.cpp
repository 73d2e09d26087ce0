/*
 * Starts and controls threads through platform handles, and builds locks, a condition and
 * per-thread data on top. The condition queues its waiters, each with a condition variable of its
 * own, so that a single signal reaches the one that has waited longest and a broadcast can wait
 * until all of its waiters have woken. Its callers hold the condition's mutex when they start to
 * wait and hold it again afterwards. Per-thread data lives in platform slots, and an object that
 * got no slot reads null and ignores writes.
 */
#include "Core/Threads.h"

#include "Platform/threads.h"

#include <chrono>
#include <cstdio>
#include <list>
#include <thread>

namespace kvKelvoV13_1_0_186 {
namespace kvThread {

ThreadHandle StartThread(int (*func)(void*), void* arg, ThreadPriority priority) {
    using enum platform::thread_priority;
    // Gives access to the base's constructor from a native handle; the return keeps only the base
    // part.
    struct Started : ThreadHandle {
        explicit Started(std::uint64_t handle) : ThreadHandle(handle) {}
    };
    // Indexed by the value of ThreadPriority, so the order must match that enumeration. Values
    // beyond the table run as normal.
    static constexpr platform::thread_priority Priorities[] = {normal, below_normal, inherited, above_normal,
                                                               time_critical};
    if (!func) return ThreadHandle::Invalid;
    const std::uint64_t handle =
        platform::start_thread(func, arg, priority < std::size(Priorities) ? Priorities[priority] : normal);
    return handle == 0 ? ThreadHandle::Invalid : Started(handle);
}

bool JoinThread(ThreadHandle h, int* exitCode, unsigned timeoutMs) {
    return platform::join(h.GetNativeHandle(), timeoutMs, exitCode);
}

void Close(ThreadHandle h) { platform::close_thread(h.GetNativeHandle()); }

bool KillThread(ThreadHandle h) { return platform::kill_thread(h.GetNativeHandle()); }

void SetThreadName(ThreadHandle h, const char* name) { platform::name_thread(h.GetNativeHandle(), name); }

KCThreadRef GetCurrentThreadRef() { return KCThreadRef(platform::this_thread()); }

/// Half a millisecond still rounds down.
static unsigned ToMilliseconds(int microseconds) {
    // 500 gives 999 / 1000 = 0 and 501 gives 1. The sum is taken in 64 bits, as the largest int
    // would overflow.
    return static_cast<unsigned>((std::int64_t{microseconds} + 499) / 1000);
}

void sleep(int microseconds) {
    // From 1 to 500 microseconds this comes down to a yield; 0 and below return at once.
    if (microseconds > 0) sleep_milliseconds(ToMilliseconds(microseconds));
}

void sleep_milliseconds(unsigned ms) {
    if (ms == 0)
        std::this_thread::yield();
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(ms));
}

/// Locked in this order: the condition's own mutex, then the waiters' (never held while waiting for the
/// first).
struct ThreadConditionSignal::State {
    /// Lives on the broadcaster's stack until the last of its waiters has woken.
    struct Broadcast {
        // Counts down under waitersMutex.
        std::size_t asleep;
        std::condition_variable allAwake;
    };
    /// Lives on the waiter's stack.
    struct Waiter {
        std::condition_variable wake;
        bool signalled = false;
        Broadcast* broadcast = nullptr;
    };

    std::recursive_mutex mutex;
    std::mutex waitersMutex;
    // A list, because a waiter that times out removes itself by an iterator that must survive the
    // changes others make.
    std::list<Waiter*> waiters; ///< who has no signal yet, the longest waiting first
};

ThreadConditionSignal::ThreadConditionSignal() : m_State(std::make_unique<State>()) {}
ThreadConditionSignal::~ThreadConditionSignal() = default;

void ThreadConditionSignal::obtain_mutex() { m_State->mutex.lock(); }
void ThreadConditionSignal::release_mutex() { m_State->mutex.unlock(); }
bool ThreadConditionSignal::tryobtain_mutex() { return m_State->mutex.try_lock(); }

void ThreadConditionSignal::await_condition() { Await(platform::no_timeout); }

bool ThreadConditionSignal::await_condition(int timeoutMicroseconds) {
    return Await(ToMilliseconds(timeoutMicroseconds));
}

// The caller must hold the mutex exactly once. It is recursive and only one level is released
// here, so a deeper hold would keep other threads out during the wait. It is held again on return,
// after a timeout too.
bool ThreadConditionSignal::Await(unsigned timeoutMs) {
    State::Waiter self;
    {
        std::unique_lock lock(m_State->waitersMutex);
        // Joins the queue before the mutex is released; otherwise a signal sent in between would
        // find no waiter and be lost.
        const auto place = m_State->waiters.insert(m_State->waiters.end(), &self);
        release_mutex();
        // The flag tells a real signal from a spurious wake-up. Whoever sets it also takes the
        // waiter off the list, so after a timeout without a signal the entry is still there to
        // erase.
        const auto signalled = [&self] { return self.signalled; };
        if (timeoutMs == platform::no_timeout)
            self.wake.wait(lock, signalled);
        else if (!self.wake.wait_for(lock, std::chrono::milliseconds(timeoutMs), signalled))
            m_State->waiters.erase(place);
        // The last waiter to wake lets the broadcaster go on. This needs the lock, since the
        // broadcast is gone once its owner returns.
        if (self.broadcast && --self.broadcast->asleep == 0) self.broadcast->allAwake.notify_one();
    }
    // Taken only after waitersMutex is free: a thread that signals while holding the mutex would
    // otherwise block this one and be blocked by it.
    obtain_mutex();
    return self.signalled;
}

void ThreadConditionSignal::signal_condition_single() {
    const std::lock_guard lock(m_State->waitersMutex);
    // A signal without waiters is not remembered for later ones.
    if (m_State->waiters.empty()) return;
    State::Waiter* waiter = m_State->waiters.front();
    m_State->waiters.pop_front();
    waiter->signalled = true;
    // Notified under the lock, because the waiter may return and take its condition variable with
    // it as soon as it gets the lock.
    waiter->wake.notify_one();
}

void ThreadConditionSignal::signal_condition_broadcast() {
    std::unique_lock lock(m_State->waitersMutex);
    if (m_State->waiters.empty()) return;
    // With three waiters this starts at 3, and the third to wake ends the wait below.
    State::Broadcast broadcast{m_State->waiters.size(), {}};
    for (State::Waiter* waiter : m_State->waiters) {
        waiter->signalled = true;
        waiter->broadcast = &broadcast;
        waiter->wake.notify_one();
    }
    // Emptied before the wait gives up the lock, so threads that start waiting meanwhile are not
    // part of this broadcast.
    m_State->waiters.clear();
    broadcast.allAwake.wait(lock, [&broadcast] { return broadcast.asleep == 0; });
}

bool ThreadMutexInited::tryobtain(unsigned timeoutMs) {
    // The thread sanitizer doesn't know waits by another clock.
    const auto end = std::chrono::system_clock::now() + std::chrono::milliseconds(timeoutMs);
    // Without a mutex there is nothing to wait for, and the call succeeds.
    return !m_Mutex || m_Mutex->try_lock_until(end);
}

bool KCAtomicLock::obtain(unsigned tries) {
    for (;;) {
        // Set anew in each round, because a failed exchange overwrites it with the value found.
        std::int32_t free = 0;
        if (m_Taken.compare_exchange_strong(free, 1)) return true;
        // Three tries mean two pauses of a second. Starting from 0 the count wraps round, which
        // amounts to trying practically without end.
        if (--tries == 0) return false;
        sleep_milliseconds(1000);
    }
}

void KCDoorbell::Notify() {
    const std::lock_guard lock(m_Mutex);
    m_Ring.notify_one();
}

void KCDoorbell::AwaitNotify() {
    std::unique_lock lock(m_Mutex);
    // A ring that comes before the wait is not remembered, and a wake-up can be spurious, so the
    // caller has to check its own state as well.
    m_Ring.wait(lock);
}

} // namespace kvThread

void Utils::Sleep(unsigned ms) { kvThread::sleep_milliseconds(ms); }

KCThreadSpecificGlobalData::KCThreadSpecificGlobalData(KCThreadSpecificDataKey* key) : m_Key(key) {
    // The slot belongs to the key: the first object makes it, and later ones with the same key
    // share it.
    if (key->index != KCThreadSpecificDataKey::None) return;
    key->index = platform::new_slot();
    if (key->index == KCThreadSpecificDataKey::None) std::puts("TlsAlloc is out of indexes");
}

void* KCThreadSpecificGlobalData::GetData() const {
    return m_Key->index == KCThreadSpecificDataKey::None ? nullptr : platform::slot(m_Key->index);
}

void KCThreadSpecificGlobalData::SetData(void* data) {
    if (m_Key->index != KCThreadSpecificDataKey::None) platform::set_slot(m_Key->index, data);
}

KCThreadSpecificPrivateData::KCThreadSpecificPrivateData(void (*)(void*)) : m_Key(platform::new_slot()) {}

KCThreadSpecificPrivateData::~KCThreadSpecificPrivateData() {
    if (m_Key == KCThreadSpecificDataKey::None) return;
    // Clears the calling thread's value only; what the pointers refer to is not freed here.
    SetData(nullptr);
    platform::free_slot(m_Key);
}

void* KCThreadSpecificPrivateData::GetData() const {
    return m_Key == KCThreadSpecificDataKey::None ? nullptr : platform::slot(m_Key);
}

void KCThreadSpecificPrivateData::SetData(void* data) {
    if (m_Key != KCThreadSpecificDataKey::None) platform::set_slot(m_Key, data);
}

} // namespace kvKelvoV13_1_0_186
