/*
 * Runs the items of the preset menu on a small plug-in, with files in a temporary folder and the
 * user's answers laid out beforehand. A test writes its presets, chooses an item through Do or
 * calls the manager, and then looks at the first parameter, at the blocks handed to the plug-in
 * and at what is left on disk. Answers must be given before the call that asks for them. Result
 * codes are checked together with WasPresetLoaded, since 0 doesn't always mean that something was
 * loaded.
 */
#include "PluginView/Menus/PopupMenuData.h"
#include "Presets/PluginSpecific.h"
#include "support/PresetsManagerCase.h"
#include "support/ScriptedUser.h"

namespace {

using namespace Preset;
using testing::ElementsAre;

/// Remembers the blocks that it is given, and has names of its own for those that it offers alone.
class BlocksPlugin : public TestPlugin {
public:
    using TestPlugin::TestPlugin;
    // Tags from the latest load, each followed by a space, or by "without data" if the block came
    // empty.
    std::string loaded;

protected:
    // Clears the memory first, so that blocks of an earlier load can't pass for those of this one.
    // It reads the first data record whatever the setup, so the preset must have at least one.
    int LoadFromPresetSelf(CPresetInfo* preset, EPluginSetup) override {
        loaded.clear();
        for (const sPluginSpecific* block : preset->GetPresetDataVec()[0]->m_PluginSpecific)
            loaded +=
                std::string(block->GetTagName().c_str()) + (block->GetDataSize() ? " " : " without data ");
        return 0;
    }
    EReplyFromPresetFilter QueryPresetFilterSelf(EQueryPresetFilter query, KCFixedStringBase& text,
                                                 CPresetInfo*, int) override {
        // Curve gets the default answer. A block called Text is offered as "Text alone", the name
        // by which the browser's request asks for it below.
        if (query != eQueryEditedBlock || text == "Curve") return eReplyDefault;
        text.append(" alone");
        return eReplyBlockOffer;
    }
};

class PresetsManagerActions : public PresetsManagerCase {
protected:
    PresetsManagerActions() {
        plugin.SetExecCallBack(FakeHost::Call, instance.host.Refcon());
        plugin.FinishCreate();
    }
    // This body runs before the members are destroyed, so the plug-in is disposed of while the
    // manager and alg still exist.
    ~PresetsManagerActions() override { plugin.Dispose(); }

    int Do(EMenuItemType type, CPresetInfo* preset = nullptr, const char* title = "") {
        return manager.LoadMenu_HandlePresetPerItemType(alg, type, preset, title, false, {}, {});
    }

    // The order matters: alg points to the plug-in, and the manager is made from alg.
    BlocksPlugin plugin{instance.info, instance.container};
    const CPublicAlg alg{&plugin};
    scripted_user user;
    Manager manager{alg};
};

TEST_F(PresetsManagerActions, LoadsAllOrAPartOfAPreset) {
    const auto block = [](const char* name, int id, const char* flags = "") {
        return std::string("<PluginSpecific TagName='") + name + "' TagID='" + std::to_string(id) +
               "' DataType='BufferString'>" + flags + "<Data>x</Data></PluginSpecific>";
    };
    // Of the three blocks only Table carries load_with_params, which makes it come along when the
    // parameters are loaded.
    Write("E.xps", "<Preset Name='Lead'><PresetData><Parameters Type='RealWorld'>3 0</Parameters>" +
                       block("Curve", 1) + block("Table", 2, "<Flags><load_with_params/></Flags>") +
                       block("Text", 3) + "</PresetData></Preset>");
    CPresetsFileInfo file = Record("E.xps");
    file.m_Section = eSectionExternalFile;
    // An assertion, because the loop below takes the first entry of the list.
    ASSERT_EQ(CPresetAPI::GetPresetList(alg, file, presets, "WFlt", "TEST", -1, false), 0);
    // The first two items bring just the flagged block and the full one brings all three in the
    // order of the file. The last picks the block that the title names.
    const struct {
        EMenuItemType type;
        const char *title, *loaded;
    } cases[] = {{eMenuLoadPreset, "Lead", "Table "},
                 {eMenuLoadParametersOnly, "Parameters Only", "Table "},
                 {eMenuLoadFullPreset, "Full Preset", "Curve Table Text "},
                 {eMenuLoadPluginSpecific, "Text", "Text "}};
    for (const auto& [type, title, loaded] : cases) {
        // Moved off first, so that the 3 from the case before can't pass for a new load. The item
        // for a single block brings the parameters as well: 3 is expected in all four cases.
        plugin.GetParam(0)->SetRealWorldAndUpdate(-1, eSetupA);
        EXPECT_EQ(Do(type, presets.at(0), title), 0);
        EXPECT_TRUE(manager.WasPresetLoaded());
        EXPECT_EQ(plugin.GetParamRealWorld(0), 3) << title;
        EXPECT_EQ(plugin.loaded, loaded) << title;
        EXPECT_TRUE(manager.GetCurrentPreset().GetPluginSpecificMenuItemString_Index(0, eSetupA) == title);
    }
    EXPECT_TRUE(manager.GetUserExternalPresetsFile().GetLeaf() == "E.xps");
    // Loading a part doesn't thin out the preset in the list; it still has its three blocks.
    EXPECT_EQ(presets[0]->GetNumPluginSpecificData(eSetupA), 3);

    // Without a preset the load fails and also resets the flag that the loads above had set.
    EXPECT_EQ(Do(eMenuLoadPreset), ePresetInfoNotFound);
    EXPECT_FALSE(manager.WasPresetLoaded());

    std::string answer, action; // the preset browser
    for (const auto& [part, type, loaded] :
         {std::tuple("Text alone", "9", "Text "), {"Full Preset", "7", "Curve Table Text "}}) {
        const std::string request =
            R"({"action":"loadSelectedPreset","preset":"Lead","categoryType":"User","presetAction":")" +
            std::string(part) + R"(","presetActionItemType":)" + type + R"(,"file":")" + (folder / "E.xps") +
            "\"}";
        // The request goes to the plug-in and not to the fixture's manager, so the blocks that
        // arrived are what is compared.
        plugin.browser_base_search_entry_impl(request.c_str(), answer, action);
        EXPECT_EQ(plugin.loaded, loaded);
    }
}

