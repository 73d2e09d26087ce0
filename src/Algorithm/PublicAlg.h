#pragma once

#include "Core/FixedString.h"
#include "Core/FourCC.h"
#include "Core/Geometry.h"
#include "Export.h"
#include "Params/PluginSetup.h"

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <vector>

class cALGORITHM;
struct KSPluginView;

namespace YAML {
class Emitter;
class Node;
} // namespace YAML

namespace kvKelvoV13_1_0_186 {

class KelvoComponentInfo;
class KTResContainerType;
namespace FM {
class KCStPath;
}
namespace Preset {
class CPresetInfo;
struct KCDynamicFactoryPreset;
enum EQueryPresetFilter : int;
enum EReplyFromPresetFilter : int;
} // namespace Preset

} // namespace kvKelvoV13_1_0_186

/// An instance as presets and plug-in code see it. A small handle to copy about; it neither owns nor checks.
class KELVO_API CPublicAlg {
public:
    explicit CPublicAlg(cALGORITHM* algorithm) : m_Algorithm(algorithm) {}

    cALGORITHM* GetAlg() const { return m_Algorithm; }
    bool AllowLoadPresetToPlugin() const;
    int CreateNewFilePathIfNeeded(FM::KCStPath& path, Preset::CPresetInfo* info) const;
    int DisplayMessage(const char* text) const;
    EPluginSetup GetActiveSetup() const;
    /// A flag of the algorithm description; false unless set.
    bool GetAlgFlag(const char* key) const;
    const KCFixedString<63>& GetAlgName() const;
    KCFourCC GetAlgType() const;
    KCFourCC GetAlgSubType() const;
    int GetDataFolder(FM::KCStPath& path) const;
    int GetDataSubFolder(const char* name, FM::KCStPath& path) const;
    int GetPathToFileInDataFolder(const char* name, FM::KCStPath& path) const;
    /// Of the main GUI. Null while there is none.
    KSPluginView* GetPluginView() const;
    /// Its window, a platform::window.
    void* GetNativePluginView() const;
    size_t GetNumParams() const;
    KelvoComponentInfo& GetPlugInCD() const;
    int GetPluginDynamicFactoryPresetsDirectories(std::vector<Preset::KCDynamicFactoryPreset>& folders) const;
    int16_t GetPresetResourceNumber() const;
    void GetPresetSpecificDataAsYaml(YAML::Emitter& out) const;
    void SetPresetSpecificDataFromYaml(const YAML::Node& node) const;
    KCFixedString<63> GetProcessorTypeString() const;
    int GetResourcesBase() const;
    bool GetSaveAllSetups() const;
    const KCFixedString<127>& GetSetupName() const;
    void SetSetupName(const KCFixedStringBase& name) const;
    KCFixedString<63> GetVersNumString() const;
    /// `updatePresetsManager`: the preset becomes the current one, once it is loaded.
    int LoadFromPreset(Preset::CPresetInfo* preset, bool updatePresetsManager, bool notifyHost) const;
    int SaveToPreset(Preset::CPresetInfo* preset, bool saveSetupName, bool saveAllSetups,
                     bool savePluginSpecific, bool withGroupType) const;
    /// The MIDI assignments alone.
    int SaveToMidiMap(Preset::CPresetInfo* preset, bool saveSetupName, bool saveAllSetups,
                      bool savePluginSpecific) const;
    Preset::EReplyFromPresetFilter QueryPresetFilter(Preset::EQueryPresetFilter query,
                                                     KCFixedStringBase& text, Preset::CPresetInfo* preset,
                                                     int index) const;
    void OpenSearchAndBrowseHtmlView(const KCPoint2D<short>& location, KCPoint2D<short> offset) const;
    KTResContainerType* ResourceContainer() const;
    /// Sends everything that changed to the process code.
    void UpdateAlg() const;

private:
    cALGORITHM* m_Algorithm;
};

/// Holds an instance's algorithm lock for its own lifetime.
class KELVO_API KCAlgorithmLocker {
public:
    explicit KCAlgorithmLocker(cALGORITHM& algorithm) : KCAlgorithmLocker(&algorithm) {}
    /// Null: there is nothing to lock.
    explicit KCAlgorithmLocker(cALGORITHM* algorithm);
    explicit KCAlgorithmLocker(const CPublicAlg& algorithm) : KCAlgorithmLocker(algorithm.GetAlg()) {}
    /// Takes over a lock that TryLockAlg obtained.
    KCAlgorithmLocker(cALGORITHM& algorithm, std::adopt_lock_t) : m_Algorithm(&algorithm) {}
    ~KCAlgorithmLocker();
    KCAlgorithmLocker(const KCAlgorithmLocker&) = delete;
    KCAlgorithmLocker& operator=(const KCAlgorithmLocker&) = delete;

private:
    cALGORITHM* const m_Algorithm;
};
