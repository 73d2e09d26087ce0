// How long the library's static objects live, all of them, also those of header libraries: until the library
// is unloaded. When the process ends they stay as they are. Other threads go on at that moment, and the
// program's own globals, which may still use a plug-in, go after the statics of a library that came with
// dlopen.
//
// The linker leads every registration of a static object's end here (--wrap in CMakeLists.txt).

#include "Platform/errors.h"

#include <atomic>
#include <dlfcn.h>
#include <new>

extern "C" void* __dso_handle;
extern "C" int __real___cxa_atexit(void (*end)(void*), void* object, void* module);

namespace platform {

namespace {

struct static_object {
    void (*end)(void*);
    void* object;
    static_object* earlier;
};

constinit std::atomic<static_object*> newest = nullptr;
constinit bool stays = false; // for the rest of the process

/// A program's own libraries are found through it before any of them starts, and never unloaded.
bool came_with_program() {
    Dl_info own{};
    dladdr(reinterpret_cast<void*>(&last_error), &own);
    void* program = dlopen(nullptr, RTLD_LAZY);
    const bool found = own.dli_sname && dlsym(program, own.dli_sname) == own.dli_saddr;
    dlclose(program);
    return found;
}

__attribute__((constructor(101))) void before_all_statics() {
    stays = came_with_program();
    // At the end of the process this runs before `unload`, otherwise after it.
    __real___cxa_atexit([](void*) { stays = true; }, nullptr, &__dso_handle);
}

__attribute__((destructor)) void unload() {
    if (stays) return;
    while (static_object* last = newest) {
        newest = last->earlier;
        last->end(last->object);
        delete last;
    }
}

} // namespace

} // namespace platform

extern "C" int __wrap___cxa_atexit(void (*end)(void*), void* object, void*) {
    using namespace platform;
    auto* added = new (std::nothrow) static_object{end, object, newest};
    if (!added) return -1;
    while (!newest.compare_exchange_weak(added->earlier, added)) {
    }
    return 0;
}