TEST_F(PresetsManagerActions, DeletesAPresetAndWhatIsLeftOfItsFile) {
    const auto remove = [&](const std::string& file, const char* name) {
        CPresetInfo preset = Record(file, name);
        user.reply(platform::answer::ok);
        return manager.LoadMenu_DeletePreset(alg, &preset, true);
    };
    WritePresets("Two.xps", {"a", "b"});
    EXPECT_EQ(remove("Two.xps", "a"), 0);
    EXPECT_THAT(ReadAll("Two.xps"), ElementsAre("b"));
    EXPECT_EQ(remove("Two.xps", "a"), ePresetInfoNotFound);
    // With b the last preset goes, and the file goes with it.
    EXPECT_EQ(remove("Two.xps", "b"), 0);
    EXPECT_FALSE(folder.Has("Two.xps"));

    // The other preset belongs to another type, so the file must outlive the last preset of this
    // plug-in.
    Write("Shared.xps", "<Preset Name='a'/><Preset Name='x' GenericType='Othr'/>");
    EXPECT_EQ(remove("Shared.xps", "a"), 0);
    EXPECT_THAT(folder.Read("Shared.xps"), testing::HasSubstr("Othr"));

    // The file of default presets stays, even when it has been emptied.
    WritePresets(settings + "Filter Settings.xps", {"a"});
    EXPECT_EQ(remove(settings + "Filter Settings.xps", "a"), 0);
    EXPECT_TRUE(folder.Has(settings + "Filter Settings.xps"));

    WritePresets("One.xps", {"a"});
    CPresetInfo kept = Record("One.xps", "a");
    // One answer for each of the next two calls, in this order.
    user.reply(platform::answer::cancel).reply(platform::answer::ok);
    EXPECT_EQ(manager.LoadMenu_DeletePreset(alg, &kept, true), eUserCanceled);
    // Here the result is 0 too, yet the file is still there at the end: 0 alone doesn't tell that
    // a preset was deleted.
    kept.SetFlag(eFlagLocked, true);
    EXPECT_EQ(manager.LoadMenu_DeletePreset(alg, &kept, true), 0);
    kept.SetFlag(eFlagLocked, false);
    // Now the record is unlocked but the file can't be written, and the call reports that instead
    // of 0.
    std::filesystem::permissions(folder / "One.xps", std::filesystem::perms::owner_read);
    user.reply(platform::answer::ok);
    EXPECT_EQ(manager.LoadMenu_DeletePreset(alg, &kept, true), ePresetLockedProblem);
    EXPECT_TRUE(folder.Has("One.xps"));
}

