/*
 * Drags a handle and checks how far it may go, when its picture is drawn and where the cursor ends
 * up. The first two tests work on the GUI's events directly. The third sends platform events
 * through a window, so positions are scaled on the way in and the cursor is set on the way out.
 */
#include "GUI/Controls/DragHandle.h"

#include "../examples/host/GUIEvents.h"
#include "Platform/input.h"
#include "support/ControlsCase.h"
#include "support/TestView.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

const char* const kArea = R"(<MovementRect left="10" top="0" right="250" bottom="400"/>)";

// Makes m_Direction accessible, so that one handle can be tried in several directions.
struct Handle : CDragHandle {
    using CDragHandle::CDragHandle;
    using CDragHandle::m_Direction;
};

struct DragHandle : testing::Test, ControlsCase {};

TEST_F(DragHandle, StaysInItsArea) {
    auto& handle = Add<Handle>(kMode, {}, kArea);
    gui->Press(105, 205); // its corner is at (100, 200)
    // The handle is 100 wide, 50 high and held 5 right of and below its corner. So x runs from 10
    // + 5 to 250 - 100 + 5 = 155, and y ends at 400 - 50 + 5 = 355. Vertical keeps the x of the
    // press, 105, and horizontal its y, 205.
    const struct {
        EControlDirection direction;
        KCPoint2D<short> mouse, allowed;
    } cases[] = {{eDirectionOmni, {200, 300}, {155, 300}},
                 {eDirectionOmni, {0, 500}, {15, 355}},
                 {eDirectionVertical, {120, 300}, {105, 300}},
                 {eDirectionHorizontal, {120, 300}, {120, 205}}};
    for (const auto& c : cases) {
        handle.m_Direction = c.direction;
        gui->event.SetMouseLocation(c.mouse);
        handle.RestrictMouseLocation(&gui->event);
        EXPECT_EQ(gui->event.GetMouseLocation(), c.allowed) << c.mouse.x << ' ' << c.direction;
    }
}

TEST_F(DragHandle, APictureFollowsTheMouse) {
    auto& handle = Add<CDragHandle>(kMode, {eRegisterDrag});
    sDragDropValues values;
    values.id = 4;
    values.group = 1;
    values.handleImage = 30;
    handle.GetParamRegDataVec()[0].SetDragDropValues(values);
    handle.FinishCreateSelf();
    gui->Press(105, 205);
    EXPECT_FALSE(handle.ShouldDrawTopmost());
    gui->event.SetKeyModifier(eModifierShift, true);
    gui->Move(125, 235);
    EXPECT_FALSE(handle.ShouldDrawTopmost());
    gui->event.SetKeyModifier(eModifierShift, false);
    // The same position as with shift held, so it is the released key that lets the drag begin.
    gui->Move(125, 235);
    EXPECT_TRUE(handle.ShouldDrawTopmost());
    EXPECT_EQ(Images(handle), "30 ");
    gui->Release(125, 235);
    EXPECT_FALSE(handle.ShouldDrawTopmost());
}

TEST_F(DragHandle, TheCursorStaysWithIt) {
    Add<CDragHandle>(kMode, {}, kArea);
    TestView view(false, {600, 600});
    platform::place(view.window, {0, 0, 600, 600});
    view.handle = [this](auto type, auto* event) { return PassEventToGUI(nullptr, type, event, gui.get()); };
    gui->ActivateWindow(view.view);
    gui->SetGuiScalingFactor(1.5);
    const auto mouse = [](platform::mouse_kind kind, int x, int y) {
        platform::mouse(nullptr, kind, {x, y}, platform::button::left);
        platform::run_pending();
        return platform::cursor_position();
    };
    mouse(platform::mouse_kind::down, 160, 310);
    // A unit is 1.5 pixels here: pixel 161 lies in unit 107, which begins at 160.5. A cursor set
    // back to whole units would hold up a slow mouse.
    for (int x = 161; x < 170; ++x) // slowly to the right, where pixels are less than units
        EXPECT_EQ(mouse(platform::mouse_kind::move, x, 310), (platform::point{x, 310}));
    EXPECT_EQ(mouse(platform::mouse_kind::move, 500, 320).y, 320);
    // Pixel 160 is unit 106, which is 6 from the corner. The corner stops at 250 - 100 = 150,
    // hence unit 156.
    EXPECT_NEAR(platform::cursor_position().x, 156 * 1.5, 2);
    mouse(platform::mouse_kind::up, 200, 310);
    // The GUI outlives the local view, so it is detached before the view ends.
    gui->DeactivateWindow();
}

} // namespace
