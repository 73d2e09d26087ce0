#pragma once

#include "GUI/ControlBase/GUIControl.h"

/// "MultiThumbSlider": a slider whose thumbs are its dependents, controls of their own. It is their father.
class KELVO_API KCMultiThumbSlider : public KCGUIControl {
public:
    explicit KCMultiThumbSlider(CStandardGUI_X* gui) : KCGUIControl(gui) { m_Direction = eDirectionVertical; }
    KCBaseControl* Clone() const override { return new KCMultiThumbSlider(*this); }

    void FinishCreateSelf() override {
        for (KCGUIControl* thumb : GetControlDependentsVector()) thumb->SetFatherControl(this);
    }
};
