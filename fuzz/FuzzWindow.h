/*
 * Runs one plug-in and its GUI in a window of a pretended host, and lets the window be closed or
 * the plug-in removed and both be brought back. The constructor writes the description, the skins
 * and an image into the bundle, then starts the plug-in and opens the window. What the plug-in
 * reports to the host arrives in Hear(), which keeps track of the controls being touched and
 * passes the news on through onHeard. A listener may call Open(), Close() or Remove() from there,
 * so these have to cope with being called in the middle of one another.
 */
#pragma once

#include "../examples/host/PluginWindow.cpp"
#include "FuzzSynth.h"
#include "GUI/Frame/StandardGUISubViews.h"
#include "Params/ParamExtensions.h"
#include "Platform/input.h"
#include "support/TestPlugin.h"
#include "support/TestWindow.h"

#include <map>

/// A synthesizer in a window of its host, who may close that or remove the plug-in at any time.
class FuzzWindow {
public:
    static constexpr int kWidth = 400, kHeight = 300;

    /// `left`: where it is on the screen.
    FuzzWindow(const std::string& description, const std::string& skins, int left) : m_Left(left) {
        // The files must be in place before Open(), which builds the GUI from GUIXML 1000.
        const TestBundle& bundle = m_Instance.bundle;
        bundle.Write("GUIXML/1000.xml", description);
        bundle.Write("Skin/1000.xml", skins);
        bundle.Write("PNG_/100.png",
                     {reinterpret_cast<const char*>(FuzzSynth::kDot), sizeof FuzzSynth::kDot});
        // The listener holds `this`, so the object has to stay at the address where it was
        // constructed.
        m_Instance.host.onOther = [this](const FakeHost::Entry& call) { Hear(call); };
        Start();
        Open();
    }
    // Closing may still make the host hear of releases, so the listener stays until that is done.
    // It must go before the members do: m_Touched is declared last and so is destroyed first,
    // while m_Instance, which could still call, is destroyed after it.
    ~FuzzWindow() {
        Close();
        m_Instance.host.onOther = nullptr;
    }

    /// With the plug-in, if that was removed.
    void Open() {
        // If the window is gone but the plug-in still has its GUI, a Close() is under way further
        // up the stack. A new GUI registered as "Primary" now would displace the one being taken
        // down.
        if (m_Shown || IsClosing()) return;
        if (!GetPlugin()) {
            m_Instance.plugin = std::make_unique<TestPlugin>(m_Instance.info, m_Instance.container);
            Start();
        }
        m_Host = std::make_unique<TestWindow>(platform::rect{m_Left, 0, m_Left + kWidth, kHeight});
        auto* const gui = new X_CStandardGUI_SubViews(m_Instance.container, "Primary");
        gui->InitGui(GetPlugin(), KCResKey("GUIXML", 1000));
        gui->FinishCreate();
        // Shows the first of the two sub-views, "One"; commands may later add, remove or swap
        // them.
        gui->AddSubViewControls({0});
        GetPlugin()->SetGUIPointer("Primary", gui);
        m_Shown = std::make_unique<PluginWindow>(*GetPlugin());
        m_Shown->Open(*m_Host);
    }
    /// `hostFirst`: its window takes the view along.
    void Close(bool hostFirst = false) {
        // Moving both into locals first makes a nested call see a closed window, so that nothing
        // is destroyed twice. Locals go in reverse order, so the view's window is taken down
        // before the host's, unless hostFirst destroys the host's native window beforehand.
        const auto host = std::move(m_Host);
        const auto shown = std::move(m_Shown);
        if (hostFirst && host) platform::destroy_window(*host);
    }
    void Remove() {
        Close();
        if (IsClosing()) return;
        // The member is null before Dispose() runs, so whoever calls back during it finds no
        // plug-in.
        if (const auto plugin = std::move(m_Instance.plugin)) plugin->Dispose();
    }

    TestPlugin* GetPlugin() const { return m_Instance.plugin.get(); } ///< null: removed
    /// Null while it is closed.
    X_CStandardGUI_SubViews* GetGUI() const {
        return GetPlugin() ? static_cast<X_CStandardGUI_SubViews*>(GetPlugin()->GetGUIPtr("Primary"))
                           : nullptr;
    }
    KSPluginView* GetView() const { return m_Shown ? m_Shown->GetView() : nullptr; }
    platform::window* GetNative() const { return m_Shown ? m_Shown->GetNative() : nullptr; }
    platform::window* GetHost() const { return m_Host ? m_Host->window : nullptr; }

