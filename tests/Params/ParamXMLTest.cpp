/*
 * Turns XML descriptions into sCONTROL_PARAM objects through sCONTROL_PARAMXML and compares the
 * result, in one test after writing it out and reading it again. The fixture owns the tables that
 * map names in the XML to display functions, extensions and draw classes. Read passes several
 * elements through a single reader, parents first, and only then moves the collected data into the
 * parameter. The tests cover inheritance, display functions, toggle maps, link groups, the round
 * trip, and parameters that outlive or move away from their source.
 */
#include "Params/ParamXML.h"

#include "Drawing/GraphData.h"
#include "Params/Meters.h"
#include "XML/Element.h"
#include "support/XMLText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Each test gets a fresh fixture, so a name that one test adds to a table is unknown to the
// others.
class ParamXML : public testing::Test {
protected:
    ParamXML() {
        AddDisplayFunctions(display);
        extensions["Meter"] = [](KTResContainerType*& c) { return new KCParamExtensionMeter(c); };
        // The key joins the Type and DataType attributes with an underscore: Type "GraphData" with
        // DataType "double" is looked up as "GraphData_double".
        drawClasses["GraphData_double"] = [](KTResContainerType*& c) { return new KCGraphData<double>(c); };
    }

    /// Reads the elements one after the other, parents first.
    sCONTROL_PARAM Read(std::initializer_list<const char*> elements) {
        sCONTROL_PARAM param;
        ReadInto(param, elements);
        return param;
    }
    void ReadInto(sCONTROL_PARAM& param, std::initializer_list<const char*> elements) {
        // One reader serves all elements, because inheritance is simply what earlier elements left
        // in it. A reader for each element would lose the parent's values.
        sCONTROL_PARAMXML reader(container, display, scales, mouseDeltas, drawClasses, extensions);
        for (const char* text : elements) {
            // The element lives for one pass of the loop, yet the data are used after it, so the
            // reader must have taken what it needs by then.
            const XML::CXMLElement element = XMLText::Element(text);
            reader.ReadFromXML(&element);
        }
        reader.WriteDataToMembers(param);
    }

    KTResContainerType* container = nullptr;
    KTDisplayFunctions display;
    KTScaleFunctions scales;
    KTMouseDeltaFunctions mouseDeltas;
    KTDrawClasses drawClasses;
    KTExtensionClasses extensions;
};

