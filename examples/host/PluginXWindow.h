#pragma once

#include "CairoEngine.h"
#include "PluginWindow.h"
#include "XWindow.h"

#include <GraphicStream/Writer.h>

/// A plug-in's GUI on the X display. It lives while its thread runs messages, and does the instance's idle
/// work meanwhile.
class PluginXWindow {
public:
    /// `parent`: another program's window, or None. Throws XWindow::NoDisplay.
    PluginXWindow(cALGORITHM& plugin, CairoEngine& engine, Window parent = None);
    ~PluginXWindow() { m_Plugged.reset(); } // its gestures end in its window
    PluginXWindow(const PluginXWindow&) = delete;
    PluginXWindow& operator=(const PluginXWindow&) = delete;

    int Open();
    /// Null once the window is closed.
    CStandardGUI_X* GetGUI() const { return m_Plugged ? m_Plugged->GetGUI() : nullptr; }
    XWindow& GetWindow() { return m_Window; }

    /// Before each frame.
    std::function<void()> onFrame;
    /// The plug-in has another size: the program around it makes room.
    std::function<void(platform::extent)> onResize;

private:
    void Live();
    void Draw();

    cALGORITHM& m_Plugin;
    CairoEngine& m_Engine;
    std::unique_ptr<PluginWindow> m_Plugged;
    XWindow m_Window;
    kvGS::KCGraphicStreamBinaryWriter m_Drawn;
    bool m_HadTextField = false;
};
