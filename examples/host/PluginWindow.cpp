/*
 * Holds a plug-in's GUI and the native view that shows it. The constructor creates the GUI or
 * keeps the error for Open, which makes the view, activates the GUI in it and fits the size. The
 * view's events come back through a static handler, which leaves updates to the owner's callback
 * and passes the rest to the GUI.
 */
#include "PluginWindow.h"

#include "GUIEvents.h"

#include <PluginView/DragAndDrop.h>
#include <Resources/ResKey.h>

#include <cmath>

using namespace PluginViewManager;

PluginWindow::PluginWindow(cALGORITHM& plugin) : m_Plugin(plugin) {
    KCResKey description("GUIXML", 1000);
    m_Error = plugin.CreateGuiAndAddToMap(plugin.ResourceContainer(), description, "Primary");
    if (!m_Error) m_GUI = plugin.GetGUIPtr("Primary");
}

PluginWindow::~PluginWindow() {
    // Open's steps backwards: the GUI leaves the view before the view goes, and the GUI itself
    // goes last.
    if (m_GUI) m_GUI->DeactivateWindow();
    UnregisterOsForDragAndDrop(m_View);
    DisposePluginView(m_View);
    m_Plugin.DisposeGuiAndRemoveFromMap("Primary");
}

int PluginWindow::Open(platform::window* parent) {
    if (!m_GUI) return m_Error;
    const platform::extent size = GetSize();
    KCPluginViewCreateOptions options;
    options.parent = parent;
    options.size = {short(size.width), short(size.height)};
    options.eventHandler = HandleEvent;
    options.userData = this;
    const int error = CreatePluginView(options, m_View);
    if (error) return error;
    RegisterOsForDragAndDrop(m_View);
    m_GUI->ActivateWindow(m_View);
    // Measured again, as the scale may differ now that the view is open: 200 units are 300 pixels
    // at a scale of 1.5.
    const platform::extent scaled = GetSize();
    return ResizeView(m_View, uint16_t(scaled.width), uint16_t(scaled.height), true);
}

platform::window* PluginWindow::GetNative() const {
    void* native = nullptr;
    GetNativeView(m_View, native);
    return static_cast<platform::window*>(native);
}

platform::extent PluginWindow::GetSize() const {
    if (!m_GUI) return {1, 1}; // Open says why
    KURect<short> rect;
    m_GUI->GetViewRect(rect);
    const double scale = GetPixelsPerUnit(*m_GUI);
    return {int(std::lround(rect.Width() * scale)), int(std::lround(rect.Height() * scale))};
}

bool PluginWindow::HandleEvent(void* view, KEEventTypes type, KCEventData* event, void* userData) {
    auto& self = *static_cast<PluginWindow*>(userData);
    // For that reason self isn't touched after the call.
    if (type != eUpdate) return PassEventToGUI(view, type, event, self.m_GUI); // may close this window
    if (self.onUpdate) self.onUpdate();
    return true;
}
