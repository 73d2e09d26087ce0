/*
 * Passes on LibraryInstance, declared by hand; its mangled name omits the return type.
 */
namespace kvKelvoV13_1_0_186 {
void* LibraryInstance();
}

extern "C" __attribute__((visibility("default"))) void* OldInstance() {
    return kvKelvoV13_1_0_186::LibraryInstance();
}
