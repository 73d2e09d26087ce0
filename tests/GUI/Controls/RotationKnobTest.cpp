/*
 * Checks which picture a rotation knob draws, which state a click gives it, and whether its
 * description survives moving, cloning, skins and writing back. Data runs two ways: a state goes
 * through an idle call into a draw stream that is read back as picture numbers, and a mouse place
 * becomes an angle and then a state. The first fixture adds single controls and drives them
 * through GUI clicks; the second builds a GUI from XML with two knobs on different pages bound to
 * one parameter, and calls the knobs directly.
 */
#include "GUI/Controls/RotationKnobMeter.h"

#include "support/ControlsCase.h"
#include "support/TestGUI.h"
#include "support/TestImages.h"

#include <gmock/gmock.h>

namespace {

const std::string kPictures = R"(<Image ResID="300" SequenceSteps="101"/>)";
// Angles run clockwise from six o'clock. With this range, nine o'clock is 90 degrees and gives (90
// - 30) / 300 = 0.2 of the way, which is state 200 of 1000.
const std::string kRange = R"(<AngleRange minAngle="30" maxAngle="330"/>)";

/// 50 by 50, at (100, 200).
struct RotationKnob : testing::Test, ControlsCase {
    template <class T = CRotationKnob>
    T& AddKnob(size_t param, std::initializer_list<ERegisterType> gestures, const std::string& description) {
        // The order is top, left, bottom, right, so the middle is (125, 225), the point from which
        // angles are measured unless a KnobCenter is given.
        return Add<T>(param, gestures, description, {200, 100, 250, 150});
    }
    double Click(short x, short y) {
        gui->Click(x, y);
        // An angle seldom lands on an exact state, so the result is rounded to a tenth before it
        // is compared.
        return std::round(State(kLevel) * 10) / 10;
    }
    /// What it shows in that state.
    std::string Picture(CRotationKnob& knob, size_t param, double state) {
        SetState(param, state);
        Idle();
        return Images(knob);
    }
};

TEST_F(RotationKnob, ThePictureFollowsTheValue) {
    CRotationKnob& knob = AddKnob(kLevel, {eRegisterMouseDown}, kPictures);
    // The 101 pictures have 100 gaps, and the nearest picture wins: 494 gives 49.4 and so 300 +
    // 49, while 499 gives 49.9 and so 300 + 50.
    EXPECT_EQ(Picture(knob, kLevel, 494), "349 ");
    EXPECT_EQ(Picture(knob, kLevel, 499), "350 ");
    EXPECT_EQ(Picture(knob, kLevel, 1000), "400 ");

    CRotationKnob& stepped =
        AddKnob(kMode, {eRegisterMouseVertical}, R"(<Image ResID="10" SequenceSteps="5"/>)");
    // Here the state number itself picks the picture: state 3 is 10 + 3. States past the five
    // pictures stay at 10 + 4.
    EXPECT_EQ(Picture(stepped, kMode, 3), "13 ");
    EXPECT_EQ(Picture(stepped, kMode, 10), "14 ") << "the last one";
    // A negative number of steps leaves nothing to draw.
    EXPECT_EQ(Images(AddKnob(kMode, {}, R"(<Image ResID="10" SequenceSteps="-1"/>)")), "");
}

TEST_F(RotationKnob, GraphDataChoosesARunOfPictures) {
    // Six pictures in runs of three make two runs, 10 to 12 and 13 to 15. The graph value picks
    // the run and the state picks the place in it, so run 1 at full state is 10 + 3 + 2 = 15.
    CRotationKnob& knob = AddKnob(kLevel, {eRegisterMouseVertical, eRegisterGraph},
                                  R"(<Image ResID="10" SequenceSteps="6" SubSequenceSteps="3"/>)");
    EXPECT_EQ(Picture(knob, kLevel, 500), "11 ");
    SetGraph(kLevel, 1);
    EXPECT_EQ(Picture(knob, kLevel, 1000), "15 ");
    // The runs are numbered 0 and 1. A graph value on either side of them falls back to the first
    // run, so the full state gives 12 and not a picture outside the sequence.
    for (const int missing : {2, -1}) {
        SetGraph(kLevel, missing);
        EXPECT_EQ(Picture(knob, kLevel, 500), "11 ") << missing;
        EXPECT_EQ(Picture(knob, kLevel, 1000), "12 ") << missing;
    }
}

/// The run stays when only the value changes.
TEST_F(RotationKnob, AnotherParameterMayChooseTheRun) {
    CRotationKnob& knob = AddKnob(kMode, {eRegisterMouseVertical},
                                  R"(<Image ResID="10" SequenceSteps="22" SubSequenceSteps="11"/>)");
    // The run comes from the graph value of kLevel and the place in it from the state of kMode: 10
    // + 11 * 1 + 2 = 23.
    gui->Register(knob, kLevel, {eRegisterGraph});
    SetGraph(kLevel, 1);
    SetState(kLevel, 1);
    EXPECT_EQ(Picture(knob, kMode, 2), "23 ");
    // A new state of kLevel must not put the knob back to run 0, which would give 13 in the next
    // line.
    SetState(kLevel, 2);
    EXPECT_EQ(Picture(knob, kMode, 3), "24 ");
    EXPECT_EQ(Picture(knob, kMode, 4), "25 ");
}

TEST_F(RotationKnob, AClickTurnsItThere) {
    AddKnob(kLevel, {eRegisterMouseDown}, kPictures + kRange);
    EXPECT_EQ(Click(105, 225), 200);
    EXPECT_EQ(Click(125, 225), 500) << "the centre";
    // One pixel to the right of six o'clock is almost 360 degrees, beyond the maximum of 330, so
    // it is held at the last state. One pixel to the left is just above 0 degrees, below the
    // minimum of 30, so it is held at the first.
    EXPECT_EQ(Click(126, 249), 1000);
    EXPECT_EQ(Click(124, 249), 0);

    AddKnob(kMode, {eRegisterMouseDown}, "");
    gui->Click(126, 249); // just before six o'clock
    EXPECT_EQ(State(kMode), 10) << "not round to the first one";
    AddKnob(kMode, {eRegisterMouseDown}, "<ScaleMarksScaling scaleType='statesSteps'>4</ScaleMarksScaling>");
    gui->Click(126, 249);
    EXPECT_EQ(State(kMode), 10) << "the next mark is behind the end";
}

TEST_F(RotationKnob, ItsCentreGoesWithIt) {
    // The centre is given relative to the control, so it lies at (135, 225). A click straight to
    // its left is at 90 degrees, and one straight above it is at 180, the middle of the range.
    CRotationKnob& described =
        AddKnob(kLevel, {eRegisterMouseDown}, kRange + R"(<KnobCenter h="35" v="25"/>)");
    EXPECT_EQ(Click(105, 225), 200);
    EXPECT_EQ(Click(135, 205), 500);
    // Move takes the horizontal place first. The centre becomes (335, 125), so the click 20 above
    // it still gives the middle state.
    described.Move(300, 100);
    EXPECT_EQ(Click(335, 105), 500);
    const XML::CXMLElement skin = XMLText::Element("<Class/>");
    described.UpdateFromXMLWithAlgSelf(&skin, &plugin);
    EXPECT_EQ(Click(325, 105), 500) << "the middle, where the skin has no other place";
}

TEST_F(RotationKnob, OpaquePixelsOfTheMaskTakeNoClick) {
    instance.bundle.Write("PNG_/50.png", TestImages::File(TestImages::kPNG)); // opaque but for (1, 0)
    AddKnob(kLevel, {eRegisterMouseDown},
            R"(<Image ResID="1" SequenceSteps="1"/><Image ResID="50" Type="Alpha"/>)");
    // A state that neither click is likely to produce, so an ignored click can be told from one
    // that was taken.
    SetState(kLevel, 123);
    // This is pixel (0, 0) of the mask, which is opaque. The next click falls on (1, 0), the one
    // clear pixel.
    EXPECT_EQ(Click(100, 200), 123);
    EXPECT_NE(Click(101, 200), 123);
}

TEST_F(RotationKnob, TheCursorShowsWhereTheKnobPoints) {
    // Gives picture 0 a point at (1, 2), and the picture with the index passed in a point at (30,
    // 40).
    const auto points = [](const char* last) {
        return R"(<Image ResID="1" SequenceSteps="2"/><KnobCenterPointsForMouseUp><Point Index="0" h="1" v="2"/>)"
               "<Point Index=\"" +
               std::string(last) + R"(" h="30" v="40"/></KnobCenterPointsForMouseUp>)";
    };
    // The state changes between press and release, so the result shows that the point belongs to
    // the picture at the release and not to the one at the press.
    const auto release = [this](CRotationKnob& knob) {
        SetState(kLevel, 0);
        Idle();
        gui->Press(120, 220);
        SetState(kLevel, 1000);
        Idle();
        gui->Release(110, 220);
        return knob.GetCursorPosOnRelease();
    };
    CRotationKnob& knob = AddKnob(kLevel, {eRegisterMouseVertical}, points("1"));
    // The last of the two pictures has index 1. Its point is relative to the control: (100 + 30,
    // 200 + 40).
    EXPECT_EQ(release(knob), KCPoint2D<short>(130, 240));
    EXPECT_EQ(Written(knob), "<Class>" + points("1") + "</Class>");
    // There is no point for picture 1 here, so the cursor goes back to where it was pressed, not
    // to where it was released.
    EXPECT_EQ(release(AddKnob(kLevel, {eRegisterMouseVertical}, points("2"))), KCPoint2D<short>(120, 220));
}

