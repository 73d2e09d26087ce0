// Finds a plug-in, loads it and shows it living. Shows.h has what there is to see.

#include "Shows.h"

#include <Algorithm/PublicAlg.h>
#include <Automation/PluginRedisReporter.h>
#include <Core/Bundle.h>
#include <Core/System.h>
#include <Platform/errors.h>
#include <Resources/ResourceManager.h>
#include <Scanner/SubCompTypeScanner.h>

#include <algorithm>
#include <cstdio>
#include <dlfcn.h>
#include <filesystem>
#include <memory>

namespace {

using KTCreate = cALGORITHM* (*)(const KelvoComponentInfo&, KTResContainerType*&);

/// Host and plug-in share objects, so they need the same version of the library.
bool HasMyLibrary(const Utils::KCBundle& plugin) {
    // This is the mangled name of cALGORITHM::Dispose(), since dlsym knows nothing of C++ names.
    // It has to follow the declaration: after a change of name or parameters, neither lookup would
    // find the function.
    constexpr const char* dispose = "_ZN10cALGORITHM7DisposeEv"; // each version has its own
    // The first lookup searches the plug-in's module and what that depends on, the second the
    // global scope of this process. One shared copy of the library gives one address twice. A
    // second copy gives another address, and a plug-in without the library gives null.
    return dlsym(plugin.GetNativeDLLRef(), dispose) == dlsym(RTLD_DEFAULT, dispose);
}

/// Also of "Equaliser.bundle/", as a shell completes it.
FM::KCStPath PathOf(const char* text) {
    // A trailing slash leaves an empty file name, so that "/a/Equaliser.bundle/" goes on as its
    // parent path, "/a/Equaliser.bundle". Without a slash the path stays as it is.
    const std::filesystem::path path = std::filesystem::absolute(text).lexically_normal();
    return FM::KCStPath((path.has_filename() ? path : path.parent_path()).c_str(), true);
}

/// The first component for this processor.
int FindComponent(KTResContainerType*& container, KelvoComponentInfo& info) {
    // The info comes in with the path of the file and goes out replaced as a whole by the
    // component found. On an error it stays as it was.
    RM::KCResContainerUser resources(container);
    std::vector<KelvoComponentInfo> components;
    if (const int error = SubCompTypeScanner(info).BuildSubComponentList(resources, components)) return error;
    const auto native = std::ranges::find_if(components, cALGORITHM::DecideIsNativeFromComponentType,
                                             &KelvoComponentInfo::componentType);
    // A file may describe components and still have none for this processor; that counts as an
    // error as well.
    if (native == components.end()) return eNotAPluginFile;
    info = *native;
    return 0;
}

/// Everything that a host does before the first sound.
int Start(cALGORITHM& plugin, ProcessCode& code) {
    // The first error skips the steps that can fail after it and is returned. The three calls at
    // the end report nothing, and are reached when everything before them has succeeded.
    plugin.SetMainThreadRef(kvThread::GetCurrentThreadRef());
    plugin.SetExecCallBack(ProcessCode::Call, code.Refcon());
    int error = plugin.FinishCreate();
    if (!error) error = plugin.InitInstanceData();
    if (!error) error = plugin.InitProcessCode();
    if (!error && plugin.GetNativeProcessFunc()) // without "CanRunOn" it has no memory
        error = plugin.SetCurrentProcessor(plugin.GetDefaultProcessorForComponent());
    if (!error) code.Attach(plugin);
    if (!error) error = plugin.InitData();
    if (error) return error;
    plugin.SetProcessActive(true);
    plugin.InitAlg(true);
    plugin.UpdateDSPCoefs(true); // from now on its pages reach it
    return 0;
}

// An error passes over the later steps that could fail, and is what comes back. Undo, automation
// and remote control neither take nor give an error, so they are shown even after one.
int Show(cALGORITHM& plugin, ProcessCode& code, KTResContainerType*& container, const FM::KCStPath& folder) {
    std::printf("\n%s, version %s\n", plugin.GetAlgName().c_str(),
                CPublicAlg(&plugin).GetVersNumString().c_str());
    ShowParameters(plugin);
    int error = ShowSound(plugin, code, folder);
    const bool hasWindow = RM::DoesResourceExist(container, KCResKey("GUIXML", 1000));
    if (!error && hasWindow) error = ShowWindow(plugin, container, folder);
    if (!error) error = ShowCurve(plugin, container, folder);
    if (!error) error = ShowPresets(plugin, folder);
    ShowUndo(plugin);
    ShowAutomation(plugin);
    ShowRemote(plugin, code);
    // This reads as (error || !hasWindow) ? error : ShowDesktop(...). A plug-in without a window
    // therefore ends with 0, which is a success.
    return error || !hasWindow ? error : ShowDesktop(plugin, code, container);
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::fprintf(stderr, "usage: %s PLUGIN FOLDER\nPictures, sounds and presets go into the folder.\n",
                     argv[0]);
        return 2;
    }
    const FM::KCStPath path = PathOf(argv[1]), folder = PathOf(argv[2]);
    std::error_code failure;
    // With an error code as argument this doesn't throw. A folder that is there already is no
    // failure.
    std::filesystem::create_directories(argv[2], failure);
    if (failure) {
        std::fprintf(stderr, "%s can't be made: %s\n", argv[2], failure.message().c_str());
        return 1;
    }

