/*
 * Drives the preset code that asks the user something, with a scripted user giving the answers.
 * Each test queues its replies first and then makes the calls, which use them up in that order;
 * afterwards it looks at the result, the files and the titles shown. The last test needs no user:
 * a plug-in subclass decides there which data blocks a preset keeps.
 */
#include "Platform/dialogs.h"
#include "PluginView/Menus/PopupMenuData.h"
#include "Presets/PluginSpecific.h"
#include "support/PresetCase.h"
#include "support/ScriptedUser.h"

namespace {

using namespace Preset;
using PluginViewManager::KCPopupMenuItemData;

class PresetDialogs : public PresetCase {
protected:
    scripted_user user;
};

TEST_F(PresetDialogs, ANewFileIsChosenAndMade) {
    CPresetInfo store = Record("old/Mine.xps");
    // Two answers for two calls: the first is cancelled and must leave the store as it was, the
    // second moves the store to the new file.
    user.cancel_file().choose_file(folder / "new/Mine.xps");
    EXPECT_EQ(CPresetAPI::CreateNewPresetsFile(alg, store, folder.Path()), eUserCanceled);
    EXPECT_TRUE(store == Record("old/Mine.xps"));
    EXPECT_EQ(CPresetAPI::CreateNewPresetsFile(alg, store, folder.Path()), 0);
    EXPECT_TRUE(store.KCStPath::operator==(folder.Path("new/Mine.xps")));
    EXPECT_EQ(folder.Read("new/Mine.xps"), "<PresetXMLTree version=\"2\"/>\n");
    EXPECT_EQ(user.files.at(0).title, "Save File");
    EXPECT_EQ(user.files[0].name, "Mine");
}

TEST_F(PresetDialogs, FilesOrFoldersAreOffered) {
    user.cancel_file().choose_file(folder.Text());
    FM::KCStPath chosen;
    // Cancelling gives false and leaves the path invalid.
    EXPECT_FALSE(CPresetAPI::GetPresetsFile(alg, chosen, "Open", folder.Path(), TBitVector<unsigned>(1)));
    EXPECT_FALSE(chosen.IsValid());
    EXPECT_TRUE(CPresetAPI::GetPresetsFile(alg, chosen, "Open", {}, TBitVector<unsigned>(2)));
    EXPECT_TRUE(chosen == folder.Path());
    EXPECT_EQ(user.files.at(0).title, "Open");
}

TEST_F(PresetDialogs, ThePresetGetsAName) {
    KTResContainerType* container = nullptr; // with the dialog
    ASSERT_EQ(RM::OpenResContainer(FM::KCStPath(KELVO_TEST_MODULES "/dialogs.dll"), 0, container, 0), 0);
    TestPlugin plugin(instance.info, container);
    const CPublicAlg named(&plugin);
    // The dialog proposes only the first 123 of these 200 characters. Cancelling still leaves all
    // 200 in the caller's name, so the cut mustn't be written back.
    KCFixedString<255> name(std::string(200, 'x').c_str());
    user.run("reading the proposal",
             [](platform::window* dialog) {
                 EXPECT_EQ(platform::title(platform::item(dialog, 1018)), std::string(123, 'x'));
             })
        .press(platform::keys::escape);
    EXPECT_EQ(CPresetAPI::GetPresetNameFromUser(named, name), eUserCanceled);
    EXPECT_EQ(name.size(), 200u);
    // An empty name isn't one.
    user.press(platform::keys::del).press(platform::keys::enter).type("Lead/1").press(platform::keys::enter);
    EXPECT_EQ(CPresetAPI::GetPresetNameFromUser(named, name), 0);
    EXPECT_STREQ(name.c_str(), "Lead/1");
    plugin.Dispose();
    RM::CloseResContainer(container);
    EXPECT_EQ(CPresetAPI::GetPresetNameFromUser(alg, name), eUserCanceled); // it has no dialog
}

/// Answers by the block's text: "0" to "3" are the replies.
class PickyPlugin : public TestPlugin {
public:
    using TestPlugin::TestPlugin;

protected:
    EReplyFromPresetFilter QueryPresetFilterSelf(EQueryPresetFilter, KCFixedStringBase& text, CPresetInfo*,
                                                 int) override {
        // The first character is the reply, so "0 without" gives 0.
        const int reply = *text.c_str() - '0';
        // Shows up in the kept blocks and menu titles, which proves that the plug-in's edit of the
        // text is used.
        text << '!';
        return EReplyFromPresetFilter(reply);
    }
};

TEST_F(PresetDialogs, APluginSortsOutItsBlocks) {
    PickyPlugin plugin(instance.info, instance.container);
    CPresetInfo preset;
    preset.SetPresetData(new sPresetData);
    int id = 0;
    for (const char* text : {"3", "0 without", "0 with", "1 first", "2", "1 last", "3"})
        preset.AddPluginSpecifcData(nullptr, 0, KCFixedString<63>(text), id++, eNoData, eSetupA,
                                    eKeepEndianity);
    // Of the two blocks answered with 0, only the flagged one stays.
    preset.AddPluginSpecifcFlag("0 with", eLoadWithParams, eSetupA);

    std::vector<KCPopupMenuItemData*> items;
    EXPECT_EQ(CPresetAPI::EditPresetSpecificInfo(CPublicAlg(&plugin), preset, items), 0);
    std::string kept;
    for (const sPluginSpecific* block : preset.GetPresetDataVec()[0]->m_PluginSpecific)
        kept += std::string(block->GetMenuItemString().c_str()) + (block->LoadData() ? " loads, " : ", ");
    // Reply 3 removes a block; 1 keeps it without loading and offers it in the menu; 2 keeps it
    // and loads it.
    EXPECT_EQ(kept, "0 with! loads, 1 first!, 2! loads, 1 last!, ");
    ASSERT_EQ(items.size(), 2u);
    // The later block comes first in the menu.
    EXPECT_STREQ(items[0]->GetTitle().c_str(), "1 last!");
    EXPECT_EQ(items[0]->GetUserCommand(), eMenuLoadPluginSpecific);
    EXPECT_EQ(items[0]->GetUserData(), &preset);
    // The items belong to the caller.
    for (const KCPopupMenuItemData* item : items) delete item;
}

} // namespace
