#pragma once

#include "Core/BitVector.h"
#include "Params/PluginSetup.h"
#include "Params/Scale.h"

#include <functional>

namespace kvKelvoV13_1_0_186 {

enum EParamType : int {
    eParamTypeNotSet = -1,
    eParamTypeDiscrete = 0,   // states are 0 to the number of states - 1
    eParamTypeContinuous = 1, // states are 0 to kMaxState
};
inline constexpr double kMaxState = 1000;

/// The bits of a parameter's flags.
enum EParamFlag : unsigned {
    eParamFlagNoDisplay = 1,
    eParamFlagDisplayOnlyParam = 2,
    eParamFlagDontUpdateWhileDrag = 3,
    eParamFlagAlwaysUpdate = 4, // also when a change changes nothing
    eParamFlagDontSaveToPreset = 5,
    eParamFlagDontReadFromPreset = 6,
    eParamFlagPositiveTextEntryToNegative = 7,
    eParamFlagDisplayTheSame = 8, // the display function finds the previous text
    eParamFlagConstantDisabled = 9,
    eParamFlagAvoidValidation = 10,
    eParamFlagUnused = 11,
    eParamFlagNotCyclic = 12,        // for discrete parameters, which wrap round by themselves
    eParamFlagCyclicContinuous = 13, // for continuous ones, which don't
    eParamFlagLab = 14,
    eParamFlagNotFromPreset = 15,
    eParamFlagDontRecordUndo = 16,
    eParamFlagLoadFromHostOnly = 17,
    eParamFlagSetupsCommon = 18,
};

/// Writes the text that shows a state and its real-world value.
using KTDisplayFunc = std::function<void(double state, double realWorld, KCFixedStringBase& text)>;

/// The mark of a parameter whose display has to follow: each change sets it, and `DoIdle(kRefreshDisplay)`
/// does it.
inline constexpr short kRefreshDisplay = 3;

/// What resetting a parameter brings back.
struct KSParamValues {
    int bDisabled[2] = {}; // 0 enabled, 1 disabled
    double dState[2] = {};
    double dRealWorld[2] = {};
    double dInitialState = 0, dInitialRealWorld = 0;
    double dResetState = 0, dResetRealWorld = 0;
    EParamType m_Type = eParamTypeNotSet;
    TBitVector<unsigned int> m_Flags;
    sSCALE_INFO m_Scale;
    int ToUpdate = 0; // how urgent the display's refresh is, up to kRefreshDisplay
    KTScaleFunc ScaleFunc = nullptr, InverseScaleFunc = nullptr; // both or none
    int m_nStatesNum = 1001;
    double m_dStateStep = 1;
    bool m_NeedToReset = false;
};

/// The value of a parameter: in each setup a state, which controls, automation and presets move, and the
/// real-world value that the process code and the display use. The scale turns one into the other.
///
/// Only the value's text has a lock. Nothing here allocates while values change.
class KELVO_API KCParam_Base : public KSParamValues {
public:
    static constexpr double kNoMouseAcceleration = -1.0;

    KCParam_Base();
    /// A copy has no display strings of its own, yet shows the texts that its source showed.
    KCParam_Base(const KCParam_Base& other);
    KCParam_Base(KCParam_Base&& other) noexcept;
    KCParam_Base& operator=(const KCParam_Base& other);
    KCParam_Base& operator=(KCParam_Base&& other) noexcept;
    ~KCParam_Base();

    /// Back to a parameter without scale, values and flags. Texts and the display function stay.
    void ResetMembers();

    /// The kind decides which arguments count. A "toggle" takes its number of states from the resolution;
    /// kinds that aren't the library's use the functions given, or leave the value as it is.
    void SetScale(double min, double max, double resolution, int numStates, double var,
                  const KCFixedStringBase& scaleType, KTScaleFunc scale, KTScaleFunc inverse,
                  std::vector<double> statePoints, std::vector<double> realWorldPoints);
    void SetScaleLin(double min, double max, double resolution);
    void SetScaleLog(double min, double max, double resolution);
    void SetScaleToggle(int numStates);
    void SetScaleGeneric(double a, double b, double c, double resolution);
    /// Writes what belongs to the kind and leaves the rest.
    void GetScale(double& min, double& max, double& resolution, int& numStates, double& var,
                  KCFixedStringBase& scaleType, KTScaleFunc& scale, KTScaleFunc& inverse,
                  std::vector<double>& statePoints, std::vector<double>& realWorldPoints) const;
    void GetScaleLin(double& min, double& max, double& resolution) const;
    void GetScaleLog(double& min, double& max, double& resolution) const;
    void GetScaleGeneric(double& a, double& b, double& c, double& resolution) const;

