/*
 * Takes the settings through a preset file and back, then goes through the factory presets. The
 * gains are printed after each change, so that the console shows what a preset did. Factory
 * presets are tried only if saving and loading worked.
 */
#include "Shows.h"

#include <Algorithm/PublicAlg.h>
#include <Presets/PresetAPI.h>
#include <Presets/PresetInfo.h>
#include <Presets/PresetsManager.h>

#include <cstdio>

namespace {

/// Saves the settings in a preset file, resets everything, and loads them again.
int SaveAndLoad(cALGORITHM& plugin, const FM::KCStPath& file) {
    const CPublicAlg alg(&plugin);
    Preset::CPresetInfo preset{Preset::CPresetsFileInfo(file)};
    preset.m_Section = Preset::eSectionExternalFile;
    preset.m_Format = Preset::eFormatXMLFile;
    preset.SetPresetName("Warm Voice");
    // The settings are taken into the preset first, then the file is made, then the preset is
    // written into it; the first error ends the chain.
    int error = alg.SaveToPreset(&preset, true, true, true, false);
    if (!error) error = Preset::CPresetAPI::CreatePresetFile(file, nullptr);
    if (!error) error = Preset::CPresetAPI::WritePresetInfo(alg, preset);
    if (error) return error;
    std::printf("\nThe preset Warm Voice is saved in %s\n", file.GetNativePathString().c_str());

    // Without the reset, loading would bring back what is already set, and nobody could see
    // whether it worked.
    for (sCONTROL_PARAM& param : *plugin.GetParamVector())
        param.ResetRealWorldAndUpdate(plugin.GetActiveSetup());
    ShowGains(plugin, "after a reset");
    // Fills the same object from the file, so what is loaded next has been on disk.
    if (!Preset::CPresetAPI::ReadDefaultPresetFromFile(alg, preset)) return ePresetInfoNotFound;
    error = alg.LoadFromPreset(&preset, true, true);
    ShowGains(plugin, "with the preset");
    // Also after a failed load, as the reset has changed the parameters anyway.
    alg.UpdateAlg();
    return error;
}

/// Steps through the presets that come with the plug-in, round to the first one.
int TryFactoryPresets(cALGORITHM& plugin) {
    const CPublicAlg alg(&plugin);
    Preset::CPresetsManager& presets = *plugin.GetPresetsManager();
    if (presets.GetNumFactoryPresets() == 0) return 0;
    std::puts("\nFactory presets");
    int error = presets.LoadFactoryPresetToPluginByIndex(alg, 0);
    // Prints the current preset before it steps on. With three presets it prints three names, and
    // the third step leads back to the first.
    for (size_t i = 0; i < presets.GetNumFactoryPresets() && !error; ++i) {
        ShowGains(plugin, presets.GetCurrentPreset().GetPresetName().c_str());
        error = presets.LoadPresetFromCurrentPresetSection(alg, true);
    }
    alg.UpdateAlg(); // the process code hears of it
    return error;
}

} // namespace

int ShowPresets(cALGORITHM& plugin, const FM::KCStPath& folder) {
    const int error = SaveAndLoad(plugin, FM::KCStPath(folder, "Warm Voice.xps"));
    return error ? error : TryFactoryPresets(plugin);
}
