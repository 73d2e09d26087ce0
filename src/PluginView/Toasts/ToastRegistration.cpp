/*
 * Makes the program known to the desktop in two steps: a Start menu shortcut with the
 * application's id, then a user setting that leads from the activator to this program. The
 * shortcut is written only when it can't be loaded or has another target, while the setting is
 * written even if the shortcut is kept.
 */
#include "PluginView/Toasts/ToastRegistration.h"

#include "Core/ASCII.h"
#include "Core/System.h"
#include "Files/File.h"
#include "Platform/files.h"
#include "Platform/settings.h"
#include "PluginView/Toasts/Toasts.h"

namespace kvKelvoV13_1_0_186::Utils::Toasts {
namespace {

constexpr uint32_t kInvalidArgument = 0x80070057, kFail = 0x80004005;
// The shortcut and the key of the setting both carry this id and must agree.
constexpr const char* kActivator = "{5B0F6D4E-9A3C-4E57-8C61-2F7A90D1B3E8}";

} // namespace

void RegisterApplication(const std::string& name) {
    constexpr size_t longest = 259;
    const std::string id = "KelvoAudio." + name;
    // The limit includes the prefix of 11 characters, which leaves 248 bytes for the name.
    if (id.size() > longest) throw KCComException(kInvalidArgument);
    std::string folder;
    FM::KCStPath program;
    // A slash would lead the shortcut into another folder. These cases end quietly, with no
    // exception and nothing written.
    if (name.find('/') != name.npos || !platform::standard_folder(platform::folder::roaming_data, folder) ||
        GetPathToCurrentApplication(program) != eNoErr)
        return;
    const std::string target = program.GetNativePathString().c_str();
    const FM::KCStPath file((folder + "/Microsoft/Windows/Start Menu/Programs/" + name + ".lnk").c_str());
    const std::string path = file.GetNativePathString().c_str();

    platform::shortcut old;
    const bool isOurs = platform::load_shortcut(path.c_str(), old) && CompareNames(old.target, target) == 0;
    if (!isOurs) {
        FM::CreateFolder(file.GetParent());
        if (!platform::save_shortcut(path.c_str(), {target, name, "", id, kActivator}))
            throw KCComException(kFail);
    }
    const std::string key = std::string("SOFTWARE\\Classes\\CLSID\\") + kActivator + "\\LocalServer32";
    if (!platform::write_setting(platform::setting_root::user, platform::setting_view::common, key.c_str(),
                                 "", target))
        throw KCComException(kFail);
}

} // namespace kvKelvoV13_1_0_186::Utils::Toasts
