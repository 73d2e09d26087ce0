/*
 * Implements the ownership of a group: copying duplicates each preset and, through the subgroups'
 * own copying, the whole tree below. Both assignments and the move constructor end in TakeOver,
 * which frees the old content and leaves the source empty.
 */
#include "Presets/PresetGroup.h"

#include "Presets/PresetInfo.h"

#include <utility>

namespace kvKelvoV13_1_0_186::Preset {

SPresetGroupDesc::SPresetGroupDesc(const SPresetGroupDesc& other)
    : m_Path(other.m_Path), m_GroupName(other.m_GroupName), m_SubGroups(other.m_SubGroups) {
    m_Presets.reserve(other.m_Presets.size());
    for (const CPresetInfo* preset : other.m_Presets) m_Presets.push_back(new CPresetInfo(*preset));
}

SPresetGroupDesc& SPresetGroupDesc::operator=(const SPresetGroupDesc& other) {
    // The copy is complete before anything old is freed, so a group may be assigned from itself or
    // from one of its own subgroups.
    SPresetGroupDesc copy(other);
    TakeOver(copy);
    return *this;
}

SPresetGroupDesc::~SPresetGroupDesc() { ClearPresetInfoPtrVec(m_Presets); }

void SPresetGroupDesc::TakeOver(SPresetGroupDesc& other) noexcept {
    if (this == &other) return;
    // `other` may be one of the groups that end here.
    const std::vector<SPresetGroupDesc> oldSubGroups = std::exchange(m_SubGroups, {});
    ClearPresetInfoPtrVec(m_Presets);
    m_Path = std::move(other.m_Path);
    m_GroupName = other.m_GroupName;
    // Both lists of this group are empty by now, so swapping also empties those of `other`.
    m_SubGroups.swap(other.m_SubGroups);
    m_Presets.swap(other.m_Presets);
    other.m_Path.Clear();
    other.m_GroupName.clear();
}

SPresetGroupDesc& SPresetGroupDesc::AddSubGroup(SPresetGroupDesc& group) {
    return m_SubGroups.emplace_back(std::move(group));
}

} // namespace kvKelvoV13_1_0_186::Preset
