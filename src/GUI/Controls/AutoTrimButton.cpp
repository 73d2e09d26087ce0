/*
 * Runs the auto-trim of the algorithm's meter manager on a mouse press and shows the trim as text
 * in the lead registration's value window. NeedToRedrawControl notices a changed trim and asks for
 * a redraw, and the drawing then renews the text.
 */
#include "GUI/Controls/AutoTrimButton.h"

#include "Algorithm/Algorithm.h"
#include "GUI/ControlBase/StaticText.h"
#include "GUI/Frame/StandardGUI.h"

KCBaseControl* KCAutoTrimButton::Clone() const { return new KCAutoTrimButton(*this); }

double KCAutoTrimButton::GetTrim() const {
    cALGORITHM* alg = GetGUI()->GetAlg();
    return alg ? alg->GetMeterManager().AutoTrimGet() : 0;
}

bool KCAutoTrimButton::NeedToRedrawControl() {
    const double trim = GetTrim();
    // The exchange stores the new trim while comparing the old one, so each change asks for a
    // redraw once.
    if (std::exchange(m_ShownTrim, trim) != trim) SetNeedToRedrawControl();
    return CToggle_X::NeedToRedrawControl();
}

int KCAutoTrimButton::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const KCParamRegistrationData* lead = GetLeadParamRegData();
    if (KCStaticText* window = lead ? lead->GetValueWin() : nullptr) {
        KCFixedString<31> text;
        text.append_double_with_precision(GetTrim(), 1);
        window->SetText(text.c_str());
    }
    return CToggle_X::GetDrawInstructions(writer);
}

KTBuffers* KCAutoTrimButton::MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                                           bool& hideCursor) {
    if (cALGORITHM* alg = GetGUI()->GetAlg()) alg->GetMeterManager().AutoTrimExecute();
    // Calls KCGUIControl directly, which leaves out any press handling of CToggle_X; the step
    // follows separately and its buffers join the same chain.
    KTBuffers* chain = KCGUIControl::MouseDownSelf(event, limits, hideCursor);
    return GetGUI()->ChainBuffers(chain, StepOnMouseDown(event));
}
