#pragma once

#include "Core/FixedString.h"
#include "Files/Path.h"

#include <vector>

namespace kvKelvoV13_1_0_186::Preset {

class CPresetInfo;

/// A named group of presets and further groups: a folder or a file. It owns both; copies are deep, and what
/// is moved from is empty.
struct KELVO_API SPresetGroupDesc {
    SPresetGroupDesc() = default;
    SPresetGroupDesc(const SPresetGroupDesc& other);
    SPresetGroupDesc(SPresetGroupDesc&& other) noexcept { TakeOver(other); }
    SPresetGroupDesc& operator=(const SPresetGroupDesc& other);
    SPresetGroupDesc& operator=(SPresetGroupDesc&& other) noexcept {
        TakeOver(other);
        return *this;
    }
    ~SPresetGroupDesc();

    void TakeOver(SPresetGroupDesc& other) noexcept;
    /// Empties `group`. The reference holds until the next one is added.
    SPresetGroupDesc& AddSubGroup(SPresetGroupDesc& group);
    /// The name of the file or folder, without extension.
    void SetGroupName(const FM::KCStPath& path) { m_GroupName = path.GetBase(); }

    FM::KCStPath m_Path;
    KCFixedString<255> m_GroupName;
    std::vector<SPresetGroupDesc> m_SubGroups;
    std::vector<CPresetInfo*> m_Presets; ///< owned
};

/// The law that links two parameters: for each state of the source, the state of the target.
struct LinkLawsConn {
    int m_SourceParam = 0;
    int m_TargetParam = 0;
    std::vector<double> m_SourceStates;
    std::vector<double> m_TargetStates;
};

} // namespace kvKelvoV13_1_0_186::Preset
