#include "Files/File.h"
#include "FuzzPlugin.h"
#include "Presets/PresetFileHandler.h"

#include <cstdlib>

/// A clipboard of presets from anywhere: all that is in it comes back when it is written again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static FM::KCStPath path = FuzzPlugin::File("T.yps");
    FM::ReplaceFile(path, {reinterpret_cast<const char*>(data), size});
    const CPublicAlg alg(&FuzzPlugin::Get());
    Preset::KCPresetFileHandler presets;
    if (presets.ReadFromDisk(alg, path, "????", Preset::eParseData) != 0 || presets.Size() == 0) return 0;
    if (presets.WriteToDisk(alg) != 0) std::abort();
    Preset::KCPresetFileHandler again;
    if (again.ReadFromDisk(alg, path, "????", Preset::eParseData) != 0 || again.Size() != presets.Size())
        std::abort();
    return 0;
}
