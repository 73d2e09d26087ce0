#include "Components/ProcessCodeManager.h"

#include "support/TestPlugin.h"
#include "support/XMLText.h"

#include <gmock/gmock.h>

using namespace ProcessMemory;
using testing::ElementsAre;

namespace {

KelvoComponentInfo Component(const char* type, const char* subType) {
    KelvoComponentInfo info;
    info.componentType = type;
    info.componentSubType = subType;
    return info;
}

SProcessorSpec X86(int specific) { return {eProcessorFamilyX86, EProcessorSpecific(specific)}; }

CProcCodeDesc Description(EProcessorFamily family, std::vector<int32_t> cycles, int states = 0) {
    CProcCodeDesc description;
    description.ProcessorFamily() = family;
    description.CyclesList() = std::move(cycles);
    description.InternalX() = uint32_t(states);
    return description;
}

/// Two descriptions: what they share, and the rest of them.
constexpr const char* kProcessXML = R"(<Process>
  <SubComponent><SubComponentType>AB?D</SubComponentType>
    <ProcessCodeMatch><thng>ofPI</thng><thng>raPI</thng>
      <ProcessCodeDescriptionID final="yes">f</ProcessCodeDescriptionID>
      <ProcessCodeDescriptionID final="yes">f</ProcessCodeDescriptionID>
      <ProcessCodeDescriptionID final="yes!">w</ProcessCodeDescriptionID></ProcessCodeMatch></SubComponent>
  <ProcessCodeDescription ID="w"><States>5</States><Coefs>7</Coefs></ProcessCodeDescription>
  <ProcessCodeDescription ID="f"><resID>ResBase</resID><IdleCodeResID>-3</IdleCodeResID><Coefs>9</Coefs>
    <ProcessorFamily>x86</ProcessorFamily>
    <CanRunOn><ProcessorSpecific>Generic</ProcessorSpecific><CycleCount>500</CycleCount></CanRunOn>
  </ProcessCodeDescription>
</Process>)";

TEST(ProcessCodeManager, ChoosesTheDescriptionsOfAComponent) {
    const struct {
        const char *type, *subType;
        size_t count;
    } cases[] = {{"ofPI", "ABCD", 1}, {"raPI", "AB?D", 1}, {"ofPX", "ABCD", 0}, {"ofPI", "ABCE", 0}};
    for (const auto& c : cases) {
        CProcessCodeManager manager;
        manager.SetResBase(1000);
        KelvoComponentInfo info = Component(c.type, c.subType);
        XML::CXMLElement first, second = XMLText::Element(kProcessXML);
        EXPECT_EQ(manager.ReadProcCodeDescForComponentFromXMLTrees(info, first, second), 0);
        ASSERT_EQ(manager.ProcCodeDescs().size(), c.count) << c.type << c.subType;
        if (c.count == 0) continue;
        const CProcCodeDesc& description = manager.ProcCodeDescs()[0];
        EXPECT_EQ(description.InternalX(), 5u);
        EXPECT_EQ(description.InternalY(), 9u);
        EXPECT_EQ(description.ResID_(), 1000);
        EXPECT_THAT(description.CyclesList(), ElementsAre(500));
    }
}

TEST(ProcessCodeManager, BothTreesTakePart) {
    CProcessCodeManager manager;
    manager.SetResBase(20);
    KelvoComponentInfo info = Component("ofPI", "ABCD");
    XML::CXMLElement first = XMLText::Element(R"(<P>
      <SubComponent><SubComponentType>ABC</SubComponentType><SubComponentType>????</SubComponentType>
        <ProcessCodeMatch><thng>ofPI</thng><ProcessCodeDescriptionID final="yes">two</ProcessCodeDescriptionID>
          <ProcessCodeDescriptionID final="yes">one</ProcessCodeDescriptionID></ProcessCodeMatch></SubComponent>
      <ProcessCodeDescription ID="one"><resID>-ResBase</resID></ProcessCodeDescription></P>)");
    XML::CXMLElement second = XMLText::Element(R"(<P>
      <ProcessCodeDescription ID="two"><resID>ResBase2</resID></ProcessCodeDescription>
      <ProcessCodeDescription ID="two"><resID>22</resID></ProcessCodeDescription></P>)");
    XML::CXMLElement none;
    manager.ReadProcCodeDescForComponentFromXMLTrees(info, first, none);
    EXPECT_TRUE(manager.ProcCodeDescs().empty());
    manager.ReadProcCodeDescForComponentFromXMLTrees(info, first, second);
    std::vector<int> ids;
    for (const CProcCodeDesc& description : manager.ProcCodeDescs()) ids.push_back(description.ResID_());
    EXPECT_THAT(ids, ElementsAre(0, 22, -20));

    XML::CXMLElement written("Manager");
    CProcessCodeManager read;
    read.ReadFromXML(manager.WriteToXML(&written));
    EXPECT_TRUE(read == manager);
}

