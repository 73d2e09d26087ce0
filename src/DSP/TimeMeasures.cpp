#include "DSP/TimeMeasures.h"

#include "Core/Errors.h"
#include "DSP/MusicInfo.h"

#include <cmath>

namespace kvKelvoV13_1_0_186 {

namespace {

constexpr double kTicksPerQuarter = 960;
constexpr double kRoundingError = 1e-6; // of ticks and milliseconds

/// Earlier conversions round: what lies this near to a whole number was one, and must not become the one
/// before it.
double WithoutRounding(double value, double error = kRoundingError) {
    const double nearest = std::round(value);
    return std::abs(value - nearest) < error ? nearest : value;
}

} // namespace

KUTimeMeasuresConverter::KUTimeMeasuresConverter() { CalculateTimeMeasuresMembers(); }

KUTimeMeasuresConverter::KUTimeMeasuresConverter(double sampleRate, const KCMusicInfo& music,
                                                 eNoteLengths noteLength) {
    SetAllTimeMeasures(music, sampleRate, noteLength);
}

KUTimeMeasuresConverter::KUTimeMeasuresConverter(double sampleRate, double tempo, double resolution,
                                                 double numerator, double denominator,
                                                 eNoteLengths noteLength)
    : m_SampleRate(sampleRate), m_Tempo(tempo), m_Resolution(resolution), m_Numerator(numerator),
      m_Denominator(denominator) {
    SetNoteLengthModifiers(noteLength);
    CalculateTimeMeasuresMembers();
}

KUTimeMeasuresConverter& KUTimeMeasuresConverter::operator=(const KCMusicInfo& music) {
    SetAllTimeMeasures(music, m_SampleRate, m_NoteLength);
    return *this;
}

KUTimeMeasuresConverter::~KUTimeMeasuresConverter() = default;

void KUTimeMeasuresConverter::SetAllTimeMeasures(const KCMusicInfo& music, double sampleRate,
                                                 eNoteLengths noteLength) {
    m_Tempo = music.m_Tempo;
    m_Resolution = music.m_Resolution;
    m_Numerator = music.m_Numerator;
    m_Denominator = music.m_Denominator;
    m_SampleRate = sampleRate;
    SetNoteLengthModifiers(noteLength);
    CalculateTimeMeasuresMembers();
}

void KUTimeMeasuresConverter::SetNoteLengthModifiers(eNoteLengths noteLength) {
    m_NoteLength = noteLength;
    switch (noteLength) {
    case eNotePlain: m_NoteLengthFactor = 1; return;
    case eNoteDotted: m_NoteLengthFactor = 1.5; return;
    case eNoteTriplet: m_NoteLengthFactor = 0.666666666666; return;
    }
    m_NoteLengthFactor = 0;
}

void KUTimeMeasuresConverter::CalculateTimeMeasuresMembers() {
    if (GetIsMeasuresValid() != eNoErr) return;
    CalculateTicksInBarBeatTick();
    CalculateNumOfSamplesInOneBarBeatTick();
}

void KUTimeMeasuresConverter::CalculateTicksInBarBeatTick() {
    m_TicksPerBeat = kTicksPerQuarter / (m_Denominator / 4);
    m_TicksPerBar = m_TicksPerBeat * m_Numerator;
}

void KUTimeMeasuresConverter::CalculateNumOfSamplesInOneBarBeatTick() {
    SetNumOfSamplesInOneTick();
    m_SamplesPerBeat = m_SamplesPerTick * m_TicksPerBeat;
    m_SamplesPerBar = m_SamplesPerBeat * m_Numerator;
}

void KUTimeMeasuresConverter::SetNumOfSamplesInOneTick() {
    m_SamplesPerTick = 60 / (m_Tempo / m_Resolution * (m_Denominator / 4)) * m_SampleRate / m_TicksPerBeat;
}

int KUTimeMeasuresConverter::GetIsMeasuresValid() const {
    return m_Tempo > 0 && m_Denominator > 0 && m_Resolution > 0 ? eNoErr : eOutOfRangeNumber;
}

void KUTimeMeasuresConverter::FindTheClosestSigDen(double& ticks, double& denominator, double& beats) const {
    denominator = 64;
    beats = std::trunc(ticks / (4 * kTicksPerQuarter / denominator) + 0.5);
    if (beats == 0) beats = 1;
    for (; std::fmod(beats, 2) == 0; denominator /= 2) beats /= 2;
    ticks = 0;
}

int KUTimeMeasuresConverter::ConvertSamplesToMeasure(double samples, KSMeasuresDetails& details,
                                                     bool snap) const {
    if (GetIsMeasuresValid() != eNoErr || m_SamplesPerBar == 0 || !std::isfinite(samples))
        return eOutOfRangeNumber;
    const double allBeats = WithoutRounding(samples / m_SamplesPerBeat, kRoundingError / m_TicksPerBeat);

    KSMeasuresDetails& d = details;
    const double inBar = std::fmod(allBeats, m_Numerator);
    d.m_Bars = std::round((allBeats - inBar) / m_Numerator);
    d.m_Beats = std::trunc(inBar);
    d.m_Ticks = WithoutRounding((inBar - d.m_Beats) * m_TicksPerBeat);
    d.m_BeatDenominator = std::trunc(m_Denominator);
    if (d.m_Ticks != 0) {
        if (snap) {
            if (d.m_Ticks >= m_TicksPerBeat / 2 && ++d.m_Beats == m_Numerator) {
                d.m_Beats = 0;
                ++d.m_Bars;
            }
            d.m_Ticks = 0;
        }
        if (d.m_Bars < 1) {
            d.m_Ticks += m_TicksPerBeat * d.m_Beats;
            FindTheClosestSigDen(d.m_Ticks, d.m_BeatDenominator, d.m_Beats);
        }
    }
    d.m_BeatFraction = d.m_BeatDenominator == 0 ? 0 : d.m_Beats / d.m_BeatDenominator;
    d.m_Position = d.m_Ticks / m_TicksPerBeat / m_Numerator + d.m_BeatFraction + d.m_Bars;
    return eNoErr;
}

int KUTimeMeasuresConverter::ConvertMeasuresDetailsToSamples(const KSMeasuresDetails& details,
                                                             double& samples, bool useTicks) const {
    if (!useTicks) return ConvertMeasuresDetailsWithBeatDenToSamples(details, samples);
    if (const int error = GetIsMeasuresValid()) return error;
    const double inBar = m_SamplesPerBeat * details.m_Beats + m_SamplesPerTick * details.m_Ticks;
    const double factor = m_NoteLengthFactor * inBar < m_SamplesPerBar ? m_NoteLengthFactor : 1;
    samples = m_SamplesPerBar * details.m_Bars + factor * inBar;
    return eNoErr;
}

int KUTimeMeasuresConverter::ConvertMeasuresDetailsWithBeatDenToSamples(const KSMeasuresDetails& details,
                                                                        double& samples) const {
    if (const int error = GetIsMeasuresValid()) return error;
    const double denominator = details.m_BeatDenominator == 0 ? 1 : details.m_BeatDenominator;
    const double notesPerBar = denominator / m_Denominator * m_Numerator;
    const double inBar = notesPerBar == 0 ? m_SamplesPerBar : m_SamplesPerBar / notesPerBar * details.m_Beats;
    double factor = details.m_NoteLengthMultiplier;
    if (details.m_Bars != 0 && factor * inBar >= m_SamplesPerBar) factor = 1;
    samples = factor * inBar + m_SamplesPerBar * details.m_Bars;
    return eNoErr;
}

int KUTimeMeasuresConverter::ConvertFragmentTimeMeasuresWithDiffrentGridSeperetor(
    double& samples, double count, double gridDenominator) const {
    if (GetIsMeasuresValid() != eNoErr || count == 0 || gridDenominator == 0 || m_SamplesPerBar == 0)
        return eOutOfRangeNumber;
    samples = m_SamplesPerBar / (m_Numerator * gridDenominator / m_Denominator) * count;
    if (m_NoteLengthFactor * samples < m_SamplesPerBar) samples *= m_NoteLengthFactor;
    return eNoErr;
}

int KUTimeMeasuresConverter::ConvertSamplesToWSTimeHMSm(double samples, KSTimeHMSm& time) const {
    if (GetIsMeasuresValid() != eNoErr || m_SampleRate == 0) return eOutOfRangeNumber;
    const double milliseconds = WithoutRounding(samples * 1000 / m_SampleRate);
    time.m_Milliseconds = std::trunc(std::fmod(milliseconds, 1000));
    time.m_Seconds = std::trunc(std::fmod(milliseconds / 1000, 60));
    time.m_Minutes = std::trunc(std::fmod(milliseconds / 60'000, 60));
    time.m_Hours = std::trunc(milliseconds / 3'600'000);
    return eNoErr;
}

int KUTimeMeasuresConverter::ConvertSTimeHMSmToSamples(const KSTimeHMSm& time, double& samples) const {
    if (const int error = GetIsMeasuresValid()) return error;
    samples = (time.m_Hours * 3600 + time.m_Minutes * 60 + time.m_Seconds + time.m_Milliseconds / 1000) *
              m_SampleRate;
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186
