/*
 * Writes typed text into the parameter of the control's first registration, tells the plug-in, and
 * puts the old text back when the plug-in doesn't take it.
 */
#include "GUI/Controls/TextEntry.h"

#include "Algorithm/Algorithm.h"
#include "GUI/Frame/StandardGUIBuffers.h"

CTextEntry_X::CTextEntry_X(CStandardGUI_X* gui) : CToggle_X(gui) {
    m_AcceptableCharacters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 "
                             R"(!@#$%^&*()_+-=~`;:?,.|<>[]{}\/)";
}

KCBaseControl* CTextEntry_X::Clone() const { return new CTextEntry_X(*this); }

KTBuffers* CTextEntry_X::EnterTextSelf(const KCFixedStringBase& text, ETranslateTextRetType& result) {
    const auto& registrations = GetParamRegDataVec();
    if (registrations.empty() || !registrations.front().GetParam()) return nullptr;
    cALGORITHM& alg = *registrations.front().GetAlg();
    const size_t param = registrations.front().GetParamID();
    KCFixedString<127> before;
    alg.GetParamValueString(param, before);
    // Unchanged text counts as used, without a gesture or a parameter change.
    if (text == before) {
        result = kTextUsed;
        return nullptr;
    }
    KCGestureLock::Take();
    alg.SetParamValueString(param, text);
    // The new text is already stored here, so a refusal without a returned chain has to be undone
    // below.
    KTBuffers* chain = alg.UpdateParamFromText(param, text, result);
    if (!chain && result == eTextNotTranslated) alg.SetParamValueString(param, before);
    return chain;
}
