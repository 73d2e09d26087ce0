#pragma once

#include "GUI/Controls/Toggle.h"

/// "AutoTrim": each click takes a step of the instance's auto-trim. Its value window shows what is left.
class KELVO_API KCAutoTrimButton : public CToggle_X {
public:
    using CToggle_X::CToggle_X;
    KCBaseControl* Clone() const override;

    bool NeedToRedrawControl() override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;

private:
    /// In dB.
    double GetTrim() const;

    double m_ShownTrim = 0;
};
