#include "Core/FeatureFlags.h"

#include "Files/File.h"

#include <yaml-cpp/yaml.h>

namespace kvKelvoV13_1_0_186 {

KCFixedString<63> KCFeatureFlagsScanner::GetFeatureValue(const char* name, const char* defaultValue) {
    KCFixedString<63> value(defaultValue);
    if (!m_Resolved) SetFeatureFlagFilePath();
    if (!m_Exists || !name) return value;
    std::string content;
    if (FM::KCStFileRead(m_Path).ReadToStdString(content) != eNoErr) return value;
    try {
        const YAML::Node root = YAML::Load(content);
        if (!root.IsMap()) return value;
        const YAML::Node flags = root["FeatureFlags"];
        if (!flags || !flags.IsMap()) return value;
        const YAML::Node flag = flags[name];
        if (flag && flag.IsScalar()) value = flag.Scalar().c_str();
    } catch (const YAML::Exception&) {
        // a malformed file has no flags
    }
    return value;
}

bool KCFeatureFlagsScanner::IsFeatureFlagEnabled(const char* name, bool defaultValue) {
    const KCFixedString<63> value = GetFeatureValue(name, defaultValue ? "True" : "False");
    for (const char* on : {"True", "Yes", "On"})
        if (value.case_insensitive_compare(on) == 0) return true;
    for (const char* off : {"False", "No", "Off"})
        if (value.case_insensitive_compare(off) == 0) return false;
    return defaultValue;
}

int KCFeatureFlagsScanner::SetFeatureFlagFilePath() {
    m_Resolved = true;
    const FM::KCStPath folder(eUserDomain, eKelvoPreferencesFolder);
    if (!folder.IsValid()) return folder.GetError();
    if (!folder.IsExist()) FM::CreateFolder(folder);
    FM::KCStPath file(folder, "FeatureFlags.yaml");
    if (!file.IsValid()) return file.GetError();
    m_Path = std::move(file);
    m_Exists = m_Path.IsExist();
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186
