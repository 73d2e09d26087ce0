/*
 * Runs a control's XML through ReadFromXML and WriteToXML and compares the text, so a loss in
 * either direction shows as a difference. A second test looks at the fields themselves after
 * reading odd attributes.
 */
#include "Presets/PresetControlData.h"

#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

std::string Written(const char* xml) {
    Preset::sPresetControlData data;
    const XML::CXMLElement element = XMLText::Element(xml);
    data.ReadFromXML(&element);
    XML::CXMLElement out("Control");
    return XMLText::Text(*data.WriteToXML(&out));
}

TEST(PresetControlData, IsWrittenAsItWasRead) {
    for (const char* xml : {
             R"(<Control Keyswitch="1" LeadParam="5"><OnValue>3</OnValue><OffValue>-1</OffValue>)"
             R"(<TransposedNote>48</TransposedNote><ChoiceID>2</ChoiceID><Latching>true</Latching>)"
             R"(<MIDIChannel>1</MIDIChannel><MIDIControlID>60</MIDIControlID>)"
             R"(<MIDIEventType>Note On</MIDIEventType></Control>)",
             R"(<Control Name="Gain"><MIDIChannel>0</MIDIChannel><MIDIControlID>7</MIDIControlID>)"
             R"(<MIDIEventType>Unknown</MIDIEventType></Control>)",
         })
        EXPECT_EQ(Written(xml), xml);
}

TEST(PresetControlData, AttributesCountByTheirPresence) {
    Preset::sPresetControlData data;
    const XML::CXMLElement element = XMLText::Element(
        R"(<Control Keyswitch="0" LeadParam="5" Name="Gain"><MIDIEventType>note on</MIDIEventType></Control>)");
    // Keyswitch="0" still sets the flag, because the attribute is there at all. Name is dropped
    // beside the other two, "note on" in lower case ends as type 0, and the absent OnValue reads
    // as -1.
    data.ReadFromXML(&element);
    EXPECT_TRUE(data.m_Keyswitch);
    EXPECT_EQ(data.m_LeadParam, 5);
    EXPECT_TRUE(data.m_Name.empty());
    EXPECT_EQ(data.m_MIDIEventType, 0);
    EXPECT_EQ(data.m_OnValue, -1);
}

} // namespace
