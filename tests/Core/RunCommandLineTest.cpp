#include "Core/RunCommandLine.h"

#include "Core/Errors.h"
#include "support/TempFolder.h"

#include <chrono>
#include <gtest/gtest.h>

using namespace Utils;

namespace {

struct Program {
    explicit Program(const std::string& lines) {
        const std::string path = folder / "the program";
        folder.Write("the program", "#!/bin/sh\n" + lines + "\n");
        std::filesystem::permissions(path, std::filesystem::perms::owner_all);
        options.programPath = path.c_str();
        options.waitForOutput = true;
        options.timeout = 10000;
    }
    std::string Output() const {
        std::string text;
        run.GetOutput(text);
        return text;
    }

    TempFolder folder;
    KCProcessCreateOptions options;
    KCRunCommandLine run;
};

} // namespace

TEST(RunCommandLine, BringsArgumentsAndOutput) {
    Program program(R"(printf '%s|' "$#" "$1" "$PATH" "$PWD"; echo error >&2; exit 7)");
    program.options.arguments = "\"one argument\" two";
    program.options.workingDirectory = "/usr";
    program.options.pathValue = "/elsewhere:/bin";
    program.options.usePathValue = true;
    const std::string path = getenv("PATH");
    EXPECT_EQ(program.run.GetReturnValue(), -1);
    EXPECT_EQ(program.run.RunWithOptions(program.options), 0);
    EXPECT_EQ(program.run.GetReturnValue(), 7);
    EXPECT_EQ(program.Output(), "2|one argument|/elsewhere:/bin|/usr|error\n");
    EXPECT_EQ(getenv("PATH"), path);
}

TEST(RunCommandLine, CutsNothingThatChangesTheCommand) {
    Program program("printf '%s' \"$1\"");
    const std::string long_argument(1500, 'x');
    program.options.arguments = long_argument.c_str();
    EXPECT_EQ(program.run.RunWithOptions(program.options), 0);
    EXPECT_EQ(program.Output(), long_argument);
}

TEST(RunCommandLine, TakesMoreThanAPipeHolds) {
    Program program("head -c 300000 /dev/zero | tr '\\0' y");
    EXPECT_EQ(program.run.RunWithOptions(program.options), 0);
    EXPECT_EQ(program.Output(), std::string(100000, 'y'));
}

TEST(RunCommandLine, TellsWhatWentWrong) {
    Program program("echo early; sleep 5");
    program.options.timeout = 50;
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(program.run.RunWithOptions(program.options), eTimeOut);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
    EXPECT_EQ(program.run.GetReturnValue(), -1);
    EXPECT_EQ(program.Output(), "");

    program.options.programPath = (program.folder / "missing").c_str();
    EXPECT_EQ(program.run.RunWithOptions(program.options), eFMFileNotFound);
    program.options.waitForOutput = false;
    EXPECT_EQ(program.run.RunWithOptions(program.options), eFMFileNotFound);
    program.options.programPath = "/bin/true";
    EXPECT_EQ(program.run.RunWithOptions(program.options), 0);
}
