/*
 * Exercises the list of factory presets a manager holds: those read with the plugin, those from a
 * file the host names, and those found in folders the plugin names. A manager gathers them when it
 * is built, so the tests write files and set plugin values first and construct a new manager
 * afterwards. Names are compared together with their indices, which shows both the order and the
 * numbering after lists are replaced, extended or merged.
 */
#include "XML/Element.h"
#include "support/PresetsManagerCase.h"

namespace {

using namespace Preset;
using testing::ElementsAre;

class PresetsManagerFactory : public PresetsManagerCase {
protected:
    /// Names with their indices.
    static std::vector<std::string> List(const KTPresets& presets) {
        std::vector<std::string> names;
        // Joins name and index, so the second preset "Lead" becomes "Lead1" and a wrong number
        // shows up as plainly as a wrong name.
        for (const CPresetInfo* preset : presets)
            names.push_back(preset->GetPresetName().c_str() + std::to_string(preset->GetPresetIndex()));
        return names;
    }
};

TEST_F(PresetsManagerFactory, PresetsComeWithThePlugin) {
    EXPECT_EQ(Manager(alg).GetNumFactoryPresets(), 0u);
    EXPECT_FALSE(instance.bundle.Folder().Has("X.bundle.xps"));
    CPresetInfo* preset = nullptr;
    // With an empty list there is nothing to fall back on, so the pointer stays null.
    EXPECT_EQ(Manager(alg).GetFactoryPreset(alg, &preset, 0), eFactoryPresetNumOutOfRange);
    EXPECT_EQ(preset, nullptr);

    WriteFactory("<Preset Name='Bass'/><Preset Name='Lead'/>");
    Manager manager(alg);
    EXPECT_THAT(List(manager.m_FactoryPresets), ElementsAre("Bass0", "Lead1"));
    EXPECT_TRUE(manager.GetFactoryPresetsFile().m_ReadOnly);
    EXPECT_EQ(manager.GetFactoryPreset(alg, &preset, 1), 0);
    EXPECT_TRUE(preset->GetPresetName() == "Lead");
    // Index 2 is one past the end of two presets. The call reports the error but still sets the
    // pointer to the first preset, so callers must go by the result.
    EXPECT_EQ(manager.GetFactoryPreset(alg, &preset, 2), eFactoryPresetNumOutOfRange);
    EXPECT_TRUE(preset->GetPresetName() == "Bass");
    // The string has room for three characters, and the longer name is cut to "Lea" without an
    // error.
    KCFixedString<3> name;
    EXPECT_EQ(manager.GetFactoryPresetName(1, name), 0);
    EXPECT_TRUE(name == "Lea");
    EXPECT_EQ(manager.GetFactoryPresetName(2, name), eFactoryPresetNotFound);

    XML::CXMLElement root("All");
    EXPECT_EQ(manager.WriteAllPresetsToXML(&root), 0);
    ASSERT_EQ(root.m_SubElements.size(), 2u);
    EXPECT_TRUE(root.m_SubElements[1]->GetAttribString("Name") == "Lead");
}

TEST_F(PresetsManagerFactory, AFileOfTheHostTakesTheirPlace) {
    WriteFactory("<Preset Name='Bass'/>");
    Write("Host.xps", "<Preset Name='Host'/>");
    Manager manager(alg);
    // The flag that replaces the list is true here, yet a path that leads to no file must leave
    // the old presets in place.
    for (const char* path : {(const char*)nullptr, "", "relative.xps", "/missing.xps"})
        EXPECT_EQ(manager.ReadFactoryPresetFromFile(alg, path, true, false), eFMFileNotFound);
    EXPECT_THAT(List(manager.m_FactoryPresets), ElementsAre("Bass0"));
    const std::string host = folder / "Host.xps";
    // With false the preset is added behind "Bass" and gets index 1. With true it replaces the
    // list and starts at 0.
    EXPECT_EQ(manager.ReadFactoryPresetFromFile(alg, host.c_str(), false, false), 0);
    EXPECT_THAT(List(manager.m_FactoryPresets), ElementsAre("Bass0", "Host1"));
    EXPECT_EQ(manager.ReadFactoryPresetFromFile(alg, host.c_str(), true, false), 0);
    EXPECT_THAT(List(manager.m_FactoryPresets), ElementsAre("Host0"));
}

/// Names two folders of presets.
class PluginWithFolders : public TestPlugin {
public:
    using TestPlugin::TestPlugin;
    std::vector<FM::KCStPath> folders;

    int GetPluginDynamicFactoryPresetsDirectories(std::vector<KCDynamicFactoryPreset>& out) override {
        for (const FM::KCStPath& path : folders) out.emplace_back().m_Folder = path;
        return 0;
    }
};

TEST_F(PresetsManagerFactory, MoreComeFromFolders) {
    WriteFactory("<Preset Name='Bass'/><Preset Name='Lead'/>");
    Write("1/A.xps", "<Preset Name='A'/>");
    Write("2/B.xps", "<Preset Name='B'/><Preset Name='C'/>");
    PluginWithFolders plugin(instance.info, instance.container);
    // The folder in the middle doesn't exist, and it must not stop the third one from being read.
    plugin.folders = {folder.Path("1"), folder.Path("missing"), folder.Path("2")};
    const CPublicAlg alg(&plugin);
    EXPECT_TRUE(Manager(alg).m_DynamicFactoryPresets.empty()); // nobody has asked for them
    plugin.SetPluginValue_bool("ReadPresetsFromExternalDirectory", true);
    {
        Manager manager(alg);
        manager.ScanForDynamicFactoryPresets(alg); // once is enough
        EXPECT_THAT(List(manager.m_DynamicFactoryPresets), ElementsAre("A0", "B1", "C2"));
        // The missing folder keeps its entry, so the entries match the folders the plugin named,
        // one to one.
        ASSERT_EQ(manager.m_DynamicFactoryFolders.size(), 3u);
        // The end is exclusive: "A" has index 0, and the third folder covers 1 and 2, which are
        // "B" and "C".
        EXPECT_EQ(manager.m_DynamicFactoryFolders[2].m_FirstIndex, 1u);
        EXPECT_EQ(manager.m_DynamicFactoryFolders[2].m_EndIndex, 3u);
        KTPresets all;
        size_t index = 1;
        // Index 1 within the folder presets is "B". Two factory presets come before it in the
        // joined list, so the index is moved to 1 + 2 = 3.
        manager.GetPresetsVecAndIndexForFactoryAndDynamicFactorySections(eSectionDynamicFactory, all, index);
        EXPECT_THAT(List(all), ElementsAre("Bass0", "Lead1", "A0", "B1", "C2"));
        EXPECT_EQ(index, 3u);
    }
    plugin.SetPluginValue_bool("TreatDynamicPresetsAsFactoryPresets", true);
    {
        Manager manager(alg);
        // The folder presets are now numbered on from the two factory presets, so "A" gets 2
        // instead of 0, and their own list stays empty.
        EXPECT_THAT(List(manager.m_FactoryPresets), ElementsAre("Bass0", "Lead1", "A2", "B3", "C4"));
        EXPECT_EQ(manager.m_FactoryPresets[4]->m_Section, eSectionFactory);
        EXPECT_TRUE(manager.m_DynamicFactoryPresets.empty());
    }
    plugin.Dispose();
}

} // namespace
