/*
 * Exercises loading by index and by name, and stepping to the next or previous preset of the list
 * the current one came from. The fixture supplies factory presets, a folder of dynamic ones and
 * three user files, and its plugin can hide presets by name. Stepping goes round at the ends and
 * passes over titles, separators, hidden presets and files that can't be read. Tests differ in
 * which list is current when they start to step, so what was loaded or opened before matters.
 */
#include "PluginView/Menus/PopupMenuData.h"
#include "Presets/PresetMenu.h"
#include "support/MenuText.h"
#include "support/PresetsManagerCase.h"

namespace {

using namespace Preset;
using testing::ElementsAre;

/// Has a folder of its own for presets, and hides some.
class PickyPlugin : public TestPlugin {
public:
    using TestPlugin::TestPlugin;
    FM::KCStPath folder;
    std::string hidden;
    EReplyFromPresetFilter reply = eReplyHideItem; ///< for those

    int GetPluginDynamicFactoryPresetsDirectories(std::vector<KCDynamicFactoryPreset>& out) override {
        out.emplace_back().m_Folder = folder;
        return 0;
    }

protected:
    EReplyFromPresetFilter QueryPresetFilterSelf(EQueryPresetFilter query, KCFixedStringBase& text,
                                                 CPresetInfo*, int) override {
        // The query text is looked up inside the hidden string, so "Bass Dyn" hides both "Bass"
        // and "Dyn".
        return query == eQueryPresetItem && hidden.find(text.c_str()) != hidden.npos ? reply : eReplyDefault;
    }
};

class PresetsManagerLoad : public PresetsManagerCase {
protected:
    // Files, folder and plugin values have to be in place before the manager is built at the end,
    // because it gathers the factory presets in its constructor.
    PresetsManagerLoad() {
        WriteFactory("<Title>Basses</Title><Preset Name='Bass'><PresetData/></Preset><Separator/>"
                     "<Preset Name='Lead'><PresetData/></Preset>");
        WritePresets("dynamic/Dyn.xps", {"Dyn"});
        WritePresets(userFolder + "b.xps", {"b"});
        WritePresets(userFolder + "a.xps", {"a"});
        WritePresets(userFolder + "c.xps", {"Init", "Other"});
        plugin.folder = folder.Path("dynamic");
        plugin.SetPluginValue_bool("ReadPresetsFromExternalDirectory", true);
        plugin.SetExecCallBack(FakeHost::Call, instance.host.Refcon());
        plugin.FinishCreate();
        manager = std::make_unique<Manager>(alg);
    }
    ~PresetsManagerLoad() override {
        // The manager works on the plugin, so it must go before Dispose. Left to the members' own
        // destruction, it would go only after this body has run.
        manager.reset();
        plugin.Dispose();
    }

    std::string Current() const { return manager->GetCurrentPreset().GetPresetName().c_str(); }
    /// What so many steps lead to.
    std::vector<std::string> Step(bool next, int count) {
        std::vector<std::string> names;
        while (count--) {
            EXPECT_EQ(manager->LoadPresetFromCurrentPresetSection(alg, next), 0);
            // A step can return 0 without loading anything, and the dash makes that visible in the
            // list of names.
            names.push_back(manager->WasPresetLoaded() ? Current() : "-");
        }
        return names;
    }

