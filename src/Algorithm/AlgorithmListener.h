#pragma once

// How an instance tells others that a preset, a setup or the side chain changed.

#include "Components/ProcessMemory.h"
#include "Export.h"
#include "Params/PluginSetup.h"

#include <vector>

class cALGORITHM;

namespace kvKelvoV13_1_0_186 {

class KCFixedStringBase;
namespace Preset {
class CPresetInfo;
}

class KELVO_API KCAlgorithmListener {
public:
    virtual ~KCAlgorithmListener() = default;
    virtual void PresetLoaded(const Preset::CPresetInfo&) {}
    virtual void PresetModified(EPluginSetup) {}
    virtual void ActiveSetupChanged(EPluginSetup) {}
    virtual void ActiveSideChainChanged(bool) {}
    virtual void SetupTitleChanged(EPluginSetup) {}
    virtual void SetupTitleChangedWithString(EPluginSetup, const KCFixedStringBase&) {}
};

/// Calls its listeners in the order in which they came. A listener may leave during an event. The instance
/// changes the list and raises events under its algorithm lock.
class KELVO_API KCAlgorithmBroadcaster {
public:
    virtual ~KCAlgorithmBroadcaster() = default;
    virtual void PresetLoaded(const Preset::CPresetInfo&);
    virtual void PresetModified(EPluginSetup);
    virtual void SetupTitleChanged(EPluginSetup, const KCFixedStringBase& title);
    virtual void ActiveSetupChanged(EPluginSetup);
    virtual void ActiveSideChainChanged(bool active);

    /// Not owned. A listener that came twice hears everything twice.
    void insert(KCAlgorithmListener*);
    /// Takes out every entry of this listener.
    void remove(KCAlgorithmListener*);

private:
    template <class Event> void Raise(Event event);

    std::vector<KCAlgorithmListener*> m_Listeners; ///< null: left during an event
    int m_EventsRunning = 0;
};

/// Reports preset and setup events of one instance to its host, and keeps the instance's mark of a modified
/// preset.
class KELVO_API KCShellAlgorithmListener : public KCAlgorithmListener {
public:
    explicit KCShellAlgorithmListener(cALGORITHM& algorithm) : m_Algorithm(&algorithm) {}
    void PresetLoaded(const Preset::CPresetInfo&) override;
    void PresetModified(EPluginSetup) override;
    void ActiveSetupChanged(EPluginSetup) override;

private:
    void Notify(int presetIndex, KPAPI_PROCESS_MEMORY::KEPresetEvent) const;

    cALGORITHM* m_Algorithm;
};

} // namespace kvKelvoV13_1_0_186
