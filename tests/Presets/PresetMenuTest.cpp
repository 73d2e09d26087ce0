/*
 * Builds popup menus from a list of presets with CPresetMenu and compares them, written out as
 * indented text, with what a user should see. Tests fill presets through Add, AddLine and
 * AddBlocks, set current if an item is to be checked, and then call Show, which replaces menu and
 * items. PickyPlugin stands between list and menu and answers the filter queries by name, so a
 * test chooses the plugin's reaction by how it calls a preset. In the text, * marks a checked
 * line, x a disabled one, # a title and - a separator.
 */
#include "Presets/PresetMenu.h"

#include "Presets/PluginSpecific.h"
#include "support/MenuText.h"
#include "support/PresetCase.h"

namespace {

using namespace Preset;
using PluginViewManager::KCPopupMenuItemData;

/// Answers by what the name or the text begins with.
class PickyPlugin : public TestPlugin {
public:
    using TestPlugin::TestPlugin;

protected:
    // The order of the tests counts: hide and drop are decided by the item's text, and each edited
    // block is offered before preset is looked at. What falls through reads preset, so it can't be
    // null there. The exclamation mark goes into the caller's text, since text is a reference, and
    // eReplyUseText asks for it to be used.
    EReplyFromPresetFilter QueryPresetFilterSelf(EQueryPresetFilter query, KCFixedStringBase& text,
                                                 CPresetInfo* preset, int) override {
        if (query == eQueryPresetItem && text.begins_with("hide")) return eReplyHideItem;
        if (query == eQueryPresetItem && text.begins_with("drop")) return eReplyDropPreset;
        if (query == eQueryEditedBlock) return EReplyFromPresetFilter(eReplyBlockOffer);
        if (preset->GetPresetName() == "Own texts") text << '!';
        if (preset->GetPresetName() == "Own texts") return eReplyUseText;
        if (preset->GetPresetName() == "Default texts") return eReplyUseDefaultText;
        return eReplyDefault;
    }
};

class PresetMenu : public PresetCase {
protected:
    // The vector holds pointers, so the returned reference stays good while more presets are
    // added, and callers can set flags or a section on it.
    CPresetInfo& Add(const char* name, const char* group = "") {
        auto* const preset = new CPresetInfo(Record("Many.xps", name, group));
        presets.push_back(preset);
        return *preset;
    }
    void AddLine(const char* name, EPresetInfoFlags flag) { Add(name).SetFlag(flag, true); }
    // Gives the preset a new setup before adding to it, then one block without data for each name.
    // Ids count from 0 in the order of the names.
    static void AddBlocks(CPresetInfo& preset, std::initializer_list<const char*> blocks) {
        auto* const setup = new sPresetData;
        preset.SetPresetData(setup);
        int id = 0;
        for (const char* block : blocks)
            preset.AddPluginSpecifcData(nullptr, 0, KCFixedString<63>(block), id++, eNoData, eSetupA,
                                        eKeepEndianity);
    }

    // The menu gets the address of current, so set current before the call. Items are reset
    // because lines of an earlier menu would otherwise stand in the text too.
    std::string Show(bool deleteMode = false) {
        menu = std::make_unique<CPresetMenu>(CPublicAlg(&plugin), &current, deleteMode);
        items.Reset();
        EXPECT_EQ(menu->CreateMenuItems_PresetInfoVec(&items, presets), 0);
        return MenuText(items);
    }

