#include "Params/Scale.h"

#include "Core/Convert.h"
#include "XML/Values.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace kvKelvoV13_1_0_186 {

namespace {

/// Rounds what follows the point; whole numbers stay.
double RoundFraction(double value, const sSCALE_INFO& scale) {
    const double whole = std::floor(value);
    return whole + std::floor((value - whole) * scale.OverQuantize + 0.5) * scale.Quantize;
}

double RoundWhole(double value, const sSCALE_INFO& scale) {
    return std::floor(value * scale.OverQuantize + 0.5) * scale.Quantize;
}

double Linear(double state, const sSCALE_INFO& scale) { return state * scale.b + scale.a; }
double Logarithmic(double state, const sSCALE_INFO& scale) { return scale.a * std::pow(scale.b, state); }

/// The frequency scale has three parts, each exponential: a factor of 10 over a quarter of the states, then
/// 25 over the half, then 4 over the last quarter.
constexpr double kMiddleFactor = 25;
constexpr double kLowPart = 0.715338279036696;   // log 25 of 10
constexpr double kHighPart = 0.4306765580733929; // log 25 of 4
constexpr double kOverLowPart = 0.6989700043360193;
constexpr double kOverHighPart = 1.1609640474436815;
constexpr double kMiddleStart = 200; // Hz
constexpr double kOverMiddleStart = 0.005;

uint64_t CountPoints(const sSCALE_INFO& scale) {
    return std::min(scale.m_dvRealWorld.size(), scale.m_dvState.size());
}

/// Goes from one list to the other at the place of a value that lies before `from[i]`.
double Interpolate(double value, const std::vector<double>& from, const std::vector<double>& to, uint64_t i) {
    if (i == 0 || from[i] == value) return to[i];
    return to[i - 1] + (to[i] - to[i - 1]) * (value - from[i - 1]) / (from[i] - from[i - 1]);
}

double FindPair(double value, const std::vector<double>& from, const std::vector<double>& to) {
    const auto found = std::ranges::find(from, value);
    const auto index = static_cast<uint64_t>(found - from.begin());
    return found != from.end() && index < to.size() ? to[index] : 0;
}

/// The values 0, 1, 2 and so on.
void CountUp(std::vector<double>& values, uint64_t count) {
    values.resize(count);
    std::iota(values.begin(), values.end(), 0.0);
}

void WriteNumber(const char* name, double value, XML::CXMLElement* parent) {
    parent->Add(name, FormatShortest(value).c_str());
}

void WriteList(const char* name, const std::vector<double>& values, XML::CXMLElement* parent) {
    if (!values.empty()) XML::WriteToXML_Float_Vector(values, parent->Add(name));
}

} // namespace

void sSCALE_INFO::SetResolution(double resolution) {
    Quantize = std::isnormal(resolution) ? resolution : 1;
    OverQuantize = 1 / Quantize;
}

double LinearScale(double state, sSCALE_INFO* scale) { return RoundFraction(Linear(state, *scale), *scale); }
double ExtendedResLinearScale(double state, sSCALE_INFO* scale) {
    return RoundWhole(Linear(state, *scale), *scale);
}
double InverseLinearScale(double realWorld, sSCALE_INFO* scale) {
    return scale->b == 0 ? 0 : (realWorld - scale->a) / scale->b;
}

double LogScale(double state, sSCALE_INFO* scale) {
    return RoundFraction(Logarithmic(state, *scale), *scale);
}
double ExtendedResLogScale(double state, sSCALE_INFO* scale) {
    return RoundWhole(Logarithmic(state, *scale), *scale);
}
double InverseLogScale(double realWorld, sSCALE_INFO* scale) {
    if (!(realWorld > 0 && scale->a > 0 && scale->b > 0 && scale->b != 1)) return 0;
    return std::log(realWorld / scale->a) / std::log(scale->b);
}

