/*
 * Checks the geometry behind a click on a knob, in two independent halves. A range read from XML
 * limits an angle and turns it into a fraction of the knob's travel; scale marks, read from XML as
 * well, move a state or an angle to the nearest stop. The code under test takes radians, while the
 * tables are written in degrees.
 */
#include "GUI/Controls/KnobScale.h"

#include "support/ControlsCase.h"

#include <gtest/gtest.h>
#include <numbers>

namespace {

constexpr double kDegree = std::numbers::pi / 180;

/// Of a click at that angle, in percent.
double Turned(const std::string& range, double degrees) {
    KCKnobRange knob;
    knob.ReadFromXML(XMLText::Element(("<AngleRange " + range + "/>").c_str()));
    // The angle is limited first, so that one outside the range counts as the nearer end.
    return knob.GetFraction(knob.Limit(degrees * kDegree)) * 100;
}

// Points are offsets from the centre with y growing downwards, and angles grow clockwise. Straight
// down is 360 and not 0, and the centre, which has no direction, counts as straight up.
TEST(KnobRange, AnglesGrowFromSixOClock) {
    EXPECT_NEAR(KCKnobRange::GetAngle({0, 10}), 360 * kDegree, 1e-9);
    EXPECT_NEAR(KCKnobRange::GetAngle({-10, 0}), 90 * kDegree, 1e-9);
    EXPECT_NEAR(KCKnobRange::GetAngle({0, -10}), 180 * kDegree, 1e-9);
    EXPECT_NEAR(KCKnobRange::GetAngle({10, 0}), 270 * kDegree, 1e-9);
    EXPECT_NEAR(KCKnobRange::GetAngle({0, 0}), 180 * kDegree, 1e-9) << "the centre";
}

TEST(KnobRange, ClicksTurnTheKnobWithinIt) {
    // From 30 to 330, an angle of 90 is 60 of 300 degrees, or 20 percent, and 80 when counted the
    // other way. With 60 to 330, an angle of 10 is 40 degrees past the end but 50 before the
    // start, so it gives 100. A range from 300 to 60 runs through six o'clock and spans 120
    // degrees, which puts 330 at a quarter.
    const struct {
        const char* range;
        double angle, turned;
    } cases[] = {{"", 90, 25},
                 {"minAngle='30' maxAngle='330'", 90, 20},
                 {"minAngle='30' maxAngle='330'", 5, 0},
                 {"minAngle='30' maxAngle='330'", 355, 100},
                 {"minAngle='60' maxAngle='330'", 10, 100}, // nearer to the end
                 {"minAngle='30' maxAngle='330' direction='CCW'", 90, 80},
                 {"minAngle='30' maxAngle='330' direction='CCW'", 355, 0},
                 {"minAngle='300' maxAngle='60'", 330, 25},
                 {"minAngle='300' maxAngle='60'", 30, 75},
                 {"minAngle='360'", 90, 25}, // a full turn
                 {"minAngle='400' maxAngle='-30'", 90, 25}};
    for (const auto& [range, angle, turned] : cases)
        EXPECT_NEAR(Turned(range, angle), turned, 1e-9) << range << ' ' << angle;
}

struct ScaleMarks : testing::Test, ControlsCase {
    /// Where clicks make Level stop, whose values go from 0 to 100.
    double Stop(const std::string& type, const std::string& content, double state, double degrees = 0) {
        KCScaleMarks marks;
        marks.ReadFromXML(XMLText::Element(("<X scaleType='" + type + "'>" + content + "</X>").c_str()));
        const KCParamRegistrationData level(&plugin, kLevel, false, KCRegisterInfo());
        return marks.GetNearestState(state, degrees * kDegree, level);
    }
};

TEST_F(ScaleMarks, ClicksStopAtTheNearestOne) {
    // State 440 is a value of 44. Of the multiples of 12.5 the nearest is 50, state 500; of the
    // multiples of 300 in states it is 300, 140 away against 160; of the listed values it is 20,
    // 24 away against 36.
    EXPECT_NEAR(Stop("realWorldSteps", "12.5", 440), 500, 1e-9);
    EXPECT_NEAR(Stop("statesSteps", "300", 440), 300, 1e-9);
    EXPECT_NEAR(Stop("predefined", "10 20 80", 440), 200, 1e-9);
    EXPECT_NEAR(Stop("predefined", "80 20 10", 130), 100, 1e-9) << "also in descending order";
    // Angles and values pair up by position, and the 40 has no partner. An angle of 5 is 15
    // degrees from the mark at -10, and 365 is the same place one turn on.
    const std::string angles = "<Angle>-10, 100 190</Angle><RealWorld>10 20 30 40</RealWorld>";
    EXPECT_NEAR(Stop("arbitraryAngles", angles, 0, 120), 200, 1e-9);
    EXPECT_NEAR(Stop("arbitraryAngles", angles, 0, 5), 100, 1e-9) << "past six o'clock";
    EXPECT_NEAR(Stop("arbitraryAngles", angles, 0, 365), 100, 1e-9);
}

// None of these descriptions yields a usable mark: there is no type, a step of zero, no number, an
// empty list, or an angle and a value without each other. The state has to come back exactly, not
// rounded.
TEST_F(ScaleMarks, WithoutAnyTheStateStays) {
    const std::pair<const char*, const char*> cases[] = {{"", ""},
                                                         {"none", "5"},
                                                         {"realWorldSteps", "0"},
                                                         {"statesSteps", "many"},
                                                         {"predefined", ""},
                                                         {"arbitraryAngles", "<RealWorld>10</RealWorld>"},
                                                         {"arbitraryAngles", "<Angle>1e300</Angle>"}};
    for (const auto& [type, content] : cases) EXPECT_EQ(Stop(type, content, 123.4), 123.4) << type << content;
}

} // namespace
