/*
 * Does the display work of an algorithm on the host's idle calls and answers a GUI's questions
 * about EQ curves and mouse steps. DoIdle walks the parameters and hands those marked strongly
 * enough to UpdateDisplay, which works under the algorithm lock but doesn't wait for it.
 * GetEqCurveData does wait.
 */
#include "Algorithm/Algorithm.h"

#include "Algorithm/PluginBrowsersRegisterManager.h"
#include "Drawing/GraphData.h"
#include "GUI/Frame/StandardGUI.h"

#include <algorithm>

int cALGORITHM::DoIdle(short level) {
    const KCAlgorithmWatch watch(*this); // the host hears of a new skin, and may end the instance
    ++m_NumDoIdleCalls;
    m_MeterManager.UpdateDisplay();
    int result = 0;
    // IsGone is tested before m_Params is touched, because an update can end this instance. The
    // last error wins, and one failing parameter doesn't stop the others.
    for (size_t id = 0; !watch.IsGone() && id < m_Params.size(); ++id)
        if (m_Params[id].ToUpdate >= level)
            if (const int error = UpdateDisplay(id)) result = error;
    if (watch.IsGone()) return result;
    const int error = PerformPreDrawGraphicRelatedActions();
    if (!IsLockedByMe()) m_Reports.SendTo(m_Reporter); // what a busy server has left
    return error ? error : result;
}

int cALGORITHM::UpdateDisplay(size_t id) {
    sCONTROL_PARAM* param = GetParam(id);
    if (!param) return kOutOfRange;
    if (!TryLockAlg()) return eFailedToLockAlg; // the mark stays, so the next idle call tries again
    const KCAlgorithmLocker lock(*this, std::adopt_lock);
    UpdateDisplaySelf(id);
    // Runs after UpdateDisplaySelf, so the text is made from what the plug-in has just updated.
    if (!param->GetFlags().Test(eParamFlagNoDisplay)) param->UpdateValueString(m_ActiveSetup);
    const auto shows = [](const auto& named) { return !named.second->GetGUIFlag(eGUIFlagNoImages); };
    // The controllers are refreshed only if at least one GUI shows images.
    if (std::ranges::any_of(GetStandardGUIMap(), shows)) param->UpdateControllers();
    return 0;
}

int cALGORITHM::GetEqCurveData(const float* frequencies, unsigned count, float* out) {
    const KCAlgorithmLocker lock(*this); // a copied setup replaces its graphs
    const sCONTROL_PARAM* param = GetParam(GetEqGraphParam());
    KCGraphDataBase* graph = param ? param->GetGraphDataObject(m_ActiveSetup) : nullptr;
    if (!graph) return eNotImplemented;
    // For other scales out stays untouched although the result is 0.
    if (param->GetScaleType() != "logarithmic") return 0;
    // Graph amplitudes are centred on 500: 500 gives 0, 750 gives half of m_EqCurveScale, and 0
    // gives its negative.
    for (unsigned i = 0; i < count; ++i)
        out[i] = float((graph->GetAmpOfFreq(param->RealWorldToState(frequencies[i])) - 500) / 500 *
                       m_EqCurveScale);
    return 0;
}

double cALGORITHM::UpdateMouseDeltaStep(size_t id, double delta) {
    const sCONTROL_PARAM& param = AnyParam(id);
    return param.vfpMouseDeltaFunc ? param.vfpMouseDeltaFunc(delta) : param.DefaultMouseDelta(delta);
}
