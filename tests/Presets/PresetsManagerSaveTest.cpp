/*
 * Saves the state of a running instance in the ways the manager offers, then reads the files back
 * to see what was stored. Turn changes the first parameter, a save writes it, and Gain reads the
 * file anew. Two tests override SavePresetFromPlugin, the step in which the manager takes the
 * values from the plug-in, to let something else happen just before or after it. A test that loads
 * presets into both setups uses the plug-in's own manager.
 */
#include "support/NameDialog.h"
#include "support/PresetsManagerCase.h"
#include "support/ScriptedUser.h"

#include <future>

namespace {

using namespace Preset;
using testing::ElementsAre;

class PresetsManagerSave : public PresetsManagerCase {
protected:
    // The value goes to setup A whichever setup is active, so a test that is about setup B can't
    // use this.
    void Turn(double gain) const { instance.plugin->GetParam(0)->SetRealWorldAndUpdate(gain, eSetupA); }
    /// As it is stored.
    double Gain(const std::string& file) {
        // ReadAll refills presets, and the last one in the file is looked at, in the first of its
        // setups. A file without presets gives -99, a gain that no test sets, so the comparison
        // fails instead of reading past the end.
        ReadAll(file);
        return presets.empty() ? -99 : presets.back()->GetPresetDataVec().at(0)->m_RealWorldValues.at(0);
    }
    std::string Current() const { return manager.GetCurrentPreset().GetPresetName().c_str(); }