    PickyPlugin plugin{instance.info, instance.container};
    CPresetInfo current;
    std::unique_ptr<CPresetMenu> menu;
    KCPopupMenuItemData items;
};

TEST_F(PresetMenu, GroupsBecomeSubMenus) {
    Add("Kick 1", "Drums/Kick");
    Add("Snare", "Drums");
    Add("Bass");
    Add("Kick 2", "Drums/Kick");
    // The slash at the end makes a second level with an empty name. The other section keeps this
    // Drums apart from the first one.
    Add("Loop", "Drums/").m_Section = eSectionExternalFile;
    current = *presets[3];
    EXPECT_EQ(Show(), "* Drums\n"
                      "  * Kick\n"
                      "    Kick 1\n"
                      "    * Kick 2\n"
                      "  Snare\n"
                      "Bass\n"
                      "Drums\n" // in another section
                      "  \n"
                      "    Loop\n");
    // The check mark of Kick 2 goes up through Kick and Drums to the root.
    EXPECT_TRUE(items.GetFlags() & PluginViewManager::eItemChecked);
}

TEST_F(PresetMenu, ThePluginDecidesAboutAPresetAndTheLinesBehindIt) {
    AddLine("First", eFlagDummyTitle);
    // Both pointers are kept because the menu takes these entries out of the vector without
    // deleting them, which is left to the end of the test.
    const CPresetInfo* const dropped = &Add("drop");
    const CPresetInfo* const line = presets.emplace_back(new CPresetInfo(*presets[0]));
    Add("shown");
    AddLine("", eFlagSeparator);
    Add("hide");
    AddLine("Hidden", eFlagDummyTitle);
    // Titles and separators share the fate of the preset before them. The copied title goes with
    // drop, the separator stays with shown, and Hidden disappears from the menu along with hide,
    // though these two remain in the list.
    EXPECT_EQ(Show(), "# First\nshown\n-\n");
    EXPECT_THAT(Names(), testing::ElementsAre("First", "shown", "", "hide", "Hidden"));
    delete dropped;
    delete line;
}

TEST_F(PresetMenu, WithCtrlItemsDelete) {
    Write("Many.xps", "");
    Add("free");
    Add("read-only").m_ReadOnly = true;
    Add("locked").SetFlag(eFlagLocked, true);
    Add("twin").SetFlag(eFlagDisabled, true);
    AddBlocks(Add("blocks"), {"Curve"});
    // Presets that can't be deleted are shown disabled and keep the load command. The one with
    // blocks is a single line here, without a sub menu.
    EXPECT_EQ(Show(true), "Delete free\nx read-only\nx locked\nx twin\nDelete blocks\n");
    EXPECT_EQ(items.GetSubMenuItemVec()[0]->GetUserCommand(), eMenuDeletePreset);
    EXPECT_EQ(items.GetSubMenuItemVec()[1]->GetUserCommand(), eMenuLoadPreset);
}

/// Neither the host, which has loaded the list's preset, nor the page has chosen them.
TEST_F(PresetMenu, OfferedBlocksWaitForTheUser) {
    AddBlocks(Add("Lead"), {"Curve"});
    // The list's preset is marked for loading, so the expectation on the offered one shows that
    // the menu doesn't take this mark over.
    presets[0]->SetAllLoadFlags(true);
    Show();
    const KCPopupMenuItemData* const part = items.GetSubMenuItemVec().at(0)->GetSubMenuItemVec().at(1);
    EXPECT_EQ(part->GetUserCommand(), eMenuLoadParametersOnly);
    auto* const offered = static_cast<CPresetInfo*>(part->GetUserData());
    EXPECT_FALSE(offered->FindPluginSpecific_Index(0, eSetupA)->LoadData());

    Write("Many.xps",
          "<Preset Name='Lead'><PresetData><PluginSpecific TagName='Curve'/></PresetData></Preset>");
    // The same file is read twice, and the chosen menu item alone decides whether the block is
    // marked for loading.
    for (const EMenuItemType chosen : {eMenuLoadFullPreset, eMenuLoadParametersOnly}) {
        CPresetInfo preset = Record("Many.xps", "Lead");
        preset.SetChosenMenuItemType(chosen);
        EXPECT_TRUE(CPresetAPI::ReadDefaultPresetFromFile(alg, preset));
        EXPECT_EQ(preset.FindPluginSpecific_Index(0, eSetupA)->LoadData(), chosen == eMenuLoadFullPreset);
    }
}

TEST_F(PresetMenu, BlocksAreOffered) {
    AddBlocks(Add("Plain"), {"Curve", "Table"});
    AddBlocks(Add("Own texts"), {"Curve"});
    AddBlocks(Add("Default texts"), {"Curve"});
    current = *presets[0];
    // The blocks copied from Plain make way for the one chosen text, so the check mark lands on
    // Table and on its parent, not on Full Preset.
    current.RemovePluginSpecificData(0, eSetupA);
    current.SetPluginSpecificMenuItemString_Index(0, "Table", eSetupA); // as it was chosen
    // The mark of Own texts reaches the two standard lines, but neither the preset's name nor its
    // block. With eReplyUseDefaultText the line Parameters Only is left out, while eReplyDefault
    // shows both.
    EXPECT_EQ(Show(), "* Plain...\n"
                      "  Full Preset\n"
                      "  Parameters Only\n"
                      "  * Table\n"
                      "  Curve\n"
                      "Own texts...\n"
                      "  Full Preset!\n"
                      "  Parameters Only!\n"
                      "  Curve\n"
                      "Default texts...\n"
                      "  Full Preset\n"
                      "  Curve\n");
}

TEST_F(PresetMenu, ItsPresetsStayWhenTheListGoes) {
    AddBlocks(Add("Lead"), {"Curve"});
    Show();
    // The menu items must not point into the list, as their presets are read after it has been
    // cleared. The line for the full preset shares the object of its parent line.
    ClearPresetInfoPtrVec(presets);
    const KCPopupMenuItemData& lead = *items.GetSubMenuItemVec().at(0);
    EXPECT_TRUE(static_cast<CPresetInfo*>(lead.GetUserData())->GetPresetName() == "Lead");
    EXPECT_EQ(lead.GetSubMenuItemVec().at(0)->GetUserData(), lead.GetUserData());
}

} // namespace
