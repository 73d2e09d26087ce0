/*
 * Reads a plug-in's description from XML resources and checks when it counts as valid. The same
 * object reads an incomplete, a complete and a missing resource in turn, so each result also shows
 * that nothing valid is left over from the read before. The complete one is also passed through
 * XML into a second object.
 */
#include "Components/KelvoInfo.h"

#include "support/TestBundle.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

// CompanyInfo and Info are left open, so that each resource can end with or without the fourth
// string.
constexpr const char* info =
    "<Info><Versions><APIVersion>9.5</APIVersion><InternalVersion>14</InternalVersion></Versions>"
    "<DynamicPluginLibName OS='Mac'>Lib.dylib</DynamicPluginLibName>"
    "<DynamicPluginLibName OS='Win' arch='32'>Lib32.dll</DynamicPluginLibName>"
    "<DynamicPluginLibName OS='Win'>Lib.dll</DynamicPluginLibName>"
    "<CompanyInfo><string>one</string><string>two</string><string>three</string>";

TEST(KelvoInfo, IsReadFromThePluginsResources) {
    const TestBundle bundle;
    bundle.Write("XMLR/1000.xml", std::string(info) + "<string>four</string></CompanyInfo></Info>");
    bundle.Write("XMLR/1001.xml", std::string(info) + "</CompanyInfo></Info>");
    KTResContainerType* container = bundle.Open();
    {
        // The inner block destroys both objects before their container is closed.
        CKelvoInfo plugin(container);
        EXPECT_FALSE(plugin.IsValid());
        EXPECT_EQ(plugin.ReadFromResource("XMLR", 1001), 0);
        EXPECT_FALSE(plugin.IsValid()); // a line is missing
        EXPECT_EQ(plugin.ReadFromResource("XMLR", 1000), 0);
        EXPECT_TRUE(plugin.IsValid());
        EXPECT_EQ(plugin.m_APIVersion, 9.5);
        // Neither the Mac entry nor the Win entry with an arch attribute is taken, though both
        // come first.
        EXPECT_TRUE(plugin.m_DynamicPluginLibName == "Lib.dll");
        EXPECT_EQ(plugin.m_DynamicPluginLibRelativeLevel, 1u);
        EXPECT_TRUE(plugin.m_CompanyInfo[3] == "four");

        XML::CXMLElement written("CKelvoInfo");
        plugin.WriteToXML(&written);
        CKelvoInfo again(container);
        again.ReadFromXML(&written);
        EXPECT_TRUE(again.IsValid());
        EXPECT_EQ(written.CountSubElements(1), 4u);

        EXPECT_EQ(plugin.ReadFromResource("XMLR", 7), eFMFileNotFound);
        EXPECT_FALSE(plugin.IsValid());
    }
    RM::CloseResContainer(container);
}

} // namespace
