#pragma once

#include "GUI/Controls/RotationKnob.h"

/// "RotationKnobMeter": a click steps its parameters on, wherever it is.
class KELVO_API CRotationKnobMeter : public CRotationKnob {
public:
    using CRotationKnob::CRotationKnob;
    KCBaseControl* Clone() const override;

    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
};
