/*
 * Tests the functions that convert between a parameter's state and its real-world value, and the
 * XML form of sSCALE_INFO that feeds them. Points builds a scale from two lists, and Expect runs a
 * table of conversions against one scale within a small tolerance. The cases cover the frequency,
 * ranges and toggle scales, then incomplete or disordered scales, where a function must not read
 * past a list. The last two tests write scales, read them back and fill in maps of which only one
 * list is given.
 */
#include "Params/Scale.h"

#include "support/XMLText.h"

#include <gmock/gmock.h>

using testing::DoubleNear;

namespace {

// The real-world values come first, then the states. Lengths are not compared, since some tests
// need lists that do not match.
sSCALE_INFO Points(std::vector<double> realWorld, std::vector<double> states) {
    sSCALE_INFO scale;
    scale.m_dvRealWorld = std::move(realWorld);
    scale.m_dvState = std::move(states);
    return scale;
}

struct KSCase {
    KTScaleFunc m_Function;
    double m_From, m_To;
};
// Takes the scale by value because the functions want a pointer to one; the local copy also lets
// callers pass {} for a default scale.
void Expect(sSCALE_INFO scale, std::initializer_list<KSCase> cases) {
    int index = 0;
    for (const KSCase& c : cases)
        EXPECT_THAT(c.m_Function(c.m_From, &scale), DoubleNear(c.m_To, 1e-9)) << "case " << index++;
}

} // namespace

TEST(Scale, FrequenciesHaveThreeParts) {
    // The frequency functions need nothing from the scale, hence {}. The inverse clamps: anything
    // up to 20 gives state 0 and 30000 gives 1000.
    Expect({}, {{FrqScale, 0, 20},
                {FrqScale, 250, 200},
                {FrqScale, 500, 1000},
                {FrqScale, 750, 5000},
                {FrqScale, 1000, 20000},
                {InverseFrqScale, 10, 0},
                {InverseFrqScale, 20, 0},
                {InverseFrqScale, 1000, 500},
                {InverseFrqScale, 30000, 1000},
                {InverseFrqScale, -1, 0}});
    // Presets hold states: a different last digit is a different value.
    EXPECT_EQ(InverseFrqScale(962, nullptr), 493.98224249330639);
    // Compared exactly and not within the tolerance used above.
    EXPECT_EQ(InverseFrqScale(57, nullptr), 113.71121500212745);
}

TEST(Scale, RangesRunInStraightLines) {
    // State 250 is halfway from 0 to 500, so the result is halfway from 0 to 10, which is 5. Back
    // again, 55 is halfway from 10 to 100 and gives 750. The rounding variant turns 55.1, about
    // 750.56, into 751. Input outside the points ends at the first or last one.
    Expect(Points({0, 10, 100}, {0, 500, 1000}), {{LinearRangesScale, 250, 5},
                                                  {LinearRangesScale, 2000, 100},
                                                  {InverseLinearRangesScale, 55, 750},
                                                  {InverseLinearRangesScale, 10, 500},
                                                  {InverseLinearRangesScale, -1, 0},
                                                  {InverseLinearRangesScale, 101, 1000},
                                                  {InverseLinearRangesScaleWithRounding, 55.1, 751}});
    // The values may also fall as the states rise: 55 is 45 of the 90 below 100, so it gives 250.
    // A value above all points gives the last state, 1000, even though the nearest point, 100, has
    // state 0.
    Expect(Points({100, 10, 0}, {0, 500, 1000}), {{LinearRangesScale, 250, 55},
                                                  {InverseLinearRangesScale, 55, 250},
                                                  {InverseLinearRangesScale, 100, 0},
                                                  {InverseLinearRangesScale, 101, 1000}});
}

TEST(Scale, TogglesPickAPoint) {
    // Here the state is an index into the values, and one past the end gives the last value. The
    // inverse picks the nearest point; 5, exactly between 0 and 10, goes to the upper one.
    Expect(Points({0, 10, 20}, {}), {{ToggleRangesScale, 1, 10},
                                     {ToggleRangesScale, 5, 20},
                                     {InverseToggleRangesScale, 5, 1},
                                     {InverseToggleRangesScale, 4.9, 0},
                                     {InverseToggleRangesScale, 25, 2},
                                     {InverseToggleRangesScale, -3, 0}});
    // A map needs an exact match in either direction. Both 1.5 and 31 match nothing and give 0,
    // with no nearest point taken.
    Expect(Points({10, 20, 30}, {0, 1, 2}), {{ToggleMapScale, 1, 20},
                                             {ToggleMapScale, 1.5, 0},
                                             {InverseToggleMapScale, 30, 2},
                                             {InverseToggleMapScale, 31, 0}});
    sSCALE_INFO two;
    // The coefficient a is the number of states. The state is cut to a whole number and the
    // remainder taken: 3 gives 1, 4.9 counts as 4 and gives 0, and -3 gives -1, because a C++
    // remainder keeps the sign of the dividend.
    two.a = 2;
    Expect(two, {{ToggleScale, 0, 0}, {ToggleScale, 3, 1}, {ToggleScale, 4.9, 0}, {ToggleScale, -3, -1}});
}

