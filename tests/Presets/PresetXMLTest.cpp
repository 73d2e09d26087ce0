/*
 * Checks how preset records turn into XML and back: the text of parameter values, whole presets,
 * the kind of the values, headers, the choice among presets of one name, and the names of setups.
 * The fixture's helpers build a record, write it or read it from a text, so that a test can
 * compare plain strings and vectors. Reading goes in stages, headers before data, and the tests
 * look at what each stage leaves in the record. Tables of cases carry the rules for odd or unknown
 * input.
 */
#include "Presets/PresetXML.h"

#include "Presets/PluginSpecific.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"
#include "support/XMLText.h"

#include <cmath>
#include <gmock/gmock.h>

namespace {

using namespace Preset;
using testing::ElementsAre;

// The tests use it negated: -inf is a value that the text can carry, whereas nan is read as a
// marker.
constexpr double infinity = std::numeric_limits<double>::infinity();

class PresetXML : public testing::Test {
protected:
    static sPresetData Values(std::vector<double> values, std::vector<int32_t> markers) {
        sPresetData data;
        data.m_ParametersData = eParametersRealWorld;
        // The count is taken before the next line moves the vector away and leaves nothing
        // reliable to count.
        data.m_NumParametersData = values.size();
        data.m_RealWorldValues = std::move(values);
        data.m_ValueMarkers = std::move(markers);
        return data;
    }
    static std::string Written(const sPresetData& data) {
        XML::CXMLElement parameters("Parameters");
        return WriteToXML_RealWorldPluginState(data, &parameters)->m_Text;
    }
    static sPresetData Read(const char* text, KEParametersData kind = eParametersRealWorld,
                            bool old = false) {
        XML::CXMLElement parameters("Parameters", text);
        sPresetData data;
        // The reader goes by the kind already in the record: with eParametersStates the tokens end
        // up in m_States, not in m_RealWorldValues.
        data.m_ParametersData = kind;
        ReadFromXML_sPresetData(&parameters, old, data);
        return data;
    }
    /// Headers, all load flags, and data.
    static CPresetInfo ReadPreset(const char* xml) {
        const XML::CXMLElement preset = XMLText::Element(xml);
        CPresetInfo info;
        ReadHeadersFromXML_CPresetInfo(&preset, info);
        info.SetAllLoadFlags(true);
        ReadDataFromXML_CPresetInfo(&preset, info);
        return info;
    }

