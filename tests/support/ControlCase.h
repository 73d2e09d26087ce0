/*
 * Sets up one plain control in a plain GUI of a running instance, for tests of what controls have
 * in common. ControlCase starts the instance, initialises the GUI, makes it known to the plug-in
 * and places the control with an event at its centre. Tests then register parameters, send the
 * buffer chains that come back and look at the states. PlainControl and PlainGUI replace the parts
 * that a test wants to steer or record.
 */
#pragma once

#include "GUI/ControlBase/StaticText.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"
#include "support/TestPlugin.h"

#include <initializer_list>
#include <map>

/// A control that adds nothing to what all have in common.
struct PlainControl : KCGUIControl {
    explicit PlainControl(CStandardGUI_X* gui) : KCGUIControl(gui) {}
    KCBaseControl* Clone() const override { return new PlainControl(*this); }

    using KCGUIControl::m_DragDropImage;
    using KCGUIControl::m_MaxSelectionLevel;
    void SetClass(const char* name) { m_GUIControlClass = name; }
    // Keeps the registrations in the order of the calls, so that a test can see which were updated
    // and how often.
    void UpdatePointerSelf(size_t registration) override { updated.push_back(registration); }
    std::vector<size_t> updated;
};

/// A GUI that knows controls by name, and draws only what it is asked to.
struct PlainGUI : CStandardGUI_X {
    explicit PlainGUI(KTResContainerType*& container) : CStandardGUI_X(container, "Primary") {}

    // Finds what the test has put into `named`; an unknown name gives null.
    KCGUIControl* GetControlPtrByName(const char* name) override {
        const auto found = named.find(name);
        return found == named.end() ? nullptr : found->second;
    }
    bool NeedToRedrawGUI() override { return isFullPass; }
    // The flag stays set until the test clears it.
    void SetNeedToRedrawGUI() override { isFullPass = true; }
    int GetDrawInstructionsBasePict(kvGS::KCGraphicStreamBinaryWriter& writer, KURect<short> rect) override {
        writer.DrawSolidRect({1, 1, 1, 255}, rect);
        return 0;
    }

    std::map<std::string, KCGUIControl*> named;
    bool isFullPass = false;
};

/// A control in the GUI of a running instance. The rectangle is 100 wide and 50 high, at (100, 200).
struct ControlCase {
    using KCEventData = PluginViewManager::KCEventData;

    explicit ControlCase(const std::string& params = "", int coefficients = 4)
        : instance("<Params>" + params + "</Params>"), gui(instance.container) {
        instance.Start(coefficients);
        gui.InitGui(&plugin, KCResKey("GUIXML", 1000));
        plugin.SetGUIPointer("Primary", &gui);
        // The order is top, left, bottom, right, whereas the mouse location below has the
        // horizontal value first: 150 lies midway between 100 and 200, 225 midway between 200 and
        // 250.
        control.SetDrawableRect({200, 100, 250, 200});
        event.SetAllKeyModifiers(kNoKeys);
        event.SetMouseLocation({150, 225});
    }
    // The plug-in must forget the GUI here, because the members go after this body, `gui` before
    // `instance`.
    ~ControlCase() { plugin.SetGUIPointer("Primary", nullptr); }

    // `types` must not be empty, since its first entry makes the registration. The loop then sets
    // the flags of all entries, so that one registration can answer to several gestures.
    KCParamRegistrationData& Register(size_t param, std::initializer_list<ERegisterType> types,
                                      const bool* modifiers = kNoKeys) {
        KCParamRegistrationData registration(&plugin, param, true, KCRegisterInfo(*types.begin(), modifiers));
        for (const ERegisterType type : types) registration.SetRegisterFlag(type, true);
        control.Register(registration);
        return control.GetParamRegDataVec().back();
    }
    // Nothing here keeps the window: whoever calls this has to hand it on or delete it.
    KCStaticText* NewWindow(const KURect<short>& rect) {
        auto* window = new KCStaticText(instance.container);
        window->SetDrawableRect(rect);
        return window;
    }
    double State(size_t param) { return plugin.GetParamState(param); }
    void SetState(size_t param, double state) { Send(plugin.UpdateParamState(param, state, false)); }
    /// Whether there was something to send.
    bool Send(KTBuffers* chain) {
        // Noted before the call, which disposes of the chain.
        const bool isChain = chain != nullptr;
        gui.ExecuteAndDisposeBuffer(chain);
        return isChain;
    }

    static constexpr bool kNoKeys[4] = {}, kAlt[4] = {false, false, false, true},
                          kCtrl[4] = {true, false, false, false};

    // The order of the members counts: `plugin` and `gui` are made from `instance`, and `control`
    // from `gui`. They go in reverse, so the instance outlasts both.
    TestInstance instance;
    TestPlugin& plugin = *instance.plugin;
    PlainGUI gui;
    PlainControl control{&gui};
    KCEventData event;
};

/// Descriptions of parameters.
inline const std::string kSwitch = R"(<Parameter Name="Switch"><Scale><ScaleType>toggle</ScaleType>
    <Resolution>3</Resolution></Scale></Parameter>)";
// On this linear scale the resolution is the size of a step, which gives 1001 states from 0 to
// 100; on the toggle above it is the number of states, 3.
inline const std::string kGain = R"(<Parameter Name="Gain"><Scale><ScaleType>linear</ScaleType>
    <Maximum>100</Maximum><Resolution>0.1</Resolution></Scale></Parameter>)";