TEST_F(RotationKnob, TheRingFillsUp) {
    CRotationKnob& knob = AddKnob(
        kLevel, {eRegisterGraph},
        "<DrawFilledRing><Thickness>5</Thickness><StartDegree>-90</StartDegree><EndDegree>90</EndDegree>"
        "<ImageList><Image Type='Gloss' ResID='7'/><Image Type='Rotating' ResID='8'/></ImageList>"
        "</DrawFilledRing>");
    SetState(kLevel, 500);
    kvGS::KCGraphicStreamBinaryWriter writer;
    knob.GetDrawInstructions(writer);
    const StreamRecords records(writer);
    // The indices used below follow from this order: record 0 is the frame of the ring, 1 the
    // points of its first piece and 10 the rotation of the image.
    ASSERT_EQ(records.Names(),
              "BeginFrame DataHere DrawVertices DataHere DrawVertices DataHere DrawVertices "
              "EndFrame BeginFrame BeginFrame RotateFrame DrawImage EndFrame EndFrame DrawImage");
    const auto& frame = records.As<kvGS::SGSFrame>(0).rect;
    // The ring is drawn 3 in from each side: 3 + 44 + 3 = 50.
    EXPECT_EQ(frame, (kvGS::SGSRect{3, 3, 44, 44}));
    const std::vector<short> fill = records.Values(1);
    // Half of the 180 degrees from -90 to 90 is filled, with four numbers for each of the 90
    // degrees.
    ASSERT_EQ(fill.size(), 90u * 4);
    EXPECT_GT(fill[0], 8192) << "it begins at the right";
    EXPECT_GT(fill[1], fill.back()) << "and ends at the bottom";
    // Halfway between -90 and 90.
    EXPECT_EQ(records.As<kvGS::SGSFrameRotate>(10).angleDegrees, 0);

    SetState(kLevel, 0);
    // The rotating image comes first and the gloss lies over it, though the description names them
    // the other way round.
    EXPECT_EQ(Images(knob), "8 7 ");
    const XML::CXMLElement off = XMLText::Element("<Class><DrawFilledRing Value='Off'/></Class>");
    knob.UpdateFromXMLWithAlgSelf(&off, &plugin);
    EXPECT_EQ(Images(knob), "");
}

