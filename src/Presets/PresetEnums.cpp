/*
 * Gives each section code its fixed text. CPresetInfo::ConvertCategoryTypeToPresetSection compares
 * with these same texts to get back to a code, so changing one changes what it recognises.
 */
#include "Presets/PresetEnums.h"

namespace kvKelvoV13_1_0_186::Preset {

const char* GetPresetSectionName(EPresetSection section) {
    switch (section) {
    case eSectionNone:
    case eSectionFactory: return "Factory";
    case eSectionExternalFile: return "ExternalFile";
    case eSectionDynamicFactory: return "DynamicFactory";
    case eSectionUser: return "User";
    case eSectionHostPresetChunk: return "HostPresetChunk";
    case eSectionInternalPresetChunk: return "InternalPresetChunk";
    case eSectionStartup: return "Startup";
    case eSectionCloud: return "Cloud";
    }
    return "Unknown";
}

} // namespace kvKelvoV13_1_0_186::Preset
