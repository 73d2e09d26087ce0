/*
 * Checks a single parameter: the conversion between states and real-world values, its defaults,
 * ranges and texts, and what copies of it keep. A scale has to be set first, because it decides
 * the type, the number of states and the rounding that later calls rely on. State and real-world
 * value are stored per setup, while the text shown is one for the parameter, written by a
 * replaceable display function.
 */
#include "Params/ParamBase.h"

#include "Params/DisplayFunctions.h"
#include "support/AllocationCount.h"

#include <gmock/gmock.h>

#include <climits>
#include <cmath>
#include <optional>

using testing::DoubleNear;

namespace {

// The scale functions are left null, so a kind that isn't known by name, such as "own", has no
// conversion of its own.
void SetScale(KCParam_Base& param, const char* kind, double min, double max, double resolution,
              int numStates = 1001, std::vector<double> states = {}, std::vector<double> realWorld = {}) {
    param.SetScale(min, max, resolution, numStates, 0, KCFixedString<63>(kind), nullptr, nullptr, states,
                   realWorld);
}

KCParam_Base Linear(double min, double max, double resolution) {
    KCParam_Base param;
    param.SetScaleLin(min, max, resolution);
    return param;
}

// The text starts as "before", so a function that leaves it alone can be told from one that
// empties it.
KCFixedString<127> Shown(const KCParam_Base& param, double state) {
    KCFixedString<127> text("before");
    param.TranslateValueString(state, text);
    return text;
}

} // namespace

TEST(ParamBase, ScalesConvertBothWays) {
    KCParam_Base param = Linear(-10, 10, 0.5);
    // State 500 is the middle of 0 to 1000, and the middle of -10 to 10 is 0.
    EXPECT_EQ(param.StateToRealWorld(500), 0);
    EXPECT_EQ(param.StateToRealWorld(1000), 10);
    EXPECT_EQ(param.RealWorldToState(0), 500);
    // State 333 is 33.3, which the resolution of 5 rounds to 35.
    EXPECT_EQ(Linear(0, 100, 5).StateToRealWorld(333), 35);
    param.SetScaleLog(20, 20000, 1);
    // Halfway on a logarithmic scale is 20 * sqrt(1000) = 632.46, rounded to 632. The way back
    // isn't rounded: 2000 is 20 * 1000^(2/3), so its state is 666.67.
    EXPECT_EQ(param.StateToRealWorld(500), 632);
    EXPECT_THAT(param.RealWorldToState(2000), DoubleNear(2000 / 3.0, 1e-9));
    EXPECT_EQ(param.GetType(), eParamTypeContinuous);

    // After this both conversions give 0 until a new scale is set.
    param.ResetMembers();
    EXPECT_EQ(param.GetType(), eParamTypeNotSet);
    EXPECT_EQ(param.GetNumStates(), 1001);
    EXPECT_EQ(param.StateToRealWorld(500), 0);
    EXPECT_EQ(param.RealWorldToState(500), 0);
    EXPECT_EQ(param.GetScaleType(), "logarithmic"); // texts stay
}

