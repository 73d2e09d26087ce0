/*
 * Puts each input into one in-memory file, loads it as a module and walks its types, names and
 * contents. A listed resource that can't be looked up aborts.
 */
#include "Platform/modules.h"

#include <cstdlib>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

using namespace platform;

/// A module file from anywhere: every resource that it lists can be found and read.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const int file = memfd_create("module", MFD_CLOEXEC);
    static const std::string path = "/proc/self/fd/" + std::to_string(file);
    // Truncating first drops the tail of a longer former input, since the file is kept between
    // runs.
    if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != static_cast<ssize_t>(size)) return 0;

    module* opened = load_module(path.c_str(), true);
    std::vector<resource_name> types, names;
    if (opened) resource_types(opened, types);
    for (const resource_name& type : types) {
        names.clear();
        if (!resource_names(opened, type, names)) abort();
        for (const resource_name& name : names) {
            std::span<const uint8_t> found;
            if (!find_resource(opened, type, name, found)) abort();
            // The copy touches every byte of the span, so one that leaves readable memory fails
            // here.
            std::string copy(found.begin(), found.end());
            if (copy.size() > size) abort();
        }
    }
    if (opened) unload_module(opened);
    return 0;
}
