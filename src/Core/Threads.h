#pragma once

#include "Export.h"

#include <atomic>
#include <compare>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <shared_mutex>

namespace kvKelvoV13_1_0_186 {

/// Threads, locks and signals. Nothing here throws, but for the doorbell when its mutex can't be locked.
namespace kvThread {

/// A thread that `StartThread` started; it can be joined until `Close`. 0 and all bits set mean none.
class KELVO_API ThreadHandle {
public:
    static const ThreadHandle Invalid;

    constexpr ThreadHandle() = default;
    constexpr bool is_invalid() const { return m_Value == 0 || m_Value == Invalid.m_Value; }
    constexpr void set_invalid() { *this = Invalid; }
    constexpr bool operator==(const ThreadHandle&) const = default;
    constexpr std::uint64_t GetNativeHandle() const { return m_Value; }

protected:
    constexpr explicit ThreadHandle(std::uint64_t value) : m_Value(value) {}

private:
    std::uint64_t m_Value = ~std::uint64_t{0};
};
inline constexpr ThreadHandle ThreadHandle::Invalid;

/// The number by which the system knows a thread; 0 means none.
class KELVO_API KCThreadRef {
public:
    constexpr KCThreadRef() = default;
    constexpr explicit KCThreadRef(std::uint64_t id) : m_Id(id) {}
    constexpr bool is_invalid() const { return m_Id == 0; }
    constexpr operator std::uint64_t() const { return m_Id; }
    constexpr auto operator<=>(const KCThreadRef&) const = default;

private:
    std::uint64_t m_Id = 0;
};

class ThreadPriority {
public:
    /// `Normal` keeps what the new thread has from the start; other numbers than these reset it to normal.
    enum : std::uint32_t { BelowNormal = 1, Normal = 2, AboveNormal = 3, TimeCritical = 4 };

    constexpr ThreadPriority(std::uint32_t value) : m_Value(value) {}
    constexpr operator std::uint32_t() const { return m_Value; }

private:
    std::uint32_t m_Value;
};

/// Runs `func(arg)`, whose result is the thread's exit code. `ThreadHandle::Invalid` when no thread starts.
KELVO_API ThreadHandle StartThread(int (*func)(void*), void* arg, ThreadPriority priority);
/// True when the thread ended within the time; 0xFFFFFFFF waits without limit. `exitCode` may be null.
KELVO_API bool JoinThread(ThreadHandle h, int* exitCode, unsigned timeoutMs);
KELVO_API void Close(ThreadHandle h);
/// Ends the thread where it stands, with exit code -1.
KELVO_API bool KillThread(ThreadHandle h);
/// Names the thread for debuggers.
KELVO_API void SetThreadName(ThreadHandle h, const char* name);
KELVO_API KCThreadRef GetCurrentThreadRef();

/// Rounds to milliseconds: up to 500 microseconds only give way to other threads.
KELVO_API void sleep(int microseconds);
KELVO_API void sleep_milliseconds(unsigned ms);

/// A recursive lock that locks nothing until `init`. Only one thread may call `init` and `uninit`.
class KELVO_API ThreadMutexInited {
public:
    void init() {
        if (!m_Mutex) m_Mutex = std::make_unique<std::recursive_timed_mutex>();
    }
    void uninit() { m_Mutex.reset(); }
    bool is_init() const { return m_Mutex != nullptr; }

    void obtain() {
        if (m_Mutex) m_Mutex->lock();
    }
    void release() {
        if (m_Mutex) m_Mutex->unlock();
    }
    /// True also when there is nothing to lock.
    bool tryobtain() { return !m_Mutex || m_Mutex->try_lock(); }
    /// The same within this time.
    bool tryobtain(unsigned timeoutMs);
    /// Never known.
    bool is_locked_by_cur_thread() const { return false; }

private:
    std::unique_ptr<std::recursive_timed_mutex> m_Mutex;
};

/// A condition with the mutex that guards it. A signal reaches only those who wait at that moment.
class KELVO_API ThreadConditionSignal {
public:
    ThreadConditionSignal();
    ThreadConditionSignal(const ThreadConditionSignal&) = delete;
    ThreadConditionSignal& operator=(const ThreadConditionSignal&) = delete;
    ~ThreadConditionSignal();

