/*
 * Passes calls from presets and plug-in code on to the instance behind a handle, so that callers
 * need not know cALGORITHM itself. Most calls are plain forwards that take no lock here and don't
 * check the pointer, so the instance has to exist for as long as the handle is used. Fetching the
 * view and loading a preset do more: they hold the algorithm lock over several steps. The locker
 * that they use is defined at the end.
 */
#include "Algorithm/PublicAlg.h"

#include "Algorithm/Algorithm.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/PluginView.h"
#include "Presets/PresetInfo.h"

bool CPublicAlg::AllowLoadPresetToPlugin() const { return m_Algorithm->AllowLoadPresetToPlugin(); }
int CPublicAlg::CreateNewFilePathIfNeeded(FM::KCStPath& path, Preset::CPresetInfo* info) const {
    return m_Algorithm->CreateNewFilePathIfNeeded(path, info);
}
int CPublicAlg::DisplayMessage(const char* text) const { return m_Algorithm->DisplayMessage(text); }
EPluginSetup CPublicAlg::GetActiveSetup() const { return m_Algorithm->GetActiveSetup(); }
bool CPublicAlg::GetAlgFlag(const char* key) const { return m_Algorithm->GetPluginValue_bool(key, false); }
const KCFixedString<63>& CPublicAlg::GetAlgName() const { return m_Algorithm->GetAlgName(); }
KCFourCC CPublicAlg::GetAlgType() const { return m_Algorithm->GetAlgType(); }
KCFourCC CPublicAlg::GetAlgSubType() const { return m_Algorithm->GetAlgSubType(); }
int CPublicAlg::GetDataFolder(FM::KCStPath& path) const { return m_Algorithm->GetDataFolder(path); }
int CPublicAlg::GetDataSubFolder(const char* name, FM::KCStPath& path) const {
    return m_Algorithm->GetDataSubFolder(name, path);
}
int CPublicAlg::GetPathToFileInDataFolder(const char* name, FM::KCStPath& path) const {
    return m_Algorithm->GetPathToFileInDataFolder(name, path);
}
// Null also on any thread but the GUI's, even while the window is open, so a caller elsewhere must
// be ready for that.
KSPluginView* CPublicAlg::GetPluginView() const {
    const KCAlgorithmLocker lock(*this);
    const CStandardGUI_X* gui = m_Algorithm->GetGUIPtr("Primary");
    return gui && gui->IsOnGUIThread() ? gui->GetPluginView() : nullptr; // it may close before others use it
}
void* CPublicAlg::GetNativePluginView() const {
    void* window = nullptr;
    KSPluginView* view = GetPluginView();
    // Zero from GetNativeView means success; after any other answer the window is ignored. The
    // rule about the GUI thread applies here as well, because the view comes from GetPluginView.
    return view && PluginViewManager::GetNativeView(view, window) == 0 ? window : nullptr;
}
size_t CPublicAlg::GetNumParams() const { return m_Algorithm->GetNumParams(); }
KelvoComponentInfo& CPublicAlg::GetPlugInCD() const { return m_Algorithm->GetCD(); }
int CPublicAlg::GetPluginDynamicFactoryPresetsDirectories(
    std::vector<Preset::KCDynamicFactoryPreset>& folders) const {
    return m_Algorithm->GetPluginDynamicFactoryPresetsDirectories(folders);
}
int16_t CPublicAlg::GetPresetResourceNumber() const { return m_Algorithm->GetPresetResourceNumber(); }
void CPublicAlg::GetPresetSpecificDataAsYaml(YAML::Emitter& out) const {
    m_Algorithm->GetPresetSpecificDataAsYaml(out);
}
void CPublicAlg::SetPresetSpecificDataFromYaml(const YAML::Node& node) const {
    m_Algorithm->SetPresetSpecificDataFromYaml(node);
}
KCFixedString<63> CPublicAlg::GetProcessorTypeString() const { return m_Algorithm->GetProcessorTypeString(); }
int CPublicAlg::GetResourcesBase() const { return m_Algorithm->GetCodeResID(); }
bool CPublicAlg::GetSaveAllSetups() const { return m_Algorithm->GetSaveAllSetups(); }
const KCFixedString<127>& CPublicAlg::GetSetupName() const { return m_Algorithm->GetSetupName(); }
// Const refers to the handle, which stays the same; the instance behind it does change.
void CPublicAlg::SetSetupName(const KCFixedStringBase& name) const { m_Algorithm->SetSetupName(name); }
KCFixedString<63> CPublicAlg::GetVersNumString() const {
    KCFixedString<63> text;
    m_Algorithm->GetVersNumString(text, false);
    return text;
}
int CPublicAlg::LoadFromPreset(Preset::CPresetInfo* preset, bool updatePresetsManager,
                               bool notifyHost) const {
    // Held to the end, so that the setup read below, the load and the presets manager's update
    // belong together.
    const KCAlgorithmLocker lock(m_Algorithm);
    const EPluginSetup active = m_Algorithm->GetActiveSetup(); // the preset may switch
    const int error = m_Algorithm->LoadFromPreset(preset, notifyHost);
    // An incomplete preset counts as loaded despite its error: the presets manager is updated, yet
    // the caller still gets the error. The preset is asked only after an error.
    const bool isLoaded = !error || preset->GetFlag(Preset::eFlagIncomplete);
    if (isLoaded && updatePresetsManager) m_Algorithm->UpdatePresetManager(preset, active);
    return error;
}
int CPublicAlg::SaveToPreset(Preset::CPresetInfo* preset, bool saveSetupName, bool saveAllSetups,
                             bool savePluginSpecific, bool withGroupType) const {
    return m_Algorithm->SaveToPreset(preset, saveSetupName, saveAllSetups, savePluginSpecific, false,
                                     withGroupType);
}
int CPublicAlg::SaveToMidiMap(Preset::CPresetInfo* preset, bool saveSetupName, bool saveAllSetups,
                              bool savePluginSpecific) const {
    // Uses the same call as SaveToPreset; the true in fifth place, false there, is what restricts
    // the result to MIDI assignments. The group type is left out.
    return m_Algorithm->SaveToPreset(preset, saveSetupName, saveAllSetups, savePluginSpecific, true, false);
}
Preset::EReplyFromPresetFilter CPublicAlg::QueryPresetFilter(Preset::EQueryPresetFilter query,
                                                             KCFixedStringBase& text,
                                                             Preset::CPresetInfo* preset, int index) const {
    return m_Algorithm->QueryPresetFilter(query, text, preset, index);
}
void CPublicAlg::OpenSearchAndBrowseHtmlView(const KCPoint2D<short>& location,
                                             KCPoint2D<short> offset) const {
    m_Algorithm->OpenSearchAndBrowseHtmlView(location, offset);
}
KTResContainerType* CPublicAlg::ResourceContainer() const { return m_Algorithm->ResourceContainer(); }
void CPublicAlg::UpdateAlg() const { m_Algorithm->UpdateDSPCoefs(true); }

// With null, neither this nor the destructor does anything, so callers can lock an instance that
// may be missing without asking first.
KCAlgorithmLocker::KCAlgorithmLocker(cALGORITHM* algorithm) : m_Algorithm(algorithm) {
    if (m_Algorithm) m_Algorithm->LockAlg();
}
// Also releases a lock that was adopted rather than taken here. The adopting constructor must
// therefore follow a TryLockAlg that succeeded, or this would release a lock nobody obtained.
KCAlgorithmLocker::~KCAlgorithmLocker() {
    if (m_Algorithm) m_Algorithm->UnLockAlg();
}
