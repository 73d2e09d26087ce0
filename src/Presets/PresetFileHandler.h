#pragma once

#include "Core/FourCC.h"
#include "Presets/PresetEnums.h"
#include "Presets/PresetGroup.h"

class CPublicAlg;

namespace kvKelvoV13_1_0_186::Preset {

/// The presets of one file as numbered slots: the preset clipboard, for example.
///
/// A slot number is a preset's index, and all bits set mean none. Slots may have gaps until the presets were
/// written and read again. What names a slot without a preset does nothing.
class KELVO_API KCPresetFileHandler : public SPresetGroupDesc {
public:
    static constexpr size_t kNoSlot = ~size_t{0};

    KCPresetFileHandler() = default;
    explicit KCPresetFileHandler(const FM::KCStPath& file) { m_Path = file; }

    /// All presets that fit the plug-in, with their data. "????" is its own type.
    int ReadFromDisk(const CPublicAlg& alg, FM::KCStPath& path, KCFourCC type, EFolderParseType);
    /// Replaces the file. A failure leaves it as it was.
    int WriteToDisk(const CPublicAlg& alg);
    /// Gives presets without a slot their place in the list.
    void ValidatePresetIndexes(const CPublicAlg& alg);

    KCFixedString<255> GetName() const { return m_Path.GetLeaf(); }
    size_t Size() const { return m_Presets.size(); }
    /// Of the list; null: there is none.
    CPresetInfo* GetFirstPreset() const { return m_Presets.empty() ? nullptr : m_Presets.front(); }
    /// One more than the slot of the list's last preset; 0 without presets.
    size_t GetIndexOfLastPreset() const;
    CPresetInfo* GetPresetByIndex(size_t slot) const;
    /// eMemNullPointer, and an empty name: the slot is empty.
    int GetPresetNameByIndex(size_t slot, KCFixedStringBase& name) const;
    /// The place in the list; all bits set: none.
    size_t ComputeOffsetFromIndex(size_t slot) const;
    bool IsEmptyPreset(size_t slot) const { return !GetPresetByIndex(slot); }

    /// The preset must come from `new`, and belongs to the handler from now on. Others make room: upwards,
    /// or downwards to the slot that the preset leaves.
    void Insert(size_t slot, CPresetInfo& preset);
    void ShiftPresetsTillNextEmptyIndex(size_t slot, EPresetMovementDirection direction);
    /// Copies go into the slots from `target` on.
    void Duplicate(const std::vector<size_t>& slots, size_t target);
    void Move(const std::vector<size_t>& slots, size_t target);
    void PresetRename(size_t slot, const KCFixedStringBase& name);
    void Delete(size_t slot);
    void Delete(const std::vector<size_t>& slots);

private:
    void SortBySlot();
};

} // namespace kvKelvoV13_1_0_186::Preset
