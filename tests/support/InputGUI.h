/*
 * Builds a GUI on a plug-in instance and drives it with made-up input, by calling the base class's
 * handlers directly. The mouse and key methods share one event object: each sets its own fields
 * and leaves the rest, so a Press is still in force for the Moves after it, until Release clears
 * it. Touches travel in a list of their own. Add places controls, Register ties them to
 * parameters, and Heard and Active let a test see the effect.
 */
#pragma once

#include "Core/MemObj.h"
#include "GUI/Frame/StandardGUI.h"
#include "support/TestPlugin.h"

#include <memory>
#include <vector>

/// A GUI of boxes, and a mouse and keys that go straight to it.
class InputGUI : public CStandardGUI_X {
public:
    using KCEventData = PluginViewManager::KCEventData;

    explicit InputGUI(TestInstance& instance) : CStandardGUI_X(instance.container, "Primary") {
        InitGui(instance.plugin.get(), KCResKey("GUIXML", 1000));
    }
    ~InputGUI() override { DisposeUndoManager(); }

    template <class T = TestControl> T& Add(const char* name, const KURect<short>& rect) {
        auto control = std::make_shared<T>(this);
        control->SetName(KCFixedString<127>(name));
        control->SetDrawableRect(rect);
        control->SetMinMax(0, 3);
        // The GUI's list gets a bare pointer; m_Boxes holds the shared one that keeps the control
        // alive after this returns.
        GetControls().push_back(control.get());
        m_Boxes.push_back(control);
        BuildSelectableList();
        return *control;
    }

    /// The gestures move the parameter.
    void Register(KCGUIControl& control, size_t param, std::initializer_list<ERegisterType> gestures) {
        KCParamRegistrationData registration(GetAlg(), param, true, KCRegisterInfo());
        for (const ERegisterType gesture : gestures) registration.SetRegisterFlag(gesture, true);
        control.Register(registration);
    }

    // The mouse
    void Press(short x, short y, int clicks = 1,
               PluginViewManager::KEMouseButton button = PluginViewManager::eMouseButtonLeft) {
        event.SetMouseLocation({x, y});
        event.SetMouseDownLocation({x, y});
        event.SetMouseClickCount(PluginViewManager::KEClickCount(clicks));
        event.SetMouseButtonPressed(button, true);
        DoMouseDownBase(&event);
    }
    void Move(short x, short y) {
        // The buttons and the place of the press stay as they were, so between Press and Release
        // this is a drag.
        event.SetMouseLocation({x, y});
        DoMouseMoveBase(&event);
    }
    void Release(short x, short y) {
        event.SetMouseLocation({x, y});
        DoMouseUpBase(&event);
        // Only now, since the mouse-up handler gets the event with the button and click count of
        // its press.
        event.SetMouseClickCount(PluginViewManager::eClickNone);
        event.ResetMouseButtonState();
    }
    void Click(short x, short y, int clicks = 1) {
        Press(x, y, clicks);
        Release(x, y);
    }
    void Wheel(short x, short y, int steps,
               PluginViewManager::KEMouseWheel axis = PluginViewManager::eMouseWheelVertical) {
        event.SetMouseLocation({x, y});
        event.SetMouseWheelDelta(steps);
        event.SetMouseWheelAxis(axis);
        DoMouseWheelBase(&event);
    }

    // Fingers
    static PluginViewManager::KCTouchEvent At(int id, uint32_t flags, short x, short y) {
        PluginViewManager::KCTouchEvent touch;
        touch.touchID = id;
        touch.flags = flags;
        touch.location = {x, y};
        return touch;
    }
    /// Whether the GUI has used it.
    bool Touch(std::vector<PluginViewManager::KCTouchEvent> touches) {
        // The list is the bare bytes of the touches: three of them make 3 * sizeof(KCTouchEvent).
        Utils::KCStMemObj list(touches.data(), touches.size() * sizeof touches[0]);
        bool handled = false;
        DoTouch(list, handled);
        return handled;
    }

    /// False: the host gets the key.
    bool Key(PluginViewManager::KEKeyCode code, char character = 0) {
        event.SetKeyCode(code);
        event.SetKeyChar(character);
        // Starts as false, so a key that DoKey doesn't claim counts as the host's.
        bool handled = false;
        DoKey(&event, handled);
        return handled;
    }

    // Writes down names in place of the base's undo event. Each call starts afresh; with controls
    // A and B selected it leaves "A B ", the space at the end included.
    void AddUndoEventForSaveableSelectedControllers() override {
        undoEvents.clear();
        for (const KCGUIControl* control : GetSelectedControllerList())
            undoEvents += std::string(control->GetName().c_str()) + ' ';
    }
    /// The name of the active control.
    std::string Active() const {
        const KCGUIControl* active = GetActiveControl();
        // No active control gives an empty string.
        return active ? active->GetName().c_str() : "";
    }

    KCEventData event;
    std::string undoEvents; ///< the controls that were named last

private:
    std::vector<std::shared_ptr<KCGUIControl>> m_Boxes;
};

/// What a control heard since the last call.
inline std::string Heard(TestControl& control) { return std::exchange(control.log, {}); }
