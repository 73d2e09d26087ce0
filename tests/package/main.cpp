#include <Core/Library.h>
#include <Platform/modules.h>

int main() {
    std::span<const uint8_t> source;
    std::string version;
    bool found =
        platform::find_resource(platform::program(), "TEXT", 100, source) && source[0] == '#' &&
        platform::version_text(platform::module_path(platform::program()).c_str(), "FileVersion", version);
    return LibraryInstance() && found && version == "3.1" ? 0 : 1;
}
