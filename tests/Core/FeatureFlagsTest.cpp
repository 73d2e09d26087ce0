/*
 * Checks that flags are looked up by exact name in a YAML file in the user's preferences folder,
 * and that the caller's default applies when the file or the value can't be used. The fixture
 * points the platform root at a temporary folder, so that the tests write their file there.
 */
#include "Core/FeatureFlags.h"

#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>

namespace kvKelvoV13_1_0_186 {
namespace {

class FeatureFlags : public testing::Test {
protected:
    void Write(const std::string& content) {
        const FM::KCStPath folder(eUserDomain, eKelvoPreferencesFolder);
        std::filesystem::create_directories(folder.GetPathString().c_str());
        std::ofstream(FM::KCStPath(folder, "FeatureFlags.yaml").GetPathString().c_str()) << content;
    }

    // Must stay before m_Root, which takes its path while being constructed.
    TempFolder m_Folder;
    ScopedEnvironment m_Root{"KELVO_PLATFORM_ROOT", m_Folder.Text().c_str()};
};

TEST_F(FeatureFlags, ComeFromTheFile) {
    Write("FeatureFlags:\n  X: off\n  Y: YES\n  Z: maybe\n  List: [on]\n  Long: " + std::string(70, 'a') +
          "\n");
    KCFeatureFlagsScanner flags;
    EXPECT_FALSE(flags.IsFeatureFlagEnabled("X", true));
    EXPECT_TRUE(flags.IsFeatureFlagEnabled("Y", false));
    // A word that means neither on nor off gives the default, whichever it is.
    EXPECT_FALSE(flags.IsFeatureFlagEnabled("Z", false));
    EXPECT_TRUE(flags.IsFeatureFlagEnabled("Z", true));
    EXPECT_EQ(flags.GetFeatureValue("Z", nullptr), "maybe");
    EXPECT_TRUE(flags.IsFeatureFlagEnabled("x", true)) << "names are exact";
    EXPECT_EQ(flags.GetFeatureValue("List", "default"), "default");
    // Values are cut to 63 characters.
    EXPECT_EQ(flags.GetFeatureValue("Long", nullptr), std::string(63, 'a'));
    Write("FeatureFlags: {X: on}");
    EXPECT_TRUE(flags.IsFeatureFlagEnabled("X", false)) << "each question reads the file";
}

TEST_F(FeatureFlags, AreTheDefaultsWithoutAUsableFile) {
    KCFeatureFlagsScanner early;
    EXPECT_TRUE(early.IsFeatureFlagEnabled("X", true));
    EXPECT_EQ(early.GetFeatureValue("X", nullptr), "");
    EXPECT_TRUE(FM::KCStPath(eUserDomain, eKelvoPreferencesFolder).IsFolder())
        << "the first question makes it";
    for (const char* content :
         {"FeatureFlags: {X: off", "FeatureFlags: [X]", "X", "", "FeatureFlags:", "a: b"}) {
        Write(content);
        // Takes a new scanner for each content, because `early` was asked before there was a file
        // and keeps to the defaults.
        EXPECT_TRUE(KCFeatureFlagsScanner().IsFeatureFlagEnabled("X", true)) << content;
    }
    Write("FeatureFlags: {X: off}");
    EXPECT_TRUE(early.IsFeatureFlagEnabled("X", true)) << "a file that comes later isn't seen";
}

} // namespace
} // namespace kvKelvoV13_1_0_186
