/*
 * Edits the presets of one file in memory: read them, change their slots, write them all back. The
 * slot number lives in the preset and not in its place in the list, so edits renumber presets and
 * find them by linear search. The list itself is sorted only when indexes are validated and before
 * writing.
 */
#include "Presets/PresetFileHandler.h"

#include "Algorithm/PublicAlg.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetInfo.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186::Preset {

int KCPresetFileHandler::ReadFromDisk(const CPublicAlg& alg, FM::KCStPath& path, KCFourCC type,
                                      EFolderParseType) {
    // The old presets are deleted here, so pointers obtained before this call must not be used
    // after it.
    ClearPresetInfoPtrVec(m_Presets);
    m_Path = path;
    CPresetsFileInfo file(path);
    file.m_ReadOnly = true;
    file.m_Section = eSectionExternalFile;
    file.m_Format = CPresetAPI::GetPresetFileFormat(alg, file);
    if (type == KCFourCC()) type = alg.GetAlgType();
    // Always with their data: the next writing would lose what wasn't read.
    const int result =
        CPresetAPI::ReadAllPresetsInfo(alg, file, m_Presets, type, true, alg.GetAlgSubType(), -1);
    ValidatePresetIndexes(alg);
    return result;
}

int KCPresetFileHandler::WriteToDisk(const CPublicAlg& alg) {
    SortBySlot();
    return CPresetAPI::WritePresetsDataToFile(alg, m_Presets, m_Path);
}

void KCPresetFileHandler::ValidatePresetIndexes(const CPublicAlg&) {
    for (size_t i = 0; i < m_Presets.size(); ++i)
        if (m_Presets[i]->GetPresetIndex() == kNoSlot) m_Presets[i]->SetPresetIndex(i);
    SortBySlot();
}

void KCPresetFileHandler::SortBySlot() {
    // Stable, so presets with equal numbers keep their order in the list. A preset without a slot
    // has the highest number and goes last.
    std::ranges::stable_sort(m_Presets, {}, &CPresetInfo::GetPresetIndex);
}

size_t KCPresetFileHandler::GetIndexOfLastPreset() const {
    return m_Presets.empty() ? 0 : m_Presets.back()->GetPresetIndex() + 1;
}

size_t KCPresetFileHandler::ComputeOffsetFromIndex(size_t slot) const {
    const auto found = std::ranges::find(m_Presets, slot, &CPresetInfo::GetPresetIndex);
    return found == m_Presets.end() ? kNoSlot : static_cast<size_t>(found - m_Presets.begin());
}

CPresetInfo* KCPresetFileHandler::GetPresetByIndex(size_t slot) const {
    // Presets without a slot carry kNoSlot as their index, so searching for that value could find
    // one of them.
    const size_t place = slot == kNoSlot ? kNoSlot : ComputeOffsetFromIndex(slot);
    return place == kNoSlot ? nullptr : m_Presets[place];
}

int KCPresetFileHandler::GetPresetNameByIndex(size_t slot, KCFixedStringBase& name) const {
    name.clear();
    const CPresetInfo* const preset = GetPresetByIndex(slot);
    if (!preset) return eMemNullPointer;
    name = preset->GetPresetName();
    return eNoErr;
}

// Example: Move takes the preset of slot 1 out of slots 0 to 4 and inserts it at 3. Slot 1 is
// empty and lies below, so 3 and 2 go down to 2 and 1, and 4 stays. A copy's former slot is still
// held by its original, so there the others move up.
void KCPresetFileHandler::Insert(size_t slot, CPresetInfo& preset) {
    const size_t former = preset.GetPresetIndex();
    const bool leavesRoomBelow = slot > former && !GetPresetByIndex(former);
    ShiftPresetsTillNextEmptyIndex(slot, leavesRoomBelow ? eToLowerSlots : eToHigherSlots);
    preset.SetPresetIndex(slot);
    preset.FM::KCStPath::operator=(m_Path);
    preset.m_Format = m_Presets.empty() ? eFormatXMLFile : m_Presets.front()->m_Format;
    preset.m_Section = m_Presets.empty() ? eSectionExternalFile : m_Presets.front()->m_Section;
    m_Presets.push_back(&preset);
}

void KCPresetFileHandler::ShiftPresetsTillNextEmptyIndex(size_t slot, EPresetMovementDirection direction) {
    // Adding all bits set wraps around and so subtracts 1. Insert goes down only when a lower slot
    // is empty, which ends the run before it could pass slot 0.
    const size_t step = direction == eToHigherSlots ? 1 : ~size_t{0};
    std::vector<CPresetInfo*> run;
    // The run is collected before any number changes; renumbering at once would put two presets in
    // one slot, and the search could find the wrong one.
    for (; CPresetInfo* preset = GetPresetByIndex(slot); slot += step) run.push_back(preset);
    for (CPresetInfo* preset : run) preset->SetPresetIndex(preset->GetPresetIndex() + step);
}

void KCPresetFileHandler::Duplicate(const std::vector<size_t>& slots, size_t target) {
    // Slots are resolved to presets first, because each Insert may renumber the others. The
    // pointers stay good, as only the list of pointers grows.
    std::vector<const CPresetInfo*> originals;
    for (const size_t slot : slots)
        if (const CPresetInfo* preset = GetPresetByIndex(slot)) originals.push_back(preset);
    for (const CPresetInfo* original : originals) Insert(target++, *new CPresetInfo(*original));
}

void KCPresetFileHandler::Move(const std::vector<size_t>& slots, size_t target) {
    std::vector<CPresetInfo*> moved;
    for (const size_t slot : slots) {
        CPresetInfo* const preset = GetPresetByIndex(slot);
        if (!preset) continue;
        moved.push_back(preset);
        // Only the pointer leaves the list; the preset lives on in `moved`. All are taken out
        // before the first Insert, so their slots count as empty there.
        std::erase(m_Presets, preset);
    }
    for (CPresetInfo* preset : moved) Insert(target++, *preset);
}

void KCPresetFileHandler::PresetRename(size_t slot, const KCFixedStringBase& name) {
    if (CPresetInfo* preset = GetPresetByIndex(slot)) preset->SetPresetName(name);
}

void KCPresetFileHandler::Delete(size_t slot) {
    const CPresetInfo* const preset = GetPresetByIndex(slot);
    // For an empty slot the pointer is null: nothing is erased, and deleting null does nothing.
    std::erase(m_Presets, preset);
    delete preset;
}

void KCPresetFileHandler::Delete(const std::vector<size_t>& slots) {
    // Deleting leaves a gap and renumbers nothing, so the remaining slot numbers still mean the
    // same presets.
    for (const size_t slot : slots) Delete(slot);
}

} // namespace kvKelvoV13_1_0_186::Preset
