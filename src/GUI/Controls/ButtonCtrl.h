#pragma once

#include "GUI/Controls/Button.h"

/// A text knob that is dragged directly. No description names it: plug-ins make it.
class KELVO_API CButton_CTRL_X : public CButton_X {
public:
    using CButton_X::CButton_X;
    KCBaseControl* Clone() const override;

    KTBuffers* MouseDrag(PluginViewManager::KCEventData* event, double dx, double dy,
                         KURect<double>* limits) override;
};
