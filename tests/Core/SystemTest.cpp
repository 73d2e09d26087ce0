#include "Core/System.h"

#include "Platform/clock.h"
#include "Platform/input.h"
#include "Platform/process.h"
#include "Platform/settings.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>
#include <sstream>
#include <thread>

using namespace Utils;

namespace {

TEST(System, KnowsItsProcess) {
    KCFixedString<2047> path;
    FM::KCStPath application;
    GetCurrentProcessPath(path);
    EXPECT_EQ(GetPathToCurrentApplication(application), 0);
    EXPECT_EQ(path.c_str(), std::filesystem::canonical("/proc/self/exe"));
    EXPECT_EQ(application, FM::KCStPath(path.c_str()));
    EXPECT_EQ(GetCurrentProcessID(), getpid());
    EXPECT_TRUE(IsWindows() && IsVistaOrAbove() && !IsVista());
}

TEST(System, MainWindowIsVisibleAndOwnedByNone) {
    platform::window_options options;
    platform::register_class({"Main", nullptr});
    options.class_name = "Main";
    platform::window* main = platform::create_window(options);
    EXPECT_FALSE(FindMainWindow(getpid()));
    platform::show(main, true);
    options.parent = main;
    options.style = platform::style::visible;
    platform::create_window(options); // owned, above it
    EXPECT_EQ(FindMainWindow(getpid()), main);
    EXPECT_FALSE(FindMainWindow(1));
    platform::destroy_window(main);
}

TEST(System, Screens) {
    std::vector<platform::screen> before = platform::screens();
    platform::set_screens({{{0, 0, 800, 600}, 96}, {{800, -100, 1824, 668}, 96}});
    KURect<short> primary;
    std::vector<KURect<short>> all(1);
    GetScreenRectInPixels(primary);
    GetAllScreensRectsInPixels(all);
    EXPECT_EQ(primary, KURect<short>(0, 0, 600, 800));
    ASSERT_EQ(all.size(), 3u);
    EXPECT_EQ(all[2], KURect<short>(-100, 800, 668, 1824));
    platform::set_screens(before);
}

TEST(System, Modules) {
    KTNativeDLLRefType* module = nullptr;
    FM::KCStPath path;
    ASSERT_EQ(GetNativeDLLRefOfFunction(reinterpret_cast<int64_t>(&KTErrName), module), 0);
    EXPECT_EQ(GetPathToOpenDLL(module, path), 0);
    EXPECT_EQ(path.GetLeaf(), "libKelvoLib.so.13.1.0.186");
    EXPECT_GE(GetDLLRetainCount(module), 1);
    EXPECT_EQ(GetDLLRetainCount(nullptr), -2);
    int here = 0;
    EXPECT_EQ(GetNativeDLLRefOfFunction(reinterpret_cast<int64_t>(&here), module), eDLLNotFound);
    EXPECT_FALSE(module);
}

TEST(System, VersionTexts) {
    TempFolder folder;
    folder.Write("P.bundle/Contents/Win64/P.dll", "");
    std::filesystem::copy(KELVO_TEST_MODULES "/probe.dll", folder / "P.bundle/Contents/Win64/P.dll",
                          std::filesystem::copy_options::overwrite_existing);
    KCFixedString<63> text;
    EXPECT_EQ(GetVersionString(folder.Path("P.bundle"), text, false), 0);
    EXPECT_EQ(text, "1.2.0.7 beta \"3\"");
    EXPECT_EQ(GetVersionString(folder.Path("P.bundle/Contents/Win64/P.dll"), text, true), 0);
    EXPECT_EQ(text, "1.2.0.7");
    EXPECT_EQ(GetVersionString(FM::KCStPath(KELVO_TEST_MODULES "/cursors.dll"), text, false),
              eMemNullPointer);
    EXPECT_EQ(GetVersionString(folder.Path("none"), text, false), eMemNullPointer);
    EXPECT_EQ(text, "1.2.0.7");
    EXPECT_EQ(GetVersionString(FM::KCStPath(KELVO_TEST_MODULES "/needy.dll"), text, false),
              -1); // no private build
    EXPECT_EQ(text, "3.1");
}

std::string s_Opened;

TEST(System, TheDesktopOpensFilesAndAddresses) {
    auto before = platform::set_desktop_opener([](const char* target, bool select) {
        s_Opened = (select ? "select " : "open ") + std::string(target);
        return true;
    });
    EXPECT_EQ(OpenFolderAndSelectFile(FM::KCStPath("/x/a,b c.xps")), 0);
    EXPECT_EQ(s_Opened, "select /x/a,b c.xps");
    EXPECT_EQ(OpenURL("https://kelvo.example/a b"), 0);
    EXPECT_EQ(s_Opened, "open https://kelvo.example/a b");
    EXPECT_NE(OpenURL("--version"), 0);
    EXPECT_EQ(OpenFolderAndSelectFile(FM::KCStPath()), -1);
    platform::set_desktop_opener(before);
}

int64_t s_Now;

TEST(System, Counters) {
    platform::set_clock([] { return s_Now; });
    constexpr int64_t k_Millisecond = 1000000;
    s_Now = 33 * k_Millisecond;
    EXPECT_EQ(GetTickCount(), 1);
    EXPECT_DOUBLE_EQ(GetTickExact(), 1.98);
    s_Now = ((int64_t{1} << 32) + 34) * k_Millisecond; // 49 days later
    EXPECT_EQ(GetTickCount(), 2);
    platform::set_clock(nullptr);
}

TEST(System, Texts) {
    KCFixedString<63> now("old");
    EXPECT_EQ(GetCurrentDateAndTimeString(now), 0);
    EXPECT_EQ(now.size(), 24u);
    std::stringstream report;
    ReportProcessMemory(report);
    double physical = 0;
    EXPECT_EQ(sscanf(report.str().c_str(), "free memory: physical: %lf MB; paging file: ", &physical), 1);
    EXPECT_GT(physical, 0);
    int64_t one = 0, other = 0;
    GetHashFromString("one", one);
    GetHashFromString("other", other);
    EXPECT_NE(one, other);
}

/// A view in a window, and the touch keyboard's window, on a screen of 1000 pixels' height.
struct KeyboardViewer : testing::Test {
    TempFolder folder;
    ScopedEnvironment root{"KELVO_PLATFORM_ROOT", folder.Text().c_str()};
    std::vector<platform::screen> screens = platform::screens();
    platform::window *top, *view, *keyboard;
    KSKeyboardViewerParams params;