TEST(ParamBase, TheKindDecidesStatesAndStep) {
    // For continuous scales the step is 1000 / (numStates - 1), so 101 states give 10. With one
    // state, or a negative count, that formula would divide by zero or overflow, and the step is
    // 1000.
    const struct {
        const char* kind;
        double resolution;
        int numStates;
        EParamType type;
        int expectedStates;
        double step, atFive;
    } cases[] = {
        {"linear", 1, 101, eParamTypeContinuous, 101, 10, 1},
        {"toggle", 3, 1001, eParamTypeDiscrete, 3, 1, 2},
        {"toggle", 2.5, 1001, eParamTypeNotSet, 1001, 1, 0},
        {"toggle", 40000, 1001, eParamTypeNotSet, 1001, 1, 0},
        {"toggle", 0, 1001, eParamTypeDiscrete, 0, 1, 0},
        {"toggleRanges", 9, 1001, eParamTypeDiscrete, 3, 1, 30},
        {"toggleMap", 9, 1001, eParamTypeDiscrete, 3, 1, 20},
        {"linearRanges", 1, 11, eParamTypeNotSet, 11, 100, 20},
        {"STDFreq", 0, 1, eParamTypeNotSet, 1, 1000, 21},
        {"linear", 0, 1, eParamTypeContinuous, 1, 1000, 1},
        {"linear", INFINITY, INT_MIN, eParamTypeContinuous, INT_MIN, 1000, 1},
        {"own", 0, 1001, eParamTypeNotSet, 1001, 1, 5},
    };
    for (const auto& c : cases) {
        KCParam_Base param;
        // A toggle takes its number of states from the resolution; 2.5 and 40000 are refused,
        // which leaves the type unset and the conversion at 0. toggleRanges and toggleMap ignore
        // the resolution and count the real-world list, here three. State 5 is past the end of
        // toggleRanges and gives its last value, 30, while toggleMap and linearRanges look it up
        // among the states and give 20.
        SetScale(param, c.kind, 0, 200, c.resolution, c.numStates, {0, 5, 10}, {10, 20, 30});
        EXPECT_EQ(param.GetType(), c.type) << c.kind;
        EXPECT_EQ(param.GetNumStates(), c.expectedStates) << c.kind;
        EXPECT_EQ(param.GetStateStep(), c.step) << c.kind;
        EXPECT_EQ(param.StateToRealWorld(5), c.atFive) << c.kind;
        EXPECT_EQ(param.GetScaleType(), c.kind);
    }
}

TEST(ParamBase, AScaleGivesBackWhatItWasMadeOf) {
    const std::vector<double> states{0, 500, 1000}, realWorld{10, 20, 30};
    const struct {
        const char* kind;
        double min, max, resolution, expectedMin, expectedMax, expectedResolution;
        bool hasStates, hasRealWorld;
    } cases[] = {{"linear", -10, 10, 0.5, -10, 10, 0.5, false, false},
                 {"logarithmic", 20, 20000, 1, 20, 20000, 1, false, false},
                 {"toggle", 7, 8, 3, 0, 2, 3, false, false},
                 {"linearRanges", 7, 8, 0.5, -1, -1, 0.5, true, true},
                 {"toggleRanges", 7, 8, 1, 0, 2, 3, false, true},
                 {"toggleMap", 7, 8, 1, 0, 2, 3, true, true},
                 {"own", 7, 8, 0.5, 7, 8, 0.5, false, false}};
    for (const auto& c : cases) {
        KCParam_Base param;
        SetScale(param, c.kind, c.min, c.max, c.resolution, 1001, states, realWorld);
        // These -1s show what GetScale leaves untouched: for linearRanges minimum and maximum keep
        // them, since the two lists define the range. Toggles give back 0 to count - 1, not the 7
        // and 8 passed in.
        double min = -1, max = -1, resolution = -1, var = -1;
        int numStates = -1;
        KCFixedString<63> kind;
        KTScaleFunc scale = nullptr, inverse = nullptr;
        std::vector<double> outStates, outRealWorld;
        param.GetScale(min, max, resolution, numStates, var, kind, scale, inverse, outStates, outRealWorld);
        EXPECT_EQ(kind, c.kind);
        EXPECT_THAT(min, DoubleNear(c.expectedMin, 1e-6)) << c.kind;
        EXPECT_THAT(max, DoubleNear(c.expectedMax, 1e-6)) << c.kind;
        EXPECT_EQ(resolution, c.expectedResolution) << c.kind;
        EXPECT_EQ(numStates, param.GetNumStates()) << c.kind;
        EXPECT_EQ(outStates, c.hasStates ? states : std::vector<double>()) << c.kind;
        EXPECT_EQ(outRealWorld, c.hasRealWorld ? realWorld : std::vector<double>()) << c.kind;
    }
}

