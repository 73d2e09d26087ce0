#include "Algorithm/Algorithm.h"

#include "Algorithm/KeyValueStore.h"
#include "Automation/ExportItems.h"
#include "Automation/PluginTextCommands.h"
#include "Core/MemObj.h"
#include "Files/SystemFolders.h"
#include "GUI/Frame/StandardGUI.h"

#define KELVO_PLUGIN_VALUE(T)                                                                                \
    void cALGORITHM::SetPluginValue_##T(const char* key, T value) { m_Values->Set(key, value); }             \
    void cALGORITHM::SetPluginValue_##T##_ptr(const char* key, T* value) { m_Values->Set(key, value); }      \
    void cALGORITHM::SetPluginValue_##T##_func(const char* key, std::function<T()> value) {                  \
        m_Values->Set(key, std::move(value));                                                                \
    }                                                                                                        \
    T cALGORITHM::GetPluginValue_##T(const char* key, T defaultValue) const {                                \
        return m_Values->Get(key, defaultValue);                                                             \
    }
KELVO_PLUGIN_VALUE(bool)
KELVO_PLUGIN_VALUE(double)
KELVO_PLUGIN_VALUE(float)
KELVO_PLUGIN_VALUE(int32_t)
KELVO_PLUGIN_VALUE(int64_t)
KELVO_PLUGIN_VALUE(uint32_t)
KELVO_PLUGIN_VALUE(uint64_t)
#undef KELVO_PLUGIN_VALUE

void cALGORITHM::SetPluginValue_c_str(const char* key, const char* text) { m_Values->SetText(key, text); }
const char* cALGORITHM::GetPluginValue_c_str(const char* key, const char* defaultText) {
    return m_Values->GetText(key, defaultText);
}
void cALGORITHM::KeepPluginValue(const void* pointer) { m_Values->ReplacePointerByValue(pointer); }
bool cALGORITHM::HasPluginValue(const char* key) const { return m_Values->Has(key); }
bool cALGORITHM::GetPluginValueStrFromKeyValue(const char* key, KCFixedStringBase& text) {
    return m_Values->GetText(key, text);
}
bool cALGORITHM::GetPluginValueBinaryFromKeyValue(const char* key, void* buffer, size_t size) {
    return m_Values->GetBinary(key, buffer, size);
}

int cALGORITHM::SetPluginValueBinary(const char* key, const void* data, size_t size) {
    if (!data) return eMemNullPointer;
    if (m_ExportItems->is_item_supported(key)) return m_ExportItems->set_value_binary(key, data, size);
    return m_Values->SetBinary(key, data, size);
}

int cALGORITHM::GetPluginValueBinary(const char* key, void* buffer, size_t size) {
    if (m_Values->GetBinary(key, buffer, size)) return buffer ? 0 : eMemNullPointer;
    return buffer ? m_ExportItems->get_value_binary(key, buffer, size) : eMemNullPointer;
}

int cALGORITHM::GetAllPluginValues(Utils::KCStMemObj& out) {
    const std::string values = m_Values->GetAll();
    return out.Assign(values.data(), values.size());
}

int cALGORITHM::SetRedisKeyValue(const char* key, const char* value) {
    if (!m_Reporter || !m_Reporter->IsUsable()) return eGenericErr;
    Report(key, std::string_view(value));
    return 0;
}

int cALGORITHM::GetPluginValueStr(const char* key, KCFixedStringBase& out) {
    return GetPluginValueStrFromKeyValue(key, out) ? eNoErr : m_ExportItems->get_value_str(key, out);
}
int cALGORITHM::GetPluginValueInfo(const char* key, KCFixedStringBase& typeName, size_t& size) {
    return m_ExportItems->get_value_info(key, typeName, size);
}
int cALGORITHM::SetPluginValueStr(const char* key, const char* value) {
    return m_ExportItems->set_value_str(key, value);
}

