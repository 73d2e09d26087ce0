#pragma once

#include "Export.h"

#include <string>

namespace kvKelvoV13_1_0_186::Utils::Toasts {

/// Tells the desktop who shows toasts: by a shortcut to this program with the id "KelvoAudio." and the
/// application's name, and by the program that answers clicks. Throws a KCComException.
void RegisterApplication(const std::string& name);

} // namespace kvKelvoV13_1_0_186::Utils::Toasts
