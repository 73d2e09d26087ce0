/*
 * Fills a name map with the display functions that turn a parameter's value into text. Most
 * entries are ready to use and work from the value alone, while the last two are factories that
 * DisplayFunctionProxy::GetFunction calls with a parameter to get a function bound to it. Number
 * functions append to the text they are given, and word functions replace it.
 */
#include "Params/NamedFunctions.h"

#include "Params/DisplayFunctions.h"

namespace kvKelvoV13_1_0_186 {

namespace {

template <int Decimals> void DisplayFloat(double, double value, KCFixedStringBase& text) {
    text.append_double_with_precision(value, Decimals);
}

/// With a unit behind the number.
KTDisplayFunc DisplayFloatWith(int decimals, const char* unit) {
    // The lambda keeps only the pointer to the unit, so the unit must outlive the map entry, as
    // string literals do.
    return [=](double, double value, KCFixedStringBase& text) {
        text.append_double_with_precision(value, decimals) << unit;
    };
}

/// One of two words; the value decides as a whole number or as a level above 0.
KTDisplayFunc DisplayEither(const char* yes, const char* no, bool (*isYes)(double value)) {
    return [=](double, double value, KCFixedStringBase& text) { text = isYes(value) ? yes : no; };
}

bool IsAboveZero(double value) { return value > 0; }
// Matches truncation towards zero: 0.9 and -0.5 count as 0, but 1 doesn't.
bool IsWholeZero(double value) { return value > -1 && value < 1; }
bool IsWholeOne(double value) { return value >= 1 && value < 2; }

void DisplayVuHold(double, double value, KCFixedStringBase& text) {
    // Exactly -99.9 already shows "-Inf", and so does NaN, since the comparison fails.
    if (value > -99.9)
        text.append_double_with_precision(value, 1);
    else
        text = "-Inf";
}

template <class Bound> KTDisplayFunc Bind(void* param) {
    return Bound(static_cast<const KCParam_Base*>(param));
}

} // namespace

void AddDisplayFunctions(KTDisplayFunctions& map) {
    // Replaces an entry that already has the name, so whoever enters last wins.
    const auto add = [&map](const char* name, KTDisplayFunc function) { map[name] = std::move(function); };
    add("DisplayFloat0", DisplayFloat<0>);
    add("DisplayFloat1", DisplayFloat<1>);
    add("DisplayFloat2", DisplayFloat<2>);
    add("DisplayFloat3", DisplayFloat<3>);
    add("DisplayFloat4", DisplayFloat<4>);
    add("DisplayVuHold", DisplayVuHold);
    add("DisplayOnOff", DisplayEither("On", "Off", IsAboveZero));
    add("DisplayInOut", DisplayEither("In", "Out", IsAboveZero));
    add("DisplayGainWithDB", DisplayFloatWith(1, " dB"));
    add("DisplayFloat0WithHz", DisplayFloatWith(0, " Hz"));
    add("DisplayFloat1WithHz", DisplayFloatWith(1, " Hz"));
    add("DisplayFloat0WithKHz", DisplayFloatWith(0, " KHz"));
    add("DisplayFloat1WithKHz", DisplayFloatWith(1, " KHz"));
    add("DisplayInOutDefaultOut", DisplayEither("Out", "In", IsWholeZero));
    add("DisplayInOutDefaultIn", DisplayEither("In", "Out", IsWholeZero));
    add("DisplayRatioFloat2", DisplayFloatWith(2, ":1"));
    add("DisplayPhaseDefaultPlus", DisplayEither("-", "+", IsWholeOne));
    add("DisplayNothing", DisplayNothing);
    // The explicit Factory type picks the constructor that sets bindsParameter.
    map["DisplayTheSame"] = DisplayFunctionProxy::Factory(Bind<DisplayTheSame>);
    map["DisplayRealWorldString"] = DisplayFunctionProxy::Factory(Bind<DisplayRealWorldString>);
}

} // namespace kvKelvoV13_1_0_186
