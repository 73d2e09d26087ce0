#pragma once

#include "Core/FixedString.h"
#include "Core/Geometry.h"
#include "GUI/Frame/Forward.h"

#include <memory>
#include <utility>
#include <vector>

class CKelvoEditModes_X;
class KCEditorMenu;
class cALGORITHM;

namespace kvKelvoV13_1_0_186::PluginViewManager {
class KCMenuItemInfo;
}

/// Gets the mouse in place of the GUI's controls, from the designer's choice in the menu of the edit modes
/// until `Exit`.
class KELVO_API KCGUIEditor {
public:
    KCGUIEditor(CKelvoEditModes_X* owner, CStandardGUI_X* gui, cALGORITHM* algorithm)
        : m_Owner(owner), m_GUI(gui), m_Algorithm(algorithm) {}
    KCGUIEditor(const KCGUIEditor&) = delete;
    KCGUIEditor& operator=(const KCGUIEditor&) = delete;
    virtual ~KCGUIEditor();

    virtual void DoMouseMove(PluginViewManager::KCEventData*) {}
    virtual void DoMouseUp(PluginViewManager::KCEventData*) {}
    virtual void DoMouseDown(PluginViewManager::KCEventData*) {}
    /// The next release ends it. It is done as well when another one has taken its place.
    virtual void Exit() { m_IsDone = true; }
    bool IsDone() const { return m_IsDone; }

    /// A control is about to be deleted.
    virtual void ForgetControl(const KCGUIControl*) {}
    /// A text over the GUI; null: none.
    virtual std::shared_ptr<KCStaticText> GetTextBox() const { return nullptr; }

protected:
    /// The first visible control there that can be selected; null: none.
    KCGUIControl* FindControl(PluginViewManager::KCEventData* event) const;
    /// What was chosen; -1: nothing, or the editor is done meanwhile.
    int Show(KCEditorMenu& menu, PluginViewManager::KCEventData* event) const;

    CKelvoEditModes_X* const m_Owner;
    CStandardGUI_X* const m_GUI;
    cALGORITHM* const m_Algorithm;

private:
    bool m_IsDone = false;
};

/// Shift and the Windows key, without Alt.
bool IsEditMenuGesture(const PluginViewManager::KCEventData* event);

/// One of the editors' menus, and what opens from it.
class KCEditorMenu {
public:
    /// `id` is that of the items' commands.
    explicit KCEditorMenu(short id = -1);
    /// Fills a menu that exists, and disposes of it unless it is released.
    KCEditorMenu(short id, KSMenu* menu) : m_Menu(menu), m_ID(id) {}
    KCEditorMenu(const KCEditorMenu&) = delete;
    KCEditorMenu& operator=(const KCEditorMenu&) = delete;
    ~KCEditorMenu();

    void Add(const char* title, int action = 0, unsigned flags = 0);
    /// Without an action, under a command of its own.
    void AddWithID(const char* title, short id);
    /// The sub-menu's items belong to this menu afterwards.
    void Add(const char* title, KCEditorMenu& subMenu, unsigned flags = 0);
    void AddSeparator() { Add("Separator", 0, 1); }
    KSMenu* Release() { return std::exchange(m_Menu, nullptr); }

    /// -1: nothing was chosen, or the instance has gone meanwhile. The event is marked.
    static int Show(KSMenu* menu, CStandardGUI_X& gui, PluginViewManager::KCEventData* event,
                    KCFixedStringBase* title = nullptr);
    int Show(CStandardGUI_X& gui, PluginViewManager::KCEventData* event) { return Show(m_Menu, gui, event); }

private:
    KSMenu* m_Menu = nullptr;
    const short m_ID;
};

/// The controls that a designer has clicked, in this order, and a label at the latest one.
class KCClickedControls {
public:
    struct KSEntry {
        KCFixedString<63> name;
        const KCGUIControl* control; ///< null: it is gone, or there was none
    };

    explicit KCClickedControls(CStandardGUI_X& gui) : m_GUI(gui) {}

    const std::vector<KSEntry>& Get() const { return m_Entries; }
    bool Has(const KCGUIControl* control) const;
    void Add(const KCGUIControl* control, const char* name) { m_Entries.push_back({name, control}); }
    void Clear();
    void ForgetControl(const KCGUIControl* control);

    std::shared_ptr<KCStaticText> GetLabel() const { return m_Label; }
    /// At the control, or at (100, 100), but `room` before the GUI's right and bottom edges.
    void PlaceLabel(KCGUIControl* control, const char* text, KCPoint2D<short> size, KCPoint2D<short> room);

private:
    CStandardGUI_X& m_GUI;
    std::vector<KSEntry> m_Entries;
    std::shared_ptr<KCStaticText> m_Label;
};
