#pragma once

#include <Core/MemObj.h>
#include <GUI/Frame/StandardGUI.h>
#include <PluginView/EventData.h>
#include <PluginView/PluginView.h>

/// Pixels for a unit of the GUI: the user chooses its size, and the display has a scale.
inline double GetPixelsPerUnit(const CStandardGUI_X& gui) {
    return gui.GetGuiScalingFactor() * PluginViewManager::GetDPIScaleFactor(gui.GetPluginView());
}

/// Hands the mouse, the keys, fingers and files from a view to the GUI that it shows. Make the view with this
/// handler:
///
///     options.eventHandler = PassEventToGUI;
///     options.userData = gui;
///
/// A host that also draws, or follows the size of its window, has a handler of its own and calls this one for
/// the rest. Afterwards the window may be closed, and the event and the GUI with it.
inline bool PassEventToGUI(void*, PluginViewManager::KEEventTypes type, PluginViewManager::KCEventData* event,
                           void* userData) {
    using namespace PluginViewManager;
    auto& gui = *static_cast<CStandardGUI_X*>(userData);
    const KCGUIEntryPoint entry(gui); // it lives until its own class has done with the event, too
    const double unitsPerPixel = 1 / GetPixelsPerUnit(gui);
    const auto scaled = [&] {
        event->ScaleEventData(unitsPerPixel, type == eMouseDown);
        return event;
    };
    bool handled = false;
    switch (type) {
    case eMouseDown: gui.DoMouseDownBase(scaled()); return true;
    case eMouseMove: gui.DoMouseMoveBase(scaled()); return true;
    case eMouseUp: gui.DoMouseUpBase(scaled()); return true;
    case eMouseWheel: gui.DoMouseWheelBase(scaled()); return true;
    case eFileDragOver: gui.DoFileDragOver(scaled(), handled); return true;
    case eFileDrop: gui.DoFileDrop(scaled()); return true;
    case eKeyDown: // the mouse is where it was
        event->SetEventDataScalingFactor(unitsPerPixel);
        gui.DoKey(event, handled);
        return handled;
    case eTouch: { // a list of fingers comes in place of the event
        auto& touches = *reinterpret_cast<Utils::KCStMemObj*>(event);
        auto* touch = static_cast<KCTouchEvent*>(touches.GetPtr());
        for (size_t count = touches.GetPtrSize() / sizeof *touch; count > 0; --count, ++touch) {
            touch->location.Scale(unitsPerPixel);
            touch->scalingFactor = unitsPerPixel;
        }
        gui.DoTouch(touches, handled);
        return handled;
    }
    default: return false;
    }
}
