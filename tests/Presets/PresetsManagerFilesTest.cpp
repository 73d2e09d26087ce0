/*
 * Exercises what happens to preset files, and to the setups that hold their presets, when presets
 * are renamed, added, copied, removed and saved. The tests follow one preset through several
 * steps, so the file left by one call is often the input of the next. A file with a single preset
 * shares its name, so renaming either side or removing a neighbour can change both. Many tests use
 * two managers on the same plugin, the plugin's own and the fixture's, to show that one keeps up
 * with changes made through the other. Clashes of names lead to a dialog, whose keys are queued
 * beforehand.
 */
#include "Core/MemObj.h"
#include "support/NameDialog.h"
#include "support/PresetsManagerCase.h"
#include "support/ScriptedUser.h"

#include <filesystem>

namespace {

using namespace Preset;
using testing::ElementsAre;

class PresetsManagerFiles : public PresetsManagerCase {
protected:
    /// The page's request; name and file come back in the members.
    int Rename(const char* oldName, std::string to, const std::string& file, bool apply = false) {
        // Both members are passed on as variables because the call writes back the name and path
        // it really used, which may differ from the request.
        newName = std::move(to);
        newPath = folder / file;
        return manager.RenamePreset(alg, eCategoryExternalFile, oldName, newName, newPath, apply);
    }

