// What new instances begin with, the user's default preset and MIDI map, and MIDI maps in files.

#include "Core/Utf8.h"
#include "Files/UserFilesLock.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetData.h"
#include "Presets/PresetDialogs.h"
#include "Presets/PresetsManager.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186::Preset {

namespace {

constexpr char kDefaultPreset[] = "My Default Preset";
// Has the ending already, because SaveMenu_SetAsStartupMidiMap uses it without calling AsMidiMap.
constexpr char kDefaultMidiMap[] = "My Default Midi-Map [MIDI]";
constexpr std::string_view kMidiEnding = " [MIDI]";

/// So many bytes at most, and the ending.
std::string AsMidiMap(std::string_view name, size_t longest) {
    if (name.ends_with(kMidiEnding)) return std::string(name);
    // The ending takes 7 bytes, so 7 fewer are left for the name. The subtraction is unsigned:
    // longest must not be below 7.
    return std::string(UTF8Cut(name, longest - kMidiEnding.size())).append(kMidiEnding);
}

} // namespace

// ---- What instances begin with ----

int KCPresetsManagerLoad::LoadFirst(const CPublicAlg& alg, CPresetsFileInfo file) {
    // Loads the first preset of a file. A missing file gives eFMFileNotFound; a file without
    // presets, or whose first preset has no setups, gives ePresetInfoNotFound. The file is taken
    // by value because GetPresetList needs one that it can change.
    if (!file.IsExist()) return eFMFileNotFound;
    constexpr short noResource = -1;
    KSOwnedPresets presets;
    if (const int error = CPresetAPI::GetPresetList(alg, file, presets, alg.GetAlgType(), alg.GetAlgSubType(),
                                                    noResource, true))
        return error;
    if (presets.empty() || presets[0]->GetPresetDataVec().empty()) return ePresetInfoNotFound;
    return m_Manager.LoadPresetToPlugin(alg, *presets[0], true);
}
int KCPresetsManagerLoad::LoadDefaultPreset(const CPublicAlg& alg) {
    return LoadFirst(alg, m_Manager.m_DefaultPresetFile);
}
int KCPresetsManagerLoad::LoadStartupMidiPreset(const CPublicAlg& alg) {
    // The result is dropped, since an instance may well begin without a startup MIDI map.
    LoadFirst(alg, m_Manager.m_StartupMidiMapFile);
    return eNoErr;
}

int KCPresetsManagerSave::SaveAsDefaultPreset(const CPublicAlg& alg, const char* category,
                                              const char* presetName) {
    // The question comes first, so a refusal ends the method before anything is read or collected.
    if (m_Manager.m_DefaultPresetFile.IsExist())
        if (const int answer =
                AskUser(alg, "Set As Default Preset",
                        "A default preset already exists.\nDo you want to overwrite it?\t\t", true))
            return answer;
    CPresetInfo preset;
    // Both names are needed to pick a stored preset. If either is null, the present state of the
    // plug-in is saved.
    if (!category || !presetName) {
        if (const int error = alg.SaveToPreset(&preset, true, true, true, true)) return error;
    } else {
        if (!ReadStoredPreset(alg, category, presetName, preset)) return ePresetInfoNotFound;
        // A stored preset may come from another setup, so its first one is made setup A and the
        // active one. Element 0 exists because ReadStoredPreset succeeds only with at least one
        // setup.
        preset.SetActiveSetup("SETUP_A");
        preset.GetPresetDataVec()[0]->SetSetup(eSetupA);
    }
    // Assigns only the base part, so the preset gets the place of the default file and keeps its
    // values. It has to come after the reading, which needs the place of the source.
    preset.CPresetsFileInfo::operator=(m_Manager.m_DefaultPresetFile);
    preset.SetPresetName(kDefaultPreset);
    // The index isn't checked here: the active setup must be one of those in the preset.
    preset.GetPresetDataVec()[size_t(preset.GetActiveSetupIndex())]->m_SetupName = kDefaultPreset;
    return ReplaceFile(alg, preset);
}

bool KCPresetsManagerSave::ReadStoredPreset(const CPublicAlg& alg, const char* category, const char* name,
                                            CPresetInfo& preset) {
    const CategoryType type = m_Manager.GetCategoryEnumFromString(category);
    // Used twice on the same preset, first with the file of the category and then with the file
    // that the list names. A preset read without setups counts as not found.
    const auto read = [&] {
        return CPresetAPI::ReadDefaultPresetFromFile(alg, preset) && !preset.GetPresetDataVec().empty();
    };
    preset = m_Manager.GetMenuPresetsFileAccordingToCategoryType(type, {});
    preset.SetPresetName(name);
    if (read()) return true;
    // Most of the user's presets have files of their own; only the lists know where they are.
    const EPresetSection section = CPresetInfo::ConvertCategoryTypeToPresetSection(category);
    // FindListed overwrites the preset with the listed one, including its path, and the second
    // read goes by that. Without a category there is no list to ask.
    if (type == eCategoryNone || !m_Manager.FindListed(alg, section, name, preset)) return false;
    return read();
}

