/*
 * Checks the arithmetic between samples, bars with beats and ticks, and clock time. Tempo,
 * signature and sample rate give the length of a beat, from which bars and ticks follow; positions
 * then go to samples and back and must arrive unchanged. The conversions return 0, or
 * eOutOfRangeNumber where they would divide by zero. A converter made without arguments has 44100
 * samples a second, tempo 120 and 4/4, so its beat is 22050 samples and its bar 88200.
 */
#include "DSP/TimeMeasures.h"

#include "Core/Errors.h"
#include "DSP/MusicInfo.h"

#include <gtest/gtest.h>

namespace {

KSMeasuresDetails Position(double bars, double beats, double ticks = 0) {
    KSMeasuresDetails details;
    details.m_Bars = bars;
    details.m_Beats = beats;
    details.m_Ticks = ticks;
    return details;
}

TEST(TimeMeasures, TempoAndSignatureGiveTheLengths) {
    // A quarter has 960 ticks, so an eighth has 480. In 6/8 at 120 a quarter lasts 24000 samples,
    // an eighth 12000 and the bar six of those, 72000. The third row doubles both the tempo and
    // the value after it, which cancel out. KCMusicInfo takes the 4 of 3/4 before the 3.
    const struct {
        KUTimeMeasuresConverter time;
        double ticksPerBeat, samplesPerBar, samplesPerBeat, samplesPerTick;
    } cases[] = {
        {{}, 960, 88200, 22050, 22.96875},
        {{48000, 120, 1, 6, 8, eNotePlain}, 480, 72000, 12000, 25},
        {{48000, 240, 2, 6, 8, eNotePlain}, 480, 72000, 12000, 25},
        {{48000, KCMusicInfo{1, 60, 4, 3}, eNotePlain}, 960, 144000, 48000, 50},
    };
    for (const auto& [time, ticksPerBeat, samplesPerBar, samplesPerBeat, samplesPerTick] : cases) {
        EXPECT_DOUBLE_EQ(time.GetNumOfTicksInOneBeat(), ticksPerBeat);
        EXPECT_DOUBLE_EQ(time.GetNumOfSamplesInOneBar(), samplesPerBar);
        EXPECT_DOUBLE_EQ(time.GetNumOfSamplesInOneBeat(), samplesPerBeat);
        EXPECT_DOUBLE_EQ(time.GetNumOfSamplesInOneTick(), samplesPerTick);
    }
}

TEST(TimeMeasures, SamplesBecomeBarsAndBeats) {
    // 100000 samples are a bar and 11800 more, or 513.741 ticks; snapping makes a beat of them, as
    // half a beat is 11025. At 170000 the rest rounds to four beats and carries into bar 2. Below
    // one bar the result is a fraction of the bar: 1000 samples are nearest to 1/64, about 1378
    // samples, and two snapped beats become 1/2.
    const struct {
        double samples;
        bool snap;
        double bars, beats, ticks, denominator, position;
    } cases[] = {
        {100000, false, 1, 0, 513.741, 4, 1.13379},
        {100000, true, 1, 1, 0, 4, 1.25},
        {170000, true, 2, 0, 0, 4, 2},
        {66150, false, 0, 3, 0, 4, 0.75},
        {1000, false, 0, 1, 0, 64, 1 / 64.0},
        {60000, false, 0, 11, 0, 16, 11 / 16.0},
        {40000, true, 0, 1, 0, 2, 0.5},
    };
    const KUTimeMeasuresConverter time;
    for (const auto& [samples, snap, bars, beats, ticks, denominator, position] : cases) {
        KSMeasuresDetails details;
        EXPECT_EQ(time.ConvertSamplesToMeasure(samples, details, snap), 0);
        EXPECT_EQ(details.m_Bars, bars) << samples;
        EXPECT_EQ(details.m_Beats, beats) << samples;
        EXPECT_NEAR(details.m_Ticks, ticks, 1e-3) << samples;
        EXPECT_EQ(details.m_BeatDenominator, denominator) << samples;
        EXPECT_NEAR(details.m_Position, position, 1e-5) << samples;
    }
}

TEST(TimeMeasures, EveryBeatComesBackFromItsSamples) {
    for (int tempo = 61; tempo < 200; tempo += 7)
        for (const int numerator : {3, 5, 7}) {
            const KUTimeMeasuresConverter time(44100, tempo, 1, numerator, 4, eNotePlain);
            // Bars start at 1, since anything shorter comes back as a fraction with a denominator
            // of its own.
            for (int bar = 1; bar < 50; ++bar)
                for (int beat = 0; beat < numerator; ++beat) {
                    double samples;
                    KSMeasuresDetails details;
                    time.ConvertMeasuresDetailsToSamples(Position(bar, beat), samples, true);
                    time.ConvertSamplesToMeasure(samples, details, false);
                    // At tempo 61 a beat is about 43377.05 samples. Rounding errors must not turn
                    // it into the beat before with almost 960 ticks.
                    ASSERT_TRUE(details.m_Bars == bar && details.m_Beats == beat && details.m_Ticks == 0)
                        << tempo << " " << bar << " " << beat;
                    // Exactly half a beat later the next beat counts.
                    time.ConvertMeasuresDetailsToSamples(Position(bar, beat, 480), samples, true);
                    time.ConvertSamplesToMeasure(samples, details, true);
                    // Compared as a count of beats, because the last beat of a bar carries into
                    // the next bar.
                    ASSERT_EQ(details.m_Bars * numerator + details.m_Beats, bar * numerator + beat + 1);
                }
        }
}

TEST(TimeMeasures, NoteLengthsCountWithinABar) {
    KUTimeMeasuresConverter time;
    time.SetNoteLengthModifiers(eNoteDotted);
    double samples;
    time.ConvertMeasuresDetailsToSamples(Position(1, 1), samples, true);
    EXPECT_EQ(samples, 88200 + 33075);
    time.ConvertMeasuresDetailsToSamples(Position(1, 3), samples, true); // dotted it would pass the bar
    EXPECT_EQ(samples, 88200 + 66150);
    // Two eighths are 22050 samples, and the dot makes them 33075.
    time.ConvertFragmentTimeMeasuresWithDiffrentGridSeperetor(samples, 2, 8);
    EXPECT_EQ(samples, 33075);

    KSMeasuresDetails eighths = Position(1, 3);
    eighths.m_BeatDenominator = 8;
    eighths.m_NoteLengthMultiplier = 1;
    // With false the position's own denominator and multiplier count, not the converter's dot:
    // three plain eighths of 11025 samples.
    time.ConvertMeasuresDetailsToSamples(eighths, samples, false);
    EXPECT_EQ(samples, 88200 + 33075);
}

TEST(TimeMeasures, ClockTime) {
    const KUTimeMeasuresConverter time;
    KSTimeHMSm clock;
    EXPECT_EQ(time.ConvertSamplesToWSTimeHMSm(100000, clock), 0);
    EXPECT_EQ(clock.m_Seconds, 2);
    // 100000 samples are 2.26757 seconds; what is left of a millisecond is cut off, not rounded up
    // to 268.
    EXPECT_EQ(clock.m_Milliseconds, 267);
    clock.m_Hours = 1;
    clock.m_Minutes = 1;
    double samples;
    time.ConvertSTimeHMSmToSamples(clock, samples);
    EXPECT_DOUBLE_EQ(samples, 3662.267 * 44100);
    time.ConvertSamplesToWSTimeHMSm(samples + 1, clock);
    EXPECT_EQ(clock.m_Hours * 60 + clock.m_Minutes, 61);

    // Because of that cut, a product a hair below the whole millisecond could come back as i - 1.
    for (int i = 0; i < 1000; ++i) {
        clock.m_Milliseconds = i;
        time.ConvertSTimeHMSmToSamples(clock, samples);
        time.ConvertSamplesToWSTimeHMSm(samples, clock);
        ASSERT_EQ(clock.m_Milliseconds, i);
    }
}

TEST(TimeMeasures, NothingIsConvertedWithADivisorOfZero) {
    // Tries six conversions, in the order of the list, and returns how many succeed. The 7 in
    // samples is a mark that has to survive if none does.
    const auto converted = [](const KUTimeMeasuresConverter& time) {
        KSMeasuresDetails details;
        KSTimeHMSm clock;
        double samples = 7;
        const int results[] = {
            time.ConvertSamplesToMeasure(1000, details, false),
            time.ConvertFragmentTimeMeasuresWithDiffrentGridSeperetor(samples, 1, 4),
            time.ConvertSamplesToWSTimeHMSm(1000, clock),
            time.ConvertMeasuresDetailsToSamples(details, samples, true),
            time.ConvertMeasuresDetailsToSamples(details, samples, false),
            time.ConvertSTimeHMSmToSamples(clock, samples),
        };
        int count = 0;
        for (const int result : results) {
            EXPECT_TRUE(result == 0 || result == eOutOfRangeNumber);
            count += result == 0;
        }
        EXPECT_TRUE(count != 0 || samples == 7);
        return count;
    };
    KUTimeMeasuresConverter time;
    time.SetTempo(0);
    EXPECT_EQ(converted(time), 0);
    // After a tempo of 0 the lengths are still those of tempo 120.
    EXPECT_EQ(time.GetNumOfSamplesInOneBar(), 88200);
    EXPECT_EQ(converted({44100, 120, 0, 4, 4, eNotePlain}), 0);
    EXPECT_EQ(converted({44100, 120, 1, 4, 0, eNotePlain}), 0);
    // A numerator of 0 stops two of the six conversions, and a sample rate of 0 stops three.
    EXPECT_EQ(converted({44100, 120, 1, 0, 4, eNotePlain}), 4);
    EXPECT_EQ(converted({0, 120, 1, 4, 4, eNotePlain}), 3);
    EXPECT_EQ(converted({}), 6);

    double samples = 7;
    // Here the converter itself is valid; a count of 0 or a grid of 0 is refused on its own.
    for (const auto& [count, grid] : {std::pair(0, 4), {1, 0}})
        EXPECT_EQ(KUTimeMeasuresConverter().ConvertFragmentTimeMeasuresWithDiffrentGridSeperetor(samples,
                                                                                                 count, grid),
                  eOutOfRangeNumber);
    EXPECT_EQ(samples, 7);
}

} // namespace
