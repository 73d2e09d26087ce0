/*
 * Checks the arcs and the dot that a knob draws for the modulation of its value. The helpers
 * register sources, depths and, if wanted, the value itself, and then reduce the drawing stream to
 * a short string of widths and degrees. Tests set a source, a value and a depth and compare that
 * string, so an empty one means that nothing was drawn.
 */
#include "GUI/Controls/RotationKnobModRings.h"

#include "support/ModulationCase.h"

#include <gtest/gtest.h>

namespace {

struct RotationKnobModRings : testing::Test, ModulationCase {
    // Four registrations each for the source and the depth give room for four rings. The value is
    // left out, so that a test can see what happens without it.
    CRotationKnobModRings& AddRings(const std::string& description) {
        auto& knob = Add<CRotationKnobModRings>(kMode, {}, description);
        gui->Register(knob, kMode, {eRegisterUser1, eRegisterUser2, eRegisterUser3, eRegisterUser4});
        gui->Register(knob, kDepth, {eRegisterUser5, eRegisterUser6, eRegisterUser7, eRegisterUser8});
        return knob;
    }
    CRotationKnobModRings& AddAll(const std::string& description) {
        CRotationKnobModRings& knob = AddRings(description);
        gui->Register(knob, kLevel, {eRegisterUser10});
        return knob;
    }
    /// For each fill the width of its frame and the number of degrees, such as "80:90 ", and "dot".
    std::string Draw(KCGUIControl& knob) {
        kvGS::KCGraphicStreamBinaryWriter writer;
        knob.GetDrawInstructions(writer);
        const StreamRecords records(writer);
        std::string drawn;
        for (size_t i = 0; i < records.size(); ++i) {
            const int code = records.As<kvGS::SGSCommandHeader>(i).code;
            if (code == kvGS::eBeginFrame)
                drawn += std::to_string(records.As<kvGS::SGSFrame>(i).rect.w) + ':' +
                         std::to_string(records.Values(i + 1).size() / 4) + ' ';
            // The rectangle is kept for the test to read after Draw. It is not reset, so it means
            // something only if the string contains "dot".
            if (code == kvGS::eDrawOval) dot = records.As<kvGS::SGSDrawOval>(i).rect, drawn += "dot";
        }
        return drawn;
    }

    kvGS::SGSRect dot;
};

const char* const kRing = R"(<Ring InnerRadius="40" Thickness="6" StartDegree="0" EndDegree="360"/>)";

TEST_F(RotationKnobModRings, AnArcShowsEachModulation) {
    CRotationKnobModRings& knob = AddAll(kRing);
    Set(1, 500, 750);
    // The first frame is twice the inner radius of 40, and each further one is 14 wider: twice the
    // thickness of 6 plus 1. A depth of 750 is 250 of 1000 above the neutral 500, a quarter of 360
    // degrees.
    EXPECT_EQ(Draw(knob), "80:90 94:90 108:90 122:90 ");
    Set(2, 500, 750);
    EXPECT_EQ(Draw(knob), "80:90 94:90 108:90 122:90 ");
    Set(kBothWays, 500, 750);
    // A source that works both ways draws two arcs of 90 degrees in every ring.
    EXPECT_EQ(Draw(knob), "80:90 80:90 94:90 94:90 108:90 108:90 122:90 122:90 ");
    Set(1, 1000, 1000);
    EXPECT_EQ(Draw(knob), "80:1 94:1 108:1 122:1 ") << "no room above";
    Set(1, 500, 500);
    EXPECT_EQ(Draw(knob), "");
    // State 0 is no source, and for 4 and 5 nothing may be drawn either.
    for (const double none : {0, 4, 5}) {
        Set(none, 500, 750);
        EXPECT_EQ(Draw(knob), "") << none;
    }

    Set(1, 500, 750);
    // The clone is never registered with the GUI by the test, so its parameters and rings must
    // have come along with the copy.
    const std::unique_ptr<KCBaseControl> copy(knob.Clone());
    auto& cloned = static_cast<CRotationKnobModRings&>(*copy);
    EXPECT_EQ(Draw(cloned), "80:90 94:90 108:90 122:90 ");
    EXPECT_EQ(Written(cloned), "<Class>" + std::string(kRing) + "<Dot DrawRectSize=\"100\"/></Class>")
        << "the dot stays within the control";
}

TEST_F(RotationKnobModRings, WhatIsMissingDrawsNothing) {
    // Source and depth would draw arcs, so in each case below only the one missing thing can
    // explain the empty result.
    Set(1, 500, 750);
    EXPECT_EQ(Draw(AddRings(kRing)), "") << "without a value";
    plugin.modSources = nullptr;
    EXPECT_EQ(Draw(AddAll(kRing)), "");
}

TEST_F(RotationKnobModRings, RingsMayHaveAnyDegrees) {
    Set(1, 500, 1000);
    // The ranges start below zero, run past a full turn, or reach the limits of a 16-bit integer.
    for (const char* degrees :
         {"'-150' EndDegree='150'", "'300' EndDegree='420'", "'-32768' EndDegree='32767'"})
        EXPECT_NE(
            Draw(AddAll("<Ring InnerRadius='9' Thickness='1' StartDegree=" + std::string(degrees) + "/>")),
            "")
            << degrees;
    // An end before the start and a radius below zero leave no ring to draw.
    EXPECT_EQ(Draw(AddAll("<Ring InnerRadius='9' Thickness='1' StartDegree='9' EndDegree='5'/>")), "");
    EXPECT_EQ(Draw(AddAll("<Ring InnerRadius='-99' Thickness='1' EndDegree='360'/>")), "");
}

TEST_F(RotationKnobModRings, ADotShowsTheModulatedValue) {
    CRotationKnobModRings& knob = AddAll(kRing + std::string("<Dot DrawRectSize='40'/>"));
    // The neutral depth draws no arc, which leaves the dot alone in the string.
    Set(1, 500, 500);
    SetGraph(kDepth, -250); // a quarter of the way: at the left
    EXPECT_EQ(Draw(knob), "dot");
    // The dot circles the centre at 50, 25 with half the given size, 20, as its radius. At the
    // left its middle is at 30, 25, and its corner 2 before that in both directions.
    EXPECT_NEAR(dot.x, 28, 1);
    EXPECT_NEAR(dot.y, 23, 1);
    // Far too large a depth stops at the end of the turn, where the middle of the dot is at 50,
    // 45.
    SetGraph(kDepth, 30'000); // round to six o'clock
    Draw(knob);
    EXPECT_NEAR(dot.x, 48, 1);
    EXPECT_NEAR(dot.y, 43, 1);
    Set(0, 500, 500);
    EXPECT_EQ(Draw(knob), "");
}

} // namespace
