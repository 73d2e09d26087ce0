/*
 * Stores the input as a preset file, then writes the preset "Mine" into it, reads it back and
 * removes it. A failed write must leave the bytes alone; after a successful one the counts must
 * fit.
 */
#include "Files/File.h"
#include "FuzzPlugin.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetInfo.h"

#include <cstdlib>

namespace {

using namespace Preset;

CPresetInfo Named(const FM::KCStPath& path, const char* name) {
    CPresetInfo preset{CPresetsFileInfo(path)};
    preset.m_Section = eSectionUser;
    preset.m_Format = eFormatXMLFile;
    preset.SetPresetName(name);
    return preset;
}

size_t Count(const CPublicAlg& alg, CPresetInfo file, bool withPugi) {
    std::vector<CPresetInfo*> presets;
    if (withPugi)
        CPresetAPI::GetPresetListWithPugi(alg, file, presets, "????", "????", -1, false, false);
    else
        CPresetAPI::GetPresetList(alg, file, presets, "????", "????", -1, true);
    const size_t count = presets.size();
    ClearPresetInfoPtrVec(presets);
    return count;
}

} // namespace

/// A preset file from anywhere: it takes another preset and gives it back, or it stays as it was.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const FM::KCStPath path = FuzzPlugin::File("P.xps");
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    FM::ReplaceFile(path, text);
    const CPublicAlg alg(&FuzzPlugin::Get());
    CPresetInfo preset = Named(path, "Mine");
    // This one only has to get through the input: its count isn't compared with the other
    // parser's.
    Count(alg, preset, true);
    const size_t before = Count(alg, preset, false);
    alg.SaveToPreset(&preset, true, true, true, false);
    if (CPresetAPI::WritePresetInfo(alg, preset) != 0) {
        std::string content;
        FM::KCStFileRead(path).ReadToStdString(content);
        if (content != text) std::abort();
        return 0;
    }
    // A fresh record, so nothing left in the written one can hide what the file lacks.
    CPresetInfo read = Named(path, "Mine");
    if (!CPresetAPI::ReadDefaultPresetFromFile(alg, read)) std::abort();
    const size_t after = Count(alg, preset, false);
    // A "Mine" that was there already may be replaced: 2 presets stay 2, or become 3.
    if (after != before && after != before + 1) std::abort();
    // The removal runs before the count, as || goes from left to right: 3 must become 2.
    if (CPresetAPI::RemovePresetInfo(alg, read) != 0 || Count(alg, preset, false) != after - 1) std::abort();
    return 0;
}
