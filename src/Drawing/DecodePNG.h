#pragma once

#include "Export.h"

#include "Core/MemObj.h"

namespace kvKelvoV13_1_0_186 {

/// A decoded PNG, its channels and depth as they are in the file.
struct KSDecodedPNG {
    unsigned int width = 0, height = 0;
    int bitDepth = 0; ///< of one channel
    int channels = 0;
    uint64_t rowBytes = 0;
    Utils::KCStMemObj pixels; ///< row after row, without gaps
};

/// eGMInvalidImage for damaged or truncated data, eMemNewFailed or eMemNullPointer without memory; `image` is
/// left as it was then.
KELVO_API int DecodePNG(const void* data, uint64_t size, KSDecodedPNG& image);

} // namespace kvKelvoV13_1_0_186
