/*
 * Covers sliders from the plain one to those with whole states and with modulation stripes: where
 * the thumb stands for a state, which state a mouse place gives, and what is drawn. The control is
 * 220 high and the thumb 20, so 200 pixels are left to move in, with state 0 at the bottom. Tests
 * set a state, let an idle call move the thumb and then read its rectangle, or send mouse events
 * and read the state. With some flags the control's drawable rectangle shrinks to the thumb, so
 * its whole way has to be kept apart from it.
 */
#include "GUI/Controls/SliderModStripes.h"

#include "GUI/ControlBase/StaticText.h"
#include "GUI/Controls/QuantizedSlider.h"
#include "support/ModulationCase.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

/// 30 by 220, at (100, 100), with a thumb of 20 by 20.
struct Slider : testing::Test, ModulationCase {
    template <class T = CSlider_X>
    T& AddSlider(size_t param, std::initializer_list<ERegisterType> gestures, const char* flag = "",
                 const std::string& description = "") {
        // The thumb's size comes from this attribute, so no picture file is needed. It is set
        // before the image is made.
        RM::SetResourceAttrib(instance.container, KCResKey("PNG_", 50), "size", "20,20");
        T& slider = Add<T>(param, gestures, description, {100, 100, 320, 130});
        auto* thumb = new KCBaseImage(instance.container);
        thumb->SetResID(50);
        slider.GetSelectionBitmapVector().InsertImage(thumb, 0);
        slider.SetControlFlag(flag, true);
        // Comes after the thumb and the flag are in place, since the layout depends on both.
        slider.FinishCreate();
        return slider;
    }
    /// Where the thumb begins in that state.
    int Top(CSlider_X& slider, size_t param, double state) {
        SetState(param, state);
        Idle();
        return slider.GetSelectionBitmapRect().top;
    }
    /// A sweep that passes there.
    double Sweep(KCGUIControl& slider, size_t param, double x, double y) {
        Send(slider.MouseDraw(&gui->event, x, y, nullptr));
        return State(param);
    }
};

TEST_F(Slider, TheThumbFollowsTheValue) {
    CSlider_X& slider = AddSlider(kLevel, {eRegisterMouseVertical, eRegisterMouseDrawHorizontal});
    EXPECT_EQ(Top(slider, kLevel, 0), 300);
    // 300 - 0.25 * 200 = 250.
    EXPECT_EQ(Top(slider, kLevel, 250), 250);
    EXPECT_EQ(Top(slider, kLevel, 1000), 100);
    // The centre of the thumb goes to the mouse. It can lie between 310 and 110, so 210 is the
    // middle.
    EXPECT_EQ(Sweep(slider, kLevel, 110, 210), 500);
    slider.Move(200, 150);
    EXPECT_EQ(Top(slider, kLevel, 250), 300);
    EXPECT_EQ(Sweep(slider, kLevel, 210, 260), 500);

    // On a logarithmic way the middle state is only 7 pixels above the bottom, where a linear one
    // would be at 200.
    EXPECT_EQ(Top(AddSlider(kLevel, {eRegisterMouseVertical}, "SliderLogResolution"), kLevel, 500), 293);
    CSlider_X& horizontal = AddSlider(kLevel, {eRegisterMouseHorizontal});
    SetState(kLevel, 1000);
    Idle();
    // Across the width of 30 a thumb of 20 has 10 pixels to move in.
    EXPECT_EQ(horizontal.GetSelectionBitmapRect(), KURect<short>(100, 110, 120, 130));
}

/// Given in GUI units, an area keeps its place within the control.
TEST_F(Slider, ItsAreasGoWithIt) {
    CSlider_X& slider = AddSlider(kLevel, {eRegisterMouseVertical}, "",
                                  "<ThumbMovementArea left='105' top='110' width='20' height='100'/>"
                                  "<BackGroundPictRect left='100' top='120' width='30' height='200'/>");
    // The area covers 110 to 210 from top to bottom, but the picture begins at 120, so the top is
    // cut there. The numbers are top, left, bottom, right.
    EXPECT_EQ(slider.GetMouseDragRect(), KURect<short>(120, 105, 210, 125)) << "within the picture";
    slider.SetDrawableRect({0, 0, 220, 30}); // as a skin that has nothing else
    slider.FinishCreateSelf();
    // The control went from (100, 100) to the origin, and the area went with it by the same
    // amount.
    EXPECT_EQ(slider.GetMouseDragRect(), KURect<short>(20, 5, 110, 25));
    const XML::CXMLElement skin = XMLText::Element("<Class/>");
    slider.UpdateFromXMLWithAlgSelf(&skin, &plugin);
    slider.FinishCreateSelf();
    // A Class that names no area drops the earlier one, and the whole control takes the mouse
    // again.
    EXPECT_EQ(slider.GetMouseDragRect(), slider.GetDrawableRect());
}