TEST(ProcessCodeManager, FindsProcessors) {
    CProcessCodeManager manager;
    auto& descriptions = manager.ProcCodeDescs();
    SProcessorSpec found;
    EXPECT_FALSE(manager.FindWeakestProcessor(found));
    descriptions = {Description(eProcessorFamilyX86, {-1, 900}, 1),
                    Description(eProcessorFamilyX86, {800}, 2)};
    EXPECT_TRUE(manager.FindWeakestProcessor(found));
    EXPECT_EQ(found, X86(0));
    EXPECT_TRUE(manager.CanRunOnSpecificProcessor(X86(1), found));
    EXPECT_EQ(found, X86(1));
    EXPECT_TRUE(manager.CanRunOnSpecificProcessor(X86(4), found));
    EXPECT_EQ(found, X86(0));
    descriptions.push_back(Description(eProcessorFamily56k, {700}));
    EXPECT_FALSE(manager.FindWeakestProcessor(found));

    descriptions[1].TotalInputs() = 3;
    descriptions[1].SideChainInputs() = 1;
    AllocateExternalBuf(descriptions.begin() + 1, 0, "XMEM", 100, 1, 4, 8);
    SDSPReqRes needed;
    EXPECT_TRUE(manager.GetDSPReqResForSpecificProcessor(X86(4), needed));
    EXPECT_EQ(needed.m_States, 2u);
    EXPECT_EQ(needed.m_Cycles, 800);
    EXPECT_EQ(needed.m_MainInputs, 2u);
    EXPECT_EQ(needed.m_Processor, X86(4));
    ASSERT_EQ(needed.m_Externals.size(), 1u);
    EXPECT_EQ(needed.m_Externals[0].m_Size, 100);
    const SDSPReqRes before = needed;
    EXPECT_FALSE(
        manager.GetDSPReqResForSpecificProcessor({eProcessorFamilyPPC, EProcessorSpecific(0)}, needed));
    EXPECT_EQ(needed, before);
}

TEST(ProcessCodeManager, ComparesRequirements) {
    SDSPReqRes a(10, 20, X86(0)), b(11, 21, X86(0));
    a.m_Externals.resize(1);
    b.m_Externals.resize(2);
    EXPECT_FALSE(CompareDSPReqRes(a, b, true, false, true));
    EXPECT_TRUE(CompareDSPReqRes(a, b, true, true, true));
    EXPECT_FALSE(CompareDSPReqRes(b, a, true, true, true)); // one of b's is missing
    EXPECT_TRUE(CompareDSPReqRes(b, a, false, true, true));
    b.m_Externals[0].m_Alignment = 8;
    EXPECT_TRUE(CompareDSPReqRes(a, b, true, true, true));
    b.m_Externals[0].m_AccessCount = 8;
    EXPECT_FALSE(CompareDSPReqRes(a, b, true, true, true));

    b.m_Processor = X86(1);
    EXPECT_FALSE(CompareDSPReqRes(a, b, false, true, true));
    EXPECT_TRUE(CompareDSPReqRes(a, b, false, true, false));
    a.m_Kind = b.m_Kind = 1;
    EXPECT_TRUE(CompareDSPReqRes(a, b, false, true, true));
    EXPECT_EQ(SDSPReqRes(a).m_Kind, 3u);
    b = a;
    EXPECT_EQ(b.m_Kind, 1u);
    b.ResetAllMembers();
    EXPECT_EQ(b, SDSPReqRes());
}

TEST(ProcessCodeManager, NamesExternalBuffers) {
    CProcessCodeManager manager;
    KCFixedString<63> name("My ");
    manager.GetExternalMemoryName(12, name);
    EXPECT_STREQ(name.c_str(), "My kvExtMem_????_????_12");
    manager.SetExternalMemoryName(12, "Shared");
    manager.GetExternalMemoryName(12, name);
    EXPECT_STREQ(name.c_str(), "Shared");
    manager.SetExternalMemoryName(12, nullptr);
    manager.GetExternalMemoryName(12, name);
    EXPECT_STREQ(name.c_str(), "");
}

TEST(ProcessCodeManager, AnInstanceReadsItsProcessCode) {
    struct Adjusting : TestPlugin {
        using TestPlugin::TestPlugin;
        int adjusted = 0;
        void AdjustProcessCodeDescriptionsSelf() override {
            ++adjusted;
            for (CProcCodeDesc& description : GetProcessCodeManager().ProcCodeDescs())
                description.InternalP() = 33;
        }
    };
    TestInstance instance;
    instance.info.componentSubType = "ABCD";
    Adjusting plugin(instance.info, instance.container);
    EXPECT_EQ(plugin.InitProcessCode(), eFMFileNotFound);
    instance.bundle.Write("ProcessXML/1000.xml", R"(<P><X OS="Mac"><ProcessCodeDescription ID="f"/></X>
        <ProcessCodeDescription ID="f" OS="Mac"><Coefs>1</Coefs></ProcessCodeDescription></P>)");
    EXPECT_EQ(plugin.InitProcessCode(), eFMFileNotFound);
    EXPECT_EQ(plugin.adjusted, 0);
    instance.bundle.Write("ProcessXML/1001.xml", kProcessXML);
    EXPECT_EQ(plugin.InitProcessCode(), 0);
    EXPECT_EQ(plugin.GetCoefsNum(), 9);
    EXPECT_EQ(plugin.GetCodeNum(), 33);
    EXPECT_EQ(plugin.GetProcessCodeManager().GetResBase(), 1000);
    plugin.AdjustProcessCodeDescriptions();
    EXPECT_EQ(plugin.adjusted, 1);

    EXPECT_EQ(plugin.SetCurrentProcessor(X86(3)), 0);
    EXPECT_EQ(plugin.SetCurrentProcessor({eProcessorFamily56k, EProcessorSpecific(0)}), -1);
    SDSPReqRes needed;
    EXPECT_EQ(plugin.GetDSPReqRes(&needed), 0);
    EXPECT_EQ(needed.m_Processor, X86(3));
    EXPECT_EQ(needed.m_States, 5u);
    EXPECT_EQ(needed.m_IdleCodeResID, -3);

    Utils::KCStMemObj text;
    EXPECT_EQ(plugin.GetProcessCodeManagerMemObj(text), 0);
    EXPECT_THAT(std::string(static_cast<const char*>(text.GetPtr()), text.GetPtrSize()),
                testing::HasSubstr("<ProcessFunctionName"));
    plugin.Dispose();
}

} // namespace