    void SetUp() override {
        platform::set_screens({{{0, 0, 1600, 1000}, 96}});
        for (const char* name : {"Top", "IPTip_Main_Window", "OSKMainClass"})
            platform::register_class({name, nullptr});
        top = Create("Top", {100, 500, 500, 900});
        platform::window_options options;
        options.class_name = "Top";
        options.style = platform::style::child | platform::style::visible;
        options.bounds = {0, 0, 400, 300};
        options.parent = top;
        view = platform::create_window(options);
        keyboard = Create("IPTip_Main_Window", {0, 700, 1600, 1000});
        params.enabled = params.show = true;
        params.window = view;
        SetPane({0, 700, 1600, 1000});
    }
    void TearDown() override {
        platform::set_input_pane(nullptr);
        platform::destroy_window(top);
        if (platform::is_window(keyboard)) platform::destroy_window(keyboard);
        platform::set_screens(screens);
    }
    static platform::window* Create(const char* name, platform::rect bounds) {
        platform::window_options options;
        options.class_name = name;
        options.bounds = bounds;
        options.style = platform::style::popup | platform::style::visible;
        return platform::create_window(options);
    }
    static void SetPane(platform::rect pane) { platform::set_input_pane(&pane); }
};

TEST_F(KeyboardViewer, TheViewMovesOutOfTheWayAndBack) {
    EXPECT_EQ(RunKeyboardViewer(params), 0);
    EXPECT_EQ(platform::bounds(top), (platform::rect{100, 400, 500, 800}));
    EXPECT_EQ(platform::bounds(view).bottom, 700);
    platform::run_pending(150);
    EXPECT_EQ(platform::bounds(top).top, 400);
    EXPECT_EQ(RunKeyboardViewer(params), 0); // once more: it still knows where it was
    SetPane({});
    platform::run_pending(250);
    EXPECT_EQ(platform::bounds(top).top, 500);

    SetPane({0, 700, 1600, 1000});
    RunKeyboardViewer(params);
    params.show = false;
    EXPECT_EQ(RunKeyboardViewer(params), 0);
    EXPECT_EQ(platform::bounds(top).top, 500);
    platform::run_pending();
    EXPECT_FALSE(platform::is_window(keyboard)); // it was asked to close
}

TEST_F(KeyboardViewer, AViewAboveThePaneStays) {
    platform::place(top, {100, 0, 500, 400});
    EXPECT_EQ(RunKeyboardViewer(params), 0);
    EXPECT_EQ(platform::bounds(top).top, 0);
    params.enabled = false;
    platform::place(top, {100, 500, 500, 900});
    EXPECT_EQ(RunKeyboardViewer(params), 0);
    EXPECT_EQ(platform::bounds(top).top, 500);
}

TEST_F(KeyboardViewer, WaitsEndAfterASecond) {
    static int64_t s_Now = 0; // each look at the clock takes a tenth of a second
    platform::set_clock([] { return s_Now += 100'000'000; });
    SetPane({});
    EXPECT_EQ(RunKeyboardViewer(params), eMemNullPointer); // the pane never comes
    platform::set_input_pane(nullptr);
    EXPECT_EQ(RunKeyboardViewer(params), eAppReturnedError);
    platform::destroy_window(keyboard);
    EXPECT_EQ(RunKeyboardViewer(params), eMemNullPointer);
    platform::set_clock(nullptr);
}

TEST_F(KeyboardViewer, TheKeyboardProgramIsStartedAndEnded) {
    std::filesystem::copy("/bin/sleep", folder / "a osk");
    const char* key = "SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\Accessibility\\ATs\\osk";
    ScopedEnvironment place("PROBE_FOLDER", folder.Text().c_str());
    platform::write_setting(platform::setting_root::machine, platform::setting_view::common, key, "StartExe",
                            "%PROBE_FOLDER%/a osk", platform::setting_kind::expandable);
    platform::window* osk = Create("OSKMainClass", {0, 0, 10, 10});
    params.classicKeyboard = true;
    params.hasPosition = params.hasSize = true;
    params.position = {20, 30};
    params.size = GetKeyboardViewerBaseSize();
    EXPECT_EQ(RunKeyboardViewer(params), 0);
    EXPECT_EQ(platform::bounds(osk), (platform::rect{20, 30, 720, 330}));
    platform::destroy_window(osk);

    ASSERT_TRUE(platform::start({"\"" + folder / "a osk" + "\" 20", "", {}}));
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    params.show = false;
    EXPECT_EQ(RunKeyboardViewer(params), 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(platform::end_programs("a osk"), 0); // it has gone already
}

} // namespace
