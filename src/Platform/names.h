#pragma once
// The type names that public signatures spell as other systems do.

#include <cstdint>

namespace platform {
struct cursor;
struct module;
struct window;
} // namespace platform

using HRESULT = int32_t; // below 0: failed
using HINSTANCE = platform::module*;
using HMODULE = platform::module*;
using KTNativeDLLRefType = platform::module;
using KCCursorClass = platform::cursor;