// ---- MIDI maps ----

int KCPresetsManagerSave::SaveMidiMapFromPlugin(const CPublicAlg& alg, CPresetInfo& preset,
                                                bool saveSetupName) const {
    return alg.SaveToMidiMap(&preset, saveSetupName, false, true);
}

int KCPresetsManagerSave::WriteMidiMap(const CPublicAlg& alg, CPresetInfo& map) {
    if (const int error = m_Manager.SaveMidiMapFromPlugin(alg, map, false)) return error;
    if (!map.GetPresetDataVec().empty()) {
        sPresetData& setup = *map.GetPresetDataVec()[0];
        // Marks each parameter of the setup as ignored, so that the file holds a MIDI map and not
        // parameter values. It must stand between the filling and ReplaceFile.
        for (size_t i = 0; i < setup.m_ValueMarkers.size(); ++i) setup.IgnoreParam(i);
    }
    return ReplaceFile(alg, map);
}

int KCPresetsManagerSave::CreateNewMidiPresetsFile(const CPublicAlg& alg, CPresetsFileInfo& file,
                                                   const FM::KCStPath& folder) const {
    FM::KCStPath chosen;
    if (const int error = AskForNewFile(alg, file.GetLeaf(), folder, chosen)) return error;
    constexpr std::string_view extension = ".xps";
    // The file name is kept within 255 bytes: 4 are for the extension, which leaves 251, and 7 of
    // these are for the ending. The name itself is cut to 244, and 244 + 7 + 4 = 255.
    const std::string name = AsMidiMap(chosen.GetBase().view(), 255 - extension.size()).append(extension);
    const FM::KCStPath path(chosen.GetParent(), name.c_str());
    // If the user chose "Live.xps", the file becomes "Live [MIDI].xps", which may exist without
    // the dialog having noticed.
    if (path.IsExist() && path != chosen) { // the dialog has asked about another name
        KCFixedString<2047> question;
        question << '"' << name << "\" already exists.\nDo you want to overwrite it?";
        if (const int answer = AskUser(alg, "Save File", question, true)) return answer;
    }
    // Only the path is replaced; format and section stay those of the caller. After a cancel
    // above, file is unchanged.
    file.KCStPath::operator=(path);
    // Taken only after the questions, so that nobody waits for the lock while a dialog is open. It
    // covers the test and the creation, so no other holder of the lock can create the file in
    // between.
    const FM::KCUserFilesLock lock;
    return path.IsExist() ? eNoErr : CPresetAPI::CreatePresetFile(path, nullptr);
}

int KCPresetsManagerSave::SaveMenu_SaveMidiMapToNewFile(const CPublicAlg& alg) {
    FM::KCStPath folder;
    CPresetInfo map(m_Manager.m_PresetFileTemplate);
    if (const int error = m_Manager.GetSaveDirectoryDefaultPath(alg, folder)) return error;
    if (const int error = m_Manager.CreateNewMidiPresetsFile(alg, map, folder)) return error;
    map.m_Section = eSectionExternalFile;

    KCFixedString<127> name;
    const CPresetInfo& current = m_Manager.GetCurrentPreset();
    // Proposes the name of the current preset, or a generated one if no list section is known. The
    // user can still change it in the dialog that follows.
    if (current.m_Section != eSectionNone)
        name = current.GetPresetName();
    else
        CPresetsManager::CreateNextUniqueName(name, {}, name);
    if (const int error = CPresetAPI::GetPresetNameFromUser(alg, name)) return error;
    map.SetPresetName(AsMidiMap(name.view(), name.capacity()).c_str());
    // The manager is switched to the new file only below this line, so a failed write leaves the
    // opened file and its list as they were.
    if (const int error = WriteMidiMap(alg, map)) return error;

    m_Manager.UpdatePluginSetup(alg, map);
    {
        const KCAlgorithmLocker lock(alg);
        m_Manager.ClearUserExternalPresets(); // those of another file
        m_Manager.SetUserExternalPresetsFile(alg, map);
    }
    alg.SetSetupName(map.GetPresetName());
    return eNoErr;
}

int KCPresetsManagerSave::SaveMenu_SetAsStartupMidiMap(const CPublicAlg& alg) {
    // Made from the startup file, so the map is written to where LoadStartupMidiPreset looks for
    // it.
    CPresetInfo map(m_Manager.m_StartupMidiMapFile);
    map.SetPresetName(kDefaultMidiMap);
    return WriteMidiMap(alg, map);
}

} // namespace kvKelvoV13_1_0_186::Preset
