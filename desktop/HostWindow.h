#pragma once

#include <gdk/gdk.h>

/// The host's window that the window manager knows, around the one with this number; the root: there is none.
/// With a reference.
GdkWindow* WindowOfHost(unsigned long number);
