/*
 * Loads small probe modules from a temporary folder, through bundle objects and through the plain
 * module functions, and checks when a module enters and leaves the process. The probe reports
 * through environment variables: PROBE_LOADS counts its loads, and PROBE_LOADED exists while it is
 * in the process. Bundle objects with the same path share one module, which goes when the last of
 * them lets go unless it was told to stay.
 */
#include "Core/Bundle.h"

#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>

using namespace Utils;

namespace {

/// A folder with the probe module: plain, and in a bundle.
struct Bundle : testing::Test {
    ScopedEnvironment noRoot{"KELVO_PLATFORM_ROOT", nullptr}, data{"XDG_DATA_DIRS", KELVO_TEST_DATA},
        loads{"PROBE_LOADS", nullptr};
    TempFolder folder;
    FM::KCStPath bundle, plain;

    void SetUp() override {
        // Three steps up from the module, past Win64 and Contents, lead to the bundle folder
        // itself.
        bundle = Place("Probe.bundle/Contents/Win64/Probe.dll").GetParent().GetParent().GetParent();
        plain = Place("plain.dll");
    }
    FM::KCStPath Place(const std::string& name, const std::string& module = "/probe.dll") {
        // Writing an empty file first creates the place for the module, so the copy has to be
        // allowed to overwrite it.
        FM::KCStPath path = folder.Write(name, "");
        std::filesystem::copy(KELVO_TEST_MODULES + module, folder / name,
                              std::filesystem::copy_options::overwrite_existing);
        return path;
    }
    static bool IsProbeLoaded() { return getenv("PROBE_LOADED"); }
};

TEST_F(Bundle, OneModuleForAllBundlesOfThePath) {
    KCBundle first, second;
    EXPECT_EQ(first.GetError(), -2005);
    ASSERT_EQ(first.Load(bundle), 0);
    ASSERT_EQ(second.Load(bundle), 0);
    EXPECT_TRUE(first.IsLoaded());
    EXPECT_EQ(first.GetNativeDLLRef(), second.GetNativeDLLRef());
    EXPECT_STREQ(getenv("PROBE_LOADS"), "1");
    auto answer = reinterpret_cast<int (*)()>(second.GetFunctionPointerForName("ProbeAnswer"));
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer(), 42);
    EXPECT_FALSE(second.GetFunctionPointerForName("none"));
    // The second object still uses the module, so it must stay in the process until that one
    // unloads too.
    first.Unload();
    EXPECT_FALSE(first.IsLoaded());
    EXPECT_EQ(first.GetError(), -2005);
    EXPECT_TRUE(IsProbeLoaded());
    second.Unload();
    EXPECT_FALSE(IsProbeLoaded());
}

TEST_F(Bundle, NobodyWaitsForAModuleThatIsStillLoading) {
    Place("Eager.bundle/Contents/Win64/Eager.dll", "/eager.dll");
    const FM::KCStPath eager = folder.Path("Eager.bundle");
    // Its static object asks for the same bundle. On another thread that would wait for ever.
    const ScopedEnvironment path("EAGER_BUNDLE", eager.GetNativePathString().c_str()),
        result("EAGER_RESULT", nullptr);
    KCBundle loaded;
    EXPECT_EQ(loaded.Load(eager), 0);
    EXPECT_STREQ(getenv("EAGER_RESULT"), "0");
}

TEST_F(Bundle, LoadingAgainGivesTheOldModuleBack) {
    for (bool useCaching : {true, false}) {
        KCBundle loaded;
        loaded.SetUseCaching(useCaching);
        // Resets the count for each round, as the round before has already raised it.
        setenv("PROBE_LOADS", "0", 1);
        EXPECT_EQ(loaded.Load(bundle), 0);
        EXPECT_EQ(loaded.Load(bundle), 0); // without leaving the process in between
        EXPECT_STREQ(getenv("PROBE_LOADS"), "1");
        // A failed load still gives up the module held before, and its error remains readable
        // afterwards.
        EXPECT_EQ(loaded.Load(folder.Path("none.dll")), eFMIllegalPathRef);
        EXPECT_FALSE(loaded.IsLoaded());
        EXPECT_EQ(loaded.GetError(), eFMIllegalPathRef);
        EXPECT_FALSE(IsProbeLoaded());
    }
}

