#pragma once

#include "Algorithm/PublicAlg.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "support/ScopedEnvironment.h"
#include "support/TestPlugin.h"

#include <gmock/gmock.h>

/// A plug-in of type WFlt with the parameters Gain, from -10 to 10, and Q, from 0 to 1, and a folder for its
/// preset files. The user's folders are in there, too.
class PresetCase : public testing::Test {
protected:
    using KTPresets = std::vector<Preset::CPresetInfo*>;

    explicit PresetCase(const std::string& algXML = "")
        : instance(R"(<P><Parameter Name="Gain"><Scale><Minimum>-10</Minimum><Maximum>10</Maximum>
                     <ScaleType>linear</ScaleType></Scale></Parameter>
                     <Parameter Name="Q"><Scale><Maximum>1</Maximum><ScaleType>linear</ScaleType></Scale>
                     </Parameter></P>)",
                   "<A><cALGORITHM><AlgName>Filter</AlgName><AlgType>'WFlt'</AlgType>" + algXML +
                       "</cALGORITHM></A>") {
        instance.Start();
    }
    ~PresetCase() override { Preset::ClearPresetInfoPtrVec(presets); }

    /// A file of the user's, in the format that its name says.
    Preset::CPresetInfo Record(const std::string& file, const char* name = "", const char* group = "") const {
        Preset::CPresetsFileInfo store(folder.Path(file));
        store.m_Section = Preset::eSectionUser;
        store.m_Format = Preset::CPresetAPI::GetPresetFileFormat(alg, store);
        Preset::CPresetInfo preset(store);
        preset.SetPresetName(name);
        preset.SetGroupType(group);
        preset.SetPluginVersion("13.0.0.0");
        return preset;
    }
    /// The same with a value for each parameter.
    Preset::CPresetInfo Record(const std::string& file, const char* name, const char* group,
                               std::vector<double> values) const {
        Preset::CPresetInfo preset = Record(file, name, group);
        auto* setup = new Preset::sPresetData;
        setup->SetSetup(eSetupA);
        setup->m_ParametersData = Preset::eParametersRealWorld;
        setup->m_NumParametersData = values.size();
        setup->m_RealWorldValues = std::move(values);
        preset.SetPresetData(setup);
        return preset;
    }
    /// A preset file with these elements.
    void Write(const std::string& file, const std::string& elements) const {
        folder.Write(file, "<PresetXMLTree version=\"2\">" + elements + "</PresetXMLTree>");
    }

    /// As "Name" or "Group/Name", of the list that the last call gave.
    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        for (const Preset::CPresetInfo* preset : presets) {
            const std::string group = preset->GetGroupType().c_str();
            names.push_back((group.empty() ? "" : group + "/") + preset->GetPresetName().c_str());
        }
        return names;
    }
    /// What the file holds; its result in `error`.
    std::vector<std::string> ReadAll(const std::string& file) {
        Preset::ClearPresetInfoPtrVec(presets);
        Preset::CPresetInfo store = Record(file);
        error = Preset::CPresetAPI::ReadAllPresetsInfo(alg, store, presets, "WFlt", true, "TEST", -1);
        return Names();
    }

    const TempFolder folder;
    const ScopedEnvironment root{"KELVO_PLATFORM_ROOT", (folder / "home").c_str()};
    TestInstance instance;
    const CPublicAlg alg{instance.plugin.get()};
    KTPresets presets; ///< owned
    int error = 0;
};
