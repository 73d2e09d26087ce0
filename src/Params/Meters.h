#pragma once

// Meters: extensions of display-only parameters whose values come from the process code. The processing side
// sets values, the display and control surfaces take them; both may run at once.

#include "Core/Threads.h"
#include "Params/ParamExtension.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

enum EKelvoMeterType : int {
    eMeterInput = 0,
    eMeterOutput = 1,
    eMeterCompLim_Gain = 2,
    eMeterExpGate_Gain = 3,
    eMeterAnalysis = 4,
    eMeterOther = 5,
};
enum EMeterOrientation : int { eMeterBottomLeft = 0, eMeterTopRight = 1, eMeterCenter = 2 };
/// Who takes a value: each has a hold of its own.
enum EMeterCallerRef : int { eMeterCallerGUI = 0, eMeterCallerControlSurface = 1 };

/// What a host learns about a meter.
struct KelvoMeterInfo {
    int32_t m_Index = -1;
    int32_t m_Type = eMeterOther;
    int32_t m_Orientation = eMeterBottomLeft;
    int32_t m_HasClip = 0;
    int32_t m_DisplayInControlSurface = 0;
    int32_t m_OrderInControlSurface = 0;
    char m_Name[64] = {};
};
static_assert(sizeof(KelvoMeterInfo) == 88);

/// Holds the highest value since it was last taken.
class KELVO_API KCParamExtensionMeter : public KCParamExtension {
public:
    explicit KCParamExtensionMeter(KTResContainerType*& container) : KCParamExtension(container) {}

    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    KCParamExtension* CreateCopy() const override { return new KCParamExtensionMeter(*this); }

    virtual KelvoMeterInfo GetMeterInfo() const;
    virtual void SetValue(double value);
    /// Takes the held value; the GUI gets it smoothed.
    virtual double GetValue(EMeterCallerRef caller);
    virtual double GetStateValue() const { return currentValue; }
    virtual double GetSmoothValueNoReset() const { return smoothValue; }
    /// Drops what is not legal.
    virtual void SetValueFromProcess(double value);
    virtual void SetPeakValue(double value);
    virtual bool IsLegalValue(double value) const;
    /// Moves the value towards the new one; coefficients are per 1/60 s.
    virtual void Smooth(double& value, double riseCoeff, double fallCoeff);

    /// Puts all values to the origin.
    void FinishCreate();
    double GetPeak() const { return peakValue; }
    double GetLastPeakTimeMillis() const { return lastPeakTimeMillis; }
    void ResetPeak();
    void ResetValue() { SetValue(origin); }
    double GetReadResetValue(bool native) const { return native ? readResetValueNative : readResetValueDSP; }
    /// The process code's state is reset after each reading.
    bool DoesResetMeterState() const { return hasReadResetValue; }
    bool HasClippingIndicator() const { return hasClippingIndicator; }
    bool NeedsUpdate() const { return needsUpdate; }
    /// False counts only once the smoothing has settled.
    void SetNeedsUpdate(bool needed);
    EKelvoMeterType GetMeterType() const { return meterType; }
    /// All bits set: the process code has no state for it.
    uint32_t GetStateOffset() const { return statesReadOffset; }
    void SetStatesReadOffset(uint32_t offset) { statesReadOffset = offset; }
    void SetGainMultiplier(double factor) { multiplier = factor; }
    void SetMinRangeValue(double value) { rangeMin = value; }
    void SetAttackTimeMiliSec(double ms);
    void SetReleaseTimeMiliSec(double ms);

protected:
    /// The value that is held when a new one comes.
    virtual double Hold(double held, double value) const;
    bool IsInRange(double value) const;

    EKelvoMeterType meterType = eMeterOther;
    EMeterOrientation orientation = eMeterBottomLeft;
    bool displayInControlSurface = false;
    uint32_t orderInControlSurface = 0;
    bool hasClippingIndicator = false;
    TRelaxed<double> currentValue;
    TRelaxed<double> heldValue[2]; ///< by EMeterCallerRef
    bool hasReadResetValue = false;
    double readResetValueNative = -1.0, readResetValueDSP = 0;
    TRelaxed<bool> needsUpdate = true;
    uint32_t statesReadOffset = ~0u;
    TRelaxed<double> peakValue;
    TRelaxed<double> lastPeakTimeMillis;
    double multiplier = 1.0;
    double rangeMin = 0, rangeMax = 1.0, origin = 0;
    TRelaxed<double> smoothValue;
    double lastSmoothTick = 0; ///< in 1/60 s
    double attackCoeff = 0, releaseCoeff = 0.95;
};

class KELVO_API KCParamExtensionMeterWithClip : public KCParamExtensionMeter {
public:
    explicit KCParamExtensionMeterWithClip(KTResContainerType*& container);

    using KCParamExtensionMeter::ReadFromXML;
    using KCParamExtensionMeter::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    KCParamExtension* CreateCopy() const override { return new KCParamExtensionMeterWithClip(*this); }
    KelvoMeterInfo GetMeterInfo() const override;
    void SetValue(double value) override;
    virtual void CheckForClipping(double value);

    bool GetClip() const { return clipState == 1; }
    /// Also lowers what would clip again at once.
    void ResetClip();
    bool IsValueOverClipLevel(double value) const { return value >= clipLevel; }
    void SetClipLevel(double level) { clipLevel = level; }

protected:
    TRelaxed<int> clipState = 0;
    double clipLevel = 1.0;
};

/// Gain reduction: moves down from its origin and holds the lowest value.
class KELVO_API KCParamExtensionAttenuationMeter : public KCParamExtensionMeter {
public:
    explicit KCParamExtensionAttenuationMeter(KTResContainerType*& container);
    KCParamExtension* CreateCopy() const override { return new KCParamExtensionAttenuationMeter(*this); }
    double GetValue(EMeterCallerRef caller) override;
    void SetPeakValue(double value) override;
    bool IsLegalValue(double value) const override { return IsInRange(value); }

protected:
    double Hold(double held, double value) const override;
};

/// Moves both ways from its origin and holds the furthest value on the side where it is.
class KELVO_API KCParamExtensionBoostAttenMeter : public KCParamExtensionMeter {
public:
    explicit KCParamExtensionBoostAttenMeter(KTResContainerType*& container);
    KCParamExtension* CreateCopy() const override { return new KCParamExtensionBoostAttenMeter(*this); }
    void SetPeakValue(double value) override;
    bool IsLegalValue(double value) const override { return IsInRange(value); }

protected:
    double Hold(double held, double value) const override;
};

} // namespace kvKelvoV13_1_0_186
