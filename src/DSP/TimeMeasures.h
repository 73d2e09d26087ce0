#pragma once

#include "Export.h"

namespace kvKelvoV13_1_0_186 {

struct KCMusicInfo;

enum eNoteLengths : int { eNotePlain = 0, eNoteDotted = 1, eNoteTriplet = 2 };

/// A position in music, counted from 0.
struct KSMeasuresDetails {
    double m_Unused = 0;
    double m_Bars = 0;
    double m_Beats = 0;
    double m_Ticks = 0;
    double m_Position = 0; ///< in bars
    double m_BeatFraction = 0;
    double m_BeatDenominator = 0; ///< of what the beats count: 4 for quarter notes
    double m_NoteLengthMultiplier = 0;
};

struct KSTimeHMSm {
    double m_Unused = 0;
    double m_Hours = 0;
    double m_Minutes = 0;
    double m_Seconds = 0;
    double m_Milliseconds = 0;
};

/// Converts between samples, bars and beats, and clock time, for one tempo and time signature. A quarter note
/// has 960 ticks.
///
/// Tempo, resolution, denominator and every other divisor must not be 0: until then each conversion returns
/// eOutOfRangeNumber and changes nothing, and the lengths stay as they were.
class KELVO_API KUTimeMeasuresConverter {
public:
    KUTimeMeasuresConverter();
    KUTimeMeasuresConverter(double sampleRate, const KCMusicInfo& music, eNoteLengths noteLength);
    /// The tempo in quarter notes a minute; it is divided by the resolution.
    KUTimeMeasuresConverter(double sampleRate, double tempo, double resolution, double numerator,
                            double denominator, eNoteLengths noteLength);
    KUTimeMeasuresConverter(const KUTimeMeasuresConverter&) = default;
    KUTimeMeasuresConverter& operator=(const KUTimeMeasuresConverter&) = default;
    /// Keeps the sample rate and the note length.
    KUTimeMeasuresConverter& operator=(const KCMusicInfo& music);
    virtual ~KUTimeMeasuresConverter();

    void SetAllTimeMeasures(const KCMusicInfo& music, double sampleRate, eNoteLengths noteLength);
    void SetSampleRate(double rate) { Set(m_SampleRate, rate); }
    void SetTempo(double tempo) { Set(m_Tempo, tempo); }
    void SetResolution(double resolution) { Set(m_Resolution, resolution); }
    void SetTimeSigNum(double numerator) { Set(m_Numerator, numerator); }
    void SetTimeSigDen(double denominator) { Set(m_Denominator, denominator); }
    /// Lengthens or shortens notes that are converted to samples, unless that makes them a bar or longer.
    void SetNoteLengthModifiers(eNoteLengths noteLength);

    double GetNumOfSamplesInOneBar() const { return m_SamplesPerBar; }
    double GetNumOfSamplesInOneBeat() const { return m_SamplesPerBeat; }
    double GetNumOfSamplesInOneTick() const { return m_SamplesPerTick; }
    double GetNumOfTicksInOneBeat() const { return m_TicksPerBeat; }

    /// Snapping moves to the nearest beat. Within the first bar a position between beats is given as a note
    /// length instead: so many 64th notes, or fewer longer ones, and at least one.
    int ConvertSamplesToMeasure(double samples, KSMeasuresDetails& details, bool snap) const;
    /// Without ticks the beats are notes of the details' own denominator.
    int ConvertMeasuresDetailsToSamples(const KSMeasuresDetails& details, double& samples,
                                        bool useTicks) const;
    int ConvertMeasuresDetailsWithBeatDenToSamples(const KSMeasuresDetails& details, double& samples) const;
    /// The length of so many notes of a denominator.
    int ConvertFragmentTimeMeasuresWithDiffrentGridSeperetor(double& samples, double count,
                                                             double gridDenominator) const;

    int ConvertSamplesToWSTimeHMSm(double samples, KSTimeHMSm& time) const;
    int ConvertSTimeHMSmToSamples(const KSTimeHMSm& time, double& samples) const;

protected:
    void CalculateTimeMeasuresMembers();
    void CalculateTicksInBarBeatTick();
    void CalculateNumOfSamplesInOneBarBeatTick();
    void SetNumOfSamplesInOneTick();
    /// 0 or eOutOfRangeNumber.
    int GetIsMeasuresValid() const;
    double GetNoteLengthMultiplier() const { return m_NoteLengthFactor; }
    /// Turns ticks into notes of the largest denominator that counts them.
    void FindTheClosestSigDen(double& ticks, double& denominator, double& beats) const;

private:
    void Set(double& member, double value) {
        member = value;
        CalculateTimeMeasuresMembers();
    }

    double m_SampleRate = 44100;
    double m_Tempo = 120;
    double m_Resolution = 1;
    double m_Numerator = 4;
    double m_Denominator = 4;
    eNoteLengths m_NoteLength = eNotePlain;
    double m_NoteLengthFactor = 1;
    double m_TicksPerBar = 0;
    double m_TicksPerBeat = 0;
    double m_SamplesPerBar = 0;
    double m_SamplesPerBeat = 0;
    double m_SamplesPerTick = 0;
};

} // namespace kvKelvoV13_1_0_186
