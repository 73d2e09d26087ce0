#pragma once
// Timers that tick on the thread that starts them, while that thread takes messages.

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186::Utils {

/// Calls `callback(argument)` every so many seconds; a tick is at least 10 ms long. The timer id is not 0.
KELVO_API int StartTimer(double seconds, void (*callback)(int64_t), int64_t argument, int64_t& timerId);
/// On the thread that started it; also from within the callback. Sets the id to 0.
KELVO_API int StopTimer(int64_t& timerId);

/// A timer of its own for whoever derives from it.
class KELVO_API KCTimer {
public:
    explicit KCTimer(double interval) : m_Interval(interval) {}
    /// Takes the interval; a copy starts stopped.
    KCTimer(const KCTimer& other) : m_Interval(other.m_Interval) {}
    KCTimer& operator=(const KCTimer& other) {
        m_Interval = other.m_Interval;
        return *this;
    }
    virtual ~KCTimer();

    /// Both do nothing when it runs, or rests, already.
    int Start();
    int Stop();

    /// In seconds. A change takes effect with the next `Start`.
    double GetInterval() const { return m_Interval; }
    void SetInterval(double seconds) { m_Interval = seconds; }

protected:
    virtual void YourCallbackFunc() = 0;

private:
    double m_Interval;
    int64_t m_TimerId = 0; // 0: stopped
};

} // namespace kvKelvoV13_1_0_186::Utils
