/*
 * Reads a control from XML, updates it as a skin does and writes it back. Read takes a full
 * description, Update applies another one to the control as it is, and Written returns the text it
 * would be saved as. The cases compare this text or ask the control and the groups of its GUI.
 * What an update doesn't name is treated in different ways: the maximum selection stays, a Hidden
 * flag goes unless keepHidden is set, and a general rectangle stays until a new control rectangle
 * comes.
 */
#include "GUI/ControlBase/StaticText.h"
#include "GUI/Frame/StandardGUI.h"
#include "Params/ControlGroups.h"
#include "support/TestClock.h"
#include "support/TestPlugin.h"
#include "support/XMLText.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

struct GUIControlXML : testing::Test {
    GUIControlXML() {
        instance.Start();
        gui.InitGui(instance.plugin.get(), KCResKey("GUIXML", 1000));
    }

    void Read(KCGUIControl& control, const std::string& children) {
        const XML::CXMLElement element = XMLText::Element(("<C Name='Box'>" + children + "</C>").c_str());
        control.ReadFromXMLWithAlg(&element, instance.plugin.get(), true);
    }
    void Update(KCGUIControl& control, const std::string& children, bool keepHidden = false) {
        const XML::CXMLElement element = XMLText::Element(("<C>" + children + "</C>").c_str());
        control.UpdateFromXMLWithAlg(&element, instance.plugin.get(), keepHidden);
    }
    std::string Written(const KCGUIControl& control) {
        XML::CXMLElement element("Control");
        return XMLText::Text(*control.WriteToXMLWithAlg(&element, instance.plugin.get()));
    }

    // The order of these three matters: the GUI needs the container of the instance, and the box
    // needs the GUI. They end in reverse.
    TestInstance instance{"<Params><Parameter Name='A'/><Parameter Name='B'/></Params>"};
    CStandardGUI_X gui{instance.container, "Primary"};
    TestControl box{&gui};
};

TEST_F(GUIControlXML, WritesWhatItRead) {
    // Written in the order and form that the control itself uses, because the result is compared
    // character by character. An element in another place would fail the test even if it was read
    // correctly.
    const std::string text =
        R"(<Control Name="Knob" Page="2"><Class Type="Rotary"/><DependentsList><Dependent>Label</Dependent>)"
        R"(<DrawDependent>Frame</DrawDependent></DependentsList><FatherControl>Tab</FatherControl>)"
        R"(<MaxSelection>3</MaxSelection><Direction>vertical</Direction><Group Name="Page 1"/>)"
        R"(<DisableMode>WhenAllDisabled</DisableMode><Flags><Automatable/><NoMultipleSelection/></Flags>)"
        R"(<ControlRect left="10" top="20" width="30" height="40"/>)"
        R"(<GeneralRect2 left="1" top="2" width="3" height="4"/>)"
        R"(<ImageList Type="BackGround"><Image ResID="100"/></ImageList>)"
        R"(<ImageList Type="ForeGround"><Image ResID="101"/><Image ResID="102"/></ImageList>)"
        R"(<ImageList><Image ResID="103" Type="AlphaSelection"/><Image ResID="104" Type="ScaleMarksMask"/>)"
        R"(<AdditionalImages><Image ResID="300" SequenceSteps="4"/></AdditionalImages><Selection>)"
        R"(<Image ResID="105" Type="Idle"/><Image ResID="106" Type="Hover"/></Selection></ImageList>)"
        R"(<ParameterList><Param Name="A" UpdateGraphics="true"/>)"
        R"(<Param Name="B" UpdateGraphics="false" LeadParam="true"/></ParameterList></Control>)";
    const XML::CXMLElement element = XMLText::Element(text.c_str());
    box.ReadFromXMLWithAlg(&element, instance.plugin.get(), true);
    EXPECT_EQ(Written(box), text);
    EXPECT_EQ(gui.GetGroup("Page 1")->GetControls(), std::vector<KCGUIControl*>{&box});
    // One entry with 4 steps stands for the images 300 to 303, yet it is written back as one
    // entry.
    ASSERT_EQ(box.GetAdditionalBitmapVector().GetImagesVectorSize(), 4u);
    EXPECT_EQ(box.GetAdditionalBitmapVector().GetImagePtr(3, 0)->GetResID(), 303);

    // A control that has read nothing writes its defaults and leaves out empty lists, flags and
    // rectangles.
    EXPECT_EQ(Written(TestControl(&gui)),
              R"(<Control Name="" Page="0"><Class Type="Box"/><MaxSelection>0</MaxSelection>)"
              "<DisableMode>WhenRequested</DisableMode></Control>");
}

