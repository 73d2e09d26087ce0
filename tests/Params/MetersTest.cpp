/*
 * Feeds levels into meters built from XML and checks what each reader gets back. Values arrive
 * through SetValue or SetValueFromProcess and are held until a reader fetches them with GetValue,
 * while smoothing depends on the time between reads, which the tests move by hand with a
 * TestClock.
 */
#include "Params/Meters.h"

#include "support/TestClock.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>
#include <limits>

namespace {

KTResContainerType* g_Container = nullptr;

// The description has to be read before FinishCreate, and the meter is handed back by value, ready
// for use.
template <class Meter> Meter Fresh(const char* description = "<ExtensionClass/>") {
    Meter meter(g_Container);
    const XML::CXMLElement element = XMLText::Element(description);
    meter.ReadFromXML(&element);
    meter.FinishCreate();
    return meter;
}

constexpr const char* kOnSurface =
    "<E><Description><DisplayInControlSurface><OrderInControlSurface>2</OrderInControlSurface>"
    "</DisplayInControlSurface></Description></E>";

TEST(Meters, TakeOnlyLegalValues) {
    auto plain = Fresh<KCParamExtensionMeter>("<E><Dsp><Multiplier>2</Multiplier></Dsp></E>");
    // Negative, NaN and infinite values are dropped and leave the 0. Legal ones are multiplied by
    // 2 and may pass 1: 1.5 gives 3. The attenuation meter below stops at 1.
    for (const double bad :
         {-0.1, std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()})
        plain.SetValueFromProcess(bad);
    EXPECT_EQ(plain.GetStateValue(), 0);
    plain.SetValueFromProcess(0.25);
    EXPECT_EQ(plain.GetStateValue(), 0.5);
    plain.SetValueFromProcess(1.5);
    EXPECT_EQ(plain.GetStateValue(), 3);
    auto attenuation = Fresh<KCParamExtensionAttenuationMeter>();
    attenuation.SetValueFromProcess(1.5);
    EXPECT_EQ(attenuation.GetStateValue(), 1);
}

TEST(Meters, HoldTheFurthestValueForEachReader) {
    auto meter = Fresh<KCParamExtensionMeter>(kOnSurface);
    meter.SetValue(0.8);
    meter.SetValue(0.3);
    // The first read returns the highest value since the last read and lets go of it, so the
    // second sees the latest, 0.3. The peak isn't released by reading.
    EXPECT_EQ(meter.GetValue(eMeterCallerControlSurface), 0.8);
    EXPECT_EQ(meter.GetValue(eMeterCallerControlSurface), 0.3);
    EXPECT_EQ(meter.GetPeak(), 0.8);
    EXPECT_EQ(meter.GetMeterInfo().m_OrderInControlSurface, 2);

    auto both = Fresh<KCParamExtensionBoostAttenMeter>(kOnSurface);
    const struct { double value, held; } steps[] = {{0.6, 0.6}, {-0.2, -0.2}, {-0.5, -0.5}, {-0.1, -0.5}};
    for (const auto& step : steps) {
        both.SetValue(step.value);
        // Reading a copy leaves the hold of the original in place. So -0.1 can't replace -0.5,
        // while -0.2 did replace 0.6 because it lies on the other side of zero.
        EXPECT_EQ(KCParamExtensionBoostAttenMeter(both).GetValue(eMeterCallerControlSurface), step.held);
    }
}

TEST(Meters, MoveSmoothly) {
    TestClock clock;
    auto meter = Fresh<KCParamExtensionMeter>();

    meter.SetValue(1);
    EXPECT_EQ(meter.GetValue(eMeterCallerGUI), 1); // no attack time
    clock.Advance(1000.0 / 60);
    meter.SetValue(0);
    meter.GetValue(eMeterCallerControlSurface);
    double value = 0;
    // One sixtieth of a second after showing 1, a fall towards 0 with factor 0.95 has got to 0.95.
    meter.Smooth(value, 0, 0.95);
    EXPECT_NEAR(value, 0.95, 1e-4);
}

TEST(Meters, ComeBackFromSilence) {
    // Mixing minus infinity with a finite level gives infinity or NaN, so there is nothing to
    // smooth between them. The rise to -6 must therefore be complete after 10 ms, although the
    // attack takes 20.
    constexpr double kSilence = -std::numeric_limits<double>::infinity();
    TestClock clock;
    auto decibels = Fresh<KCParamExtensionMeter>();
    decibels.SetAttackTimeMiliSec(20);
    const auto show = [&](double level) {
        decibels.SetValue(level);
        decibels.GetValue(eMeterCallerGUI); // what was held
        clock.Advance(10);
        return decibels.GetValue(eMeterCallerGUI);
    };
    show(-3);
    EXPECT_EQ(show(kSilence), kSilence);
    EXPECT_EQ(show(-6), -6);
}

TEST(Meters, ClipUntilTheyAreReset) {
    auto meter = Fresh<KCParamExtensionMeterWithClip>("<E><Clip><ClipLevel>1</ClipLevel></Clip></E>");
    meter.SetValue(1.2);
    meter.SetValue(0.5);
    EXPECT_TRUE(meter.GetClip());
    meter.SetValue(1.2);
    // The reset also takes the state from 1.2 to 0.999, just under the clip level of 1. HasClip
    // stays 1, since it says that the meter can clip, not that it does.
    meter.ResetClip();
    EXPECT_FALSE(meter.GetClip());
    EXPECT_EQ(meter.GetStateValue(), 0.999);
    EXPECT_EQ(meter.GetMeterInfo().m_HasClip, 1);
}

} // namespace
