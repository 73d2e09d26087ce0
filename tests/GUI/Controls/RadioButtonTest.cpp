/*
 * Checks a control that maps places and arrow keys to the states of one parameter, laid out either
 * as an even grid or as a list of divisions with their own rectangles and images. The fixture's
 * helpers perform one action and return the resulting state, so each test reads as a sequence in
 * which every step starts from the state before it.
 */
#include "GUI/Controls/RadioButton.h"

#include "Drawing/GraphData.h"
#include "support/ControlsCase.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

struct RadioButton : testing::Test, ControlsCase {
    // Positions are relative to the control, whose corner is at 100, 200.
    double Click(short x, short y) {
        gui->Click(short(100 + x), short(200 + y));
        return State(kMode);
    }
    double Key(KEKeyCode key) {
        // Keys go to the selected control, so it is selected first.
        gui->SelectControl(0);
        gui->Key(key);
        return State(kMode);
    }
};

const char* const kGrid = "<NumVertDivisions>2</NumVertDivisions><NumHorizDivisions>3</NumHorizDivisions>";

TEST_F(RadioButton, AGridHasACellForEachState) {
    auto& radio = Add<CRadioButton_X>(kMode, {eRegisterRadioButton}, kGrid);
    // The last of three columns and two rows is cell 5. From there Right wraps to 0, Left wraps
    // back, and Up goes to 4.
    EXPECT_EQ(Click(90, 40), 5);
    EXPECT_EQ(Key(eKeyCodeRight), 0);
    EXPECT_EQ(Key(eKeyCodeLeft), 5);
    EXPECT_EQ(Key(eKeyCodeUp), 4);
    gui->event.SetKeyModifier(eModifierAlt, true);
    // With Alt held the click changes nothing, though the place belongs to cell 0.
    EXPECT_EQ(Click(10, 10), 4);
    EXPECT_EQ(Written(radio), std::string("<Class>") + kGrid + "</Class>");
}

TEST_F(RadioButton, ButtonsWithoutAStateChangeNothing) {
    Add<CRadioButton_X>(kMode, {eRegisterRadioButton}, "<NumHorizDivisions>20</NumHorizDivisions>");
    // Each of the 20 buttons is 5 wide, so 52 falls on number 10, the parameter's last state. 57
    // falls on 11, which has no state, and the 10 stays.
    EXPECT_EQ(Click(52, 10), 10);
    EXPECT_EQ(Click(57, 10), 10);
    EXPECT_EQ(Key(eKeyCodeLeft), 9);
}

/// 0 is off; 1 and 2 stand side by side, 3 and 4 below them at the same distance from both.
std::string Divisions() {
    const auto division = [](int id, int left, int top, const char* more = "") {
        const std::string place = "left='" + std::to_string(left) + "' top='" + std::to_string(top);
        return "<Division ID='" + std::to_string(id) + "'><Image ResID='" + std::to_string(50 + id) +
               "'/><Rect " + place + "' width='20' height='10'/>" + more + "</Division>";
    };
    return "<DivisionList><OffDivision ID='0'><Image ResID='50'/></OffDivision>" + division(1, 0, 0) +
           division(2, 20, 0) + division(3, 0, 20) + division(4, 20, 20, "<Neighbors left='1'/>") +
           "</DivisionList>";
}

TEST_F(RadioButton, DivisionsKnowTheirNeighbours) {
    auto& radio = Add<CRadioButton_X>(kMode, {eRegisterRadioButton}, Divisions());
    EXPECT_EQ(Click(5, 5), 1);
    EXPECT_EQ(Images(radio), "51 ");
    // No division covers this place, so the state stays.
    EXPECT_EQ(Click(70, 5), 1);
    EXPECT_EQ(Key(eKeyCodeDown), 3) << "the first of two that are equally near";
    EXPECT_EQ(Key(eKeyCodeUp), 1);
    // Nothing lies above division 1, so Up goes to the off division. From off, Left enters at the
    // last one, 4.
    EXPECT_EQ(Key(eKeyCodeUp), 0) << "off";
    EXPECT_EQ(Key(eKeyCodeLeft), 4);
    // Division 3 lies to the left of 4, but the neighbour named in the description wins.
    EXPECT_EQ(Key(eKeyCodeLeft), 1) << "as the description has it";
    EXPECT_EQ(Click(5, 5), 0) << "a second click";

    const XML::CXMLElement skin = XMLText::Element(("<Class>" + std::string(kGrid) + "</Class>").c_str());
    // The grid replaces the divisions, and the creation has to be finished again before the new
    // layout is used.
    radio.UpdateFromXMLWithAlgSelf(&skin, &plugin);
    radio.FinishCreateSelf();
    EXPECT_EQ(Click(5, 5), 0);
    EXPECT_EQ(Click(5, 5), 0) << "no division is left, and none is off";
    EXPECT_EQ(Click(90, 40), 5);
}

TEST_F(RadioButton, TheParameterMayChooseTheList) {
    auto& radio =
        Add<CRadioButton_X>(kMode, {eRegisterRadioButton},
                            "<DivisionList><Division ID='0'><Image ResID='1'/></Division></DivisionList>"
                            "<DivisionList><Division ID='0'><Image ResID='2'/></Division></DivisionList>");
    EXPECT_EQ(Images(radio), "1 ");
    // One char is too small to hold the int that is read as the number of the list.
    KCGraphData<char> tooShort(instance.container);
    tooShort.ResizeGraph(1);
    KCGraphData<int> list(instance.container);
    list.ResizeGraph(1);
    const auto update = [&](KCGraphDataBase& graph) {
        plugin.GetParam(kMode)->SetGraphDataObject(graph);
        radio.UpdatePointerSelf(0);
        return Images(radio);
    };
    // Numbers count from zero, so 1 chooses the second list. 2 and -1 name no list and leave that
    // choice alone, which is why 1 has to come first.
    for (const int number : {1, 2, -1}) {
        *static_cast<int*>(list.GetGraphData()) = number;
        EXPECT_EQ(update(list), "2 ") << number;
    }
    EXPECT_EQ(update(tooShort), "2 ");
}

} // namespace
