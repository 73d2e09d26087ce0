#pragma once

// The buttons of the system bar that do little more than broadcast their command. Others have headers of
// their own.

#include "GUI/Toolbar/ToolbarButton.h"

/// Asks for its command when the mouse is released on it.
template <void (KCSystemBarBroadcaster::*Command)()> class KCCommandButton : public X_CToolbarButton {
public:
    using X_CToolbarButton::X_CToolbarButton;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override {
        X_CToolbarButton::MouseUpSelf(event); // the command may open a box
        if (IsReleasedInside(event)) (this->*Command)();
        return nullptr;
    }
};
using X_CAboutButton = KCCommandButton<&KCSystemBarBroadcaster::Broadcast_ExecuteAbout>;
using X_CCopyButton = KCCommandButton<&KCSystemBarBroadcaster::Broadcast_ExecuteCopy>;
using X_CNextPresetButton = KCCommandButton<&KCSystemBarBroadcaster::Broadcast_ExecuteNextPreset>;
using X_CPrevPresetButton = KCCommandButton<&KCSystemBarBroadcaster::Broadcast_ExecutePrevPreset>;

/// Goes to the other setup, whose text it shows. With Ctrl it asks to rename the active one.
class KELVO_API X_CSwitchButton : public X_CToolbarButton {
public:
    using X_CToolbarButton::X_CToolbarButton;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
};

/// "Reset": resets the parameters of its "ParameterList".
class KELVO_API CToolReset_X : public X_CToolbarButton {
public:
    using X_CToolbarButton::X_CToolbarButton;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
};

/// A command of the plug-in: the button's first text, or else its name.
///
/// With the flag "SpecificToolbarActsLikeToggle" it acts wherever the mouse is released, and the plug-in says
/// how it looks afterwards.
class KELVO_API X_CPluginSpecificButton : public X_CToolbarButton {
public:
    using X_CToolbarButton::X_CToolbarButton;

    bool GetToggleState() const { return m_bToggleState; }
    void SetToggleState(bool on);
    void ToggleState() { SetToggleState(!m_bToggleState); }
    /// Number 0 is the idle picture, 1 the selected and 2 the disabled one.
    void ReplaceImage(size_t index, short resourceID);

    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
    void ReadFromXMLWithAlg(const XML::CXMLElement* element, cALGORITHM* alg, bool updateGraphics) override;

private:
    bool m_bToggleState = false;
    bool m_bActsLikeToggle = false;
};

// These act when they are pressed.

class KELVO_API X_CHelpButton : public KCPressButton {
public:
    using KCPressButton::KCPressButton;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
};

class KELVO_API X_CSaveButton : public KCPressButton {
public:
    using KCPressButton::KCPressButton;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
};

/// Looks selected while the side chain is active, as the instance tells it. A press asks for the opposite.
class KELVO_API X_CSideChainButton : public KCPressButton {
public:
    using KCPressButton::KCPressButton;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseDragSelf(PluginViewManager::KCEventData*, double, double, KURect<double>*) override {
        return nullptr;
    }
};

/// Shows its last text, looks pressed while it is held, and does nothing.
class KELVO_API X_CPresetLoader : public X_CToolbarButton {
public:
    using X_CToolbarButton::X_CToolbarButton;
    void FinishCreate() override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
};