    /// Both are called with the mutex held, give it back while they wait, and return with it held again.
    void await_condition();
    /// True when a signal came in time. The time is rounded to milliseconds.
    bool await_condition(int timeoutMicroseconds);

    void signal_condition_single();
    /// Returns when everybody who waited has woken; they may still be waiting for the mutex.
    void signal_condition_broadcast();

protected:
    void obtain_mutex();
    void release_mutex();
    bool tryobtain_mutex();

private:
    struct State;
    bool Await(unsigned timeoutMs);

    std::unique_ptr<State> m_State;
};

/// A flag that threads take by trying once a second.
class KELVO_API KCAtomicLock {
public:
    KCAtomicLock() = default;
    KCAtomicLock(const KCAtomicLock& other) : m_Taken(other.m_Taken.load()) {}
    KCAtomicLock& operator=(const KCAtomicLock& other) {
        m_Taken = other.m_Taken.load();
        return *this;
    }

    /// Tries so many times in all; 0 means practically for ever.
    bool obtain(unsigned tries);
    void release() { m_Taken.store(0, std::memory_order_release); }

private:
    std::atomic<std::int32_t> m_Taken = 0;
};

/// Wakes somebody who waits right now; a ring that nobody hears is lost.
class KELVO_API KCDoorbell {
public:
    KCDoorbell() = default;
    /// A new doorbell: nothing is copied.
    KCDoorbell(const KCDoorbell&) {}

    void Notify();
    /// May also return without a ring.
    void AwaitNotify();

private:
    std::condition_variable m_Ring;
    std::mutex m_Mutex;
};

/// Holds a shared mutex for its own lifetime, shared or exclusively.
class KELVO_API KCSharedMutexLocker {
public:
    KCSharedMutexLocker(std::shared_mutex& m, bool shared) : m_Shared(shared), m_Mutex(m) {
        m_Shared ? m_Mutex.lock_shared() : m_Mutex.lock();
    }
    KCSharedMutexLocker(const KCSharedMutexLocker&) = delete;
    KCSharedMutexLocker& operator=(const KCSharedMutexLocker&) = delete;
    ~KCSharedMutexLocker() { m_Shared ? m_Mutex.unlock_shared() : m_Mutex.unlock(); }

private:
    bool m_Shared;
    std::shared_mutex& m_Mutex;
};

} // namespace kvThread

namespace Utils {
KELVO_API void Sleep(unsigned ms);
}

/// The place of a value that every thread has for itself. It is found on first use and kept for good.
struct KCThreadSpecificDataKey {
    static constexpr std::uint32_t None = 0xFFFFFFFF;
    std::uint32_t index = None;
};

/// The calling thread's value under a shared key. The first object on a key is built before other threads
/// use it.
class KELVO_API KCThreadSpecificGlobalData {
public:
    explicit KCThreadSpecificGlobalData(KCThreadSpecificDataKey* key);
    /// Null when the system has no places left; then setting does nothing.
    void* GetData() const;
    void SetData(void* data);

private:
    KCThreadSpecificDataKey* m_Key;
};

/// The calling thread's value under a key of its own.
class KELVO_API KCThreadSpecificPrivateData {
public:
    /// The clean-up function is never called.
    explicit KCThreadSpecificPrivateData(void (*cleanup)(void*) = nullptr);
    KCThreadSpecificPrivateData(const KCThreadSpecificPrivateData&) = delete;
    KCThreadSpecificPrivateData& operator=(const KCThreadSpecificPrivateData&) = delete;
    ~KCThreadSpecificPrivateData();

    void* GetData() const;
    void SetData(void* data);
    std::uint32_t GetKey() const { return m_Key; }

private:
    std::uint32_t m_Key;
};

/// A value that one thread sets and another reads, without any order between them.
template <class T> class TRelaxed {
public:
    TRelaxed(T value = {}) : m_Value(value) {}
    TRelaxed(const TRelaxed& other) : m_Value(T(other)) {}
    TRelaxed& operator=(const TRelaxed& other) { return *this = T(other); }
    TRelaxed& operator=(T value) {
        m_Value.store(value, std::memory_order_relaxed);
        return *this;
    }
    operator T() const { return m_Value.load(std::memory_order_relaxed); }

private:
    std::atomic<T> m_Value;
};

} // namespace kvKelvoV13_1_0_186
