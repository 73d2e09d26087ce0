/*
 * Opens and builds the preset menu of an instance that has a window, with a scripted user in place
 * of a real one, and compares the menus as text. Show builds a menu without opening it, while
 * Execute opens one and leaves the kind of the picked item in chosen. The user's answers are
 * queued beforehand and used up one menu at a time, so their order must match the Execute calls
 * that follow. One test goes through the plug-in's own manager instead of the fixture's.
 */
#include "Core/MemObj.h"
#include "Platform/input.h"
#include "Presets/PresetMenu.h"
#include "support/InputGUI.h"
#include "support/MenuText.h"
#include "support/PresetsManagerCase.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

namespace {

using namespace Preset;
using PluginViewManager::KCPopupMenuData;
using testing::HasSubstr;

/// An instance with a window, where menus can open.
class PresetsManagerMenus : public PresetsManagerCase {
protected:
    // Members are initialised before this body runs, so the view already exists when the window is
    // attached to it.
    PresetsManagerMenus() {
        auto* const gui = new InputGUI(instance);
        instance.plugin->SetGUIPointer("Primary", gui);
        gui->ActivateWindow(view.view);
    }
    ~PresetsManagerMenus() override {
        // This body runs before the members are destroyed, so the windows go while the view still
        // exists. The check is needed because a test may have reset the plug-in already.
        if (instance.plugin) instance.plugin->DisposeAdditionalGUIs();
    }

    std::string Show() {
        CPresetInfo current(manager->GetCurrentPreset());
        CPresetMenu menu(alg, &current, false);
        KCPopupMenuData items;
        EXPECT_EQ(manager->PresetMenu_PrepareMenu(menu, items, options), 0);
        return MenuText(items.GetRootMenu());
    }
    // The result tells whether the menu was used or canceled. An action that was picked but failed
    // still gives 0, and its error is found in GetLastActionResult.
    int Execute() {
        PluginViewManager::KCEventData event;
        event.SetMouseLocation({30, 40});
        return manager->ExecutePresetMenu(alg, &event, options, &chosen);
    }
    double Gain() const { return instance.plugin->GetParamRealWorld(0); }