TEST_F(Slider, TheTextGoesWithTheThumb) {
    CSlider_X& slider = AddSlider(kLevel, {eRegisterMouseVertical}, "SliderTextFollowKnob",
                                  "<TextWindowRelativeToThumb left='25' top='0' width='40' height='20'/>");
    const KCStaticText* text = slider.GetParamRegDataVec()[0].GetValueWin();
    ASSERT_NE(text, nullptr);
    Top(slider, kLevel, 250);
    // The window is 25 to the right of the thumb, whose left upper corner is at (100, 250) in this
    // state.
    EXPECT_EQ(text->GetTextWinRect(), KURect<short>(250, 125, 270, 165));
    EXPECT_EQ(text->GetText(), "25.0");
}

/// Partial passes clean the new place only.
TEST_F(Slider, WhatLeavesItsPlaceIsDrawnWithTheWholeGUI) {
    CSlider_X& slider = AddSlider(kLevel, {eRegisterMouseVertical}, "SliderMouseTrackKnob");
    gui->EnableNoAlwaysDraw(true);
    // Draws until nothing is outstanding, so that a later request can only come from the thumb.
    kvGS::KCGraphicStreamBinaryWriter writer;
    while (gui->NeedToRedrawGUI()) gui->GetDrawInstructions(writer);
    Top(slider, kLevel, 0);
    // The state was 0 before, so the thumb stays and asks for nothing.
    EXPECT_FALSE(gui->NeedToRedrawGUI());
    Top(slider, kLevel, 250);
    EXPECT_TRUE(gui->NeedToRedrawGUI());
    EXPECT_EQ(slider.GetDrawableRect(), KURect<short>(250, 100, 270, 120));
    // At this point the drawable rectangle is the thumb itself. Taking the way from it again would
    // leave no room to move in.
    slider.FinishCreateSelf();
    EXPECT_EQ(Top(slider, kLevel, 1000), 100) << "it still has its whole way";
    slider.Move(100, 300);
    // The thumb stood at 100 when it was moved to 300, so the whole way goes down by 200 and its
    // lowest place from 300 to 500.
    EXPECT_EQ(Top(slider, kLevel, 0), 500);
}

/// The description of a running GUI has the thumb's place for the control, and the whole way beside it.
TEST_F(Slider, ThePictureStaysWhereTheThumbLeavesIt) {
    CSlider_X& slider = AddSlider(kLevel, {eRegisterMouseVertical}, "SliderMouseTrackKnob",
                                  "<BackGroundPictRect left='100' top='50' width='30' height='270'/>");
    auto* picture = new KCBaseImage(instance.container);
    picture->SetResID(7);
    slider.GetBackgroundBitmapVector().AddImage(picture);
    Top(slider, kLevel, 0);
    kvGS::KCGraphicStreamBinaryWriter writer;
    slider.GetDrawInstructions(writer);
    // Places are relative to the drawable rectangle, which is the thumb at 300. The picture begins
    // at 50 in the GUI, so it is drawn at 50 - 300 = -250 and seems to stand still.
    EXPECT_EQ(StreamRecords(writer).Images(), "7@0,-250 50@0,0 ");
}

TEST_F(Slider, TheMouseHoldsTheThumbWhereItIsGrabbed) {
    CSlider_X& slider = AddSlider(kLevel, {eRegisterMouseVertical, eRegisterMouseDrawHorizontal});
    Top(slider, kLevel, 0);
    gui->Press(110, 315); // 5 below its centre
    // The grip of 5 below the centre is kept: the mouse at 215 puts the centre at 210, which is
    // state 500.
    EXPECT_EQ(Sweep(slider, kLevel, 110, 215), 500);
    Idle();
    gui->Release(110, 300);
    // The cursor returns to the point of the thumb that was grabbed, 210 + 5, and not to where the
    // button was released.
    EXPECT_EQ(slider.GetCursorPosOnRelease(), KCPoint2D<short>(110, 215));
    gui->event.SetKeyModifier(eModifierAlt, true);
    // With Alt the place of the mouse doesn't count, and the parameter goes to its reset state.
    EXPECT_EQ(Sweep(slider, kLevel, 110, 215), plugin.GetParamResetState(kLevel));
}

