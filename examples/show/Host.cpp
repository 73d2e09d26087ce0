// Finds a plug-in, loads it and shows it living. Shows.h has what there is to see.

#include "Instance.h"
#include "Shows.h"

#include <Algorithm/PublicAlg.h>
#include <Core/System.h>
#include <Resources/ResourceManager.h>

#include <cstdio>
#include <filesystem>
#include <stdexcept>

namespace {

/// Also of "Equaliser.bundle/", as a shell completes it.
FM::KCStPath PathOf(const char* text) {
    // "Equaliser.bundle/" has no file name after its last slash, so its parent path is taken,
    // which is the same path without the slash.
    const std::filesystem::path path = std::filesystem::absolute(text).lexically_normal();
    return FM::KCStPath((path.has_filename() ? path : path.parent_path()).c_str(), true);
}

// An error skips the later steps that return one, but undo, automation and remote control are
// shown all the same. The desktop comes last, as it waits for a person, and only without an error
// and with a window.
int Show(Instance& instance, const FM::KCStPath& folder) {
    cALGORITHM& plugin = instance.GetPlugin();
    ProcessCode& code = instance.GetCode();
    ShowResources(plugin.ResourceContainer());
    std::printf("\n%s, version %s\n", plugin.GetAlgName().c_str(),
                CPublicAlg(&plugin).GetVersNumString().c_str());
    ShowParameters(plugin);
    int error = ShowSound(plugin, code, folder);
    // Tells a plug-in with a window from one without, before anything tries to open it.
    const bool hasWindow = RM::DoesResourceExist(plugin.ResourceContainer(), KCResKey("GUIXML", 1000));
    if (!error && hasWindow) error = ShowWindow(plugin, folder);
    if (!error) error = ShowCurve(plugin, folder);
    if (!error) error = ShowPresets(plugin, folder);
    ShowUndo(plugin);
    ShowAutomation(plugin);
    ShowRemote(plugin, code);
    return error || !hasWindow ? error : ShowDesktop(plugin, code);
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
    // A folder that is there already is no failure.
    std::filesystem::create_directories(argv[2], failure);
    if (failure) {
        std::fprintf(stderr, "%s can't be made: %s\n", argv[2], failure.message().c_str());
        return 1;
    }

    FM::KCStPath host;
    Utils::GetPathToCurrentApplication(host);
    // Relative to the program's own path, so the working directory doesn't matter.
    int error = ShowComponents(FM::KCStPath(host, "../../EqualiserHost.bundle"));
    try {
        // The plug-in is loaded even if the scan failed, so a failure to load is reported in
        // either case; only the show depends on the scan.
        Instance instance(path);
        if (!error) error = Show(instance, folder);
    } catch (const std::runtime_error& failure) {
        std::fprintf(stderr, "%s %s\n", argv[1], failure.what());
        return 1;
    }
    if (error) std::fprintf(stderr, "%s (%d)\n", KTErrName(error), error);
    // Any failure gives 1; wrong arguments have given 2 above.
    return error ? 1 : 0;
}
