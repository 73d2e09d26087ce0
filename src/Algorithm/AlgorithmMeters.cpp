#include "Algorithm/Algorithm.h"

#include "Core/System.h"
#include "DSP/Conversions.h"

#include <algorithm>
#include <cmath>
#include <limits>

using namespace KPAPI_PROCESS_MEMORY;
using namespace ProcessMemory;

namespace {

constexpr uint32_t kNoOffset = ~0u;
using KTMeters = std::vector<KCMeterManager::sMeter>;

bool HasOffset(const KCMeterManager::sMeter& meter) { return meter.m_Meter->GetStateOffset() != kNoOffset; }

} // namespace

void cALGORITHM::InitializeMeterManager() {
    for (size_t id = 0; id < m_Params.size(); ++id)
        if (auto* meter = dynamic_cast<KCParamExtensionMeter*>(m_Params[id].GetParamExtension()))
            m_MeterManager.AddMeter(meter, id);
    m_MeterFloor = dbToGain(-144.0);
}

void cALGORITHM::ResetPeak(unsigned index) { m_MeterManager.ResetPeak(index); }
void cALGORITHM::ResetAllPeak() { m_MeterManager.ResetAllPeak(); }
void cALGORITHM::ResetAllClip() {
    m_MeterManager.ResetAllClip();
    int64_t first = 0, second = 0;
    CallHost(eHostResetClips, &first, nullptr, &second);
}

double cALGORITHM::GetMeterReadResetValue(unsigned index) {
    const KCParamExtensionMeter* meter = m_MeterManager.GetExtensionMeter(index);
    return meter ? meter->GetReadResetValue(m_IsNative) : 0;
}

void cALGORITHM::SetMeterReadOffset(size_t id, unsigned offset) {
    if (GetParamExtension(id)) m_MeterManager.SetMeterReadOffset(m_MeterManager.GetMeterIndex(id), offset);
}

// ---- Reading at once ----

/// A value that the meter doesn't take stays out of the plug-in's sight too.
void cALGORITHM::ReceiveMeterValue(const KCMeterManager::sMeter& meter, double value) {
    ReadMeterSelf(meter.m_ParamIndex, meter.m_Meter, value);
    meter.m_Meter->SetValueFromProcess(value);
}

void cALGORITHM::ReadMeters(KCMeterManager::sMeter* run, unsigned count, bool resetState) {
    if (!m_ProcessActive || count == 0) return;
    if (!HasOffset(*run)) return ReceiveMeterValue(*run, 0);

    const int address = int(run->m_Meter->GetStateOffset()) + m_StatesOfs;
    const int operation = resetState ? m_MemOperations.m_ReadWrite : m_MemOperations.m_Read;
    KTBuffers* buffer = NewBuffer(eStates, operation, 0, address, int(count), 0);
    if (!buffer) return;
    KTBuffers* chain = buffer;
    if (resetState) {
        WriteResetValues(buffer->m_Data, run, count);
    } else {
        // Meters that reset get a write of their own behind the reading.
        for (unsigned i = 0; i < count && chain; ++i) {
            if (!run[i].m_Meter->DoesResetMeterState()) continue;
            KTBuffers* reset = NewBuffer(eStates, m_MemOperations.m_Write, 0, address + int(i), 1, 0);
            if (!reset) continue;
            WriteResetValues(reset->m_Data, run + i, 1);
            KTBuffers* joined = ChainBufs(chain, reset);
            if (!joined) {
                FreeBuffers(reset);
                FreeBuffers(chain);
            }
            chain = joined;
        }
        if (!chain) return;
    }
    CallHost(eHostExecuteNow, chain);
    const char* word = buffer->m_Data;
    for (unsigned i = 0; i < count && word; ++i) {
        double value = 0;
        word += m_Converters.m_WordToFrac(word, &value);
        const bool isChecked = m_IsNative || !resetState;
        if (!isChecked || run[i].m_Meter->IsLegalValue(value)) ReceiveMeterValue(run[i], value);
    }
    FreeBuffers(chain);
}

char* cALGORITHM::WriteResetValues(char* word, const KCMeterManager::sMeter* run, unsigned count) const {
    for (unsigned i = 0; word && i < count; ++i)
        word += m_Converters.m_FracToWord(run[i].m_Meter->GetReadResetValue(m_IsNative), word);
    return word;
}

// ---- Reading with a chain that stays ----

KTBuffers* cALGORITHM::ReadMetersSend(KTMeters& meters) {
    BreakChainAtLastBuffer();
    if (!m_ProcessActive) return nullptr;
    if (m_MeterReadBuffer) return m_MeterReadBuffer;

    m_MeterChainRevision = m_MeterManager.GetRevision();
    m_MeterRuns.clear();
    for (size_t first = 0; first < meters.size();) {
        if (!HasOffset(meters[first])) {
            ++first;
            continue;
        }
        const bool resets = meters[first].m_Meter->DoesResetMeterState();
        const uint32_t offset = meters[first].m_Meter->GetStateOffset();
        size_t end = first + 1;
        while (end < meters.size() && meters[end].m_Meter->GetStateOffset() == offset + (end - first) &&
               meters[end].m_Meter->DoesResetMeterState() == resets)
            ++end;
        const unsigned count = unsigned(end - first);
        KTBuffers* buffer = NewBuffer(eStates, resets ? m_MemOperations.m_ReadWrite : m_MemOperations.m_Read,
                                      0, int(offset) + m_StatesOfs, int(count), 0);
        if (buffer) {
            if (resets) WriteResetValues(buffer->m_Data, &meters[first], count);
            KTBuffers* chain = m_MeterReadBuffer ? ChainBufs(m_MeterReadBuffer, buffer) : buffer;
            if (!chain) {
                FreeBuffers(buffer);
                FreeMetersBuffers();
                return nullptr;
            }
            m_MeterReadBuffer = chain;
            m_LastMeterBuffer = buffer;
            m_MeterRuns.push_back({&meters[first], count});
        }
        first = end;
    }
    return m_MeterReadBuffer;
}

