/*
 * Starts a test plug-in with one control and reads its values the way a host does, by text key.
 * The fixture goes through the plug-in's own calls and also holds its item container, so text and
 * raw bytes can be checked against the same item. The last test builds containers by hand to check
 * that a copy stands apart from its source.
 */
#include "Automation/ExportItems.h"

#include "support/TestPlugin.h"

#include <gtest/gtest.h>

namespace {

struct ExportItems : testing::Test {
    ExportItems() {
        instance.bundle.Write("GUIXML/1000.xml",
                              R"(<GUITree version="4"><Control_List><cCONTROLLER Name="Gain">
            <ParameterList><Param Name="Gain" LeadParam="true"/></ParameterList></cCONTROLLER></Control_List>
            </GUITree>)");
        instance.Start();
    }
    // A key nobody knows also returns 0 and leaves the text empty, so the check in here holds for
    // failed lookups too.
    std::string Read(const std::string& key) {
        KCFixedString<511> text;
        EXPECT_EQ(instance.plugin->GetPluginValueStr(key.c_str(), text), 0);
        return text.c_str();
    }

    TestInstance instance{R"(<Params><Parameter Name="Gain"><Scale><ScaleType>linear</ScaleType>
        <Minimum>-18</Minimum><Maximum>18</Maximum><Resolution>0.1</Resolution></Scale></Parameter></Params>)"};
    // Refers into the plug-in, so instance has to stay declared before it.
    const KCExportItemsContainer& items = instance.plugin->GetExportItems();
};

TEST_F(ExportItems, AnswerByNameOrPattern) {
    // The range -18 to 18 maps to states 0 to 1000: (9 + 18) / 36 is 0.75, hence 750. Control 99
    // does not exist and gives -1.
    EXPECT_EQ(Read("GUI:control:realworld_to_state:0:9"), "750.0000000000");
    EXPECT_EQ(Read("GUI:control:realworld_to_state:99:9"), "-1.0000000000");
    EXPECT_EQ(Read("GUI:control:realworld_to_state:" + std::string(100000, '1')), "");
    EXPECT_EQ(Read("nobody knows it"), "");
    EXPECT_EQ(Read("plugin_value:keys"), "__generic__\nplugin_value:keys\nplugin_value:patterns\ntrack_name\n"
                                         "track_volume\nGUI:control:realworld_to_state: "
                                         "GUI:control:realworld:to:state::17:3.97\n");
    EXPECT_TRUE(items.is_item_supported("GUI:control:realworld_to_state"));
    EXPECT_FALSE(items.is_item_supported("GUI:control:realworld_to_state:0:9"));
}

TEST_F(ExportItems, TheHostNamesTheTrack) {
    EXPECT_EQ(instance.plugin->SetPluginValueStr("track_name", "A\nB"), 0);
    EXPECT_STREQ(instance.plugin->GetTrackName().c_str(), "A B");

    char bytes[88];
    // A binary read needs the exact size, 88 bytes for the whole string object, while the write
    // below accepts 10 bytes of bare text.
    EXPECT_EQ(items.get_value_binary("track_name", bytes, 10), eValueWrongSize);
    EXPECT_EQ(items.get_value_binary("track_name", bytes, 88), 0);
    KCFixedString<63> type;
    size_t size = 0;
    EXPECT_EQ(instance.plugin->GetPluginValueInfo("track_name", type, size), 0);
    EXPECT_STREQ(type.c_str(), "class KCFixedString<63>");
    EXPECT_EQ(size, 88u);

    const std::vector<char> name(10, 'x'); // nothing ends it
    EXPECT_EQ(items.set_value_binary("track_name", name.data(), name.size()), 0);
    EXPECT_STREQ(instance.plugin->GetTrackName().c_str(), "xxxxxxxxxx");
}

TEST(ExportItemsContainer, CopiesLiveOnTheirOwn) {
    const auto text = [](const char* value) { return new KCExportItemConst<KCFixedString<63>>(value); };
    auto first = std::make_unique<KCExportItemsContainer>();
    first->add_item("a", text("1"), text("written"));
    KCExportItemsContainer copy(*first);
    first->add_item("a", text("2"), nullptr);
    // Reads append to this text: "2" from the first container, "1" from the copy, then the copy's
    // keys. So the copy keeps its old item when the first replaces its own, and still has it once
    // the first is destroyed.
    KCFixedString<511> out;
    // Adding "a" again replaced the setter too; with none, a write reports that the value is not
    // found.
    EXPECT_EQ(first->set_value_str("a", ""), eValueNotFound);
    EXPECT_EQ(first->get_value_str("a", out), 0);
    first.reset();
    copy.get_value_str("a", out);
    copy.get_value_str("plugin_value:keys", out);
    EXPECT_STREQ(out.c_str(), "21a\nplugin_value:keys\nplugin_value:patterns\n");
    EXPECT_EQ(copy.get_value_str("b", out), eValueNotFound);
}

} // namespace
