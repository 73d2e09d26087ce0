#include "Core/Timer.h"

#include "Platform/windows.h"

#include <gtest/gtest.h>

using namespace Utils;

namespace {

struct Counter : KCTimer {
    using KCTimer::KCTimer;
    void YourCallbackFunc() override {
        if (++ticks == stopAt) Stop();
    }
    int ticks = 0, stopAt = 0;
};

} // namespace

TEST(Timer, TicksWhileItsThreadTakesMessages) {
    static int64_t sum;
    sum = 0;
    int64_t id = 0, other = 0;
    EXPECT_EQ(StartTimer(
                  0.01, [](int64_t n) { sum += n; }, 100, id),
              0);
    EXPECT_EQ(StartTimer(
                  0.0005, [](int64_t n) { sum += n; }, 1, other),
              0);
    platform::run_pending(100);
    EXPECT_GE(sum, 303) << "both tick several times";
    EXPECT_EQ(StopTimer(id), 0);
    EXPECT_EQ(id, 0);
    EXPECT_EQ(StopTimer(id), 0);
    EXPECT_NE(platform::find_window(nullptr, "KelvoSetTimerWindow"), nullptr) << "the other one's";
    StopTimer(other);
    EXPECT_EQ(platform::find_window(nullptr, "KelvoSetTimerWindow"), nullptr);
    EXPECT_FALSE(platform::class_exists("KelvoWindowClassForSetTimer_0"));
}

TEST(Timer, MayStopItselfAndBeCopied) {
    Counter timer(0.01);
    timer.stopAt = 1;
    timer.Start();
    timer.Start();
    Counter copy = timer;
    platform::run_pending(50);
    EXPECT_EQ(timer.ticks, 1);
    EXPECT_EQ(copy.ticks, 0) << "a copy rests";
    EXPECT_EQ(copy.GetInterval(), 0.01);
    EXPECT_EQ(timer.Stop(), 0);
}
