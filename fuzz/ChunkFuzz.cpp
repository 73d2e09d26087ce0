#include "Core/MemObj.h"
#include "FuzzPlugin.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetInfo.h"

#include <cstdlib>

namespace {

using namespace Preset;

/// As the host's project does it, both ways.
int Load(const std::string& text) {
    FuzzPlugin& plugin = FuzzPlugin::Get();
    CPresetInfo preset;
    CPresetAPI::SetPresetChunk(CPublicAlg(&plugin), preset, Utils::KCStConstMemObj(text.data(), text.size()));
    preset.m_Section = eSectionHostPresetChunk;
    return plugin.LoadFromPreset(&preset, true);
}
std::string Save() {
    FuzzPlugin& plugin = FuzzPlugin::Get();
    CPresetInfo preset;
    preset.m_Section = eSectionHostPresetChunk;
    preset.m_Format = eFormatXMLText;
    plugin.SaveToPreset(&preset, true, true, true, false, true);
    preset.SetPluginVersion("13.0.0.0");
    CPresetAPI::WritePresetInfo(CPublicAlg(&plugin), preset);
    return preset.m_XMLText;
}

} // namespace

/// A project from anywhere: what the instance is then, it is again when the project is saved and opened.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Load({reinterpret_cast<const char*>(data), size});
    const std::string saved = Save();
    if (Load(saved) != 0 || Save() != saved) std::abort();
    return 0;
}
