/*
 * Maps named memory and unmaps it again by the handle that the caller carries from the opening to
 * the closing.
 */
#include "Core/SharedMem.h"

#include "Core/Errors.h"
#include "Platform/process.h"

namespace kvKelvoV13_1_0_186 {

int KCSharedMem::openSharedMem(const char* name, char** address, uint64_t size, void*& handle) {
    *address = static_cast<char*>(platform::map_shared(name, size, handle));
    return *address ? eNoErr : eFMEndOfFile;
}

int KCSharedMem::closeSharedMem(const char*, char** address, bool, uint64_t, void*& handle) {
    // Without a handle there is nothing to unmap, but the address is still cleared.
    if (handle) platform::unmap_shared(handle);
    *address = nullptr;
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186
