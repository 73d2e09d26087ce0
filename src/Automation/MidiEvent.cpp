/*
 * Fills MIDI events with data from the host and translates their types to and from the names in
 * one table, where a type's number is its index.
 */
#include "Automation/MidiEvent.h"

#include <cstring>
#include <iterator>
#include <string_view>

namespace kvKelvoV13_1_0_186::kvMIDI {

namespace {

/// By `MidiEventType`.
constexpr const char* kTypeNames[] = {
    "Unknown",          "Note Off",
    "Note On",          "Polyphonic Key Pressure",
    "Control Change",   "Program Change",
    "Channel Pressure", "Pitch Wheel Change",
    "System Exclusive", "Universal RealTime System Exclusive",
};

} // namespace

KelvoMidiEvent::~KelvoMidiEvent() = default;

unsigned char* KelvoMidiEvent::GetEventData() { return m_Data; }

int KelvoMidiEvent::GetEventDataLength() { return sizeof(m_Data); }

void KelvoMidiEvent::SetAll(int version, unsigned timeStamp, unsigned type, int channel,
                            const unsigned char* data, unsigned char* extra) {
    m_Version = version;
    m_TimeStamp = timeStamp;
    m_Type = type;
    m_Channel = channel;
    // `memmove` allows `data` to point into this very event, such as at the result of
    // `GetEventData`. A pointer that isn't null must have four readable bytes, even for a shorter
    // message.
    if (data)
        std::memmove(m_Data, data, sizeof(m_Data));
    else
        std::memset(m_Data, 0, sizeof(m_Data));
    m_Extra = extra;
}

const char* MIDIEventTypeToString(int type) {
    return kTypeNames[type > 0 && type < int{std::size(kTypeNames)} ? type : 0];
}

int StringToMIDIEventType(const char* name) {
    // Entry 0 is left out because an unmatched name ends in `eNone` anyway. The name must not be
    // null.
    for (int type = std::size(kTypeNames) - 1; type > 0; --type)
        if (name == std::string_view(kTypeNames[type])) return type;
    return KelvoMidiEvent::eNone;
}

} // namespace kvKelvoV13_1_0_186::kvMIDI
