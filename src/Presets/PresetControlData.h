#pragma once

#include "Core/FixedString.h"

namespace kvKelvoV13_1_0_186 {

namespace XML {
class CXMLElement;
}

namespace Preset {

/// One MIDI or control-surface assignment that a preset stores with a setup: which event moves which control.
struct KELVO_API sPresetControlData {
    /// Keeps the fields that the element has nothing for.
    void ReadFromXML(const XML::CXMLElement* element);
    /// Adds to the element and returns it.
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const;

    bool m_IsLeadParam = false; ///< the control is known by its parameter, not by its name
    bool m_Latching = false;
    bool m_Keyswitch = false;
    int m_LeadParam = -1;
    KCFixedString<127> m_Name;
    int m_MIDIChannel = 0;
    int m_MIDIEventType = 0;
    int m_MIDIControlID = 0;

    // Of a keyswitch.
    int m_OnValue = -1;
    int m_OffValue = -1;
    int m_TransposedNote = -1;
    int m_ChoiceID = -1;
};

} // namespace Preset
} // namespace kvKelvoV13_1_0_186
