/*
 * Writes preset files into a temporary folder, scans it and compares the names found, which begin
 * with their groups. Scan builds a new scanner from the fixture's rules each time, so a test
 * changes a rule and simply scans again. The manager only records renamings, so the files stay as
 * the test wrote them.
 */
#include "Presets/DynamicPresets.h"

#include "support/PresetsManagerCase.h"

#include <filesystem>

namespace {

using namespace Preset;
using testing::ElementsAre;

class DynamicPresets : public PresetsManagerCase {
protected:
    std::vector<std::string> Scan(unsigned depth = 6) {
        // Starts from an empty list, so that Names speaks of this scan alone.
        ClearPresetInfoPtrVec(presets);
        const CDynamicPresetsScanner scanner(alg, eParseList, rules, &manager);
        scanner.ParseFolderContents(folder.Path("presets"), presets, {}, "List Order.txt", depth);
        return Names();
    }

    /// Doesn't write, but says what it would.
    struct Renamer : Manager {
        using Manager::Manager;
        // The 0 counts as success, so the scanned preset takes its new name although its file
        // keeps the old one.
        int RenamePresetInFile(const CPublicAlg&, const KCFixedString<127>& oldName, const FM::KCStPath& file,
                               const CategoryType&, const KCFixedString<127>& newName, const bool&) override {
            renamed.push_back(std::string(file.GetLeaf().c_str()) + ": " + oldName.c_str() + ", " +
                              newName.c_str());
            return 0;
        }
        std::vector<std::string> renamed;
    };

    Renamer manager{alg};
    KCDynamicFactoryPreset rules;
};

TEST_F(DynamicPresets, FoldersHaveAnOrder) {
    for (const char* name : {"Bass", "acoustic", "Leads/Mono/x"})
        Write(std::string("presets/") + name + ".xps", "<Preset Name='p'/>");
    folder.Write("presets/notes.txt", "");
    // Files come before folders, and case doesn't matter: by plain bytes "Bass" would precede
    // "acoustic".
    EXPECT_THAT(Scan(), ElementsAre("p", "p", "Leads/Mono/p"));
    EXPECT_TRUE(presets[0]->GetBase() == "acoustic");
    // Listed entries come first, even a folder, and "acoustic" follows as it isn't listed. The two
    // spellings of Bass give one preset, and Gone.xps gives none.
    folder.Write("presets/List Order.txt", "List Order: [Leads, bass.xps, Bass.xps, Gone.xps]");
    EXPECT_THAT(Scan(), ElementsAre("Leads/Mono/p", "p", "p"));
    EXPECT_TRUE(presets[1]->GetBase() == "Bass");
    rules.m_EnterSubFolders = false;
    EXPECT_THAT(Scan(), ElementsAre("p", "p"));
}

TEST_F(DynamicPresets, FoldersAreEnteredSixLevelsDeepAndNeverTwice) {
    Write("presets/1/2/3/4/5/6/six.xps", "<Preset Name='six'/>");
    // Folder 7 is the seventh level and lies beyond the default depth of 6.
    Write("presets/1/2/3/4/5/6/7/seven.xps", "<Preset Name='seven'/>");
    // This link leads back to folder 1 and makes a loop, which must add no second "six".
    std::filesystem::create_directory_symlink(folder / "presets/1", folder / "presets/1/2/back");
    EXPECT_THAT(Scan(), ElementsAre("1/2/3/4/5/6/six"));
}

TEST_F(DynamicPresets, GroupsComeFromFoldersAndFiles) {
    // Closes the Preset element that each use below opens.
    const char* grouped = "<PresetHeader><Group>own</Group></PresetHeader></Preset>";
    Write("presets/Keys/Pads.xps", std::string("<Preset Name='a'>") + grouped + "<Preset Name='b'/>");
    Write("presets/Keys/Solo.xps", std::string("<Preset Name='c'>") + grouped);
    EXPECT_THAT(Scan(), ElementsAre("Keys/a", "Keys/b", "Keys/c"));
    // Pads holds two presets and becomes a group; Solo holds one and doesn't.
    rules.m_GroupByFileOfSeveral = true;
    EXPECT_THAT(Scan(), ElementsAre("Keys/Pads/a", "Keys/Pads/b", "Keys/c"));
    rules.m_GroupByFile = true;
    EXPECT_THAT(Scan(), ElementsAre("Keys/Pads/a", "Keys/Pads/b", "Keys/Solo/c"));
    // Once folders no longer count, the groups in the presets' headers do. Pads is still a group,
    // as the rule for files of several is still on.
    rules.m_GroupByFile = rules.m_GroupByFolder = false;
    EXPECT_THAT(Scan(), ElementsAre("Pads/own/a", "Pads/b", "own/c"));

    // Two of one name need their own groups, too.
    Write("presets/Keys/Pads.xps", std::string("<Preset Name='a'>") + grouped + "<Preset Name='a'/>");
    rules.m_GroupByFolder = true;
    // Both presets are called "a" and would be the same under Keys/Pads, so the first one's own
    // group is added to its path.
    EXPECT_THAT(Scan(), ElementsAre("Keys/Pads/own/a", "Keys/Pads/a", "Keys/c"));
}

TEST_F(DynamicPresets, APresetThatIsAloneGetsTheNameOfItsFile) {
    const std::string longName(130, 'x');
    Write("presets/Pads.xps", "<Preset Name='a'/><Preset Name='b'/>");
    Write("presets/Solo.xps", "<Preset Name='c'/>");
    // The file's name has 130 characters, but a preset's name holds 127. The preset already bears
    // the shortened name, so there is nothing to rename.
    Write("presets/" + longName + ".xps", "<Preset Name='" + longName.substr(0, 127) + "'/>");
    rules.m_RenameSinglePreset = true;
    EXPECT_THAT(Scan(), ElementsAre("a", "b", "Solo", longName.substr(0, 127)));
    EXPECT_THAT(manager.renamed, ElementsAre("Solo.xps: c, Solo"));
}

TEST_F(DynamicPresets, RulesSayWhatIsRead) {
    Write("presets/P.xps",
          "<Preset Name='ours'><PresetData/></Preset><Preset Name='theirs' GenericType='ZZZZ'/>");
    EXPECT_THAT(Scan(), ElementsAre("ours"));
    EXPECT_EQ(presets[0]->m_Section, eSectionDynamicFactory);
    EXPECT_TRUE(presets[0]->IsReadOnly());
    // Presets of this type are now read as well as those that name no type, and the section and
    // the read-only mark follow the rules.
    rules.m_Type = "ZZZZ";
    rules.m_Section = eSectionUser;
    rules.m_IsReadOnly = false;
    rules.m_UsePugi = true;
    instance.plugin->AddPresetCompatibleType("none");
    EXPECT_THAT(Scan(), ElementsAre("ours", "theirs"));
    EXPECT_EQ(presets[1]->m_LoadMenuSection, eSectionUser);
    EXPECT_FALSE(presets[1]->IsReadOnly());
}

} // namespace
