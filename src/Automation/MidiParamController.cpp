/*
 * Routes each incoming MIDI event to one slot of a table by type and number, scales its value and
 * writes the result to the parameters that the slot lists. `GetController` does the lookup both
 * for `SendMidiForLearning`, which adds the learned parameter to the slot, and for
 * `SendMidiController`, which keeps the list and the event for the getters to read afterwards.
 * While a parameter is being learned, events move nothing. Learning and the removal methods raise
 * one flag, by which the plug-in knows that the mapping must be sent on.
 */
#include "Automation/MidiParamController.h"

#include <algorithm>
#include <functional>

namespace kvKelvoV13_1_0_186 {

namespace {

constexpr double kReleasedLatch = -1;

bool IsMappable(int param) { return param >= 0 && param < MidiController::NumParams; }

/// The slots of a type; events of other types reach none.
int NumSlots(int type) {
    // A count of 0 makes `GetController` return null, which also keeps a type outside the enum, as
    // a host may send, from indexing the table.
    if (type >= MidiEventType::eNoteOff && type <= MidiEventType::eControlChange) return 128;
    return type == MidiEventType::eChannelPressure || type == MidiEventType::ePitchWheelChange ? 1 : 0;
}

using Types = std::initializer_list<int>;
constexpr Types kNoteTypes = {MidiEventType::eNoteOff, MidiEventType::eNoteOn};
constexpr Types kOtherTypes = {MidiEventType::ePolyphonicKeyPressure, MidiEventType::eControlChange,
                               MidiEventType::eChannelPressure, MidiEventType::ePitchWheelChange};

/// What the event says, in the range of its slot.
int ValueOf(const kvMIDI::KelvoMidiEvent& event) {
    constexpr int sustainPedal = 64;
    const int first = event.m_Data[1];
    const int second = event.m_Data[2];
    switch (event.GetMidiEventType()) {
    case MidiEventType::eNoteOff: return 0;
    // Velocity 0 is a release by MIDI convention; any other velocity counts as fully pressed.
    case MidiEventType::eNoteOn: return second != 0 ? 127 : 0;
    // Any pedal value but 0 becomes 127, so the pedal is either up or fully down.
    case MidiEventType::eControlChange: return first == sustainPedal && second != 0 ? 127 : second;
    case MidiEventType::eChannelPressure: return first * 127 + second; // it has one byte, the first
    // The first byte holds the low seven bits: 0 and 64 give the centre, 0, and 127 and 127 give
    // 63 * 128 + 127 = 8191.
    case MidiEventType::ePitchWheelChange: return (second - 64) * 128 + first;
    default: return second;
    }
}

} // namespace

double ControlledParam::GetStateNormalized() const {
    return m_MaxState == m_MinState ? 0 : (m_State - m_MinState) / (m_MaxState - m_MinState);
}

void ControlledParam::SetStateLatching(double value) {
    const double middle = (m_MaxState - m_MinState) / 2 + m_MinState;
    // With a range of 0 to 1, the values 1, 0, 1, 0 leave the states 1, 1, 0, 0: above the middle,
    // a low value is the release and keeps the maximum, while a high one is the next press.
    if (m_State > middle)
        m_State = value > middle ? m_MinState : m_MaxState;
    else
        m_State = value;
}

double ControlledParam::GetState(double value) {
    // For a latching parameter this is no plain read: each call with a high value may flip the
    // state.
    if (m_IsLatching) SetStateLatching(value);
    return m_State;
}

void MidiController::Reset() {
    const ControllerInfo info = GetInfo();
    *this = {};
    SetInfo(info.m_Channel, info.m_Number, static_cast<MidiEventType>(info.m_Type));
}

void MidiController::SetInfo(int channel, int number, MidiEventType type) {
    m_Channel = channel;
    m_Number = number;
    m_Type = type;
}

bool MidiController::AddParam(int param) {
    // The list is sorted in descending order, so its last entry is free unless the list is full.
    // Adding 7 to 9, 4, -1 gives 9, 7, 4.
    if (!IsMappable(param) || ControlsParam(param) || m_Params.back() != -1) return false;
    m_Params.back() = param;
    SortParams();
    return true;
}

void MidiController::RemoveParam(int param) {
    // Sorting moves the gap behind the remaining indices; counting stops at the first -1 and would
    // miss those after a gap.
    std::replace(m_Params.begin(), m_Params.end(), param, -1);
    SortParams();
}

void MidiController::RemoveAllParams() {
    m_Params.fill(-1);
    DisableNoteOutput();
}

bool MidiController::ControlsParam(int param) const {
    return param >= 0 && std::find(m_Params.begin(), m_Params.end(), param) != m_Params.end();
}

int MidiController::GetNumMappedParams() const {
    return static_cast<int>(std::find(m_Params.begin(), m_Params.end(), -1) - m_Params.begin());
}

void MidiController::SetScale(int minInput, int maxInput) {
    m_MinInput = minInput;
    m_MaxInput = maxInput;
}

void MidiController::SetOutputScale(double minOutput, double maxOutput) {
    m_MinOutput = minOutput;
    m_MaxOutput = maxOutput;
}

double MidiController::GetScaledVal(int value) const {
    // Comes before the test for an empty range, so that a latching slot reports its release even
    // then.
    if (IsLatching() && value == m_MinInput) return kReleasedLatch;
    if (m_MaxInput == m_MinInput) return m_MinOutput;
    // As a double it keeps the division from truncating. The centre of the pitch wheel gives (0 +
    // 8192) / 16384 = 0.5 of the output range. Inputs outside the range aren't clamped.
    const double minInput = m_MinInput;
    return (value - minInput) / (m_MaxInput - minInput) * (m_MaxOutput - m_MinOutput) + m_MinOutput;
}

bool MidiController::SetMidiEventWithTransposedNote(kvMIDI::KelvoMidiEvent& event) const {
    if (!HasTransposedNote()) return false;
    event.m_Data[1] = static_cast<unsigned char>(m_OutputNote);
    event.m_Extra = nullptr;
    return true;
}

void MidiController::SortParams() { std::sort(m_Params.begin(), m_Params.end(), std::greater()); }

MidiParamController::MidiParamController(int) {
    m_ChangedParams.fill(-1);
    // The indices must be set once here, since `ControlledParam::Reset` keeps them.
    for (int i = 0; i < MidiController::NumParams; ++i) m_Params[i].SetIndex(i);
    ResetAllMappings();
}

MidiController* MidiParamController::GetController(int channel, MidiEventType type, int number) {
    // Must precede the lookup, so that a release finds the mapping made for its Note On.
    if (type == MidiEventType::eNoteOff) type = MidiEventType::eNoteOn;
    if (channel < 0 || channel > 15 || number < 0 || number >= NumSlots(type)) return nullptr;
    return &m_Controllers[type][number];
}

MidiController* MidiParamController::GetController(int channel, MidiEventType type,
                                                   const unsigned char* data) {
    // For these types the first data byte is part of the value and no number, so they share slot
    // 0.
    const bool hasNumber = type < MidiEventType::eProgramChange || type > MidiEventType::ePitchWheelChange;
    return GetController(channel, type, hasNumber ? data[1] : 0);
}

MidiController* MidiParamController::GetController(const kvMIDI::KelvoMidiEvent& event) {
    return GetController(event.GetMidiChannel(), static_cast<MidiEventType>(event.GetMidiEventType()),
                         event.m_Data);
}

ControlledParam& MidiParamController::GetParam(int param) {
    if (IsMappable(param)) return m_Params[param];
    // Cleared on each such call, so nothing written through an earlier reference carries over.
    m_SpareParam = ControlledParam();
    return m_SpareParam;
}

void MidiParamController::StartMidiLearn(int param) {
    if (!IsMappable(param)) return;
    // Raises the flag too, so the process code also learns of the removal before an event
    // completes the learning.
    RemoveParamFromAllControls(param);
    m_LearnedParam = param;
}

void MidiParamController::StopMidiLearn() {
    m_LearnedParam = -1;
    m_ShouldSendToProcess = true;
}

bool MidiParamController::IsLearning(int param) const {
    return param < 0 ? m_LearnedParam > 0 : m_LearnedParam == param;
}

void MidiParamController::SendMidiForLearning(const kvMIDI::KelvoMidiEvent& event) {
    if (!IsLearning(-1)) return;
    const unsigned type = event.GetMidiEventType();
    if (type == MidiEventType::eNoteOff || type == MidiEventType::eNoteOn) return;
    MidiController* const slot = GetController(event);
    // An event without a slot, or one whose slot is full, leaves the learning active for the next
    // event.
    if (slot && slot->AddParam(m_LearnedParam)) StopMidiLearn();
}

bool MidiParamController::SendMidiController(const kvMIDI::KelvoMidiEvent& event) {
    if (IsLearning(-1)) return false;
    const MidiController* const slot = GetController(event);
    if (!slot) return false;
    const double state = slot->GetScaledVal(ValueOf(event));
    // Stored before the check for a release, so the getters describe this event even when the
    // result is false. After the earlier returns they still describe a previous one.
    m_ChangedParams = slot->GetMappedParams();
    m_ChangedMidi = event;
    m_HasMidiChanged = slot->SetMidiEventWithTransposedNote(m_ChangedMidi);
    if (state == kReleasedLatch) return false;
    const int count = slot->GetNumMappedParams();
    // The indices need no check: `AddParam` admits only those below `NumParams`.
    for (int i = 0; i < count; ++i) m_Params[m_ChangedParams[i]].SetStateFromNormalized(state);
    // Tells that the slot has parameters, not that their states differ from before.
    return count != 0;
}

std::vector<ControllerInfo> MidiParamController::GetControllerList(int param) const {
    std::vector<ControllerInfo> found;
    for (const int type : kOtherTypes) FindParamInControllerType(found, param, 0, type);
    return found;
}

std::vector<ControllerInfo> MidiParamController::GetNoteControllerList(int param) const {
    std::vector<ControllerInfo> found;
    for (const int type : kNoteTypes) FindParamInControllerType(found, param, 0, type);
    return found;
}

void MidiParamController::FindParamInControllerType(std::vector<ControllerInfo>& out, int param, int,
                                                    int type) const {
    // The bound comes from the type, so a type without slots adds nothing to `out`.
    for (int number = 0; number < NumSlots(type); ++number)
        if (m_Controllers[type][number].ControlsParam(param))
            out.push_back(m_Controllers[type][number].GetInfo());
}

bool MidiParamController::NoteHasMappedParams(int note, int) const {
    return note >= 0 && note < SlotsPerType && m_Controllers[MidiEventType::eNoteOn][note].HasMappedParams();
}

template <class Change>
void MidiParamController::ChangeSlots(std::initializer_list<int> types, Change change) {
    for (const int type : types)
        for (int number = 0; number < NumSlots(type); ++number) change(m_Controllers[type][number]);
    // Raised even when no slot held the parameter, as the slots don't report whether they changed.
    m_ShouldSendToProcess = true;
}

void MidiParamController::RemoveAllMappedParams() {
    RemoveAllMappedNotes();
    RemoveAllMappedParamsExceptNotes();
}
void MidiParamController::RemoveAllMappedNotes() {
    // Also drops the output notes, but scales, latching and choice IDs stay.
    ChangeSlots(kNoteTypes, [](MidiController& slot) { slot.RemoveAllParams(); });
}
void MidiParamController::RemoveAllMappedParamsExceptNotes() {
    ChangeSlots(kOtherTypes, [](MidiController& slot) { slot.RemoveAllParams(); });
}
void MidiParamController::RemoveParamFromAllControls(int param) {
    ChangeSlots(kNoteTypes, [param](MidiController& slot) { slot.RemoveParam(param); });
    RemoveParamFromAllControlsExceptNotes(param);
}
void MidiParamController::RemoveParamFromAllControlsExceptNotes(int param) {
    ChangeSlots(kOtherTypes, [param](MidiController& slot) { slot.RemoveParam(param); });
}

void MidiParamController::ResetAllMappings() {
    for (int type = 0; type < NumTypes; ++type)
        for (int number = 0; number < SlotsPerType; ++number) {
            MidiController& slot = m_Controllers[type][number];
            slot.SetInfo(0, number, static_cast<MidiEventType>(type));
            // Follows `SetInfo` because it keeps the channel, number and type while restoring the
            // rest.
            slot.Reset();
        }
    // These scales must follow the loop, which sets every slot to 0 to 127. They match `ValueOf`:
    // full channel pressure is 127 * 127 = 16129.
    m_Controllers[MidiEventType::eChannelPressure][0].SetScale(0, 16129);
    m_Controllers[MidiEventType::ePitchWheelChange][0].SetScale(-8192, 8192);
    for (ControlledParam& param : m_Params) param.Reset();
}

} // namespace kvKelvoV13_1_0_186
