/*
 * Carries a mouse sweep from one control to the next. FindUpdatedControlForDraw picks the control
 * that the sweep is now on, and InterpolateSkippedControlsForDraw draws into those that a fast
 * mouse jumped over between two events. Both accept only enabled, visible controls for which
 * CountDrawn is not zero.
 */
#include "GUI/Input/StandardGUIDrag.h"

#include "Algorithm/Algorithm.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Frame/ControlWalk.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"

// A sweep across a row of like controls, such as one for each band: the plug-in says which belong together.

namespace {

/// How many registrations of the control take part in a sweep that began with the parameter.
size_t CountDrawn(const KCGUIControl& control, cALGORITHM* alg, size_t param) {
    // The match looks at the control's lead parameter and not at r, so the result is either zero
    // or the number of all its draw registrations.
    return size_t(std::ranges::count_if(control.GetParamRegDataVec(), [&](const KCParamRegistrationData& r) {
        return (r.IsRegisteredToType(eRegisterMouseDrawVertical, nullptr) ||
                r.IsRegisteredToType(eRegisterMouseDrawHorizontal, nullptr)) &&
               alg->DoParamsMatch(param, control.GetLeadParamID(), 0);
    }));
}

bool IsThere(KCGUIControl* control) { return !control->IsDisabled() && !control->IsHidden(true); }

} // namespace

KCGUIControl* KCStandardGUIDrag::FindUpdatedControlForDraw(PluginViewManager::KCEventData* event,
                                                           size_t param, bool vertical) {
    cALGORITHM* alg = m_GUI.GetAlg();
    if (!alg) return nullptr;
    const KCPoint2D<short> location = event->GetMouseLocation();
    for (KCGUIControl* control : m_GUI.GetControls())
        if (IsThere(control) && control->IsPointInside(location, event) && CountDrawn(*control, alg, param))
            return control;
    // No control lies under the mouse, so its position along the row alone decides: y if vertical,
    // otherwise x. A sweep can thus run above or below the controls and still reach them. The
    // first match in list order wins.
    for (KCGUIControl* control : m_GUI.GetControls()) {
        const KURect<short> bounds = control->GetBounds();
        const bool isBeside = vertical ? bounds.top <= location.y && location.y <= bounds.bottom
                                       : bounds.left <= location.x && location.x <= bounds.right;
        if (isBeside && IsThere(control) && CountDrawn(*control, alg, param)) return control;
    }
    return nullptr;
}

KTBuffers* KCStandardGUIDrag::InterpolateSkippedControlsForDraw(PluginViewManager::KCEventData* event,
                                                                size_t param, bool vertical) {
    const KCPoint2D<short> from = GetLastMousePositin(), to = event->GetMouseLocation();
    const int dx = to.x - from.x, dy = to.y - from.y;
    cALGORITHM* alg = m_GUI.GetAlg();
    // A move of less than two units on both axes is too short to have skipped anything.
    if (!alg || (std::abs(dx) < 2 && std::abs(dy) < 2)) return nullptr;
    const KURect<short> way(from, to);
    // Without horizontal movement the division would be by zero; with slope 0 the y below stays at
    // from.y.
    const double slope = dx == 0 ? 0.0 : double(dy) / dx;

    KTBuffers* chain = nullptr;
    for (KCGUIControl* control : KCControlWalk(m_GUI, m_GUI.GetControls())) {
        if (control == m_GUI.GetActiveControl() || !IsThere(control)) continue;
        const KURect<short> bounds = control->GetBounds();
        // The comparisons are strict, so a control that only touches the edge of the way is not
        // passed.
        const bool isPassed = vertical ? bounds.top < way.bottom && way.top < bounds.bottom
                                       : bounds.left < way.right && way.left < bounds.right;
        if (!isPassed) continue;
        const short x = bounds.Center().x;
        // Takes the height of the mouse's straight line at the control's centre. From (10, 100) to
        // (50, 60) the slope is -1, so a control centred at x = 30 is drawn at y = 80.
        const double y = (x - from.x) * slope + from.y;
        for (size_t times = CountDrawn(*control, alg, param); times > 0; --times) {
            control->ResetHoldPoint();
            chain = m_GUI.ChainBuffers(chain, control->MouseDraw(event, x, y, &GetLimits(event)));
        }
    }
    return chain;
}
