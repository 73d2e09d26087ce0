#pragma once

#include "Automation/MidiEvent.h"

#include <array>
#include <initializer_list>
#include <utility>
#include <vector>

/// The tables by which a plug-in lets MIDI events move its parameters in real time. They hold no lock: the
/// GUI and the sender of events call them under the algorithm's update lock.
namespace kvKelvoV13_1_0_186 {

using MidiEventType = kvMIDI::KelvoMidiEvent::MidiEventType;

/// Which events reach a slot.
struct ControllerInfo {
    int m_Channel;
    int m_Number; ///< of the controller or note
    int m_Type;   ///< `MidiEventType`
};

/// What MIDI made of one parameter.
class KELVO_API ControlledParam {
public:
    explicit ControlledParam(int index = -1) : m_Index(index) {}
    /// Everything but the index.
    void Reset() { *this = ControlledParam(m_Index); }

    int GetIndex() const { return m_Index; }
    void SetIndex(int index) { m_Index = index; }
    bool GetIsLatching() const { return m_IsLatching; }
    void SetLatching(bool latching) { m_IsLatching = latching; }
    double GetMaxState() const { return m_MaxState; }
    void SetMaxState(double state) { m_MaxState = state; }
    void SetStateScale(int min, int max) {
        m_MinState = min;
        m_MaxState = max;
    }
    void SetStateStep(double step) { m_StateStep = step; }
    void SetReversed() { std::swap(m_MinState, m_MaxState); }

    void SetState(double state) { m_State = state; }
    /// 0 to 1; 0 when the range is empty.
    double GetStateNormalized() const;
    void SetStateFromNormalized(double state) { m_State = (m_MaxState - m_MinState) * state + m_MinState; }
    /// A press switches on, its release changes nothing, and the next press switches off.
    void SetStateLatching(double value);
    /// The value only matters to a latching parameter.
    double GetState(double value);

private:
    int m_Index;
    double m_State = 0;
    bool m_IsLatching = false;
    double m_MinState = 0;
    double m_MaxState = 1;
    double m_StateStep = 0;
};

/// One slot: a controller or note, and the parameters that it moves.
class KELVO_API MidiController {
public:
    static constexpr int MaxParams = 32;
    /// Indices of parameters that can be mapped are below it.
    static constexpr int NumParams = 700;
    using ParamList = std::array<int, MaxParams>;

    MidiController() { m_Params.fill(-1); }
    /// Everything but the channel, number and type.
    void Reset();

    void SetInfo(int channel, int number, MidiEventType type);
    ControllerInfo GetInfo() const { return {m_Channel, m_Number, m_Type}; }

    /// False when the parameter is there already, when the list is full and for an index out of range.
    bool AddParam(int param);
    void RemoveParam(int param);
    /// And the output note.
    void RemoveAllParams();
    bool ControlsParam(int param) const;
    int GetNumMappedParams() const;
    /// Parameter 0 alone doesn't count.
    bool HasMappedParams() const { return m_Params[0] > 0; }
    /// In descending order; -1 marks the free entries, which come last.
    const ParamList& GetMappedParams() const { return m_Params; }

    void SetScale(int minInput, int maxInput);
    void SetOutputScale(double minOutput, double maxOutput);
    double GetMinOutputVal() const { return m_MinOutput; }
    double GetMaxOutputVal() const { return m_MaxOutput; }
    /// From the input range to the output range. A latching slot gives -1 for the lowest input: a release.
    double GetScaledVal(int value) const;
    bool IsLatching() const { return !m_NotLatching; }

    void SetChoiceID(int id) { m_ChoiceID = id; }
    int GetChoiceID() const { return m_ChoiceID; }
    bool HasChoiceID() const { return m_ChoiceID != -1; }