TEST_F(GUIControlXML, WhatMakesNoSenseIsLeftOut) {
    // Left out are the unknown direction, the group without a name, the second Hover image, the
    // state Pressed and the image without a ResID. The class without a type remains Box, and the
    // unknown disable mode remains WhenRequested.
    Read(box, "<Direction>up</Direction><DisableMode>Never</DisableMode><Group/><Class/>"
              "<ImageList><Selection><Image ResID='5' Type='Hover'/><Image ResID='6' Type='Hover'/>"
              "<Image ResID='7' Type='Pressed'/></Selection><AdditionalImages><Image ResID='300' "
              "SequenceSteps='2'/><Image SequenceSteps='70000'/></AdditionalImages></ImageList>");
    EXPECT_EQ(Written(box),
              R"(<Control Name="Box" Page="0"><Class Type="Box"/><MaxSelection>0</MaxSelection>)"
              R"(<DisableMode>WhenRequested</DisableMode><ImageList><AdditionalImages>)"
              R"(<Image ResID="300" SequenceSteps="2"/></AdditionalImages><Selection>)"
              R"(<Image ResID="5" Type="Hover"/></Selection></ImageList></Control>)");
}

TEST_F(GUIControlXML, AnOffsetMovesItWithItsTexts) {
    Read(box,
         "<ControlRectOffset left='10' top='5'/><ControlRect left='100' top='200' width='40' height='20'/>"
         "<ParameterList><Param Name='A'><TextWin Type='Value'/></Param></ParameterList>");
    // Top is 200 + 5 and left is 100 + 10; a height of 20 and a width of 40 lead to 225 and 150.
    // The value window has no rectangle in the description and gets that of the control.
    const KURect<short> moved{205, 110, 225, 150};
    EXPECT_EQ(box.GetDrawableRect(), moved);
    EXPECT_EQ(box.GetParamRegDataVec()[0].GetValueWin()->GetDrawableRect(), moved);
    // The offset must not turn an unset general rectangle into one that looks set, or it would be
    // written.
    EXPECT_THAT(Written(box), Not(HasSubstr("GeneralRect"))) << "nobody has set one";
}

TEST_F(GUIControlXML, ATextHasItsOwnWindow) {
    const auto window = [](int left) {
        return "<ParameterList><Param Name='A'><TextWin Type='Value'><TextWinRect left='" +
               std::to_string(left) + "' top='2' width='3' height='4'/></TextWin></Param></ParameterList>";
    };
    // Goes through the registrations anew at each call, so no pointer is kept across an update
    // that may replace the window.
    const auto getLeft = [&] { return box.GetParamRegDataVec()[0].GetValueWin()->GetTextWinRect().left; };
    Read(box, window(5));
    EXPECT_EQ(getLeft(), 5);
    Update(box, window(6));
    EXPECT_EQ(getLeft(), 6);
}

TEST_F(GUIControlXML, AnAnimatedBackgroundAsksForEachFrame) {
    TestClock clock;
    Read(box, "<ImageList Type='BackGround'><Animation><Time>100</Time><ImageList><Image ResID='1'/>"
              "<Image ResID='2'/></ImageList></Animation></ImageList>");
    // Uses up the pending redraws first, so that a request found afterwards is due to the clock. A
    // step of 50 is half the time of 100 given with the two images. The qualified calls run the
    // check of KCGUIControl itself, whatever TestControl overrides.
    const auto isRedrawn = [&] {
        while (box.KCGUIControl::NeedToRedrawControl()) box.UpdateRedrawControl();
        clock.Advance(50);
        return box.KCGUIControl::NeedToRedrawControl();
    };
    EXPECT_TRUE(isRedrawn());
    // Once more, as a request that has been answered must be followed by another one for the next
    // frame.
    EXPECT_TRUE(isRedrawn());
    EXPECT_NE(box.GetBackgroundBitmapVector().GetCurrentImageResID(), -1);
}