TEST(Scale, WhatADescriptionLeavesOutGivesZero) {
    const double nan = std::numeric_limits<double>::quiet_NaN();
    const KTScaleFunc functions[] = {LinearScale,
                                     InverseLinearScale,
                                     InverseLogScale,
                                     LinearRangesScale,
                                     ToggleScale,
                                     ToggleRangesScale,
                                     ToggleMapScale,
                                     InverseToggleMapScale,
                                     InverseToggleRangesScale,
                                     InverseLinearRangesScale};
    // A default scale has no points to look up, so the functions that use lists have to answer
    // before they index anything.
    for (const KTScaleFunc function : functions) Expect({}, {{function, 5, 0}});
    // Lists of unequal length count as far as both go.
    Expect(Points({0, 10, 100}, {0, 500}), {{LinearRangesScale, 900, 10},
                                            {InverseLinearRangesScale, 5, 250},
                                            {InverseLinearRangesScale, 55, 1000}});
    // The value 2 is found at index 1, but the states end at index 0, so it counts as no match.
    Expect(Points({1, 2}, {0}), {{InverseToggleMapScale, 2, 0}});
    // Not a number and points in disorder stay within the lists.
    Expect(Points({1, 2}, {500, 0}), {{LinearRangesScale, 100, 1}, {InverseLinearRangesScale, nan, 500}});
    // A nan has no defined conversion to an index, so it needs an answer of its own. The expected
    // 0 is not one of the values in the list, so the first point is not returned either.
    Expect(Points({1, 2}, {0, 1}), {{ToggleRangesScale, nan, 0}, {ToggleMapScale, nan, 0}});
}

TEST(Scale, XMLHoldsCoefficientsAndPoints) {
    sSCALE_INFO linear;
    linear.a = -10;
    linear.b = 1.0 / 3;
    // Resolution and OverQuantize are reciprocal: 0.5 is written, and reading it gives 2.
    linear.SetResolution(0.5);
    linear.m_ScaleType = "linear";
    XML::CXMLElement element("Scale");
    EXPECT_EQ(WriteToXML_sSCALE_INFO(linear, &element), &element);
    EXPECT_EQ(XMLText::Text(element), "<Scale><Minimum>-10</Minimum><Maximum>0.3333333333333333</Maximum>"
                                      "<Resolution>0.5</Resolution><ScaleType>linear</ScaleType></Scale>");
    sSCALE_INFO read;
    ReadFromXML_sSCALE_INFO(&element, read);
    // Exact equality: 1/3 must be written with as many digits as it takes to get the same double
    // back.
    EXPECT_EQ(read.b, linear.b);
    EXPECT_EQ(read.OverQuantize, 2);
    EXPECT_EQ(read.m_ScaleType, "linear");

    sSCALE_INFO ranges = Points({1, 2.5}, {0, 1000});
    ranges.m_ScaleType = "linearRanges";
    ranges.c = 3;
    // The element is used again and must lose the linear scale first. The object read into is used
    // again as well, so reading has to replace its old coefficients and fill its lists.
    element.Clear();
    WriteToXML_sSCALE_INFO(ranges, &element);
    // A scale with points writes its name as the Type attribute and the lists as children, whereas
    // the linear one above has the name as plain text.
    EXPECT_EQ(
        XMLText::Text(*element.SubElement("ScaleType")),
        R"(<ScaleType Type="linearRanges"><State>0 1000</State><RealWorld>1 2.5</RealWorld></ScaleType>)");
    ReadFromXML_sSCALE_INFO(&element, read);
    EXPECT_EQ(read.c, 3);
    EXPECT_EQ(read.m_dvRealWorld, ranges.m_dvRealWorld);
    EXPECT_EQ(read.m_dvState, ranges.m_dvState);
}

TEST(Scale, XMLCompletesMaps) {
    // Returns the real-world values first and the states second, the order in which the expected
    // lists are given.
    const auto read = [](const char* type, const char* points) {
        const std::string xml =
            std::string("<Scale><ScaleType Type=\"") + type + "\">" + points + "</ScaleType></Scale>";
        const XML::CXMLElement element = XMLText::Element(xml.c_str());
        sSCALE_INFO scale;
        ReadFromXML_sSCALE_INFO(&element, scale);
        return std::pair(scale.m_dvRealWorld, scale.m_dvState);
    };
    using Lists = std::pair<std::vector<double>, std::vector<double>>;
    // If a toggle map gives only one list, the other is counted up from 0 to the same length. This
    // works in both directions.
    EXPECT_EQ(read("toggleMap", "<RealWorldExact>5 6 7</RealWorldExact>"), Lists({5, 6, 7}, {0, 1, 2}));
    EXPECT_EQ(read("toggleMap", "<State>5 6</State>"), Lists({0, 1}, {5, 6}));
    // Two lists of different length cannot be completed, so both are dropped.
    EXPECT_EQ(read("toggleMap", "<State>5 6</State><RealWorld>1</RealWorld>"), Lists());
    // For toggleRanges the state is the index itself, so the given states are ignored and cannot
    // clash with the length of the values.
    EXPECT_EQ(read("toggleRanges", "<State>5 6</State><RealWorld>1</RealWorld>"), Lists({1}, {}));
    // A linear scale works from its coefficients, so points in its XML are not taken over.
    EXPECT_EQ(read("linear", "<RealWorld>1</RealWorld>"), Lists());
}
