#include "Params/ParamBase.h"

#include "Params/DisplayFunctions.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <mutex>

namespace kvKelvoV13_1_0_186 {

namespace {

std::mutex g_ValueStrings; // of all parameters, held for one copy: hosts read them on threads of their own

double LimitState(double state) { return state > 0 ? std::min(state, kMaxState) : 0; }

} // namespace

KCParam_Base::KCParam_Base() = default;
KCParam_Base::~KCParam_Base() = default;

KCParam_Base::KCParam_Base(const KCParam_Base& other) { copy_members(other); }
KCParam_Base::KCParam_Base(KCParam_Base&& other) noexcept { *this = std::move(other); }

KCParam_Base& KCParam_Base::operator=(const KCParam_Base& other) {
    if (this != &other) copy_members(other);
    return *this;
}

KCParam_Base& KCParam_Base::operator=(KCParam_Base&& other) noexcept {
    if (this == &other) return *this;
    KSParamValues::operator=(std::move(other));
    CopyTexts(other);
    m_DisplayFunc = std::move(other.m_DisplayFunc);
    m_svDisplayNames = std::move(other.m_svDisplayNames);
    if (auto* same = m_DisplayFunc.target<DisplayTheSame>()) *same = DisplayTheSame(this);
    if (auto* strings = m_DisplayFunc.target<DisplayRealWorldString>(); strings && !strings->HasOwnStrings())
        *strings = DisplayRealWorldString(this);
    return *this;
}

void KCParam_Base::copy_members(const KCParam_Base& other) {
    KSParamValues::operator=(other);
    CopyTexts(other);
    m_DisplayFunc = other.m_DisplayFunc;
    if (auto* same = m_DisplayFunc.target<DisplayTheSame>()) *same = DisplayTheSame(this);
    if (auto* strings = m_DisplayFunc.target<DisplayRealWorldString>()) strings->KeepStrings();
}

void KCParam_Base::CopyTexts(const KCParam_Base& other) {
    m_Name = other.m_Name;
    mLabelString = other.mLabelString;
    mUnitsString = other.mUnitsString;
    other.GetValueString(mValueString);
    m_scale_type = other.m_scale_type;
    m_sDisplayFuncName = other.m_sDisplayFuncName;
}

void KCParam_Base::ResetMembers() { KSParamValues::operator=({}); }

void KCParam_Base::SetScale(double min, double max, double resolution, int numStates, double var,
                            const KCFixedStringBase& scaleType, KTScaleFunc scale, KTScaleFunc inverse,
                            std::vector<double> statePoints, std::vector<double> realWorldPoints) {
    m_nStatesNum = numStates;
    m_scale_type = scaleType;
    if (const KSPointScale* kind = FindPointScale(m_scale_type.view())) {
        SetPointScale(*kind, resolution, std::move(statePoints), std::move(realWorldPoints));
    } else if (m_scale_type == "linear") {
        SetScaleLin(min, max, resolution);
    } else if (m_scale_type == "logarithmic") {
        SetScaleLog(min, max, resolution);
    } else if (m_scale_type == "toggle") {
        if (resolution >= 0 && resolution <= INT16_MAX && resolution == std::trunc(resolution))
            SetScaleToggle(static_cast<int>(resolution));
    } else if (m_scale_type == "STDFreq") {
        m_Scale.SetResolution(resolution);
        ScaleFunc = FrqScale;
        InverseScaleFunc = InverseFrqScale;
    } else {
        SetScaleGeneric(min, max, var, resolution);
        if (scale) ScaleFunc = scale;
        if (inverse) InverseScaleFunc = inverse;
    }
    m_dStateStep = m_Type == eParamTypeDiscrete ? 1 : kMaxState / std::max(1.0, m_nStatesNum - 1.0);
}

void KCParam_Base::SetPointScale(const KSPointScale& kind, double resolution, std::vector<double> statePoints,
                                 std::vector<double> realWorldPoints) {
    ScaleFunc = kind.m_Scale;
    InverseScaleFunc = kind.m_Inverse;
    m_Scale.m_dvRealWorld = std::move(realWorldPoints);
    if (kind.m_HasStates) m_Scale.m_dvState = std::move(statePoints);
    m_Scale.SetResolution(kind.m_Discrete ? 1 : resolution);
    if (!kind.m_Discrete) return;
    m_Type = eParamTypeDiscrete;
    m_nStatesNum = static_cast<int>(m_Scale.m_dvRealWorld.size());
    m_Scale.a = m_nStatesNum;
    m_Scale.b = m_Scale.c = 0;
}

void KCParam_Base::SetScaleLin(double min, double max, double resolution) {
    m_Type = eParamTypeContinuous;
    m_Scale.a = min;
    m_Scale.b = (max - min) * 0.001;
    m_Scale.c = 0;
    m_Scale.SetResolution(resolution);
    ScaleFunc = m_Scale.Quantize <= 1 ? LinearScale : ExtendedResLinearScale;
    InverseScaleFunc = InverseLinearScale;
    m_scale_type = "linear";
}

void KCParam_Base::SetScaleLog(double min, double max, double resolution) {
    SetScaleLin(min, max, resolution);
    const double ratio = max / min;
    m_Scale.b = ratio > 0 && std::isfinite(ratio) ? std::pow(ratio, 0.001) : 1;
    ScaleFunc = m_Scale.Quantize <= 1 ? LogScale : ExtendedResLogScale;
    InverseScaleFunc = InverseLogScale;
    m_scale_type = "logarithmic";
}

void KCParam_Base::SetScaleToggle(int numStates) {
    m_nStatesNum = numStates;
    m_Type = eParamTypeDiscrete;
    m_Scale.a = numStates;
    m_Scale.b = m_Scale.c = 0;
    m_Scale.SetResolution(1);
    ScaleFunc = ToggleScale;
    InverseScaleFunc = InverseToggleScale;
    m_scale_type = "toggle";
}

void KCParam_Base::SetScaleGeneric(double a, double b, double c, double resolution) {
    m_Scale.a = a;
    m_Scale.b = b;
    m_Scale.c = c;
    m_Scale.Quantize = resolution; // a plug-in's own functions get what it gave
    m_Scale.OverQuantize = 1 / resolution;
    ScaleFunc = DummyScale;
    InverseScaleFunc = InverseDummyScale;
}

void KCParam_Base::GetScale(double& min, double& max, double& resolution, int& numStates, double& var,
                            KCFixedStringBase& scaleType, KTScaleFunc& scale, KTScaleFunc& inverse,
                            std::vector<double>& statePoints, std::vector<double>& realWorldPoints) const {
    scaleType = m_scale_type;
    numStates = m_nStatesNum;
    const KSPointScale* kind = FindPointScale(m_scale_type.view());
    if (kind) {
        realWorldPoints = m_Scale.m_dvRealWorld;
        if (kind->m_HasStates) statePoints = m_Scale.m_dvState;
    }
    if (m_scale_type == "toggle" || (kind && kind->m_Discrete)) {
        min = 0;
        max = m_nStatesNum - 1;
        resolution = m_nStatesNum;
    } else if (kind) {
        resolution = m_Scale.Quantize;
    } else if (m_scale_type == "linear") {
        GetScaleLin(min, max, resolution);
    } else if (m_scale_type == "logarithmic") {
        GetScaleLog(min, max, resolution);
    } else {
        GetScaleGeneric(min, max, var, resolution);
        statePoints = m_Scale.m_dvState;
        realWorldPoints = m_Scale.m_dvRealWorld;
        scale = ScaleFunc;
        inverse = InverseScaleFunc;
    }
}

void KCParam_Base::GetScaleLin(double& min, double& max, double& resolution) const {
    min = m_Scale.a;
    max = m_Scale.b / 0.001 + m_Scale.a;
    resolution = m_Scale.Quantize;
}

void KCParam_Base::GetScaleLog(double& min, double& max, double& resolution) const {
    min = m_Scale.a;
    max = std::pow(m_Scale.b, kMaxState) * m_Scale.a;
    resolution = m_Scale.Quantize;
}

void KCParam_Base::GetScaleGeneric(double& a, double& b, double& c, double& resolution) const {
    a = m_Scale.a;
    b = m_Scale.b;
    c = m_Scale.c;
    resolution = m_Scale.Quantize;
}

int KCParam_Base::SetScaleDefaults(double resetValue, KCFixedStringBase& resetKind, double initialValue,
                                   const KCFixedStringBase& initialKind) {
    SetScaleDefaults(initialValue, initialKind, dInitialState, dInitialRealWorld);
    if (SetScaleDefaults(resetValue, resetKind, dResetState, dResetRealWorld) != 0) {
        dResetState = dInitialState;
        dResetRealWorld = dInitialRealWorld;
        resetKind = initialKind;
    }
    for (const EPluginSetup setup : {eSetupA, eSetupB}) {
        dState[setup] = dInitialState;
        dRealWorld[setup] = dInitialRealWorld;
    }
    return 0;
}

int KCParam_Base::SetScaleDefaults(double value, const KCFixedStringBase& kind, double& outState,
                                   double& outRealWorld) const {
    const bool exact = kind == "RealWorldExact";
    const auto toState = [&](double realWorld) {
        const double state = RealWorldToState(realWorld);
        return exact ? state : std::round(state);
    };
    int result = 0;
    if (kind == "double")
        outState = value * kMaxState;
    else if (kind == "state")
        outState = value;
    else if (exact || kind == "RealWorld")
        outState = toState(value);
    else
        result = -1;
    outState = LimitState(outState);
    outRealWorld = StateToRealWorld(outState);
    outState = toState(outRealWorld);
    return result;
}

double KCParam_Base::RealWorldToState(double realWorld) const {
    if (!ScaleFunc) return 0;
    const double state = InverseScaleFunc(realWorld, Scale());
    return std::isinf(state) ? LimitState(state) : state;
}

double KCParam_Base::QuantizeState(double state) const {
    return std::floor(state / m_dStateStep + 0.5) * m_dStateStep;
}

double KCParam_Base::UpdateRealWorldFromState(EPluginSetup setup) {
    if (ScaleFunc && RealWorldToState(dRealWorld[setup]) != dState[setup])
        dRealWorld[setup] = StateToRealWorld(dState[setup]);
    return dRealWorld[setup];
}

double KCParam_Base::UpdateStateFromRealWorld(EPluginSetup setup) {
    if (InverseScaleFunc) dState[setup] = RealWorldToState(dRealWorld[setup]);
    return dState[setup];
}

bool KCParam_Base::DoesNewStateChangeRealWorld(EPluginSetup setup, double newState) const {
    return ScaleFunc && RealWorldToState(dRealWorld[setup]) != newState &&
           StateToRealWorld(newState) != dRealWorld[setup];
}

void KCParam_Base::LimitRealWorld(double& realWorld) const {
    realWorld = StateToRealWorld(LimitState(RealWorldToState(realWorld)));
}

bool KCParam_Base::ValidateRealWorld(double realWorld) const {
    constexpr double tolerance = 0.000001;
    const bool discrete = m_Type == eParamTypeDiscrete;
    double low = StateToRealWorld(0), high = StateToRealWorld(discrete ? m_nStatesNum - 1 : kMaxState);
    if (discrete && m_scale_type == "toggleMap") {
        low = 0;
        high = m_nStatesNum - 1;
    }
    if (low > high) std::swap(low, high);
    return low - tolerance <= realWorld && realWorld <= high + tolerance;
}

int KCParam_Base::SanityTests() const {
    if (!m_Flags.Test(eParamFlagPositiveTextEntryToNegative)) return 0;
    const bool reachesAbove = StateToRealWorld(0) > 0 || StateToRealWorld(kMaxState) > 0;
    return m_Type == eParamTypeDiscrete || reachesAbove ? -1 : 0;
}

void KCParam_Base::SetStateAndUpdate(double state, EPluginSetup setup) {
    dState[setup] = state;
    UpdateRealWorldFromState(setup);
    ShareValue(setup);
    UpdateParamDisplay();
}

void KCParam_Base::SetRealWorldAndUpdate(double realWorld, EPluginSetup setup) {
    dRealWorld[setup] = realWorld;
    UpdateStateFromRealWorld(setup);
    ShareValue(setup);
    UpdateParamDisplay();
}

void KCParam_Base::SetRealWorldInitialValue(double realWorld) {
    dInitialRealWorld = realWorld;
    dInitialState = RealWorldToState(realWorld);
}

void KCParam_Base::SetRealWorldResetValue(double realWorld) {
    dResetRealWorld = realWorld;
    dResetState = RealWorldToState(realWorld);
}

void KCParam_Base::CopySetup(EPluginSetup from, EPluginSetup to) {
    dState[to] = dState[from];
    dRealWorld[to] = dRealWorld[from];
    bDisabled[to] = bDisabled[from];
    UpdateParamDisplay();
}

void KCParam_Base::ShareValue(EPluginSetup from) {
    if (!m_Flags.Test(eParamFlagSetupsCommon)) return;
    const EPluginSetup other = from == eSetupA ? eSetupB : eSetupA;
    dState[other] = dState[from];
    dRealWorld[other] = dRealWorld[from];
}

void KCParam_Base::SetDisplayFunc(KTDisplayFunc function) {
    m_DisplayFunc = function ? std::move(function) : DisplayNothing;
}

void KCParam_Base::TranslateValueString(double state, KCFixedStringBase& text) const {
    if (m_DisplayFunc) m_DisplayFunc(state, StateToRealWorld(state), text);
}

void KCParam_Base::GetValueString(KCFixedStringBase& text) const {
    const std::lock_guard guard(g_ValueStrings);
    text = mValueString;
}
void KCParam_Base::SetValueString(const KCFixedStringBase& text) {
    const std::lock_guard guard(g_ValueStrings);
    mValueString = text;
}
void KCParam_Base::UpdateValueString(EPluginSetup setup) {
    if (!m_DisplayFunc) return;
    KCFixedString<127> text; // built aside: others may be reading the present one
    if (m_Flags.Test(eParamFlagDisplayTheSame)) GetValueString(text);
    const double realWorld = dRealWorld[setup];
    m_DisplayFunc(dState[setup], realWorld, text);
    SetValueString(text);
    if (dRealWorld[setup] != realWorld)
        UpdateParamDisplay(); // what came meanwhile may have been shown before
}

} // namespace kvKelvoV13_1_0_186