    /// On the screen: the middle of each toolbar button and control that shows.
    std::vector<platform::point> GetTargets() const {
        std::vector<platform::point> targets;
        X_CStandardGUI_SubViews* const gui = GetGUI();
        if (!gui || !m_Shown) return targets;
        // Takes a position in the GUI's own unscaled units, multiplies it by the scaling factor,
        // and converts it from the view to the screen.
        const auto add = [&](int x, int y) {
            const double scale = gui->GetGuiScalingFactor();
            platform::point at{int(x * scale), int(y * scale)};
            platform::to_screen(GetNative(), at);
            targets.push_back(at);
        };
        for (const int x : {10, 30, 50}) add(x, 5);
        gui->DoOnAllControls([&](KCGUIControl* control) {
            const KURect<short>& rect = control->GetDrawableRect();
            if (!control->IsHidden(true)) add((rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2);
        });
        return targets;
    }

    /// The host's window follows the size that the user has chosen.
    void Idle() const {
        if (GetPlugin()) GetPlugin()->DoIdle(3);
        // Fetched after DoIdle(), so that a GUI that went away during it isn't used.
        X_CStandardGUI_SubViews* const gui = GetGUI();
        if (gui && m_Shown) {
            const platform::extent size = m_Shown->GetSize();
            platform::place(*m_Host, {m_Left, 0, m_Left + size.width, size.height});
        }
        if (!gui || !gui->NeedToRedrawGUI()) return;
        // The instructions are thrown away; the point is to run the drawing code.
        kvGS::KCGraphicStreamBinaryWriter writer;
        gui->GetDrawInstructions(writer);
    }

    /// The host writes automation of a parameter.
    bool IsHeld() const {
        // A released control keeps its entry with the value false, so the map's size says nothing.
        return std::ranges::any_of(m_Touched, [](const auto& each) { return each.second; });
    }
    /// Called after it has heard of a touch, a value or a release.
    std::function<void()> onHeard;

private:
    bool IsClosing() const { return !m_Shown && GetGUI(); }
    void Start() {
        m_Instance.Start();
        TestPlugin& plugin = *GetPlugin();
        plugin.SetPluginValue_bool("GUI_resize_supported", true);
        plugin.isInterestedInFiles = true;
        for (int i = 0; i < int(plugin.GetNumAutomationControllers()); ++i)
            plugin.SetAutomationRefCons(i, 1, 1 + i);
        // Gives parameters 3 and 4 three vertices each, at 0, 500 and 1000 and all at level 500,
        // so there is something to grab from the start.
        for (size_t i = 0; i < FuzzSynth::kNumEnvelopes; ++i) {
            auto* const envelope = dynamic_cast<KCParamExtensionDynamicMarkers*>(
                plugin.GetParam(FuzzSynth::kEnvelopes + i)->GetParamExtension());
            for (const double x : {0, 500, 1000}) envelope->CreateVertex({x, 500});
        }
    }
    void Hear(const FakeHost::Entry& call) {
        using namespace KPAPI_PROCESS_MEMORY;
        const bool isTouch = call.operation == eHostAutomationTouch;
        if (isTouch || call.operation == eHostAutomationRelease) {
            // The new state must differ from the stored one. A new entry starts as false, so a
            // release without an earlier touch aborts just like two touches in a row.
            if (std::exchange(m_Touched[call.a], isTouch) == isTouch) std::abort(); // they alternate
        } else if (call.operation != eHostAutomationValue) {
            return;
        }
        Say("  host %d hears of a %s\n", m_Left,
            isTouch                                    ? "touch"
            : call.operation == eHostAutomationRelease ? "release"
                                                       : "value");
        // Comes last because the listener may close this very window; by now the map is up to date
        // and nothing here is used afterwards.
        if (onHeard) onHeard();
    }

    TestInstance m_Instance{FuzzSynth::Parameters()};
    const int m_Left;
    std::unique_ptr<TestWindow> m_Host;
    std::unique_ptr<PluginWindow> m_Shown;
    std::map<void*, bool> m_Touched; ///< by the host's reference
};