TEST(ParamBase, DefaultsComeInFourUnits) {
    // "double" is a fraction of the range, so 0.25 is state 250, and 7 is limited to 1. States are
    // limited to 0 to 1000. A real-world 12.34 is rounded to the resolution of 0.1 and becomes
    // 12.3, state 123.
    const struct {
        const char* kind;
        double value, state, realWorld;
    } cases[] = {
        {"double", 0.25, 250, 25},           {"double", 7, 1000, 100},  {"state", -5, 0, 0},
        {"state", 2000, 1000, 100},          {"state", 333, 333, 33.3}, {"RealWorld", 12.34, 123, 12.3},
        {"RealWorldExact", 12.34, 123, 12.3}};
    for (const auto& c : cases) {
        KCParam_Base param = Linear(0, 100, 0.1);
        // The unknown reset kind "other" is replaced by the kind of the initial value, and the
        // reset value 1 gives way to the initial value too.
        KCFixedString<15> resetKind("other"), kind(c.kind);
        EXPECT_EQ(param.SetScaleDefaults(1, resetKind, c.value, kind), 0);
        EXPECT_EQ(resetKind, c.kind);
        for (const EPluginSetup setup : {eSetupA, eSetupB}) {
            EXPECT_THAT(param.dState[setup], DoubleNear(c.state, 1e-9)) << c.kind << c.value;
            EXPECT_THAT(param.dRealWorld[setup], DoubleNear(c.realWorld, 1e-9)) << c.kind << c.value;
        }
        EXPECT_EQ(param.dResetState, param.dInitialState);
        EXPECT_EQ(param.dResetRealWorld, param.dInitialRealWorld);
    }
}

TEST(ParamBase, AnEnteredValueStaysFinerThanTheResolution) {
    KCParam_Base param = Linear(0, 100, 0.1);
    param.SetRealWorldAndUpdate(12.34, eSetupA);
    EXPECT_EQ(param.ToUpdate, 3);
    // The state belonging to 12.34 would convert to 12.3. As long as the state brings no other
    // real-world value, the finer one entered is kept; state 200 is a real change and replaces it
    // with 20.
    EXPECT_FALSE(param.DoesNewStateChangeRealWorld(eSetupA, param.dState[eSetupA]));
    EXPECT_EQ(param.UpdateRealWorldFromState(eSetupA), 12.34);
    EXPECT_TRUE(param.DoesNewStateChangeRealWorld(eSetupA, 200));
    param.SetStateAndUpdate(200, eSetupA);
    EXPECT_EQ(param.dRealWorld[eSetupA], 20);
    // Only the setup that was named changes; B follows when it is copied.
    EXPECT_EQ(param.dRealWorld[eSetupB], 0);
    param.CopySetup(eSetupA, eSetupB);
    EXPECT_EQ(param.dState[eSetupB], 200);
}

TEST(ParamBase, RangesAreKept) {
    KCParam_Base param = Linear(-10, 10, 0.1);
    // A tiny overshoot from rounding passes: 5e-7 above the maximum is accepted, 1e-5 is not.
    EXPECT_TRUE(param.ValidateRealWorld(10.0000005));
    EXPECT_FALSE(param.ValidateRealWorld(10.00001));
    EXPECT_FALSE(param.ValidateRealWorld(std::numeric_limits<double>::quiet_NaN()));
    double value = 25;
    param.LimitRealWorld(value);
    EXPECT_EQ(value, 10);
    // The range may run downwards, with the minimum above the maximum.
    EXPECT_TRUE(Linear(10, -10, 0.1).ValidateRealWorld(-10));

    EXPECT_EQ(param.SanityTests(), 0);
    // The flag turns positive entries negative, so it only fits a range without positive values:
    // -10 to 10 and a toggle's 0 to 1 fail, -60 to 0 passes.
    const auto flags = TBitVector<unsigned int>().Set(eParamFlagPositiveTextEntryToNegative);
    param.SetFlags(flags);
    EXPECT_EQ(param.SanityTests(), -1);
    param.SetScaleLin(-60, 0, 0.1);
    EXPECT_EQ(param.SanityTests(), 0);
    param.SetScaleToggle(2);
    EXPECT_EQ(param.SanityTests(), -1);
    EXPECT_TRUE(param.ValidateRealWorld(1));
    EXPECT_FALSE(param.ValidateRealWorld(2));
}

