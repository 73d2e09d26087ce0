#include "Platform/threads.h"

#include <atomic>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <cstring>
#include <mutex>
#include <pthread.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

/// What a handle points to. The thread itself holds a reference, too.
struct thread_record {
    enum state_kind { running, finishing, killed, gone };

    int (*const function)(void*);
    void* const argument;
    const thread_priority priority;
    std::atomic<int> references{2};
    std::atomic<state_kind> state{running}; // whoever leaves `running` decides how it ends
    std::atomic<uint32_t> number{0};

    std::mutex mutex; // guards what follows
    std::condition_variable ended;
    pthread_t thread{};
    bool given_back = false; // the thread itself: joined, detached or killed
    bool done = false;
    int code = -1;

    thread_record(int (*f)(void*), void* a, thread_priority p) : function(f), argument(a), priority(p) {}

    void finish(int result) {
        std::lock_guard lock(mutex);
        done = true;
        code = result;
        ended.notify_all();
    }
    void release() {
        if (references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
    }
};

} // namespace

static thread_local thread_record* t_record = nullptr;

static thread_record* record_of(uint64_t handle) {
    if (handle && handle != UINT64_MAX) return reinterpret_cast<thread_record*>(handle);
    fail(error_bad_handle);
    return nullptr;
}

/// Ends the killed thread that calls it, without running anything more of it.
static void leave(thread_record* record) {
    record->state = thread_record::gone;
    syscall(SYS_exit, 0);
}

/// A killed thread gets a second for it.
static bool is_gone(const thread_record* record) {
    for (int ms = 0; record->state != thread_record::gone || is_running(record->number); ++ms) {
        if (ms == 1000) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

static void on_kill(int) {
    if (t_record && t_record->state == thread_record::killed) leave(t_record);
}

/// The signal that ends a thread: the last one that nobody uses. Its handler leaves with the library.
static int kill_signal() {
    static const struct handler {
        int number = 0;
        handler() {
            for (int candidate = SIGRTMAX; candidate >= SIGRTMIN && !number; --candidate) {
                struct sigaction old {};
                if (sigaction(candidate, nullptr, &old) != 0 || old.sa_handler != SIG_DFL) continue;
                struct sigaction ours {};
                ours.sa_handler = on_kill;
                if (sigaction(candidate, &ours, nullptr) == 0) number = candidate;
            }
        }
        ~handler() {
            if (number) signal(number, SIG_DFL);
        }
    } s_handler;
    return s_handler.number;
}

static void apply(thread_priority priority) {
    static constexpr int k_nice[] = {0, 5, 0, -5, -15};
    // Raising it may be refused: then the thread runs as it is.
    if (priority != thread_priority::inherited)
        setpriority(PRIO_PROCESS, this_thread(), k_nice[int(priority)]);
}

static void* run(void* argument) {
    auto* record = static_cast<thread_record*>(argument);
    t_record = record;
    record->number = this_thread();
    if (record->state == thread_record::killed) leave(record); // its signal came too early
    apply(record->priority);
    int result = record->function(record->argument);
    auto expected = thread_record::running;
    if (!record->state.compare_exchange_strong(expected, thread_record::finishing)) leave(record);
    t_record = nullptr;
    record->finish(result);
    record->release();
    return nullptr;
}

uint64_t start_thread(int (*function)(void*), void* argument, thread_priority priority) {
    auto* record = new thread_record(function, argument, priority);
    // The creator's mask may block the signal that ends the thread.
    sigset_t needed, old;
    sigemptyset(&needed);
    sigaddset(&needed, kill_signal());
    pthread_sigmask(SIG_UNBLOCK, &needed, &old);
    // The thread may be through before pthread_create returns: its own field is filled under the lock.
    std::unique_lock lock(record->mutex);
    int error = pthread_create(&record->thread, nullptr, run, record);
    lock.unlock();
    pthread_sigmask(SIG_SETMASK, &old, nullptr);
    if (!error) return reinterpret_cast<uint64_t>(record);
    delete record;
    fail(from_errno(error));
    return 0;
}

bool join(uint64_t thread, unsigned ms, int* code) {
    thread_record* record = record_of(thread);
    if (!record) return false;
    std::unique_lock lock(record->mutex);
    auto is_done = [record] { return record->done; };
    if (ms == no_timeout)
        record->ended.wait(lock, is_done);
    else if (!record->ended.wait_for(lock, std::chrono::milliseconds(ms), is_done))
        return fail(error_timeout);
    // It still has code of this library to run, which may be unloaded next.
    if (record->state >= thread_record::killed)
        is_gone(record);
    else if (!std::exchange(record->given_back, true))
        pthread_join(record->thread, nullptr);
    if (code) *code = record->code;
    return true;
}

bool kill_thread(uint64_t thread) {
    thread_record* record = record_of(thread);
    if (!record) return false;
    auto expected = thread_record::running;
    if (!record->state.compare_exchange_strong(expected, thread_record::killed)) return fail(error_denied);
    {
        std::lock_guard lock(record->mutex); // start_thread may still be filling the field
        // Its stack is never given back: the next thread would get it together with what this one left in
        // its slots.
        record->given_back = true;
    }
    if (record == t_record) {
        record->state = thread_record::gone;
        record->finish(-1);
        record->release();
        syscall(SYS_exit, 0);
    }
    pthread_kill(record->thread, kill_signal());
    const bool gone = is_gone(record);
    record->finish(-1);
    if (gone) record->release(); // the reference that the thread held
    return true;
}

void close_thread(uint64_t thread) {
    thread_record* record = record_of(thread);
    if (!record) return;
    {
        std::lock_guard lock(record->mutex);
        if (!std::exchange(record->given_back, true)) pthread_detach(record->thread);
    }
    record->release();
}

void name_thread(uint64_t thread, const char* name) {
    thread_record* record = record_of(thread);
    if (!record || !name) return;
    char shown[16]{};
    strncpy(shown, name, sizeof shown - 1);
    std::lock_guard lock(record->mutex);
    if (!record->done) pthread_setname_np(record->thread, shown);
}

uint32_t this_thread() {
    static thread_local const uint32_t t_number = uint32_t(gettid());
    return t_number;
}

bool is_running(uint32_t thread) { return syscall(SYS_tgkill, getpid(), thread, 0) == 0; }

static sigset_t broken_pipe() {
    sigset_t set;
    sigemptyset(&set);
    sigaddset(&set, SIGPIPE);
    return set;
}

static bool is_pending() {
    sigset_t pending;
    sigpending(&pending);
    return sigismember(&pending, SIGPIPE);
}

quiet_writes::quiet_writes() : m_was_pending(is_pending()) {
    const sigset_t set = broken_pipe();
    sigset_t before;
    pthread_sigmask(SIG_BLOCK, &set, &before);
    m_was_blocked = sigismember(&before, SIGPIPE);
}

quiet_writes::~quiet_writes() {
    const sigset_t set = broken_pipe();
    const timespec at_once{};
    if (!m_was_pending && is_pending()) sigtimedwait(&set, nullptr, &at_once);
    if (!m_was_blocked) pthread_sigmask(SIG_UNBLOCK, &set, nullptr);
}

uint32_t new_slot() {
    pthread_key_t key;
    int error = pthread_key_create(&key, nullptr);
    if (!error) return key;
    fail(from_errno(error));
    return no_slot;
}

void free_slot(uint32_t index) { pthread_key_delete(index); }

void* slot(uint32_t index) { return pthread_getspecific(index); }

bool set_slot(uint32_t index, void* value) {
    int error = pthread_setspecific(index, value);
    return !error || fail(from_errno(error));
}

} // namespace platform
