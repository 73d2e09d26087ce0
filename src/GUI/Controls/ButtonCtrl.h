#pragma once

#include "GUI/Controls/Button.h"

/// A drag by exactly these deltas, with the keys that are held: Ctrl may choose another registration, and no
/// flag turns the direction round.
KTBuffers* DragDirectly(KCGUIControl& control, PluginViewManager::KCEventData* event, double dx, double dy,
                        KURect<double>* limits);

/// A text knob that is dragged this way. No description names it: plug-ins make it.
class KELVO_API CButton_CTRL_X : public CButton_X {
public:
    using CButton_X::CButton_X;
    KCBaseControl* Clone() const override;

    KTBuffers* MouseDrag(PluginViewManager::KCEventData* event, double dx, double dy,
                         KURect<double>* limits) override;
};