TEST_F(PresetsManagerActions, PresetsOfOneNameAreToldApart) {
    const auto pad = [](const char* group, int gain) {
        return "<Preset Name='Pad'><PresetHeader><Group>" + std::string(group) +
               "</Group></PresetHeader><PresetData><Parameters Type='RealWorld'>" + std::to_string(gain) +
               " 0</Parameters></PresetData></Preset>";
    };
    const std::string file = userFolder + "Warm.xps"; // as a group is called
    Write(file, pad("", 1) + pad("Warm", 2) + pad("Cold", 3));
    manager.RenewUserMenuPresets(alg);
    const KTPresets& list = manager.m_UserMenuPresets;
    ASSERT_EQ(list.size(), 3u);
    // The list keeps the order of the file, so the gain less one is the index: the gain 3 belongs
    // to list[2], in the group Cold.
    for (const int gain : {1, 2, 3}) {
        EXPECT_EQ(Do(eMenuLoadPreset, list[size_t(gain - 1)]), 0);
        EXPECT_EQ(plugin.GetParamRealWorld(0), gain);
    }
    // A step back from the third Pad, loaded last, leads to the second, the one in the group Warm
    // with the gain 2.
    EXPECT_EQ(manager.LoadPresetFromCurrentPresetSection(alg, false), 0);
    EXPECT_EQ(plugin.GetParamRealWorld(0), 2);
    plugin.GetParam(0)->SetRealWorldAndUpdate(7, eSetupA);
    EXPECT_EQ(manager.SaveMenu_SaveActiveSetup(alg), 0);
    // Saving replaced the Pad of the group Warm and added none. It now comes last, which is why
    // the 7 is looked for at index 2.
    EXPECT_THAT(ReadAll(file), ElementsAre("Pad", "Cold/Pad", "Warm/Pad"));
    EXPECT_EQ(presets[2]->GetPresetDataVec()[0]->m_RealWorldValues[0], 7);

    // A copy, since the record is still needed after its preset has been deleted.
    CPresetInfo cold(*list[2]);
    for (const int result : {0, int{ePresetInfoNotFound}}) { // the second time it is gone
        user.reply(platform::answer::ok);
        EXPECT_EQ(Do(eMenuDeletePreset, &cold), result);
        // On the second pass two other presets called Pad remain, and neither may be deleted in
        // place of the missing one.
        EXPECT_THAT(ReadAll(file), ElementsAre("Pad", "Warm/Pad"));
    }
    EXPECT_EQ(Do(eMenuLoadPreset, &cold), ePresetInfoNotFound);
}

TEST_F(PresetsManagerActions, TheNextPresetIsNoDeletedOne) {
    for (const char* name : {"a", "b", "c"}) WritePresets(userFolder + name + ".xps", {name});
    manager.RenewUserMenuPresets(alg);
    manager.LoadUserMenuPresetToPluginByName(alg, "a");
    user.reply(platform::answer::ok);
    // Index 1 is b, the neighbour of the loaded a. The step forward must pass over it to c.
    EXPECT_EQ(Do(eMenuDeletePreset, manager.m_UserMenuPresets.at(1)), 0);
    EXPECT_EQ(manager.LoadPresetFromCurrentPresetSection(alg, true), 0);
    EXPECT_TRUE(manager.GetCurrentPreset().GetPresetName() == "c");
}

TEST_F(PresetsManagerActions, PastesWhatWasCopied) {
    // With nothing copied yet, pasting returns 0 all the same; that nothing was loaded shows in
    // the flag alone.
    EXPECT_EQ(Do(eMenuPastePreset), 0);
    EXPECT_FALSE(manager.WasPresetLoaded());
    plugin.GetParam(0)->SetRealWorldAndUpdate(7, eSetupA);
    EXPECT_EQ(manager.SaveMenu_CopyPreset(alg), 0);
    // Set back to 0, so that the 7 below can only come from the copy.
    plugin.GetParam(0)->SetRealWorldAndUpdate(0, eSetupA);
    EXPECT_EQ(Do(eMenuPastePreset), 0);
    EXPECT_TRUE(manager.WasPresetLoaded());
    EXPECT_EQ(plugin.GetParamRealWorld(0), 7);
}

TEST_F(PresetsManagerActions, OpensAndClosesAFile) {
    WritePresets("E.xps", {"P1", "P2"});
    // The first dialog gets the file and the second is cancelled. Cancelling resets the loaded
    // flag but leaves E.xps open.
    user.choose_file(folder / "E.xps").cancel_file();
    EXPECT_EQ(Do(eMenuOpenPresetFile), 0);
    EXPECT_TRUE(manager.WasPresetLoaded());
    EXPECT_EQ(Do(eMenuOpenPresetFolder), eUserCanceled);
    EXPECT_FALSE(manager.WasPresetLoaded());
    EXPECT_TRUE(manager.GetUserExternalPresetsPath() == folder.Path("E.xps"));
    EXPECT_EQ(Do(eMenuClosePresetFile), 0);
    EXPECT_FALSE(manager.GetUserExternalPresetsPath().IsValid());
    EXPECT_EQ(Do(eMenuFirstSaveItem), 0);
}

} // namespace
