/*
 * Plays a user at the plug-in's window by sending mouse events to it, and saves pictures of it on
 * the way. Drag and Click find a control, take its centre and leave the events to Mouse; they
 * return false if there is no such control, and ShowWindow then skips that step. The order of the
 * steps matters, since Undo, Redo and the switch of setups act on what the earlier ones did.
 */
#include "Picture.h"
#include "PluginWindow.h"
#include "Shows.h"

#include <GUI/ControlBase/GUIControl.h>
#include <GUI/Frame/StandardGUI.h>
#include <GUI/Toolbar/ToolbarButton.h>
#include <Platform/input.h>

#include <cstdio>
#include <string>

namespace {

/// The plug-in's window, on the desktop that every process has: no screen is needed.
class Window : public PluginWindow {
public:
    using PluginWindow::PluginWindow;

    // What a user does. False: the plug-in has no such control.
    bool Drag(const char* control, int right, int up);
    bool Click(const char* button);

    int SavePicture(cALGORITHM& plugin, const FM::KCStPath& file);

private:
    /// From place to place in the GUI.
    void Mouse(KCPoint2D<short> from, KCPoint2D<short> to);
};

void Window::Mouse(KCPoint2D<short> from, KCPoint2D<short> to) {
    const double scale = GetGUI()->GetGuiScalingFactor();
    const auto send = [&](platform::mouse_kind kind, KCPoint2D<short> place) {
        // Controls have their places in unscaled GUI units, the window gets scaled ones: at 1.5,
        // (100, 40) becomes (150, 60).
        place.Scale(scale);
        platform::mouse(GetNative(), kind, {place.x, place.y}, platform::button::left);
        // Each event is handled before the next one is sent, so the control sees press, move and
        // release one after the other.
        platform::run_pending();
    };
    send(platform::mouse_kind::down, from);
    // A click stays in its place and has no move.
    if (to != from) send(platform::mouse_kind::move, to);
    send(platform::mouse_kind::up, to);
}

bool Window::Drag(const char* name, int right, int up) {
    KCGUIControl* control = GetGUI()->GetControlPtrByName(name);
    if (!control) return false;
    const KCPoint2D<short> centre = control->GetSelectionBitmapRect().Center();
    // On the screen y grows downwards, so going up by 80 takes 80 from it.
    Mouse(centre, centre + KCPoint2D<short>(short(right), short(-up)));
    return true;
}

bool Window::Click(const char* type) {
    X_CToolbarButton* button = GetGUI()->GetToolBarControl(KCFixedString<63>(type));
    if (!button) return false;
    const KCPoint2D<short> centre = button->GetDrawableRect().Center();
    Mouse(centre, centre);
    return true;
}

int Window::SavePicture(cALGORITHM& plugin, const FM::KCStPath& file) {
    plugin.DoIdle(3); // the controls follow their parameters
    kvGS::KCGraphicStreamBinaryWriter writer;
    GetGUI()->GetDrawInstructions(writer);
    // Without the colons the name would mean this method, not the function from Picture.h.
    const int error = ::SavePicture(writer, file);
    if (!error) std::printf("  %s\n", file.GetNativePathString().c_str());
    return error;
}

} // namespace

int ShowWindow(cALGORITHM& plugin, const FM::KCStPath& folder) {
    std::puts("\nIts window");
    Window window(plugin);
    if (const int error = window.Open(nullptr)) return error;
    if (const int error = window.SavePicture(plugin, FM::KCStPath(folder, "Window.png"))) return error;
    for (const char* knob : {"Gain", "Mid Gain"})
        if (window.Drag(knob, 0, 80)) ShowGains(plugin, ("after a user turned " + std::string(knob)).c_str());
    if (const int error = window.SavePicture(plugin, FM::KCStPath(folder, "WindowTurned.png"))) return error;
    if (window.Click("Undo")) ShowGains(plugin, "after a click on Undo");
    if (window.Click("Redo")) ShowGains(plugin, "and on Redo");
    // What follows needs a second setup; without the button the show of the window ends here, and
    // well.
    if (!window.Click("Switch")) return 0;
    if (window.Click("NextPreset")) ShowGains(plugin, "in setup B, with the next preset");
    // Up by -40 is down by 40, together with 100 to the right.
    if (window.Drag("Mid", 100, -40)) ShowGains(plugin, "with the middle of the curve dragged down");
    const int error = window.SavePicture(plugin, FM::KCStPath(folder, "WindowSetupB.png"));
    // The plug-in outlives this window, so it goes back to its first setup even if the picture
    // failed.
    window.Click("Switch");
    ShowGains(plugin, "back in setup A");
    return error;
}
