/*
 * Follows MIDI events into parameter states. An event picks a slot by type and number, the slot
 * scales the value and lists the parameters it moves, and the controller stores their states along
 * with which parameters and which event changed. Learning fills a slot from the next suitable
 * event. The tests start with a single slot and a single parameter, then send events through the
 * whole controller.
 */
#include "Automation/MidiParamController.h"

#include <gmock/gmock.h>

#include <memory>

namespace {

using testing::ElementsAre;
using Type = MidiEventType;

// The status byte stays 0, as type and channel are passed separately. The local array ends with
// this call, which works because the event copies its bytes.
kvMIDI::KelvoMidiEvent Event(unsigned type, unsigned char first, unsigned char second, int channel = 1) {
    const unsigned char data[] = {0, first, second, 0};
    return {0, 0, type, channel, data, nullptr};
}

class MidiParams : public testing::Test {
protected:
    // Use it only for types that have slots, as the pointer is dereferenced unchecked. An event on
    // channel 1, the default of Event, reaches these same slots.
    MidiController& Slot(Type type, int number) { return *midi->GetController(0, type, number); }

    const std::unique_ptr<MidiParamController> midi = std::make_unique<MidiParamController>();
};

TEST(MidiController, ListsItsParametersOnceInDescendingOrder) {
    MidiController slot;
    for (const int param : {5, 9, 7}) EXPECT_TRUE(slot.AddParam(param));
    // 7 is already listed, while -1 and 700 lie outside the parameter range.
    for (const int param : {7, -1, 700}) EXPECT_FALSE(slot.AddParam(param)) << param;
    EXPECT_EQ(slot.GetNumMappedParams(), 3);
    slot.RemoveParam(9);
    // Removing 9 from 9, 7, 5 closes the gap, and -1 marks the free places behind the last entry.
    EXPECT_THAT(std::vector(slot.GetMappedParams().begin(), slot.GetMappedParams().begin() + 3),
                ElementsAre(7, 5, -1));

    slot.RemoveAllParams();
    EXPECT_TRUE(slot.AddParam(0));
    EXPECT_TRUE(slot.ControlsParam(0));
    // Parameter 0 is controlled by the slot but does not count as a mapped one.
    EXPECT_FALSE(slot.HasMappedParams());
    // With parameter 0 already in, this brings the list to MaxParams entries, and after that an
    // add is refused.
    for (int param = 1; param < MidiController::MaxParams; ++param) EXPECT_TRUE(slot.AddParam(param));
    EXPECT_FALSE(slot.AddParam(99));
}

TEST(MidiController, ScalesItsInput) {
    MidiController slot;
    slot.SetScale(0, 100);
    slot.SetOutputScale(0.5, 1);
    // 50 of 0 to 100 is 0.5, and 0.5 + 0.5 * (1 - 0.5) gives 0.75 on the output scale.
    EXPECT_DOUBLE_EQ(slot.GetScaledVal(50), 0.75);
    slot.m_NotLatching = false;
    // In a latching slot a zero is a release, and -1 tells the caller to leave the parameter
    // alone.
    EXPECT_EQ(slot.GetScaledVal(0), -1);
    slot.m_NotLatching = true;
    // An input range without width gives the low end of the output scale instead of dividing by
    // zero.
    slot.SetScale(64, 64);
    EXPECT_EQ(slot.GetScaledVal(64), 0.5);
}

TEST(ControlledParam, LatchesAndNeverDividesByZero) {
    ControlledParam param(3);
    param.SetLatching(true);
    EXPECT_EQ(param.GetState(1), 1); // pressed: on
    EXPECT_EQ(param.GetState(0), 1); // released
    EXPECT_EQ(param.GetState(1), 0); // pressed again: off
    param.SetStateScale(4, 4);
    EXPECT_EQ(param.GetStateNormalized(), 0);
}

TEST_F(MidiParams, OnlyTypesWithSlotsAreFound) {
    // Note-offs share the slots of note-ons, and channel pressure has a single slot whatever its
    // first byte says.
    EXPECT_EQ(midi->GetController(Event(Type::eNoteOff, 60, 0)), &Slot(Type::eNoteOn, 60));
    EXPECT_EQ(midi->GetController(Event(Type::eChannelPressure, 99, 0)), &Slot(Type::eChannelPressure, 0));
    // 0xFFFFFFFF would turn into -1 as a signed number and slip past a check of the upper bound
    // alone.
    for (const unsigned type : {0u, 5u, 8u, 15u, 16u, 99u, 0xFFFFFFFFu})
        EXPECT_EQ(midi->GetController(Event(type, 0, 0)), nullptr) << type;
    EXPECT_EQ(midi->GetController(Event(Type::eControlChange, 128, 0)), nullptr);
    for (const int channel : {-1, 16})
        EXPECT_EQ(midi->GetController(Event(Type::eControlChange, 7, 0, channel)), nullptr);
}

TEST_F(MidiParams, TheNextControllerIsLearnedAndThenMovesTheParameter) {
    Slot(Type::eNoteOn, 60).AddParam(3);
    midi->SetShouldSendToProcess(false);
    // Starting to learn removes what moved the parameter before, so note 60 is free again, and
    // until something is learned controller 7 moves nothing.
    midi->StartMidiLearn(3);
    EXPECT_TRUE(midi->IsLearning(3));
    EXPECT_FALSE(midi->NoteHasMappedParams(60, 0));
    EXPECT_FALSE(midi->SendMidiController(Event(Type::eControlChange, 7, 127)));

    // Neither a note nor an unknown type is learned, and learning goes on. -1 asks whether any
    // parameter is being learned.
    midi->SendMidiForLearning(Event(Type::eNoteOn, 60, 1));
    midi->SendMidiForLearning(Event(99, 0, 0));
    EXPECT_TRUE(midi->IsLearning(-1));
    // Lowered once more, so that the raised flag below can only come from the learning itself.
    midi->SetShouldSendToProcess(false);
    midi->SendMidiForLearning(Event(Type::eControlChange, 7, 1));
    EXPECT_FALSE(midi->IsLearning(-1));
    EXPECT_TRUE(midi->GetShouldSendToProcess());
    ASSERT_EQ(midi->GetControllerList(3).size(), 1u);
    EXPECT_EQ(midi->GetControllerList(3)[0].m_Number, 7);

    EXPECT_TRUE(midi->SendMidiController(Event(Type::eControlChange, 7, 127)));
    EXPECT_EQ(midi->GetParam(3).GetState(0), 1);
    EXPECT_EQ(midi->GetChangedParams()[0], 3);
}

TEST_F(MidiParams, ParametersOutOfRangeAreNeverTouched) {
    for (const int param : {-1, 700}) {
        midi->StartMidiLearn(param);
        EXPECT_EQ(midi->GetLearnedParam(), -1);
        // Out of range, GetParam still returns something that can be written to, but the state is
        // not kept.
        midi->GetParam(param).SetState(1);
        EXPECT_EQ(midi->GetParam(param).GetState(0), 0);
    }
    for (const int note : {-1, 128}) EXPECT_FALSE(midi->NoteHasMappedParams(note, 0));
}

TEST_F(MidiParams, EventsBecomeStates) {
    // Any velocity above 0 is fully on, and a note-off is 0 whatever its velocity. Pitch bend has
    // its high bits in the second byte, so 64 is the middle. Controller 64 acts as a switch, while
    // 7 is divided by 127. Channel pressure is (first * 127 + second) / 16129: 0 and 127 give 127
    // / 16129, 127 and 0 give 1.
    const struct {
        unsigned type;
        unsigned char first, second;
        double state;
    } cases[] = {
        {Type::eNoteOn, 60, 1, 1},
        {Type::eNoteOn, 60, 0, 0},
        {Type::eNoteOff, 60, 90, 0},
        {Type::ePitchWheelChange, 0, 64, 0.5},
        {Type::ePitchWheelChange, 0, 0, 0},
        {Type::eControlChange, 64, 1, 1},
        {Type::eControlChange, 7, 1, 1 / 127.0},
        {Type::eChannelPressure, 0, 127, 127 / 16129.0},
        {Type::eChannelPressure, 127, 0, 1},
    };
    for (const auto& [type, first, second, state] : cases) {
        const auto event = Event(type, first, second);
        midi->GetController(event)->AddParam(5);
        EXPECT_TRUE(midi->SendMidiController(event));
        EXPECT_DOUBLE_EQ(midi->GetParam(5).GetState(0), state) << type << " " << int(first);
    }
}

TEST_F(MidiParams, AReleasedLatchChangesNothingButIsReported) {
    MidiController& slot = Slot(Type::eControlChange, 7);
    slot.AddParam(5);
    slot.m_NotLatching = false;
    midi->GetParam(5).SetState(0.25);
    // The slot scales this 0 to -1, so the state stays at 0.25 and the result is false, but the
    // parameter is still listed as changed.
    EXPECT_FALSE(midi->SendMidiController(Event(Type::eControlChange, 7, 0)));
    EXPECT_EQ(midi->GetParam(5).GetState(0), 0.25);
    EXPECT_EQ(midi->GetChangedParams()[0], 5);
}

TEST_F(MidiParams, NotesAreTransposedInTheStoredEvent) {
    Slot(Type::eNoteOn, 60).SetOutNoteNum(48);
    midi->SendMidiController(Event(Type::eNoteOn, 60, 90));
    EXPECT_TRUE(midi->HasMidiChanged());
    EXPECT_EQ(midi->GetChangedMidi().GetEventData()[1], 48);
    EXPECT_EQ(midi->GetChangedMidi().GetEventData()[2], 90);
    // Note 61 has no output note, and the change flag of the previous event must not survive this
    // one.
    midi->SendMidiController(Event(Type::eNoteOn, 61, 90));
    EXPECT_FALSE(midi->HasMidiChanged());
}

TEST_F(MidiParams, MappingsAreRemovedByKind) {
    // Maps parameter 5 to one note and one other controller, then lowers the flag so that each
    // removal has to raise it. Mappings still there from the case before are simply not added
    // twice.
    const auto map = [&] {
        Slot(Type::eNoteOn, 1).AddParam(5);
        Slot(Type::eControlChange, 1).AddParam(5);
        midi->SetShouldSendToProcess(false);
    };
    const auto left = [&] {
        return std::pair(midi->GetNoteControllerList(5).size(), midi->GetControllerList(5).size());
    };
    const struct {
        void (*remove)(MidiParamController&);
        size_t notes, others;
    } cases[] = {
        {[](MidiParamController& m) { m.RemoveAllMappedNotes(); }, 0, 1},
        {[](MidiParamController& m) { m.RemoveAllMappedParamsExceptNotes(); }, 1, 0},
        {[](MidiParamController& m) { m.RemoveAllMappedParams(); }, 0, 0},
        {[](MidiParamController& m) { m.RemoveParamFromAllControls(5); }, 0, 0},
        {[](MidiParamController& m) { m.RemoveParamFromAllControlsExceptNotes(5); }, 1, 0},
    };
    for (const auto& [remove, notes, others] : cases) {
        map();
        remove(*midi);
        EXPECT_EQ(left(), std::pair(notes, others));
        EXPECT_TRUE(midi->GetShouldSendToProcess());
    }
    map();
    midi->ResetAllMappings();
    EXPECT_EQ(left(), std::pair(size_t{0}, size_t{0}));
    // Unlike the removals above, a full reset does not ask for the mappings to be sent.
    EXPECT_FALSE(midi->GetShouldSendToProcess());
}

} // namespace
