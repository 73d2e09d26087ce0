/*
 * Reads page tables from XML, writes them back and compares the text, so both directions are
 * checked at once. The lists add to what they hold: neither reading again nor collecting names
 * clears earlier entries.
 */
#include "Params/PageTables.h"

#include "support/XMLText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(PageTables, MappingsReadBackAsWritten) {
    // The bare Mapping and PageTable matter here: attributes that were absent must not turn up
    // with default values in the written text.
    const char* xml =
        R"(<Tables version="2"><PageTable SECTION="EQ" NOTIFY_ON_LINKED_PARAMS="True" pageSize="8">)"
        R"(<Page GROUP="1" CHANNEL="L"><Mapping CONTROL="Fader" PLUGIN_CONTROL="Gain">)"
        R"(<MappingInfo MAPPING_TYPE="abs" MAPPING_VALUE="1" IS_METER="True"/></Mapping>)"
        R"(<Mapping CONTROL="Knob"/></Page></PageTable><PageTable/></Tables>)";
    XML::CXMLElement element = XMLText::Element(xml);
    KCControlMappingPageTableList list;
    list.ReadFromXML(&element);
    ASSERT_EQ(list.pageTables.size(), 2u);
    EXPECT_TRUE(list.pageTables[0].notifyOnLinkedParams);
    EXPECT_EQ(list.pageTables[0].pageSize, 8);

    XML::CXMLElement written("Tables");
    list.WriteToXML(&written);
    EXPECT_EQ(XMLText::Text(written), xml);
    // Writing must leave the list itself as it was.
    EXPECT_TRUE(list.pageTables[0].notifyOnLinkedParams);
    EXPECT_TRUE(list.pageTables[0].pages[0].mappings[0].mappingInfos[0].isMeter);

    // A second read appends its two tables to the two already there, which makes four.
    list.ReadFromXML(&element);
    EXPECT_EQ(list.pageTables.size(), 4u);
}

TEST(PageTables, OnlyTrueIsTrue) {
    for (const auto& [text, expected] :
         {std::pair{"True", true}, {"TRUE", false}, {"1", false}, {"", false}}) {
        XML::CXMLElement element("PageTable");
        // The empty text stands for a missing attribute. The flag is set beforehand, so a false
        // result shows that the read itself cleared it.
        if (*text) element.AddAttrib("NOTIFY_ON_LINKED_PARAMS", text);
        KCControlMappingPageTable table;
        table.notifyOnLinkedParams = true;
        table.ReadFromXML(&element);
        EXPECT_EQ(table.notifyOnLinkedParams, expected) << text;
    }
}

TEST(PageTables, VisibleControlsOfOneKindOfTable) {
    const char* xml =
        R"(<Tables><PageTable type="T"><Page><Control Name="x" SubComp="s"/></Page>)"
        R"(<Page><Control Name="y"/></Page></PageTable>)"
        R"(<PageTable type="U"><Page><Control Name="u"/></Page></PageTable>)"
        R"(<PageTable type="T"><Page><Control Name="z"/><Control Name="x"/></Page></PageTable></Tables>)";
    XML::CXMLElement element = XMLText::Element(xml);
    KCControlVisibilityPageTableList list;
    list.ReadFromXML(&element);
    std::vector<KCFixedString<63>> names;
    list.GetControNamesListByPageTableType("T", names);
    // Types are compared with case, so "t" finds nothing and keeps the names already collected.
    // The "T" tables give theirs in document order, and x appears twice because duplicates stay.
    list.GetControNamesListByPageTableType("t", names);
    EXPECT_THAT(names, ElementsAre("x", "y", "z", "x"));
    XML::CXMLElement written("Tables");
    list.WriteToXML(&written);
    EXPECT_EQ(XMLText::Text(written), xml);
}
