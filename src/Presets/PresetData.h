#pragma once

#include "Core/FixedString.h"
#include "Params/PluginSetup.h"
#include "Presets/PresetControlData.h"
#include "Presets/PresetEnums.h"
#include "XML/Element.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace kvKelvoV13_1_0_186::Preset {

struct sPluginSpecific;

/// One setup of a preset: parameter values, control assignments and the plug-in's own data. Copies are deep.
struct KELVO_API sPresetData {
    sPresetData() = default;
    sPresetData(const sPresetData& other);
    sPresetData& operator=(const sPresetData& other);
    ~sPresetData();

    /// A preset without setup names answers for every setup: `eSetupActive` stands for "any" here.
    EPluginSetup Setup() const { return m_Setup; }
    void SetSetup(EPluginSetup setup) { m_Setup = setup; }
    bool IsFor(EPluginSetup setup) const { return m_Setup == setup || m_Setup == eSetupActive; }

    size_t GetNumParametersData() const { return m_NumParametersData; }
    /// The parameter keeps its value when the setup is loaded. It must have a marker.
    void IgnoreParam(size_t i) { m_ValueMarkers[i] = eValueIgnore; }
    /// How many of so many values count: those that have a marker. Without markers all values are given.
    size_t CountMarked(size_t values) const {
        return m_ValueMarkers.empty() ? values : std::min(values, m_ValueMarkers.size());
    }
    /// For how many parameters the setup has a value or a marker: plug-ins fill records too, and lists may be
    /// shorter than the count.
    size_t CountLoadable() const {
        const bool hasStates = m_ParametersData == eParametersStates;
        return CountMarked(
            std::min(m_NumParametersData, hasStates ? m_States.size() : m_RealWorldValues.size()));
    }
    KEValueMarker GetMarker(size_t i) const {
        return m_ValueMarkers.empty() ? eValueGiven : KEValueMarker(m_ValueMarkers[i]);
    }
    /// Whether parameter values are read and applied at all.
    bool LoadParams() const { return m_LoadParams; }
    void SetLoadParams(bool load) { m_LoadParams = load; }
    /// Whether the plug-in is given its free XML.
    bool GetLoadSpecificXMLPreset() const { return m_LoadSpecificXMLPreset; }
    void SetLoadSpecificXMLPreset(bool load) { m_LoadSpecificXMLPreset = load; }

    size_t GetNumPluginSpecific() const { return m_PluginSpecific.size(); }
    void ClearPluginSpecific();
    /// Appends copies.
    void CopyPluginSpecific(const std::vector<sPluginSpecific*>& blocks);

    /// Compares real-world values and all plug-in data, but neither states nor markers.
    static bool IsSameData(const sPresetData& a, const sPresetData& b);
    /// Compares the real-world values that both have.
    static bool IsSameParamsData(const sPresetData& a, const sPresetData& b);

    KCFixedString<127> m_SetupName; ///< its title
    KEParametersData m_ParametersData = eParametersNone;
    size_t m_NumParametersData = 0;
    // One entry for each parameter, as far as the setup has them.
    std::vector<int32_t> m_States;
    std::vector<double> m_RealWorldValues;
    std::vector<int32_t> m_ValueMarkers; ///< `KEValueMarker`
    std::vector<sPresetControlData> m_ControlData;
    std::vector<sPluginSpecific*> m_PluginSpecific; ///< owned
    XML::CXMLElement m_PluginSpecificXMLData{"PluginSpecificXMLData"};

private:
    EPluginSetup m_Setup = eSetupActive;
    bool m_LoadParams = false;
    bool m_LoadSpecificXMLPreset = true;
};

} // namespace kvKelvoV13_1_0_186::Preset
