#pragma once

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186::KPAPI_PROCESS_MEMORY {

/// The samples of one channel as native process code takes them. The record owns them.
struct KelvoSoundBuf {
    float* m_Samples = nullptr;
    int32_t m_Step = 1; ///< sample i is at index step * i
    int32_t m_Reserved1 = 1;
    int64_t m_Reserved2[2] = {};
};
static_assert(sizeof(KelvoSoundBuf) == 32);

} // namespace kvKelvoV13_1_0_186::KPAPI_PROCESS_MEMORY
