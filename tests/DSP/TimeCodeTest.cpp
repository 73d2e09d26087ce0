/*
 * Checks how frame counts turn into time code text and back, and how samples and milliseconds
 * become sub-frames, which are hundredths of a frame.
 */
#include "DSP/TimeCode.h"

#include "Core/FixedString.h"

#include <gtest/gtest.h>

namespace {

TEST(TimeCode, FramesAreWrittenAndReadBack) {
    // 1800 frames at a drop rate get the label 1802, so the text is 0:01:00;02. Ten minutes hold
    // 17982 frames, 18 fewer than their 18000 labels.
    const struct {
        int frames;
        bool withSubFrames;
        int rate;
        const char* text;
    } cases[] = {
        {1800, false, 4, "0:01:00;02"},   {91528, false, 2, "1:01:01:03"},
        {3250, true, 5, "0:00:01:02.50"}, {17982, false, 6, "0:10:00;00"},
        {86399, false, 1, "0:59:59:23"},  {180005, true, 4, "0:01:00;02.05"},
        {17981, false, 4, "0:09:59;29"},  {2592000, false, 3, "0:00:00:00"},
    };
    for (const auto& [frames, withSubFrames, rate, text] : cases) {
        KCFixedString<31> written;
        KUFramesToSMPTEString(frames, withSubFrames, written, EKelvoFrameRate(rate));
        EXPECT_STREQ(written.c_str(), text);
        // The remainder changes just the last row: 24 hours at 30 frames a second start again at
        // zero.
        EXPECT_EQ(KUSMPTEStringToFrames(text, withSubFrames, EKelvoFrameRate(rate)), frames % 2592000);
    }
    // The empty field is passed over, so the 2 counts as minutes.
    EXPECT_EQ(KUSMPTEStringToFrames("1::2", false, eFrameRate25), 90000 + 2 * 1500);
    EXPECT_EQ(KUSMPTEStringToFrames("", true, eFrameRate25), 0);
    // Dashes hold their places as zeros: 1 * 30 + 2.
    EXPECT_EQ(KUSMPTEStringToFrames("--:--:01:02", false, eFrameRate30), 32);
    // Too many hours stop at the largest int instead of overflowing.
    EXPECT_EQ(KUSMPTEStringToFrames("99999999:0", true, eFrameRate30), INT32_MAX);
}

TEST(TimeCode, DroppedLabelsAreNeverUsed) {
    for (int frames = 0, last = -1; frames < 40000; ++frames) {
        const int label = KUUnDropFrames(frames);
        ASSERT_GT(label, last);
        ASSERT_EQ(KUDropFrames(label), frames);
        // Frames 0 and 1 of a minute have no label, except in every tenth minute: 1800 becomes
        // 1802, but 17982 becomes 18000.
        ASSERT_FALSE(label % 1800 < 2 && label % 18000 >= 1800) << label;
        last = label;
    }
}

TEST(TimeCode, SubFramesOfSamplesAndMilliseconds) {
    EXPECT_FLOAT_EQ(KUFrameRateToFloat(eFrameRate2997Drop), 29.97003f);
    EXPECT_EQ(KUSamplesToSubFrames(48000, 25, 48000), 2500);
    EXPECT_EQ(KUSamplesToSubFrames(10, 24, 48000), 1); // from half a sub-frame on
    EXPECT_EQ(KUSamplesToSubFrames(10, 24, 0), 0);
    EXPECT_EQ(KUSubFramesToSamples(2500, 25, 48000), 48000);
    EXPECT_EQ(KUSubFramesToSamples(-1, 25, 48000), 0);
    EXPECT_EQ(KUSubFramesToSamples(1, 0, 48000), 0);
    EXPECT_EQ(KUMilisecToSubFrames(1000, 25), 2500);
}

} // namespace
