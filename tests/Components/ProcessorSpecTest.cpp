/*
 * Checks how processor families and specific processors translate to names and XML and back, and
 * how two processors compare. A specific number has a meaning only within its family, so each
 * lookup of a specific name needs the family first.
 */
#include "Components/ProcessorSpec.h"

#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

SProcessorSpec Processor(int family, int specific) {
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
        const SProcessorSpec processor = Processor(c.family, c.specific);
        KCFixedString<63> name;
        EXPECT_STREQ(ProcessorName(processor, name), c.name);
        EXPECT_STREQ(ProcessorSpecificName(processor), c.specificName);
        // Only a valid pair has a slash in its name. With a wrong specific number the family name
        // stands alone, and such names do not lead back to the numbers.
        const bool isValid = std::string(c.name).find('/') != std::string::npos;
        EXPECT_EQ(processor.IsValidSpec(), isValid) << c.name;
        if (!isValid) continue;
        EXPECT_EQ(NameToProcessorFamily(ProcessorFamilyName(processor)), c.family);
        EXPECT_EQ(NameToProcessorSpecific(processor.m_Family, c.specificName), c.specific);
    }
    EXPECT_EQ(NameToProcessorSpecific(eProcessorFamilyX86, "Anyx86"), 0);
    // Failure has to be -1, since 0 is a real processor, Generic. A name of another family fails
    // as well.
    for (const char* name : {"pentium", "AnyPPC", "", static_cast<const char*>(nullptr)})
        EXPECT_EQ(NameToProcessorSpecific(eProcessorFamilyX86, name), -1);
    EXPECT_EQ(NameToProcessorSpecific(eProcessorFamilyNone, "Generic"), -1);
    EXPECT_EQ(NameToProcessorFamily(nullptr), 0);
}

TEST(ProcessorSpec, ComparesWithinAFamily) {
    // A pair that no comparison yields, which shows that the result stays untouched when the
    // families differ.
    SProcessorSpec weaker = Processor(9, 9);
    EXPECT_FALSE(WeakerProcessor(Processor(2, 1), Processor(3, 1), weaker));
    EXPECT_EQ(weaker, Processor(9, 9));
    EXPECT_TRUE(WeakerProcessor(Processor(3, 4), Processor(3, 2), weaker));
    EXPECT_EQ(weaker, Processor(3, 2));
    // The specific numbers are compared as they are, so the invalid -1 counts as weaker than 0.
    EXPECT_TRUE(WeakerProcessor(Processor(3, -1), Processor(3, 0), weaker));
    EXPECT_EQ(weaker, Processor(3, -1));
}

TEST(ProcessorSpec, ReadsWithinTheFamilySoFar) {
    XML::CXMLElement element("Processor");
    WriteToXML_SProcessorSpec(Processor(1, 2), &element);
    EXPECT_STREQ(element.SubElementText("family"), "56k");
    EXPECT_STREQ(element.SubElementText("specific"), "56300");
    SProcessorSpec processor;
    ReadFromXML_SProcessorSpec(&element, processor);
    EXPECT_EQ(processor, Processor(1, 2));
    // The specific name comes before the family here, so it is looked up in the 56k family left
    // from the first read, giving 1. The family then changes to x86 and the 1 stays.
    element =
        XMLText::Element("<Processor><specific>56000</specific><other/><family>x86</family></Processor>");
    ReadFromXML_SProcessorSpec(&element, processor);
    EXPECT_EQ(processor, Processor(3, 1));
}

} // namespace
