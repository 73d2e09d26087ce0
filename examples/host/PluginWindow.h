#pragma once

#include <Algorithm/Algorithm.h>
#include <Platform/geometry.h>
#include <PluginView/EventData.h>
#include <PluginView/PluginView.h>

#include <functional>

/// A plug-in's GUI, and the view that shows it. The GUI lives as long as this object.
class PluginWindow {
public:
    explicit PluginWindow(cALGORITHM& plugin);
    ~PluginWindow();
    PluginWindow(const PluginWindow&) = delete;
    PluginWindow& operator=(const PluginWindow&) = delete;

    /// In a window of the host; null: by itself.
    int Open(platform::window* parent);

    /// Null when the plug-in has none.
    CStandardGUI_X* GetGUI() const { return m_GUI; }
    KSPluginView* GetView() const { return m_View; }
    /// The view's window.
    platform::window* GetNative() const;
    /// In pixels, at 96 DPI as long as it isn't open; the user may choose another one, or a skin.
    platform::extent GetSize() const;

    /// Draws the GUI. Without it nobody sees the view.
    std::function<void()> onUpdate;

private:
    static bool HandleEvent(void* view, PluginViewManager::KEEventTypes type,
                            PluginViewManager::KCEventData* event, void* self);

    cALGORITHM& m_Plugin;
    CStandardGUI_X* m_GUI = nullptr;
    int m_Error = 0; ///< why there is none
    KSPluginView* m_View = nullptr;
};
