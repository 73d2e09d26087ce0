/*
 * Hands text to the platform's clipboard and turns its yes or no into an error code; null and
 * empty text count as success.
 */
#include "PluginView/Clipboard.h"

#include "Core/Errors.h"
#include "Platform/input.h"

namespace kvKelvoV13_1_0_186::Utils {

int CopyStringToClipboard(const char* text) {
    if (!text || !*text) return eNoErr;
    return platform::set_clipboard(text) ? eNoErr : eGenericSystemError;
}

} // namespace kvKelvoV13_1_0_186::Utils
