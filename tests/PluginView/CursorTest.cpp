#include "PluginView/Cursor.h"

#include "Platform/input.h"
#include "PluginView/Clipboard.h"
#include "Resources/ResourceManager.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>

using namespace Utils;

TEST(Cursor, HidesOnceAndShowsOnce) {
    ASSERT_FALSE(IsCursorHidden());
    const int before = platform::cursor_count(0);
    HideCursor();
    HideCursor();
    EXPECT_TRUE(IsCursorHidden());
    EXPECT_LT(platform::cursor_count(0), 0);
    ShowCursor();
    EXPECT_FALSE(IsCursorHidden());
    EXPECT_EQ(platform::cursor_count(0), before);
    ShowCursor();
    EXPECT_EQ(platform::cursor_count(0), before);
}

TEST(Cursor, ChangesShapeAndPlace) {
    SetHorizontalResizeSystemCursor();
    KCCursorClass* sizing = GetCurrentCursor();
    SetCursor(nullptr);
    EXPECT_EQ(GetCurrentCursor(), sizing);
    InitCursor();
    EXPECT_NE(GetCurrentCursor(), sizing);
    SetCursor(sizing);
    EXPECT_EQ(platform::shape_of(GetCurrentCursor()), platform::cursor_shape::west_east);
    InitCursor();

    MoveCursor({-5, 700});
    KCPoint2D<short> position;
    EXPECT_EQ(GetCursorPos(position), 0);
    EXPECT_EQ(position, KCPoint2D<short>(-5, 700));
}

TEST(Cursor, ComesFromResources) {
    const std::string modules = KELVO_TEST_MODULES;
    const TempFolder folder;
    std::filesystem::create_directories(folder / "X.bundle/Contents/Resources/Crsr");
    std::filesystem::copy(KELVO_TEST_CURSOR, folder / "X.bundle/Contents/Resources/Crsr/-3");
    RM::Init(0, "CursorTest");
    KTResContainerType *module = nullptr, *bundle = nullptr;
    ASSERT_EQ(RM::OpenResContainer(FM::KCStPath((modules + "/cursors.dll").c_str()), 0, module, 0), 0);
    ASSERT_EQ(RM::OpenResContainer(folder.Path("X.bundle"), 0, bundle, 0), 0);

    KCCursorClass* const loaded[] = {NewCursor(module, 200, {}), NewAniCursor(module, 201),
                                     NewCursorFromFile(bundle, -3, {})};
    for (KCCursorClass* cursor : loaded) {
        EXPECT_FALSE(platform::cursor_bytes(cursor).empty());
        EXPECT_EQ(DisposeCursor(cursor), 0);
    }
    EXPECT_EQ(NewCursor(module, 201, {}), nullptr);
    EXPECT_EQ(NewAniCursor(module, 202), nullptr) << "no cursor at all";
    EXPECT_EQ(NewAniCursor(nullptr, 201), nullptr);
    EXPECT_EQ(NewCursorFromFile(bundle, 4, {}), nullptr);
    RM::CloseResContainer(module);
    RM::CloseResContainer(bundle);
}

TEST(Clipboard, KeepsItsTextWhenThereIsNoOther) {
    EXPECT_EQ(CopyStringToClipboard("Gr\xC3\xBC\xC3\x9F"), 0);
    EXPECT_EQ(CopyStringToClipboard(""), 0);
    EXPECT_EQ(CopyStringToClipboard(nullptr), 0);
    EXPECT_EQ(platform::clipboard(), "Gr\xC3\xBC\xC3\x9F");
}
