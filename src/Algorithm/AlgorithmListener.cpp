#include "Algorithm/AlgorithmListener.h"

#include "Algorithm/Algorithm.h"
#include "Presets/PresetInfo.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186 {

void KCAlgorithmBroadcaster::insert(KCAlgorithmListener* listener) { m_Listeners.push_back(listener); }

void KCAlgorithmBroadcaster::remove(KCAlgorithmListener* listener) {
    if (m_EventsRunning)
        std::replace(m_Listeners.begin(), m_Listeners.end(), listener,
                     static_cast<KCAlgorithmListener*>(nullptr));
    else
        std::erase(m_Listeners, listener);
}

template <class Event> void KCAlgorithmBroadcaster::Raise(Event event) {
    ++m_EventsRunning;
    for (size_t i = 0; i < m_Listeners.size(); ++i)
        if (m_Listeners[i]) event(*m_Listeners[i]);
    if (--m_EventsRunning == 0) std::erase(m_Listeners, nullptr);
}

void KCAlgorithmBroadcaster::PresetLoaded(const Preset::CPresetInfo& info) {
    Raise([&](KCAlgorithmListener& listener) { listener.PresetLoaded(info); });
}
void KCAlgorithmBroadcaster::PresetModified(EPluginSetup setup) {
    Raise([=](KCAlgorithmListener& listener) { listener.PresetModified(setup); });
}
void KCAlgorithmBroadcaster::SetupTitleChanged(EPluginSetup setup, const KCFixedStringBase& title) {
    Raise([&](KCAlgorithmListener& listener) { listener.SetupTitleChangedWithString(setup, title); });
}
void KCAlgorithmBroadcaster::ActiveSetupChanged(EPluginSetup setup) {
    Raise([=](KCAlgorithmListener& listener) { listener.ActiveSetupChanged(setup); });
}
void KCAlgorithmBroadcaster::ActiveSideChainChanged(bool active) {
    Raise([=](KCAlgorithmListener& listener) { listener.ActiveSideChainChanged(active); });
}

void KCShellAlgorithmListener::PresetLoaded(const Preset::CPresetInfo& info) {
    const bool isProgram =
        info.m_Section == Preset::eSectionFactory && info.m_LoadMenuSection != Preset::eSectionDynamicFactory;
    Notify(isProgram ? int(info.GetPresetIndex()) : -1, KPAPI_PROCESS_MEMORY::ePresetEventLoaded);
}
void KCShellAlgorithmListener::PresetModified(EPluginSetup setup) {
    m_Algorithm->SetPresetModified(true, setup);
    Notify(-1, KPAPI_PROCESS_MEMORY::ePresetEventModified);
}
void KCShellAlgorithmListener::ActiveSetupChanged(EPluginSetup) {
    Notify(-1, KPAPI_PROCESS_MEMORY::ePresetEventActiveSetup);
}

void KCShellAlgorithmListener::Notify(int presetIndex, KPAPI_PROCESS_MEMORY::KEPresetEvent event) const {
    m_Algorithm->RunInTurn([alg = m_Algorithm, presetIndex, event] {
        if (const KTExecCallBack callBack = alg->GetExecCallBack())
            callBack(KPAPI_PROCESS_MEMORY::eHostPresetEvent, alg->GetExecRefcon(),
                     reinterpret_cast<void*>(intptr_t{presetIndex}), reinterpret_cast<void*>(intptr_t{event}),
                     nullptr);
    });
}

} // namespace kvKelvoV13_1_0_186
