#pragma once

#include "Platform/clock.h"

/// Stops the library's clock at a time that only the test moves.
class TestClock {
public:
    explicit TestClock(double milliseconds = 1000) {
        Set(milliseconds);
        platform::set_clock([] { return s_Now; });
    }
    ~TestClock() { platform::set_clock(nullptr); }
    TestClock(const TestClock&) = delete;
    TestClock& operator=(const TestClock&) = delete;

    void Set(double milliseconds) { s_Now = static_cast<int64_t>(milliseconds * 1e6); }
    void Advance(double milliseconds) { s_Now += static_cast<int64_t>(milliseconds * 1e6); }

private:
    static inline int64_t s_Now;
};
