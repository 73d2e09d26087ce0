// Finds a plug-in, loads it and shows it living. Shows.h has what there is to see.

#include "Shows.h"

#include <Algorithm/PublicAlg.h>
#include <Core/Bundle.h>
#include <Redis/PluginRedisReporter.h>
#include <Resources/ResourceManager.h>

#include <cstdio>
#include <filesystem>
#include <memory>

namespace {

using KTCreate = cALGORITHM* (*)(const KelvoComponentInfo&, KTResContainerType*&);

/// Everything that a host does before the first sound.
int Start(cALGORITHM& plugin, ProcessCode& code) {
    plugin.SetExecCallBack(ProcessCode::Call, code.Refcon());
    int error = plugin.FinishCreate();
    if (!error) error = plugin.InitInstanceData();
    if (!error) error = plugin.InitProcessCode();
    if (!error) error = plugin.InitData();
    if (error) return error;
    plugin.SetProcessActive(true);
    plugin.InitAlg(true);
    return 0;
}

int Show(cALGORITHM& plugin, ProcessCode& code, KTResContainerType*& container, const FM::KCStPath& folder) {
    std::printf("\n%s, version %s\n", plugin.GetAlgName().c_str(),
                CPublicAlg(&plugin).GetVersNumString().c_str());
    ShowParameters(plugin);
    ShowSound(plugin, code);
    int error = ShowWindow(plugin, container, folder);
    if (!error) error = ShowCurve(plugin, container, folder);
    if (!error) error = ShowPresets(plugin, folder);
    ShowUndo(plugin);
    ShowAutomation(plugin);
    ShowRemote(plugin, code);
    return error ? error : ShowDesktop(plugin, code, container);
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::fprintf(stderr, "usage: %s BUNDLE FOLDER\nPictures and presets go into the folder.\n", argv[0]);
        return 2;
    }
    const FM::KCStPath path(std::filesystem::absolute(argv[1]).c_str(), true);
    const FM::KCStPath folder(std::filesystem::absolute(argv[2]).c_str(), true);
    std::filesystem::create_directories(argv[2]);

    int error = ShowComponents(FM::KCStPath(path, "../EqualiserHost.bundle"));
    Utils::KCBundle bundle;
    bundle.SetUseCaching(false);
    KTResContainerType* container = nullptr;
    if (!error) error = bundle.Load(path);
    // With the module, in which the plug-in's dialogs are.
    if (!error) error = RM::AttachResContainer(bundle.GetNativeDLLRef(), container, 0);
    const auto create =
        reinterpret_cast<KTCreate>(error ? nullptr : bundle.GetFunctionPointerForName("CreateAlgorithm"));
    if (!create) {
        std::fprintf(stderr, "%s can't be loaded: %s\n", argv[1], KTErrName(error));
        return 1;
    }
    ShowResources(container);

    KelvoComponentInfo info;
    info.pluginFilePath = path;
    info.componentType = "ofPI";
    info.componentSubType = "EQ3M";
    info.shortName = "Equaliser";
    ProcessCode code;
    std::unique_ptr<cALGORITHM> plugin(create(info, container));
    KCPluginRedisReporter reporter(info, plugin.get()); // connects when there is a server
    plugin->SetRedisReporter(&reporter);
    error = Start(*plugin, code);
    if (!error) error = Show(*plugin, code, container, folder);
    plugin->Dispose();
    plugin.reset();
    RM::DetachResContainer(container);
    if (error) std::fprintf(stderr, "%s\n", KTErrName(error));
    return error ? 1 : 0;
}
