#pragma once

#include "Presets/PresetsManager.h"
#include "support/PresetCase.h"

/// The same with presets managers, whose lists one can look at.
class PresetsManagerCase : public PresetCase {
protected:
    struct Manager : Preset::CPresetsManager {
        using CPresetsManager::CPresetsManager;
        using CPresetsManager::m_DynamicFactoryFolders;
        using CPresetsManager::m_DynamicFactoryPresets;
        using CPresetsManager::m_FactoryPresets;
        using CPresetsManager::m_PresetFileTemplate;
        using CPresetsManager::m_UserExternalPresets;
        using CPresetsManager::m_UserMenuPresets;
    };

    using PresetCase::PresetCase;

    /// The plug-in's own presets.
    void WriteFactory(const std::string& elements) const {
        instance.bundle.Write("Presets/1000.xml",
                              "<PresetXMLTree version=\"2\">" + elements + "</PresetXMLTree>");
    }
    /// A file with presets of these names, each with its number as Gain.
    void WritePresets(const std::string& file, std::initializer_list<const char*> names) const {
        std::string elements;
        int gain = 0;
        for (const char* name : names)
            elements += std::string("<Preset Name=\"") + name +
                        "\"><PresetData><Parameters Type=\"RealWorld\">" + std::to_string(++gain) +
                        " 0</Parameters></PresetData></Preset>";
        Write(file, elements);
    }

    /// Where the user's files are, in the test's folder.
    const std::string settings = "home/shared/Kelvo Audio/Plug-In Settings/";
    const std::string userFolder = settings + "Filter User Presets/";
};