void cALGORITHM::ReadMetersReceive(KTMeters& meters) {
    BreakChainAtLastBuffer();
    // A chain that was built for another list would put values into wrong meters.
    if (m_MeterReadBuffer && m_MeterChainRevision != m_MeterManager.GetRevision())
        RequestRefreshMetersBuffers();
    RefreshMetersBuffers();
    if (!m_ProcessActive) return;

    KTBuffers* buffer = m_MeterReadBuffer;
    for (size_t run = 0; buffer && run < m_MeterRuns.size(); ++run, buffer = buffer->m_Next) {
        char* word = buffer->m_Data;
        if (!word) continue;
        const size_t count = std::min(m_MeterRuns[run].size(), size_t(std::max(buffer->m_Size, 0)));
        for (const KCMeterManager::sMeter& meter : m_MeterRuns[run].first(count)) {
            double value = 0;
            const int size = m_Converters.m_WordToFrac(word, &value);
            if (meter.m_Meter->DoesResetMeterState()) WriteResetValues(word, &meter, 1);
            word += size;
            if (meter.m_Meter->IsLegalValue(value)) ReceiveMeterValue(meter, value);
        }
    }
    for (const KCMeterManager::sMeter& idle : meters)
        if (!HasOffset(idle)) ReceiveMeterValue(idle, 0);
}

void cALGORITHM::BreakChainAtLastBuffer() {
    if (m_LastMeterBuffer) m_LastMeterBuffer->m_Next = nullptr;
}

void cALGORITHM::RefreshMetersBuffers() {
    if (m_RefreshMetersBuffers.exchange(false, std::memory_order_relaxed)) FreeMetersBuffers();
}

void cALGORITHM::FreeMetersBuffers() {
    BreakChainAtLastBuffer();
    m_LastMeterBuffer = nullptr;
    if (m_MeterReadBuffer) FreeBuffers(m_MeterReadBuffer);
}

// ---- One word ----

template <class T, class ToWord, class FromWord>
T cALGORITHM::ReadState(int offset, bool reset, T resetValue, ToWord toWord, FromWord fromWord) {
    if (!m_ProcessActive) return resetValue;
    KTBuffers* buffer = NewBuffer(eStates, reset ? m_MemOperations.m_ReadWrite : m_MemOperations.m_Read, 0,
                                  offset + m_StatesOfs, 1, 0);
    if (!buffer) return resetValue;
    T value = resetValue;
    if (buffer->m_Data) {
        if (reset) toWord(resetValue, buffer->m_Data);
        CallHost(eHostExecuteNow, buffer);
        fromWord(buffer->m_Data, &value);
    }
    FreeBuffers(buffer);
    return value;
}

int cALGORITHM::ReadVU(int offset, short reset, int resetValue) {
    return ReadState(offset, reset != 0, resetValue, m_Converters.m_IntToWord, m_Converters.m_WordToInt);
}
double cALGORITHM::ReadVU(int offset, short reset, double resetValue) {
    return ReadState(offset, reset != 0, resetValue, m_Converters.m_FracToWord, m_Converters.m_WordToFrac);
}

// ---- Showing ----

void cALGORITHM::UpdateMeterDisplay(size_t id, KCParamExtensionMeter* meter) {
    sCONTROL_PARAM& param = m_Params[id];
    const auto toDb = [this](double gain) { return 20 * std::log10(std::max(gain, m_MeterFloor)); };
    double level = toDb(meter->GetValue(eMeterCallerGUI));
    param.LimitRealWorld(level);
    param.dState[m_ActiveSetup] = param.RealWorldToState(level);
    param.dRealWorld[m_ActiveSetup] = toDb(meter->GetPeak());
    if (meter->HasClippingIndicator()) {
        const auto* withClip = dynamic_cast<const KCParamExtensionMeterWithClip*>(meter);
        param.SetCurrentImageIndexes(withClip && withClip->GetClip(), -1);
    }
    param.ToUpdate = kRefreshDisplay;
    meter->SetNeedsUpdate(false);
}

double cALGORITHM::ReleaseVU(double newValue, double previous, double* lastTick, double fallCoeff,
                             double riseCoeff) {
    if (std::abs(newValue - previous) <= 0.0001) return newValue;
    const double now = Utils::GetTickCount();
    double coeff = 0;
    if (fallCoeff > 0 && previous > newValue) coeff = fallCoeff;
    if (riseCoeff > 0 && newValue > previous) coeff = riseCoeff;
    const double elapsed = std::max(now - *lastTick, 0.0); // the clock starts anew after 49 days
    const double kept = std::max(std::pow(coeff, elapsed), std::numeric_limits<double>::min());
    *lastTick = now;
    return newValue + (previous - newValue) * kept;
}