    PickyPlugin plugin{instance.info, instance.container};
    // Hides the member of the base class, so that the tests reach this plugin and not the one of
    // the instance.
    const CPublicAlg alg{&plugin};
    std::unique_ptr<Manager> manager;
};

TEST_F(PresetsManagerLoad, ByIndexAndByName) {
    // Titles and separators count as entries: "Basses" is 0, "Bass" 1, the separator 2 and "Lead"
    // 3, so 4 is already out of range.
    EXPECT_EQ(manager->LoadFactoryPresetToPluginByIndex(alg, 3), 0);
    EXPECT_EQ(Current(), "Lead");
    EXPECT_EQ(manager->LoadFactoryPresetToPluginByIndex(alg, 4), eFactoryPresetNumOutOfRange);
    EXPECT_EQ(manager->LoadFactoryPresetToPluginByName(alg, "Bass", false), 0);
    EXPECT_EQ(Current(), "Bass");
    for (const char* name : {(const char*)nullptr, "bass", ""})
        EXPECT_EQ(manager->LoadFactoryPresetToPluginByName(alg, name, false), eFactoryPresetNotFound);
    EXPECT_EQ(manager->LoadFactoryPresetToPluginByName(alg, "Bass", true), eFactoryPresetNotFound);

    EXPECT_EQ(manager->LoadUserMenuPresetToPluginByName(alg, "b"),
              ePresetInfoNotFound); // nobody has read them
    manager->RenewUserMenuPresets(alg);
    EXPECT_EQ(manager->LoadUserMenuPresetToPluginByName(alg, "b"), 0);
    EXPECT_EQ(Current(), "b");
    EXPECT_EQ(plugin.GetParamRealWorld(0), 1);
    EXPECT_TRUE(plugin.GetSetupName() == "b");
    EXPECT_EQ(manager->LoadUserMenuPresetToPluginByName(alg, nullptr), ePresetInfoNotFound);
    // The user's preset "b" has been read, but external presets are a list of their own and none
    // are open.
    EXPECT_EQ(manager->LoadUserExternalPresetToPluginByName(alg, "b"), ePresetInfoNotFound);
}

TEST_F(PresetsManagerLoad, TheNextOneComesFromTheSameList) {
    // With nothing loaded, a step forward starts at the first preset. Factory and folder presets
    // form one ring, so "Dyn" is followed by "Bass".
    EXPECT_THAT(Step(true, 4), ElementsAre("Bass", "Lead", "Dyn", "Bass"));
    EXPECT_THAT(Step(false, 3), ElementsAre("Dyn", "Lead", "Bass"));

    manager->RenewUserMenuPresets(alg);
    manager->LoadUserMenuPresetToPluginByName(alg, "b");
    // The files come in the order a, b, c, and "c.xps" contributes two presets, so four steps from
    // "b" lead back to it.
    EXPECT_THAT(Step(true, 4), ElementsAre("Init", "Other", "a", "b"));
    manager->UserExternalPresetFile_Open(alg, folder.Path(userFolder + "c.xps"));
    // After opening, the first step already gives the second preset "Other", and the next wraps
    // round to "Init".
    EXPECT_THAT(Step(true, 2), ElementsAre("Other", "Init"));
    manager->UserExternalPresetFile_Close(alg, false);
    EXPECT_THAT(Step(true, 1), ElementsAre("Bass"));
}

TEST_F(PresetsManagerLoad, StepsThroughAnOpenedFolder) {
    WritePresets("Open/x.xps", {"x"});
    WritePresets("Open/y.xps", {"y"});
    EXPECT_EQ(manager->UserExternalPresetFile_Open(alg, folder.Path("Open")), 0);
    EXPECT_THAT(Step(true, 1), ElementsAre("y"));
    // "Save" and the host's project go by the file that is in use.
    EXPECT_TRUE(manager->GetUserExternalPresetsFile().GetLeaf() == "y.xps");
    EXPECT_TRUE(manager->GetUserExternalPresetsPath().GetLeaf() == "Open");
    std::filesystem::remove_all(folder / "Open");
    // With the opened folder gone, there is nothing left to step through there, and the factory
    // presets take over.
    EXPECT_THAT(Step(true, 1), ElementsAre("Bass"));
}

TEST_F(PresetsManagerLoad, ThePluginHidesPresets) {
    plugin.hidden = "Bass Dyn";
    // "Lead" is the only one left, so the second step goes round the whole list and arrives at it
    // again.
    EXPECT_THAT(Step(true, 2), ElementsAre("Lead", "Lead"));
    plugin.hidden += " Lead";
    EXPECT_THAT(Step(false, 1), ElementsAre("-"));
    // When all are hidden, the step loads nothing and the current preset stays what it was.
    EXPECT_EQ(Current(), "Lead");
}

TEST_F(PresetsManagerLoad, ThePresetMenuLeavesTheHostItsPrograms) {
    plugin.hidden = "Bass";
    plugin.reply = eReplyDropPreset;
    CPresetMenu menu(alg, nullptr, false);
    PluginViewManager::KCPopupMenuData items;
    EXPECT_EQ(manager->MakeMenu_FactoryPresets(menu, items), 0);
    EXPECT_EQ(MenuText(items.GetRootMenu()), "-\n# Factory Presets:\n# Basses\nLead\n");
    // The menu drops "Bass", but the host still counts the title, "Bass", the separator and
    // "Lead", so its program numbers don't shift.
    EXPECT_EQ(manager->GetNumFactoryPresets(), 4u);
}

TEST_F(PresetsManagerLoad, ThePageKnowsPresetsOfFoldersAsFactoryPresets) {
    std::string answer, action;
    const std::string request = R"({"action":"loadSelectedPreset","preset":"Dyn","categoryType":"Factory",)"
                                R"("group":"","index":0,"file":")" +
                                (folder / "dynamic/Dyn.xps") + "\"}";
    plugin.browser_base_search_entry_impl(request.c_str(), answer, action);
    // The request is handled by the plugin's own manager, so the result is looked up there and not
    // in the fixture's.
    CPresetsManager& own = *plugin.GetPresetsManager();
    EXPECT_STREQ(own.GetCurrentPreset().GetPresetCategoryType(), "Factory");
    EXPECT_EQ(own.GetCurrentPreset().m_LoadMenuSection, eSectionDynamicFactory); // so it is no program
    // A step back from "Dyn" crosses from the folder presets into the factory presets and lands on
    // "Lead".
    EXPECT_EQ(own.LoadPresetFromCurrentPresetSection(alg, false), 0);
    EXPECT_TRUE(own.GetCurrentPreset().GetPresetName() == "Lead");
}

