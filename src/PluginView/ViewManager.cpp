#include "PluginView/ViewManager.h"

#include "Core/Errors.h"
#include "Platform/modules.h"
#include "Platform/windows.h"

#include <string>

namespace kvKelvoV13_1_0_186::PluginViewManager {

namespace {

constexpr const char* kClasses[] = {" Kelvo Native Window Class", " Kelvo OpenGL Window Class"};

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
    if (state.m_Module) Dispose();
    const std::string path = platform::module_path(module);
    state.m_Module = module;
    state.m_ModuleName = path.substr(path.rfind('/') + 1);

    int error = 0;
    for (const char* name : kClasses)
        if (!platform::register_class({.name = (state.m_ModuleName + name).c_str(), .double_clicks = true}))
            error = eGenericSystemError;
    if (!state.m_EndOfEditMessage)
        state.m_EndOfEditMessage = platform::named_message("Kelvo End Of Edit Session");
    return error;
}

int Dispose() {
    KSState& state = State();
    if (!state.m_Module) return 0;
    int error = 0;
    for (const char* name : kClasses)
        if (!platform::unregister_class((state.m_ModuleName + name).c_str())) error = eGenericSystemError;
    state.m_Module = nullptr;
    return error;
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