    /// Sets both values, and both setups to the initial one. A kind is "state", "double" (0 to 1),
    /// "RealWorld" (to the nearest whole state) or "RealWorldExact"; a reset value of another kind becomes
    /// the initial value, and `resetKind` says so.
    int SetScaleDefaults(double resetValue, KCFixedStringBase& resetKind, double initialValue,
                         const KCFixedStringBase& initialKind);
    /// -1 when the kind is unknown.
    int SetScaleDefaults(double value, const KCFixedStringBase& kind, double& outState,
                         double& outRealWorld) const;

    /// 0 while there is no scale.
    double StateToRealWorld(double state) const { return ScaleFunc ? ScaleFunc(state, Scale()) : 0; }
    /// Infinite values, such as minus infinity dB, belong to the ends of the scale.
    double RealWorldToState(double realWorld) const;
    /// The nearest state that the step allows.
    double QuantizeState(double state) const;
    /// Both return the new value. A real-world value that belongs to the state already stays as it was
    /// entered, finer than the resolution.
    double UpdateRealWorldFromState(EPluginSetup setup);
    double UpdateStateFromRealWorld(EPluginSetup setup);
    bool DoesNewStateChangeRealWorld(EPluginSetup setup, double newState) const;
    /// Moves the value into the scale's range.
    void LimitRealWorld(double& realWorld) const;
    bool ValidateRealWorld(double realWorld) const;
    /// -1 when typed numbers turn negative although the range goes above 0.
    int SanityTests() const;

    // In both setups when these share the value.
    void SetStateAndUpdate(double state, EPluginSetup setup);
    void SetRealWorldAndUpdate(double realWorld, EPluginSetup setup);
    void InitRealWorldAndUpdate(EPluginSetup setup) { SetRealWorldAndUpdate(dInitialRealWorld, setup); }
    void ResetRealWorldAndUpdate(EPluginSetup setup) { SetRealWorldAndUpdate(dResetRealWorld, setup); }
    void SetRealWorldInitialValue(double realWorld);
    void SetRealWorldResetValue(double realWorld);
    void CopySetup(EPluginSetup from, EPluginSetup to);
    /// With "SetupsCommon", the other setup takes the value, too.
    void ShareValue(EPluginSetup from);
    void UpdateParamDisplay() { ToUpdate = kRefreshDisplay; }

    void GetLabelString(KCFixedStringBase& text) const { text = mLabelString; }
    void GetUnitsString(KCFixedStringBase& text) const { text = mUnitsString; }
    void GetValueString(KCFixedStringBase& text) const;
    const KCFixedString<127>& GetStringValue() const { return mValueString; }
    const KCFixedString<127>& GetScaleType() const { return m_scale_type; }
    void SetLabelString(const KCFixedStringBase& text) { mLabelString = text; }
    void SetUnitsString(const KCFixedStringBase& text) { mUnitsString = text; }
    void SetValueString(const KCFixedStringBase& text);
    void SetValueString(const char* text) { SetValueString(KCFixedString<127>(text)); }

    /// An empty function shows nothing.
    void SetDisplayFunc(KTDisplayFunc function);
    /// The text of any state; the parameter stays as it is.
    void TranslateValueString(double state, KCFixedStringBase& text) const;
    void UpdateValueString(EPluginSetup setup);

    TBitVector<unsigned int> GetFlags() const { return m_Flags; }
    void SetFlags(TBitVector<unsigned int> flags) { m_Flags = flags; }
    EParamType GetType() const { return m_Type; }
    int GetNumStates() const { return m_nStatesNum; }
    int GetScaleToggle() const { return m_nStatesNum; }
    double GetStateStep() const { return m_dStateStep; }
    int GetDisabledMode(EPluginSetup setup) const { return bDisabled[setup]; }
    /// While set, every update runs, also without a change, and what is linked is reset. Ends before the host
    /// hears of the update.
    void SetNeedToReset(bool needed) { m_NeedToReset = needed; }
    bool IsNeedToReset() const { return m_NeedToReset; }

    KCFixedString<127> m_Name;
    KCFixedString<127> mLabelString, mUnitsString, mValueString;
    KCFixedString<127> m_scale_type;
    KTDisplayFunc m_DisplayFunc;
    KCFixedString<127> m_sDisplayFuncName;
    std::vector<KCFixedString<127>> m_svDisplayNames; // by whole real-world value

protected:
    /// Everything but the display strings.
    void copy_members(const KCParam_Base& other);

private:
    void CopyTexts(const KCParam_Base& other);
    void SetPointScale(const KSPointScale& kind, double resolution, std::vector<double> statePoints,
                       std::vector<double> realWorldPoints);
    /// Scale functions take a record that they could change; none does.
    sSCALE_INFO* Scale() const { return const_cast<sSCALE_INFO*>(&m_Scale); }
};

} // namespace kvKelvoV13_1_0_186
