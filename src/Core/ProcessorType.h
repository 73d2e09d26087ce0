#pragma once

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// Chooses among the variants of a plug-in's process code. The values between the named ones are older
/// processors and run the generic code.
enum ProcessorType : int32_t {
    eProcessorGeneric = 0,
    eProcessorMultiCore = 10,
    eProcessorMultiCoreAVX = 11,
    eProcessorMultiCoreAVX512 = 12,
};

} // namespace kvKelvoV13_1_0_186
