/*
 * Turns presses, drags, wheel notches, keys and sweeps into parameter states and checks the
 * arithmetic, for single controls, selected groups and linked parameters. Events go straight into
 * the GUI, and Box notes the distances it is handed while the states are read from the plug-in.
 * The time between notches matters to the wheel, so the clock is advanced by hand.
 */
#include "GUI/Input/StandardGUIDrag.h"

#include "support/ControlCase.h"
#include "support/InputGUI.h"
#include "support/TestClock.h"

#include <gtest/gtest.h>

namespace {

/// Remembers how far it was moved, and where sweeps passed.
struct Box : TestControl {
    using TestControl::TestControl;
    std::vector<KCPoint2D<double>> moves, drawn;

    KTBuffers* MouseDownSelf(KCEventData* event, KURect<double>* limits, bool& hideCursor) override {
        return KCGUIControl::MouseDownSelf(event, limits, hideCursor);
    }
    // Noting the move and returning no buffers does not hold the parameter back: its state still
    // changes, as the first test shows.
    KTBuffers* MouseDragSelf(KCEventData*, double dx, double dy, KURect<double>*) override {
        moves.emplace_back(dx, dy);
        return nullptr;
    }
    KTBuffers* MouseWheelSelf(KCEventData*, double dx, double dy, KURect<double>*) override {
        moves.emplace_back(dx, dy);
        return nullptr;
    }
    KTBuffers* MouseDrawSelf(KCEventData*, double x, double y, KURect<double>*) override {
        drawn.emplace_back(x, y);
        return nullptr;
    }
};

using Points = std::vector<KCPoint2D<double>>;
constexpr ERegisterType kUp = eRegisterMouseVertical, kSideways = eRegisterMouseHorizontal;

struct StandardGUIDrag : testing::Test {
    /// A switch of three states, and gains from 0 to 100 of which the last two are linked while "Link" is on.
    StandardGUIDrag() {
        // A maximum of 100 in steps of 0.1 gives 1000 steps, so state 500 stands for 50.
        const std::string linked = R"(<Parameter Name="Linked"><LinkGroups>1</LinkGroups><Scale>
            <ScaleType>linear</ScaleType><Maximum>100</Maximum><Resolution>0.1</Resolution></Scale></Parameter>)";
        instance = std::make_unique<TestInstance>(
            "<Params>" + kSwitch + kGain + kGain + linked + linked +
            R"(<Parameter Name="Link"><Scale><ScaleType>toggle</ScaleType><Resolution>2</Resolution></Scale>
            <LinkGroupsThisParamControls><Group><GroupNumbers>1</GroupNumbers><LinkEnabledValue>1</LinkEnabledValue>
            <LinkFunction>Relative</LinkFunction></Group></LinkGroupsThisParamControls></Parameter></Params>)");
        instance->Start(6);
        gui = std::make_unique<InputGUI>(*instance);
        for (size_t param = kGain1; param <= kLinked2; ++param) SetState(param, 500);
    }
    // Follows the order of the parameters in the XML above, since these values are used as their
    // indices.
    enum : size_t { kMode, kGain1, kGain2, kLinked1, kLinked2, kLink };

    Box& Add(short left, size_t param, std::initializer_list<ERegisterType> gestures = {kUp}) {
        Box& box = gui->Add<Box>("Box", {0, left, 50, short(left + 50)});
        gui->Register(box, param, gestures);
        return box;
    }
    void Select(std::initializer_list<Box*> boxes) {
        gui->GoHome(true);
        // The first box named gets 3 and becomes the active one; the others get 2. The list of
        // selected controls is prepared last, from these marks.
        for (Box* box : boxes) box->SetSelection(box == *boxes.begin() ? 3 : 2, true);
        gui->SetSelection(0, true);
        gui->PrepareCurrSelectedList();
    }
    double State(size_t param) const { return instance->plugin->GetParamState(param); }
    void SetState(size_t param, double state) {
        KTBuffers* chain = instance->plugin->UpdateParamState(param, state, false);
        gui->ExecuteAndDisposeBuffer(chain);
    }

    TestClock clock;
    std::unique_ptr<TestInstance> instance;
    std::unique_ptr<InputGUI> gui;
};

