/*
 * Exercises how a preset manager stores the plugin's present state, or a preset picked by category
 * and name, as the startup preset, and how it does the same for MIDI maps. Each test turns the
 * gain, saves, turns it again and loads, so the value read afterwards shows what the file really
 * held. Replies, chosen files and keys are queued on the scripted user before the call that will
 * ask for them, and a queued answer is used up in order.
 */
#include "Platform/input.h"
#include "support/PresetsManagerCase.h"
#include "support/ScriptedUser.h"

namespace {

using namespace Preset;
using testing::ElementsAre;

class PresetsManagerDefaults : public PresetsManagerCase {
protected:
    double Gain() const { return instance.plugin->GetParamRealWorld(0); }
    void Turn(double gain) const {
        // The returned chain of buffers is handed straight to SendAndFreeBuffers, so it must not
        // be touched after that call.
        KTBuffers* chain = instance.plugin->UpdateParamRealWorld(0, gain);
        instance.plugin->SendAndFreeBuffers(chain, 0, false);
    }

    const std::string file = settings + "Filter Startup Preset.xps";
    const std::string midiFile = settings + "Filter MidiMapStartup.xps";
    scripted_user user;
    Manager manager{alg};
};

TEST_F(PresetsManagerDefaults, ThePresentStateBecomesTheDefaultPreset) {
    EXPECT_EQ(manager.LoadDefaultPreset(alg), eFMFileNotFound);
    Turn(3);
    EXPECT_EQ(manager.SaveAsDefaultPreset(alg, nullptr, nullptr), 0);
    Turn(4);
    // The first save found no file and asked nothing. Now each save meets an existing file, so
    // cancel serves the first one and ok the second.
    user.reply(platform::answer::cancel).reply(platform::answer::ok);
    const std::string before = folder.Read(file);
    EXPECT_EQ(manager.SaveAsDefaultPreset(alg, nullptr, nullptr), eUserCanceled);
    EXPECT_EQ(folder.Read(file), before);
    EXPECT_EQ(manager.SaveAsDefaultPreset(alg, nullptr, nullptr), 0);
    EXPECT_THAT(ReadAll(file), ElementsAre("My Default Preset"));
    EXPECT_EQ(user.messages.at(0).title, "Set As Default Preset");

    Turn(5);
    EXPECT_EQ(manager.LoadDefaultPreset(alg), 0);
    EXPECT_EQ(Gain(), 4);
    EXPECT_TRUE(manager.IsMyDefaultPresetLoaded());
}

TEST_F(PresetsManagerDefaults, TheSetupThatIsHeardIsNamedAfterTheDefaultPreset) {
    // Setup B is made the active one first, and loading must then replace its name "Lead" rather
    // than leave it.
    instance.plugin->ToggleActiveSetup(eSetupB);
    instance.plugin->SetSetupName(KCFixedString<63>("Lead"));
    EXPECT_EQ(manager.SaveAsDefaultPreset(alg, nullptr, nullptr), 0);
    EXPECT_EQ(manager.LoadDefaultPreset(alg), 0);
    EXPECT_EQ(instance.plugin->GetSetupName(eSetupB), "My Default Preset");
}

TEST_F(PresetsManagerDefaults, AStoredPresetBecomesTheDefaultPreset) {
    WritePresets(userFolder + "Bass.xps", {"Bass"});
    // An unknown preset and an unknown category give the same result, and neither attempt leaves a
    // startup file behind.
    EXPECT_EQ(manager.SaveAsDefaultPreset(alg, "User", "Lead"), ePresetInfoNotFound);
    EXPECT_EQ(manager.SaveAsDefaultPreset(alg, "Elsewhere", "Bass"), ePresetInfoNotFound);
    EXPECT_FALSE(folder.Has(file));
    EXPECT_EQ(manager.SaveAsDefaultPreset(alg, "User", "Bass"), 0);
    EXPECT_EQ(manager.LoadDefaultPreset(alg), 0);
    EXPECT_EQ(Gain(), 1);

    WriteFactory("<Preset Name='Init'><PresetData><Parameters>700 0</Parameters></PresetData></Preset>");
    user.reply(platform::answer::ok);
    // The manager of the fixture was built before the factory presets were written, so a new one
    // is needed to find "Init". The ok is queued because the startup file exists by now.
    EXPECT_EQ(Manager(alg).SaveAsDefaultPreset(alg, "Factory", "Init"), 0);
    EXPECT_THAT(ReadAll(file), ElementsAre("My Default Preset"));
    EXPECT_EQ(manager.LoadDefaultPreset(alg), 0);
    // The stored parameter value 700 comes back as a real-world gain of 4, unlike the 1 of "Bass".
    EXPECT_EQ(Gain(), 4);
}

TEST_F(PresetsManagerDefaults, AMidiMapMovesNoParameter) {
    Turn(3);
    EXPECT_EQ(manager.SaveMenu_SetAsStartupMidiMap(alg), 0);
    EXPECT_THAT(ReadAll(midiFile), ElementsAre("My Default Midi-Map [MIDI]"));
    Turn(4);
    EXPECT_EQ(manager.LoadStartupMidiPreset(alg), 0);
    EXPECT_EQ(Gain(), 4);
    EXPECT_TRUE(manager.GetCurrentPreset().IsMIDI());
}

TEST_F(PresetsManagerDefaults, FilesOfMidiMapsSayWhatTheyAre) {
    // The first choice becomes "Keys [MIDI].xps", which doesn't exist yet, so nothing is asked.
    // The second leads to the same name after the file was written, and cancel answers that
    // question.
    user.choose_file(folder / "Keys.xps").choose_file(folder / "Keys.xps").reply(platform::answer::cancel);
    CPresetsFileInfo created;
    EXPECT_EQ(manager.CreateNewMidiPresetsFile(alg, created, folder.Path()), 0);
    EXPECT_TRUE(created.GetLeaf() == "Keys [MIDI].xps");
    folder.Write("Keys [MIDI].xps", "old");
    EXPECT_EQ(manager.CreateNewMidiPresetsFile(alg, created, folder.Path()), eUserCanceled);
    user.choose_file(folder / "Keys [MIDI].xps"); // the file dialog has asked
    EXPECT_EQ(manager.CreateNewMidiPresetsFile(alg, created, folder.Path()), 0);
    EXPECT_EQ(folder.Read("Keys [MIDI].xps"), "old"); // until the map is there
}

TEST_F(PresetsManagerDefaults, AMidiMapIsSavedUnderANameOfTheUsers) {
    KTResContainerType* container = nullptr; // with the dialog for names
    ASSERT_EQ(RM::OpenResContainer(FM::KCStPath(KELVO_TEST_MODULES "/dialogs.dll"), 0, container, 0), 0);
    {
        // This plugin, alg and manager hide the fixture's members of the same names for the length
        // of the block.
        TestPlugin plugin(instance.info, container);
        const CPublicAlg alg(&plugin);
        Manager manager(alg);
        const std::string longest(123, 'x');
        user.choose_file(folder / "Keys.xps").press(platform::keys::escape);
        EXPECT_EQ(manager.SaveMenu_SaveMidiMapToNewFile(alg), eUserCanceled);
        EXPECT_FALSE(manager.GetUserExternalPresetsPath().IsValid());
        folder.Write("file", "");
        // "file" is a plain file, so no preset file can be made below it. The error must differ
        // from the user's own cancelling.
        user.choose_file(folder / "file/Keys.xps");
        EXPECT_THAT(manager.SaveMenu_SaveMidiMapToNewFile(alg),
                    testing::AllOf(testing::Ne(0), testing::Ne(eUserCanceled)));
        user.choose_file(folder / "Keys.xps")
            .reply(platform::answer::ok)
            .type(longest)
            .press(platform::keys::enter);
        EXPECT_EQ(manager.SaveMenu_SaveMidiMapToNewFile(alg), 0);
        EXPECT_TRUE(manager.GetCurrentPreset().IsMIDI());
        // The typed 123 characters are cut to 120, because " [MIDI]" takes 7 and the whole name
        // comes to 127.
        EXPECT_TRUE(plugin.GetSetupName() == longest.substr(0, 120) + " [MIDI]");
        EXPECT_TRUE(manager.GetUserExternalPresetsPath() == folder.Path("Keys [MIDI].xps"));
        EXPECT_EQ(manager.RenewUserExternalPresets(alg), 0);
        EXPECT_EQ(manager.m_UserExternalPresets.size(), 1u);
        plugin.Dispose();
    }
    // The container was given to the plugin, so it is closed only after the block has destroyed
    // the manager and the plugin.
    RM::CloseResContainer(container);
}

} // namespace
