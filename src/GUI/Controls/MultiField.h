#pragma once

#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Controls/FieldText.h"

#include <optional>

class KCSelectionTextWin;

/// "MFTextKnob": a value of several numbers, such as a time, each of which can be typed or stepped in its
/// place. A double click, or a digit, begins to edit; Return takes the text over, Escape leaves the value.
///
/// All of it happens in the value window of the lead registration. Without one there is nothing to edit.
class KELVO_API X_CMultiField : public KCGUIControl {
public:
    explicit X_CMultiField(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* KeySelf(PluginViewManager::KCEventData* event, bool& handled) override;
    /// Whoever leaves takes over what was typed.
    void SetSelectionSelf() override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    void FinishCreateSelf() override;
    void OnLRBChange() override;

protected:
    void EnterTextEditMode();
    /// The value shows again as it is.
    void LeaveTextEditMode();

    KCBaseImage m_EditImage; ///< for classes that derive from this one

private:
    /// Null: none.
    KCSelectionTextWin* GetWindow();
    void ShowText(const char* text);
    void ShowTyped();
    /// For `Restore`.
    void NoteValue();
    /// Finds the fields of the shown text.
    void SetFormat();

    // What these return is to be sent.
    KTBuffers* Enter(const char* text, bool& isAccepted);
    /// Enters what the user has typed, if anything.
    KTBuffers* UpdateALGWithControlText(bool& isAccepted);
    /// Text and value from before, unless somebody else has changed the value meanwhile.
    KTBuffers* Restore();
    KTBuffers* EnterOrRestore();
    KTBuffers* ChangeStringByValue(int delta);
    KTBuffers* HandleEditKey(PluginViewManager::KCEventData* event, bool& handled);

    KCFieldText m_Fields;
    bool m_InEditMode = false;
    KCRGBAColor m_SavedTextColor{0, 0, 0, 255};
    KCFixedString<255> m_EditText;        ///< from before
    double m_EditState = 0;               ///< the same, not rounded
    KCFixedString<255> m_TypedText;       ///< not entered yet; empty: none
    std::optional<double> m_EnteredState; ///< what the editing has made of the value so far
};
