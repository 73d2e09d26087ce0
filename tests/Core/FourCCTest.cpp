#include "Core/FourCC.h"

#include <gtest/gtest.h>

namespace kvKelvoV13_1_0_186 {
namespace {

TEST(FourCC, PacksExactlyFourCharacters) {
    EXPECT_EQ(KCFourCC("XMLP"), KCFourCC(0x584D4C50u));
    EXPECT_EQ(KCFourCC("\xFF\xFF\xFF\xFF"), KCFourCC(0xFFFFFFFFu));
    EXPECT_LT(KCFourCC("zzzz"), KCFourCC("\xFFzzz"));
    for (const char* text : {"XML", "XMLPS", "", static_cast<const char*>(nullptr)})
        EXPECT_EQ(FourCCToString(text), "????");
    EXPECT_EQ(FourCCToString("XMLP"), "XMLP");
    EXPECT_EQ(FourCCToString(0x41004243u), "A");
}

TEST(FourCC, StepsThroughLettersAndDigits) {
    struct KSCase {
        const char* m_From;
        int m_Offset;
        const char* m_To;
    };
    for (const auto& [from, offset, to] : {
             KSCase{"abcz", 1, "bcd0"},
             {"A09a", -1, "9z8Z"},
             {"09AZ", 1, "1ABa"},
             {"abcz", 62, "abcz"},
             {"abcz", -62, "abcz"},
             {"abcz", 0, "abcz"},
             {"    ", 1, "0000"},
             {"!!!!", -1, "    "},
         })
        EXPECT_EQ(FourCCToString(OffsetOSTypeAlphanumerically(from, offset)), to) << from;
    EXPECT_EQ(FourCCToString(OffsetOSTypeAlphanumerically("AB9z", 3u, 1)), "AB90");
    EXPECT_EQ(FourCCToString(OffsetOSTypeAlphanumerically("AB9z", 0u, -2)), "8B9z");
}

} // namespace
} // namespace kvKelvoV13_1_0_186
