/*
 * Checks where the manager keeps its preset files, how a missing file is made, and that each setup
 * remembers its own preset. The paths depend on the name of the plug-in and on folders that are
 * created when a path is asked for, so the tests also put plain files in their way.
 */
#include "support/PresetsManagerCase.h"

#include <filesystem>

namespace {

using namespace Preset;

class PresetsManagerState : public PresetsManagerCase {
protected:
    /// What the operation gives, as the end of the path, or its error.
    std::string Path(int (KCPresetsManagerState::*create)(const CPublicAlg&, FM::KCStPath&)) {
        // An error comes back as its number in text, so paths and errors can be compared alike. A
        // good path must lie inside the test folder, as the length of that folder and one
        // separator are skipped: with "/tmp/t", "/tmp/t/a.xps" becomes "a.xps".
        FM::KCStPath path;
        const int result = (manager.*create)(alg, path);
        if (result != 0) return std::to_string(result);
        return path.GetPathString().c_str() + folder.Text().size() + 1;
    }

    Manager manager{alg};
};

TEST_F(PresetsManagerState, FilesAreNamedAfterThePlugin) {
    EXPECT_EQ(Path(&Manager::CreatePathToUserMenuPresetFile), settings + "Filter Settings.xps");
    EXPECT_EQ(Path(&Manager::CreatePathToDefaultPresetFile), settings + "Filter Startup Preset.xps");
    EXPECT_EQ(Path(&Manager::CreatePathToStartupMidiMapFile), settings + "Filter MidiMapStartup.xps");
    // The qualified call compares the path alone, not the whole preset record.
    EXPECT_TRUE(
        manager.m_PresetFileTemplate.KCStPath::operator==(folder.Path("home/desktop/Filter Preset.xps")));
    FM::KCStPath clipboard;
    EXPECT_EQ(manager.CreatePathToClipboardPresetFile(alg, clipboard, "Preset-Clipboard.yps"), 0);
    EXPECT_TRUE(clipboard == folder.Path(settings + "Preset-Clipboard.yps"));
    // Asking for the paths has made the settings folder but none of the files.
    EXPECT_TRUE(std::filesystem::is_empty(folder / settings));

    EXPECT_TRUE(manager.GetUserMenuPresetsFolder(alg) == folder.Path(settings + "Filter User Presets"));
    EXPECT_TRUE(folder.Has(userFolder));

    std::filesystem::remove_all(folder / settings);
    // Without its trailing separator the name becomes a plain file that blocks the folder. Paths
    // then give an error, but a new manager still reads its factory presets.
    folder.Write(settings.substr(0, settings.size() - 1), "no folder");
    EXPECT_EQ(Path(&Manager::CreatePathToUserMenuPresetFile), std::to_string(eFMIsNotAFolder));
    EXPECT_EQ(Path(&Manager::CreatePathToUserMenuPresetsFolder), std::to_string(eFMIsNotAFolder));
    WriteFactory("<Preset Name='Kick'/>");
    EXPECT_EQ(Manager(alg).GetNumFactoryPresets(), 1u); // all the same
}

TEST_F(PresetsManagerState, APresetFileIsMadeOrTakenFromAnOlderVersion) {
    folder.Write("Old", "from an older version");
    EXPECT_EQ(manager.OpenOrCreateUserMenuSettingsFile(folder.Path("Old.xps"), nullptr), 0);
    EXPECT_EQ(folder.Read("Old.xps"), "from an older version");
    // The changed text shows whether the next call leaves an existing file alone or takes the old
    // one again.
    folder.Write("Old.xps", "changed");
    EXPECT_EQ(manager.OpenOrCreateUserMenuSettingsFile(folder.Path("Old.xps"), nullptr), 0);
    EXPECT_EQ(folder.Read("Old.xps"), "changed");
    EXPECT_EQ(manager.OpenOrCreateUserMenuSettingsFile(folder.Path("New.xps"), nullptr), 0);
    EXPECT_EQ(folder.Read("New.xps"), "<PresetXMLTree version=\"2\"/>\n");
}

TEST_F(PresetsManagerState, EachSetupHasItsPreset) {
    CPresetInfo preset = Record("P.xps", "My Default Preset");
    // A flag that belongs to the undo history must not stay with the current preset.
    preset.SetFlag(eFlagUndoSnapshot, true);
    EXPECT_EQ(manager.UpdatePluginSetup(alg, preset), 0);
    EXPECT_TRUE(manager.IsMyDefaultPresetLoaded());
    EXPECT_FALSE(manager.GetCurrentPreset().GetFlag(eFlagUndoSnapshot));
    // B has no preset yet, so the answer changes with the active setup until A is copied over it.
    manager.SetActiveSetup(alg, eSetupB);
    EXPECT_FALSE(manager.IsMyDefaultPresetLoaded());
    manager.CopySetup(eSetupA, eSetupB);
    EXPECT_TRUE(manager.IsMyDefaultPresetLoaded());
}

} // namespace
