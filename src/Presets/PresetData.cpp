/*
 * Copies, frees and compares setups. The plug-in blocks are held by owning raw pointers, so
 * copying clones each block and destruction deletes it.
 */
#include "Presets/PresetData.h"

#include "Presets/PluginSpecific.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186::Preset {

// The block list starts empty, so the assignment finds nothing to delete.
sPresetData::sPresetData(const sPresetData& other) { *this = other; }

sPresetData& sPresetData::operator=(const sPresetData& other) {
    // Otherwise the blocks would be deleted before they are copied.
    if (this == &other) return *this;
    // A new member must be added to this list by hand, or copies lose it.
    m_SetupName = other.m_SetupName;
    m_ParametersData = other.m_ParametersData;
    m_NumParametersData = other.m_NumParametersData;
    m_States = other.m_States;
    m_RealWorldValues = other.m_RealWorldValues;
    m_ValueMarkers = other.m_ValueMarkers;
    m_ControlData = other.m_ControlData;
    m_PluginSpecificXMLData = other.m_PluginSpecificXMLData;
    m_Setup = other.m_Setup;
    m_LoadParams = other.m_LoadParams;
    m_LoadSpecificXMLPreset = other.m_LoadSpecificXMLPreset;
    ClearPluginSpecific();
    CopyPluginSpecific(other.m_PluginSpecific);
    return *this;
}

sPresetData::~sPresetData() { ClearPluginSpecific(); }

void sPresetData::ClearPluginSpecific() {
    for (const sPluginSpecific* block : m_PluginSpecific) delete block;
    m_PluginSpecific.clear();
}

void sPresetData::CopyPluginSpecific(const std::vector<sPluginSpecific*>& blocks) {
    // With the room reserved, `push_back` can't fail and leak the new block.
    m_PluginSpecific.reserve(m_PluginSpecific.size() + blocks.size());
    for (const sPluginSpecific* block : blocks) m_PluginSpecific.push_back(new sPluginSpecific(*block));
}

bool sPresetData::IsSameData(const sPresetData& a, const sPresetData& b) {
    // Blocks are compared in order, and lists of different length differ. Setup name, control data
    // and parameter count play no part.
    return a.m_Setup == b.m_Setup && a.m_ParametersData == b.m_ParametersData && IsSameParamsData(a, b) &&
           IsSameXML(a.m_PluginSpecificXMLData, b.m_PluginSpecificXMLData) &&
           std::equal(a.m_PluginSpecific.begin(), a.m_PluginSpecific.end(), b.m_PluginSpecific.begin(),
                      b.m_PluginSpecific.end(), [](const sPluginSpecific* x, const sPluginSpecific* y) {
                          return sPluginSpecific::IsSameData(*x, *y);
                      });
}

bool sPresetData::IsSameParamsData(const sPresetData& a, const sPresetData& b) {
    // With 3 and 5 values only the first 3 are compared, exactly; an empty list therefore matches
    // any other.
    const size_t shared = std::min(a.m_RealWorldValues.size(), b.m_RealWorldValues.size());
    return std::equal(a.m_RealWorldValues.begin(), a.m_RealWorldValues.begin() + shared,
                      b.m_RealWorldValues.begin());
}

} // namespace kvKelvoV13_1_0_186::Preset
