#pragma once

#include "Export.h"

namespace kvKelvoV13_1_0_186::Utils {

/// Null and empty texts leave the clipboard as it is.
KELVO_API int CopyStringToClipboard(const char* text);

} // namespace kvKelvoV13_1_0_186::Utils