TEST_F(Bundle, AModuleMayStayForTheProcess) {
    KTNativeDLLRefType* module = nullptr;
    for (bool useCaching : {true, false}) {
        KCBundle kept;
        kept.SetUseCaching(useCaching);
        kept.SetReleaseAfterUser(false);
        // The first round leaves its module in the process, so the second uses another file and
        // cannot profit from it.
        ASSERT_EQ(kept.Load(useCaching ? bundle : plain), 0);
        module = kept.GetNativeDLLRef();
        kept.Unload();
        EXPECT_TRUE(GetSymbol(module, "ProbeAnswer"));
    }
}

TEST_F(Bundle, WhatIsNoModuleNamesItsReason) {
    KCBundle bundle;
    // This is a working module, but the extension in capitals is not accepted.
    EXPECT_EQ(bundle.Load(Place("probe.DLL")), eFMFileNotFound);
    EXPECT_EQ(bundle.Load(folder.Write("text.dll", "text")), -2012);
    folder.Write("Empty.bundle/x", "");
    EXPECT_EQ(bundle.Load(folder.Path("Empty.bundle")), eBundleExecutableNotFound);

    KTNativeDLLRefType* module = nullptr;
    EXPECT_EQ(LoadDLL(folder.Path("none"), module), eFMIllegalPathRef);
    EXPECT_EQ(TryLoadDLL(folder.Path("none"), module), eFMFileNotFound);
    EXPECT_EQ(TryLoadDLL(Place("no extension"), module), 0);
    void (*function)() = nullptr;
    EXPECT_EQ(GetSymbol(module, "ProbeAnswer", function), 0);
    EXPECT_TRUE(function);
    // A failed lookup also clears the pointer, so the function found before cannot be called by
    // mistake.
    EXPECT_NE(GetSymbol(module, "none", function), 0);
    EXPECT_FALSE(function);
    ReleaseDLL(module);
    EXPECT_FALSE(module);
    // The first release set the handle to null, and releasing null must do no harm.
    ReleaseDLL(module);
}

TEST_F(Bundle, AdditionalModulesAreFoundWhileTheFolderIsSet) {
    KTNativeDLLRefType* module = nullptr;
    FM::KCStPath needy((std::string(KELVO_TEST_MODULES) + "/needy.dll").c_str());
    {
        KCScopedDllDirectory additional(FM::KCStPath(KELVO_TEST_MODULES), "extra");
        EXPECT_EQ(LoadDLL(needy, module), 0);
        // Has to leave the process before the next attempt, which could otherwise succeed with the
        // module still loaded. The extra folder is searched only while the scoped object lives.
        ReleaseDLL(module);
    }
    EXPECT_EQ(LoadDLL(needy, module), eFMFileNotFound);
}

TEST(WideText, HoldsOneCodePointAnElement) {
    std::wstring wide = L"old";
    // Empty text, a sequence cut short and a byte that cannot occur in UTF-8 all fail and leave
    // the old result in place.
    for (const char* bad : {"", "a\xC3", "\xFF"}) EXPECT_EQ(UTF8ToUTF16(bad, wide), -1);
    EXPECT_EQ(wide, L"old");
    // Seven bytes become three elements: one for a, one for the two-byte sequence and one for the
    // four-byte sequence, with no surrogate pair.
    EXPECT_EQ(UTF8ToUTF16("a\xC3\xA9\xF0\x9F\x8E\xB5", wide), 0);
    EXPECT_EQ(wide, L"a\u00E9\U0001F3B5");
}

} // namespace
