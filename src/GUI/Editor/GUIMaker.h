#pragma once

#include "Files/Path.h"
#include "GUI/Editor/GUIEditor.h"

/// Moves and resizes controls with the mouse, gives them other pictures, and deletes them. `Exit` stores what
/// was changed since the last time, also by others of its kind.
class KELVO_API KCGUIEditorGUIMaker : public KCGUIEditor {
public:
    enum KEMode { eReposition = 1, eResize = 2, eOnlyMenu = 12 };

    using KCGUIEditor::KCGUIEditor;

    void DoMouseDown(PluginViewManager::KCEventData* event) override;
    void DoMouseMove(PluginViewManager::KCEventData* event) override;
    void Exit() override;
    void ForgetControl(const KCGUIControl* control) override;
    /// What a drag does.
    void SetMode(KEMode mode) { m_Mode = mode; }

private:
    void ShowMenu(const std::vector<KCGUIControl*>& controls, PluginViewManager::KCEventData* event);
    void Do(int action, KCGUIControl* control);
    /// False when the user cancelled, or the file's name is no number of a picture.
    bool ChooseImage(short& id);
    void SetControlImage(KCGUIControl* control, short id, int kind, bool resize);

    KCGUIControl* m_Grabbed = nullptr;
    KCPoint2D<short> m_GrabOffset;
    KEMode m_Mode = eOnlyMenu;
    FM::KCStPath m_ImageFolder;
};