TEST_F(StandardGUIDrag, TurnsPixelsIntoStates) {
    Add(0, kGain1);
    instance->host.Forget();
    gui->Press(10, 40);
    gui->Move(10, 30);
    EXPECT_EQ(State(kGain1), 520);
    gui->event.SetKeyModifier(eModifierCtrl, true);
    gui->Move(10, 20);
    // Ten pixels give 20 states without Ctrl and 5 with it.
    EXPECT_EQ(State(kGain1), 525);
    // One execution for each of the two moves, with no buffer left alive afterwards.
    EXPECT_EQ(instance->host.Count(KPAPI_PROCESS_MEMORY::eHostExecute), 2u);
    EXPECT_TRUE(instance->host.live.empty());
    gui->Release(10, 20);
}

TEST_F(StandardGUIDrag, AGroupStopsWhenItsFirstMemberReachesAnEnd) {
    Box &low = Add(0, kGain1), &high = Add(50, kGain2);
    SetState(kGain1, 100);
    SetState(kGain2, 900);
    Select({&low, &high});
    gui->Press(10, 40);
    gui->Move(10, -35); // 150 states up
    // The 75 pixels ask for 150 states, but the second gain has just 100 left. Both therefore move
    // by 100, which keeps their distance of 800, and a further move up changes neither.
    EXPECT_EQ(State(kGain1), 200);
    EXPECT_EQ(State(kGain2), 1000);
    gui->Move(10, -60);
    EXPECT_EQ(State(kGain1), 200);
    EXPECT_EQ(gui->GetLimitRect(0), (KURect<double>{200, 1000, 1000, 0}));
    // Two controls are selected, so index 2 is past the group and gives an empty rectangle.
    EXPECT_EQ(gui->GetLimitRect(2), KURect<double>());
}

TEST_F(StandardGUIDrag, ASwitchDoesNotHoldItsGroupBack) {
    Box &mode = Add(0, kMode), &gain = Add(50, kGain1);
    SetState(kMode, 2);
    Select({&gain, &mode});
    gui->Press(60, 10);
    gui->Move(60, 60);
    // The 50 pixels down are 100 states for the gain. The switch has three states and could not
    // follow that far; were it counted as a limit, the gain would hardly move.
    EXPECT_EQ(State(kGain1), 400);
    gui->Release(60, 60);
    gui->Wheel(60, 10, -3);
    EXPECT_EQ(gain.moves.back(), KCPoint2D<double>(0, -3 * 2));
}

TEST_F(StandardGUIDrag, CtrlKeepsTheFirstAxis) {
    Box& box = Add(0, kGain1, {kSideways});
    gui->Register(box, kGain2, {kUp});
    gui->event.SetKeyModifier(eModifierCtrl, true);
    gui->Press(10, 40);
    gui->Move(10, 40); // chooses nothing
    gui->Move(18, 35);
    gui->Move(18, 5);
    // The first move covers no distance and so leaves the axis open. The second goes 8 to the side
    // and 5 up; the larger wins, giving 16 sideways and nothing upwards. The third is purely
    // vertical and comes to nothing.
    EXPECT_EQ(box.moves, (Points{{0, 0}, {16, 0}, {0, 0}}));
    gui->Release(18, 5);
    gui->Wheel(10, 40, 1); // begins anew
    EXPECT_EQ(box.moves.back(), KCPoint2D<double>(0, 1));
}

TEST_F(StandardGUIDrag, OfLinkedControlsTheActiveOneMoves) {
    SetState(kLink, 1); // the plug-in moves the others
    Box &first = Add(0, kLinked1), &active = Add(50, kLinked2);
    Select({&active, &first});
    gui->Wheel(60, 10, 1);
    gui->Press(60, 40);
    gui->Move(60, 30);
    gui->Release(60, 30);
    gui->Key(PluginViewManager::eKeyCodeUp);
    EXPECT_EQ(State(kLinked1), 500);
    // One state from the wheel, 20 from ten pixels and one from the key make 522. The other box
    // stays at 500, since moving it here as well would count the change twice once the plug-in
    // does it.
    EXPECT_EQ(State(kLinked2), 522);
    EXPECT_EQ(Heard(first), "release ");
    EXPECT_EQ(Heard(active), "up release key release ");
    active.SetControlFlag("IgnoreKeyboard", true);
    gui->Key(PluginViewManager::eKeyCodeUp);
    EXPECT_EQ(State(kLinked1), 501); // the one that listens
}