    FM::KCStPath host;
    Utils::GetPathToCurrentApplication(host);
    int error = ShowComponents(FM::KCStPath(host, "../../EqualiserHost.bundle"));
    Utils::KCBundle bundle;
    bundle.SetUseCaching(false);
    KTResContainerType* container = nullptr;
    if (!error) error = bundle.Load(path);
    // With the module, in which the plug-in's dialogs are.
    const unsigned where = FM::IsBundlePath(path) ? 0 : 2; // a module alone has its resources in itself
    if (!error) error = RM::AttachResContainer(bundle.GetNativeDLLRef(), container, where);
    const auto create =
        reinterpret_cast<KTCreate>(error ? nullptr : bundle.GetFunctionPointerForName("CreateAlgorithm"));
    // Asked before the error is looked at, so that a wrong library is named as the cause even if
    // attaching the resources has failed, too. Without a loaded module there would be nothing to
    // search.
    if (bundle.IsLoaded() && !HasMyLibrary(bundle)) {
        std::fprintf(stderr, "%s was built with another version of KelvoLib, or without it\n", argv[1]);
        return 1;
    }
    // There is no function after an earlier error, or when the module doesn't export it. In the
    // second case error is still 0, and eNotAPluginFile supplies the text.
    if (!create) {
        const bool lacksLibrary = error && platform::last_error() == platform::error_missing_module;
        std::fprintf(stderr, "%s can't be loaded: %s (%d)\n", argv[1],
                     lacksLibrary ? "its version of KelvoLib isn't installed, or another library"
                                  : KTErrName(error ? error : eNotAPluginFile),
                     error);
        return 1;
    }
    ShowResources(container);

    KelvoComponentInfo info;
    info.pluginFilePath = path;
    if ((error = FindComponent(container, info))) {
        std::fprintf(stderr, "%s doesn't say what is in it: %s (%d)\n", argv[1], KTErrName(error), error);
        return 1;
    }
    ProcessCode code("    ");
    std::unique_ptr<cALGORITHM> plugin(create(info, container));
    KCPluginRedisReporter reporter(info, plugin.get()); // connects when there is a server
    // The plug-in gets the address of a local object. That one outlives it, because the plug-in is
    // deleted by the reset() below and not at the end of main.
    plugin->SetRedisReporter(&reporter);
    error = Start(*plugin, code);
    if (!error) error = Show(*plugin, code, container, folder);
    // This is also the way out after a failed start. The plug-in goes before the container that it
    // was created with, and the bundle with its code is a local that outlives both.
    plugin->Dispose();
    plugin.reset();
    RM::DetachResContainer(container);
    if (error) std::fprintf(stderr, "%s (%d)\n", KTErrName(error), error);
    return error ? 1 : 0;
}