    scripted_user user;
    Manager manager{alg};
    std::string newName, newPath;
};

TEST_F(PresetsManagerFiles, CategoriesHaveNames) {
    EXPECT_EQ(manager.GetCategoryEnumFromString("User"), eCategoryUser);
    // The match is case-sensitive, so the lower-case spelling is no category.
    EXPECT_EQ(manager.GetCategoryEnumFromString("user"), eCategoryNone);
    EXPECT_FALSE(manager.GetMenuPresetsFileAccordingToCategoryType(eCategoryNone, {}).IsValid());
    const FM::KCStPath other = folder.Path("E.xps");
    // A path that is passed in comes back even for the user category.
    EXPECT_TRUE(other == manager.GetMenuPresetsFileAccordingToCategoryType(eCategoryUser, other));
}

TEST_F(PresetsManagerFiles, APresetIsRenamedAmongOthers) {
    const NameDialog dialog(*instance.plugin);
    Write("E.xps", "<Preset Name='a'><PresetHeader><Group>G</Group></PresetHeader><PresetData>"
                   "<Parameters Type='RealWorld'>3 *</Parameters></PresetData></Preset><Preset Name='b'/>");
    instance.plugin->GetParam(1)->SetRealWorldAndUpdate(0.5, eSetupA);
    EXPECT_EQ(Rename("a", "c", "E.xps", true), 0);
    // It leaves the second one alone, and so does who goes back to it.
    EXPECT_THAT(*instance.plugin->GetPresetMark(eSetupA).values, ElementsAre(3, 0.5));
    // The renamed preset keeps its group but moves to the end of the file.
    EXPECT_THAT(ReadAll("E.xps"), ElementsAre("b", "G/c"));
    EXPECT_EQ(presets[1]->GetPresetDataVec().at(0)->m_RealWorldValues.at(0), 3);
    EXPECT_TRUE(instance.plugin->GetSetupName() == "c");
    EXPECT_EQ(Rename("missing", "d", "E.xps"), ePresetInfoNotFound);

    // The name "b" is taken, so each of the next two calls opens the dialog. Escape leaves the
    // file alone, and enter accepts the suggested "b 1".
    user.press(platform::keys::escape).press(platform::keys::enter);
    EXPECT_EQ(Rename("c", "b", "E.xps"), eUserCanceled);
    EXPECT_THAT(ReadAll("E.xps"), ElementsAre("b", "G/c"));
    EXPECT_EQ(Rename("c", "b", "E.xps"), 0);
    EXPECT_EQ(newName, "b 1");
    EXPECT_THAT(ReadAll("E.xps"), ElementsAre("b", "G/b 1"));
    // A preset that keeps its own name doesn't clash with itself, so no key is queued for this
    // call.
    EXPECT_EQ(manager.RenamePresetInFile(alg, "b", folder.Path("E.xps"), eCategoryExternalFile, "b", true),
              0);
    EXPECT_THAT(ReadAll("E.xps"), ElementsAre("b", "G/b 1"));

    Write("E.xps", "<Preset Name='a'><PresetHeader><Group>Warm</Group></PresetHeader></Preset>"
                   "<Preset Name='a'><PresetHeader><Group>Cold</Group></PresetHeader></Preset>");
    // Two presets are called "a", so the last argument picks the one in group "Cold" of file "E".
    // The assignment yields newName itself, which the call can still write to, and newPath still
    // holds E.xps from the last rename.
    EXPECT_EQ(manager.RenamePreset(alg, eCategoryExternalFile, "a", newName = "c", newPath, true, "E/Cold"),
              0);
    EXPECT_THAT(ReadAll("E.xps"), ElementsAre("Warm/a", "Cold/c"));
    // The setup had followed the earlier rename from "c" to "b 1" although that call passed false
    // for apply. This rename concerns a different preset and must not touch the name.
    EXPECT_EQ(instance.plugin->GetSetupName().view(), "b 1") << "it is another one that is heard";
}

TEST_F(PresetsManagerFiles, AFileIsRenamedWithItsOnlyPreset) {
    const NameDialog dialog(*instance.plugin);
    // The XML refers to its data as 'c', while the data lies in "Lead.c.data". That name depends
    // on the preset file's, so the data must still be found once the file is renamed.
    Write("Lead.xps", "<Preset Name='Lead'><PresetData><PluginSpecific TagName='Curve' TagID='1' "
                      "DataType='BufferString'><Data file='c'/></PluginSpecific></PresetData></Preset>");
    folder.Write("Lead.c.data", "beside it");
    EXPECT_EQ(manager.UserExternalPresetFile_Open(alg, folder.Path("Lead.xps")), 0);
    EXPECT_EQ(Rename("Lead", "../Pad", "Lead.xps", true), 0);
    // The slash becomes an underscore, so the name can't lead out of the folder when it is used
    // for the file.
    EXPECT_EQ(newName, ".._Pad");
    EXPECT_EQ(newPath, folder / ".._Pad.xps");
    EXPECT_FALSE(folder.Has("Lead.xps"));
    EXPECT_THAT(ReadAll(".._Pad.xps"), ElementsAre(".._Pad"));
    KCFixedString<63> data;
    presets[0]->GetPluginSpecificData_Index(0, data, eSetupA);
    EXPECT_TRUE(data == "beside it");
    EXPECT_TRUE(manager.GetUserExternalPresetsPath() == folder.Path(".._Pad.xps"));
    EXPECT_TRUE(manager.GetCurrentPreset().GetLeaf() == ".._Pad.xps");

    WritePresets("Pad.xps", {"Pad"});
    // "Pad.xps" exists, so the name of the file clashes although this file has no other preset.
    // Enter accepts "Pad 1" for the preset and the file alike.
    user.press(platform::keys::escape).press(platform::keys::enter);
    EXPECT_EQ(Rename(".._Pad", "Pad", ".._Pad.xps"), eUserCanceled);
    EXPECT_TRUE(folder.Has(".._Pad.xps"));
    EXPECT_EQ(Rename(".._Pad", "Pad", ".._Pad.xps"), 0);
    EXPECT_EQ(newPath, folder / "Pad 1.xps");
    EXPECT_THAT(ReadAll("Pad 1.xps"), ElementsAre("Pad 1"));
    EXPECT_EQ(Rename("Pad 1", "Pad 1", "Pad 1.xps"), 0); // it has this name
    EXPECT_EQ(newPath, folder / "Pad 1.xps");

    Write("Empty.xps", "");
    // A file without any preset reports success, whereas a preset missing among others gave
    // ePresetInfoNotFound and a missing file is an error.
    EXPECT_EQ(Rename("a", "b", "Empty.xps"), 0);
    EXPECT_NE(Rename("a", "b", "missing.xps"), 0);
    EXPECT_TRUE(folder.Has("Empty.xps"));
}

/// "Save" goes on into the loaded preset, whoever renames it and whichever setup holds it.
TEST_F(PresetsManagerFiles, ARenamedPresetIsStillTheCurrentOne) {
    const std::string bank = userFolder + "Bank.xps";
    // The plugin's own manager and the fixture's work on the same plugin but keep their own notion
    // of the current preset.
    CPresetsManager& own = *instance.plugin->GetPresetsManager();
    const auto turnAndSave = [&](CPresetsManager& manager, double gain) {
        instance.plugin->GetParam(0)->SetRealWorldAndUpdate(gain, eSetupA);
        EXPECT_EQ(manager.SaveMenu_SaveActiveSetup(alg), 0);
    };
    const auto load = [&](CPresetsManager& manager) {
        // The bank is written anew each time with two presets, so that both keep their names until
        // one of them is removed.
        WritePresets(bank, {"Lead", "Pad"});
        manager.RenewUserMenuPresets(alg);
        EXPECT_EQ(manager.LoadUserMenuPresetToPluginByName(alg, "Pad"), 0);
    };
    const auto isLone = [&](const std::string& file, const char* name, double gain) {
        EXPECT_THAT(ReadAll(file), ElementsAre(name));
        EXPECT_EQ(presets.at(0)->GetPresetDataVec().at(0)->m_RealWorldValues.at(0), gain);
    };

    load(own);
    // Setup B is active while the preset changes its name, yet setup A holds it. Going back to A
    // shows that its name was updated all the same.
    instance.plugin->ToggleActiveSetup(eSetupB);
    own.RemovePresetFromFile(alg, "Lead", folder.Path(bank), eCategoryUser);
    own.RenewUserMenuPresets(alg); // which names it after its file
    instance.plugin->ToggleActiveSetup(eSetupA);
    EXPECT_TRUE(instance.plugin->GetSetupName() == "Bank");
    manager.RenewUserMenuPresets(alg);
    ASSERT_EQ(manager.m_UserMenuPresets.size(), 1u);
    // So the menu marks it.
    EXPECT_TRUE(CPresetInfo::IsSamePreset(own.GetCurrentPreset(), *manager.m_UserMenuPresets[0], false));
    turnAndSave(own, 5);
    isLone(bank, "Bank", 5);

    instance.plugin->ToggleActiveSetup(eSetupB);
    newName = "Warm";
    newPath = folder / bank;
    // The bank has one preset, so the rename moves the file to "Warm.xps" too, and the next save
    // must go there.
    EXPECT_EQ(own.RenamePreset(alg, eCategoryUser, "Bank", newName, newPath, false), 0);
    instance.plugin->ToggleActiveSetup(eSetupA);
    EXPECT_TRUE(instance.plugin->GetSetupName() == "Warm");
    turnAndSave(own, 6);
    isLone(userFolder + "Warm.xps", "Warm", 6);

    // Another instance does it.
    load(manager);
    // The fixture's manager loaded "Pad", but the plugin's own one removes its neighbour and
    // thereby renames it to "Bank". The save through the first manager must still find it.
    own.RemovePresetFromFile(alg, "Lead", folder.Path(bank), eCategoryUser);
    own.RenewUserMenuPresets(alg);
    turnAndSave(manager, 7);
    isLone(bank, "Bank", 7);
    load(manager);
    // This time the loaded preset itself is removed and "Lead" becomes "Bank". Saving must add
    // "Pad" again and not overwrite the one that is left.
    own.RemovePresetFromFile(alg, "Pad", folder.Path(bank), eCategoryUser);
    own.RenewUserMenuPresets(alg);
    turnAndSave(manager, 8);
    EXPECT_THAT(ReadAll(bank), ElementsAre("Bank", "Pad")); // that one was the other preset
}

/// A project doesn't know the files of its presets.
TEST_F(PresetsManagerFiles, ARenamedPresetIsTheProjectsOnlyInItsSetup) {
    for (const char* name : {"Lead", "Pad"}) WritePresets(userFolder + name + ".xps", {name});
    CPresetsManager& own = *instance.plugin->GetPresetsManager();
    own.RenewUserMenuPresets(alg);
    for (const char* name : {"Pad", "Lead"}) {
        // Switching to the other setup before each load puts "Pad" into setup B and "Lead" into
        // setup A.
        instance.plugin->ToggleActiveSetup(eSetupActive);
        EXPECT_EQ(own.LoadUserMenuPresetToPluginByName(alg, name), 0);
    }
    const auto reopen = [&] {
        constexpr uint32_t project = 0x58507374; // "XPst"
        Utils::KCStMemObj chunk;
        instance.plugin->GetChunk(project, chunk, true);
        // SetChunk gets a view of the memory that chunk owns, so chunk has to live until the call
        // returns.
        instance.plugin->SetChunk(project, Utils::KCStConstMemObj(chunk.GetPtr(), chunk.GetPtrSize()));
    };
    reopen();
    // Setup B is active and holds "Pad", so renaming "Lead" to "Deep" and back must not change the
    // name that is heard.
    for (const auto& [from, to, heard] : {std::tuple("Lead", "Deep", "Pad"), {"Deep", "Lead", "Pad"}}) {
        instance.plugin->ToggleActiveSetup(eSetupB);
        // The slash binds tighter than the plus, so the path is joined first and the name and
        // extension are appended to it.
        newPath = folder / userFolder + from + ".xps";
        EXPECT_EQ(own.RenamePreset(alg, eCategoryUser, from, newName = to, newPath, true), 0);
        EXPECT_EQ(instance.plugin->GetSetupName().view(), heard);
    }
    newPath = folder / userFolder + "Pad.xps";
    EXPECT_EQ(own.RenamePreset(alg, eCategoryUser, "Pad", newName = "Soft", newPath, true), 0);
    EXPECT_EQ(instance.plugin->GetSetupName().view(), "Soft");
    newPath = folder / userFolder + "Lead.xps";
    instance.plugin->ToggleActiveSetup(eSetupA);
    instance.plugin->GetParam(0)->SetRealWorldAndUpdate(5, eSetupA);
    EXPECT_EQ(own.RenamePreset(alg, eCategoryUser, "Lead", newName = "Deep", newPath, true), 0);
    EXPECT_EQ(instance.plugin->GetSetupName().view(), "Deep");
    // The rename gives setup A its new name but doesn't reload the preset, so the gain turned to 5
    // still counts as a change.
    EXPECT_TRUE(instance.plugin->IsPresetModified());

    // A setup without a name must not be taken for the renamed preset, even when the request asks
    // to apply it.
    instance.plugin->ClearSetupName(eSetupB); // it has no preset
    reopen();
    instance.plugin->ToggleActiveSetup(eSetupB);
    newPath = folder / userFolder + "Deep.xps";
    EXPECT_EQ(own.RenamePreset(alg, eCategoryUser, "Deep", newName = "Lead", newPath, true), 0);
    EXPECT_TRUE(instance.plugin->GetSetupName().empty());
}

/// Its file was deleted, and another preset has the name now.
TEST_F(PresetsManagerFiles, ARenamedPresetIsNotTheDeletedOneOfItsName) {
    for (const char* name : {"Lead", "Pad"}) WritePresets(userFolder + name + ".xps", {name});
    manager.RenewUserMenuPresets(alg);
    EXPECT_EQ(manager.LoadUserMenuPresetToPluginByName(alg, "Lead"), 0);
    std::filesystem::remove(folder / userFolder + "Lead.xps");
    newPath = folder / userFolder + "Pad.xps";
    // The second round relies on the path the first one wrote back: "Pad.xps" has become
    // "Lead.xps" by then.
    for (const auto& [from, to] : {std::pair("Pad", "Lead"), {"Lead", "Deep"}}) {
        EXPECT_EQ(manager.RenamePreset(alg, eCategoryUser, from, newName = to, newPath, true), 0);
        EXPECT_EQ(instance.plugin->GetSetupName().view(), "Lead");
        // Saving fails in both rounds, first with a stranger under the name "Lead" and then with
        // none, so the other preset is not overwritten.
        EXPECT_EQ(manager.SaveMenu_SaveActiveSetup(alg), ePresetFileProblem);
    }
}

/// "Save" adds it again, whatever the one that is left is called now.
TEST_F(PresetsManagerFiles, ADeletedPresetReplacesNoOtherOne) {
    CPresetsManager& own = *instance.plugin->GetPresetsManager();
    // The text begins with the quote that ends the Name attribute, and the closing Preset tag is
    // added where it is used.
    const std::string sound = "'><PresetData><Parameters Type='RealWorld'>1 0</Parameters></PresetData>";
    // Once "Lead" is removed, "Lead 1" takes the name of its file. In "Lead.xps" that is "Lead",
    // so the loaded sound moves on to "Lead 2". In "Bank.xps" it is "Bank", and the sound can stay
    // "Lead".
    for (const auto& [file, saved] : {std::pair("Lead", "Lead 2"), {"Bank", "Lead"}}) {
        const std::string path = userFolder + file + ".xps";
        Write(path, "<Preset Name='Lead" + sound + "</Preset><Preset Name='Lead 1" + sound + "</Preset>");
        own.RenewUserMenuPresets(alg);
        EXPECT_EQ(own.LoadUserMenuPresetToPluginByName(alg, "Lead"), 0);
        EXPECT_EQ(own.RemovePresetFromFile(alg, "Lead", folder.Path(path), eCategoryUser), 0);
        own.RenewUserMenuPresets(alg); // which names the other one after the file
        EXPECT_EQ(instance.plugin->GetSetupName().view(), saved);
        instance.plugin->GetParam(0)->SetRealWorldAndUpdate(5, eSetupA);
        EXPECT_EQ(own.SaveMenu_SaveActiveSetup(alg), 0);
        EXPECT_THAT(ReadAll(path), ElementsAre(file, saved));
        // The preset that was left still has its gain of 1, so the save with 5 went into a new
        // entry.
        EXPECT_EQ(presets.at(0)->GetPresetDataVec().at(0)->m_RealWorldValues.at(0), 1);
        // Each round expects one pair of presets under these names, so the file must not stay in
        // the user folder for the next listing.
        std::filesystem::remove(folder / path);
    }
}

TEST_F(PresetsManagerFiles, PresetsOfAnyFileNameSurviveTheirListing) {
    const std::string longest(130, 'x');
    // The preset takes its file's name with limits: 130 characters are cut to 127, a byte that is
    // not valid UTF-8 becomes U+FFFD, and a control character is dropped. If nothing remains, as
    // for the third name, the preset keeps its own.
    for (const auto& [file, name] : {std::pair(longest, longest.substr(0, 127)),
                                     {"f\xFCr\x01", "f\uFFFDr"},
                                     {"\x01", "x"},
                                     {"Keys [MIDI]", "x"}}) { // it is no MIDI map
        WritePresets(userFolder + file + ".xps", {"x"});
        // Listing, loading and saving are repeated because a name that changed a little each time
        // would be lost only in a later round.
        for (int i = 0; i < 3; ++i) {
            manager.RenewUserMenuPresets(alg);
            ASSERT_EQ(manager.m_UserMenuPresets.size(), 1u);
            EXPECT_EQ(manager.m_UserMenuPresets[0]->GetPresetName().view(), name);
            EXPECT_EQ(manager.LoadUserMenuPresetToPluginByName(alg, name.c_str()), 0);
            EXPECT_EQ(manager.SaveMenu_SaveActiveSetup(alg), 0);
        }
        std::filesystem::remove_all(folder / userFolder);
    }
}

TEST_F(PresetsManagerFiles, OnlyMidiMapsAreNamedAsSuch) {
    const NameDialog dialog(*instance.plugin);
    const std::string midi = "Keys [MIDI]";
    WritePresets("One.xps", {"One"});
    WritePresets("Two.xps", {"a", "b"});
    // "One.xps" would change its file name along with the preset and "Two.xps" just a preset. Both
    // ways must refuse the MIDI ending and leave the file as it was.
    for (const char* file : {"One.xps", "Two.xps"}) {
        const std::string before = folder.Read(file);
        EXPECT_EQ(Rename(file[0] == 'O' ? "One" : "a", midi, file), ePresetFileProblem);
        EXPECT_EQ(folder.Read(file), before);
    }
    EXPECT_EQ(manager.AddPresetToFile(alg, midi.c_str(), eCategoryUser, true, nullptr, true, {}),
              ePresetFileProblem);
    EXPECT_EQ(manager.SavePresetFromRedis(alg, folder.Path(midi + ".xps")), ePresetFileProblem);
    EXPECT_FALSE(folder.Has(midi + ".xps"));

    // The refused file name brings up a message, which ok dismisses, and then the file dialog
    // comes again. The dialog for preset names below behaves likewise.
    user.choose_file(folder / midi + ".xps").reply(platform::answer::ok).choose_file(folder / "Keys.xps");
    EXPECT_EQ(manager.SaveMenu_SaveToNewFile(alg), 0);
    EXPECT_THAT(ReadAll("Keys.xps"), ElementsAre("Keys"));
    user.type(midi).press(platform::keys::enter).reply(platform::answer::ok);
    user.type("Keys 2").press(platform::keys::enter);
    EXPECT_EQ(manager.SaveMenu_SaveToFileAs(alg), 0);
    EXPECT_THAT(ReadAll("Keys.xps"), ElementsAre("Keys", "Keys 2"));
}

TEST_F(PresetsManagerFiles, ANameMayBeTakenWhileTheUserIsAsked) {
    const NameDialog dialog(*instance.plugin);
    WritePresets("E.xps", {"a"});
    // This runs while the name dialog is open, after "b" was offered as a free name.
    const auto saveAnother = [&](platform::window*) {
        CPresetInfo other = Record("E.xps", "b", "", {9, 0});
        EXPECT_EQ(CPresetAPI::WritePresetInfo(alg, other), 0);
    };
    // The first enter accepts "b", which has been taken in the meantime. The dialog then returns
    // with "b 1", and the second enter accepts that.
    user.run("another instance", saveAnother).press(platform::keys::enter).press(platform::keys::enter);
    EXPECT_EQ(
        manager.AddPresetToFile(alg, "b", eCategoryExternalFile, true, nullptr, false, folder.Path("E.xps")),
        0);
    EXPECT_THAT(ReadAll("E.xps"), ElementsAre("a", "b", "b 1"));
    EXPECT_EQ(presets[1]->GetPresetDataVec()[0]->m_RealWorldValues[0], 9);
}

TEST_F(PresetsManagerFiles, OthersRenamePresetsAndTheFileWhileTheUserIsAsked) {
    const NameDialog dialog(*instance.plugin);
    Manager other(alg);
    const auto rename = [&](const char* file, const char* from, const char* to) {
        newPath = folder / file;
        EXPECT_EQ(other.RenamePreset(alg, eCategoryExternalFile, from, newName = to, newPath, false), 0);
    };
    WritePresets("Lead.xps", {"Lead"});
    EXPECT_EQ(manager.UserExternalPresetFile_Open(alg, folder.Path("Lead.xps")), 0);
    // The fixture's manager has opened "Lead.xps", and the file is renamed behind its back before
    // it saves.
    rename("Lead.xps", "Lead", "Pad");
    user.run("another instance", [&](platform::window*) {
        // The file moves on to "Bass.xps". After "Solo" is added it holds two presets, so renaming
        // "Solo" to "Deep" leaves the file name alone and frees "Solo" for the user.
        rename("Pad.xps", "Pad", "Bass");
        CPresetInfo solo = Record("Bass.xps", "Solo", "", {9, 0});
        EXPECT_EQ(CPresetAPI::WritePresetInfo(alg, solo), 0);
        rename("Bass.xps", "Solo", "Deep");
    });
    user.type("Solo").press(platform::keys::enter);
    EXPECT_EQ(manager.SaveMenu_SaveToFileAs(alg), 0);
    EXPECT_THAT(ReadAll("Bass.xps"), ElementsAre("Bass", "Deep", "Solo"));
    // The gain of 9 shows that "Deep" is the other manager's preset and was not replaced by the
    // new "Solo".
    EXPECT_EQ(presets.at(1)->GetPresetDataVec().at(0)->m_RealWorldValues.at(0), 9);
}

TEST_F(PresetsManagerFiles, CopiesNeedAnOriginal) {
    WritePresets("E.xps", {"a"});
    const FM::KCStPath file = folder.Path("E.xps");
    const std::string before = folder.Read("E.xps");
    const KCFixedString<127> missing("b"), there("a");
    EXPECT_EQ(manager.AddPresetToFile(alg, "c", eCategoryExternalFile, false, &missing, false, file),
              ePresetInfoNotFound);
    EXPECT_EQ(manager.RemovePresetFromFile(alg, missing, file, eCategoryExternalFile), ePresetInfoNotFound);
    EXPECT_EQ(folder.Read("E.xps"), before);
    EXPECT_EQ(manager.AddPresetToFile(alg, "c", eCategoryExternalFile, false, &there, false, file), 0);
    EXPECT_THAT(ReadAll("E.xps"), ElementsAre("a", "c"));
    const std::string after = folder.Read("E.xps");
    // "c" exists now and the dialog is switched off, so the call fails rather than overwrite it or
    // invent a name.
    EXPECT_EQ(manager.AddPresetToFile(alg, "c", eCategoryExternalFile, false, &there, false, file),
              ePresetFileProblem);
    EXPECT_EQ(folder.Read("E.xps"), after);

    instance.plugin->GetParam(0)->SetRealWorldAndUpdate(5, eSetupA);
    const NameDialog dialog(*instance.plugin);
    user.press(platform::keys::enter); // only "f" asks for its name
    for (const auto& [name, asks, original] :
         {std::tuple("d", false, &there), {"e", false, nullptr}, {"f", true, &there}}) {
        // The original has a gain of 1, so a gain of 5 afterwards proves that the copy was made
        // current by name alone.
        EXPECT_EQ(manager.AddPresetToFile(alg, name, eCategoryExternalFile, asks, original, true, file), 0);
        EXPECT_EQ(instance.plugin->GetSetupName().view(), name);
        EXPECT_EQ(instance.plugin->GetParamRealWorld(0), 5) << "it is the current one, and not loaded";
        EXPECT_TRUE(instance.plugin->IsPresetModified());
    }
}

} // namespace
