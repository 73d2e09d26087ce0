/*
 * Converts one control assignment to and from an XML element. Attributes carry the keyswitch mark
 * and the control's identity, either a parameter number or a name; the other values are
 * sub-elements. Reading only turns the keyswitch and lead-parameter flags on, so an object that is
 * read again keeps them.
 */
#include "Presets/PresetControlData.h"

#include "Automation/MidiEvent.h"
#include "XML/Values.h"

namespace kvKelvoV13_1_0_186::Preset {

void sPresetControlData::ReadFromXML(const XML::CXMLElement* element) {
    // The attribute's presence decides, not its value: "0" sets the flag too.
    if (element->AttribExists("Keyswitch")) m_Keyswitch = true;
    if (element->AttribExists("LeadParam")) {
        m_IsLeadParam = true;
        element->GetAttrib("LeadParam", m_LeadParam);
    } else {
        element->GetAttrib("Name", m_Name);
    }
    XML::ReadSubElements<int>(*element, {{"MIDIChannel", m_MIDIChannel},
                                         {"MIDIControlID", m_MIDIControlID},
                                         {"OnValue", m_OnValue},
                                         {"OffValue", m_OffValue},
                                         {"TransposedNote", m_TransposedNote},
                                         {"ChoiceID", m_ChoiceID}});
    // These two need conversion from text to a flag or an event type; of repeated children, the
    // last one counts.
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Latching") XML::ReadFromXML_Bool(child, m_Latching);
        if (child->m_Name == "MIDIEventType")
            m_MIDIEventType = kvMIDI::StringToMIDIEventType(child->m_Text.c_str());
    }
}

XML::CXMLElement* sPresetControlData::WriteToXML(XML::CXMLElement* element) const {
    const auto add = [element](const char* name, int value) { element->Add(name, value, std::dec); };
    // Without the flag these four are left out, so a fresh object reads them back as -1.
    if (m_Keyswitch) {
        element->AddAttrib("Keyswitch", 1);
        add("OnValue", m_OnValue);
        add("OffValue", m_OffValue);
        add("TransposedNote", m_TransposedNote);
        add("ChoiceID", m_ChoiceID);
    }
    if (m_IsLeadParam) {
        element->AddAttrib("LeadParam", m_LeadParam);
        element->Add("Latching", m_Latching);
    } else {
        element->AddAttrib("Name", m_Name.c_str());
    }
    add("MIDIChannel", m_MIDIChannel);
    add("MIDIControlID", m_MIDIControlID);
    element->Add("MIDIEventType", kvMIDI::MIDIEventTypeToString(m_MIDIEventType));
    return element;
}

} // namespace kvKelvoV13_1_0_186::Preset
