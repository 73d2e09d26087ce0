/*
 * Writes GUI sizes and skin names to the preferences and reads them back. Both are kept by
 * plug-in: a size falls back to the "AllPlugins" entry and then to 1.0, while a missing skin is
 * reported by false. Each test has a platform folder of its own, so nothing carries over between
 * them.
 */
#include "GUI/Frame/SizeAndSkinPrefs.h"

#include "XML/Element.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

struct SizeAndSkinPrefs : testing::Test {
    std::string Sizes() const {
        XML::CXMLElement root;
        GuiSizes::getInstance().ReadGuiSizeXMLPrefs(root);
        return XMLText::Text(root);
    }
    void Write(const char* key, double factor, bool startFresh = false) const {
        GuiSizes::getInstance().WriteGuiSizeToPrefs(KCFixedString<15>(key), factor, startFresh);
    }
    double Read(const char* key) const {
        return GuiSizes::getInstance().ReadGuiSizeFromPrefs(KCFixedString<15>(key));
    }

    // Must come before the environment variable, which takes its path from it and is gone again
    // before the folder is.
    TempFolder folder;
    ScopedEnvironment root{"KELVO_PLATFORM_ROOT", folder.Text().c_str()};
};

TEST_F(SizeAndSkinPrefs, KeepASizeForEachPlugInAndOneForTheOthers) {
    EXPECT_EQ(Read("EQ01"), 1.0);
    Write("AllPlugins", 1.5);
    Write("EQ01", 2.0);
    EXPECT_EQ(Read("EQ01"), 2.0);
    EXPECT_EQ(Read("CMP1"), 1.5);
    Write("EQ01", 1.25);
    EXPECT_EQ(Sizes(),
              R"(<GuiSizes><Alg Type="AllPlugins">1.500000</Alg><Alg Type="EQ01">1.250000</Alg></GuiSizes>)");
    // Starting fresh drops the other entries, so EQ01 loses its 1.25.
    Write("AllPlugins", 1.25, true);
    EXPECT_EQ(Sizes(), R"(<GuiSizes><Alg Type="AllPlugins">1.250000</Alg></GuiSizes>)");
}

TEST_F(SizeAndSkinPrefs, TakeNoSizeThatIsNone) {
    // 0.2 and 4.1 are ordinary numbers but out of range, and they are refused like the rest.
    for (const double factor : {double(NAN), double(INFINITY), 0.0, -2.0, 1e30, 0.2, 4.1}) {
        Write("EQ01", factor);
        EXPECT_EQ(Read("EQ01"), 1.0) << factor;
    }
}

TEST_F(SizeAndSkinPrefs, KeepTheSkinOfEachPlugIn) {
    const Skins& skins = Skins::getInstance();
    // Longer than the 31 characters a skin name may have, so plug-in names need the bigger type.
    const KCFixedString<63> longName("A plug-in whose name has forty characters");
    KCFixedString<31> skin("as before");
    EXPECT_FALSE(skins.ReadSkinFromPrefs(skin, longName));
    EXPECT_STREQ(skin.c_str(), "as before");
    skins.WriteSkinToPrefs("Expand", "Other");
    skins.WriteSkinToPrefs("Dark", longName);
    skins.WriteSkinToPrefs("Light", longName);
    EXPECT_TRUE(skins.ReadSkinFromPrefs(skin, longName));
    EXPECT_STREQ(skin.c_str(), "Light");
    EXPECT_TRUE(skins.ReadSkinFromPrefs(skin, "Other"));
    EXPECT_STREQ(skin.c_str(), "Expand");
}

TEST_F(SizeAndSkinPrefs, NumberSkinsByTheirPlace) {
    const std::vector<KCFixedString<31>> skins{"Default", "Expand"};
    EXPECT_EQ(Skins::GetSkinNumByName(skins, "Expand"), 1);
    // Case counts. An unknown name gives 0, the same as the first skin.
    EXPECT_EQ(Skins::GetSkinNumByName(skins, "expand"), 0);
    EXPECT_EQ(Skins::GetSkinNumByName({}, "Expand"), 0);
}

} // namespace
