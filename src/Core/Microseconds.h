#pragma once

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// A moment or a duration in microseconds. Moments count from an arbitrary point that the system fixes. It
/// converts to both kinds of numbers, so arithmetic needs the named accessors.
class KELVO_API UMicroseconds {
public:
    /// The present moment.
    UMicroseconds() { ReadTime(); }
    UMicroseconds(std::int64_t us) : m_Time(us) {}
    UMicroseconds& ReadTime();

    std::int64_t GetNativeTime() const { return m_Time; }
    double MicroSeconds() const { return static_cast<double>(m_Time); }
    double MilliSeconds() const { return MicroSeconds() / 1000.0; }
    double Seconds() const { return MicroSeconds() / 1000000.0; }
    operator std::uint64_t() const { return static_cast<std::uint64_t>(m_Time); }
    operator double() const { return MicroSeconds(); }

    UMicroseconds& operator+=(std::int64_t us) {
        m_Time += us;
        return *this;
    }

private:
    std::int64_t m_Time;
};

/// Adds up how long a section takes each time it runs.
class KELVO_API UMicrosecondsAccumulator {
public:
    void Start() { m_Start.ReadTime(); }
    void Stop() {
        m_Accumulated += UMicroseconds().GetNativeTime() - m_Start.GetNativeTime();
        ++m_Iterations;
    }
    void Clear() { *this = UMicrosecondsAccumulator(); }
    void Restart() {
        Clear();
        Start();
    }
    /// Adds the other's time but not its iterations.
    UMicrosecondsAccumulator& operator+=(const UMicrosecondsAccumulator& other) {
        m_Accumulated += other.m_Accumulated.GetNativeTime();
        return *this;
    }

    UMicroseconds GetAccumulatedTime() const { return m_Accumulated; }
    std::uint64_t GetNumIterations() const { return m_Iterations; }
    /// The averages are 0 as long as nothing was timed.
    double AverageMicroSeconds() const { return Average(m_Accumulated.MicroSeconds()); }
    double AverageMilliSeconds() const { return Average(m_Accumulated.MilliSeconds()); }
    double AverageSeconds() const { return Average(m_Accumulated.Seconds()); }

private:
    double Average(double total) const {
        return m_Iterations == 0 ? 0.0 : total / static_cast<double>(m_Iterations);
    }

    UMicroseconds m_Start = 0;
    UMicroseconds m_Accumulated = 0;
    std::uint64_t m_Iterations = 0;
};

} // namespace kvKelvoV13_1_0_186
