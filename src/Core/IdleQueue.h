#pragma once

#include "Core/Threads.h"

#include <cstddef>
#include <list>
#include <utility>

#ifdef __SANITIZE_THREAD__ // tells g++'s sanitizer of the queue's fences, which it can't see
extern "C" void AnnotateHappensBefore(const char*, int, const volatile void*);
extern "C" void AnnotateHappensAfter(const char*, int, const volatile void*);
inline char g_QueueFence;
#define AE_TSAN_ANNOTATE_RELEASE() AnnotateHappensBefore(__FILE__, __LINE__, &g_QueueFence)
#define AE_TSAN_ANNOTATE_ACQUIRE() AnnotateHappensAfter(__FILE__, __LINE__, &g_QueueFence)
#endif
#include <readerwriterqueue/readerwriterqueue.h>

namespace kvKelvoV13_1_0_186::kvThread {

/// Commands that one thread adds and another one executes when it has time.
class KELVO_API KCIdleCommandQueueAbs {
public:
    virtual ~KCIdleCommandQueueAbs() = default;
    virtual bool IsEmpty() const = 0;
    /// One idle step.
    virtual void OnIdle() = 0;
    /// A command that isn't done yet stays in front and is tried again next time; then the answer is false.
    virtual bool ExecuteNext() = 0;
    /// Executes what is queued, up to a limit, once each.
    virtual void ExecuteBatch() = 0;
    virtual void ExecuteUntilEmpty() = 0;
    virtual void EmptyHook() {}
};

/// `T` has `int execute()`, which answers 0 when it is done. The queue holds at least `N` commands and never
/// allocates to add one. One thread adds at a time, and one executes; neither waits for the other.
template <typename T, std::size_t N, std::size_t M> class KCIdleCommandQueue : public KCIdleCommandQueueAbs {
    static_assert(M == 1, "an idle step executes one command");

public:
    KCIdleCommandQueue() : m_Queue(N) {}

    /// False when the queue is full; the command is dropped.
    bool TryAddCommand(const T& command) { return m_Queue.try_enqueue(command); }

    bool IsEmpty() const override { return m_Queue.size_approx() == 0; }
    void OnIdle() override { ExecuteNext(); }
    bool ExecuteNext() override {
        T* command = m_Queue.peek();
        if (!command) return true;
        if (command->execute() != 0) {
            sleep_milliseconds(0);
            return false;
        }
        m_Queue.pop();
        return true;
    }
    void ExecuteBatch() override {
        std::list<T> batch;
        for (T* command; batch.size() < N && (command = m_Queue.peek()); m_Queue.pop())
            batch.push_back(std::move(*command));
        for (T& command : batch) command.execute();
    }
    void ExecuteUntilEmpty() override {
        while (!IsEmpty()) OnIdle();
    }

private:
    moodycamel::ReaderWriterQueue<T> m_Queue;
};

} // namespace kvKelvoV13_1_0_186::kvThread
