/*
 * Implements a parameter together with what the user interface hangs on it: registered
 * controllers, and a graph and extension data for each of two setups. Graphs and data are owned
 * and cloned on copying, while controllers are plain pointers that must be removed before they
 * die. The extension points into the data of one setup, so code that replaces data has to move
 * that pointer along. State changes are stored first and then announced to the controllers.
 */
#include "Params/Param.h"

#include "Drawing/GraphData.h"

#include <algorithm>
#include <boost/container/small_vector.hpp>
#include <cmath>

namespace kvKelvoV13_1_0_186 {

sCONTROL_PARAM::sCONTROL_PARAM() { ResetMembers(); }
// Starts from the reset state because copy_members doesn't set every member, and it takes the base
// class part through copy_members too.
sCONTROL_PARAM::sCONTROL_PARAM(const sCONTROL_PARAM& other) : sCONTROL_PARAM() { copy_members(other); }
sCONTROL_PARAM::sCONTROL_PARAM(sCONTROL_PARAM&&) noexcept = default;
sCONTROL_PARAM& sCONTROL_PARAM::operator=(const sCONTROL_PARAM& other) {
    if (this != &other) copy_members(other);
    return *this;
}
sCONTROL_PARAM& sCONTROL_PARAM::operator=(sCONTROL_PARAM&&) noexcept = default;
// Defaulted here, where the graph class is complete, as deleting an owned graph requires.
sCONTROL_PARAM::~sCONTROL_PARAM() = default;

// Owned objects, controllers and link groups aren't touched, so this alone doesn't empty a
// parameter in use.
void sCONTROL_PARAM::ResetMembers() {
    KCParam_Base::ResetMembers();
    m_lCurrentImageIndex = m_lCurrentImageSubIndex = -1;
    m_dMouseAcceleration = kNoMouseAcceleration;
    vfpMouseDeltaFunc = nullptr;
    m_dOriginalDragState = -1.0;
    m_dOriginalDragRealWorld = 0;
    m_bDragFinished = false;
    m_uiBatchIndex = m_uiControlIndex = kNone;
}

void sCONTROL_PARAM::copy_members(const sCONTROL_PARAM& other) {
    KCParam_Base::copy_members(other);
    m_pExtension.reset(other.m_pExtension ? other.m_pExtension->CreateCopy() : nullptr);
    for (const EPluginSetup setup : {eSetupA, eSetupB}) {
        const auto& graph = other.m_pGraphData[setup];
        const auto& data = other.m_pExtensionData[setup];
        m_pGraphData[setup].reset(graph ? graph->Clone() : nullptr);
        m_pExtensionData[setup].reset(data ? data->CreateCopy() : nullptr);
    }
    // The copied extension may still refer to the other parameter's data, so it is pointed at this
    // one's own copy. That is the data of setup A, whichever setup the source was using, or null
    // if there are none. It must come after the loop that creates them.
    if (m_pExtension) m_pExtension->SetDataPtr(m_pExtensionData[eSetupA].get());
    m_Controllers = other.m_Controllers;
    m_lCurrentImageIndex = other.m_lCurrentImageIndex;
    m_lCurrentImageSubIndex = other.m_lCurrentImageSubIndex;
    vfpMouseDeltaFunc = other.vfpMouseDeltaFunc;
    m_LinkGroups = other.m_LinkGroups;
    m_dMouseAcceleration = other.m_dMouseAcceleration;
    m_uiBatchIndex = other.m_uiBatchIndex;
    m_uiControlIndex = other.m_uiControlIndex;
    m_vSubViewIndexes = other.m_vSubViewIndexes;
    // A drag belongs to the original, so the copy gets the same idle values as in ResetMembers.
    m_dOriginalDragState = -1.0;
    m_dOriginalDragRealWorld = 0;
}

// ---- Controllers ----

void sCONTROL_PARAM::AddController(int64_t key, KCParamController* control) {
    // Control and key together identify an entry: one control may be registered under several keys
    // and is then called once for each. Controls that aren't part of the GUI are silently ignored.
    if (control->IsGUIControl() && !ControllerExists(key, control)) m_Controllers.push_back({control, key});
}

// Returns 0 if the pair was found and -1 if not.
int sCONTROL_PARAM::RemoveController(int64_t key, KCParamController* control) {
    return std::erase(m_Controllers, KSController{control, key}) ? 0 : -1;
}

std::vector<KCParamController*> sCONTROL_PARAM::GetControllers() const {
    std::vector<KCParamController*> controls;
    controls.reserve(m_Controllers.size());
    for (const KSController& controller : m_Controllers) controls.push_back(controller.m_Control);
    return controls;
}

bool sCONTROL_PARAM::ControllerExists(int64_t key, KCParamController* control) const {
    return std::ranges::find(m_Controllers, KSController{control, key}) != m_Controllers.end();
}

/// Controls may come and go meanwhile.
template <class Call> void sCONTROL_PARAM::ForEachController(Call call) const {
    // Works on a snapshot, since a call may change m_Controllers and invalidate its iterators.
    // Each entry is looked up again before its call, so a control that was removed meanwhile isn't
    // touched. With A, B and C registered, if A's call removes B, B is skipped and C is still
    // called; one added during the pass has to wait for the next.
    const boost::container::small_vector<KSController, 16> controllers(m_Controllers.begin(),
                                                                       m_Controllers.end());
    for (const KSController& controller : controllers)
        if (std::ranges::find(m_Controllers, controller) != m_Controllers.end())
            (controller.m_Control->*call)(controller.m_Key);
}

void sCONTROL_PARAM::UpdateControllers() { ForEachController(&KCParamController::UpdatePointer); }

void sCONTROL_PARAM::UpdateDisabledMode(bool disabled, EPluginSetup setup) {
    // A constantly disabled parameter stays disabled even when false is passed.
    bDisabled[setup] = disabled || m_Flags.Test(eParamFlagConstantDisabled);
    ForEachController(&KCParamController::UpdateDisabledMode);
}

// ---- Graph data ----

void sCONTROL_PARAM::SetGraphDataObject(KCGraphDataBase& graph) {
    // The graph may be one of the two that go.
    std::unique_ptr<KCGraphDataBase> a(graph.Clone()), b(graph.Clone());
    // Each setup gets a clone of its own, so later edits to one don't show in the other; the
    // caller keeps the graph passed in.
    m_pGraphData[eSetupA] = std::move(a);
    m_pGraphData[eSetupB] = std::move(b);
}
void sCONTROL_PARAM::SetGraphDataObject(EPluginSetup setup, KCGraphDataBase& graph) {
    m_pGraphData[setup].reset(graph.Clone());
}
void sCONTROL_PARAM::ClearGraphDataObject(EPluginSetup setup) { m_pGraphData[setup].reset(); }
void sCONTROL_PARAM::SwapGraphDataObject(EPluginSetup a, EPluginSetup b) {
    // Only the owners change: a pointer got from GetGraph stays valid but now belongs to the other
    // setup.
    m_pGraphData[a].swap(m_pGraphData[b]);
}
void sCONTROL_PARAM::ClearGraphDataObject() {
    for (auto& graph : m_pGraphData) graph.reset();
}

void* sCONTROL_PARAM::GetGraph(EPluginSetup setup) const {
    return m_pGraphData[setup] ? m_pGraphData[setup]->GetGraphData() : nullptr;
}
size_t sCONTROL_PARAM::GetGraphSize(EPluginSetup setup) const {
    return m_pGraphData[setup] ? m_pGraphData[setup]->GetGraphSize() : 0;
}
size_t sCONTROL_PARAM::GetGraphSizeInBytes(EPluginSetup setup) const {
    return m_pGraphData[setup] ? m_pGraphData[setup]->GetGraphSizeInBytes() : 0;
}
void sCONTROL_PARAM::ResizeGraph(unsigned int size) {
    for (auto& graph : m_pGraphData)
        if (graph) graph->ResizeGraph(size);
}

// ---- Extension and setups ----

void sCONTROL_PARAM::SetParamExtensionData(EPluginSetup setup, KCParamExtension::Data* data) {
    // The extension must not go on with data that are gone.
    const auto& present = m_pExtensionData[setup];
    // Takes ownership of the data, and null clears them. The extension is moved only if it was
    // using this setup's data; if it uses the other setup's, it stays there. The object already
    // held must not be passed in, as reset would delete it.
    if (m_pExtension && present && m_pExtension->GetDataPtr() == present.get())
        m_pExtension->SetDataPtr(data);
    m_pExtensionData[setup].reset(data);
}

void sCONTROL_PARAM::CopySetup(EPluginSetup from, EPluginSetup to) {
    if (from == to) return;
    KCParam_Base::CopySetup(from, to);
    m_pGraphData[to].reset(m_pGraphData[from] ? m_pGraphData[from]->Clone() : nullptr);
    const auto& source = m_pExtensionData[from];
    // If both setups have data, the content is copied in place, so pointers to the target's data
    // stay valid. Otherwise the object is replaced or removed through SetParamExtensionData, which
    // also updates the extension.
    if (source && m_pExtensionData[to])
        source->CopyContent(m_pExtensionData[to].get());
    else
        SetParamExtensionData(to, source ? source->CreateCopy() : nullptr);
}

// ---- Mouse and images ----

void sCONTROL_PARAM::SetMouseDeltaFunc(double (*function)(double)) {
    // Null is ignored, so a function once set can't be cleared this way.
    if (function) vfpMouseDeltaFunc = function;
}

double sCONTROL_PARAM::DefaultMouseDelta(double delta) const {
    // A set acceleration wins for every type and isn't clamped.
    if (m_dMouseAcceleration != kNoMouseAcceleration) return m_dMouseAcceleration * delta;
    if (m_Type != eParamTypeDiscrete) return delta;
    // Discrete parameters move faster the more states they have, but only by the square root. With
    // 16 states a delta of 3 gives 12, and 25 is cut to 10 and gives 40. The max keeps a negative
    // count from producing NaN; with no states the result is 0.
    return std::clamp(delta, -10.0, 10.0) * std::sqrt(std::max(m_nStatesNum, 0));
}

void sCONTROL_PARAM::GetCurrentImageIndexes(int& index, int& subIndex) const {
    index = m_lCurrentImageIndex;
    subIndex = m_lCurrentImageSubIndex;
}
void sCONTROL_PARAM::SetCurrentImageIndexes(int index, int subIndex) {
    m_lCurrentImageIndex = index;
    m_lCurrentImageSubIndex = subIndex;
}

} // namespace kvKelvoV13_1_0_186
