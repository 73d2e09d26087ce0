#include "Files/Dialogs.h"

#include "Platform/settings.h"
#include "support/ScopedEnvironment.h"
#include "support/ScriptedUser.h"
#include "support/TempFolder.h"
#include "support/TestWindow.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

TEST(Dialogs, OfferFileTypes) {
    scripted_user script;
    FM::KCDialogCreationOptions options;
    options.m_FileTypes = {{"Wave files", "wav", {}, {}}, {"IR files", "kir", {}, {}}};
    options.m_Title = "Save";
    options.m_StartFolder = FM::KCStPath("/tmp");
    FM::KCDialogReply reply;

    // The first name has no extension and gets that of the first type. "two.KIR" already has a
    // listed one, whatever its case. The ".2" of "v1.2" isn't a listed type, so it is part of the
    // name and ".wav" is added behind it.
    script.choose_file("/tmp/one").choose_file("/tmp/two.KIR").choose_file("/tmp/v1.2").cancel_file();
    EXPECT_EQ(FM::SaveAsDialog(options, reply), 0);
    EXPECT_TRUE(reply.m_Chosen);
    EXPECT_STREQ(reply.m_Path.GetPathString().c_str(), "/tmp/one.wav");
    EXPECT_THAT(script.files[0].types,
                ElementsAre(Pair("Wave files (*.wav)", "*.wav"), Pair("IR files (*.kir)", "*.kir")));
    EXPECT_EQ(script.files[0].folder, "/tmp");
    FM::SaveAsDialog(options, reply);
    EXPECT_STREQ(reply.m_Path.GetLeaf().c_str(), "two.KIR");
    FM::SaveAsDialog(options, reply);
    EXPECT_STREQ(reply.m_Path.GetLeaf().c_str(), "v1.2.wav");
    EXPECT_EQ(FM::SaveAsDialog(options, reply), 0);
    EXPECT_FALSE(reply.m_Chosen);

    script.choose_file("/tmp/a.kir").choose_file("/tmp").choose_file("not absolute");
    // One entry for all types takes the name of the first type and joins the patterns.
    options.m_Flags = FM::eDialogUseFileTypes | FM::eDialogOneEntryForAllTypes;
    EXPECT_EQ(FM::SelectFileSystemObjectDialog(options, reply), 0);
    EXPECT_THAT(script.files.back().types, ElementsAre(Pair("Wave files", "*.wav;*.kir")));
    // Choosing a folder wins over the file types, which are then not passed on although their flag
    // is still set.
    options.m_Flags |= FM::eDialogChooseFolder;
    EXPECT_EQ(FM::SelectFileSystemObjectDialog(options, reply), 0);
    EXPECT_EQ(script.files.back().kind, platform::file_request::kind::folder);
    EXPECT_TRUE(script.files.back().types.empty());
    EXPECT_EQ(FM::SelectFileSystemObjectDialog(options, reply), eFMIncompletePath);
    EXPECT_FALSE(reply.m_Chosen);
}

TEST(Dialogs, AreModalForAllWindows) {
    struct : platform::user {
        platform::answer file(const platform::file_request&, std::string&) override {
            // This runs while the dialog is up and adds one for each top window that can still be
            // used. The sum carries on over the calls.
            for (platform::window* w : platform::top_windows()) reachable += platform::is_enabled(w);
            return result;
        }
        platform::answer result = platform::answer::cancel;
        int reachable = 0;
    } user;
    TestWindow host, other;
    platform::user* before = platform::set_user(&user);
    FM::KCDialogCreationOptions options;
    options.m_ParentWindow = host.window;
    FM::KCDialogReply reply;
    EXPECT_EQ(FM::SelectFileSystemObjectDialog(options, reply), 0);
    EXPECT_EQ(user.reachable, 0);
    EXPECT_EQ(platform::focus(), other.window);
    EXPECT_TRUE(platform::is_enabled(other));
    EXPECT_EQ(FM::SelectFileSystemObjectDialogTree(options, reply), 0) << "nothing is asked";
    // Without the folder flag the tree dialog returned before asking, so the sum was still 0. Now
    // it asks and disables just the parent, which leaves one window enabled and makes the sum 1.
    // The focus then goes to the parent.
    options.m_Flags = FM::eDialogChooseFolder;
    EXPECT_EQ(FM::SelectFileSystemObjectDialogTree(options, reply), 0);
    EXPECT_EQ(user.reachable, 1) << "the other window stays enabled";
    EXPECT_EQ(platform::focus(), host.window);
    user.result = platform::answer::failed;
    EXPECT_LT(FM::SelectFileSystemObjectDialog(options, reply), 0);
    int gone = 0;
    // The address of an int stands for a window that no longer exists; it must give an error.
    options.m_ParentWindow = &gone;
    EXPECT_LT(FM::SelectFileSystemObjectDialog(options, reply), 0);
    platform::set_user(before);
}

