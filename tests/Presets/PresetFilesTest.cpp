/*
 * Tests how presets are saved, renamed, removed and read in XML files, as text and in YAML files.
 * Save(), Remove() and SaveAll() build a fresh record for each call, so what a later read finds
 * comes from the file and not from an object in memory. Many tests compare the file before and
 * after a failure, as a call that fails must leave it as it was. The YAML tests add a plug-in
 * whose hooks can write, read or throw.
 */
#include "Core/MemObj.h"
#include "Presets/PluginSpecific.h"
#include "support/PresetCase.h"

#include <sys/stat.h>
#include <thread>
#include <yaml-cpp/yaml.h>

namespace {

using namespace Preset;
using testing::ElementsAre;

class PresetFiles : public PresetCase {
protected:
    /// Of the first parameter, as the file has it.
    double Gain(CPresetInfo preset) const {
        // No test saves -99, so a failed read can't pass for a value.
        if (!CPresetAPI::ReadDefaultPresetFromFile(alg, preset)) return -99;
        return preset.GetPresetDataVec().at(0)->m_RealWorldValues.at(0);
    }
    int Save(const char* file, const char* name, double gain = 0, const char* group = "") const {
        CPresetInfo preset = Record(file, name, group, {gain, 0});
        // Makes the preset this plug-in's own; the type decides which of several presets with one
        // name is meant.
        preset.SetGenericType(alg.GetAlgType());
        return CPresetAPI::WritePresetInfo(alg, preset);
    }
    int Remove(const char* file, const char* name, const char* group = "") const {
        CPresetInfo preset = Record(file, name, group);
        return CPresetAPI::RemovePresetInfo(alg, preset);
    }
    int SaveAll(const std::string& file, std::vector<CPresetInfo> records) const {
        std::vector<CPresetInfo*> list;
        // The pointers lead into the by-value parameter, which lives until the write is done.
        for (CPresetInfo& record : records) list.push_back(&record);
        return CPresetAPI::WritePresetsDataToFile(alg, list, folder.Path(file));
    }
};

TEST_F(PresetFiles, APresetIsSavedRenewedAndRemoved) {
    // Saving doesn't make a missing file; CreatePresetFile has to come first.
    EXPECT_EQ(Save("P.xps", "A"), ePresetFileProblem);
    EXPECT_FALSE(folder.Has("P.xps"));
    EXPECT_EQ(Remove("P.xps", "A"), eInvalidFileFormatProblem);
    EXPECT_EQ(CPresetAPI::CreatePresetFile(folder.Path("P.xps"), nullptr), 0);
    EXPECT_EQ(folder.Read("P.xps"), "<PresetXMLTree version=\"2\"/>\n");
    EXPECT_EQ(Save("P.xps", "A", 1), 0);
    EXPECT_EQ(Save("P.xps", "B", 2), 0);
    // Saving a name again takes out the old preset and appends the new one, so A, B becomes B, A.
    EXPECT_EQ(Save("P.xps", "A", 3), 0);
    EXPECT_THAT(ReadAll("P.xps"), ElementsAre("B", "A"));
    EXPECT_EQ(Gain(Record("P.xps", "A")), 3);
    EXPECT_EQ(Remove("P.xps", "C"), ePresetInfoNotFound);
    EXPECT_EQ(Remove("P.xps", "A"), 0);
    EXPECT_THAT(ReadAll("P.xps"), ElementsAre("B"));

    // With the file write-protected, saving and removing both fail, but with different codes.
    chmod((folder / "P.xps").c_str(), 0444);
    EXPECT_EQ(Save("P.xps", "A"), ePresetFileProblem);
    EXPECT_EQ(Remove("P.xps", "B"), ePresetLockedProblem);
    chmod((folder / "P.xps").c_str(), 0644);
}

TEST_F(PresetFiles, WhatCannotBeReadIsNotWritten) {
    // An empty file, one that breaks off inside a tag, and one with a second root element. Saving
    // passes on the parser's result, removing gives ePresetFileProblem for all three, and the text
    // stays as it is.
    for (const auto& [text, result] : {std::pair("", -6006),
                                       {"<PresetXMLTree><Preset", -6006},
                                       {"<PresetXMLTree></PresetXMLTree><More/>", int{eXMLParserFailed}}}) {
        folder.Write("P.xps", text);
        EXPECT_EQ(Save("P.xps", "A"), result) << text;
        EXPECT_EQ(Remove("P.xps", "A"), ePresetFileProblem) << text;
        EXPECT_EQ(folder.Read("P.xps"), text);
    }
}

TEST_F(PresetFiles, OthersPresetsStay) {
    folder.Write("P.xps", "<?xml version=\"1.0\" encoding=\"UTF-8\"?><PresetXMLTree version=\"1\">"
                          "<Preset Name=\"A\" GenericType=\"ZZZZ\"/></PresetXMLTree>");
    // The A in the file is of type ZZZZ, so this save adds a second A instead of replacing it. The
    // XML declaration is kept and the root's version goes from 1 to 2.
    EXPECT_EQ(Save("P.xps", "A", 1), 0);
    const std::string text = folder.Read("P.xps");
    EXPECT_TRUE(text.starts_with("<?xml version=\"1.0\" encoding=\"UTF-8\"?>")) << text;
    EXPECT_NE(text.find("<PresetXMLTree version=\"2\">\n    <Preset Name=\"A\" GenericType=\"ZZZZ\"/>"),
              text.npos);
    EXPECT_EQ(Remove("P.xps", "A"), 0);
    // The A that is left belongs to ZZZZ and doesn't count as this plug-in's.
    EXPECT_EQ(Remove("P.xps", "A"), ePresetInfoNotFound);
    EXPECT_NE(folder.Read("P.xps").find("ZZZZ"), std::string::npos);

    // Presets that several plug-ins share: one names no type at all, the other lists WFlt among
    // its types. Saving fills them in place and keeps their attributes, so the other plug-ins
    // still find them.
    for (const std::string shared :
         {R"(<Preset Name="A")", R"(<Preset Name="A" GenericType="ZZZZ,WFlt" SubComp="TEST,MORE")"}) {
        Write("P.xps", shared + "/>");
        EXPECT_EQ(Save("P.xps", "A", 1), 0);
        EXPECT_NE(folder.Read("P.xps").find(shared + ">"), std::string::npos);
        // The second record stands for one held by another plug-in. As the preset is shared, a
        // rename made under WFlt has to reach a record of type ZZZZ as well.
        CPresetInfo preset = Record("P.xps", "A"), others = preset;
        preset.SetGenericType("WFlt");
        others.SetGenericType("ZZZZ");
        EXPECT_EQ(CPresetAPI::RenamePresetInfo(alg, preset, "B"), 0);
        others.FollowMoves();
        EXPECT_EQ(others.GetPresetName().view(), "B");
    }
}

/// Such as those of another plug-in, which this one reads, too.
TEST_F(PresetFiles, AnotherPresetOfItsNameStaysBehindIt) {
    instance.plugin->AddPresetCompatibleType("ZZZZ");
    Write("P.xps", "<Preset Name='A'/><Preset Name='A' GenericType='ZZZZ'/><Preset Name='B'/>");
    // Both presets named A can be read here, so the one just saved has to win. The second round
    // checks that this still holds once the file has been rewritten.
    for (const double gain : {1, 2}) {
        EXPECT_EQ(Save("P.xps", "A", gain), 0);
        EXPECT_EQ(Gain(Record("P.xps", "A")), gain);
    }
    EXPECT_NE(folder.Read("P.xps").find("ZZZZ"), std::string::npos);
}

// Three threads change one file at the same time. If one wrote back a list read before another's
// change, presets would be lost and the count at the end would be wrong.
TEST_F(PresetFiles, WritersWaitForEachOther) {
    Write("P.xps", "");
    const auto write = [&](int writer) {
        for (int i = 0; i < 10; ++i) {
            const std::string name = std::to_string(writer) + "." + std::to_string(i);
            EXPECT_EQ(Save("P.xps", name.c_str()), 0);
            CPresetInfo preset = Record("P.xps", name.c_str());
            if (i % 2) {
                EXPECT_EQ(CPresetAPI::RenamePresetInfo(alg, preset, (name + "r").c_str()), 0);
            }
            // These are 0, 4 and 8, which are even and so weren't renamed; the old name still
            // fits.
            if (i % 4 == 0) {
                EXPECT_EQ(Remove("P.xps", name.c_str()), 0);
            }
        }
    };
    std::vector<std::thread> writers;
    for (int i = 0; i < 3; ++i) writers.emplace_back(write, i);
    for (std::thread& writer : writers) writer.join();
    // Each writer adds ten and removes three, which leaves 7, and three writers make 21.
    EXPECT_EQ(ReadAll("P.xps").size(), 21u);
}

TEST_F(PresetFiles, OneNameInTwoGroups) {
    EXPECT_EQ(SaveAll("P.xps", {Record("P.xps", "Init", "Bass", {1}), Record("P.xps", "Init", "Leads", {2})}),
              0);
    ReadAll("P.xps");
    ASSERT_EQ(presets.size(), 2u);
    CPresetInfo leads(*presets[1]);
    // Overwrites the value in memory, so the 2 below can only come from the file.
    leads.GetPresetDataVec()[0]->m_RealWorldValues = {0};
    EXPECT_EQ(CPresetAPI::ReadPresetInfo(alg, leads, "????"), 0);
    EXPECT_EQ(leads.GetPresetDataVec()[0]->m_RealWorldValues[0], 2);
    // The group in the file is just "Bass"; a record with "User/Bass" finds it as well.
    CPresetInfo bass = Record("P.xps", "Init", "User/Bass"), other = Record("P.xps", "Init", "User/Leads");
    // Both presets are called "Init", so the name alone isn't enough: the record's group leads to
    // the second one. The record keeps its own longer group text afterwards.
    EXPECT_EQ(CPresetAPI::ReadDefaultPresetsFromFile(alg, {{"Init", &other}}), 0);
    EXPECT_EQ(other.GetPresetDataVec()[0]->m_RealWorldValues[0], 2);
    EXPECT_TRUE(other.GetGroupType() == "User/Leads");
    EXPECT_EQ(CPresetAPI::ReadDefaultPresetsFromFile(alg, {}), 0);
    EXPECT_EQ(CPresetAPI::RemovePresetInfo(alg, leads), 0);
    EXPECT_THAT(ReadAll("P.xps"), ElementsAre("Bass/Init"));
    EXPECT_EQ(Gain(bass), 1);
}

TEST_F(PresetFiles, SideFilesStayWithTheirPreset) {
    // Both presets use the same tag and the same side file name, "curve". On disk it is prefixed
    // with the preset file's name, as in A.curve.data, so the two only clash once both presets are
    // in B.xps.
    const char* block = "<Preset Name='%s'><PresetData><PluginSpecific TagName='c' TagID='1' "
                        "DataType='BufferString'><Data file='curve'/></PluginSpecific></PresetData></Preset>";
    char text[300];
    for (const char* name : {"A", "B"}) {
        snprintf(text, sizeof text, block, name);
        Write(std::string(name) + ".xps", text);
        folder.Write(std::string(name) + ".curve.data", std::string("of ") + name);
    }
    for (const char* name : {"A", "B"}) {
        CPresetInfo preset = Record(std::string(name) + ".xps", name);
        ASSERT_TRUE(CPresetAPI::ReadDefaultPresetFromFile(alg, preset));
        if (*name == 'A') {
            // Read from A.xps and now saved to B.xps, so its curve must come along without
            // replacing B.curve.data.
            preset.FM::KCStPath::operator=(folder.Path("B.xps"));
            preset.m_ReadOnly = true; // the file that it came from
        }
        EXPECT_EQ(CPresetAPI::WritePresetInfo(alg, preset), 0);
    }
    // A was appended behind B, then saving B put it last.
    EXPECT_THAT(ReadAll("B.xps"), ElementsAre("A", "B"));
    for (const CPresetInfo* preset : presets) {
        KCFixedString<15> content;
        preset->GetPluginSpecificData_Tag(1, content, eSetupA);
        EXPECT_EQ(content, (std::string("of ") + preset->GetPresetName().c_str()));
        // The flag set above described the old file and isn't carried into the new one.
        EXPECT_FALSE(preset->IsReadOnly());
    }
    EXPECT_EQ(folder.Read("B.curve.data"), "of B");
    EXPECT_EQ(folder.Read("A.curve.data"), "of A");
}

TEST_F(PresetFiles, APresetAsText) {
    CPresetInfo preset = Record("P.xps", "A", "", {3, 0});
    // With this format the result goes to m_XMLText.
    preset.m_Format = eFormatXMLText;
    EXPECT_EQ(CPresetAPI::WritePresetInfo(alg, preset), 0);
    EXPECT_TRUE(preset.m_XMLText.starts_with("<PresetChunkXMLTree version=\"2\">"));
    const auto read = [this](const std::string& text, CPresetInfo& out) {
        return CPresetAPI::SetPresetChunk(alg, out, Utils::KCStConstMemObj(text.data(), text.size()));
    };
    CPresetInfo back;
    EXPECT_EQ(read(preset.m_XMLText, back), 0);
    EXPECT_EQ(back.GetPresetDataVec()[0]->m_RealWorldValues[0], 3);
    CPresetInfo empty;
    // Empty text isn't an error, nor is text whose only preset is of another type; both return 0
    // and add no data.
    EXPECT_EQ(read("", empty), 0);
    EXPECT_EQ(read("<T><Preset GenericType='ZZZZ'><PresetData/></Preset></T>", empty), 0);
    // Text that breaks off is told apart from text that was never XML.
    EXPECT_EQ(read(preset.m_XMLText.substr(0, 200), empty), eXMLElementIncomplete);
    EXPECT_EQ(read("no XML at all", empty), eXMLParserFailed);
    EXPECT_TRUE(empty.GetPresetDataVec().empty());
}

TEST_F(PresetFiles, AFileIsReplacedAsAWhole) {
    folder.Write("there", "a file, not a folder");
    // The path needs a folder where a file already is, so it can't be made.
    EXPECT_EQ(SaveAll("there/P.xps", {Record("P.xps", "A")}), eCantCreateUserPrefFile);
    const TestBundle plugin;
    plugin.Write("extensions.txt", "Presets .xml");
    plugin.Write("Presets/1000.xml", "<PresetXMLTree/>");
    std::vector<CPresetInfo*> none;
    // The target is a folder here. The write must fail and leave the folder standing.
    EXPECT_EQ(CPresetAPI::WritePresetsDataToFile(alg, none, plugin.Path()), eCantCreateUserPrefFile);
    EXPECT_TRUE(plugin.Path().IsFolder());
}

TEST_F(PresetFiles, OldFilesAreConverted) {
    CPresetInfo store = Record("P.xps");
    EXPECT_EQ(CPresetAPI::ConvertFileToCurrFormat(alg, &store), ePresetFileProblem); // there is none
    Write("P.xps", "<Preset Name='A'><PresetData><Parameters>500</Parameters></PresetData></Preset>");
    const std::string before = folder.Read("P.xps");
    // The file is XML already and only the store's format is wrong. The first call corrects the
    // format and leaves the text untouched.
    store.m_Format = eFormatOld2;
    EXPECT_EQ(CPresetAPI::ConvertFileToCurrFormat(alg, &store), 0);
    EXPECT_EQ(store.m_Format, eFormatXMLFile);
    EXPECT_EQ(folder.Read("P.xps"), before);
    EXPECT_EQ(CPresetAPI::ConvertFileToCurrFormat(alg, &store), 0);
    ReadAll("P.xps");
    // The element written above has no plug-in name, but after the second call the list shows one,
    // and the old Parameters value arrives as a state.
    EXPECT_TRUE(presets.at(0)->GetPluginName() == "Filter");
    EXPECT_THAT(presets[0]->GetPresetDataVec()[0]->m_States, ElementsAre(500));
    chmod((folder / "P.xps").c_str(), 0444);
    store.m_Format = eFormatOld2;
    EXPECT_EQ(CPresetAPI::ConvertFileToCurrFormat(alg, &store), ePresetLockedProblem);
    // The format changes only when the conversion succeeds, so it can be tried again.
    EXPECT_EQ(store.m_Format, eFormatOld2);
}

// ---- YAML ----

class YAMLPlugin : public TestPlugin {
public:
    using TestPlugin::TestPlugin;
    void GetPresetSpecificDataAsYaml(YAML::Emitter& out) override {
        // Tests that set no hook get a plug-in that adds nothing; calling an empty std::function
        // would throw.
        if (write) write(out);
    }
    void SetPresetSpecificDataFromYaml(const YAML::Node& node) override {
        if (read) read(node);
    }
    std::function<void(YAML::Emitter&)> write;
    std::function<void(const YAML::Node&)> read;
};

class PresetYAML : public PresetFiles {
protected:
    int SaveTwo() { return SaveAllWith(own, "T.yps"); }
    int SaveAllWith(const CPublicAlg& plugin, const char* file) {
        CPresetInfo a = Record(file, "A", "", {1}), b = Record(file, "B", "", {2});
        std::vector<CPresetInfo*> list{&a, &b};
        return CPresetAPI::WritePresetsDataToFile(plugin, list, folder.Path(file));
    }

