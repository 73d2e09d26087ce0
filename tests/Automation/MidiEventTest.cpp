/*
 * Checks the helpers that turn status bytes into event types and types into names, and that an
 * event keeps its own copy of its data bytes.
 */
#include "Automation/MidiEvent.h"

#include <gtest/gtest.h>

namespace {

using kvMIDI::KelvoMidiEvent;

TEST(MidiEvent, StatusBytesGiveTheirType) {
    // The low four bits of 0xB3 are the channel and do not matter here. 0x45 has no top bit, so it
    // is a data byte and gives no type.
    EXPECT_EQ(kvMIDI::MIDICommandToMidiEventType(0xB3), KelvoMidiEvent::eControlChange);
    EXPECT_EQ(kvMIDI::MIDICommandToMidiEventType(0x80), KelvoMidiEvent::eNoteOff);
    EXPECT_EQ(kvMIDI::MIDICommandToMidiEventType(0xF8), KelvoMidiEvent::eSystemExclusive);
    EXPECT_EQ(kvMIDI::MIDICommandToMidiEventType(0x45), KelvoMidiEvent::eNone);
}

TEST(MidiEvent, NamesOfTypesReadBack) {
    for (int type = 1; type <= 9; ++type)
        EXPECT_EQ(kvMIDI::StringToMIDIEventType(kvMIDI::MIDIEventTypeToString(type)), type);
    for (const int type : {0, 10, -1}) EXPECT_STREQ(kvMIDI::MIDIEventTypeToString(type), "Unknown");
    // Names are compared with case, and the text given for unknown types reads back as 0.
    for (const char* name : {"note on", "Unknown", ""}) EXPECT_EQ(kvMIDI::StringToMIDIEventType(name), 0);
}

TEST(MidiEvent, DataIsCopiedAndNullClearsIt) {
    const unsigned char bytes[] = {0x91, 60, 100, 7};
    KelvoMidiEvent event(1, 2, KelvoMidiEvent::eNoteOn, 3, bytes, nullptr);
    EXPECT_EQ(event.GetEventDataLength(), 4);
    EXPECT_EQ(event.GetEventData()[1], 60);
    EXPECT_EQ(event.GetEventData()[3], 7);
    // Null data zeroes the stored bytes instead of keeping the old ones.
    event.SetAll(1, 2, KelvoMidiEvent::eNoteOn, 3, nullptr, nullptr);
    EXPECT_EQ(event.GetEventData()[1], 0);
}

} // namespace
