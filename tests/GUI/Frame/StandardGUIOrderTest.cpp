/*
 * Builds windows from small XML descriptions and checks the orders that come out: of the controls,
 * of their places in the host's list, and of the neighbours that tabbing leads to. Results are
 * read as short strings or indexes, so that one comparison covers a whole order.
 */
#include "GUI/Frame/StandardGUIOrder.h"

#include "support/TestGUI.h"

#include <gtest/gtest.h>

namespace {

std::string Description(const std::string& order, std::initializer_list<const char*> names) {
    return "<Control_List>" + Boxes(names) + "</Control_List>" + order;
}

TEST(StandardGUIOrder, TheDescriptionOrdersTheControls) {
    const auto ordered = [](const std::string& entries, std::initializer_list<const char*> names) {
        return TestGUI(Description("<ControlOrder_List><ControlOrder>" + entries +
                                       "</ControlOrder></ControlOrder_List>",
                                   names))
            .Order();
    };
    // Listed controls come first and a Dummy keeps its place among them; B, which is not listed,
    // follows at the end.
    EXPECT_EQ(ordered(R"(<Control Name="C"/><Dummy/><Control Name="A"/>)", {"A", "B", "C"}), "C Dummy A B ");
    // X names no control and is dropped, and the second B adds nothing.
    EXPECT_EQ(ordered(R"(<Control Name="X"/><Control Name="B"/><Control Name="B"/>)", {"A", "B"}), "B A ");
    // Num and InitIndex stand for three names counted from 2, so Bands 2 to 4 go before the
    // unlisted Out.
    EXPECT_EQ(ordered(R"(<Control Name="Band ReplaceByIndex" Num="3" InitIndex="2"/>)",
                      {"Out", "Band 4", "Band 2", "Band 3"}),
              "Band 2 Band 3 Band 4 Out ");
    // The flag counts as set when it has no value or an unknown one such as "no"; OFF switches it
    // off and the order applies again.
    const std::string order = R"(<Control Name="B"/><Dummy/><Flags><IgnoreControlOrder)";
    EXPECT_EQ(ordered(order + "/></Flags>", {"A", "B"}), "A B ");
    EXPECT_EQ(ordered(order + R"( Value="OFF"/></Flags>)", {"A", "B"}), "B Dummy A ");
    EXPECT_EQ(ordered(order + R"( Value="no"/></Flags>)", {"A", "B"}), "A B ");
}

TEST(StandardGUIOrder, PlacesInTheHostsOrderLeadToTheControlOrder) {
    const TestGUI gui(Description(R"(<ControlOrder_List><ControlOrder><Control Name="A"/><Control Name="B"/>)"
                                  "</ControlOrder></ControlOrder_List><AutomationControlOrder_List>"
                                  R"(<ControlOrder><Control Name="B"/><Control Name="X"/></ControlOrder>)"
                                  "</AutomationControlOrder_List>",
                                  {"A", "B"}));
    // Place 0 of the host's order is B, which is number 1 among the controls. Place 1 is the
    // unknown X and comes back unchanged, as do -1 and 2, which lie outside the list.
    EXPECT_EQ(gui->ConvertToAutomatedControlIndex(0), 1);
    for (const int same : {-1, 1, 2}) EXPECT_EQ(gui->ConvertToAutomatedControlIndex(same), same);
}

/// The names of the four neighbours by their number; "-" is none.
std::string Neighbors(const CSelectable& selectable) {
    std::string names;
    for (int i = 0; i < 4; ++i) {
        const auto* control = dynamic_cast<const KCGUIControl*>(selectable.GetNeighbor(ENeighbors(i)));
        names += control ? control->GetName().c_str() : "-";
    }
    return names;
}

TEST(StandardGUIOrder, TabsGoRoundInBothDirections) {
    const auto tabs = [](const char* direction, std::initializer_list<const char*> names) {
        std::string list = std::string("<") + direction + ">";
        for (const char* name : names) list += std::string("<Control Name=\"") + name + "\"/>";
        return list + "</" + direction + ">";
    };
    const TestGUI one(Description("<TabOrder_List>" + tabs("TabHORIZ", {"A", "B", "C"}) + "</TabOrder_List>",
                                  {"A", "B", "C"}));
    // With a horizontal list alone, the vertical neighbours follow it too: C comes before A by
    // going round, and B after it.
    EXPECT_EQ(Neighbors(*one.Box("A")), "CCBB");
    EXPECT_EQ(Neighbors(*one.Get()), "AAAA");
    one->DeleteControl(one.Box("B"), false);
    // Deleting B joins its two neighbours, so C is now on both sides of A.
    EXPECT_EQ(Neighbors(*one.Box("A")), "CCCC");
    one->DeleteControl(one.Box("A"), false);
    EXPECT_EQ(Neighbors(*one.Get()), "CCCC");
    EXPECT_EQ(Neighbors(*one.Box("C")), "CCCC");

    const TestGUI two(Description("<TabOrder_List>" + tabs("TabHORIZ", {"A", "B"}) +
                                      tabs("TabVERT", {"B", "C", "X"}) + "</TabOrder_List>",
                                  {"A", "B", "C"}));
    EXPECT_EQ(Neighbors(*two.Box("A")), "B-B-");
    // Before B the vertical list goes round to X, which is no control, so that neighbour stays
    // empty.
    EXPECT_EQ(Neighbors(*two.Box("B")), "A-AC");
}

} // namespace
