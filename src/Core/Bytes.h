#pragma once

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// The smallest offset from `offset` on at which `base + offset` is a multiple of the alignment (not 0).
KELVO_API int AlignBytes(unsigned alignment, const char* base, int offset);

/// Copies 32-bit words with their bytes reversed. Up to three bytes after the last whole word are copied as
/// they are. The two ranges may be one and the same.
KELVO_API void CopySwapEndian32(const std::uint8_t* begin, const std::uint8_t* end,
                                std::uint8_t* destination);

} // namespace kvKelvoV13_1_0_186
