#pragma once

#include "GUI/Toolbar/ToolbarButton.h"

class KCEventMenu;
namespace kvKelvoV13_1_0_186::PluginViewManager {
class KCMenuItemInfo;
}

/// What "Undo" and "Redo" have in common: a click takes one step, wherever it is released. With a
/// "HistoryMenu" the press opens a list of all steps instead.
class KELVO_API KCHistoryButton : public X_CToolbarButton {
public:
    using X_CToolbarButton::X_CToolbarButton;

    bool ShouldDisplayHistoryMenu() const { return m_bHistoryMenu; }
    void ShowHistoryMenu(PluginViewManager::KCEventData* event);
    /// Goes to the chosen step. `result` is that of `ActivatePopup`.
    void HandleHistoryMenuSelection(PluginViewManager::KCEventData* event, int result,
                                    const PluginViewManager::KCMenuItemInfo& chosen);

    /// There is no step to take.
    bool IsDisabled() override { return !IsAvailable(); }
    bool NeedToRedrawControl() override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;

protected:
    /// How many steps are kept; 1 when nobody knows.
    unsigned short GetUndoLevel() const;

    // The stack that it works on. Index 0 is the farthest step.
    virtual bool IsAvailable() const = 0;
    virtual size_t GetNumSteps() const = 0;
    virtual KCFixedString<255> GetStepName(size_t index) const = 0;
    virtual void TakeSteps(unsigned short count) = 0;

private:
    bool m_bHistoryMenu = false;
    bool m_bMenuShownOnPress = false;
    bool m_IsShownDisabled = false;
};

class KELVO_API X_CUndoButton : public KCHistoryButton {
public:
    using KCHistoryButton::KCHistoryButton;

protected:
    bool IsAvailable() const override;
    size_t GetNumSteps() const override;
    KCFixedString<255> GetStepName(size_t index) const override;
    void TakeSteps(unsigned short count) override { Broadcast_ExecuteUndo(count); }
};

class KELVO_API X_CRedoButton : public KCHistoryButton {
public:
    using KCHistoryButton::KCHistoryButton;

protected:
    bool IsAvailable() const override;
    size_t GetNumSteps() const override;
    KCFixedString<255> GetStepName(size_t index) const override;
    void TakeSteps(unsigned short count) override { Broadcast_ExecuteRedo(count); }
};
