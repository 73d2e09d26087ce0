#include "Core/Version.h"

#include "XML/Element.h"

#include <gtest/gtest.h>

namespace kvKelvoV13_1_0_186 {
namespace {

TEST(Version, ReadsAsFarAsTheTextIsAVersion) {
    struct KSCase {
        const char* m_Text;
        const char* m_Version;
    };
    for (const auto& [text, version] : {
             KSCase{"2.5.0.17", "2.5.0.17"},
             {"2", "2.0.0.0"},
             {" 2. 5", "2.5.0.0"},
             {"2-5.1", "2.0.0.0"},
             {"2.x.1", "2.0.0.0"},
             {"v2", "0.0.0.0"},
             {"1.2.3.4.5", "1.2.3.4"},
             {"1.99999999999.3", "1.0.0.0"},
             {"", "0.0.0.0"},
         })
        EXPECT_EQ(KCVersion(text).GetString(4), version) << text;
    EXPECT_TRUE(KCVersion("v2").Empty());
    EXPECT_EQ(KCVersion(2, 5, 0, 17).GetString(2), "2.5");
    EXPECT_EQ(KCVersion(2, 5, 0, 17).GetString(0), "");
}

TEST(Version, ComparesByNumber) {
    const KCVersion a(1, 2, 3, 4);
    EXPECT_TRUE(a < KCVersion(1, 2, 4, 0));
    EXPECT_TRUE(KCVersion(1, 9, 9, 9) < KCVersion(1, 10));
    EXPECT_TRUE(a <= a && !(a < a));
    EXPECT_FALSE(KCVersion::less(a, KCVersion(1, 2, 9, 9), 2));
    EXPECT_TRUE(KCVersion::less(a, KCVersion(1, 2, 9, 9), 3));
    EXPECT_FALSE(KCVersion::less(a, KCVersion(1, 3), 0));
}

TEST(Version, PacksAndSerializes) {
    KCVersion version(2, 5, 0, 17);
    EXPECT_EQ(version.GetVersionAsBinaryNumber(), 0x02050011u);
    EXPECT_EQ(version.GetVersionAsAUShellNumber(), 0x00020500u);
    KCVersion copy;
    copy.SetVersionFromBinaryNumber(0x02050011);
    EXPECT_EQ(copy, version);

    XML::CXMLElement element("Version", "");
    version.WriteToXML(&element);
    EXPECT_EQ(element.m_Text, "2.5.0.17");
    copy = KCVersion();
    copy.ReadFromXML(&element);
    EXPECT_EQ(copy, version);
}

} // namespace
} // namespace kvKelvoV13_1_0_186