TEST_F(ParamXML, AParameterInheritsAndOverrides) {
    const char* base = R"(<T Name="Base"><Flags><AlwaysUpdate/><Drag/></Flags><Units>dB</Units>
        <ExtensionClass Type="Meter"/></T>)";
    // The child takes back Drag with value="off": that flag is 8, as the reset case shows, and
    // 0x4010 lacks it. Units are inherited, the name is not, and an extension class missing from
    // the table leaves the parent's Meter in place.
    const sCONTROL_PARAM plain = Read({base, R"(<Parameter><Flags><Drag value="off"/><Lab value="0"/></Flags>
        <ExtensionClass Type="Unknown"/></Parameter>)"});
    EXPECT_STREQ(plain.m_Name.c_str(), "Unknown Name");
    EXPECT_STREQ(plain.mUnitsString.c_str(), "dB");
    EXPECT_EQ(plain.GetFlags().Word(), 0x4010u);
    EXPECT_NE(dynamic_cast<KCParamExtensionMeter*>(plain.GetParamExtension()), nullptr);

    // ResetAllFlags drops the inherited flags before the element's own are added, so only Drag, 8,
    // remains. DeleteParentValue stands where a class name would and removes the inherited
    // extension.
    const sCONTROL_PARAM reset =
        Read({base, R"(<Parameter Name="A"><Flags ResetAllFlags="true"><Drag/></Flags>
        <ExtensionClass Type="DeleteParentValue"/></Parameter>)"});
    EXPECT_EQ(reset.GetFlags().Word(), 8u);
    EXPECT_EQ(reset.GetParamExtension(), nullptr);
}

TEST_F(ParamXML, APluginShowsValuesItsOwnWay) {
    display["Note"] = [](double, double value, KCFixedStringBase& text) { text << "note " << int(value); };
    sCONTROL_PARAM note = Read({R"(<P><DisplayFunction>Note</DisplayFunction></P>)"});
    KCFixedString<31> text;
    // GetFunction is given the parameter and returns the function to call. The lambda ignores the
    // first number and prints the second, 60, as a whole number.
    display["Note"].GetFunction (&note)(0, 60, text);
    EXPECT_STREQ(text.c_str(), "note 60");
}

TEST_F(ParamXML, ToggleMapsLeaveOutValues) {
    const char* strings =
        R"(<P><DisplayStrings><RealWorld String="a" Value="0"/><RealWorld String="b" Value="1"/>
        <RealWorld String="c" Value="2"/><RealWorld String="far" Value="2000000000"/></DisplayStrings></P>)";
    // OmitFromMap lists real-world values. With states alone given, the values become 0, 1, 2, and
    // leaving out 2 shortens both lists to 0, 1. The name for 2 is emptied and not removed, so a
    // name's index still equals its value. The string at 2000000000 must not stretch the list,
    // which stays at three entries.
    const sCONTROL_PARAM map =
        Read({strings, R"(<P><Scale><OmitFromMap>2 20</OmitFromMap><ScaleType Type="toggleMap">
        <State>0 1 2</State></ScaleType></Scale></P>)"});
    EXPECT_THAT(map.m_Scale.m_dvRealWorld, ElementsAre(0, 1));
    EXPECT_THAT(map.m_Scale.m_dvState, ElementsAre(0, 1));
    ASSERT_EQ(map.m_svDisplayNames.size(), 3u);
    EXPECT_TRUE(map.m_svDisplayNames[2].empty());

    // The omitted value 20 lies beyond the three names, so it must not be used as an index into
    // them, but it still takes the third point out of the map.
    const sCONTROL_PARAM outside =
        Read({strings, R"(<P><Scale><OmitFromMap>20</OmitFromMap><ScaleType Type="toggleMap">
        <State>0 1 2</State><RealWorld>0 1 20</RealWorld></ScaleType></Scale></P>)"});
    EXPECT_THAT(outside.m_Scale.m_dvRealWorld, ElementsAre(0, 1));
    // Three states cannot be paired with four values, so the map stays empty instead of being cut
    // to the shorter list.
    const sCONTROL_PARAM unequal = Read({R"(<P><Scale><ScaleType Type="toggleMap"><State>0 1 2</State>
        <RealWorld>0 1 2 3</RealWorld></ScaleType></Scale></P>)"});
    EXPECT_TRUE(unequal.m_Scale.m_dvRealWorld.empty());
}

TEST_F(ParamXML, LinkGroupsNeedNumbersAndALaw) {
    // Commas and spaces both separate group numbers. Of the three controlled groups only the first
    // is kept: the second has no link function and the third no numbers. Its linkEnabledValue is
    // -1 because the XML gives none.
    const sCONTROL_PARAM param = Read({R"(<P><LinkGroups>3, 4</LinkGroups><LinkGroupsThisParamControls>
        <Group><GroupNumbers>1 2</GroupNumbers><LinkFunction>Relative</LinkFunction></Group>
        <Group><GroupNumbers>5</GroupNumbers></Group><Group><LinkFunction>Reverse</LinkFunction></Group>
        </LinkGroupsThisParamControls></P>)"});
    EXPECT_THAT(param.GetLinkGroups(), ElementsAre(3, 4));
    ASSERT_EQ(param.GetControlledLinkGroups().size(), 1u);
    EXPECT_THAT(param.GetControlledLinkGroups()[0].groupNumbers, ElementsAre(1, 2));
    EXPECT_EQ(param.GetControlledLinkGroups()[0].linkEnabledValue, -1);
}

TEST_F(ParamXML, WhatIsWrittenReadsBack) {
    const char* text =
        R"(<P Name="Gain"><Scale><Minimum>0.123456</Minimum><Maximum>7</Maximum><Resolution>0.01</Resolution>
        <ScaleType>logarithmic</ScaleType></Scale><Flags><Drag/><NoDisplay/></Flags><InitialValue Type="RealWorld">2</InitialValue>
        <Label>G</Label><Units>dB</Units><DisplayFunction>DisplayFloat2</DisplayFunction><ExtensionClass Type="Meter"/>
        <DrawClass Type="GraphData" DataType="double"><DataSize>4</DataSize></DrawClass></P>)";
    const sCONTROL_PARAM first = Read({text});
    sCONTROL_PARAMXML writer(container, display, scales, mouseDeltas, drawClasses, extensions);
    writer.ReadDataFromMembers(first);
    XML::CXMLElement written("P");
    writer.WriteToXML(&written);
    // The text gave no reset value, so none is written. The maximum comes out as plain "7",
    // without padding zeros.
    EXPECT_EQ(written.SubElement("ResetValue"), nullptr);
    EXPECT_STREQ(written.SubElement("Scale")->SubElementText("Maximum"), "7");

    sCONTROL_PARAM second;
    // The same object is used for reading, so its data from the first parameter must go first.
    // Otherwise anything missing from the written XML would be filled in from them and the loss
    // would go unnoticed.
    writer.MembersDefaults();
    writer.ReadFromXML(&written);
    writer.WriteDataToMembers(second);
    // These comparisons are exact, so the scale has to be written with enough digits to restore
    // the same doubles; 0.123456 would expose rounding to a few decimals.
    EXPECT_EQ(second.StateToRealWorld(0), first.StateToRealWorld(0));
    EXPECT_EQ(second.dRealWorld[eSetupB], first.dRealWorld[eSetupB]);
    EXPECT_EQ(second.dResetRealWorld, first.dResetRealWorld);
    EXPECT_EQ(second.GetFlags(), first.GetFlags());
    EXPECT_EQ(second.GetGraphSize(eSetupA), 4u);
    EXPECT_NE(second.GetParamExtension(), nullptr);
}

TEST_F(ParamXML, CopiesStandOnTheirOwn) {
    // Declared outside the block so that it outlives its source. A display function still tied to
    // the source would reach into a destroyed object at UpdateValueString.
    sCONTROL_PARAM copy;
    {
        sCONTROL_PARAM source;
        ReadInto(source, {R"(<P Name="Same"><DisplayFunction>DisplayTheSame</DisplayFunction>
            <DrawClass Type="GraphData" DataType="double"><DataSize>4</DataSize></DrawClass></P>)"});
        source.SetValueString("as is");
        copy = source;
    }
    copy.UpdateValueString(eSetupA);
    EXPECT_STREQ(copy.GetStringValue().c_str(), "as is");
    EXPECT_EQ(copy.GetGraphSize(eSetupB), 4u);

    std::vector<sCONTROL_PARAM> grown(1);
    ReadInto(grown[0],
             {R"(<P><DisplayFunction>DisplayRealWorldString</DisplayFunction><Scale><Resolution>2</Resolution>
        <ScaleType>toggle</ScaleType></Scale><DisplayStrings><RealWorld String="Off" Value="0"/></DisplayStrings></P>)"});
    // Asking for one more than the capacity forces a reallocation, which gives the parameter a new
    // address. Its display function must follow: it looks up the name of the current value, 0, in
    // the parameter's own strings and finds "Off".
    grown.reserve(grown.capacity() + 1);
    grown[0].UpdateValueString(eSetupA);
    EXPECT_STREQ(grown[0].GetStringValue().c_str(), "Off");
}

} // namespace
