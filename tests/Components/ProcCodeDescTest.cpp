/*
 * Checks how a process code description is filled from XML, written back and asked which
 * processors it serves. Reading adds to what a description already holds, so the expectations
 * depend on the order of the reads. Cycle lists are indexed by the specific processor: -1 marks
 * one the code does not run on, and entry 0 is the generic one that may serve others of its
 * family.
 */
#include "Components/ProcCodeDesc.h"

#include "support/XMLText.h"

#include <gmock/gmock.h>

using ProcessMemory::CProcCodeDesc;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Does not reset the description first, so a second call continues from the state the first one
// left.
void Read(CProcCodeDesc& description, const char* text) {
    const XML::CXMLElement element = XMLText::Element(text);
    description.ReadFromXML(&element);
}

TEST(ProcCodeDesc, ElementsAddUpToOneDescription) {
    CProcCodeDesc description;
    Read(description, R"(<D><CanRunOn><ProcessorSpecific>Generic</ProcessorSpecific></CanRunOn>
        <resType>AVXP</resType><DSPCode resID="20"/><IdleDSPCode resID="-7"/><States>5</States><Coefs>7</Coefs>
        <ExternalReq><memSpace>XMEM</memSpace><theSize>100</theSize><cyclic>0</cyclic></ExternalReq>
        <ExternalReq><memSpace>LMEM</memSpace><accessCount>4</accessCount><DRAM/><memAlign>8</memAlign></ExternalReq>
        </D>)");
    EXPECT_THAT(description.CyclesList(), IsEmpty()); // no family yet
    // The family stands first so that the processor names after it can be resolved. 56300 has
    // index 2 and no cycle count, which gives 0 after two entries of -1; 750 adds no entry.
    Read(description, R"(<D><ProcessorFamily>56k</ProcessorFamily><States>3</States><States>6</States>
        <CanRunOn><ProcessorSpecific>56300</ProcessorSpecific><ProcessorSpecific>750</ProcessorSpecific></CanRunOn>
        <MIDIInput>yes</MIDIInput><resID>21</resID><ProcessFunctionName>Compress</ProcessFunctionName></D>)");
    EXPECT_EQ(description.ResType_(), KCFourCC("AVXP"));
    // The later resID replaces the 20 from DSPCode, while the idle ID of -7 survives because the
    // second text has none.
    EXPECT_EQ(description.ResID_(), 21);
    EXPECT_EQ(description.IdleResID_(), -7);
    EXPECT_EQ(description.InternalX(), 6u);
    EXPECT_EQ(description.InternalY(), 7u);
    EXPECT_TRUE(description.HasMIDIInput());
    EXPECT_THAT(description.CyclesList(), ElementsAre(-1, -1, 0));
    ASSERT_EQ(description.ExternBuffDescs().size(), 2u);
    EXPECT_EQ(description.ExternBuffDescs()[0].m_Flags, 1u);
    EXPECT_EQ(description.ExternBuffDescs()[1].m_Flags, 2u);
    EXPECT_EQ(description.ExtAccessCount(), 4u);

    XML::CXMLElement written("D");
    CProcCodeDesc read;
    read.ReadFromXML(description.WriteToXML(&written));
    EXPECT_TRUE(read == description);

    // The description held two external buffers and ends with three, not five: a new read replaces
    // the list, and the States element in between does not restart it.
    Read(description, "<D><ExternalReq/><States>1</States><ExternalReq/><ExternalReq/></D>");
    EXPECT_EQ(description.ExternBuffDescs().size(), 3u);
    EXPECT_FALSE(read == description);
}

TEST(ProcCodeDesc, WritesTheProcessorsThatRunIt) {
    CProcCodeDesc description;
    description.CyclesList() = {0, -1, 300, -1, -1, 900};
    XML::CXMLElement none("D"), x86("D");
    EXPECT_EQ(description.WriteToXML(&none)->SubElement("CanRunOn"), nullptr);
    EXPECT_STREQ(none.SubElementText("ProcessorFamily"), "Unknown Processor family");

    description.ProcessorFamily() = eProcessorFamilyX86;
    description.WriteToXML(&x86);
    XML::CXMLElement canRunOn("List");
    // Three entries are not -1, but index 5 has no x86 name, so the 900 is left out.
    ASSERT_EQ(x86.MoveChildrenByName(canRunOn, "CanRunOn"), 2);
    EXPECT_STREQ(canRunOn.m_SubElements[0]->SubElementText("ProcessorSpecific"), "Generic");
    // A cycle count of 0 is not written.
    EXPECT_EQ(canRunOn.m_SubElements[0]->SubElement("CycleCount"), nullptr);
    EXPECT_STREQ(canRunOn.m_SubElements[1]->SubElementText("ProcessorSpecific"), "486");
    EXPECT_STREQ(canRunOn.m_SubElements[1]->SubElementText("CycleCount"), "300");
}

TEST(ProcCodeDesc, GenericCodeStandsIn) {
    const SProcessorSpec pentium(eProcessorFamilyX86, EProcessorSpecific(3));
    const struct {
        EProcessorFamily family;
        std::vector<int32_t> cycles;
        bool runs;
        int foundSpecific, foundCycles;
    } cases[] = {
        {eProcessorFamilyX86, {500}, true, 0, 500},
        {eProcessorFamilyX86, {-1, -1, -1, 700}, true, 3, 700},
        {eProcessorFamilyX86, {500, -1, -1, 0}, true, 3, 0},
        {eProcessorFamilyX86, {-1, 500}, false, -1, -1},
        {eProcessorFamilyX86, {}, false, -1, -1},
        {eProcessorFamily56k, {500}, false, -1, -1},
    };
    for (const auto& c : cases) {
        CProcCodeDesc description;
        description.ProcessorFamily() = c.family;
        description.CyclesList() = c.cycles;
        SProcessorSpec found;
        // A start value that no case expects, which shows that a failed search writes -1 too.
        int cycles = 77;
        EXPECT_EQ(description.CyclesForSpecificProcessor(pentium, found, cycles), c.runs);
        EXPECT_EQ(found.m_Specific, c.foundSpecific);
        EXPECT_EQ(cycles, c.foundCycles);
    }
}

TEST(ProcCodeDesc, ExternalBuffersHaveTheirPlaces) {
    std::vector<CProcCodeDesc> descriptions(1);
    const auto& externals = descriptions[0].ExternBuffDescs();
    // Index 2 in an empty list grows it to three, with default entries in the places skipped.
    AllocateExternalBuf(descriptions.begin(), 2, "YMEM", 100, 1, 4, 8);
    ASSERT_EQ(externals.size(), 3u);
    EXPECT_TRUE(externals[1] == CProcCodeDesc::SExternBuffDesc());
    EXPECT_EQ(externals[2].m_MemorySpace, KCFourCC("YMEM"));
    // A lower index fills its place without resizing the list, and the access counts add up: 4 + 3
    // = 7.
    AllocateExternalBuf(descriptions.begin(), 0, "XMEM", 50, 0, 3, 0);
    ASSERT_EQ(externals.size(), 3u);
    EXPECT_EQ(externals[0].m_Size, 50u);
    EXPECT_EQ(descriptions[0].ExtAccessCount(), 7u);
}

} // namespace
