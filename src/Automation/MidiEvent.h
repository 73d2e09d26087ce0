#pragma once

#include "Export.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186::kvMIDI {

/// A MIDI event as the host hands it to a plug-in.
struct KELVO_API KelvoMidiEvent {
    enum MidiEventType : int {
        eNone = 0,
        eNoteOff = 1,
        eNoteOn = 2,
        ePolyphonicKeyPressure = 3,
        eControlChange = 4,
        eProgramChange = 5,
        eChannelPressure = 6,
        ePitchWheelChange = 7,
        eSystemExclusive = 8,
        eUniversalRealTimeSystemExclusive = 9,
    };

    KelvoMidiEvent() = default;
    /// Copies four bytes of data; null stands for zeros.
    KelvoMidiEvent(int version, unsigned timeStamp, unsigned type, int channel, const unsigned char* data,
                   unsigned char* extra) {
        SetAll(version, timeStamp, type, channel, data, extra);
    }
    KelvoMidiEvent(const KelvoMidiEvent&) = default;
    KelvoMidiEvent& operator=(const KelvoMidiEvent&) = default;
    virtual ~KelvoMidiEvent();

    /// The status byte and the two data bytes as received, and one more.
    virtual unsigned char* GetEventData();
    virtual int GetEventDataLength();

    void SetAll(int version, unsigned timeStamp, unsigned type, int channel, const unsigned char* data,
                unsigned char* extra);
    void SetTimeStamp(unsigned timeStamp) { m_TimeStamp = timeStamp; }
    unsigned GetTimeStamp() const { return m_TimeStamp; }
    /// Comes from the host: it may be no `MidiEventType`.
    unsigned GetMidiEventType() const { return m_Type; }
    int GetMidiChannel() const { return m_Channel; }

    int m_Version = 0;
    uint32_t m_TimeStamp = 0;
    uint32_t m_Type = eNone;
    int m_Channel = 1;
    unsigned char m_Data[4] = {};
    unsigned char* m_Extra = nullptr; ///< further data, which stays the host's
};

/// The type by the upper half of a status byte; below 0x80 it is none.
constexpr KelvoMidiEvent::MidiEventType MIDICommandToMidiEventType(unsigned char status) {
    return static_cast<KelvoMidiEvent::MidiEventType>(status < 0x80 ? 0 : (status >> 4) - 7);
}

/// As presets name it; "Unknown" for a type without a name.
KELVO_API const char* MIDIEventTypeToString(int type);
/// 0 for any other text.
KELVO_API int StringToMIDIEventType(const char* name);

} // namespace kvKelvoV13_1_0_186::kvMIDI