double FrqScale(double state, sSCALE_INFO* scale) {
    const double place = 2 * (state * 0.001 - 0.25); // from 0 to 1 in the middle part
    const double exponent = std::clamp(place, 0.0, 1.0) + std::min(place, 0.0) * kLowPart * 2 +
                            (std::max(place, 1.0) - 1) * kHighPart * 2;
    return RoundFraction(kMiddleStart * std::pow(kMiddleFactor, exponent), *scale);
}

double InverseFrqScale(double realWorld, sSCALE_INFO*) {
    if (!(realWorld > 0)) return 0;
    const double exponent = std::log(realWorld * kOverMiddleStart) / std::log(kMiddleFactor);
    const double place = std::min(exponent, 0.0) * kOverLowPart + std::clamp(exponent, 0.0, 1.0) +
                         (std::max(exponent, 1.0) - 1) * kOverHighPart;
    return std::clamp((place * 0.5 + 0.25) * 1000, 0.0, 1000.0);
}

double LinearRangesScale(double state, sSCALE_INFO* scale) {
    const uint64_t count = CountPoints(*scale);
    if (count == 0) return 0;
    const std::vector<double>& states = scale->m_dvState;
    const double inside = std::min(states[count - 1], std::max(state, states[0]));
    for (uint64_t i = 0; i < count; ++i)
        if (states[i] >= inside)
            return RoundFraction(Interpolate(inside, states, scale->m_dvRealWorld, i), *scale);
    return 0;
}

double InverseLinearRangesScale(double realWorld, sSCALE_INFO* scale) {
    const uint64_t count = CountPoints(*scale);
    if (count == 0) return 0;
    const std::vector<double>& points = scale->m_dvRealWorld;
    const double first = points[0], last = points[count - 1];
    if (realWorld < std::min(first, last)) return 0;
    if (realWorld > std::max(first, last)) return 1000;
    const auto liesBefore = [&](double point) {
        return last > first ? point < realWorld : point > realWorld;
    };
    uint64_t i = 0;
    while (i < count - 1 && liesBefore(points[i])) ++i;
    return Interpolate(realWorld, points, scale->m_dvState, i);
}

double InverseLinearRangesScaleWithRounding(double realWorld, sSCALE_INFO* scale) {
    return std::floor(InverseLinearRangesScale(realWorld, scale) + 0.5);
}

double ToggleScale(double state, sSCALE_INFO* scale) {
    const double count = std::trunc(scale->a);
    if (count == 0 || !std::isfinite(state)) return 0;
    return std::fmod(std::trunc(state), count) + 0.0; // never -0
}
double InverseToggleScale(double realWorld, sSCALE_INFO*) { return realWorld; }

double ToggleRangesScale(double state, sSCALE_INFO* scale) {
    const std::vector<double>& points = scale->m_dvRealWorld;
    if (points.empty() || !(std::abs(state) < 0x1p63)) return 0;
    return points[static_cast<uint64_t>(static_cast<int64_t>(state)) % points.size()];
}

double InverseToggleRangesScale(double realWorld, sSCALE_INFO* scale) {
    const std::vector<double>& points = scale->m_dvRealWorld;
    if (points.empty()) return 0;
    const uint64_t last = points.size() - 1;
    if (realWorld >= points[last]) return static_cast<double>(last);
    for (uint64_t i = 0; i < last; ++i) {
        if (!(points[i + 1] > realWorld)) continue;
        const bool nearer = (points[i + 1] - points[i]) * 0.5 > realWorld - points[i];
        return static_cast<double>(nearer ? i : i + 1);
    }
    return 0;
}

double ToggleMapScale(double state, sSCALE_INFO* scale) {
    return FindPair(state, scale->m_dvState, scale->m_dvRealWorld);
}
double InverseToggleMapScale(double realWorld, sSCALE_INFO* scale) {
    return FindPair(realWorld, scale->m_dvRealWorld, scale->m_dvState);
}

