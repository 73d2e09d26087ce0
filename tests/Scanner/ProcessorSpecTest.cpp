#include "Scanner/ProcessorSpec.h"

#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

SProcessorSpec Spec(int family, int specific) {
    return {EProcessorFamily(family), EProcessorSpecific(specific)};
}

TEST(ProcessorSpec, HasNamesInBothDirections) {
    const struct {
        int family, specific;
        const char *name, *specificName;
    } cases[] = {
        {1, 2, "56k/56300", "56300"},
        {2, 5, "PPC/604e", "604e"},
        {3, 0, "x86/Generic", "Generic"},
        {3, 4, "x86/PentiumPro", "PentiumPro"},
        {3, -1, "x86", "Unknown"},
        {3, 5, "x86", "Unknown"},
        {0, 0, "Unknown Processor family", "Unknown Processor family"},
        {4, 0, "Unknown Processor family", "Unknown Processor family"},
    };
    for (const auto& c : cases) {
        const SProcessorSpec spec = Spec(c.family, c.specific);
        KCFixedString<63> name;
        EXPECT_STREQ(ProcessorName(spec, name), c.name);
        EXPECT_STREQ(ProcessorSpecificName(spec), c.specificName);
        const bool isValid = std::string(c.name).find('/') != std::string::npos;
        EXPECT_EQ(spec.IsValidSpec(), isValid) << c.name;
        if (!isValid) continue;
        EXPECT_EQ(NameToProcessorFamily(ProcessorFamilyName(spec)), c.family);
        EXPECT_EQ(NameToProcessorSpecific(spec.m_Family, c.specificName), c.specific);
    }
    EXPECT_EQ(NameToProcessorSpecific(eProcessorFamilyX86, "Anyx86"), 0);
    for (const char* name : {"pentium", "AnyPPC", "", static_cast<const char*>(nullptr)})
        EXPECT_EQ(NameToProcessorSpecific(eProcessorFamilyX86, name), -1);
    EXPECT_EQ(NameToProcessorSpecific(eProcessorFamilyNone, "Generic"), -1);
    EXPECT_EQ(NameToProcessorFamily(nullptr), 0);
}

TEST(ProcessorSpec, ComparesWithinAFamily) {
    SProcessorSpec weaker = Spec(9, 9);
    EXPECT_FALSE(WeakerProcessor(Spec(2, 1), Spec(3, 1), weaker));
    EXPECT_EQ(weaker, Spec(9, 9));
    EXPECT_TRUE(WeakerProcessor(Spec(3, 4), Spec(3, 2), weaker));
    EXPECT_EQ(weaker, Spec(3, 2));
    EXPECT_TRUE(WeakerProcessor(Spec(3, -1), Spec(3, 0), weaker));
    EXPECT_EQ(weaker, Spec(3, -1));
}

TEST(ProcessorSpec, ReadsWithinTheFamilySoFar) {
    XML::CXMLElement element("Spec");
    WriteToXML_SProcessorSpec(Spec(1, 2), &element);
    EXPECT_STREQ(element.SubElementText("family"), "56k");
    EXPECT_STREQ(element.SubElementText("specific"), "56300");
    SProcessorSpec spec;
    ReadFromXML_SProcessorSpec(&element, spec);
    EXPECT_EQ(spec, Spec(1, 2));
    element = XMLText::Element("<Spec><specific>56000</specific><other/><family>x86</family></Spec>");
    ReadFromXML_SProcessorSpec(&element, spec);
    EXPECT_EQ(spec, Spec(3, 1));
}

} // namespace