TEST_F(StandardGUIDrag, TheWheelTurnsWhatIsUnderIt) {
    // The hidden box lies in the same place as the gain and must not catch the wheel.
    Box &hidden = Add(0, kGain2), &gain = Add(0, kGain1), &mode = Add(50, kMode);
    hidden.Hide();
    gui->Wheel(10, 10, 1);
    EXPECT_EQ(State(kGain1), 501);
    EXPECT_EQ(State(kGain2), 500);
    EXPECT_EQ(gui->undoEvents, "Box "); // the first notch can be undone, too
    gui->Wheel(60, 10, 5);
    // Five notches at once move a switch by one state.
    EXPECT_EQ(State(kMode), 1);
    EXPECT_EQ(gain.moves.size(), 1u);
    EXPECT_EQ(mode.moves.size(), 1u);

    clock.Advance(500);
    gui->event.SetKeyModifier(eModifierShift, true); // the horizontal wheel
    for (int i = 0; i < 3; ++i) {
        gui->Wheel(10, 10, 1, PluginViewManager::eMouseWheelHorizontal);
        clock.Advance(500);
    }
    // One notch from before and three horizontal ones. The pauses of half a second keep them from
    // counting as fast.
    EXPECT_EQ(gain.moves.size(), 4u);
}

TEST_F(StandardGUIDrag, FastNotchesCountMore) {
    const auto turn = [&](double x, double y) {
        KCPoint2D<double> delta(x, y);
        gui->AccelerateMouseWheel(delta);
        return delta;
    };
    EXPECT_EQ(turn(0, 1), KCPoint2D<double>(0, 1));
    clock.Advance(50);
    // After 50 ms a notch counts 24.5 times and keeps its sign; after another 200 ms it counts
    // singly again.
    EXPECT_EQ(turn(0, -1), KCPoint2D<double>(0, -24.5));
    clock.Advance(200);
    EXPECT_EQ(turn(2, 0), KCPoint2D<double>(2, 0));
}

/// Its gains belong together.
struct MatchingPlugin : TestPlugin {
    using TestPlugin::TestPlugin;
    bool DoParamsMatch(size_t a, size_t b, int) override { return a == b; }
};

TEST(Sweep, FeedsTheControlsThatItJumpedOver) {
    TestInstance instance("<Params>" + kGain + "</Params>");
    // The plug-in is exchanged before Start, so that it is the matching one that gets started.
    instance.plugin = std::make_unique<MatchingPlugin>(instance.info, instance.container);
    instance.Start(1);
    InputGUI gui(instance);
    const auto add = [&](short left) {
        Box& fader = gui.Add<Box>("Fader", {0, left, 100, short(left + 20)});
        gui.Register(fader, 0, {eRegisterMouseDrawVertical});
        return &fader;
    };
    Box* hidden[5];
    // These lie in the same places as the visible faders, so the sweep must pass them over.
    for (short i = 0; i < 5; ++i) (hidden[i] = add(short(i * 20)))->Hide();
    Box* faders[5];
    for (short i = 0; i < 5; ++i) faders[i] = add(short(i * 20));
    gui.Press(10, 50);
    gui.Move(90, 90);
    for (int i = 0; i < 5; ++i) {
        // One move crosses five faders, each 20 wide. Each gets the height of the line at its own
        // middle: the line climbs from 50 to 90 while x goes from 10 to 90, so the fader with i =
        // 2 is given (50, 70).
        EXPECT_EQ(faders[i]->drawn, (Points{{10.0 + 20 * i, 50.0 + 10 * i}})) << i;
        EXPECT_TRUE(hidden[i]->drawn.empty());
    }
    gui.Release(90, 90);
    EXPECT_EQ(Heard(*faders[0]), "release "); // it was left long ago
    EXPECT_EQ(Heard(*faders[4]), "up release ");
}

} // namespace
