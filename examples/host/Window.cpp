/*
 * Takes a plug-in's window through a user's session and prints the gains after the steps.
 * ShowWindow creates the GUI with a view, sends mouse messages to the view's native window, and
 * saves three pictures as SVG files. The order of the steps matters: Undo and Redo need the drag
 * before them, and the second Switch leads back from the setup that the first one chose.
 */
#include "GUIEvents.h"
#include "Picture.h"
#include "Shows.h"

#include <GUI/ControlBase/GUIControl.h>
#include <GUI/Toolbar/ToolbarButton.h>
#include <Platform/input.h>
#include <PluginView/PluginView.h>
#include <Resources/ResKey.h>

#include <cstdio>

using namespace PluginViewManager;

namespace {

/// The plug-in's window, on the desktop that every process has: no screen is needed.
class Window {
public:
    Window(cALGORITHM& plugin, KTResContainerType*& container);
    ~Window();

    // What a user does
    void Drag(const char* control, int right, int up);
    void Click(const char* button);

    int SavePicture(const FM::KCStPath& file);

private:
    void Mouse(KCPoint2D<short> from, KCPoint2D<short> to);

    cALGORITHM& m_Plugin;
    // Refers to the caller's own pointer, which must outlive this object: the GUI is created from
    // it, and SavePicture takes the images from it.
    KTResContainerType*& m_Container;
    CStandardGUI_X* m_GUI = nullptr;
    KSPluginView* m_View = nullptr;
};

Window::Window(cALGORITHM& plugin, KTResContainerType*& container)
    : m_Plugin(plugin), m_Container(container) {
    KCResKey description("GUIXML", 1000);
    // After a failure m_GUI stays null. Drag and Click then do nothing, and SavePicture returns an
    // error.
    if (plugin.CreateGuiAndAddToMap(container, description, "Primary") != 0) return;
    m_GUI = plugin.GetGUIPtr("Primary");
    KURect<short> rect;
    m_GUI->GetViewRect(rect);
    KCPluginViewCreateOptions options;
    options.size = {rect.Width(), rect.Height()};
    options.eventHandler = PassEventToGUI;
    options.userData = m_GUI;
    // Without a view the GUI stays inactive, but SavePicture can still ask it for its drawing.
    if (CreatePluginView(options, m_View) == 0) m_GUI->ActivateWindow(m_View);
}

Window::~Window() {
    // The GUI lets go of the view before the view is disposed, and is itself disposed last.
    if (m_GUI) m_GUI->DeactivateWindow();
    DisposePluginView(m_View);
    m_Plugin.DisposeGuiAndRemoveFromMap("Primary");
}

void Window::Mouse(KCPoint2D<short> from, KCPoint2D<short> to) {
    void* native = nullptr;
    if (GetNativeView(m_View, native) != 0) return;
    const auto send = [&](platform::mouse_kind kind, KCPoint2D<short> place) {
        platform::mouse(static_cast<platform::window*>(native), kind, {place.x, place.y},
                        platform::button::left);
        // Handles the message before the next is sent, so the GUI has dealt with the press when
        // the move comes.
        platform::run_pending();
    };
    send(platform::mouse_kind::down, from);
    // A click starts and ends at one point, so it is just a press and a release.
    if (to != from) send(platform::mouse_kind::move, to);
    send(platform::mouse_kind::up, to);
}

void Window::Drag(const char* name, int right, int up) {
    KCGUIControl* control = m_GUI ? m_GUI->GetControlPtrByName(name) : nullptr;
    // An unknown name is passed over without a message; the gains printed next then show no
    // change.
    if (!control) return;
    const KCPoint2D<short> centre = control->GetSelectionBitmapRect().Center();
    // `up` is positive upwards, while y grows downwards. From a centre at (50, 200), 80 up ends at
    // (50, 120).
    Mouse(centre, centre + KCPoint2D<short>(short(right), short(-up)));
}

void Window::Click(const char* type) {
    X_CToolbarButton* button = m_GUI ? m_GUI->GetToolBarControl(KCFixedString<63>(type)) : nullptr;
    if (!button) return;
    const KCPoint2D<short> centre = button->GetDrawableRect().Center();
    Mouse(centre, centre);
}

int Window::SavePicture(const FM::KCStPath& file) {
    if (!m_GUI) return eInstanciationFailed;
    m_Plugin.DoIdle(3); // the controls follow their parameters
    kvGS::KCGraphicStreamBinaryWriter writer;
    m_GUI->GetDrawInstructions(writer);
    // The colons reach the free function; the bare name would find this method, which takes a file
    // alone.
    const int error = ::SavePicture(writer, m_Container, file);
    if (!error) std::printf("  %s\n", file.GetNativePathString().c_str());
    return error;
}

} // namespace

int ShowWindow(cALGORITHM& plugin, KTResContainerType*& container, const FM::KCStPath& folder) {
    std::puts("\nIts window");
    Window window(plugin, container);
    if (const int error = window.SavePicture(FM::KCStPath(folder, "Window.svg"))) return error;
    window.Drag("Mid Gain", 0, 80);
    ShowGains(plugin, "after a user turned Mid Gain");
    if (const int error = window.SavePicture(FM::KCStPath(folder, "WindowTurned.svg"))) return error;
    window.Click("Undo");
    ShowGains(plugin, "after a click on Undo");
    window.Click("Redo");
    ShowGains(plugin, "and on Redo");
    window.Click("Switch");
    window.Click("NextPreset");
    ShowGains(plugin, "in setup B, with the next preset");
    // A negative `up` goes down: 100 pixels to the right and 40 down.
    window.Drag("Mid", 100, -40);
    ShowGains(plugin, "with the middle of the curve dragged down");
    // Kept until the end, so that the switch back to setup A takes place even if this picture
    // fails.
    const int error = window.SavePicture(FM::KCStPath(folder, "WindowSetupB.svg"));
    window.Click("Switch");
    ShowGains(plugin, "back in setup A");
    return error;
}