TEST_F(GUIControlXML, ASkinChangesWhatItNames) {
    // The same parameter twice, each time with a value window: the loop at the end checks that an
    // update reaches the second registration, too.
    const std::string list = "<ParameterList><Param Name='A'><TextWin Type='Value'/></Param>"
                             "<Param Name='A'><TextWin Type='Value'/></Param></ParameterList>";
    Read(box, "<MaxSelection>3</MaxSelection><ControlRect left='1' top='1' width='9' height='9'/>"
              "<GeneralRect1 left='2' width='5' height='5'/><Group Name='Old'/><Group Name='Older'/>"
              "<ImageList Type='BackGround'><Image ResID='1'/></ImageList><ImageList><Selection>"
              "<Image ResID='2' Type='Idle'/></Selection><AdditionalImages><Image ResID='10' "
              "SequenceSteps='3'/></AdditionalImages></ImageList>" +
                  list);
    // The new group takes the place of both old ones, and the value "off" empties the background.
    // There is no ControlRect, so general rectangle 1 stays as it was read.
    Update(box, "<Group Name='New'/><ImageList Type='BackGround' Value='off'/><ImageList><Selection>"
                "<Image ResID='4' Type='Idle'/><Image ResID='5' Type='Hover'/></Selection><AdditionalImages>"
                "<Image ResID='20' SequenceSteps='9'/></AdditionalImages></ImageList>");
    EXPECT_EQ(box.GetGeneralRect1().left, 2);
    EXPECT_TRUE(gui.GetGroup("Older")->GetControls().empty());
    EXPECT_TRUE(box.GetBackgroundBitmapVector().Empty());
    // The Idle image changes from 2 to 4. Index 5 still gives null, though the skin brings a Hover
    // image, which the box didn't have before.
    EXPECT_EQ(box.GetSelectionBitmapVector().GetImagePtr(0, 0)->GetResID(), 4);
    EXPECT_EQ(box.GetSelectionBitmapVector().GetImagePtr(5, 0), nullptr);
    // The skin says 9 steps, but the number of images stays at the 3 that were read first. They
    // are now 20, 21 and 22.
    ASSERT_EQ(box.GetAdditionalBitmapVector().GetImagesVectorSize(), 3u);
    EXPECT_EQ(box.GetAdditionalBitmapVector().GetImagePtr(2, 0)->GetResID(), 22);
    // The disable mode follows directly after "New", so neither of the old groups is written any
    // more.
    EXPECT_THAT(Written(box), HasSubstr(R"(<Group Name="New"/><Dis)"));

    // A new control rectangle resets a general rectangle that doesn't come with it. Top 60, left
    // 50 and a size of 9 by 9 give {60, 50, 69, 59} for both value windows.
    Update(box, "<ControlRect left='50' top='60' width='9' height='9'/>" + list);
    EXPECT_TRUE(box.GetGeneralRect1().IsReset());
    for (const KCParamRegistrationData& registration : box.GetParamRegDataVec())
        EXPECT_EQ(registration.GetValueWin()->GetDrawableRect(), (KURect<short>{60, 50, 69, 59}));
}

TEST_F(GUIControlXML, ASkinShowsWhatIsNoLongerHidden) {
    Read(box, "<MaxSelection>3</MaxSelection><Flags><Hidden/></Flags>");
    EXPECT_TRUE(box.IsHidden(false) && box.IsDisabled());
    Update(box, "<Flags><Hidden/></Flags>");
    EXPECT_TRUE(box.IsHidden(false) && box.IsDisabled());
    // With keepHidden the box stays out of sight but is enabled already; the next update, without
    // it, shows the box. The maximum selection of 3 survives, as none of these updates names it.
    Update(box, "", true);
    EXPECT_TRUE(box.IsHidden(false));
    EXPECT_FALSE(box.IsDisabled());
    Update(box, "");
    EXPECT_FALSE(box.IsHidden(false));
    EXPECT_EQ(box.GetMaxSelection(), 3);
}

TEST_F(GUIControlXML, AShownControlFollowsParametersThatAreDisabled) {
    Read(box, "<Flags><Hidden/></Flags><ParameterList><Param Name='A'/></ParameterList>");
    // Happens while the box is hidden. The update that shows the box has to look at its parameter,
    // or the box would come out enabled.
    instance.plugin->GetParam(0)->HideControl(eSetupA);
    Update(box, "");
    EXPECT_FALSE(box.IsHidden(false));
    EXPECT_TRUE(box.IsDisabled());
    // Hidden is switched off here, so it is HideWhenDisabled that hides the box, together with its
    // disabled parameter.
    Update(box, "<Flags><HideWhenDisabled/><Hidden Value='off'/></Flags>");
    EXPECT_TRUE(box.IsHidden(false));
}

} // namespace