TEST_F(PresetsManagerLoad, AFailureIsRemembered) {
    manager->RenewUserMenuPresets(alg);
    manager->LoadUserMenuPresetToPluginByName(alg, "a");
    // One file is broken and one is gone, so the step passes over their presets and comes round to
    // "a" itself.
    folder.Write(userFolder + "b.xps", "<PresetXMLTree");
    std::filesystem::remove(folder / userFolder + "c.xps");
    EXPECT_THAT(Step(true, 1), ElementsAre("a")); // the others can't be read
    // Now the last readable file is emptied too. The step must report an error, and the name of
    // the last preset that did load is kept.
    folder.Write(userFolder + "a.xps", "");
    EXPECT_NE(manager->LoadPresetFromCurrentPresetSection(alg, true), 0);
    EXPECT_NE(manager->GetLastActionResult(), 0);
    EXPECT_FALSE(manager->WasPresetLoaded());
    EXPECT_EQ(Current(), "a");
}

TEST_F(PresetsManagerLoad, StepsWrapRound) {
    // All bits set stands for no current preset: forward starts at 0, backward at the last index,
    // which is 2 of 3.
    const size_t none = ~size_t{0};
    for (const auto& [index, next, count, result] :
         std::vector<std::tuple<size_t, bool, size_t, size_t>>{{none, true, 3, 0},
                                                               {none, false, 3, 2},
                                                               {2, true, 3, 0},
                                                               {0, false, 3, 2},
                                                               {7, false, 3, 0},
                                                               {none, false, 0, 0},
                                                               {0, true, 0, 0}}) {
        size_t step = index;
        manager->ComputePresetIndex(step, next, count);
        EXPECT_EQ(step, result) << index << ' ' << next << ' ' << count;
    }
}

} // namespace