TEST(ParamBase, ADisplayFunctionWritesTheText) {
    KCParam_Base param = Linear(0, 100, 1);
    param.SetDisplayFunc([](double state, double realWorld, KCFixedStringBase& text) {
        text << static_cast<int>(state) << ':' << static_cast<int>(realWorld);
    });
    param.SetStateAndUpdate(500, eSetupB);
    param.UpdateValueString(eSetupB);
    // The function appends, so a second update would give "500:50500:50" if the text weren't
    // emptied first.
    param.UpdateValueString(eSetupB);
    EXPECT_EQ(param.GetStringValue(), "500:50");
    // With this flag the old text is handed to the function instead of an empty one, so "0:0" from
    // setup A is added to "500:50".
    param.SetFlags(TBitVector<unsigned int>().Set(eParamFlagDisplayTheSame));
    param.UpdateValueString(eSetupA);
    EXPECT_EQ(param.GetStringValue(), "500:500:0");
    std::string meanwhile; // what another thread would read
    param.SetDisplayFunc([&](double, double, KCFixedStringBase& text) {
        text = "half";
        // In the middle of the function the parameter must still show its old text, so the new one
        // is built apart and put in place when finished.
        meanwhile = param.GetStringValue().c_str();
    });
    param.UpdateValueString(eSetupA);
    EXPECT_EQ(meanwhile, "500:500:0");
    param.SetDisplayFunc(nullptr);
    EXPECT_EQ(Shown(param, 500), "");
}

TEST(ParamBase, ChangingAValueAllocatesNothing) {
    KCParam_Base param;
    param.SetDisplayFunc([](double, double realWorld, KCFixedStringBase& text) { text << realWorld; });
    for (const char* kind : {"linear", "logarithmic", "STDFreq", "linearRanges", "toggleMap"}) {
        SetScale(param, kind, 1, 100, 0.1, 1001, {0, 500, 1000}, {1, 10, 100});
        // Counting starts after the scale is set, since its lists may allocate; only changing the
        // value and its text must not.
        const int before = allocationCount;
        param.SetStateAndUpdate(500, eSetupA);
        param.UpdateValueString(eSetupA);
        param.SetRealWorldAndUpdate(10, eSetupA);
        EXPECT_EQ(allocationCount, before) << kind;
    }
}

TEST(ParamBase, CopiesShowTheirOwnTextsAfterTheSourceIsGone) {
    std::optional<KCParam_Base> source(std::in_place);
    source->SetScaleToggle(3);
    source->m_svDisplayNames = {"Low", "Mid", "High"};
    // The display function is given a pointer to its own parameter, so a plain copy would go on
    // pointing at the source, which is destroyed below.
    source->SetDisplayFunc(DisplayRealWorldString(&*source));
    EXPECT_EQ(Shown(*source, 2), "High");

    const KCParam_Base copy = *source;
    // The list of names isn't copied, yet the copy still shows "Mid", so its texts come with the
    // display function. The same has to hold for a copy of the copy.
    EXPECT_TRUE(copy.m_svDisplayNames.empty());
    KCParam_Base moved = std::move(*source);
    source.reset();
    EXPECT_EQ(Shown(copy, 1), "Mid");
    EXPECT_EQ(Shown(KCParam_Base(copy), 1), "Mid");
    EXPECT_EQ(Shown(moved, 0), "Low");
    // The moved parameter has the names themselves, and a change to them shows at once.
    moved.m_svDisplayNames[0] = "Lowest";
    EXPECT_EQ(Shown(moved, 0), "Lowest");
    KCFixedString<15> text("before");
    const DisplayRealWorldString display(&moved);
    // Three names cover the values 0 to 2, so 3 empties the text, while -0.5 still counts as the
    // first.
    display(0, 3, text);
    EXPECT_EQ(text, "");
    display(0, -0.5, text);
    EXPECT_EQ(text, "Lowest");

    source.emplace();
    source->SetFlags(TBitVector<unsigned int>().Set(eParamFlagDisplayTheSame));
    source->SetValueString("as it was");
    source->SetDisplayFunc(DisplayTheSame(&*source));
    KCParam_Base same = *source;
    source.reset();
    // The function now has to read the text of the copy, as the source is gone; the later "new"
    // proves that it isn't a stored snapshot.
    same.UpdateValueString(eSetupA);
    EXPECT_EQ(same.GetStringValue(), "as it was");
    same.SetValueString("new");
    EXPECT_EQ(Shown(same, 0), "new");
}
