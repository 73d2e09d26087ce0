#pragma once

#include "Export.h"

/// The handle of a popup menu.
struct KSMenu;

namespace kvKelvoV13_1_0_186::PluginViewManager {

/// Clears the handle. One that is no menu stays as it is.
KELVO_API int DisposeMenu(KSMenu*& menu);

} // namespace kvKelvoV13_1_0_186::PluginViewManager
