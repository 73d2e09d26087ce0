/*
 * Turns a pointer position around a knob into a fraction of its range, and pulls a parameter state
 * to the nearest scale mark. GetAngle gives radians, Limit brings them into a range that may cross
 * the zero point, and GetFraction maps the result to 0 to 1. GetNearestState works on the state,
 * on the real-world value or on the angle, depending on the mode, but its result is always a
 * state. Descriptions hold degrees; the range keeps them and converts on use, while the marks
 * store radians.
 */
#include "GUI/Controls/KnobScale.h"

#include "Algorithm/Algorithm.h"
#include "Params/Registration.h"
#include "XML/Values.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kFullTurn = 2 * std::numbers::pi;
constexpr double kDegree = std::numbers::pi / 180;
// The place in this list is the value of the mode, as the reader casts it directly, so the order
// must follow the enumeration.
constexpr const char* kModes[] = {"", "realWorldSteps", "statesSteps", "predefined", "arbitraryAngles"};

void ReadAngle(const XML::CXMLElement& element, const char* name, int& angle) {
    // -1 stands for a missing attribute and fails the range test, so the angle keeps its value, as
    // it does for numbers outside 0 to 360.
    int degrees = -1;
    element.GetAttrib(name, degrees);
    if (degrees >= 0 && degrees <= 360) angle = degrees;
}

double WrapDegrees(double degrees) {
    if (degrees >= 0 && degrees <= 360) return degrees;
    // -90 becomes 270 and 450 becomes 90; 360 itself was returned above and does not become 0.
    const double wrapped = std::fmod(degrees, 360);
    return wrapped < 0 ? wrapped + 360 : wrapped;
}

double GetDistance(double a, double b) {
    const double distance = std::abs(a - b);
    // The shorter way round: 350 and 10 degrees are 20 apart, not 340.
    return std::min(distance, std::abs(kFullTurn - distance));
}

} // namespace

// ---- The range ----

double KCKnobRange::GetAngle(const KCPoint2D<short>& fromCenter) {
    // With y growing downwards, the angle runs clockwise from the bottom: left is a quarter turn,
    // top a half, right three quarters. Straight down gives a full turn, not 0.
    return std::atan2(fromCenter.x, -int(fromCenter.y)) + std::numbers::pi;
}

double KCKnobRange::GetStart() const { return m_MinAngle * kDegree; }
double KCKnobRange::GetEnd() const {
    // A maximum not above the minimum lies in the next turn: 300 to 60 ends at 420, and equal
    // angles make a full turn.
    return (m_MaxAngle > m_MinAngle ? m_MaxAngle : m_MaxAngle + 360) * kDegree;
}

double KCKnobRange::Limit(double angle) const {
    const double start = GetStart(), end = GetEnd();
    if (angle >= start) return angle;
    // In a range from 300 to 420 degrees, 30 becomes 390, while 100 lies in the gap and goes to
    // the nearer end, 420. An angle beyond the end may already have been returned above;
    // GetFraction clamps it.
    if (angle + kFullTurn < end) return angle + kFullTurn;
    return std::abs(angle - start) < std::abs(angle - (end - kFullTurn)) ? start : end;
}

double KCKnobRange::GetFraction(double angle) const {
    const double start = GetStart();
    // From 45 to 315 degrees, 112.5 gives 67.5 / 270 = 0.25, or 0.75 counterclockwise.
    const double fraction = std::clamp((angle - start) / (GetEnd() - start), 0.0, 1.0);
    return m_IsCounterClockwise ? 1 - fraction : fraction;
}

void KCKnobRange::ReadFromXML(const XML::CXMLElement& element) {
    ReadAngle(element, "minAngle", m_MinAngle);
    ReadAngle(element, "maxAngle", m_MaxAngle);
    if (element.AttribExists("direction"))
        m_IsCounterClockwise = element.GetAttribString("direction") == "CCW";
}

void KCKnobRange::WriteToXML(XML::CXMLElement& parent) const {
    // The full clockwise range is the default and is not written; of any other range only the
    // attributes that differ are.
    if (m_MinAngle == 0 && m_MaxAngle == 360 && !m_IsCounterClockwise) return;
    XML::CXMLElement* range = parent.Add("AngleRange");
    if (m_MinAngle != 0) range->SetAttrib("minAngle", m_MinAngle);
    if (m_MaxAngle != 360) range->SetAttrib("maxAngle", m_MaxAngle);
    if (m_IsCounterClockwise) range->SetAttrib("direction", "CCW");
}