    TestView view;
    scripted_user user;
    // Held by pointer so that a test can build a new one after writing factory presets, or destroy
    // it while its menu is open.
    std::unique_ptr<Manager> manager = std::make_unique<Manager>(alg);
    const PluginViewManager::KCMenuCreationOptions options;
    EMenuItemType chosen = eMenuLoadPreset;
};

TEST_F(PresetsManagerMenus, ShowsAllPresets) {
    EXPECT_EQ(Show(), "Copy\nx Paste\n-\nSave As...\nx No Selected Preset\nSet As Default Preset\n-\n"
                      "Load...\n  Folder\n  Preset File\n-\nShow User Presets Folder...\n");

    WriteFactory("<Title>Basses</Title><Preset Name='Bass'><PresetData/></Preset>");
    WritePresets(userFolder + "Leads/Mono/x.xps", {"x"});
    WritePresets(userFolder + "a.xps", {"a"});
    WritePresets("My v1.2/E.xps", {"E"});
    // The first manager was constructed before the factory presets were written, so a new one has
    // to read them.
    manager = std::make_unique<Manager>(alg);
    manager->SetSaveMidiMenuItem(true);
    EXPECT_EQ(manager->UserExternalPresetFile_Open(alg, folder.Path("My v1.2")), 0);
    // Copying is what makes Paste available: its x from the first menu is gone in the next one.
    EXPECT_EQ(manager->SaveMenu_CopyPreset(alg), 0);
    EXPECT_EQ(Show(), "Copy\nPaste\n-\nSave As...\nSave - \"E\"\nSet As Default Preset\n-\n"
                      "MIDI Map\n  Save Midi Map To New File\n  Set As Default Midi Map\n-\n"
                      "Load...\n  Folder\n  Preset File\nClose - My v1.2\n"
                      "-\n# My v1.2:\n* E\n"
                      "-\n# Factory Presets:\n# Basses\nBass\n"
                      "-\n# User Presets:\na\nLeads\n  Mono\n    x\n"
                      "-\nShow User Presets Folder...\n");

    // The lists are read again for each menu. A path that still exists but holds no presets keeps
    // its heading with a notice, while a removed path loses its whole section and its list is
    // emptied.
    folder.Write("My v1.2/E.xps", "<PresetXMLTree version=\"2\"/>");
    EXPECT_THAT(Show(), HasSubstr("-\n# My v1.2:\n# No Presets Were Found in This Path\n"));
    std::filesystem::remove_all(folder / "My v1.2");
    EXPECT_THAT(Show(), testing::Not(HasSubstr("My v1.2")));
    EXPECT_TRUE(manager->m_UserExternalPresets.empty());
}

TEST_F(PresetsManagerMenus, PresetsOfFoldersStandBetweenThem) {
    WritePresets("data/a.xps", {"a"});
    WritePresets("data/b.xps", {"b"});
    manager->GetPresetsFromPath(manager->m_DynamicFactoryPresets, folder.Path("data"), alg, false, true);
    // The end index is exclusive and is cut to the number of presets. Here inMenu covers index 0
    // only, which is "a", and direct asks for 1 to 8 but gets just index 1, which is "b". Without
    // a separator, "b" follows the submenu directly.
    KCDynamicFactoryPreset inMenu, direct;
    inMenu.m_HasSubMenu = true;
    inMenu.m_MenuTitle = "More";
    inMenu.m_Heading = "Artists:";
    inMenu.m_EndIndex = 1;
    direct.m_HasSeparator = false;
    direct.m_FirstIndex = 1;
    direct.m_EndIndex = 9; // some have gone since
    manager->m_DynamicFactoryFolders = {inMenu, direct};
    EXPECT_THAT(Show(), HasSubstr("-\n# Artists:\nMore\n  a\nb\n-\nShow"));
}

TEST_F(PresetsManagerMenus, SaveSaysWhatItSaves) {
    WritePresets("E.xps", {"E"});
    CPresetInfo preset = Record("E.xps", "E");
    manager->SetUserExternalPresetsFile(alg, preset);
    // Presets of the user and of the open file can be overwritten. A factory preset is named but
    // disabled, host chunk and startup presets are disabled without a name, and the remaining two
    // sections add no item.
    const struct {
        EPresetSection section;
        const char* text;
    } cases[] = {{eSectionNone, "x No Selected Preset\n"}, {eSectionExternalFile, "Save - \"E\"\n"},
                 {eSectionFactory, "x Save - \"E\"\n"},    {eSectionDynamicFactory, ""},
                 {eSectionUser, "Save - \"E\"\n"},         {eSectionHostPresetChunk, "x Save\n"},
                 {eSectionInternalPresetChunk, ""},        {eSectionStartup, "x Save\n"}};
    for (const auto& [section, text] : cases) {
        preset.m_Section = section;
        manager->UpdatePluginSetup(alg, preset);
        KCPopupMenuData items;
        manager->MakeMenu_DefaultSavePopupItem(items.GetRootMenu(), options);
        EXPECT_EQ(MenuText(items.GetRootMenu()), text);
    }
    // One menu collects an item for each of three states: a file is open, it has an old format,
    // and none is open. Closing must therefore come last.
    KCPopupMenuData items;
    manager->MakeMenu_SaveToFileAsPopupItem(&items.GetRootMenu(), options);
    manager->GetUserExternalPresetsFile().m_Format = eFormatOld2;
    manager->MakeMenu_SaveToFileAsPopupItem(&items.GetRootMenu(), options);
    manager->UserExternalPresetFile_Close(alg, false);
    manager->MakeMenu_SaveToFileAsPopupItem(&items.GetRootMenu(), options);
    EXPECT_EQ(MenuText(items.GetRootMenu()),
              "Save To E.xps As...\nConvert \"E.xps\" to .xps format\nx No Open File\n");
}

TEST_F(PresetsManagerMenus, DoesWhatTheUserPicks) {
    WritePresets(userFolder + "a.xps", {"a"});
    // Four answers for the four Execute calls below, in this order.
    user.dismiss_menu().pick("a").pick("Set As Default Preset").pick("Copy");
    EXPECT_EQ(Execute(), eUserCanceled);
    EXPECT_EQ(Execute(), 0);
    EXPECT_EQ(Gain(), 1);
    EXPECT_TRUE(manager->WasPresetLoaded());
    EXPECT_EQ(Execute(), 0);
    EXPECT_EQ(chosen, eMenuSetAsDefaultPreset);
    // The flag tells about the latest pick only: it was true after "a" and is false again after an
    // item that loads nothing.
    EXPECT_FALSE(manager->WasPresetLoaded());
    // A failure isn't the menu's, but it is known.
    std::filesystem::remove_all(folder / settings);
    // A plain file now stands where the settings folder was, so the clipboard file can't be
    // written there.
    folder.Write("home/shared/Kelvo Audio/Plug-In Settings", "in the way");
    EXPECT_EQ(Execute(), 0);
    EXPECT_EQ(chosen, eMenuCopyPreset);
    EXPECT_NE(manager->GetLastActionResult(), 0);
}

TEST_F(PresetsManagerMenus, ListsMayChangeWhileItIsOpen) {
    WritePresets(userFolder + "a.xps", {"a"});
    WritePresets(userFolder + "b.xps", {"b", "c"});
    CPresetsManager& own = *instance.plugin->GetPresetsManager();
    Utils::KCStMemObj project;
    EXPECT_EQ(instance.plugin->PreparePresetChunk(project, true, false), 0);
    // The project is restored after the menu was built and before the pick, which must still find
    // preset "c" in the submenu of file "b". As the second preset there, it has gain 2.
    user.in_menu("a restored project", [&](platform::menu*) { instance.plugin->SetPresetChunk(project); })
        .pick("b", "c");
    PluginViewManager::KCEventData event;
    EXPECT_EQ(own.ExecutePresetMenu(alg, &event, options, &chosen), 0);
    EXPECT_TRUE(own.GetCurrentPreset().GetPresetName() == "c");
    EXPECT_EQ(Gain(), 2);
}

TEST_F(PresetsManagerMenus, ThePluginMayGoWhileItIsOpen) {
    WritePresets(userFolder + "a.xps", {"a"});
    user.in_menu("the end of the plug-in",
                 [&](platform::menu*) {
                     // The call below is still running on this manager when it is destroyed, so
                     // after the menu closes it may use neither the manager nor the plug-in. It
                     // can only report that the user canceled.
                     manager.reset();
                     instance.plugin->DisposeAdditionalGUIs();
                     instance.plugin->Dispose();
                     instance.plugin.reset();
                     view.Close();
                 })
        .dismiss_menu();
    PluginViewManager::KCEventData event;
    EXPECT_EQ(manager->ExecutePresetMenu(alg, &event, options, &chosen), eUserCanceled);
}

TEST_F(PresetsManagerMenus, WithCtrlItDeletes) {
    WritePresets(userFolder + "a.xps", {"a"});
    platform::key(platform::keys::control, true);
    user.pick("Delete a").reply(platform::answer::ok);
    EXPECT_EQ(Execute(), 0);
    // The key state outlives the call, so it is released here for the tests that follow. EXPECT_EQ
    // goes on after a failure, so this line is reached then too.
    platform::key(platform::keys::control, false);
    EXPECT_EQ(chosen, eMenuDeletePreset);
    EXPECT_FALSE(folder.Has(userFolder + "a.xps"));
    EXPECT_EQ(user.messages.at(0).text, "Are you sure you want to delete \"a\"?");
}

} // namespace
