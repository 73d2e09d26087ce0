#pragma once

#include "Core/Geometry.h"
#include "Files/Path.h"
#include "GUI/Editor/GUIEditor.h"

/// Moves and resizes controls with the mouse, gives them other pictures, and deletes them. `Exit` brings the
/// changes into the stored description of the GUI; everything else in there stays.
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
    struct KSChange {
        KCFixedString<63> name;
        KCGUIControl* control; ///< null: deleted
        KURect<short> before;
        bool hasNewImage = false;
    };

    void ShowMenu(const std::vector<KCGUIControl*>& controls, PluginViewManager::KCEventData* event);
    void Do(int action, KCGUIControl* control);
    /// False when the user cancelled, or the file's name is no number of a picture.
    bool ChooseImage(short& id);
    void SetControlImage(KCGUIControl* control, short id, int kind, bool resize);
    /// Its change; the first call keeps what it was like.
    KSChange& Remember(KCGUIControl* control);

    void StoreChanges() const;
    void Store(const KSChange& change, XML::CXMLElement& root) const;

    KCGUIControl* m_Grabbed = nullptr;
    KCPoint2D<short> m_GrabOffset;
    KEMode m_Mode = eOnlyMenu;
    FM::KCStPath m_ImageFolder;
    std::vector<KSChange> m_Changes;
};
