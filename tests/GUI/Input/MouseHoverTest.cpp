/*
 * Checks the hover state of a control: how each event moves it between off, will be on, on and
 * will be off, and how the two waiting states run out after a second. The table test sets states
 * directly; the timing test goes through the events and a clock that it advances itself.
 */
#include "GUI/Input/MouseHover.h"

#include "support/TestClock.h"

#include <gtest/gtest.h>

namespace {

using Change = void (KCMouseHover::*)();

struct Hover : KCMouseHover {
    explicit Hover(int state = eHoverOff, int previous = eHoverOff) {
        // The state before the current one matters too, so both are set in turn, the earlier
        // first.
        setHoverState(previous);
        setHoverState(state);
    }
};

TEST(MouseHover, EveryStateAnswersEveryEvent) {
    const struct {
        Change change;
        int after[4]; // from off, will be on, on, will be off
    } cases[] = {
        {&KCMouseHover::SetMouseHover, {1, 1, 2, 2}},     {&KCMouseHover::ClearMouseHover, {0, 0, 3, 0}},
        {&KCMouseHover::SetKeyOnHover, {3, 2, 2, 3}},     {&KCMouseHover::SetMouseDownOnHover, {2, 2, 2, 3}},
        {&KCMouseHover::SetMouseUpOnHover, {0, 1, 3, 3}},
    };
    for (const auto& c : cases)
        for (int state = 0; state < 4; ++state) {
            Hover hover(state);
            (hover.*c.change)();
            EXPECT_EQ(hover.GetHoverState(), c.after[state]) << &c - cases << " from " << state;
        }
    // From on, SetMouseUpOnHover gives will be off in the table above, where the state before was
    // off. Here it was will be on, so the hover stays.
    Hover hovered(KCMouseHover::eHoverOn, KCMouseHover::eHoverWillBeOn);
    hovered.SetMouseUpOnHover(); // the mouse still rests there
    EXPECT_EQ(hovered.GetHoverState(), KCMouseHover::eHoverOn);
}

TEST(MouseHover, WaitsForASecond) {
    TestClock clock;
    KCMouseHover hover;
    hover.SetMouseHover();
    clock.Advance(500);
    EXPECT_FALSE(hover.GetHoverVisibility());
    clock.Advance(501);
    EXPECT_TRUE(hover.GetHoverVisibility());
    hover.ClearMouseHover(); // the arrival is long ago: it ends at once
    EXPECT_FALSE(hover.GetHoverVisibility());
    // The question answers true once and resets itself.
    EXPECT_TRUE(hover.IsHoverToBeCleaned());
    EXPECT_FALSE(hover.IsHoverToBeCleaned());

    hover.SetMouseDownOnHover();
    EXPECT_TRUE(hover.GetHoverVisibility());
    hover.SetMouseUpOnHover();
    clock.Advance(999);
    EXPECT_TRUE(hover.GetHoverVisibility());
    clock.Advance(2);
    EXPECT_FALSE(hover.GetHoverVisibility());
}

TEST(MouseHover, NamesItsStates) {
    EXPECT_STREQ(KCMouseHover::HoverStateToText(3), "HOVER_WILL_BE_OFF");
    EXPECT_STREQ(KCMouseHover::HoverStateToText(7), "UNKNOWN_HOVER_STATE");
}

} // namespace