double DummyScale(double state, sSCALE_INFO*) { return state; }
double InverseDummyScale(double realWorld, sSCALE_INFO*) { return realWorld; }

const KSPointScale* FindPointScale(std::string_view scaleType) {
    static constexpr KSPointScale kinds[] = {
        {"linearRanges", LinearRangesScale, InverseLinearRangesScale, false, true},
        {"linearRangesWithRounding", LinearRangesScale, InverseLinearRangesScaleWithRounding, false, true},
        {"toggleRanges", ToggleRangesScale, InverseToggleRangesScale, true, false},
        {"toggleMap", ToggleMapScale, InverseToggleMapScale, true, true},
    };
    const auto found = std::ranges::find(kinds, scaleType, &KSPointScale::m_Name);
    return found != std::end(kinds) ? found : nullptr;
}

void MatchMapPoints(std::vector<double>& realWorld, std::vector<double>& states) {
    if (realWorld.size() == states.size()) return;
    if (states.empty()) {
        CountUp(states, realWorld.size());
    } else if (realWorld.empty()) {
        CountUp(realWorld, states.size());
    } else {
        realWorld.clear();
        states.clear();
    }
}

void ReadFromXML_sSCALE_INFO(const XML::CXMLElement* element, sSCALE_INFO& scale) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const std::string_view name = child->m_Name.view();
        if (name == "Minimum") scale.a = KUStod(child->m_Text.c_str());
        if (name == "Maximum") scale.b = KUStod(child->m_Text.c_str());
        if (name == "Var") scale.c = KUStod(child->m_Text.c_str());
        if (name == "Resolution") scale.SetResolution(KUStod(child->m_Text.c_str()));
        if (name == "ScaleType")
            ReadFromXML_ScaleType(child, scale.m_ScaleType, scale.m_dvRealWorld, scale.m_dvState);
    }
    if (scale.m_ScaleType == "toggleMap") MatchMapPoints(scale.m_dvRealWorld, scale.m_dvState);
}

XML::CXMLElement* WriteToXML_sSCALE_INFO(const sSCALE_INFO& scale, XML::CXMLElement* parent) {
    WriteNumber("Minimum", scale.a, parent);
    WriteNumber("Maximum", scale.b, parent);
    if (scale.c != 0) WriteNumber("Var", scale.c, parent);
    WriteNumber("Resolution", scale.Quantize, parent);
    return WriteToXML_ScaleType(scale.m_ScaleType, scale.m_dvRealWorld, scale.m_dvState, parent);
}

void ReadFromXML_ScaleType(const XML::CXMLElement* element, KCFixedStringBase& scaleType,
                           std::vector<double>& realWorld, std::vector<double>& states) {
    if (!element->GetAttrib("Type", scaleType)) {
        scaleType = element->m_Text.c_str();
        return;
    }
    const KSPointScale* kind = FindPointScale(scaleType.view());
    if (!kind) return;
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const bool isRealWorld = child->m_Name == "RealWorld" || child->m_Name == "RealWorldExact";
        if (!isRealWorld && !(kind->m_HasStates && child->m_Name == "State")) continue;
        std::vector<double>& points = isRealWorld ? realWorld : states;
        points.clear();
        XML::ReadFromXML_Float_Vector(child, points);
    }
}

XML::CXMLElement* WriteToXML_ScaleType(const KCFixedStringBase& scaleType,
                                       const std::vector<double>& realWorld,
                                       const std::vector<double>& states, XML::CXMLElement* parent) {
    auto* element = new XML::CXMLElement("ScaleType");
    parent->push_back(element);
    if (!FindPointScale(scaleType.view())) {
        element->m_Text = scaleType.c_str();
        return parent;
    }
    element->AddAttrib("Type", scaleType.c_str());
    WriteList("State", states, element);
    WriteList("RealWorld", realWorld, element);
    return parent;
}

} // namespace kvKelvoV13_1_0_186
