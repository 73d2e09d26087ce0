#pragma once

#include "Algorithm/PublicAlg.h"
#include "Files/FolderIterator.h"
#include "Presets/DynamicFactoryPreset.h"

#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace FM {

/// What folders of presets are read for: folders, and preset files (.xps, in any case).
class KELVO_API OnlyFoldersAndXPS : public FileFilterFunctor {
public:
    bool operator()(const KCStPath& path) const override;
};

} // namespace FM

namespace Preset {

class CPresetInfo;
class CPresetsManager;

/// Reads a folder of preset files by the rules of its description, and groups the presets by where they were
/// found. Lists get new presets, which the caller deletes; what can't be read adds none.
class KELVO_API CDynamicPresetsScanner {
public:
    /// Keeps a reference to the rules. The manager renames presets in their files; null: the instance's.
    CDynamicPresetsScanner(const CPublicAlg& alg, const EFolderParseType& type,
                           const KCDynamicFactoryPreset& rules, CPresetsManager* manager = nullptr)
        : m_Alg(alg), m_Type(type), m_Rules(rules), m_Manager(manager) {}

    /// In the order that the settings file gives, then by name. Always 0.
    int ParseFolderContents(const FM::KCStPath& folder, std::vector<CPresetInfo*>& presets,
                            const KCFixedString<127>& group, const char* settingsFileName,
                            unsigned depth) const;
    void ParsePresetFile(const FM::KCStPath& file, std::vector<CPresetInfo*>& presets,
                         const KCFixedString<127>& group) const;
    static void AddPresetFileToPresetInfoVec(const CPublicAlg& alg, EFolderParseType parseType,
                                             const FM::KCStPath& file, std::vector<CPresetInfo*>& presets,
                                             bool compatibleTypes, KCFourCC type, EPresetSection section,
                                             bool readOnly, bool headerFlag, bool usePugi);

    // Groups are paths such as "Leads/Mono".
    KCFixedString<127> GetGroupName(const KCFixedString<127>& parent,
                                    const KCFixedString<255>& folderName) const;
    KCFixedString<127> ConcatenateGroupNames(const KCFixedString<127>& parent,
                                             const KCFixedString<255>& child) const;
    /// For the presets of one file. Those of one name keep the groups that it gives them, behind the place's.
    void SetPresetsGroups(std::vector<CPresetInfo*>& presets, const KCFixedString<127>& group) const;

private:
    const CPublicAlg m_Alg;
    const EFolderParseType m_Type;
    const KCDynamicFactoryPreset& m_Rules;
    CPresetsManager* const m_Manager;
};

} // namespace Preset
} // namespace kvKelvoV13_1_0_186