TEST_F(RotationKnob, AMeterStepsOn) {
    // The range and the click place would give 0.2 of the way on a plain knob. A meter ignores the
    // place: each click goes on by one state, and from the last one back to the first.
    AddKnob<CRotationKnobMeter>(kMode, {eRegisterMouseDown}, kRange);
    SetState(kMode, 9);
    for (const double next : {10, 0, 1}) {
        gui->Click(105, 225);
        EXPECT_EQ(State(kMode), next);
    }
}

struct KnobInGUI : testing::Test {
    static std::string Describe(const std::string& name, int page, const std::string& description) {
        return "<cCONTROLLER Name='" + name + "' Page='" + std::to_string(page) +
               "'><ControlRect left='100' top='200' width='50' height='50'/><Class Type='RotationKnob'>" +
               kPictures + description +
               "</Class><ParameterList><Param Name='A' UpdateGraphics='true'>"
               "<RegisterType>MouseDown</RegisterType></Param></ParameterList></cCONTROLLER>";
    }
    CRotationKnob& Get(const char* name) const {
        return dynamic_cast<CRotationKnob&>(*gui->GetControlPtrByName(name));
    }
    // Calls the knob itself, without the GUI looking for a control at that place. A clone that was
    // never added to the GUI can thus be clicked too. The buffers it returns must still be
    // executed for the state to change.
    double Click(KCGUIControl& knob, short x, short y) const {
        PluginViewManager::KCEventData event;
        event.SetMouseLocation({x, y});
        bool hideCursor = false;
        KTBuffers* chain = knob.MouseDown(&event, nullptr, hideCursor);
        gui->ExecuteAndDisposeBuffer(chain);
        return std::round(plugin.GetParamState(0) * 10) / 10;
    }
    std::string Written(const KCGUIControl& knob) const {
        XML::CXMLElement element("cCONTROLLER");
        return XMLText::Text(*knob.WriteToXMLWithAlg(&element, &plugin));
    }
    /// After one idle call.
    std::string Picture(KCGUIControl& knob) const {
        plugin.DoIdle(3);
        kvGS::KCGraphicStreamBinaryWriter writer;
        knob.GetDrawInstructions(writer);
        return StreamRecords(writer).Images();
    }