    scripted_user user;
    Manager manager{alg};
};

TEST_F(PresetsManagerSave, OnlyTheUsersPresetsAreOverwritten) {
    WritePresets("E.xps", {"P"});
    CPresetInfo preset = Record("E.xps", "P");
    Turn(5);
    instance.plugin->SetPresetModified(true);
    // Makes the preset current as one of the given section, then tries to save over it. Its file
    // is the same each time, so only the section decides.
    const auto save = [&](EPresetSection section) {
        preset.m_Section = section;
        manager.UpdatePluginSetup(alg, preset);
        return manager.SaveMenu_SaveActiveSetup(alg);
    };
    for (const auto section :
         {eSectionNone, eSectionFactory, eSectionDynamicFactory, eSectionHostPresetChunk})
        EXPECT_EQ(save(section), ePresetFileProblem) << section;
    // The refused saves left the stored gain of 1 alone although the plug-in is at 5, and the
    // plug-in still counts as modified.
    EXPECT_EQ(Gain("E.xps"), 1);
    EXPECT_TRUE(instance.plugin->IsPresetModified());
    EXPECT_EQ(save(eSectionUser), 0);
    EXPECT_FALSE(instance.plugin->IsPresetModified());
    EXPECT_EQ(Gain("E.xps"), 5);
    // Overwriting needs the file to be there: a deleted one isn't made again but reported.
    std::filesystem::remove(folder / "E.xps");
    EXPECT_EQ(save(eSectionUser), ePresetFileProblem);
}

TEST_F(PresetsManagerSave, APresetOfBothSetupsKeepsTheOtherOne) {
    // The first setup is stored either as A or as the active one. Since A is active in the
    // plug-in, both must end up as A with the new gain of 5, while B keeps its 2.
    for (const EPluginSetup first : {eSetupA, eSetupActive}) { // as other programs may write it
        CPresetInfo preset = Record("E.xps", "P", "", {1, 0});
        preset.CopyPresetData(Record("E.xps", "P", "", {2, 0}).GetPresetDataVec());
        preset.GetPresetDataVec()[0]->SetSetup(first);
        preset.GetPresetDataVec()[1]->SetSetup(eSetupB);
        // The file names B as its active setup although A is the one being saved, so a save that
        // put its own setup there would be noticed.
        preset.SetActiveSetup("SETUP_B");
        ASSERT_EQ(CPresetAPI::CreatePresetFile(preset, nullptr), 0);
        ASSERT_EQ(CPresetAPI::WritePresetInfo(alg, preset), 0);
        manager.UpdatePluginSetup(alg, preset);
        Turn(5);
        EXPECT_EQ(manager.SaveMenu_SaveActiveSetup(alg), 0);
        ReadAll("E.xps");
        std::vector<std::pair<int, double>> gains;
        for (const sPresetData* setup : presets.at(0)->GetPresetDataVec())
            gains.emplace_back(setup->Setup(), setup->m_RealWorldValues.at(0));
        EXPECT_THAT(gains, ElementsAre(std::pair(eSetupA, 5), std::pair(eSetupB, 2)));
        EXPECT_EQ(presets[0]->GetActiveSetup(), "SETUP_B") << "that is heard first";
    }
}

TEST_F(PresetsManagerSave, APresetOfTheOtherSetupIsNotOverwritten) {
    CPresetInfo preset = Record("E.xps", "P", "", {1, 0});
    ASSERT_EQ(CPresetAPI::CreatePresetFile(preset, nullptr), 0);
    ASSERT_EQ(CPresetAPI::WritePresetInfo(alg, preset), 0);
    preset.SetAllLoadFlags(true);
    CPresetsManager& own = *instance.plugin->GetPresetsManager();
    // The preset holds data for A only, so it is loaded into A even while B is active. Saving from
    // B is then refused, as the current preset of B is not this one. Back in A the same save
    // works.
    instance.plugin->ToggleActiveSetup(eSetupB);
    EXPECT_EQ(own.LoadPresetToPlugin(alg, preset, true), 0); // into A
    EXPECT_EQ(own.SaveMenu_SaveActiveSetup(alg), ePresetFileProblem);
    instance.plugin->ToggleActiveSetup(eSetupA);
    EXPECT_EQ(own.SaveMenu_SaveActiveSetup(alg), 0);
    EXPECT_EQ(Gain("E.xps"), 1);

    instance.plugin->ToggleActiveSetup(eSetupB);
    preset.SetPresetName("Switches");
    preset.SetActiveSetup("SETUP_A");
    // Data for the active setup goes into B, which is active now. Only then does the preset switch
    // the plug-in to A, so the current preset is "P" again while the header of B says "Switches".
    preset.GetPresetDataVec()[0]->SetSetup(eSetupActive);
    EXPECT_EQ(own.LoadPresetToPlugin(alg, preset, true), 0); // into B
    EXPECT_TRUE(own.GetCurrentPreset().GetPresetName() == "P");
    EXPECT_TRUE(own.GetCurrentHeader(eSetupB).GetPresetName() == "Switches");
}

/// Hosts and others switch the setups whenever they like.
TEST_F(PresetsManagerSave, TheSetupThatWasHeardIsSaved) {
    struct Hasty : Manager {
        using Manager::Manager;
        // Kept as a member because the destructor of a std::async future waits for its task. A
        // local one would hold up the save until the switch is done.
        std::future<void> switched;
        int SavePresetFromPlugin(const CPublicAlg& alg, CPresetInfo& preset, bool saveSetupName,
                                 bool withGroupType) override {
            switched = std::async(std::launch::async, [alg] { alg.GetAlg()->ToggleActiveSetup(eSetupB); });
            // Gives the other thread time to switch before the values are taken. The result is
            // ignored, as the switch may also have to wait for the save.
            switched.wait_for(std::chrono::milliseconds(10));
            return Manager::SavePresetFromPlugin(alg, preset, saveSetupName, withGroupType);
        }
    } hasty(alg);
    for (const double gain : {4, 5}) {
        // The round before has left B active, so each one starts by going back to A. The first
        // round makes the file with gain 4 and the second overwrites it with 5.
        instance.plugin->ToggleActiveSetup(eSetupA);
        Turn(gain);
        EXPECT_EQ(gain == 4 ? hasty.SavePresetFromRedis(alg, folder.Path("New.xps"))
                            : hasty.SaveMenu_SaveActiveSetup(alg),
                  0);
        // The names are checked only when the switch is over. The saved name must have gone to A,
        // which was heard when the save began, and not to B.
        hasty.switched.wait();
        EXPECT_EQ(Gain("New.xps"), gain);
        EXPECT_EQ(instance.plugin->GetSetupName(eSetupA).view(), "New");
        EXPECT_EQ(instance.plugin->GetSetupName(eSetupB).view(), "");
    }
}

TEST_F(PresetsManagerSave, OthersGoOnWhileItIsWritten) {
    struct Busy : Manager {
        using Manager::Manager;
        // prepare runs before the values are taken and others runs after, while the save is still
        // under way.
        std::function<void()> prepare = [] {}, others = [] {};
        int SavePresetFromPlugin(const CPublicAlg& alg, CPresetInfo& preset, bool saveSetupName,
                                 bool withGroupType) override {
            prepare();
            const int result = Manager::SavePresetFromPlugin(alg, preset, saveSetupName, withGroupType);
            others();
            return result;
        }
    } busy(alg);
    Turn(4);
    // This change comes too late for the file, which gets 4. The plug-in must stay modified, or
    // the 5 would pass for saved.
    busy.others = [&] { Turn(5); };
    EXPECT_EQ(busy.SavePresetFromRedis(alg, folder.Path("New.xps")), 0);
    EXPECT_EQ(Gain("New.xps"), 4);
    EXPECT_TRUE(instance.plugin->IsPresetModified());
    busy.others = [] {};
    // This change comes in time, so the file gets 5 and nothing is left unsaved.
    busy.prepare = [&] { Turn(5); };
    Turn(4);
    EXPECT_EQ(busy.SaveMenu_SaveActiveSetup(alg), 0);
    EXPECT_EQ(Gain("New.xps"), 5);
    EXPECT_FALSE(instance.plugin->IsPresetModified());

    WritePresets("Pad.xps", {"Pad"});
    // Another file is opened in the middle of the save. The values still go to New.xps, but the
    // preset opened since then stays the current one.
    busy.others = [&] { EXPECT_EQ(busy.UserExternalPresetFile_Open(alg, folder.Path("Pad.xps")), 0); };
    EXPECT_EQ(busy.SaveMenu_SaveActiveSetup(alg), 0);
    EXPECT_EQ(Gain("New.xps"), 5);
    EXPECT_EQ(busy.GetCurrentPreset().GetPresetName().view(), "Pad");
}

TEST_F(PresetsManagerSave, ANewFileIsNamedAfterThePreset) {
    // Three answers for the three file dialogs of this test. Each dialog is recorded in
    // user.files, also when it is canceled.
    user.cancel_file().choose_file(folder / userFolder + "Leads/New.xps").cancel_file();
    CPresetInfo preset = Record("E.xps", "Lead v1.2/3");
    manager.UpdatePluginSetup(alg, preset);
    EXPECT_EQ(manager.SaveMenu_SaveToNewFile(alg), eUserCanceled);
    // The slash can't stand in a file name and becomes an underscore, while the dot stays.
    EXPECT_EQ(user.files.at(0).name, "Lead v1.2_3");
    EXPECT_EQ(user.files[0].folder, (folder / userFolder).substr(0, (folder / userFolder).size() - 1));

    Turn(4);
    EXPECT_EQ(manager.SaveMenu_SaveToNewFile(alg), 0);
    EXPECT_EQ(Gain(userFolder + "Leads/New.xps"), 4);
    EXPECT_EQ(Current(), "New");
    EXPECT_EQ(manager.GetCurrentPreset().m_Section, eSectionUser);
    // The group comes from the subfolder of the user's presets in which the file was saved.
    EXPECT_TRUE(manager.GetCurrentPreset().GetGroupType() == "Leads");
    EXPECT_TRUE(manager.GetLastPresetSavingPath().GetLeaf() == "Leads");

    preset.m_Section = eSectionStartup;
    manager.UpdatePluginSetup(alg, preset);
    EXPECT_EQ(manager.SaveMenu_SaveToNewFile(alg), eUserCanceled);
    // A startup preset doesn't lend its name to a new file, so the general one is proposed.
    EXPECT_EQ(user.files.at(2).name, "Filter Preset");
}

TEST_F(PresetsManagerSave, AfterAMidiMapTheParametersAreSavedToo) {
    EXPECT_EQ(manager.SaveMenu_SetAsStartupMidiMap(alg), 0);
    EXPECT_EQ(manager.LoadStartupMidiPreset(alg), 0);
    EXPECT_EQ(Current(), "My Default Midi-Map [MIDI]");
    EXPECT_EQ(manager.SaveMenu_SaveActiveSetup(alg), ePresetFileProblem); // it has no place for them
    user.cancel_file();
    EXPECT_EQ(manager.SaveMenu_SaveToNewFile(alg), eUserCanceled);
    EXPECT_EQ(user.files.at(0).name, "Filter Preset");
    Turn(4);
    // The copy must hold the parameters although the current preset is only a MIDI map. Turning to
    // 0 in between shows that the 4 comes from pasting.
    EXPECT_EQ(manager.SaveMenu_CopyPreset(alg), 0);
    Turn(0);
    EXPECT_EQ(manager.LoadMenu_PastePreset(alg), 0);
    EXPECT_EQ(instance.plugin->GetParamRealWorld(0), 4);
}

TEST_F(PresetsManagerSave, AFileElsewhereIsOpened) {
    user.choose_file(folder / "New.xps");
    WritePresets("New.xps", {"old 1", "old 2"});
    EXPECT_EQ(manager.SaveMenu_SaveToNewFile(alg), 0);
    // The chosen file is replaced as a whole: both old presets are gone and the new one is named
    // after the file.
    EXPECT_THAT(ReadAll("New.xps"), ElementsAre("New"));
    EXPECT_TRUE(manager.GetUserExternalPresetsPath() == folder.Path("New.xps"));
    EXPECT_EQ(manager.m_UserExternalPresets.size(), 1u);

    Turn(6);
    EXPECT_EQ(manager.SavePresetFromRedis(alg, folder.Path("Sent.xps")), 0);
    EXPECT_EQ(Gain("Sent.xps"), 6);
    EXPECT_EQ(manager.SavePresetFromRedis(alg, folder.Path("Sent.txt")), ePresetFileProblem); // never found
    std::filesystem::permissions(folder / "New.xps", std::filesystem::perms::owner_read);
    EXPECT_EQ(manager.SavePresetFromRedis(alg, folder.Path("New.xps")), ePresetFileProblem);
    // A plain file stands where a folder would be needed. None of the three failed saves changes
    // the current preset, which is still "Sent".
    folder.Write("file", "");
    EXPECT_NE(manager.SavePresetFromRedis(alg, folder.Path("file/Sent.xps")), 0);
    EXPECT_EQ(Current(), "Sent");
    WritePresets("Many.xps", {"P"});
    // Unlike the saves above, this adds to the presets that are in the file. The record has no
    // name of its own here and takes that of the file.
    EXPECT_EQ(manager.SaveUserPresetToFile(alg, Record("Many.xps")), 0);
    EXPECT_THAT(ReadAll("Many.xps"), ElementsAre("P", "Many"));
}

TEST_F(PresetsManagerSave, AmongOthersItGetsANameOfItsOwn) {
    const NameDialog dialog(*instance.plugin);
    const std::string file = settings + "Filter Settings.xps";
    WritePresets(file, {"Bass"});
    CPresetInfo preset = Record(file, "Bass");
    manager.UpdatePluginSetup(alg, preset);
    // Without an open file this asks nothing, so none of the user's input is queued yet.
    EXPECT_EQ(manager.SaveMenu_SaveToFileAs(alg), 0); // no file is open
    // "Bass 1" is proposed, and the taken name not accepted.
    user.type("Bass")
        .press(platform::keys::enter)
        .reply(platform::answer::ok)
        .press(platform::keys::enter)
        .press(platform::keys::escape);
    EXPECT_EQ(manager.SaveMenu_SaveAsUserMenuPreset(alg), 0);
    EXPECT_EQ(user.messages.at(0).text, "Preset name 'Bass' already exists.");
    EXPECT_THAT(ReadAll(file), ElementsAre("Bass", "Bass 1"));
    EXPECT_EQ(Current(), "Bass 1");
    EXPECT_EQ(manager.GetCurrentPreset().GetPresetIndex(), 1u);

    manager.SetUserExternalPresetsFile(alg, Record(file));
    EXPECT_EQ(manager.SaveMenu_SaveToFileAs(alg), eUserCanceled);
    EXPECT_EQ(presets.size(), 2u);
}

} // namespace
