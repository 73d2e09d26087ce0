/*
 * Loads the user's own presets and those of a file or folder the user opens, then compares the
 * names in the manager's lists. The user's presets come from a folder and from one settings file
 * and share a list, while an opened path has a list of its own. Opening replaces that list only if
 * it succeeds.
 */
#include "support/PresetsManagerCase.h"
#include "support/ScriptedUser.h"

namespace {

using namespace Preset;
using testing::ElementsAre;

class PresetsManagerUser : public PresetsManagerCase {
protected:
    // Keeps the order of the list, which the tests check as well.
    static std::vector<std::string> List(const KTPresets& presets) {
        std::vector<std::string> names;
        for (const CPresetInfo* preset : presets) names.emplace_back(preset->GetPresetName().c_str());
        return names;
    }

    Manager manager{alg};
};

TEST_F(PresetsManagerUser, TheUsersPresetsStandInAFolderAndAFile) {
    // Nothing has been written yet, and this still succeeds and makes the folder that the next
    // lines write to.
    EXPECT_EQ(manager.UserMenuPresets_LoadPresets(alg), 0);
    EXPECT_TRUE(folder.Has(userFolder));
    WritePresets(userFolder + "Lead.xps", {"Lead"});
    WritePresets(settings + "Filter Settings.xps", {"Old"});
    // Renewing twice shows that the list is emptied first. Otherwise each preset would appear two
    // times.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(manager.RenewUserMenuPresets(alg), 0);
    EXPECT_THAT(List(manager.m_UserMenuPresets), ElementsAre("Lead", "Old"));
    EXPECT_EQ(manager.m_UserMenuPresets[0]->m_Section, eSectionUser);
    EXPECT_EQ(manager.m_UserMenuPresets[1]->m_Section, eSectionUser);
    // These two only add to the list, so without emptying it the same presets follow a second
    // time, those of the folder before those of the file.
    EXPECT_EQ(manager.UserMenuPresets_LoadPresetsFromFolder(alg), 0);
    EXPECT_EQ(manager.UserMenuPresets_LoadPresetsFromFile(alg), 0);
    EXPECT_THAT(List(manager.m_UserMenuPresets), ElementsAre("Lead", "Old", "Lead", "Old"));
}

TEST_F(PresetsManagerUser, AFileOrFolderIsOpened) {
    WritePresets("E.xps", {"P1", "P2"});
    WritePresets("many/B.xps", {"B"});
    WritePresets("many/a.xps", {"a"});
    Write("none.xps", "");
    folder.Write("empty/notes.txt", "");

    EXPECT_EQ(manager.UserExternalPresetFile_Open(alg, folder.Path("E.xps")), 0);
    EXPECT_THAT(List(manager.m_UserExternalPresets), ElementsAre("P1", "P2"));
    // A preset file without presets has an error of its own, and the other paths share one. The
    // first result is made an int so that it sets the type of all the pairs.
    for (const auto& [path, result] : {std::pair("none.xps", int{eLoadPresetToPlugin_vec_empty}),
                                       {"empty", ePresetFileProblem},
                                       {"empty/notes.txt", ePresetFileProblem},
                                       {"missing.xps", ePresetFileProblem}})
        EXPECT_EQ(manager.UserExternalPresetFile_Open(alg, folder.Path(path)), result) << path;
    // After four failures the file opened before is still open with both its presets.
    EXPECT_TRUE(manager.GetUserExternalPresetsPath() == folder.Path("E.xps"));
    EXPECT_THAT(List(manager.m_UserExternalPresets), ElementsAre("P1", "P2"));

    EXPECT_EQ(manager.UserExternalPresetFile_Open(alg, folder.Path("many")), 0);
    EXPECT_TRUE(manager.GetUserExternalPresetsPath() == folder.Path("many"));
    // For a folder, the current file is that of its first preset. Case is ignored in the order, so
    // "a" comes before "B", which a plain comparison of characters would put first.
    EXPECT_TRUE(manager.GetUserExternalPresetsFile().GetLeaf() == "a.xps");
    EXPECT_EQ(manager.RenewUserExternalPresets(alg), 0);
    EXPECT_THAT(List(manager.m_UserExternalPresets), ElementsAre("a", "B"));

    // Closing clears the list, the path and the current file together.
    EXPECT_EQ(manager.UserExternalPresetFile_Close(alg, true), 0);
    EXPECT_TRUE(manager.m_UserExternalPresets.empty());
    EXPECT_FALSE(manager.GetUserExternalPresetsPath().IsValid());
    EXPECT_FALSE(manager.GetUserExternalPresetsFile().IsValidPresetFile());
}

TEST_F(PresetsManagerUser, TheUserIsAskedUntilThereArePresets) {
    WritePresets("E.xps", {"P1", "P2"});
    folder.Write("empty/notes.txt", "");
    scripted_user user;
    // Each of the two calls below uses two answers: an empty folder makes it ask again, and then
    // the first call gets a file while the second is canceled.
    user.choose_file(folder / "empty")
        .choose_file(folder / "E.xps")
        .choose_file(folder / "empty")
        .cancel_file();
    const TBitVector<unsigned> filesAndFolders(3);
    EXPECT_EQ(manager.LoadPresetsFromUserPath(alg, filesAndFolders), 0);
    EXPECT_THAT(List(manager.m_UserExternalPresets), ElementsAre("P1", "P2"));
    EXPECT_EQ(manager.LoadPresetsFromUserPath(alg, filesAndFolders), eUserCanceled);
    std::vector<std::string> titles;
    for (const auto& file : user.files) titles.emplace_back(file.title);
    // The repeated dialog gives the reason in its title, so no separate message is needed.
    const char* again = "No Presets Were Found in This Path";
    EXPECT_THAT(titles, ElementsAre("Open", again, "Open", again));
}

} // namespace