TEST_F(Slider, ASweepIsHeardThoughItOnlyPasses) {
    CSlider_X& slider = AddSlider(kLevel, {eRegisterMouseDrawHorizontal});
    sCONTROL_PARAM& level = *plugin.GetParam(kLevel);
    // This flag holds back the updates as long as the slider is being dragged.
    level.SetFlags(level.GetFlags().Set(eParamFlagDontUpdateWhileDrag));
    Top(slider, kLevel, 0);
    // Setting the state may have been noted too, so the list is emptied before each part that
    // counts.
    plugin.updated.clear();
    gui->Press(110, 310);
    Sweep(slider, kLevel, 110, 210);
    EXPECT_TRUE(plugin.updated.empty()) << "the release brings it";
    gui->Release(110, 210);
    plugin.updated.clear();
    Sweep(slider, kLevel, 110, 150); // on its way from another one, and no release follows
    EXPECT_EQ(plugin.updated.size(), 1u);
}

TEST_F(Slider, WithoutRoomNothingMoves) {
    CSlider_X& slider = AddSlider(kLevel, {eRegisterMouseVertical, eRegisterMouseDrawHorizontal}, "",
                                  "<ThumbMovementArea left='100' top='100' width='30' height='10'/>");
    // The area is 10 high and the thumb 20. The thumb stays at the top for every state tried, and
    // a sweep leaves the state at 700 instead of dividing by a room that isn't there.
    EXPECT_EQ(Top(slider, kLevel, 0), 100);
    EXPECT_EQ(Top(slider, kLevel, 700), 100);
    EXPECT_EQ(Sweep(slider, kLevel, 110, 300), 700);
}

TEST_F(Slider, ASlitShowsTheLevel) {
    const std::string slit = R"(<Slit><ForeGroundImageList><ImageList><Image ResID="1"/><Image ResID="2"/>)"
                             R"(</ImageList></ForeGroundImageList><BackGroundImageList><ImageList>)"
                             R"(<Image ResID="3"/></ImageList></BackGroundImageList><SelectionImageList>)"
                             R"(<ImageList><Selection><Image ResID="4" Type="Disabled"/></Selection>)"
                             R"(</ImageList></SelectionImageList></Slit>)";
    CSlider_X& slider = AddSlider(kLevel, {eRegisterMouseVertical}, "", slit);
    gui->Register(slider, kMode, {eRegisterDisplayOnly});
    Top(slider, kMode, 1);
    // The background comes first, then the second foreground image for state 1 of kMode, and the
    // thumb on top.
    EXPECT_EQ(Images(slider), "3 2 50 ");
    EXPECT_EQ(Written(slider), "<Class>" + slit + "</Class>");
    slider.SetDisabled();
    // While disabled, the slit shows its own image 4, and neither the foreground nor the thumb is
    // drawn.
    EXPECT_EQ(Images(slider), "3 4 ");
    // Empty lists and no parameter at all: the drawing has to get through, and its result isn't
    // compared.
    Images(AddSlider(kLevel, {}, "", "<Slit><SelectionImageList/><ForeGroundImageList/></Slit>"));
}

// ---- For a parameter with states ----

TEST_F(Slider, AQuantizedThumbGoesWithTheMouse) {
    auto& slider = AddSlider<CQuantizedSlider>(kMode, {eRegisterMouseVertical, eRegisterMouseDrawHorizontal});
    gui->Register(slider, kLevel, {eRegisterDisplayOnly});
    EXPECT_EQ(Top(slider, kMode, 5), 200);
    // The centre at 250 is (310 - 250) / 200 = 0.3 of the way, state 3 of 10.
    EXPECT_EQ(Sweep(slider, kMode, 110, 250), 3);
    Top(slider, kMode, 5);

    KCEventData event;
    event.SetMouseLocation({110, 188}); // a tenth of the way: 22 of 220 pixels
    gui->Press(110, 210);
    Send(slider.MouseDrag(&event, 0, 0, nullptr));
    EXPECT_EQ(State(kMode), 6);
    SetState(kLevel, 100); // another parameter must not use up the place of the mouse
    Idle();
    EXPECT_EQ(slider.GetSelectionBitmapRect().top, 180);
    event.SetMouseLocation({110, 181}); // not enough for another state
    Send(slider.MouseDrag(&event, 0, 0, nullptr));
    EXPECT_EQ(State(kMode), 7);
    gui->Release(110, 181);
    Idle();
    EXPECT_EQ(slider.GetSelectionBitmapRect().top, 159) << "where the state is";
}

TEST_F(Slider, AQuantizedThumbGoesWithTheFinger) {
    auto& slider = AddSlider<CQuantizedSlider>(kMode, {eRegisterMouseVertical});
    Top(slider, kMode, 5);
    KCEventData event;
    bool hideCursor = false;
    event.SetMouseLocation({110, 210});
    Send(slider.TouchDown(&event, nullptr, hideCursor));
    // A finger moves 11 pixels at a time, half of the 22 that make a state. The halves must add
    // up: 44 pixels are two states, from 5 to 7.
    for (short y : {199, 188, 177, 166}) {
        event.SetMouseLocation({110, y});
        Send(slider.TouchDrag(&event, 0, 10, nullptr));
    }
    EXPECT_EQ(State(kMode), 7);
}