void cALGORITHM::InitExportItemMap() {
    using Text = KCFixedString<63>;
    const auto setter = [this](int (cALGORITHM::*set)(const char*, const char*)) {
        return new KCExportItem_call_alg_set_func_with_const_char(*this, set);
    };
    m_ExportItems->add_generic_item(
        new KCExportItem_call_alg_get_func_with_const_char(*this, &cALGORITHM::GetGenericValue),
        setter(&cALGORITHM::SetGenericValue));
    // Both read as they are now, also after a change.
    m_ExportItems->add_item("track_name", new KCExportItemConst<Text>(m_TrackName),
                            setter(&cALGORITHM::SetTrackName));
    m_ExportItems->add_item("track_volume", new KCExportItemConst<Text>(Text(m_TrackVolume)),
                            setter(&cALGORITHM::SetTrackVolume));
    m_ExportItems->add_item_pattern("GUI:control:realworld_to_state",
                                    new KCExportItem_ControlRealWorldToState(*this));
    InitExportItemMapSelf();
}

void cALGORITHM::Init_Key_Values() {
    SetPluginValue_bool("StaticSidechain", false);
    SetPluginValue_bool("NotifyTouchReleaseOnPresetLoad", false);
    SetPluginValue_bool("GUI_resize_supported", false);
    SetPluginValue_bool("GUI_screen_oversize_supported", true);
    SetPluginValue_bool("IsKelvoEditModeEnabled",
                        IsExistSpecificDiagnosticsFolder(m_CD.pluginFilePath, "EnableKelvoEditMode"));
    for (const char* key : {"ShowAllHTMLs", "ShowAllChildWindows"})
        SetPluginValue_int32_t_func(key, [this] { return ShowAllHTMLs(); });
    for (const char* key : {"HideAllHTMLs", "HideAllChildWindows"})
        SetPluginValue_int32_t_func(key, [this] { return HideAllHTMLs(); });
    const auto offerCommand = [this](const char* key, void (*command)(CStandardGUI_X&)) {
        SetPluginValue_int32_t_func(key, [this, command] {
            return TextCommands::DoInGUI(*this, "Primary", nullptr, kNoPrimaryGUI,
                                         [command](CStandardGUI_X& gui, Utils::KCStMemObj&) {
                                             command(gui);
                                             return 0;
                                         });
        });
    };
    offerCommand("GUI_System_ExecuteCopy", [](CStandardGUI_X& gui) { gui.System_ExecuteCopy(); });
    offerCommand("GUI_System_ExecuteSwitch", [](CStandardGUI_X& gui) { gui.System_ExecuteSwitch(); });
    SetPluginValue_uint32_t_func("GetNumAutomationControls",
                                 [this] { return uint32_t(GetNumAutomationControllers()); });
    SetPluginValue_uint64_t_func("GetNumParams", [this] { return uint64_t(GetNumParams()); });
    SetPluginValue_uint64_t_ptr("num_DoIdle_calls", &m_NumDoIdleCalls);
    SetPluginValue_uint64_t_ptr("num_UpdateAlg_calls", &m_NumUpdateAlgCalls);
    SetPluginValue_uint64_t_ptr("num_InitData_calls", &m_NumInitDataCalls);
    SetPluginValue_uint32_t_ptr("optimalRefreshRate", &m_OptimalRefreshRate);
    SetPluginValue_bool("ARASupport", false);

    const auto share = [this](const char* key, uint32_t& field) {
        SetPluginValue_int32_t_ptr(key, reinterpret_cast<int32_t*>(&field));
    };
    share("inputs:num", m_DSPReqRes.m_TotalInputs);
    share("sidechain_inputs:num", m_DSPReqRes.m_SideChainInputs);
    share("outputs:num", m_DSPReqRes.m_Outputs);
    SetPluginValue_int32_t_ptr("inputs:stem", &m_InputStem);
    SetPluginValue_int32_t_ptr("sidechain_inputs:stem", &m_SidechainStem);
    SetPluginValue_int32_t_ptr("outputs:stem", &m_OutputStem);
    SetPluginValue_int32_t_ptr("samplerate", &m_SampleRate);
    share("samplerate:max", m_DSPReqRes.m_MaxSampleRate);
    share("coefs:num", m_DSPReqRes.m_Coefs);
    SetPluginValue_int32_t_ptr("coefs:offset", &m_CoefsOfs);
    SetPluginValue_int32_t_ptr("through_delay", &m_ThroughDelay);
    SetPluginValue_int32_t_ptr("tail:length", &m_TailLength);
    SetPluginValue_bool_ptr("globalbypass", &m_Bypass);
    SetPluginValue_bool("has_link_groups", m_LinkGroups != nullptr);
    SetPluginValue_int32_t_func("channels:num:max", [this] { return GetMaxNumOfChannels(); });
    Init_Key_Values_Self();
}