    YAMLPlugin plugin{instance.info, instance.container};
    // Refers to the plug-in, so it must stay declared after it: members are built in this order.
    const CPublicAlg own{&plugin};
};

TEST_F(PresetYAML, TheSamePresetsInAMap) {
    EXPECT_EQ(SaveTwo(), 0);
    std::vector<std::string> keys;
    for (const auto& entry : YAML::Load(folder.Read("T.yps"))) keys.push_back(entry.first.Scalar());
    // The order of the keys is checked, too, with the presets' XML last.
    EXPECT_THAT(keys, ElementsAre("GenericType", "PluginName", "PluginSubComp", "PluginVersion", "VendorName",
                                  "ChunkData"));
    EXPECT_THAT(ReadAll("T.yps"), ElementsAre("A", "B"));
    EXPECT_THAT(presets[1]->GetPresetDataVec()[0]->m_RealWorldValues, ElementsAre(2));
    CPresetInfo store = Record("T.yps");
    KTPresets none;
    EXPECT_EQ(CPresetAPI::GetPresetList(alg, store, none, "WFlt", "TEST", -1, false), 0);
    EXPECT_TRUE(none.empty());
}

TEST_F(PresetYAML, OnlyFilesOfTheVendorAreRead) {
    // A file of another vendor is skipped without an error. That covers a name in different case,
    // a missing one and one that isn't plain text. With the right vendor but no ChunkData, or when
    // the text is no map or no YAML, the read fails.
    const struct {
        const char* text;
        int result;
        size_t count;
    } cases[] = {
        {"VendorName: Kelvo\nChunkData: <T><Preset Name='A'/></T>", 0, 1},
        {"VendorName: kelvo\nChunkData: <T><Preset Name='A'/></T>", 0, 0},
        {"ChunkData: <T><Preset Name='A'/></T>", 0, 0},
        {"VendorName: [Kelvo]", 0, 0},
        {"VendorName: Kelvo", ePresetFileProblem, 0},
        {"- Kelvo", ePresetFileProblem, 0},
        {"{a: [", ePresetFileProblem, 0},
        {"", ePresetFileProblem, 0},
    };
    for (const auto& [text, result, count] : cases) {
        folder.Write("T.yps", text);
        EXPECT_EQ(ReadAll("T.yps").size(), count) << text;
        EXPECT_EQ(error, result) << text;
    }
    // The vendor is taken from the plug-in's own description, for writing as well as for reading,
    // so a renamed vendor still reads its files.
    instance.plugin->GetCD().vendorName = "Mine";
    EXPECT_EQ(SaveAllWith(alg, "M.yps"), 0);
    EXPECT_EQ(ReadAll("M.yps").size(), 2u);
}

TEST_F(PresetYAML, APluginsKeysNeverCostThePresets) {
    plugin.write = [](YAML::Emitter& out) { out << YAML::Key << "Mine" << YAML::Value << 7; };
    EXPECT_EQ(SaveTwo(), 0);
    const std::string good = folder.Read("T.yps");
    EXPECT_EQ(YAML::Load(good)["Mine"].as<int>(), 7);
    // A key without a value, a list left open, and an exception that isn't a std::exception, which
    // a handler for that class alone would miss.
    const std::function<void(YAML::Emitter&)> mistakes[] = {
        [](YAML::Emitter& out) { out << YAML::Key << "Mine"; },
        [](YAML::Emitter& out) { out << YAML::Key << "Mine" << YAML::Value << YAML::BeginSeq << 1; },
        [](YAML::Emitter&) { throw 7; },
    };
    for (const auto& mistake : mistakes) {
        plugin.write = mistake;
        // The good file from before must survive each of these, so the YAML has to be complete
        // before the file is touched.
        EXPECT_EQ(SaveTwo(), -1);
        EXPECT_EQ(folder.Read("T.yps"), good);
    }

    CPresetInfo store = Record("T.yps");
    int mine = 0;
    plugin.read = [&](const YAML::Node& node) {
        mine = node["Mine"].as<int>();
        // Thrown after the value was taken: mine shows that the hook ran, and the presets must be
        // listed all the same.
        throw std::runtime_error("can't");
    };
    EXPECT_EQ(CPresetAPI::ReadAllPresetsInfo(own, store, presets, "WFlt", true, "TEST", -1), 0);
    EXPECT_EQ(presets.size(), 2u);
    EXPECT_EQ(mine, 7);
}

TEST_F(PresetYAML, AnyXMLComesBack) {
    // Holds what YAML could trip over: ": " and " #", a tab, empty lines, spaces at the end and a
    // final line break. All of it comes back, except that "\r\n" and a lone "\r" become "\n", as
    // an XML parser would read them anyway.
    const std::string xml = "<T a='x: y # z'>\n\n  <B><![CDATA[\tone\r\n two\rthree ]]></B>\n</T>\n";
    std::string yaml;
    ASSERT_EQ(CPresetAPI::PrepareYAMLPresetString(alg, xml, yaml), 0);
    EXPECT_EQ(YAML::Load(yaml)["ChunkData"].Scalar(),
              "<T a='x: y # z'>\n\n  <B><![CDATA[\tone\n two\nthree ]]></B>\n</T>\n");
}

} // namespace
