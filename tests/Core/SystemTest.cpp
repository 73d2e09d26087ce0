#include "Core/System.h"

#include "Platform/clock.h"
#include "Platform/process.h"
#include "Platform/windows.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>
#include <sstream>
#include <sys/stat.h>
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

TEST(System, ShowsAKeyboard) {
    // A stand-in tells how it was started, and that it ends.
    const TempFolder folder;
    const std::string news = folder / "news";
    ASSERT_EQ(mkfifo(news.c_str(), 0600), 0);
    folder.Write("onboard", "#!/bin/sh\ntrap 'echo end >" + news +
                                "; exit' TERM\necho $GSETTINGS_BACKEND $* >" + news +
                                "\nwhile sleep 0.01; do :; done");
    std::filesystem::permissions(folder / "onboard", std::filesystem::perms::owner_all);
    const ScopedEnvironment path("PATH", (folder.Text() + ":/usr/bin:/bin").c_str());
    const auto next = [&] { return folder.Read("news"); };

    KSKeyboardViewerParams params{true, {-20, 30}, true, GetKeyboardViewerBaseSize(), true};
    EXPECT_EQ(RunKeyboardViewer(params), 0);
    params.enabled = true;
    EXPECT_EQ(RunKeyboardViewer(params), 0);
    EXPECT_EQ(next(), "memory --allow-multiple-instances -x -20 -y 30 -s 700x300\n");
    params.show = false;
    EXPECT_EQ(RunKeyboardViewer(params), 0);
    EXPECT_EQ(next(), "end\n");

    std::thread([&] {
        params.show = true;
        RunKeyboardViewer(params);
        next();
    }).join();
    EXPECT_EQ(next(), "end\n") << "with the thread that had the text box";

    const ScopedEnvironment none("PATH", folder.Text().c_str());
    std::filesystem::remove(folder / "onboard");
    EXPECT_EQ(RunKeyboardViewer(params), eMemNullPointer);
}

} // namespace
