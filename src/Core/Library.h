#pragma once

#include "Export.h"

/// The library's own module, from the moment it is loaded; null before.
KELVO_API void* LibraryInstance();
