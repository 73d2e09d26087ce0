/*
 * Writes small preset files and checks what two listing functions, GetPresetList and
 * GetPresetListWithPugi, make of them: which entries appear, in what order, with which index and
 * which return code. List and ListWithPugi empty the fixture's presets vector, refill it and put
 * the return code into error, so a look at presets, Indexes, Disabled or error speaks of the
 * latest listing. Factory presets go through a bundle of their own: WriteResource puts a numbered
 * XML file there, and PluginFile makes the store that points to it.
 */
#include "support/PresetCase.h"

#include <pugixml.hpp>

namespace {

using namespace Preset;
using testing::ElementsAre;

class PresetListing : public PresetCase {
protected:
    using PresetCase::PresetCase;

    std::vector<std::string> List(CPresetInfo store, short resourceId = -1, bool readData = false) {
        ClearPresetInfoPtrVec(presets);
        error = CPresetAPI::GetPresetList(alg, store, presets, "WFlt", "TEST", resourceId, readData);
        return Names();
    }
    std::vector<std::string> ListWithPugi(CPresetInfo store) {
        ClearPresetInfoPtrVec(presets);
        error = CPresetAPI::GetPresetListWithPugi(alg, store, presets, "WFlt", "TEST", -1, false, false);
        return Names();
    }
    std::vector<int> Indexes() const {
        std::vector<int> indexes;
        for (const CPresetInfo* preset : presets) indexes.push_back(int(preset->GetPresetIndex()));
        return indexes;
    }
    std::vector<bool> Disabled() const {
        std::vector<bool> disabled;
        for (const CPresetInfo* preset : presets) disabled.push_back(preset->IsDisabled());
        return disabled;
    }
    // The id becomes the file name, so 1001 is written to Presets/1001.xml. The parameter presets
    // hides the fixture's vector of the same name and holds the XML inside the root element.
    void WriteResource(int id, const std::string& presets) const {
        factory.Write("extensions.txt", "Presets .xml");
        factory.Write("Presets/" + std::to_string(id) + ".xml",
                      "<PresetXMLTree version=\"2\">" + presets + "</PresetXMLTree>");
    }
    // Asks for the format at every call, so a store made before WriteResource says eFormatNone and
    // one made after it says eFormatResource. Take a new one once the files are in place.
    CPresetInfo PluginFile() const {
        CPresetsFileInfo store(factory.Path());
        store.m_Section = eSectionFactory;
        store.m_Format = CPresetAPI::GetPresetFileFormat(alg, store);
        return CPresetInfo(store);
    }

