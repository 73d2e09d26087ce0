#pragma once

#include "GUI/Editor/GUIEditor.h"

/// Makes an order for the arrow and Tab keys of the controls that are clicked one after the other.
class KELVO_API KCGUIEditorTabMapMaker : public KCGUIEditor {
public:
    KCGUIEditorTabMapMaker(CKelvoEditModes_X* owner, CStandardGUI_X* gui, cALGORITHM* algorithm)
        : KCGUIEditor(owner, gui, algorithm), m_Clicked(*gui) {}

    void DoMouseDown(PluginViewManager::KCEventData* event) override;
    void ForgetControl(const KCGUIControl* control) override { m_Clicked.ForgetControl(control); }
    /// The number of the latest control.
    std::shared_ptr<KCStaticText> GetTextBox() const override { return m_Clicked.GetLabel(); }

private:
    void AddControl(KCGUIControl* control);
    /// Keeps the list unless it is written.
    void OutputToXML(const char* direction);

    KCClickedControls m_Clicked;
};
