#include "PluginView/Dialogs.h"

#include "Core/Errors.h"
#include "Files/Path.h"
#include "Platform/dialogs.h"
#include "Platform/drawing.h"
#include "PluginView/PluginView.h"
#include "Resources/ResourceManager.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

using namespace PluginViewManager;
namespace keys = platform::keys;

namespace {

struct Module {
    Module() {
        RM::Init(0, "DialogsTest");
        EXPECT_EQ(RM::OpenResContainer(FM::KCStPath(KELVO_TEST_MODULES "/dialogs.dll"), 0, container, 0), 0);
    }
    ~Module() { RM::CloseResContainer(container); }

    KTResContainerType* container = nullptr;
};

std::string Title(platform::window* dialog, int id) { return platform::title(platform::item(dialog, id)); }

} // namespace

TEST(Dialogs, AskForANameOfAllowedCharacters) {
    const Module module;
    scripted_user script;
    TestView view;
    KCGetUserTextCreateOpts options;
    options.view = view.view;
    options.title = "Save As";
    options.message = "Name";
    options.text = "ab";
    options.allowedCharacters = "abc\xC3\xA4";
    options.maxLength = 6;
    options.withCancel = true;
    script
        .run("looking",
             [&](platform::window* dialog) {
                 EXPECT_EQ(platform::title(dialog), "Save As");
                 EXPECT_EQ(Title(dialog, 1020), "Name");
                 const platform::rect host = platform::bounds(view.host), own = platform::bounds(dialog);
                 EXPECT_EQ(own.top, host.height() / 4);
                 EXPECT_EQ(own.left, host.width() / 2 - own.width() / 2);
             })
        .press(keys::left)
        .type("cx\xC3\xA4\xC3\xA5") // the caret stays where it was when a letter is refused
        .press(keys::enter);
    EXPECT_EQ(ActivateWindowDialog(module.container, options), 0);
    EXPECT_STREQ(options.text.c_str(), "c\xC3\xA4"
                                       "ab");
    EXPECT_EQ(platform::focus(), view.window);

    options.selectTextOnActivate = true;
    script.type("abcabca").press(keys::enter);
    EXPECT_EQ(ActivateWindowDialog(module.container, options), 0);
    EXPECT_STREQ(options.text.c_str(), "abcabc") << "longer than that it can't be";

    script.type("b").press(keys::escape);
    EXPECT_EQ(ActivateWindowDialog(module.container, options), eUserCanceled);
    EXPECT_STREQ(options.text.c_str(), "");
    EXPECT_EQ(ActivateWindowDialog(nullptr, options), eGenericErr);
}

TEST(Dialogs, ShowMessagesWithDetails) {
    scripted_user script;
    TestView view;
    TestWindow asleep;
    platform::enable(asleep, false);
    KCMessageBoxCreateOptions options;
    options.view = view.view;
    options.title = "Missing files";
    options.message = "Two files are missing.";
    options.okText = "Go on";
    options.cancelText = "Stop";
    const auto place = [](platform::window* dialog, int id) {
        const platform::rect r = platform::placement(platform::item(dialog, id));
        return platform::rect{r.left / 2, r.top / 2, r.right / 2, r.bottom / 2};
    };
    script
        .run("the plain box",
             [&](platform::window* dialog) {
                 EXPECT_EQ(platform::client(dialog), (platform::rect{0, 0, 400, 180}));
                 EXPECT_EQ(place(dialog, 1013), (platform::rect{120, 70, 190, 85}));
                 EXPECT_EQ(place(dialog, 1012), (platform::rect{45, 70, 115, 85}));
                 EXPECT_EQ(Title(dialog, 1013), "Go on");
                 EXPECT_FALSE(platform::is_enabled(view.host));
             })
        .press(keys::enter);
    EXPECT_EQ(DisplayMessageBox(options), 0);
    EXPECT_TRUE(platform::is_enabled(view.host));
    EXPECT_FALSE(platform::is_enabled(asleep)) << "it was disabled before";

    options.details = "/a.xps\r\n/b.xps";
    options.additionalText = "Search";
    options.topMost = true;
    script.run("the large box", [&](platform::window* dialog) {
        EXPECT_EQ(platform::client(dialog), (platform::rect{0, 0, 400, 340}));
        EXPECT_EQ(place(dialog, 1013).left, 20);
        EXPECT_EQ(place(dialog, 1012).left, 80);
        EXPECT_EQ(place(dialog, 1022), (platform::rect{130, 150, 180, 165}));
        EXPECT_EQ(Title(dialog, 1011), "/a.xps\r\n/b.xps");
        platform::click(platform::item(dialog, 1022));
    });
    EXPECT_EQ(DisplayMessageBox(options), kThirdButton);
    script.press(keys::escape);
    EXPECT_EQ(DisplayMessageBox(options), eUserCanceled);

    view.handle = [&](KEEventTypes type, KCEventData*) {
        if (type == eMouseClickOutsideWindow) view.Close();
        return false;
    };
    platform::set_focus(view.window);
    script.press(keys::enter);
    EXPECT_EQ(DisplayMessageBox(options), 0) << "also when the view closes as the box takes its focus";
    EXPECT_EQ(view.view, nullptr);
}

TEST(Dialogs, TellWhatThePluginIs) {
    Module module;
    scripted_user script;
    TestView view;
    KCAboutBoxInfo info(module.container);
    info.view = view.view;
    info.title = "About";
    info.imageId = 30;
    info.lines = {"Version 1", "", "Made here"};
    KCPluginViewCreateOptions unused;
    script.run("looking", [&](platform::window* dialog) {
        EXPECT_EQ(platform::bounds(dialog).width(), 300);
        EXPECT_EQ(platform::bounds(dialog).height(), 495);
        EXPECT_EQ(Title(dialog, 4), "Version 1\r\nMade here\r\n");
        ASSERT_NE(info.bitmap, nullptr);
        EXPECT_EQ(platform::property(dialog, "picture"), info.bitmap);
        EXPECT_EQ(info.bitmap->size, (platform::extent{3, 2}));
        platform::mouse(dialog, platform::mouse_kind::down, {1, 1}, platform::button::left);
    });
    EXPECT_EQ(ActivateAboutBox(info, unused), 0);
    platform::mouse(nullptr, platform::mouse_kind::up, {1, 1}, platform::button::left);
    platform::run_pending();
    EXPECT_EQ(info.bitmap, nullptr);
    EXPECT_EQ(platform::thread_dpi_mode(), platform::dpi_mode::per_monitor_2);
    info.imageId = 31;
    EXPECT_EQ(ActivateAboutBox(info, unused), eSomeThingNotInitailzed) << "there is no such picture";
}
