#pragma once

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// Memory that processes share by name. The caller keeps address and handle; both are null while it is
/// closed.
struct KELVO_API KCSharedMem {
    /// New memory is all zero. eFMEndOfFile when there is none, or less than asked for.
    static int openSharedMem(const char* name, char** address, uint64_t size, void*& handle);
    /// Only address and handle matter.
    static int closeSharedMem(const char* name, char** address, bool, uint64_t size, void*& handle);
};

} // namespace kvKelvoV13_1_0_186
