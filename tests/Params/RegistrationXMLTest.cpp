/*
 * Checks how a registration is read from the XML of a control and written back. Read wraps child
 * elements in a Param element and reads them for a control at a fixed rectangle; Written gives the
 * text that comes out. One test demands the same text back, while the others look at single parts:
 * modifiers, drag and drop, text windows, state images, graph positions and link groups. Positions
 * depend on the control's rectangle, so both directions receive the same one.
 */
#include "Drawing/GraphData.h"
#include "GUI/ControlBase/StaticText.h"
#include "Params/Registration.h"
#include "PluginView/Keys.h"
#include "support/TestPlugin.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

// The order is top, left, bottom, right, so the control is also 40 wide.
constexpr KURect<short> kControl{100, 50, 120, 90}; // 20 high

struct RegistrationXML : testing::Test {
    RegistrationXML() { instance.Start(); }

    // The element ends with this call, so the registration returned must not depend on it. Index 0
    // is Mode and 1 is Gain.
    KCParamRegistrationData Read(const std::string& children, size_t param = 0) {
        KCParamRegistrationData registration(instance.plugin.get(), param, true, KCRegisterInfo());
        const XML::CXMLElement element = XMLText::Element(("<Param>" + children + "</Param>").c_str());
        registration.ReadFromXMLForGUI(&element, instance.container, kControl);
        return registration;
    }
    static std::string Written(const KCParamRegistrationData& registration) {
        XML::CXMLElement element("Param");
        return XMLText::Text(*registration.WriteToXML(&element, kControl));
    }

    // The two parameters differ on purpose: Mode has three states and a graph class, Gain has link
    // groups and no graph.
    TestInstance instance{R"(<Params><Parameter Name="Mode"><Scale><ScaleType>toggle</ScaleType>
        <Resolution>3</Resolution></Scale><DrawClass Type="DrawLineStrip"/></Parameter>
        <Parameter Name="Gain"><LinkGroups>1 20</LinkGroups><LinkGroupsThisParamControls><Group>
        <GroupNumbers>1 2</GroupNumbers><LinkEnabledValue>1.9</LinkEnabledValue>
        <LinkFunction>Absolute</LinkFunction></Group></LinkGroupsThisParamControls></Parameter></Params>)"};
};

TEST_F(RegistrationXML, WritesWhatItRead) {
    // The comparison is by text, so each entry is spelled just as the writer puts it: attribute
    // order, ten decimals in State, and elements in the writer's sequence.
    const char* const texts[] = {
        "",
        R"(<RegisterType State="500.0000000000">FixedState</RegisterType>)"
        "<RegisterType>MouseDownLeftButtonOnly</RegisterType><RegisterType>MouseVertical</RegisterType>"
        "<RegisterType>MouseHorizontalNoMouseWheel</RegisterType><RegisterType>User10</RegisterType>",
        R"(<RegisterType Modifiers="Alt">MouseDown</RegisterType><Role Modifiers="Alt">Left</Role>)",
        R"(<RegisterType Modifiers="Alt, Shift">MouseDown</RegisterType>)"
        R"(<RegisterType Modifiers="Shift">MouseDown</RegisterType>)",
        R"(<Register Type="Drag"><Group>3</Group><ID>7</ID><Image ResID="300" Type="Handle"/>)"
        R"(<Hotspot h="4" v="5"/></Register>)",
        R"(<Register Type="Drop"><Group>3</Group><Image ResID="301" Type="Highlight"/>)"
        R"(<Image ResID="302" Type="Hover"/><Flags><SetOnHover Delay="500"/></Flags></Register>)",
        R"(<Register Type="FileDragAndDrop"><Image ResID="302" Type="Hover"/>)"
        R"(<Flags><SetOnHover Delay="1000"/><SetOnDrop/></Flags></Register>)",
        R"(<BitmapWin Type="AlgBitmap"><ImageList Type="ImageList"><Image ResID="300">300</Image>)"
        R"(</ImageList></BitmapWin>)",
    };
    for (const std::string text : texts) {
        // Name and UpdateGraphics come from the parameter and the constructor arguments, as none
        // of the texts contains them. Without children the element closes itself.
        const std::string begin = R"(<Param Name="Mode" UpdateGraphics="true")";
        EXPECT_EQ(Written(Read(text)), begin + (text.empty() ? "/>" : ">" + text + "</Param>"));
    }
}

TEST_F(RegistrationXML, AGestureTakesOneModifierAndWordsCountExactly) {
    const KCParamRegistrationData both =
        Read("<RegisterType Modifiers='Primary, Shift'>mousevertical</RegisterType>"
             "<RegisterType Modifiers='Alt'>Cyclic</RegisterType>");
    EXPECT_TRUE(both.IsRegisteredToTypes(TBitVector<uint64_t>().Set(eRegisterCyclic)));
    // Shift and Alt together satisfy the registration, although the first element also lists
    // Primary, which is not held here.
    const bool shiftAlt[] = {false, false, true, true};
    EXPECT_TRUE(both.CompareParamModifiers(shiftAlt));
}