    const TestBundle factory;
};

// GetPresetList pulls later members of group g up to the first one, so D and the second B come
// before C, and its indexes run through the title as well. GetPresetListWithPugi keeps the order
// of the file, gives titles and separators -1 and counts just the presets. Both drop X for its
// foreign type and disable the second g/B as a repeated name, but the separator for OTHR is left
// out by the first alone.
TEST_F(PresetListing, OneFileInTwoOrders) {
    const std::string inG = "<PresetHeader><Group>g</Group></PresetHeader></Preset>";
    Write("P.xps", "<Title>Drums</Title><Preset Name='A'/><Separator SubComp='OTHR'/><Preset Name='B'>" +
                       inG + "<Preset Name='C'/><Preset Name='D'>" + inG + "<Preset Name='B'>" + inG +
                       "<Preset Name='X' GenericType='ZZZZ'/><Other/>");
    EXPECT_THAT(List(Record("P.xps")), ElementsAre("Drums", "A", "g/B", "g/D", "g/B", "C"));
    EXPECT_THAT(Indexes(), ElementsAre(0, 1, 2, 3, 4, 5));
    EXPECT_THAT(Disabled(), ElementsAre(false, false, false, false, true, false));
    EXPECT_TRUE(presets[1]->GetPresetVersion() == "2" && presets[1]->GetGenericType() == KCFourCC("WFlt"));
    EXPECT_THAT(ListWithPugi(Record("P.xps")),
                ElementsAre("Drums", "A", "Separator", "g/B", "C", "g/D", "g/B"));
    EXPECT_THAT(Indexes(), ElementsAre(-1, 0, -1, 1, 2, 3, 4));
    EXPECT_THAT(Disabled(), ElementsAre(false, false, false, false, false, false, true));
}

/// What this library doesn't know in a file may be called nearly as what it does.
TEST_F(PresetListing, WhatIsListedCanBeLoaded) {
    // GroupName serves as the group of A, which has no Group, while in B the real Group wins
    // although GroupName follows it. PluginVersionMin and ReadOnlyWhy also stand behind the real
    // elements with contrary values, so a reader that compares just the beginning of a name would
    // end with 1.0.0 and yes.
    Write("P.xps",
          "<PresetFolder Name='F'/><Preset Name='A'><PresetHeader><GroupName>x</GroupName></PresetHeader>"
          "</Preset><Preset Name='B'><PresetHeader><Group>g</Group><GroupName>x</GroupName>"
          "<PluginVersion>13.0.0</PluginVersion><PluginVersionMin>1.0.0</PluginVersionMin>"
          "<ReadOnly>false</ReadOnly><ReadOnlyWhy>yes</ReadOnlyWhy></PresetHeader></Preset>");
    EXPECT_THAT(ListWithPugi(Record("P.xps")), ElementsAre("x/A", "g/B"));
    for (CPresetInfo* preset : presets) EXPECT_EQ(CPresetAPI::ReadPresetInfo(alg, *preset, {}), 0);
    EXPECT_FALSE(presets[1]->IsReadOnly() || presets[1]->IsStringToDoubleObsoleteVersion());
}

TEST_F(PresetListing, PresetsAreForPluginsAndTheirComponents) {
    // Rewrites the same file with one preset and asks both functions, which have to agree. The
    // attributes are printed on a mismatch because the failing line is the same for every call.
    const auto isListed = [this](const std::string& attributes) {
        Write("P.xps", "<Preset Name='P' " + attributes + "/>");
        const bool listed = !List(Record("P.xps")).empty();
        EXPECT_EQ(!ListWithPugi(Record("P.xps")).empty(), listed) << attributes;
        return listed;
    };
    // One match in the comma-separated list is enough, and the empty entry between the two commas
    // does no harm.
    EXPECT_TRUE(isListed("GenericType='ZZZZ,,WFlt'"));
    EXPECT_FALSE(isListed("GenericType=' WFlt'")); // not trimmed
    EXPECT_TRUE(isListed("GenericType='WFlt' SubComp='OTHR,TEST'"));
    EXPECT_FALSE(isListed("SubComp='OTHR'"));
    EXPECT_FALSE(isListed("GenericType='ZZZZ'"));
    // The compatible type stays with the plugin for the rest of the test, so the refusals above
    // must come first. It lets in ZZZZ whatever its SubComp says, while a preset of the plugin's
    // own type WFlt still has to fit the component TEST.
    instance.plugin->AddPresetCompatibleType("****");
    EXPECT_TRUE(isListed("GenericType='ZZZZ' SubComp='OTHR'"));
    EXPECT_FALSE(isListed("GenericType='WFlt' SubComp='OTHR'"));
}

TEST_F(PresetListing, BrokenFilesSayWhatIsWrong) {
    folder.Write("cut.xps", "<PresetXMLTree><Preset Name='A'/>");
    folder.Write("more.xps", "<PresetXMLTree><Preset Name='A'/></PresetXMLTree><More>");
    folder.Write("empty.xps", "");
    // The content is well formed, so the refusal below comes from the capital letters of the
    // extension.
    folder.Write("P.XPS", "<PresetXMLTree><Preset Name='A'/></PresetXMLTree>");
    // A root that isn't closed costs the whole list, even the complete preset A, whereas text
    // behind a closed root is ignored.
    EXPECT_TRUE(List(Record("cut.xps")).empty());
    EXPECT_EQ(error, ePresetFileProblem);
    EXPECT_THAT(List(Record("more.xps")), ElementsAre("A"));
    EXPECT_EQ(error, 0);
    for (const char* file : {"empty.xps", "none.xps", "P.XPS"}) {
        EXPECT_TRUE(List(Record(file)).empty());
        EXPECT_EQ(error, ePresetFileProblem) << file;
        EXPECT_TRUE(ListWithPugi(Record(file)).empty());
        EXPECT_NE(error, 0) << file;
    }
}

TEST_F(PresetListing, FactoryPresetsStandInThePlugin) {
    EXPECT_EQ(PluginFile().m_Format, eFormatNone);
    WriteResource(1001, "<Preset Name='Safe'><PresetData><Parameters>500</Parameters></PresetData></Preset>");
    EXPECT_EQ(PluginFile().m_Format, eFormatResource);
    // Reading the data along with the list is what fills m_States here, 500 being the number in
    // the Parameters element.
    EXPECT_THAT(List(PluginFile(), 1001, true), ElementsAre("Safe"));
    EXPECT_THAT(presets[0]->GetPresetDataVec()[0]->m_States, ElementsAre(500));
    EXPECT_EQ(presets[0]->GetResID(), 1001);
    List(PluginFile(), 1000);
    EXPECT_NE(error, 0);

    // The vector keeps the new object and again is a copy of it. PluginFile sets neither a name
    // nor a resource id, so both are given before the read.
    CPresetInfo again(*presets.emplace_back(new CPresetInfo(PluginFile())));
    again.SetPresetName("Safe");
    again.SetResID(1001);
    EXPECT_TRUE(CPresetAPI::ReadDefaultPresetFromFile(alg, again));
    EXPECT_EQ(again.GetPresetDataVec().size(), 1u);
    pugi::xml_document document;
    CPresetInfo file = PluginFile();
    EXPECT_EQ(CPresetAPI::GetPugiPresetParser(alg, file, document, 1001), 0);
    EXPECT_STREQ(document.document_element().child("Preset").attribute("Name").value(), "Safe");
}

class PresetListingOwnNumber : public PresetListing {
protected:
    // TEST_F creates its fixture without arguments, so the text with the number 77 is handed on
    // here through the constructors that PresetListing inherits.
    PresetListingOwnNumber() : PresetListing("<PresetXMLResID>77</PresetXMLResID>") {}
};

TEST_F(PresetListingOwnNumber, APluginMayNumberItsPresets) {
    WriteResource(77, "<Preset Name='Mine'/>");
    EXPECT_THAT(List(PluginFile(), 77), ElementsAre("Mine"));
}

} // namespace
