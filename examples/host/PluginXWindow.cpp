/*
 * Shows a plug-in's GUI in a window on the X display and keeps it alive. The window's frames call
 * Live, which reads the meters, gives the plug-in idle time, follows its size and invalidates the
 * view. The view's update then reaches Draw, which records the instructions and has the engine
 * replay them with cairo.
 */
#include "PluginXWindow.h"

#include "GUIEvents.h"
#include "TextField.h"

PluginXWindow::PluginXWindow(cALGORITHM& plugin, CairoEngine& engine, Window parent)
    : m_Plugin(plugin), m_Engine(engine), m_Plugged(std::make_unique<PluginWindow>(plugin)),
      m_Window(plugin.GetAlgName().c_str(), m_Plugged->GetSize(), parent) {
    m_Window.onFrame = [this] { Live(); };
    m_Window.onClose = [this] { m_Plugged.reset(); };
}

int PluginXWindow::Open() {
    if (const int error = m_Plugged->Open(m_Window.GetNative())) return error;
    platform::set_focus(m_Plugged->GetNative());   // keys work before the first click
    m_Plugged->GetGUI()->EnableNoAlwaysDraw(true); // the window keeps its picture
    m_Plugged->onUpdate = [this] { Draw(); };
    return 0;
}

/// What a host does all the time.
void PluginXWindow::Live() {
    if (onFrame) onFrame();
    m_Plugin.GetMeterManager().ReadFromDSP();
    // Fetched before DoIdle, so that the handle can still be tested if the window closes during
    // that call.
    platform::window* const window = m_Window.GetNative();
    m_Plugin.DoIdle(3);
    if (!platform::is_window(window) || !GetGUI()) return; // closed while the plug-in asked the user
    const platform::extent size = m_Plugged->GetSize();
    if (size != m_Window.GetSize()) {
        m_Window.Resize(size);
        PluginViewManager::ResizeView(m_Plugged->GetView(), uint16_t(size.width), uint16_t(size.height),
                                      true);
        // What was kept has the old size, so changes alone would not fill the window.
        m_Plugged->GetGUI()->SetNeedToRedrawGUI();
        if (onResize) onResize(size);
    }
    platform::invalidate(m_Plugged->GetNative());
}

/// The GUI draws what has changed since the last time.
void PluginXWindow::Draw() {
    CStandardGUI_X& gui = *m_Plugged->GetGUI();
    m_Window.Paint([&](cairo_t* context) {
        const auto draw = [&] {
            m_Engine.Draw(context, static_cast<char*>(m_Drawn.GetStreamMemObj().GetPtr()));
            // The same writer records the text field next; without this the GUI's instructions
            // would be replayed with it.
            m_Drawn.ClearStream();
        };
        const double scale = GetPixelsPerUnit(gui);
        cairo_save(context);
        cairo_scale(context, scale, scale);
        gui.GetDrawInstructions(m_Drawn);
        draw();
        cairo_restore(context);

        // The field is measured in pixels, so it comes after cairo_restore has taken the scale
        // away.
        m_Drawn.OpenStream({});
        const bool hasTextField = DrawTextField(m_Drawn, m_Plugged->GetNative());
        m_Drawn.CloseFrame(kvGS::eEndStream);
        draw();
        // A field that has just closed is still in the kept picture. This asks for a redraw once,
        // on the step from true to false.
        if (std::exchange(m_HadTextField, hasTextField) && !hasTextField) gui.SetNeedToRedrawGUI();
        return m_Engine.TakeDrawn();
    });
}
