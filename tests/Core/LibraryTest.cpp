#include "Core/Library.h"

#include "Core/System.h"
#include "Platform/modules.h"
#include "Platform/windows.h"
#include "Resources/ResourceManager.h"
#include "support/ScopedEnvironment.h"

#include <cstdlib>
#include <gmock/gmock.h>
#include <stdexcept>

using namespace std::string_literals;

namespace {

TEST(Library, IsUpAsSoonAsItIsLoaded) {
    EXPECT_EQ(Utils::GetInitFlags(), 0x3D20u);
    EXPECT_STREQ(RM::GetResourceManagerObjectCurrentOwnerName(), "KelvoLib");
    EXPECT_TRUE(platform::class_exists("libKelvoLib.so.13.1.0.186 Kelvo Native Window Class"));
    EXPECT_TRUE(platform::class_exists("libKelvoLib.so.13.1.0.186 Kelvo OpenGL Window Class"));
}

TEST(Library, GoesWhenItIsUnloadedAndStaysWhileTheProcessEnds) {
    const ScopedEnvironment data("XDG_DATA_DIRS", KELVO_TEST_DATA);
    for (const std::string& module :
         {platform::module_path(LibraryInstance()), KELVO_TEST_MODULES "/plugin.dll"s}) {
        const std::string command = KELVO_LOAD_AND_UNLOAD " '" + module + "'";
        EXPECT_EQ(std::system(command.c_str()), 0) << module;
    }
}

TEST(Library, PluginsOfAnotherVersionGetTheirOwn) {
    platform::module* old = platform::load_module(KELVO_TEST_MODULES "/old.dll");
    ASSERT_TRUE(old);
    const auto oldInstance = reinterpret_cast<void* (*)()>(platform::symbol(old, "OldInstance"));
    EXPECT_TRUE(LibraryInstance());
    EXPECT_FALSE(oldInstance());
    platform::unload_module(old);
}

std::vector<std::string> g_Calls;

constexpr KSLibraryService kServices[] = {
    {1, [](HINSTANCE, uint64_t, const char*) { return g_Calls.push_back("init 1"), -1; },
     [] { return g_Calls.push_back("dispose 1"), 0; }},
    {2, [](HINSTANCE, uint64_t, const char*) -> int { throw std::runtime_error("no memory"); },
     [] { return g_Calls.push_back("dispose 2"), 0; }},
};

TEST(Library, InitialisesForItsFirstUserAndDisposesForItsLast) {
    g_Calls.clear();
    KCLibraryInitializer initializer(nullptr, 1, "Test", kServices, 2);
    EXPECT_EQ(initializer.InitLibrarySubsystems(nullptr, 1), 0);
    initializer.DisposeLibrarySubsystems();
    EXPECT_THAT(g_Calls, testing::ElementsAre("init 1"));
    initializer.DisposeLibrarySubsystems();
    EXPECT_THAT(g_Calls, testing::ElementsAre("init 1", "dispose 1"));

    g_Calls.clear();
    EXPECT_THROW(KCLibraryInitializer(nullptr, 3, "Test", kServices, 2), std::runtime_error);
    EXPECT_THAT(g_Calls, testing::ElementsAre("init 1", "dispose 1"));
}

} // namespace