TEST_F(RegistrationXML, ADropKeepsTheImagesOfADrag) {
    // Both elements feed the same values. The Drop adds its hover image and leaves the handle
    // image and hotspot of the Drag alone, but its group replaces the 2. Negative numbers are not
    // kept: group -4 becomes 0 and ID -5 becomes -1.
    const sDragDropValues values =
        Read("<Register Type='Drag'><Group>2</Group><ID>-5</ID><Image Type='Handle' ResID='9'/>"
             "<Hotspot h='1' v='2'/></Register><Register Type='Drop'><Group>-4</Group>"
             "<Image Type='Hover' ResID='8'/></Register>")
            .GetDragDropValues();
    EXPECT_EQ(values.handleImage, 9);
    EXPECT_EQ(values.hoverImage, 8);
    EXPECT_EQ(values.hotspot, (KCPoint2D<short>{1, 2}));
    EXPECT_EQ(values.group, 0);
    EXPECT_EQ(values.id, -1);
}

TEST_F(RegistrationXML, TextsStandOnTheControlAndLabelsAboveIt) {
    EXPECT_EQ(
        Read("<RegisterType State='2'>FixedState</RegisterType><TextWin Type='Units'/>").GetFixedState(), 2);
    // A label without a position is placed one control height above: 100 - 20 and 120 - 20 give 80
    // to 100. A value text covers the control itself. The third window has no type and creates
    // nothing, so two elements are written.
    const KCParamRegistrationData mode = Read("<TextWin Type='Label'/><TextWin Type='Value'/><TextWin/>");
    EXPECT_EQ(mode.GetLabelWin()->GetDrawableRect(), (KURect<short>{80, 50, 100, 90}));
    EXPECT_EQ(mode.GetValueWin()->GetDrawableRect(), kControl);
    const XML::CXMLElement written = XMLText::Element(Written(mode).c_str());
    ASSERT_EQ(written.m_SubElements.size(), 2u);
    // The label's rectangle differs from the control's and is written; the value's is the same, so
    // it is left out.
    EXPECT_NE(written.m_SubElements[0]->SubElement("PositionRect"), nullptr);
    EXPECT_EQ(written.m_SubElements[1]->SubElement("PositionRect"), nullptr);
}

TEST_F(RegistrationXML, ShowsThePictureOfTheState) {
    KCParamRegistrationData mode =
        Read("<BitmapWin Type='AlgBitmap'><ImageList><Image ResID='300'/><Image ResID='301'/>"
             "<Image ResID='302'/></ImageList><PositionRect left='60' width='10'/></BitmapWin>"
             "<BitmapWin Type='Other'><PositionRect left='1' width='1'/></BitmapWin>");
    // Only left and width were given, so the columns are 60 to 70, while top and bottom come from
    // the control. The window of type Other must not replace this rectangle.
    EXPECT_EQ(mode.GetImageRect(), (KURect<short>{100, 60, 120, 70}));
    EXPECT_EQ(mode.GetParamCurrentImageResID(), 300);
    // The image list is indexed by the state: state 2 shows the third image, 302.
    mode.SetParamValue(2, eRegisterNone, nullptr);
    EXPECT_EQ(mode.GetParamCurrentImageResID(), 302);
    // An image index set on the parameter outranks the state: index 1 shows 301 although the state
    // is still 2.
    instance.plugin->GetParam(0)->SetCurrentImageIndexes(1, 0); // the plug-in has chosen
    EXPECT_EQ(mode.GetParamCurrentImageResID(), 301);
}

TEST_F(RegistrationXML, AGraphHasItsPlaceInBothSetups) {
    const char* const graph =
        "<ParamDependantGraphWin><PositionRect left='5' top='6' width='70' height='80'/>"
        "<Pattern Bits='dashed'/></ParamDependantGraphWin>";
    EXPECT_NE(Read(graph).GetGraphDataFromParam(), nullptr);
    // Position and size turn into edges in the order top, left, bottom, right: 6 + 80 is 86 and 5
    // + 70 is 75. Each setup has a graph object of its own, so both need the rectangle.
    for (const EPluginSetup setup : {eSetupA, eSetupB})
        EXPECT_EQ(instance.plugin->GetParam(0)->GetGraphDataObject(setup)->GetDrawableRect(),
                  (KURect<short>{6, 5, 86, 75}));
    // Mode does have a graph, but the registration answers with it only if its own XML asks for a
    // graph window.
    EXPECT_EQ(Read("").GetGraphDataFromParam(), nullptr);
    EXPECT_EQ(Read(graph, 1).GetGraphDataFromParam(), nullptr); // this parameter has none
}

TEST_F(RegistrationXML, WritesNamesAndLinkGroups) {
    // The enabled value 1.9 is cut to the whole number 1. The spaces around the group numbers are
    // part of the written form, and differ between the two lists.
    EXPECT_EQ(Written(Read("", 1)),
              R"(<Param Name="Gain" UpdateGraphics="true"><LinkGroups>  1  20  </LinkGroups>)"
              "<LinkGroupsThisParamControls><Group><GroupNumbers> 1 2 </GroupNumbers>"
              "<LinkEnabledValue>1</LinkEnabledValue><LinkFunction>Absolute</LinkFunction></Group>"
              "</LinkGroupsThisParamControls></Param>");
    // Built from a name instead of an index, the registration is written as a parameter array
    // under that name.
    const KCParamRegistrationData array(instance.plugin.get(), KCFixedString<127>("Band"), false,
                                        KCRegisterInfo());
    EXPECT_EQ(Written(array), R"(<Param Name="Band" ParamArray="true" UpdateGraphics="false"/>)");
}

} // namespace