// ---- Stripes ----

struct SliderModStripes : Slider {
    /// The rectangle and alpha of each stripe, such as "0,100-3,160:255 ".
    std::string Draw(KCGUIControl& slider) {
        kvGS::KCGraphicStreamBinaryWriter writer;
        slider.GetDrawInstructions(writer);
        const StreamRecords records(writer);
        std::string drawn;
        for (size_t i = 0; i < records.size(); ++i) {
            const int code = records.As<kvGS::SGSCommandHeader>(i).code;
            if (code == kvGS::eDrawVertices) {
                // The points are in the record just before the one that draws them, as pairs with
                // the vertical place second. Three corners are enough for both ends of a
                // rectangle.
                const std::vector<short> points = records.Values(i - 1);
                const auto [low, high] =
                    std::ranges::minmax({points[1], points[3], points[5]}); // along the way of a vertical one
                // A stripe reads as its upper end, its lower end and its alpha, such as
                // "50-110:255 ", counted from the top of the control.
                drawn += std::to_string(low) + '-' + std::to_string(high) + ':' +
                         std::to_string(records.As<kvGS::SGSDrawVertices>(i).draw_color.alpha) + ' ';
            }
            if (code == kvGS::eDrawOval) {
                const kvGS::SGSRect& dot = records.As<kvGS::SGSDrawOval>(i).rect;
                drawn += "dot " + std::to_string(dot.x) + ' ' + std::to_string(dot.y);
            }
        }
        return drawn;
    }
};

const std::string kStripe = R"(<AllStripes Length="120" Thickness="3"/><Stripe Position="4"/>)";

TEST_F(SliderModStripes, AStripeShowsTheModulation) {
    auto& slider =
        AddSlider<CSliderModStripes_X>(kLevel, {eRegisterMouseVertical, eRegisterUser10}, "", kStripe);
    gui->Register(slider, kMode, {eRegisterUser1});
    // With one stripe, User1 gives the mode and User2 the depth. Nothing is drawn until both are
    // there.
    EXPECT_EQ(Draw(slider), "") << "a registration is missing";
    gui->Register(slider, kDepth, {eRegisterUser2});
    Set(1, 500, 1000);
    // The stripe is 120 long around the middle of the control, so it runs from 50 to 170. State
    // 500 is at 110, and full depth reaches from there to the upper end. The other mode goes down
    // instead, and paler.
    EXPECT_EQ(Draw(slider), "50-110:255 ");
    Set(2, 500, 1000);
    EXPECT_EQ(Draw(slider), "110-170:120 ");
    Set(kBothWays, 500, 250);
    EXPECT_EQ(Draw(slider), "110-140:255 80-110:120 ");
    Set(1, 1000, 1000);
    // The value is already at the upper end, so a stripe that goes up has no length.
    EXPECT_EQ(Draw(slider), "");
    SetGraph(kDepth, -500);
    // The graph value of the depth parameter brings a dot, even where the stripe itself has no
    // length.
    EXPECT_EQ(Draw(slider), "dot 0 108");
    // Modes for which no stripe is drawn, whatever the depth.
    for (const double none : {0, 5}) {
        Set(none, 500, 1000);
        EXPECT_EQ(Draw(slider), "") << none;
    }
    const std::unique_ptr<KCBaseControl> copy(slider.Clone());
    // The clone must have taken over the stripes to write the same description.
    EXPECT_EQ(Written(static_cast<KCGUIControl&>(*copy)), "<Class>" + kStripe + "</Class>");
}

/// The tenth gesture is the value's.
TEST_F(SliderModStripes, AFifthStripeHasNoDepth) {
    std::string stripes;
    for (int i = 0; i < 5; ++i) stripes += "<Stripe Position='" + std::to_string(i * 4) + "'/>";
    auto& slider = AddSlider<CSliderModStripes_X>(kLevel, {eRegisterMouseVertical}, "", stripes);
    // With five stripes, the modes are gestures 1 to 5 and the depths 6 to 10: a stripe's depth
    // comes as many gestures later as there are stripes. The fifth would need gesture 10, so four
    // stripes are left to draw.
    for (int gesture = eRegisterUser1; gesture <= eRegisterUser10; ++gesture)
        gui->Register(slider, gesture < eRegisterUser6 ? kMode : kDepth, {ERegisterType(gesture)});
    Set(1, 500, 750);
    const std::string drawn = Draw(slider);
    EXPECT_EQ(std::ranges::count(drawn, ':'), 4) << drawn;
}

} // namespace
