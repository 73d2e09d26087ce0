#pragma once

#include "Params/Meters.h"

#include <vector>

namespace kvKelvoV13_1_0_186 {

class KCFixedStringBase;
namespace KPAPI_PROCESS_MEMORY {
struct BUFFER_HEADER;
}

/// All meters of an instance: reading them in runs, peaks, clips and auto-trim. Out-of-range indices answer
/// -1.
class KELVO_API KCMeterManager {
public:
    struct sMeter {
        KCParamExtensionMeter* m_Meter = nullptr; ///< the parameter's
        size_t m_ParamIndex = 0;
        bool m_AutoTrim = false;
        double m_AutoTrimLow = 0, m_AutoTrimHigh = 0; ///< gains between which auto-trim stays
    };

    /// The instance that reads the process memory and shows the values.
    class KELVO_API Listener {
    public:
        virtual ~Listener() = default;
        virtual void UpdateMeterDisplay(size_t param, KCParamExtensionMeter*) = 0;
        /// A run of meters whose states lie one behind the other.
        virtual void ReadMeters(sMeter* run, unsigned count, bool resetState) = 0;
        virtual int GetClipValue_Self(size_t param, int& clip) const = 0;
        virtual void OnAutoTrimExecuted() = 0;
        virtual void GetParamLabelString(size_t param, KCFixedStringBase& label) const = 0;
        virtual KPAPI_PROCESS_MEMORY::BUFFER_HEADER* ReadMetersSend(std::vector<sMeter>&) = 0;
        virtual void ReadMetersReceive(std::vector<sMeter>&) = 0;
    };

    int FinishCreate(Listener* listener);
    void AddMeter(KCParamExtensionMeter* meter, size_t param);
    /// The index that the meter had; all bits set: none.
    unsigned DeleteMeter(size_t param);
    unsigned GetMeterIndex(size_t param) const;
    unsigned GetNumMeters() const { return unsigned(m_Meters.size()); }
    KCParamExtensionMeter* GetExtensionMeter(unsigned index) const;
    /// Grows with every change of the list or its offsets: what was built for an older one no longer fits.
    uint64_t GetRevision() const { return m_Revision; }

    int GetMeterValue(unsigned index, double* value, int* clip);
    int GetMeterPeak(unsigned index, double* value) const;
    int GetMeterLastPeakTime(unsigned index, double* milliseconds) const;
    int GetMeterInfo(unsigned index, KelvoMeterInfo& info) const;
    int ResetPeak(unsigned index);
    int ResetClip(unsigned index);
    void ResetAllPeak();
    void ResetAllValue();
    void ResetAllClip();
    int SetMeterReadOffset(unsigned index, unsigned offset);
    int SetMeterReadMultiplier(unsigned index, double multiplier);
    void SetNeedsUpdate(bool needed);
    /// By the place of their states, so that they can be read in runs.
    int OptimizeMeterOrder();

    int AutoTrimRegister(unsigned index, double rangeDb);
    /// In dB; 0: nothing to trim.
    double AutoTrimGet() const { return m_AutoTrimValue; }
    int AutoTrimExecute();
    void AutoTrimReset(bool clips);

    /// Shows the meters that changed, and works out the trim.
    void UpdateDisplay();
    int ReadFromDSP();
    KPAPI_PROCESS_MEMORY::BUFFER_HEADER* ReadMetersSend();
    int ReadMetersReceive();

private:
    int GetClipValue(const sMeter&, double value, int& clip) const;
    void FinishAutoTrim();

    std::vector<sMeter> m_Meters;
    TRelaxed<double> m_AutoTrimValue = 0.0; ///< shown by one thread, reset by the one that reads
    TRelaxed<bool> m_AutoTrimExecuted = false;
    Listener* m_Listener = nullptr;
    uint64_t m_Revision = 1;
};

} // namespace kvKelvoV13_1_0_186
