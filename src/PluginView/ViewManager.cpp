/*
 * Registers the two window classes of a module, takes them down again, and gives out their names
 * and the number of the end-of-edit message. All calls share one static record, from which the
 * class names are built: the module's file name plus a fixed ending. `Init` has to come first,
 * since before it the module's name is empty and the message number is 0.
 */
#include "PluginView/ViewManager.h"

#include "Core/Errors.h"
#include "Platform/modules.h"
#include "Platform/windows.h"
#include "PluginView/PluginViewWin.h"
#include "PluginView/SystemWindow.h"
#include "PluginView/Web/WebViewHost.h"

#include <string>

namespace kvKelvoV13_1_0_186::PluginViewManager {

namespace {

constexpr struct {
    const char* name;
    platform::procedure handler;
} kSystemWindow{" Kelvo Native Window Class", KCSystemWindow::SystemWindowEventHandler},
    kView{" Kelvo OpenGL Window Class", KCPluginViewWin::PluginViewEventHandler};

struct KSState {
    KTNativeDLLRefType* m_Module = nullptr;
    std::string m_ModuleName; ///< begins the names of the classes
    uint32_t m_EndOfEditMessage = 0;
};

KSState& State() {
    static KSState state;
    return state;
}

} // namespace

int Init(KTNativeDLLRefType* module, uint64_t) {
    KSState& state = State();
    if (module && state.m_Module == module) return 0;
    // The old classes go before m_ModuleName changes, because `Dispose` builds their names from
    // it.
    if (state.m_Module) Dispose();
    const std::string path = platform::module_path(module);
    state.m_Module = module;
    // Without a slash `rfind` gives npos, npos + 1 wraps to 0, and the whole path is kept.
    state.m_ModuleName = path.substr(path.rfind('/') + 1);

    int error = 0;
    for (const auto& [name, handler] : {kSystemWindow, kView})
        if (!platform::register_class({(state.m_ModuleName + name).c_str(), handler, true}))
            error = eGenericSystemError;
    if (!state.m_EndOfEditMessage)
        state.m_EndOfEditMessage = platform::named_message("Kelvo End Of Edit Session");
    return error;
}

int Dispose() {
    KSState& state = State();
    if (!state.m_Module) return 0;
    DisposeWebViews();
    int error = 0;
    for (const std::string& name : {ViewClass(), SystemWindowClass()})
        if (!platform::unregister_class(name.c_str())) error = eGenericSystemError;
    // The message number is kept, so a later `Init` needn't ask for it again.
    state.m_Module = nullptr;
    return error;
}

std::string SystemWindowClass() { return State().m_ModuleName + kSystemWindow.name; }
std::string ViewClass() { return State().m_ModuleName + kView.name; }
uint32_t EndOfEditMessage() { return State().m_EndOfEditMessage; }

} // namespace kvKelvoV13_1_0_186::PluginViewManager
