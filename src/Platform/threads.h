#pragma once
// Threads with handles that several others may wait for, and slots that hold one pointer for each thread.

#include "Platform/errors.h"

namespace platform {

enum class thread_priority { inherited, below_normal, normal, above_normal, time_critical };

/// The handle of a thread, until close_thread; 0 when it could not start.
KELVO_API uint64_t start_thread(int (*function)(void*), void* argument,
                                thread_priority = thread_priority::inherited);

inline constexpr unsigned no_timeout = UINT32_MAX;

/// True once the thread has ended, however often it is asked; `code` (may be null) gets its result. Nothing
/// of it runs any more: a plug-in may be unloaded.
KELVO_API bool join(uint64_t thread, unsigned ms, int* code);
/// Ends it where it stands, with the result -1. What it holds stays held: the last resort.
KELVO_API bool kill_thread(uint64_t thread);
/// The thread itself runs on.
KELVO_API void close_thread(uint64_t thread);
KELVO_API void name_thread(uint64_t thread, const char* name); ///< for debuggers, 15 bytes of it

/// The system's number of the calling thread, never 0.
KELVO_API uint32_t this_thread();
/// Whether a thread of this process has that number.
KELVO_API bool is_running(uint32_t thread);

/// While it lives, writing to a connection that the other side has closed is an error like any other on this
/// thread. Without it, the process ends.
class KELVO_API quiet_writes {
public:
    quiet_writes();
    quiet_writes(const quiet_writes&) = delete;
    quiet_writes& operator=(const quiet_writes&) = delete;
    ~quiet_writes();

private:
    bool m_was_blocked, m_was_pending;
};

inline constexpr uint32_t no_slot = UINT32_MAX;
KELVO_API uint32_t new_slot(); ///< null in every thread; `no_slot` when there are no more
KELVO_API void free_slot(uint32_t);
KELVO_API void* slot(uint32_t);
KELVO_API bool set_slot(uint32_t, void*);

} // namespace platform
