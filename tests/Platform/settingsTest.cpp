#include "Platform/settings.h"

#include "Platform/files.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>
#include <thread>

using namespace platform;

namespace {

struct Settings : testing::Test {
    TempFolder folder;
    ScopedEnvironment root{"KELVO_PLATFORM_ROOT", folder.Text().c_str()};

    /// The value with its kind before it; "none".
    std::string Read(const char* key, const char* name, setting_view view = setting_view::common,
                     setting_root root = setting_root::machine) {
        std::string value;
        setting_kind kind;
        if (!read_setting(root, view, key, name, value, kind)) return "none";
        return (kind == setting_kind::expandable ? "%" : "") + value;
    }
};

TEST_F(Settings, InstallersWriteThemByHand) {
    folder.Write("machine/kelvo-settings.txt", "# by the installer\r\n"
                                               "SOFTWARE\\Kelvo\\Location=/opt/a=b\r\n"
                                               "32:SOFTWARE\\Kelvo\\Location=/opt/32\n"
                                               "SOFTWARE\\Kelvo\\Tool%=%HOME%/tool\n"
                                               "no value\n");
    EXPECT_EQ(Read("software\\KELVO", "location"), "/opt/a=b");
    EXPECT_EQ(Read("SOFTWARE\\Kelvo", "Location", setting_view::bits_32), "/opt/32");
    EXPECT_EQ(Read("SOFTWARE\\Kelvo", "Location", setting_view::bits_64), "none");
    EXPECT_EQ(Read("SOFTWARE\\Kelvo", "Tool"), "%%HOME%/tool");
    EXPECT_EQ(Read("SOFTWARE\\Kelvo", "Location", setting_view::common, setting_root::user), "none");
}

TEST_F(Settings, WritingOneKeepsTheOthers) {
    auto write = [](const char* name, const std::string& value, setting_kind kind = setting_kind::text) {
        return write_setting(setting_root::user, setting_view::common, "Key", name, value, kind);
    };
    auto read = [&](const char* name) { return Read("Key", name, setting_view::common, setting_root::user); };
    folder.Write("roaming/kelvo-settings.txt", "# mine\nKey\\a=1\nKey\\b%=2");
    EXPECT_TRUE(write("A", "one\nline\\") && write("b", "3") && write("", "own", setting_kind::expandable));
    EXPECT_EQ(read("a"), "one\nline\\");
    EXPECT_EQ(read("b"), "3");
    EXPECT_EQ(read(""), "%own");
    EXPECT_TRUE(folder.Read("roaming/kelvo-settings.txt").starts_with("# mine\nKey\\A="));
    EXPECT_FALSE(write("a=b", "") || write("a\nb", ""));

    std::vector<std::thread> writers;
    for (int i = 0; i < 4; ++i)
        writers.emplace_back([&, i] {
            for (int j = 0; j < 5; ++j) EXPECT_TRUE(write(("n" + std::to_string(i * 5 + j)).c_str(), "x"));
        });
    for (std::thread& writer : writers) writer.join();
    for (int i = 0; i < 20; ++i) EXPECT_EQ(read(("n" + std::to_string(i)).c_str()), "x") << i;
}

} // namespace
