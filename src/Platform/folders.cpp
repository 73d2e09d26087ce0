#include "Platform/files.h"

#include <boost/filesystem/operations.hpp>

#include <cstdlib>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace platform {

static std::string without_last_slash(std::string path) {
    while (path.size() > 1 && path.back() == '/') path.pop_back();
    return path;
}

/// A folder that the environment names; relative ones don't count.
static std::string from_environment(const char* variable, const std::string& otherwise) {
    const char* value = getenv(variable);
    return value && value[0] == '/' ? without_last_slash(value) : otherwise;
}

static std::string home() {
    std::string folder = from_environment("HOME", "");
    if (!folder.empty()) return folder;
    std::vector<char> buffer(16384);
    passwd entry{};
    passwd* found = nullptr;
    getpwuid_r(getuid(), &entry, buffer.data(), buffer.size(), &found);
    return found && found->pw_dir && found->pw_dir[0] == '/' ? without_last_slash(found->pw_dir) : "";
}

static std::string under_home(const char* name) {
    std::string folder = home();
    return folder.empty() ? folder : folder + name;
}

static std::string roaming() { return from_environment("XDG_CONFIG_HOME", under_home("/.config")); }

/// The folder for all users with our own in it; none that everybody may write to. Without one the first will
/// do.
static std::string machine_data() {
    const char* list = getenv("XDG_DATA_DIRS");
    std::string first;
    for (std::string_view rest = list ? list : ""; !rest.empty();) {
        size_t end = rest.find(':');
        std::string folder = without_last_slash(std::string(rest.substr(0, end)));
        rest = end == rest.npos ? std::string_view() : rest.substr(end + 1);
        struct stat status {};
        if (folder.empty() || folder[0] != '/') continue;
        if (stat(folder.c_str(), &status) == 0 && (status.st_mode & S_IWOTH)) continue;
        if (access((folder + "/Kelvo Audio").c_str(), F_OK) == 0) return folder;
        if (first.empty()) first = folder;
    }
    return first.empty() ? "/usr/local/share" : first;
}

/// The user's own choice, a line such as XDG_DESKTOP_DIR="$HOME/Desktop"; or a folder below home.
static std::string user_folder(const std::string& variable, const char* otherwise) {
    std::string choices;
    uint32_t reason = last_error();
    read_file((roaming() + "/user-dirs.dirs").c_str(), choices);
    set_last_error(reason);
    std::string start = "\n" + variable + "=\"";
    choices.insert(0, 1, '\n');
    size_t at = choices.rfind(start);
    size_t end = at == choices.npos ? at : choices.find('"', at + start.size());
    if (end == choices.npos) return under_home(otherwise);
    std::string folder = choices.substr(at + start.size(), end - at - start.size());
    if (folder.starts_with("$HOME")) folder = home() + folder.substr(5);
    return folder.starts_with("/") ? without_last_slash(folder) : under_home(otherwise);
}

static std::string locate(folder which) {
    switch (which) {
    case folder::system:
    case folder::common_programs: return "/usr/lib";
    case folder::machine_data: return machine_data();
    case folder::roaming_data: return roaming();
    case folder::local_data: return from_environment("XDG_DATA_HOME", under_home("/.local/share"));
    case folder::common_desktop: return user_folder("XDG_PUBLICSHARE_DIR", "/Public") + "/Desktop";
    case folder::desktop: return user_folder("XDG_DESKTOP_DIR", "/Desktop");
    case folder::documents: return user_folder("XDG_DOCUMENTS_DIR", "/Documents");
    case folder::shared_files: return user_folder("XDG_PUBLICSHARE_DIR", "/Public");
    case folder::home: return home();
    case folder::start_up: return roaming() + "/autostart";
    case folder::temporary: return from_environment("TMPDIR", "/tmp");
    }
    return "";
}

static std::string below(const std::string& root, folder which) {
    static constexpr const char* k_names[] = {"system",         "machine",  "roaming",         "local",
                                              "common_desktop", "desktop",  "documents",       "shared",
                                              "home",           "start_up", "common_programs", "temporary"};
    return root + "/" + k_names[int(which)];
}

bool standard_folder(folder which, std::string& path, bool create) {
    if (which < folder::system || which > folder::temporary) return fail(error_bad_argument);
    std::string root = from_environment("KELVO_PLATFORM_ROOT", "");
    std::string found = root.empty() ? locate(which) : below(root, which);
    if (found.empty() || found[0] != '/') return fail(error_missing_path);
    if (create) {
        boost::system::error_code error;
        boost::filesystem::create_directories(found, error);
        if (error) return fail(from_errno(error.value()));
    }
    path = std::move(found);
    return true;
}

} // namespace platform
