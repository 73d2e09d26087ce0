#pragma once

#include "Files/Dialogs.h"

namespace kvKelvoV13_1_0_186::Preset {

/// What file dialogs for presets offer.
inline FM::SFileTypeFilter XPSFileType() { return {"XPS files", "xps", "XPst", CreatorCode}; }

} // namespace kvKelvoV13_1_0_186::Preset
