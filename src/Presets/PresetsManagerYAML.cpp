// The lists of presets as YAML trees.

#include "Presets/PresetsManager.h"

#include <yaml-cpp/yaml.h>

namespace kvKelvoV13_1_0_186::Preset {

namespace {

using KTPresets = std::vector<CPresetInfo*>;

constexpr char kNoGroup[] = "ExternalFile"; ///< stands among the groups, for their order

int WriteSection(YAML::Emitter& out, const char* title, const KTPresets& presets, CPresetsManager& manager) {
    std::map<KCFixedString<255>, KTPresets> presetsOfGroup;
    for (CPresetInfo* preset : presets) {
        if (preset->IsSeperator() || preset->IsDummyTitle()) continue;
        const KCFixedString<127>& group = preset->GetGroupType();
        presetsOfGroup[group.empty() ? kNoGroup : group.c_str()].push_back(preset);
    }
    if (presetsOfGroup.empty()) return eNoErr;
    out << YAML::BeginMap << YAML::Key << title << YAML::Value;
    const int result = manager.MakeYaml_FromPresetsTree(out, presetsOfGroup);
    out << YAML::EndMap;
    return result;
}

} // namespace

int KCPresetsManagerBrowser::MakeYaml_FactoryPresets(YAML::Emitter& out) {
    return WriteSection(out, "Factory Presets", m_Manager.m_FactoryPresets, m_Manager);
}
int KCPresetsManagerBrowser::MakeYaml_UserExternalPresetFile(YAML::Emitter& out) {
    return WriteSection(out, "User Presets", m_Manager.m_UserExternalPresets, m_Manager);
}
int KCPresetsManagerBrowser::MakeYaml_UserMenuPresetFile(YAML::Emitter& out, const CPublicAlg& alg) {
    CPresetsFileInfo file = m_Manager.GetUserMenuPresetsFile();
    if (!file.IsValidPresetFile()) return eNoErr;
    KSOwnedPresets presets;
    const int result = m_Manager.ListFile(alg, file, presets);
    return presets.empty() ? result : WriteSection(out, "Default Presets", presets, m_Manager);
}
int KCPresetsManagerBrowser::MakeYaml_DynamicPresets(YAML::Emitter&, const CPublicAlg&) { return eNoErr; }

int KCPresetsManagerBrowser::MakeYaml_FromPresetsTree(
    YAML::Emitter& out, std::map<KCFixedString<255>, std::vector<CPresetInfo*>>& presetsOfGroup) {
    out << YAML::BeginSeq;
    for (const auto& [group, presets] : presetsOfGroup) {
        const bool isGroup = group != kNoGroup;
        if (isGroup) out << YAML::BeginMap << YAML::Key << group.c_str() << YAML::Value << YAML::BeginSeq;
        for (const CPresetInfo* preset : presets) out << preset->GetPresetName().c_str();
        if (isGroup) out << YAML::EndSeq << YAML::EndMap;
    }
    out << YAML::EndSeq;
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::Preset