    /// The note that replaces an incoming one; -1 for none.
    void SetOutNoteNum(int note) { m_OutputNote = note; }
    int GetTransposedNote() const { return m_OutputNote; }
    bool HasTransposedNote() const { return m_OutputNote != -1; }
    void DisableNoteOutput() { m_OutputNote = -1; }
    /// False when there is nothing to replace.
    bool SetMidiEventWithTransposedNote(kvMIDI::KelvoMidiEvent& event) const;

    bool m_NotLatching = true;

private:
    void SortParams();

    int m_Channel = 0;
    int m_Number = 0;
    MidiEventType m_Type = MidiEventType::eNone;
    ParamList m_Params;
    int m_MinInput = 0;
    int m_MaxInput = 127;
    int m_OutputNote = -1;
    int m_ChoiceID = -1;
    double m_MinOutput = 0;
    double m_MaxOutput = 1;
};

/// All slots and parameters of a plug-in. It takes half a megabyte: keep it on the heap.
class KELVO_API MidiParamController {
public:
    explicit MidiParamController(int unused = 0);

    /// The slot that an event reaches, or null. Note Off events reach the slot of their Note On, and every
    /// channel reaches the same slots.
    MidiController* GetController(int channel, MidiEventType type, int number);
    MidiController* GetController(int channel, MidiEventType type, const unsigned char* data);
    MidiController* GetController(const kvMIDI::KelvoMidiEvent& event);
    /// An index out of range gives a spare one that is of no consequence.
    ControlledParam& GetParam(int param);

    /// Frees the parameter from all slots; the next event but a note takes it. Parameter 0 is never learned.
    void StartMidiLearn(int param);
    void StopMidiLearn();
    /// For a negative index: whether any parameter is being learned.
    bool IsLearning(int param) const;
    int GetLearnedParam() const { return m_LearnedParam; }
    void SendMidiForLearning(const kvMIDI::KelvoMidiEvent& event);

    /// Moves the parameters of the event's slot. True when one changed; never while learning.
    bool SendMidiController(const kvMIDI::KelvoMidiEvent& event);
    /// The list of the slot that the last event reached: `MidiController::MaxParams` entries.
    const int* GetChangedParams() const { return m_ChangedParams.data(); }
    /// The last event that reached a slot, with its note replaced when the slot says so.
    kvMIDI::KelvoMidiEvent GetChangedMidi() const { return m_ChangedMidi; }
    bool HasMidiChanged() const { return m_HasMidiChanged; }

    std::vector<ControllerInfo> GetControllerList(int param) const;
    std::vector<ControllerInfo> GetNoteControllerList(int param) const;
    void FindParamInControllerType(std::vector<ControllerInfo>& out, int param, int unused, int type) const;
    bool NoteHasMappedParams(int note, int unused) const;

    void RemoveAllMappedParams();
    void RemoveAllMappedNotes();
    void RemoveAllMappedParamsExceptNotes();
    void RemoveParamFromAllControls(int param);
    void RemoveParamFromAllControlsExceptNotes(int param);
    /// Back to the state after construction, without raising the flag.
    void ResetAllMappings();

    /// Every change of the mapping raises it; the plug-in lowers it after sending the mapping to its process
    /// code.
    bool GetShouldSendToProcess() const { return m_ShouldSendToProcess; }
    void SetShouldSendToProcess(bool send) { m_ShouldSendToProcess = send; }

private:
    static constexpr int NumTypes = 16;
    static constexpr int SlotsPerType = 128;

    template <class Change> void ChangeSlots(std::initializer_list<int> types, Change change);

    std::array<std::array<MidiController, SlotsPerType>, NumTypes> m_Controllers;
    std::array<ControlledParam, MidiController::NumParams> m_Params;
    MidiController::ParamList m_ChangedParams{};
    kvMIDI::KelvoMidiEvent m_ChangedMidi;
    int m_LearnedParam = -1;
    bool m_ShouldSendToProcess = false;
    bool m_HasMidiChanged = false;
    ControlledParam m_SpareParam;
};

} // namespace kvKelvoV13_1_0_186
