#include "Core/Library.h"

#include <dlfcn.h>

namespace {

void* OwnModule() {
    Dl_info info{};
    return dladdr(reinterpret_cast<void*>(&OwnModule), &info) ? info.dli_fbase : nullptr;
}

void* const g_LibraryInstance = OwnModule();

} // namespace

void* LibraryInstance() { return g_LibraryInstance; }