    // Declared before root, whose initializer takes a path from it. Members are initialized in
    // this order and destroyed in the reverse one.
    const TempFolder folder;
    const ScopedEnvironment root{"KELVO_PLATFORM_ROOT", (folder / "home").c_str()};
};

TEST_F(PresetXML, ValuesAreTokensInLinesOfTen) {
    // A marker of 1 writes a star and one of 2 an R in place of the number, so both nines vanish.
    // 0.1 gets twenty significant digits, more than the seventeen with which a double comes back
    // unchanged.
    EXPECT_EQ(Written(Values({1.5, 9, 9, 0.1}, {0, 1, 2, 0})), "1.5 * R 0.10000000000000000555 ");
    // After the tenth value a newline takes the place of the space. The last value keeps its
    // trailing space, even on a line that isn't full.
    EXPECT_EQ(Written(Values(std::vector<double>(12, 1), std::vector<int32_t>(12))),
              "1 1 1 1 1 1 1 1 1 1\n1 1 ");
    // Plug-ins fill records too: the shortest list counts, and without markers all values are given.
    EXPECT_EQ(Written(Values({1, 2, 3}, {0, 0})), "1 2 ");
    EXPECT_EQ(Written(Values({1, 2, 3}, {})), "1 2 3 ");

    folder.Write("home/settings/FeatureFlags.yaml", ""); // the folder's name doesn't matter here
    const FM::KCStPath flags(eUserDomain, eKelvoPreferencesFolder, "FeatureFlags.yaml");
    // A stream creates the file but not the folders above it; without them the flag would silently
    // stay unwritten.
    std::filesystem::create_directories(flags.GetParent().GetPosixPathString().c_str());
    // The unnamed stream is closed at the end of this statement, so the flag is on disk before the
    // next line needs it.
    std::ofstream(flags.GetPosixPathString().c_str()) << "FeatureFlags:\n  RealWorldPluginState: on\n";
    // With the flag on, the marker 1 no longer gives a star: the value beside it, 0, is written.
    EXPECT_EQ(Written(Values({1.5, 0}, {0, 1})), "1.5 0 ");
}

TEST_F(PresetXML, TokensBecomeValuesAndMarkers) {
    // A comma counts as a decimal point, and the semicolon, the newline and the tab don't disturb
    // the eight tokens. The word x is no number and becomes a plain 0, while nan becomes 0 with
    // the marker 1, as a star does.
    const sPresetData data = Read("0,5 -6,5;\n* \tR 1,5e-1 x -inf nan");
    EXPECT_THAT(data.m_RealWorldValues, ElementsAre(0.5, -6.5, 0, 0, 0.15, 0, -infinity, 0));
    EXPECT_THAT(data.m_ValueMarkers, ElementsAre(0, 0, 1, 2, 0, 0, 0, 1));

    // The old form knows the comma and -inf too. Here 0.1 may be a few units off in the last
    // place, as DoubleEq allows.
    const sPresetData old = Read("-6,5 -inf 0.1", eParametersRealWorld, true);
    EXPECT_THAT(old.m_RealWorldValues, ElementsAre(-6.5, -infinity, testing::DoubleEq(0.1)));

    // A star and an R hold their places with a 0, so states and markers stay parallel: the third
    // marker belongs to -3.
    const sPresetData states = Read("7 * -3 R", eParametersStates);
    EXPECT_THAT(states.m_States, ElementsAre(7, 0, -3, 0));
    EXPECT_THAT(states.m_ValueMarkers, ElementsAre(0, 1, 0, 2));
}

TEST_F(PresetXML, APresetComesBackAsItWas) {
    CPresetInfo preset;
    preset.SetPresetName("Lead & 1");
    preset.SetGenericType("WFlt");
    preset.SetGroupType("Mono");
    preset.SetPluginName("Filter");
    preset.SetPluginVersion("13.0.0.0");
    preset.SetActiveSetup("SETUP_B");
    preset.SetShellMessage("hello");
    preset.SetVST24SideChainActive(1);
    preset.m_Section = eSectionHostPresetChunk;
    preset.m_LoadMenuSection = eSectionUser;
    preset.SetExternalPresetFilePath(folder.Path("mine.xps"));
    // The marker 2 turns 0.1 into an R, so that number itself doesn't survive. The test compares
    // texts, where this makes no difference.
    auto* setup = new sPresetData(Values({-infinity, 0.1}, {0, 2}));
    setup->SetSetup(eSetupB);
    setup->m_SetupName = "Second";
    setup->m_ControlData.emplace_back().m_Name = "Gain";
    setup->m_PluginSpecificXMLData.Add("Own", "1");
    preset.SetPresetData(setup);
    // The block joins the data of the setup named here and is therefore written inside the element
    // of SETUP_B. The size 4 covers the letters without the terminating zero.
    preset.AddPluginSpecifcData("text", 4, KCFixedString<63>("note"), 7, eBufferString, eSetupB,
                                eKeepEndianity);
    // No setup is set on this record, so it is written as CURRENT. Its marker 1 makes a star of
    // the middle state, and its text ends without the space that real-world values have.
    auto* states = new sPresetData;
    states->m_ParametersData = eParametersStates;
    states->m_States = {7, 0, 3};
    states->m_ValueMarkers = {0, 1, 0};
    preset.SetPresetData(states);

    XML::CXMLElement element("Preset");
    EXPECT_EQ(WriteToXML_CPresetInfo(preset, &element), &element);
    const std::string text = XMLText::Text(element);
    // Compared only as far as the path, which lies in the temporary folder.
    EXPECT_TRUE(
        text.starts_with(R"(<Preset Name="Lead &amp; 1" GenericType="WFlt"><PresetHeader><Group>Mono</Group>)"
                         R"(<PluginName>Filter</PluginName><PluginVersion>13.0.0.0</PluginVersion>)"
                         R"(<ActiveSetup>SETUP_B</ActiveSetup><ExternalPresetPath>)"))
        << text;
    for (const char* part :
         {"<LoadMenuCategory>User</LoadMenuCategory><ReadOnly>false</ReadOnly></PresetHeader>",
          "<MessageToShell>hello</MessageToShell><VST24SideChainActive>true</VST24SideChainActive>",
          R"(<PresetData Setup="SETUP_B" SetupName="Second"><Parameters Type="RealWorld">-inf R )",
          R"(<PluginSpecificXMLData><Own>1</Own></PluginSpecificXMLData><PluginSpecific TagName="note")",
          R"(<PresetData Setup="CURRENT"><Parameters Type="States">7 * 3</Parameters>)"})
        EXPECT_NE(text.find(part), text.npos) << part << "\n" << text;

    CPresetInfo read = ReadPreset(text.c_str());
    EXPECT_TRUE(read.GetExternalPresetFilePath() == folder.Path("mine.xps"));
    EXPECT_EQ(read.m_LoadMenuSection, eSectionUser);
    // Set by hand, as on the first record, so that both are written under the same conditions.
    read.m_Section = eSectionHostPresetChunk;
    XML::CXMLElement again("Preset");
    // Equal texts cover whatever is written without a check for each field. What the writer leaves
    // out would go unnoticed here.
    EXPECT_EQ(XMLText::Text(*WriteToXML_CPresetInfo(read, &again)), text);

    // A record may be read anew: nothing doubles.
    ReadDataFromXML_CPresetInfo(&element, read);
    EXPECT_EQ(read.GetPresetDataVec()[0]->m_ControlData.size(), 1u);
    ReadHeadersFromXML_CPresetInfo(&element, read);
    EXPECT_EQ(read.GetPresetDataVec().size(), 2u);
}

TEST_F(PresetXML, TheKindOfTheValuesIsRead) {
    // Real-world values win over states wherever they stand, and the case of the type doesn't
    // matter. Without a type the values are states. An unknown type gives eParametersNone, and the
    // 1 in it isn't counted.
    const struct {
        const char* parameters;
        KEParametersData kind;
        size_t count;
    } cases[] = {
        {"<Parameters Type='RealWorld'>1 2</Parameters><Parameters Type='States'>3</Parameters>",
         eParametersRealWorld, 2},
        {"<Parameters>3</Parameters><Parameters Type='REALWORLD'>1 2</Parameters>", eParametersRealWorld, 2},
        {"<Parameters>3 4 5</Parameters>", eParametersStates, 3},
        {"<Parameters Type='Reset'/>", eParametersReset, 0},
        {"<Parameters Type='nodata'/>", eParametersNoData, 0},
        {"<Parameters Type='new'>1</Parameters>", eParametersNone, 0},
    };
    for (const auto& [parameters, kind, count] : cases) {
        const CPresetInfo preset =
            ReadPreset((std::string("<Preset><PresetData>") + parameters + "</PresetData></Preset>").c_str());
        const sPresetData& data = *preset.GetPresetDataVec()[0];
        EXPECT_EQ(data.m_ParametersData, kind) << parameters;
        EXPECT_EQ(data.GetNumParametersData(), count) << parameters;
    }
}

TEST_F(PresetXML, ListsReadHeadersInTheirOwnWay) {
    // Two codes in GenericType leave both readers with an empty type. GroupType is understood by
    // the list alone, and an empty ReadOnly means true for the full reader but false for the list.
    const char* xml = "<Preset Name='A' GenericType='WFlt,WEq2'><PresetHeader><GroupType>Mono</GroupType>"
                      "<ReadOnly/></PresetHeader><VST24SideChainActive>no</VST24SideChainActive>"
                      "<PresetData/></Preset>";
    // The document has to stay alive while its element is read, since a pugi node is just a handle
    // into it.
    const pugi::xml_document document = XMLText::Document(xml);
    CPresetInfo listed, read = ReadPreset(xml);
    ReadHeadersFromXML_CPresetInfo(document.document_element(), listed, true);
    EXPECT_TRUE(listed.GetPresetName() == "A" && read.GetPresetName() == "A");
    EXPECT_TRUE(listed.GetGenericType() == KCFourCC() && read.GetGenericType() == KCFourCC());
    EXPECT_TRUE(listed.GetGroupType() == "Mono" && read.GetGroupType().empty());
    EXPECT_FALSE(listed.IsReadOnly());
    EXPECT_TRUE(read.IsReadOnly());
    EXPECT_EQ(listed.GetPresetDataVec().size(), 0u);
    EXPECT_EQ(read.GetPresetDataVec().size(), 1u);
}

TEST_F(PresetXML, GroupsTellPresetsOfOneNameApart) {
    const XML::CXMLElement root = XMLText::Element(
        "<T><Preset Name='Init' GenericType='ZZZZ'><PresetHeader><Group>Leads</Group></PresetHeader></Preset>"
        "<Preset Name='Init'><PresetHeader><Group>Bass</Group></PresetHeader></Preset>"
        "<Preset Name='Init'><PresetHeader><Group>Mono</Group></PresetHeader></Preset>"
        "<Preset Name='Init'><PresetHeader><Group>Leads/Mono</Group></PresetHeader></Preset>"
        "<Preset Name='Init'/></T>");
    // The number is the index of the element expected. A leading "User/" may be there or not. A
    // group that no element has leads to the one without a group, index 4, and Contrabass isn't
    // taken for Bass although it ends alike.
    const struct {
        const char* group;
        int found;
    } cases[] = {{"Bass", 1},      {"User/Bass", 1}, {"Leads/Mono", 3}, {"User/Leads/Mono", 3},
                 {"User/Mono", 2}, {"", 4},          {"User", 4},       {"Contrabass", 4}};
    for (const auto& [group, found] : cases)
        EXPECT_EQ(FindPresetElement(root, "Init", group,
                                    [](const auto& e) { return !e.AttribExists("GenericType"); }),
                  root.m_SubElements[size_t(found)])
            << group;
    // The fallback is for groups alone: an unknown name finds nothing, even if the predicate
    // accepts everything.
    EXPECT_FALSE(FindPresetElement(root, "None", "", [](const auto&) { return true; }));

    // Without a plug-in to ask, the record's own type decides.
    const XML::CXMLElement typed = XMLText::Element(
        "<T><Preset Name='A' GenericType='ZZZZ'><PresetData/><PresetData/></Preset>"
        "<Preset Name='A' GenericType='WEq2,WFlt'><PresetData Setup='SETUP_B'/></Preset></T>");
    for (const auto& [type, count] : {std::pair("WFlt", 1), {"????", 2}, {"None", 0}}) {
        CPresetInfo preset;
        preset.SetPresetName("A");
        preset.SetGenericType(type);
        ReadDataHeadersFromXML_CPresetInfo(&typed, preset);
        EXPECT_EQ(preset.GetPresetDataVec().size(), size_t(count)) << type;
    }
}

TEST_F(PresetXML, SetupsHaveNames) {
    // Names are matched with their case. An unknown one such as setup_b means setup A as text, but
    // the active setup as an attribute.
    const struct {
        const char* text;
        EPluginSetup asText, asAttribute;
    } cases[] = {{"SETUP_A", eSetupA, eSetupA},
                 {"SETUP_B", eSetupB, eSetupB},
                 {"CURRENT", eSetupActive, eSetupActive},
                 {"setup_b", eSetupA, eSetupActive}};
    for (const auto& [text, asText, asAttribute] : cases) {
        XML::CXMLElement element("Setup", text);
        element.AddAttrib("Setup", text);
        EPluginSetup setup;
        ReadFromXML_EPluginSetup(&element, setup);
        EXPECT_EQ(setup, asText) << text;
        EXPECT_TRUE(ReadAttribFromXML_EPluginSetup(&element, "Setup", setup));
        EXPECT_EQ(setup, asAttribute) << text;
        EXPECT_FALSE(ReadAttribFromXML_EPluginSetup(&element, "Other", setup));
    }
}

} // namespace
