#pragma once

#include "Export.h"

#include <string>

namespace kvKelvoV13_1_0_186::Utils::Toasts {

/// Tells the desktop who shows toasts: by a shortcut to this program with an id, and by the program that
/// answers clicks. `id` gets "KelvoAudio." and the application's name. Throws a KCComException.
void RegisterApplication(const std::string& name, std::string& id);

} // namespace kvKelvoV13_1_0_186::Utils::Toasts
