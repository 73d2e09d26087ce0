#pragma once

#include <X11/Xlib.h>

#include <cstdint>
#include <span>

/// The cursor that a plug-in brings in these bytes (platform::cursor_bytes). None: there is none.
Cursor MakeOwnCursor(Display* display, std::span<const uint8_t> bytes);
