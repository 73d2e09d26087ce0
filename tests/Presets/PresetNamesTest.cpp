/*
 * Checks the names that CPresetsManager finds for new presets and files, and the paths it makes
 * from preset names. Next fills presets with the taken names, while the file tests put empty files
 * into folder, so each search meets real neighbours. Lengths count in bytes: 127 for a preset name
 * and 255 for a file name with its extension.
 */
#include "support/PresetsManagerCase.h"

namespace {

using namespace Preset;

class PresetNames : public PresetsManagerCase {
protected:
    /// The next free name beside those.
    std::string Next(const std::string& proposed, std::vector<std::string> taken) {
        ClearPresetInfoPtrVec(presets);
        for (const std::string& name : taken) presets.push_back(new CPresetInfo(Record("", name.c_str())));
        KCFixedString<127> name(proposed.c_str());
        // The same string is proposal and result, so the function has to manage with both being
        // one object.
        CPresetsManager::CreateNextUniqueName(name, presets, name);
        return name.c_str();
    }
};

TEST_F(PresetNames, ANumberMakesThemUnique) {
    // A number at the end is counted up, and 09 loses its zero on the way to 10. A name of digits
    // alone counts as text, as does a number that an int can't hold or can't raise, so 2147483647
    // gets a new 1 behind it.
    const struct {
        const char *proposed, *next;
    } cases[] = {{"Take", "Take 1"},
                 {"Take 1", "Take 2"},
                 {"Take9", "Take10"},
                 {"Take 09", "Take 10"},
                 {"2024", "2024 1"},
                 {"Take 2147483646", "Take 2147483647"},
                 {"Take 2147483647", "Take 2147483647 1"},
                 {"Take 99999999999", "Take 99999999999 1"}};
    for (const auto& [proposed, next] : cases) EXPECT_EQ(Next(proposed, {proposed}), next);
    EXPECT_EQ(Next("Take", {"take"}), "Take");
    // The first gap is taken: 1 is in use, 2 is free, and 3 doesn't matter.
    EXPECT_EQ(Next("Take", {"Take", "Take 1", "Take 3"}), "Take 2");
    EXPECT_EQ(Next("", {}), "Untitled Preset");
    EXPECT_EQ(Next("", {"Untitled Preset"}), "Untitled Preset 1");
}

TEST_F(PresetNames, LongNamesMakeRoomForTheNumber) {
    // The second name has 124 + 2 + 1 = 127 bytes. Cutting two for the number would split the
    // two-byte letter, so all of it goes and 124 remain.
    const std::string full(127, 'x'), wide = std::string(124, 'x') + "\xc3\xa9y";
    EXPECT_EQ(Next(full, {full}), full.substr(2) + " 1");
    EXPECT_EQ(Next(full, {full, full.substr(2) + " 1"}), full.substr(2) + " 2");
    EXPECT_EQ(Next(wide, {wide}), wide.substr(0, 124) + " 1");
    // From 9 to 10 the number grows by one digit, so one x more is given up and the length stays
    // 127.
    const std::string nine = full.substr(1) + "9";
    EXPECT_EQ(Next(nine, {nine}), full.substr(2) + "10");
}

TEST_F(PresetNames, FilesToo) {
    const auto next = [&](const std::string& name) {
        FM::KCStPath path;
        CPresetsManager::CreateNextUniquePath(KCFixedString<255>(name.c_str()), folder.Path(), path);
        return std::string(path.GetLeaf().c_str());
    };
    const std::string longest = std::string(251, 'x') + ".xps";
    for (const char* name : {"Strings.xps", "Strings 1.xps", "Lead v1.2.xps", "bare", longest.c_str()})
        folder.Write(name, "");
    EXPECT_EQ(next("Pads.xps"), "Pads.xps");
    EXPECT_EQ(next("Strings.xps"), "Strings 2.xps");
    EXPECT_EQ(next("Lead v1.2.xps"), "Lead v1.3.xps");
    EXPECT_EQ(next("bare"), "bare 1");
    // 249 letters and the six characters of the number and extension make 255 again.
    EXPECT_EQ(next(longest), longest.substr(2, 249) + " 1.xps");
}

TEST_F(PresetNames, NoNameLeadsToAnotherFolder) {
    const std::string longName(300, 'x');
    // Slashes and backslashes become underscores, which keeps the path in its folder, and 300
    // letters are cut to 251 to leave room for the extension.
    for (const auto& [name, leaf] : {std::pair<std::string, std::string>{"Lead v1.2", "Lead v1.2.xps"},
                                     {"../A\\B/C", ".._A_B_C.xps"},
                                     {"..", "...xps"},
                                     {"C:x", "C:x.xps"},
                                     {longName, longName.substr(0, 251) + ".xps"}}) {
        const FM::KCStPath path = CPresetsManager::MakePresetFilePath(folder.Path(), name);
        EXPECT_EQ(path.GetLeaf().view(), leaf);
        EXPECT_TRUE(path.GetParent() == folder.Path()) << name;
    }
}

} // namespace