TEST(Dialogs, BrowseForImpulseResponses) {
    scripted_user script;
    script.choose_file("/tmp/hall.wav").cancel_file();
    FM::KCStPath result;
    EXPECT_EQ(CustomBrowseIRFile(KCFixedString<3>(), {}, result, nullptr), 0);
    EXPECT_STREQ(result.GetLeaf().c_str(), "hall.wav");
    EXPECT_EQ(script.files[0].title, "Select Impulse Response");
    // Unlike the dialogs above, this call reports cancelling as an error code, and the path chosen
    // before stays. An empty title, as in the first call, is replaced by a default one.
    EXPECT_EQ(CustomBrowseIRFile(KCFixedString<31>("Pick"), {}, result, nullptr), eUserCanceled);
    EXPECT_EQ(script.files[1].title, "Pick");
    EXPECT_STREQ(result.GetLeaf().c_str(), "hall.wav");
}

TEST(Dialogs, FindRecordedFolders) {
    using platform::setting_view;
    const TempFolder root;
    // The settings are read and written below this temporary folder, not in those of the machine.
    const ScopedEnvironment environment("KELVO_PLATFORM_ROOT", root.Text().c_str());
    auto record = [](setting_view view, const char* name, std::string value,
                     platform::setting_kind kind = platform::setting_kind::text) {
        ASSERT_TRUE(platform::write_setting(platform::setting_root::machine, view, "SOFTWARE\\Kelvo", name,
                                            value, kind));
    };
    record(setting_view::bits_64, "LocationV13", "/opt/kelvo/13");
    record(setting_view::common, "LocationOVStudioModules", "/opt/ov");
    record(setting_view::bits_64, "LocationV9", "/a");
    record(setting_view::common, "LocationV10", "relative/folder");
    record(setting_view::common, "LocationV11", "/opt/%HOME%", platform::setting_kind::expandable);
    // The slash and 259 letters make a path of 260 characters, which is refused.
    record(setting_view::common, "LocationV12", "/" + std::string(259, 'x'));

    const struct {
        const char* indicator;
        int code;
        const char* folder;
    } cases[] = {
        {"V13PluginFolder", 0, "/opt/kelvo/13"},
        {"OVStudioModulesFolder", 0, "/opt/ov"},
        {"OVStudio2ModulesFolder", 0, "/opt/ov"},
        {"V9PluginFolder", eMemNullPointer, nullptr},
        {"V10PluginFolder", eFMIncompletePath, nullptr},
        {"V11PluginFolder", eGenericErr, nullptr},
        {"V12PluginFolder", eGenericErr, nullptr},
        {"MainPluginFolder", eGenericErr, nullptr},
        {"v13pluginfolder", eSomeThingNotInitailzed, nullptr},
    };
    // A failed lookup must leave the path as it was, hence the "/kept" it starts with. A name is
    // valid if it is known, even when no usable folder is recorded for it: "MainPluginFolder" is
    // valid but fails. Case matters, so "v13pluginfolder" is unknown.
    for (const auto& c : cases) {
        FM::KCStPath path("/kept");
        EXPECT_EQ(FM::GetPathFromIndicator(c.indicator, path), c.code) << c.indicator;
        EXPECT_STREQ(path.GetPathString().c_str(), c.folder ? c.folder : "/kept") << c.indicator;
        EXPECT_EQ(FM::IsValidIndicator(c.indicator), c.code != eSomeThingNotInitailzed);
    }
}
