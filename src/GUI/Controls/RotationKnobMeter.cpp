/*
 * Hands each press to StepOnMouseDown, so limits and hideCursor stay as the caller set them.
 */
#include "GUI/Controls/RotationKnobMeter.h"

KCBaseControl* CRotationKnobMeter::Clone() const { return new CRotationKnobMeter(*this); }

KTBuffers* CRotationKnobMeter::MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>*, bool&) {
    return StepOnMouseDown(event);
}
