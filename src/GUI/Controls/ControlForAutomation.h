#pragma once

#include "GUI/ControlBase/GUIControl.h"

/// "ControlForAutomation": has parameters and no picture. Its settings are for the plug-in.
class KELVO_API CControlForAutomation_X : public KCGUIControl {
public:
    using KCGUIControl::KCGUIControl;
    KCBaseControl* Clone() const override;

    int GetSteps() const { return m_Steps; }
    bool IsDiscreteStep() const { return m_IsDiscreteStep; }

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter&) override { return 0; }
    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;

private:
    int m_Steps = 0;
    bool m_IsDiscreteStep = false;
};
