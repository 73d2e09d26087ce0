#include "Platform/process.h"

#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>

using namespace platform;

namespace {

struct Process : testing::Test {
    TempFolder folder;

    /// Writes a shell script; returns its path.
    std::string Script(const std::string& name, const std::string& text) {
        folder.Write(name, "#!/bin/sh\n" + text + "\n");
        std::filesystem::permissions(folder / name, std::filesystem::perms::owner_all);
        return folder / name;
    }
    /// What the command line printed.
    static std::string Output(const start_options& options, unsigned ms = 10000) {
        outcome result;
        return run(options, ms, result) ? result.output : "failed " + std::to_string(last_error());
    }
};

TEST_F(Process, ArgumentsArriveWhole) {
    std::string program = "\"" + Script("a tool", "printf '<%s>' \"$@\"") + "\"";
    std::string large(200000, 'x');
    struct {
        std::string arguments, seen;
    } const cases[] = {
        {"", "<>"},
        {" one  \"two words\"\tthree", "<one><two words><three>"},
        {" \"\" a\"b c\"d", "<><ab cd>"},
        {R"( \"a\" "b\\" c\\d \\"e f")", R"(<"a"><b\><c\\d><\e f>)"},
        {R"( "say ""it""" $HOME;`id` 'x y')", R"(<say "it"><$HOME;`id`><'x><y'>)"},
        {R"( "C:\a b\" c")", R"(<C:\a b" c>)"},
        {" " + large.substr(0, 100000), "<" + large.substr(0, 100000) + ">"},
    };
    for (const auto& [arguments, seen] : cases) EXPECT_EQ(Output({program + arguments, "", {}}), seen);
}

TEST_F(Process, FolderAndPathAreTheProgramsOwn) {
    Script("tool", "pwd; echo \"$PATH\"");
    std::string before = getenv("PATH");
    std::string own = folder.Text() + ":/usr/bin:/bin";
    EXPECT_EQ(Output({"tool", "/usr", own}), "/usr\n" + own + "\n");
    EXPECT_EQ(getenv("PATH"), before);
    EXPECT_EQ(Output({"tool", "", {}}), "failed 2");
    EXPECT_EQ(Output({"", "", {}}), "failed 2");
    EXPECT_EQ(Output({"/usr", "", {}}), "failed 5");
    EXPECT_FALSE(start({folder / "none", "", {}}));
}

TEST_F(Process, MoreOutputThanAPipeHolds) {
    std::string program = Script("tool", "head -c 300000 /dev/zero; echo more >&2; exit 7");
    outcome result;
    ASSERT_TRUE(run({program, "", {}}, 20000, result));
    EXPECT_EQ(result.output.size(), 300005u);
    EXPECT_EQ(result.code, 7);
    ASSERT_TRUE(run({program, "", {}}, no_timeout, result, 1000));
    EXPECT_EQ(result.output.size(), 1000u);
}

TEST_F(Process, TheEndOfTheProgramIsEnough) {
    // What it leaves behind still holds its output.
    EXPECT_EQ(Output({Script("tool", "echo x; sleep 3 &"), "", {}}, 2500), "x\n");
    // Or even writes for ever.
    EXPECT_TRUE(Output({Script("flood", "(sleep 0.1; timeout 2 yes) &"), "", {}}, 1500).find("failed") ==
                std::string::npos);
    outcome result{5, "old"};
    EXPECT_FALSE(run({"sleep 1", "", {}}, 50, result));
    EXPECT_EQ(last_error(), error_timeout);
    EXPECT_EQ(result.output, "old");
}

TEST_F(Process, ForgottenProgramsLeaveNoTrace) {
    for (int i = 0; i < 5; ++i) EXPECT_TRUE(start({"true", "", {}}));
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    EXPECT_TRUE(start({"sleep 0", "", {}})); // reaps what has ended
    int status, left = 0;
    while (waitpid(-1, &status, WNOHANG) > 0) ++left;
    EXPECT_LE(left, 1);
}

std::string s_Opened;

TEST_F(Process, TheDesktopGetsOneWholeArgument) {
    auto record = [](const char* target, bool select) {
        s_Opened = (select ? "select " : "open ") + std::string(target);
        return true;
    };
    desktop_opener before = set_desktop_opener(record);
    EXPECT_TRUE(open_with_desktop("https://a.example/?b=c d&e"));
    EXPECT_EQ(s_Opened, "open https://a.example/?b=c d&e");
    EXPECT_TRUE(show_in_folder("/x/a,b c.xps"));
    EXPECT_EQ(s_Opened, "select /x/a,b c.xps");
    EXPECT_FALSE(open_with_desktop("--help") || open_with_desktop("") || show_in_folder(nullptr));
    set_desktop_opener([](const char*, bool) { return false; });
    EXPECT_FALSE(open_with_desktop("x"));
    EXPECT_NE(last_error(), 0u);
    set_desktop_opener(before);
}

TEST_F(Process, WithoutAViewerADocumentIsNotOpened) {
    const ScopedEnvironment path("PATH", (folder.Text() + ":/usr/bin:/bin").c_str());
    Script("gio", "exit 2");
    Script("xdg-open", "exit 3");
    EXPECT_FALSE(open_with_desktop("/a.pdf"));
    EXPECT_EQ(last_error(), error_general);
    Script("xdg-open", "sleep 2");
    EXPECT_TRUE(open_with_desktop("/a.pdf")) << "it is the viewer";
    Script("gio", "[ \"$*\" = 'open /a b.pdf' ]");
    Script("xdg-open", "exit 3");
    EXPECT_TRUE(open_with_desktop("/a b.pdf"));
}

TEST(Memory, Figures) {
    memory_figures figures = memory();
    EXPECT_GT(figures.physical_free, 0u);
    EXPECT_LT(figures.physical_free, figures.physical_total);
    EXPECT_GE(figures.paging_total, figures.physical_total);
    EXPECT_LT(figures.address_free, figures.address_total);
}

TEST(Memory, SharedUnderOneName) {
    void *first = nullptr, *second = nullptr, *third = nullptr;
    const char* name = "../Kelvo%test/\\1";
    auto* a = static_cast<char*>(map_shared(name, 16, first));
    auto* b = static_cast<char*>(map_shared(name, 4096, second)); // within its page
    ASSERT_TRUE(a && b);
    a[5] = 'x';
    EXPECT_EQ(b[5], 'x');
    EXPECT_FALSE(map_shared(name, 1 << 20, third));
    EXPECT_FALSE(third);
    unmap_shared(first);
    unmap_shared(first); // null by now
    EXPECT_EQ(b[5], 'x');
    unmap_shared(second);
    a = static_cast<char*>(map_shared(name, 1 << 20, first));
    ASSERT_TRUE(a);
    EXPECT_EQ(a[5], 0);
    unmap_shared(first);
    EXPECT_FALSE(map_shared(name, 0, first));
    EXPECT_FALSE(map_shared(name, SIZE_MAX, first));
}

TEST(Memory, SharedWhileOthersComeAndGo) {
    std::vector<std::thread> users;
    for (int i = 0; i < 4; ++i)
        users.emplace_back([] {
            for (int round = 0; round < 300; ++round) {
                void* handle;
                auto* block = static_cast<int*>(map_shared("Kelvo-busy", 8192, handle));
                ASSERT_TRUE(block) << last_error();
                __atomic_fetch_add(&block[2000], 1, __ATOMIC_SEQ_CST);
                EXPECT_GE(__atomic_fetch_sub(&block[2000], 1, __ATOMIC_SEQ_CST), 1);
                unmap_shared(handle);
            }
        });
    for (std::thread& user : users) user.join();
}

} // namespace
