#include "Algorithm/MeterManager.h"

#include "Core/FixedString.h"
#include "DSP/Conversions.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace kvKelvoV13_1_0_186 {

namespace {

constexpr unsigned kNone = ~0u;
constexpr unsigned kLongestRun = 50;

KCParamExtensionMeterWithClip* WithClip(const KCMeterManager::sMeter& meter) {
    return dynamic_cast<KCParamExtensionMeterWithClip*>(meter.m_Meter);
}

} // namespace

int KCMeterManager::FinishCreate(Listener* listener) {
    m_Listener = listener;
    return 0;
}

void KCMeterManager::AddMeter(KCParamExtensionMeter* meter, size_t param) {
    meter->FinishCreate();
    m_Meters.push_back({meter, param});
    ++m_Revision;
}

unsigned KCMeterManager::GetMeterIndex(size_t param) const {
    const auto meter = std::ranges::find(m_Meters, param, &sMeter::m_ParamIndex);
    return meter == m_Meters.end() ? kNone : unsigned(meter - m_Meters.begin());
}

unsigned KCMeterManager::DeleteMeter(size_t param) {
    const unsigned index = GetMeterIndex(param);
    if (index == kNone) return kNone;
    m_Meters.erase(m_Meters.begin() + index);
    ++m_Revision;
    return index;
}

KCParamExtensionMeter* KCMeterManager::GetExtensionMeter(unsigned index) const {
    return index < m_Meters.size() ? m_Meters[index].m_Meter : nullptr;
}

int KCMeterManager::GetClipValue(const sMeter& meter, double value, int& clip) const {
    const KCParamExtensionMeterWithClip* withClip = WithClip(meter);
    if (!withClip || !withClip->HasClippingIndicator()) return 0;
    if (withClip->IsValueOverClipLevel(value)) clip = 1;
    return m_Listener ? m_Listener->GetClipValue_Self(meter.m_ParamIndex, clip) : 0;
}

int KCMeterManager::GetMeterValue(unsigned index, double* value, int* clip) {
    if (clip) *clip = 0;
    if (index >= m_Meters.size()) return -1;
    *value = m_Meters[index].m_Meter->GetValue(eMeterCallerControlSurface);
    return clip ? GetClipValue(m_Meters[index], *value, *clip) : 0;
}

int KCMeterManager::GetMeterPeak(unsigned index, double* value) const {
    if (index >= m_Meters.size()) return -1;
    *value = m_Meters[index].m_Meter->GetPeak();
    return 0;
}

int KCMeterManager::GetMeterLastPeakTime(unsigned index, double* milliseconds) const {
    if (index >= m_Meters.size()) return -1;
    *milliseconds = m_Meters[index].m_Meter->GetLastPeakTimeMillis();
    return 0;
}

int KCMeterManager::GetMeterInfo(unsigned index, KelvoMeterInfo& info) const {
    if (index >= m_Meters.size()) return -1;
    info = m_Meters[index].m_Meter->GetMeterInfo();
    info.m_Index = int32_t(index);
    if (m_Listener) {
        KCFixedString<63> name;
        m_Listener->GetParamLabelString(m_Meters[index].m_ParamIndex, name);
        std::memcpy(info.m_Name, name.c_str(), name.size() + 1);
    }
    return 0;
}

int KCMeterManager::ResetPeak(unsigned index) {
    if (index >= m_Meters.size()) return -1;
    m_Meters[index].m_Meter->ResetPeak();
    return 0;
}

int KCMeterManager::ResetClip(unsigned index) {
    auto* withClip = index < m_Meters.size() ? WithClip(m_Meters[index]) : nullptr;
    if (!withClip) return -1;
    withClip->ResetClip();
    return 0;
}

void KCMeterManager::ResetAllPeak() {
    for (const sMeter& meter : m_Meters) meter.m_Meter->ResetPeak();
    m_AutoTrimValue = 0.0;
}
void KCMeterManager::ResetAllValue() {
    for (const sMeter& meter : m_Meters) meter.m_Meter->ResetValue();
    m_AutoTrimValue = 0.0;
}
void KCMeterManager::ResetAllClip() {
    for (const sMeter& meter : m_Meters)
        if (auto* withClip = WithClip(meter)) withClip->ResetClip();
}

