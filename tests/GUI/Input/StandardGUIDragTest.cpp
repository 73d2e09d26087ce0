#include "GUI/Input/StandardGUIDrag.h"

#include "support/InputGUI.h"
#include "support/TestClock.h"

#include <gtest/gtest.h>

namespace {

struct GUI : InputGUI {
    using InputGUI::InputGUI;
    using KCStandardGUIDrag::LimitsRect_Update;
};

TEST(StandardGUIDrag, AGroupStopsWhenItsFirstMemberReachesAnEnd) {
    KURect<double> limits(100, 400, 900, 600);
    const struct {
        KCPoint2D<double> asked, allowed;
    } moves[] = {{{0, 150}, {0, 100}},
                 {{0, 50}, {0, 0}},
                 {{-500, -100}, {-400, -100}},
                 {{-1, -2000}, {0, -100}},
                 {{900, 2000}, {800, 200}}};
    for (const auto& move : moves) {
        KCPoint2D<double> delta = move.asked;
        GUI::LimitsRect_Update(delta, limits);
        EXPECT_EQ(delta, move.allowed) << &move - moves;
    }
}

TEST(StandardGUIDrag, FastNotchesCountMore) {
    TestClock clock;
    TestInstance instance;
    GUI gui(instance);
    const auto turn = [&](double x, double y) {
        KCPoint2D<double> delta(x, y);
        gui.AccelerateMouseWheel(delta);
        return delta;
    };
    EXPECT_EQ(turn(0, 1), KCPoint2D<double>(0, 1));
    clock.Advance(50);
    EXPECT_EQ(turn(0, -1), KCPoint2D<double>(0, -24.5));
    clock.Advance(200);
    EXPECT_EQ(turn(2, 0), KCPoint2D<double>(2, 0));
}

} // namespace
