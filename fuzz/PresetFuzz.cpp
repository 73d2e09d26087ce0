#include "Presets/PluginSpecific.h"
#include "Presets/PresetControlData.h"
#include "Presets/PresetInfo.h"
#include "XML/TreeBuilder.h"

#include <cstdlib>

namespace {

using namespace Preset;

/// Reads a block in each form that its type may have.
void AskForData(sPluginSpecific& block) {
    char buffer[1000];
    KCFixedString<255> text;
    Utils::KCStMemObj bytes;
    XML::CXMLElement* element = nullptr;
    CPresetInfo::GetPluginSpecificData(block, buffer, sizeof buffer, eSwapEndianity);
    CPresetInfo::GetPluginSpecificData(block, text);
    CPresetInfo::GetPluginSpecificData(block, bytes);
    CPresetInfo::GetPluginSpecificData(block, element);
}

/// Reads the blocks and control assignments below the root, and writes them again; empty for broken XML.
std::string Rewrite(std::string_view preset) {
    static const FM::KCStPath file("/dev/null/preset.xps"); // nothing can be read or written beside it
    XML::CXMLElement root;
    XML::CXMLTreeBuilder(root).BuildFromSingleBuffer(preset.data(), preset.size());
    if (!root.IsValid()) return {};
    XML::CXMLElement result("PresetData");
    for (const XML::CXMLElement* child : root.m_SubElements) {
        const bool isControl = child->m_Name == "Control";
        XML::CXMLElement* const written = result.Add(isControl ? "Control" : "PluginSpecific");
        if (isControl) {
            sPresetControlData control;
            control.ReadFromXML(child);
            control.WriteToXML(written);
        } else {
            sPluginSpecific block;
            block.SetLoadData(true);
            block.SetCacheFilePath(file);
            block.ReadFromXML(child);
            AskForData(block);
            block.WriteToXML(written);
        }
    }
    std::string text;
    XML::CXMLTreeBuilder(result).WriteToString(text);
    return text;
}

} // namespace

/// A preset from anywhere: what was written once stays the same for ever.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const int noCache = setenv("KELVO_PLATFORM_ROOT", "/dev/null", 1);
    const std::string first = Rewrite({reinterpret_cast<const char*>(data), size});
    if (noCache != 0 || first.empty()) return 0;
    // Blanks at the ends of a quoted code go with its quotes, so the first text may differ.
    const std::string second = Rewrite(first);
    if (second.empty() || Rewrite(second) != second) std::abort();
    return 0;
}
