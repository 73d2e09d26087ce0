/*
 * Keeps the readings of a meter between the process that sends values and the callers that fetch
 * them. SetValueFromProcess filters and scales a value, and SetValue stores it, updates the peak
 * and holds the extreme for each caller until GetValue fetches it. For the GUI the fetched value
 * is also smoothed over time. The variants add a latched clip state or change what counts as
 * extreme: the lowest value for attenuation, the farthest from origin for a meter that goes both
 * ways. Settings are read from XML, and FinishCreate then puts the readings at origin.
 */
#include "Params/Meters.h"

#include "Core/Convert.h"
#include "Core/Microseconds.h"
#include "DSP/Conversions.h"
#include "XML/Element.h"

#include <algorithm>
#include <cmath>

namespace kvKelvoV13_1_0_186 {

namespace {

using XML::CXMLElement;

// The unit of time for smoothing: coefficients say how much of the old value is left after one
// tick, and Smooth measures elapsed time in the same ticks.
constexpr double kTicksPerSecond = 60;
// The position of a name is its enum value when read and written, so the order here must match the
// enums.
constexpr const char* kOrientations[] = {"BottomLeft", "TopRight", "Center"};
constexpr const char* kTypes[] = {"Input", "Output", "CompLim_Gain", "ExpGate_Gain", "Analysis", "Other"};

double Number(const CXMLElement& element) { return TextToNumber<double>(element.m_Text); }

template <class Enum, size_t N>
void ReadName(const CXMLElement& element, const char* const (&names)[N], Enum& value) {
    const auto name = std::ranges::find(names, std::string_view(element.m_Text));
    // A name that isn't in the list leaves the value as it was.
    if (name != std::end(names)) value = Enum(name - names);
}
template <size_t N>
void WriteName(CXMLElement* parent, const char* tag, const char* const (&names)[N], int value) {
    // A value outside the list writes no element, so reading the result back keeps the default.
    if (value >= 0 && value < int(N)) parent->Add(tag, names[value]);
}
CXMLElement* AddNumber(CXMLElement* parent, const char* tag, double value) {
    return parent->Add(tag, value, std::fixed);
}

} // namespace

// Looks two levels deep, at the section and then at the setting within it. A setting that is
// missing keeps the value it had before, such as one from the constructor.
void KCParamExtensionMeter::ReadFromXML(const CXMLElement* element) {
    for (const CXMLElement* part : element->m_SubElements) {
        for (const CXMLElement* child : part->m_SubElements) {
            const std::string_view name = child->m_Name.view();
            if (part->m_Name == "Description") {
                if (name == "Orientation") ReadName(*child, kOrientations, orientation);
                if (name == "MeterType") ReadName(*child, kTypes, meterType);
                if (name == "DisplayInControlSurface") {
                    // The element's mere presence switches this on, and the order inside it may be
                    // left out.
                    displayInControlSurface = true;
                    if (const CXMLElement* order = child->SubElement("OrderInControlSurface"))
                        orderInControlSurface = TextToNumber<unsigned>(order->m_Text);
                }
            } else if (part->m_Name == "Dsp") {
                if (name == "StateOffset") statesReadOffset = TextToNumber<unsigned>(child->m_Text);
                if (name == "Multiplier") multiplier = Number(*child);
                KCFixedString<15> type;
                if (name == "ReadResetVal" && child->GetAttrib("Type", type)) {
                    hasReadResetValue = true;
                    if (type == "Native") readResetValueNative = Number(*child);
                    if (type == "DSP") readResetValueDSP = Number(*child);
                }
            } else if (part->m_Name == "Range") {
                if (name == "Min") rangeMin = Number(*child);
                if (name == "Max") rangeMax = Number(*child);
                if (name == "Origin") origin = Number(*child);
            } else if (part->m_Name == "Smoothing") {
                if (name == "AttackTimeCoeff") attackCoeff = Number(*child);
                if (name == "ReleaseTimeCoeff") releaseCoeff = Number(*child);
                // Fills the same field as AttackTimeCoeff. If both are given, the later one in the
                // document wins, and the same goes for release.
                if (name == "AttackTimeMilisec") SetAttackTimeMiliSec(Number(*child));
                if (name == "ReleaseTimeMilisec") SetReleaseTimeMiliSec(Number(*child));
            }
        }
    }
}

CXMLElement* KCParamExtensionMeter::WriteToXML(CXMLElement* element) const {
    element->AddAttrib("Type", "Meter");
    CXMLElement* description = element->Add("Description");
    WriteName(description, "Orientation", kOrientations, orientation);
    WriteName(description, "MeterType", kTypes, meterType);
    if (displayInControlSurface)
        description->Add("DisplayInControlSurface")
            ->Add("OrderInControlSurface", orderInControlSurface, std::dec);
    // Smoothing goes out as coefficients, even where it was read in milliseconds.
    CXMLElement* smoothing = element->Add("Smoothing");
    AddNumber(smoothing, "AttackTimeCoeff", attackCoeff);
    AddNumber(smoothing, "ReleaseTimeCoeff", releaseCoeff);
    CXMLElement* range = element->Add("Range");
    AddNumber(range, "Min", rangeMin);
    AddNumber(range, "Max", rangeMax);
    AddNumber(range, "Origin", origin);
    CXMLElement* dsp = element->Add("Dsp");
    AddNumber(dsp, "ReadResetVal", readResetValueNative)->AddAttrib("Type", "Native");
    AddNumber(dsp, "ReadResetVal", readResetValueDSP)->AddAttrib("Type", "DSP");
    AddNumber(dsp, "Multiplier", multiplier);
    return element;
}

KelvoMeterInfo KCParamExtensionMeter::GetMeterInfo() const {
    KelvoMeterInfo info;
    info.m_Type = meterType;
    info.m_Orientation = orientation;
    info.m_DisplayInControlSurface = displayInControlSurface;
    info.m_OrderInControlSurface = int32_t(orderInControlSurface);
    return info;
}

// Has to come after the settings are read, since origin may come from them.
void KCParamExtensionMeter::FinishCreate() {
    heldValue[eMeterCallerGUI] = heldValue[eMeterCallerControlSurface] = origin;
    smoothValue = currentValue = peakValue = origin;
}

void KCParamExtensionMeter::SetAttackTimeMiliSec(double ms) {
    attackCoeff = msToDspCoef(ms, kTicksPerSecond);
}
void KCParamExtensionMeter::SetReleaseTimeMiliSec(double ms) {
    releaseCoeff = msToDspCoef(ms, kTicksPerSecond);
}

bool KCParamExtensionMeter::IsLegalValue(double value) const {
    // There is deliberately no upper limit in this test, so values above rangeMax get through. NaN
    // and the infinities don't.
    return std::isfinite(value) && value >= rangeMin;
}

bool KCParamExtensionMeter::IsInRange(double value) const {
    // Lets values just past the ends count as inside: with a range of 0 to 1, 1.000005 still
    // passes.
    constexpr double slack = 1e-5f;
    return std::isfinite(value) && value >= rangeMin - slack && value <= rangeMax + slack;
}

void KCParamExtensionMeter::SetValueFromProcess(double value) {
    // The test applies to the value before scaling, so rangeMin is in the units of the process. An
    // illegal value leaves the meter as it was.
    if (IsLegalValue(value)) SetValue(value * multiplier);
}

double KCParamExtensionMeter::Hold(double held, double value) const { return std::max(value, held); }

void KCParamExtensionMeter::SetValue(double value) {
    // Has to be compared before currentValue is overwritten. The flag is only ever raised here,
    // and SetNeedsUpdate can lower it.
    if (value != currentValue) needsUpdate = true;
    currentValue = value;
    SetPeakValue(value);
    // Each caller has its own held value, so that one fetching its reading doesn't take a short
    // peak away from the other.
    heldValue[eMeterCallerGUI] = Hold(heldValue[eMeterCallerGUI], value);
    if (displayInControlSurface)
        heldValue[eMeterCallerControlSurface] = Hold(heldValue[eMeterCallerControlSurface], value);
}

void KCParamExtensionMeter::SetPeakValue(double value) {
    // Written as a negation so that NaN, which compares false with everything, is turned away as
    // well.
    if (!(value > peakValue)) return;
    peakValue = value;
    lastPeakTimeMillis = UMicroseconds().MilliSeconds();
}

void KCParamExtensionMeter::ResetPeak() {
    // The held values stay, so a reading not yet fetched isn't lost.
    peakValue = origin;
    needsUpdate = true;
}

double KCParamExtensionMeter::GetValue(EMeterCallerRef caller) {
    double value = heldValue[caller];
    // Holding starts again from the present value, not from origin, so a steady signal doesn't
    // drop between two fetches. After 0.2, 0.9 and 0.4 the caller is given 0.9, and 0.4 the next
    // time if nothing else arrives, before any smoothing.
    heldValue[caller] = currentValue;
    if (caller == eMeterCallerGUI) Smooth(value, attackCoeff, releaseCoeff);
    return value;
}

void KCParamExtensionMeter::Smooth(double& value, double riseCoeff, double fallCoeff) {
    const double previous = smoothValue;
    const double distance = std::abs(value - previous);
    // Jumps straight to the target when the rest of the way is tiny, which also lets the smoothing
    // come to an end. An infinite distance would yield no usable number below.
    if (distance <= 0.0001 || !std::isfinite(distance)) { // such as a way from minus infinity dB
        smoothValue = value;
        return;
    }
    const double tick = UMicroseconds().Seconds() * kTicksPerSecond;
    const double elapsed = tick - lastSmoothTick;
    lastSmoothTick = tick;
    // Raising the coefficient to the elapsed ticks makes the speed independent of how often the
    // GUI asks. With 0.9, a fall from 1 to 0 stands at 0.81 after two ticks. For no elapsed time
    // half a tick is taken, as a power of 0 would give 1 and hold the old value.
    const double kept = std::pow(previous > value ? fallCoeff : riseCoeff, elapsed == 0 ? 0.5 : elapsed);
    // A coefficient of 0 keeps nothing, and the value goes to its target at once.
    if (kept > 0) value += (previous - value) * kept;
    smoothValue = value;
}

void KCParamExtensionMeter::SetNeedsUpdate(bool needed) {
    // A request to clear the flag is ignored until the smoothed value has caught up with the held
    // one. Otherwise drawing could stop while the meter is still on its way.
    if (needed || smoothValue == heldValue[eMeterCallerGUI]) needsUpdate = needed;
}

// ---- With a clip indicator ----

KCParamExtensionMeterWithClip::KCParamExtensionMeterWithClip(KTResContainerType*& container)
    : KCParamExtensionMeter(container) {
    hasClippingIndicator = true;
}

void KCParamExtensionMeterWithClip::ReadFromXML(const CXMLElement* element) {
    KCParamExtensionMeter::ReadFromXML(element);
    const CXMLElement* clip = element->SubElement("Clip");
    if (const CXMLElement* level = clip ? clip->SubElement("ClipLevel") : nullptr) clipLevel = Number(*level);
}

CXMLElement* KCParamExtensionMeterWithClip::WriteToXML(CXMLElement* element) const {
    KCParamExtensionMeter::WriteToXML(element);
    // The base class has already written Type as "Meter", which this replaces.
    element->SetAttrib("Type", "MeterWithClip");
    AddNumber(element->Add("Clip"), "ClipLevel", clipLevel);
    return element;
}

KelvoMeterInfo KCParamExtensionMeterWithClip::GetMeterInfo() const {
    KelvoMeterInfo info = KCParamExtensionMeter::GetMeterInfo();
    info.m_HasClip = 1;
    return info;
}

void KCParamExtensionMeterWithClip::SetValue(double value) {
    KCParamExtensionMeter::SetValue(value);
    CheckForClipping(value);
}

void KCParamExtensionMeterWithClip::CheckForClipping(double value) {
    // The clip state is latched: lower values don't clear it, and it takes ResetClip to do so.
    if (GetClip() || !IsValueOverClipLevel(value)) return;
    clipState = 1;
    needsUpdate = true;
}

void KCParamExtensionMeterWithClip::ResetClip() {
    // Just under the level, so that a reading from before the reset no longer counts as clipping:
    // a level of 1.0 gives 0.999.
    const double below = clipLevel * 0.999;
    clipState = 0;
    if (displayInControlSurface)
        for (auto& held : heldValue)
            if (IsValueOverClipLevel(held)) held = below;
    needsUpdate = true;
    // GetValue restarts the held values from currentValue, so an old value over the level would
    // otherwise come back with the next fetch.
    if (IsValueOverClipLevel(currentValue)) currentValue = below;
}

// ---- Attenuation ----

KCParamExtensionAttenuationMeter::KCParamExtensionAttenuationMeter(KTResContainerType*& container)
    : KCParamExtensionMeter(container) {
    orientation = eMeterTopRight;
    readResetValueNative = 2.0;
    readResetValueDSP = 1.0;
    // The meter rests at the top of its range and moves down. A different rangeMax read later
    // doesn't move origin along.
    origin = rangeMax;
    // Smooth then keeps nothing of the old value on the way up, so the meter returns at once
    // unless the settings give a release.
    releaseCoeff = 0;
}

// The strongest attenuation is the lowest value, so the minimum since the last fetch is held.
double KCParamExtensionAttenuationMeter::Hold(double held, double value) const {
    return std::min(value, held);
}

void KCParamExtensionAttenuationMeter::SetPeakValue(double value) {
    peakValue = std::min<double>(peakValue, value);
}

double KCParamExtensionAttenuationMeter::GetValue(EMeterCallerRef caller) {
    double value = heldValue[caller];
    heldValue[caller] = currentValue;
    if (caller == eMeterCallerGUI) Smooth(value, releaseCoeff, attackCoeff); // it falls when it moves
    return value;
}

// ---- Both ways ----

KCParamExtensionBoostAttenMeter::KCParamExtensionBoostAttenMeter(KTResContainerType*& container)
    : KCParamExtensionMeter(container) {
    orientation = eMeterCenter;
    readResetValueNative = 0;
    readResetValueDSP = 1.0;
    peakValue = 1.0;
    // IsLegalValue refuses what lies below rangeMin, so this lets values down to -1 through.
    rangeMin = -1.0;
    releaseCoeff = 0;
}

double KCParamExtensionBoostAttenMeter::Hold(double held, double value) const {
    const bool hasCrossed = (value > origin && held < origin) || (value < origin && held > origin);
    // A value on the other side of origin replaces the held one even if it is nearer. With origin
    // 0, a held 0.5 and a new -0.2 give -0.2, while a held -0.6 stays, being farther out on the
    // same side.
    if (hasCrossed) return value;
    return value > origin ? std::max(value, held) : std::min(value, held);
}

void KCParamExtensionBoostAttenMeter::SetPeakValue(double value) { peakValue = Hold(peakValue, value); }

} // namespace kvKelvoV13_1_0_186