int KCMeterManager::SetMeterReadOffset(unsigned index, unsigned offset) {
    if (index >= m_Meters.size()) return -1;
    m_Meters[index].m_Meter->SetStatesReadOffset(offset);
    ++m_Revision;
    return 0;
}

int KCMeterManager::SetMeterReadMultiplier(unsigned index, double multiplier) {
    if (index >= m_Meters.size()) return -1;
    m_Meters[index].m_Meter->SetGainMultiplier(multiplier);
    return 0;
}

void KCMeterManager::SetNeedsUpdate(bool needed) {
    for (const sMeter& meter : m_Meters) meter.m_Meter->SetNeedsUpdate(needed);
}

int KCMeterManager::OptimizeMeterOrder() {
    std::ranges::sort(m_Meters, {}, [](const sMeter& meter) { return meter.m_Meter->GetStateOffset(); });
    ++m_Revision;
    return 0;
}

// ---- Auto-trim ----

int KCMeterManager::AutoTrimRegister(unsigned index, double rangeDb) {
    if (index >= m_Meters.size()) return -1;
    sMeter& meter = m_Meters[index];
    meter.m_AutoTrim = true;
    meter.m_AutoTrimLow = dbToGain(-std::abs(rangeDb));
    meter.m_AutoTrimHigh = dbToGain(std::abs(rangeDb));
    return 0;
}

int KCMeterManager::AutoTrimExecute() {
    if (m_AutoTrimValue == 0) return 0;
    m_AutoTrimValue = m_AutoTrimValue - 0.1;
    if (m_Listener) m_Listener->OnAutoTrimExecuted();
    m_AutoTrimExecuted = true;
    return 0;
}

void KCMeterManager::AutoTrimReset(bool clips) {
    if (clips) ResetAllClip();
    ResetAllPeak();
    m_AutoTrimExecuted = false;
}

/// The first reading after a trim starts anew.
void KCMeterManager::FinishAutoTrim() {
    if (m_AutoTrimExecuted) AutoTrimReset(true);
}

// ---- Reading and showing ----

void KCMeterManager::UpdateDisplay() {
    constexpr double none = -1.0;
    double trim = none;
    for (const sMeter& meter : m_Meters) {
        if (!meter.m_Meter->NeedsUpdate()) continue;
        if (m_Listener) m_Listener->UpdateMeterDisplay(meter.m_ParamIndex, meter.m_Meter);
        if (!meter.m_AutoTrim) continue;
        const double peak = std::max(meter.m_Meter->GetPeak(), trim);
        trim = std::max(meter.m_AutoTrimLow, std::min(meter.m_AutoTrimHigh, peak));
    }
    if (trim != none && trim != 0.0) m_AutoTrimValue = -GainTodb(trim);
}

int KCMeterManager::ReadFromDSP() {
    for (size_t first = 0; first < m_Meters.size();) {
        size_t end = first + 1;
        bool resetsAll = m_Meters[first].m_Meter->DoesResetMeterState();
        while (end < m_Meters.size() && end - first < kLongestRun &&
               m_Meters[end - 1].m_Meter->GetStateOffset() != kNone &&
               m_Meters[end].m_Meter->GetStateOffset() == m_Meters[end - 1].m_Meter->GetStateOffset() + 1)
            resetsAll = m_Meters[end++].m_Meter->DoesResetMeterState() && resetsAll;
        if (m_Listener) m_Listener->ReadMeters(&m_Meters[first], unsigned(end - first), resetsAll);
        first = end;
    }
    FinishAutoTrim();
    return 0;
}

KPAPI_PROCESS_MEMORY::BUFFER_HEADER* KCMeterManager::ReadMetersSend() {
    return m_Listener ? m_Listener->ReadMetersSend(m_Meters) : nullptr;
}

int KCMeterManager::ReadMetersReceive() {
    if (m_Listener) m_Listener->ReadMetersReceive(m_Meters);
    FinishAutoTrim();
    return 0;
}

} // namespace kvKelvoV13_1_0_186
