#include "Core/Microseconds.h"

#include "Platform/clock.h"

#include <gtest/gtest.h>

namespace {

/// Time stands still until a test moves it.
class Microseconds : public testing::Test {
protected:
    Microseconds() {
        s_Now = 5'000'000'999;
        platform::set_clock([] { return s_Now; });
    }
    ~Microseconds() override { platform::set_clock(nullptr); }
    static void Pass(std::int64_t us) { s_Now += us * 1000; }

    static inline std::int64_t s_Now;
};

TEST_F(Microseconds, ReadTheClock) {
    UMicroseconds time;
    EXPECT_EQ(time.GetNativeTime(), 5'000'000);
    Pass(1500);
    EXPECT_EQ(time.ReadTime().GetNativeTime(), 5'001'500);
    EXPECT_EQ(UMicroseconds(1500).MilliSeconds(), 1.5);
    EXPECT_EQ(UMicroseconds(1500).Seconds(), 0.0015);
}

TEST_F(Microseconds, AddUpTimedSections) {
    UMicrosecondsAccumulator sections;
    EXPECT_EQ(sections.AverageMilliSeconds(), 0.0);
    for (const int us : {1000, 3000}) {
        sections.Start();
        Pass(us);
        sections.Stop();
        Pass(500);
    }
    EXPECT_EQ(sections.GetAccumulatedTime().GetNativeTime(), 4000);
    EXPECT_EQ(sections.GetNumIterations(), 2u);
    EXPECT_EQ(sections.AverageMicroSeconds(), 2000.0);

    sections += sections;
    EXPECT_EQ(sections.GetNumIterations(), 2u);
    EXPECT_EQ(sections.AverageMilliSeconds(), 4.0);

    sections.Restart();
    Pass(70);
    sections.Stop();
    EXPECT_EQ(sections.AverageMicroSeconds(), 70.0);
}

} // namespace
