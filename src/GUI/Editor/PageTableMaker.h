#pragma once

#include "GUI/Editor/GUIEditor.h"

/// Makes the pages of a control surface from the controls that are clicked. A click beside all controls
/// leaves a place empty, the right button hides the label.
class KELVO_API KCGUIEditorPageTableMaker : public KCGUIEditor {
public:
    enum KEMode { eEightPerPage = 3, eOnePerPage = 4 };

    KCGUIEditorPageTableMaker(CKelvoEditModes_X* owner, CStandardGUI_X* gui, cALGORITHM* algorithm, int mode)
        : KCGUIEditor(owner, gui, algorithm), m_Clicked(*gui), m_PerPage(mode == eOnePerPage ? 1 : 8) {}

    void DoMouseDown(PluginViewManager::KCEventData* event) override;
    void ForgetControl(const KCGUIControl* control) override { m_Clicked.ForgetControl(control); }
    /// The place of the latest control.
    std::shared_ptr<KCStaticText> GetTextBox() const override {
        return m_IsLabelVisible ? m_Clicked.GetLabel() : nullptr;
    }

private:
    /// Null: an empty place.
    void AddControl(KCGUIControl* control);
    void PlaceTextBox(KCGUIControl* control, const char* text);
    /// True when it is written.
    bool OutputToXML() const;

    KCClickedControls m_Clicked;
    const int m_PerPage;
    bool m_IsLabelVisible = true;
};
