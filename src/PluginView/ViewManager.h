#pragma once

#include "Export.h"
#include "Platform/names.h"

#include <cstdint>
#include <string>

/// The native layer under the GUIs: its window classes, and the message that ends an edit session.
namespace kvKelvoV13_1_0_186::PluginViewManager {

/// Registers the classes once for a module; another module replaces it. eGenericSystemError when one of them
/// can't be registered.
KELVO_API int Init(KTNativeDLLRefType* module, uint64_t flags);
KELVO_API int Dispose();

// The classes of Posting.h's two kinds of windows
std::string SystemWindowClass();
std::string ViewClass();
/// Ends the text box that is open on the thread which gets it.
uint32_t EndOfEditMessage();

} // namespace kvKelvoV13_1_0_186::PluginViewManager