    TestGUI<> gui{"<Control_List>" + Describe("K", 1, kRange + "<KnobCenter h='25' v='25'/>") +
                      Describe("Other", 2, "<AngleRange minAngle='300' maxAngle='60'/>") + "</Control_List>",
                  "<Params><Parameter Name='A'><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum>"
                  "<Resolution>0.1</Resolution></Scale></Parameter></Params>"};
    // Must stay behind gui, since members are initialized in the order of their declaration and
    // this one refers into it.
    TestPlugin& plugin = *gui.instance.plugin;
};

TEST_F(KnobInGUI, GoesWithTheSkin) {
    CRotationKnob& knob = Get("K");
    const XML::CXMLElement skin =
        XMLText::Element("<K><ControlRect left='400' top='200' width='50' height='50'/></K>");
    // This skin has a new place but no Class, so the range and the centre are kept and the centre
    // moves to (425, 225).
    knob.UpdateFromXMLWithAlg(&skin, &plugin, false);
    EXPECT_EQ(Click(knob, 405, 225), 200);

    // The clone belongs to the test. Its own place is set before FinishCreate, and both clicks
    // show that it took over the range and a centre that moves with it.
    const std::unique_ptr<KCBaseControl> copy(knob.Clone());
    auto& copied = static_cast<CRotationKnob&>(*copy);
    copied.Move(300, 200);
    copied.FinishCreate();
    EXPECT_EQ(Click(copied, 325, 205), 500);
    EXPECT_EQ(Click(copied, 305, 225), 200);
}

TEST_F(KnobInGUI, IsWrittenAsItWasRead) {
    // A minimum above the maximum is written as it stands, neither swapped nor brought into order.
    EXPECT_THAT(Written(Get("Other")),
                testing::HasSubstr(kPictures + R"(<AngleRange minAngle="300" maxAngle="60"/>)"));
    EXPECT_THAT(Written(Get("K")), testing::HasSubstr(kRange));
}

TEST_F(KnobInGUI, ShowsWhatHappenedWhileItWasHidden) {
    CRotationKnob& other = Get("Other");
    EXPECT_EQ(Picture(other), "300@0,0 ");
    gui->SwitchPages(1);
    EXPECT_EQ(Click(Get("K"), 126, 249), 1000);
    plugin.RefreshAllParams(); // as a plug-in does for each change
    // The change reached a knob on a hidden page, which keeps its old picture until its page is
    // shown.
    EXPECT_EQ(Picture(other), "300@0,0 ");
    gui->SwitchPages(2);
    EXPECT_EQ(Picture(other), "400@0,0 ");
}

} // namespace