// ---- The marks ----

size_t KCScaleMarks::GetCount() const {
    // Values and angles belong together in pairs, so a surplus in the longer list is ignored.
    return m_Mode == eArbitraryAngles ? std::min(m_Values.size(), m_Angles.size()) : m_Values.size();
}

double KCScaleMarks::GetNearestState(double state, double angle,
                                     const KCParamRegistrationData& registration) const {
    const bool isStepped = m_Mode == eRealWorldSteps || m_Mode == eStatesSteps;
    // The step is a divisor, so zero, infinity and NaN count as no marks and the state comes back
    // unchanged.
    const bool hasMarks = isStepped ? std::isnormal(m_Step) : GetCount() != 0;
    if (m_Mode == eNoMarks || !hasMarks || !registration.GetParam()) return state;

    // With a step of 0.5, 1.3 becomes round(2.6) * 0.5 = 1.5.
    const auto round = [step = m_Step](double number) { return std::round(number / step) * step; };
    if (m_Mode == eStatesSteps) return round(state);
    const cALGORITHM& alg = *registration.GetAlg();
    const size_t param = registration.GetParamID();
    if (m_Mode == eArbitraryAngles)
        return alg.RealWorldToState(param, AngleToRealWorldScaleMarksValue(angle));
    const double value = alg.StateToRealWorld(param, state);
    return alg.RealWorldToState(param, isStepped ? round(value) : FindClosestScaleMarksValue(value));
}

double KCScaleMarks::FindClosestScaleMarksValue(double value) const {
    if (m_Values.empty()) return value;
    auto closest = m_Values.begin();
    // The walk ends at the first mark that is no nearer, so the values must be in order and
    // without repeats. On a tie the earlier one stays: 5 between 0 and 10 gives 0.
    for (auto next = closest + 1; next != m_Values.end(); closest = next++)
        if (std::abs(*next - value) >= std::abs(*closest - value)) break;
    return *closest;
}

double KCScaleMarks::AngleToRealWorldScaleMarksValue(double angle) const {
    // Limit can return more than a full turn, whereas the stored angles lie within one.
    if (angle >= kFullTurn) angle -= kFullTurn;
    size_t closest = 0;
    for (size_t i = 1; i < GetCount(); ++i)
        if (GetDistance(m_Angles[i], angle) < GetDistance(m_Angles[closest], angle)) closest = i;
    return closest < m_Values.size() ? m_Values[closest] : 0;
}

void KCScaleMarks::ReadFromXML(const XML::CXMLElement& element) {
    const auto mode = std::ranges::find(kModes, element.GetAttribString("scaleType").view());
    // An unknown name, or the empty one of the mode without marks, leaves everything as it was.
    if (mode == std::begin(kModes) || mode == std::end(kModes)) return;
    m_Mode = KEMode(mode - kModes);
    const auto readList = [](const XML::CXMLElement& list, std::vector<double>& numbers) {
        numbers.clear();
        XML::ReadFromXML_Float_Vector(&list, numbers);
    };
    if (m_Mode == eRealWorldSteps || m_Mode == eStatesSteps) m_Step = KUStod(element.m_Text.c_str());
    if (m_Mode == ePredefined) readList(element, m_Values);
    if (m_Mode != eArbitraryAngles) return;
    if (const XML::CXMLElement* values = element.SubElement("RealWorld")) readList(*values, m_Values);
    if (const XML::CXMLElement* angles = element.SubElement("Angle")) {
        readList(*angles, m_Angles);
        // Wrapping before the conversion keeps each angle within one turn, which GetDistance
        // relies on.
        for (double& angle : m_Angles) angle = WrapDegrees(angle) * kDegree;
    }
}

void KCScaleMarks::WriteToXML(XML::CXMLElement& parent) const {
    // No element stands for the mode without marks, as the reader accepts no name for it.
    if (m_Mode == eNoMarks) return;
    const bool isStepped = m_Mode == eRealWorldSteps || m_Mode == eStatesSteps;
    XML::CXMLElement* marks = parent.Add("ScaleMarksScaling");
    marks->SetAttrib("scaleType", kModes[isStepped ? m_Mode : ePredefined]);
    if (isStepped) marks->m_Text = FormatShortest(m_Step);
}
