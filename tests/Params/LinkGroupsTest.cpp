/*
 * Moves one of several linked parameters and checks where the others end up, for relative, reverse
 * and absolute laws. Build sets scales, memberships and the law and creates the groups, so it has
 * to come first; Start sets the states and lets the groups take them in; Change moves one
 * parameter and passes it on with LinkParams. The fixture is also the listener, so the
 * notifications land in its own list.
 */
#include "Params/LinkGroups.h"

#include <gmock/gmock.h>
#include <optional>

using testing::ElementsAre;

namespace {

/// Parameter 2 switches groups 1 and 2 on at 1.0; parameters 0 and 1 are in group 1, 1 and 3 in group 2.
class LinkGroups : public testing::Test, public KCLinkGroups::Listener {
protected:
    void Build(const char* law) {
        // This gives states 0 to 1000 for 0 to 10, so state 400 stands for 4.0.
        for (sCONTROL_PARAM& param : params) param.SetScaleLin(0, 10, 0.01);
        params[0].SetLinkGroups({1});
        params[1].SetLinkGroups({1, 2});
        params[3].SetLinkGroups({2});
        params[2].SetControlledLinkGroups({{{1, 2}, 1.0, law}});
        params[2].SetRealWorldAndUpdate(1.0, eSetupA);
        groups.emplace(params, setup);
        groups->FinishCreate();
        groups->ConnectListener(this);
    }
    // The list runs from parameter 0 up, so its third entry falls on the switch, parameter 2,
    // which then goes back to 1.0 whatever the entry was.
    void Start(std::initializer_list<double> states) {
        size_t i = 0;
        for (const double state : states) params[i++].SetStateAndUpdate(state, eSetupA);
        params[2].SetRealWorldAndUpdate(1.0, eSetupA);
        groups->AtUpdateAlg();
        notified.clear();
    }
    void Change(size_t param, double state) {
        params[param].SetStateAndUpdate(state, eSetupA);
        groups->LinkParams(param, true);
    }
    std::vector<double> States() const {
        return {params[0].dState[0], params[1].dState[0], params[3].dState[0]};
    }
    int OnLinkedParamValueModified(size_t param) override {
        notified.push_back(param);
        return 0;
    }

    std::vector<sCONTROL_PARAM> params{4};
    EPluginSetup setup = eSetupA;
    std::optional<KCLinkGroups> groups;
    std::vector<size_t> notified;
};

TEST_F(LinkGroups, RelativeParametersKeepTheirDistance) {
    Build("Relative");
    Start({300, 950, 0, 500});
    // Parameter 0 asks for +100, but parameter 1 at 950 has room for only 50, so all three move by
    // 50. Parameter 3 shares no group with 0 and is reached through 1.
    Change(0, 400);
    EXPECT_THAT(States(), ElementsAre(350, 1000, 550)); // the one that reached its end holds the others
    EXPECT_TRUE(notified.empty());
    groups->SetNotifyOnLinkedParams(true);
    Change(0, 340);
    EXPECT_THAT(notified, ElementsAre(1u, 3u));

    params[2].SetRealWorldAndUpdate(0, eSetupA);
    // With the switch at 0 the link is off, so 1 stays at the 990 it got from the last move, 350
    // to 340.
    Change(0, 500);
    EXPECT_EQ(States()[1], 990);
    EXPECT_FALSE(groups->IsParamInLinkedMode(0));
}

TEST_F(LinkGroups, ReverseParametersMoveTheOtherWay) {
    Build("Reverse");
    Start({300, 30, 0, 500});
    // Parameter 1 can only fall by 30, which cuts the rise of 0 to 30 as well. Parameter 3 is
    // reversed twice, through 1, and so rises with 0.
    Change(0, 400);
    EXPECT_THAT(States(), ElementsAre(330, 0, 530));
}

TEST_F(LinkGroups, DiscreteParametersStopAtTheirLastState) {
    Build("Relative");
    // Three real-world values make three states, 0 to 2. At 2 parameter 1 can't go further, so the
    // second change leaves all at 2.
    params[1].SetScale(0, 0, 1, 3, 0, KCFixedString<15>("toggleRanges"), nullptr, nullptr, {}, {0, 10, 20});
    Start({1, 1, 0, 1});
    Change(0, 2);
    EXPECT_EQ(States()[1], 2);
    Change(0, 3);
    EXPECT_THAT(States(), ElementsAre(2, 2, 2));
}

TEST_F(LinkGroups, AbsoluteParametersTakeTheValue) {
    Build("Absolute");
    params[1].SetScaleLin(0, 5, 0.01);
    Start({0, 0, 0, 0});
    // 4.0 is state 400 of 0 to 10 but 800 of 0 to 5: the real-world value is passed on, not the
    // state.
    Change(0, 400);
    EXPECT_DOUBLE_EQ(params[1].dRealWorld[0], 4);
    EXPECT_THAT(States(), ElementsAre(400, 800, 400));
    // No LinkParams follows, so the others keep 4.0 until they are equalized to 1.0.
    params[0].SetStateAndUpdate(100, eSetupA);
    groups->EqualizeAllAbsoluteControls(2);
    EXPECT_DOUBLE_EQ(params[3].dRealWorld[0], 1);
}

TEST_F(LinkGroups, AResetReachesAllAndEnds) {
    Build("Relative");
    for (sCONTROL_PARAM& param : params) param.SetRealWorldResetValue(5);
    Start({100, 200, 0, 300});
    params[0].SetNeedToReset(true);
    // The relative law would give 600 and 700; the reset takes all to 5.0, state 500, instead.
    Change(0, 500);
    EXPECT_THAT(States(), ElementsAre(500, 500, 500));
    EXPECT_FALSE(params[1].IsNeedToReset());
    EXPECT_TRUE(params[0].IsNeedToReset());
}

TEST_F(LinkGroups, WhatTheGUIDoesntShowFollowsExactly) {
    Build("Relative");
    params[2].SetRealWorldAndUpdate(0, eSetupA);
    groups->AdjustLinkGroupsToCurrentGuiControls();
    Start({0, 0, 0, 0});
    // Start has put the switch back to 1.0, so it must be turned off again to show that the others
    // follow without it.
    params[2].SetRealWorldAndUpdate(0, eSetupA);
    Change(0, 400);
    EXPECT_THAT(States(), ElementsAre(400, 400, 400));
}

} // namespace
