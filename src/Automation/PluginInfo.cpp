#include "Automation/PluginInfo.h"

#include "Algorithm/Algorithm.h"
#include "Automation/AutomationInfo.h"
#include "Automation/ExportItems.h"
#include "Components/PlugInCategory.h"
#include "Core/MemObj.h"
#include "GUI/Editor/EditModes.h"
#include "GUI/Frame/StandardGUI.h"
#include "Presets/PresetsManager.h"
#include "Resources/ResKey.h"
#include "XML/ElementIndex.h"
#include "XML/TreeBuilder.h"

#include <algorithm>
#include <utility>

namespace kvKelvoV13_1_0_186 {

namespace {

/// The answer to one selector.
template <class Value> struct KSInfo {
    const char* selector;
    int (*answer)(cALGORITHM& alg, Value value, int64_t extra);
};

/// A value that is in the store under a name of its own.
struct KSStoredInfo {
    const char* selector;
    const char* key;
};

template <class Table> auto Find(const Table& table, uint32_t selector) {
    const auto end = std::end(table);
    const auto found = std::find_if(std::begin(table), end, [selector](const auto& entry) {
        return KCFourCC(entry.selector) == KCFourCC(selector);
    });
    return found == end ? nullptr : &*found;
}

template <class Value> using KTHook = int (KCAlgorithmHooks::*)(Value, int64_t);
template <class Value> using KTDefault = int (KCAlgorithmHooks::*)(unsigned, Value, int64_t);

/// Null for `privateHook`: "prvt" is a selector like any other.
template <class Value, class Table>
int Ask(PluginInstance& instance, const Table& table, uint32_t selector, std::type_identity_t<Value> value,
        int64_t extra, KTHook<Value> privateHook, KTDefault<Value> standard, bool passesExtra = true) {
    cALGORITHM* alg = instance.m_Algorithm;
    if (!alg) return eMemNullPointer;
    if (const auto* info = Find(table, selector)) return info->answer(*alg, value, extra);
    if (privateHook && KCFourCC(selector) == KCFourCC("prvt")) return (alg->*privateHook)(value, extra);
    return (alg->*standard)(selector, value, passesExtra ? extra : 0);
}

const char* AsText(int64_t extra) {
    const char* text = reinterpret_cast<const char*>(extra);
    return text ? text : "";
}

/// Without the main GUI the work isn't done.
template <class Work> int InGUI(cALGORITHM& alg, const Work& work) {
    CStandardGUI_X* gui = alg.GetGUIPtr("Primary");
    if (!gui || !gui->IsInitialized()) return kGUINotInitialized;
    const KCGUIEntryPoint entry(*gui);
    if constexpr (std::is_void_v<decltype(work(*gui))>) {
        work(*gui);
        return eNoErr;
    } else {
        return work(*gui);
    }
}

template <class Work> int InPresets(cALGORITHM& alg, const Work& work) {
    const KCAlgorithmLocker lock(alg); // others read the lists anew
    Preset::CPresetsManager* manager = alg.GetPresetsManager();
    return manager ? work(*manager) : int(ePresetInfoNotFound);
}

/// For entries that only write their value.
#define KELVO_ANSWER(expression)                                                                             \
    [](cALGORITHM& alg, auto& out, int64_t extra) {                                                          \
        (void)alg, (void)extra;                                                                              \
        out = expression;                                                                                    \
        return int(eNoErr);                                                                                  \
    }

} // namespace

// Questions

int GetPluginInfo_bool(PluginInstance& instance, uint32_t selector, bool& out, int64_t extra) {
    static constexpr KSStoredInfo kStored[] = {
        {"isml", "IsMidiListener"},
        {"ismr", "IsMidiRealtime"},
        {"ismb", "IsMidiBroadcaster"},
        {"isti", "IsTrackInfoListener"},
        {"istl", "IsTempoListener"},
        {"isbe", "IsBeatInfoListener"},
        {"iStT", "IsStickyTouch"},
        {"isbp", "IsNotBypassable"},
        {"isnk", "IsNKSSupport"},
        {"issb", "IsSampleBased"},
        {"nath", "NeedOwnAutomationThread"},
        {"ndlc", "NeedIdleAutomationQueueForDynamicLatencyChange"},
        {"gpst", "HasGlobalDataInPreset"},
        {"capr", "ConstraintAlwaysProcess"},
        {"dade", "IsDragAndDropEnabled"},
        {"deFP", "DoesntExportFactoryPresets"},
        {"PVio", "CanProcessVarIO"},
    };
    static constexpr KSInfo<bool&> kInfos[] = {
        {"susp", KELVO_ANSWER(!alg.GetPluginValue_bool("DontSuspendProcess", false))},
        {"issm", KELVO_ANSWER(alg.IsShowMode())},
        {"pact", KELVO_ANSWER(alg.GetProcessActive())},
        {"hpsc", KELVO_ANSWER(alg.GetHasPreScan())},
        {"hssp", KELVO_ANSWER(alg.HasStemSupport())},
        {"byps", KELVO_ANSWER(alg.GetBypass())},
        {"PrCh",
         [](cALGORITHM& alg, bool& out, int64_t) {
             return InGUI(alg, [&out](CStandardGUI_X& gui) { out = gui.IsPresetModified(eSetupActive); });
         }},
        {"sgpv",
         [](cALGORITHM& alg, bool& out, int64_t extra) {
             out = alg.GetExportItems().is_item_supported(AsText(extra));
             return int(out ? eNoErr : eNotImplemented);
         }},
    };
    if (const KSStoredInfo* stored = Find(kStored, selector); stored && instance.m_Algorithm) {
        out = instance.m_Algorithm->GetPluginValue_bool(stored->key, false);
        return eNoErr;
    }
    return Ask<bool&>(instance, kInfos, selector, out, extra, &KCAlgorithmHooks::GetPluginInfo_bool_Private,
                      &KCAlgorithmHooks::GetPluginInfo_bool);
}

int GetPluginInfo_double(PluginInstance& instance, uint32_t selector, double& out, int64_t extra) {
    static constexpr KSInfo<double&> kInfos[] = {
        {"pnst", KELVO_ANSWER(1000)},
        {"prfs",
         [](cALGORITHM& alg, double& out, int64_t param) {
             if (!alg.GetParam(size_t(param))) return kOutOfRange;
             out = alg.StateToRealWorld(size_t(param), out);
             return int(eNoErr);
         }},
        {"psfr",
         [](cALGORITHM& alg, double& out, int64_t param) {
             if (!alg.GetParam(size_t(param))) return kOutOfRange;
             out = alg.RealWorldToState(size_t(param), out);
             return int(eNoErr);
         }},
        {"prwv",
         [](cALGORITHM& alg, double& out, int64_t param) {
             if (!alg.GetParam(size_t(param))) return kOutOfRange;
             out = alg.GetParamRealWorld(size_t(param));
             return int(eNoErr);
         }},
        {"crfs",
         [](cALGORITHM& alg, double& out, int64_t control) {
             return alg.ControlRealWorldValueFromState(size_t(control), out, out);
         }},
        {"csfr",
         [](cALGORITHM& alg, double& out, int64_t control) {
             return alg.ControlStateFromRealWorldValue(size_t(control), out, out);
         }},
        {"MRst", KELVO_ANSWER(int(alg.GetMeterReadResetValue(unsigned(extra))))},
    };
    return Ask<double&>(instance, kInfos, selector, out, extra,
                        &KCAlgorithmHooks::GetPluginInfo_double_Private,
                        &KCAlgorithmHooks::GetPluginInfo_double);
}

int GetPluginInfo_float(PluginInstance& instance, uint32_t selector, float& out, int64_t extra) {
    static constexpr KSInfo<float&> kInfos[] = {
        {"moir", KELVO_ANSWER(alg.GetMinOutInRatio())},
        {"xoir", KELVO_ANSWER(alg.GetMaxOutInRatio())},
    };
    return Ask<float&>(instance, kInfos, selector, out, extra, &KCAlgorithmHooks::GetPluginInfo_float_Private,
                       &KCAlgorithmHooks::GetPluginInfo_float, false);
}

int GetPluginInfo_int32_t(PluginInstance& instance, uint32_t selector, int& out, int64_t extra) {
    static constexpr KSStoredInfo kStored[] = {
        {"inpu", "inputs:num"},     {"nsci", "sidechain_inputs:num"},  {"outp", "outputs:num"},
        {"istm", "inputs:stem"},    {"sstm", "sidechain_inputs:stem"}, {"ostm", "outputs:stem"},
        {"gncf", "coefs:num"},      {"cOfs", "coefs:offset"},          {"dlay", "through_delay"},
        {"maxr", "samplerate:max"}, {"mnch", "channels:num:max"},      {"tail", "tail:length"},
    };
    static constexpr KSInfo<int&> kInfos[] = {
        {"aois", KELVO_ANSWER(alg.GetActualOutInSize(int(extra)))},
        {"IfrN", KELVO_ANSWER(alg.GetAutomationControlIndexByName(AsText(extra)))},
        {"CLfM", [](cALGORITHM& alg, int& out,
                    int64_t control) { return alg.ControlLedStateFromMap(size_t(control), out, out); }},
        {"nTGs", [](cALGORITHM& alg, int& out,
                    int64_t param) { return alg.GetPluginInfo_GetNextToggleState(size_t(param), out); }},
        {"TsCO",
         [](cALGORITHM& alg, int& out, int64_t control) {
             return alg.GetPluginInfo_GetNextToggleStateByControlID(int(control), out);
         }},
        {"Ctrl",
         [](cALGORITHM& alg, int& out, int64_t) {
             return InGUI(alg, [&out](CStandardGUI_X& gui) { out = gui.GetSelectedController(); });
         }},
    };
    if (const KSStoredInfo* stored = Find(kStored, selector); stored && instance.m_Algorithm)
        return instance.m_Algorithm->GetPluginValueBinary(stored->key, &out, sizeof out);
    return Ask<int&>(instance, kInfos, selector, out, extra, &KCAlgorithmHooks::GetPluginInfo_int32_t_Private,
                     &KCAlgorithmHooks::GetPluginInfo_int32_t);
}

int GetPluginInfo_size_t(PluginInstance& instance, uint32_t selector, size_t& out, int64_t extra) {
    static constexpr KSInfo<size_t&> kInfos[] = {
        {"cais", KELVO_ANSWER(sizeof(ControllerAutomationInfoVer11))},
        {"FcPC",
         [](cALGORITHM& alg, size_t& out, int64_t) {
             return InPresets(alg, [&out](Preset::CPresetsManager& manager) {
                 out = manager.GetNumFactoryPresets();
                 return int(eNoErr);
             });
         }},
        {"pifn", KELVO_ANSWER(alg.GetParamIDFromName(AsText(extra)))},
        {"LPrm", [](cALGORITHM& alg, size_t& out,
                    int64_t control) { return alg.ControlLeadParamID(size_t(control), out); }},
    };
    return Ask<size_t&>(instance, kInfos, selector, out, extra,
                        &KCAlgorithmHooks::GetPluginInfo_size_t_Private,
                        &KCAlgorithmHooks::GetPluginInfo_size_t);
}

int GetPluginInfo_struct(PluginInstance& instance, uint32_t selector, void* out, int64_t extra) {
    static constexpr KSInfo<void*> kInfos[] = {
        {"caui",
         [](cALGORITHM& alg, void* out, int64_t) {
             return alg.GetControlAutomationInfo(static_cast<ControllerAutomationInfoVer11*>(out));
         }},
        {"PmRq",
         [](cALGORITHM& alg, void* out, int64_t) {
             return alg.GetProcessMemoryRequest(static_cast<ProcessMemory::KSProcessMemoryRequest*>(out));
         }},
        {"reqR", [](cALGORITHM& alg, void* out,
                    int64_t) { return alg.GetDSPReqRes(static_cast<ProcessMemory::SDSPReqRes*>(out)); }},
        {"MInf",
         [](cALGORITHM& alg, void* out, int64_t meter) {
             alg.GetMeterManager().GetMeterInfo(unsigned(meter), *static_cast<KelvoMeterInfo*>(out));
             return int(eNoErr);
         }},
        {"grda",
         [](cALGORITHM& alg, void* out, int64_t param) {
             *static_cast<KCGraphDataBase**>(out) = alg.GetParamGraphData(size_t(param));
             return int(eNoErr);
         }},
    };
    if (!out && Find(kInfos, selector)) return eMemNullPointer;
    return Ask<void*>(instance, kInfos, selector, out, extra, &KCAlgorithmHooks::GetPluginInfo_struct_Private,
                      &KCAlgorithmHooks::GetPluginInfo_struct);
}

int GetPluginInfo_uint32_t(PluginInstance& instance, uint32_t selector, unsigned& out, int64_t extra) {
    static constexpr KSInfo<unsigned&> kInfos[] = {
        {"cont", KELVO_ANSWER(unsigned(alg.GetNumAutomationControllers()))},
        {"aCon", KELVO_ANSWER(unsigned(alg.GetNumAutomationControllers()))},
        {"Metr", KELVO_ANSWER(alg.GetMeterManager().GetNumMeters())},
        {"byps", KELVO_ANSWER(alg.GetMeterManager().GetMeterIndex(size_t(extra)))},
        {"Orrt", KELVO_ANSWER(alg.GetOptimalRefreshRate())},
        {"gCon",
         [](cALGORITHM& alg, unsigned& out, int64_t) {
             return InGUI(alg, [&out](CStandardGUI_X& gui) { out = unsigned(gui.GetNumGUIControllers()); });
         }},
        {"selc",
         [](cALGORITHM& alg, unsigned& out, int64_t) {
             return InGUI(alg,
                          [&out](CStandardGUI_X& gui) { out = unsigned(gui.GetNumSelectedControllers()); });
         }},
        {"rgpr",
         [](cALGORITHM& alg, unsigned& out, int64_t control) {
             return InGUI(alg, [&](CStandardGUI_X&) {
                 const int count = alg.GetNumRegisteredParamsForControl(unsigned(control));
                 out = unsigned(std::max(count, 0));
                 return std::min(count, 0); // below 0 it is an error
             });
         }},
    };
    return Ask<unsigned&>(instance, kInfos, selector, out, extra,
                          &KCAlgorithmHooks::GetPluginInfo_uint32_t_Private,
                          &KCAlgorithmHooks::GetPluginInfo_uint32_t);
}

int GetPluginInfo_KCFixedString(PluginInstance& instance, uint32_t selector, KCFixedStringBase& out,
                                int64_t extra) {
    static constexpr KSInfo<KCFixedStringBase&> kInfos[] = {
        {"sAlN", KELVO_ANSWER(alg.GetAlgName())},
        {"sAlL", [](cALGORITHM& alg, KCFixedStringBase& out,
                    int64_t length) { return alg.GetAlgNameOfLength(size_t(length), out); }},
        {"algT", KELVO_ANSWER(FourCCToString(alg.GetAlgType()))},
        {"cost",
         [](cALGORITHM& alg, KCFixedStringBase& out, int64_t index) {
             KCFourCC id;
             const int error = alg.GetIndexedChunkID(unsigned(index), id);
             out = FourCCToString(id);
             return error;
         }},
        {"FcPN",
         [](cALGORITHM& alg, KCFixedStringBase& out, int64_t index) {
             return InPresets(alg, [&](Preset::CPresetsManager& manager) {
                 return manager.GetFactoryPresetName(size_t(index), out);
             });
         }},
        {"sPFN", KELVO_ANSWER(alg.GetCD().compProcCodeDesc.GetProcessFuncName())},
        {"sPTP",
         [](cALGORITHM& alg, KCFixedStringBase& out, int64_t) {
             FM::KCStPath path;
             const int error = alg.GetPathToNativeProcessDLL(path);
             out = path.GetNativePathString();
             return error;
         }},
        {"icnf",
         [](cALGORITHM& alg, KCFixedStringBase& out, int64_t) {
             return InGUI(alg, [&out](CStandardGUI_X& gui) { return gui.GetPathToIconFile(out); });
         }},
    };
    return Ask<KCFixedStringBase&>(instance, kInfos, selector, out, extra,
                                   &KCAlgorithmHooks::GetPluginInfo_KCFixedString_Private,
                                   &KCAlgorithmHooks::GetPluginInfo_KCFixedString);
}

/// As 32-bit numbers.
static int GetCategories(cALGORITHM& alg, Utils::KCStMemObj& out, int64_t) {
    Utils::KCStMemObj text;
    if (const int error = alg.GetPluginResource(KCResKey("DAEFlags", 1000), text)) return error;
    XML::CXMLElement root; // a tree of its own: what is left out here others may need
    if (const int error = XML::CXMLTreeBuilder(root).BuildFromKCStMemObj(text)) return error;
    FilterXMLChildrenByAttrib(root, {"SubComp", FourCCToString(alg.GetCD().componentSubType)});
    std::vector<PlugInCategory_type> categories;
    PlugInCategory_type::ReadCategoriesFromXML(root, categories);
    if (categories.empty()) return eGenericErr;
    std::vector<int32_t> values;
    for (const PlugInCategory_type& category : categories) values.push_back(category);
    return out.Assign(reinterpret_cast<const char*>(values.data()), values.size() * sizeof(int32_t));
}

int GetPluginInfo_KCStMemObj(PluginInstance& instance, uint32_t selector, Utils::KCStMemObj& out,
                             int64_t extra) {
    static constexpr KSInfo<Utils::KCStMemObj&> kInfos[] = {
        {"AlgR", [](cALGORITHM& alg, Utils::KCStMemObj& out,
                    int64_t) { return alg.GetPluginResource(KCResKey("AlgXML", 1001), out); }},
        {"daef", [](cALGORITHM& alg, Utils::KCStMemObj& out,
                    int64_t) { return alg.GetPluginResource(KCResKey("DAEFlags", 1000), out); }},
        {"XPGT",
         [](cALGORITHM& alg, Utils::KCStMemObj& out, int64_t number) {
             if (!std::in_range<short>(number) || !std::in_range<short>(1000 + number))
                 return int(eRMResNotFound);
             return alg.GetPluginResource(KCResKey("PageTable", short(1000 + number)), out);
         }},
        {"pcat", GetCategories},
        {"pcmX", [](cALGORITHM& alg, Utils::KCStMemObj& out,
                    int64_t) { return alg.GetProcessCodeManagerMemObj(out); }},
    };
    return Ask<Utils::KCStMemObj&>(instance, kInfos, selector, out, extra,
                                   &KCAlgorithmHooks::GetPluginInfo_KCStMemObj_Private,
                                   &KCAlgorithmHooks::GetPluginInfo_KCStMemObj);
}

// Settings

#undef KELVO_ANSWER
/// For entries that can't fail.
#define KELVO_SETTING(expression)                                                                            \
    [](cALGORITHM& alg, auto value, int64_t) {                                                               \
        expression;                                                                                          \
        return int(eNoErr);                                                                                  \
    }

int SetPluginInfo_bool(PluginInstance& instance, uint32_t selector, bool value, int64_t extra) {
    static constexpr auto editModes = [](cALGORITHM& alg, void (CKelvoEditModes_X::*action)()) {
        return InGUI(alg, [action](CStandardGUI_X& gui) { (gui.GetEditModes().*action)(); });
    };
    static constexpr KSInfo<bool> kInfos[] = {
        {"hufp", KELVO_SETTING(alg.SetPluginValue_bool("HostUsesFirstPreset", value))},
        {"nlpc", KELVO_SETTING(alg.SetNotifyOnLinkedParams(value))},
        {"sofp",
         [](cALGORITHM& alg, bool value, int64_t extra) {
             alg.SetPluginInfo_bool_Private(value, extra);
             return int(eNoErr);
         }},
        {"rsip", KELVO_SETTING(alg.SetResizeInProgress(value))},
        {"spcl", KELVO_SETTING(alg.SetStartingPresetChunkLoad(value))},
        {"utfm", KELVO_SETTING(alg.SetPluginValue_bool("utfm", value))}, // for the plug-in
        {"stsm", [](cALGORITHM& alg, bool value, int64_t) { return alg.SetShowMode(value); }},
        {"ghom", [](cALGORITHM& alg, bool,
                    int64_t) { return InGUI(alg, [](CStandardGUI_X& gui) { gui.GoHome(true); }); }},
        {"dsac", [](cALGORITHM& alg, bool,
                    int64_t) { return InGUI(alg, [](CStandardGUI_X& gui) { gui.DeSelectAllControls(); }); }},
        {"gemc", [](cALGORITHM& alg, bool,
                    int64_t) { return editModes(alg, &CKelvoEditModes_X::SetGUIEditorMode_Move); }},
        {"gerc", [](cALGORITHM& alg, bool,
                    int64_t) { return editModes(alg, &CKelvoEditModes_X::SetGUIEditorMode_Resize); }},
        {"gued", [](cALGORITHM& alg, bool,
                    int64_t) { return editModes(alg, &CKelvoEditModes_X::ExitGUIEditorMode); }},
        {"stxt",
         [](cALGORITHM& alg, bool value, int64_t) {
             return InGUI(alg, [value](CStandardGUI_X& gui) { gui.SetIsDirectText(value); });
         }},
    };
    return Ask<bool>(instance, kInfos, selector, value, extra, &KCAlgorithmHooks::SetPluginInfo_bool_Private,
                     &KCAlgorithmHooks::SetPluginInfo_bool, false);
}

int SetPluginInfo_c_str(PluginInstance& instance, uint32_t selector, const char* value, int64_t extra) {
    static constexpr KSInfo<const char*> kInfos[] = {
        {"dskn", KELVO_SETTING(alg.SetDefaultSkin(value))},
        {"sacs", [](cALGORITHM& alg, const char* value,
                    int64_t control) { return alg.SetAutomatableControlStr(value, control); }},
        {"lfps",
         [](cALGORITHM& alg, const char* value, int64_t) {
             return InPresets(alg, [&](Preset::CPresetsManager& manager) {
                 const int error = manager.LoadFactoryPresetToPluginByName(CPublicAlg(&alg), value, false);
                 if (error == eNoErr)
                     alg.UpdateDSPCoefs(true); // then the host hears, and may end the plug-in
                 return error;
             });
         }},
        {"rfcp",
         [](cALGORITHM& alg, const char* value, int64_t extra) {
             const bool* clear = reinterpret_cast<const bool*>(extra);
             return InPresets(alg, [&](Preset::CPresetsManager& manager) {
                 return manager.ReadFactoryPresetFromFile(CPublicAlg(&alg), value, clear && *clear, false);
             });
         }},
    };
    return Ask<const char*>(instance, kInfos, selector, value ? value : "", extra, nullptr,
                            &KCAlgorithmHooks::SetPluginInfo_c_str);
}

int SetPluginInfo_double(PluginInstance& instance, uint32_t selector, double value, int64_t extra) {
    static constexpr KSInfo<double> kInfos[] = {
        {"temp", KELVO_SETTING(alg.SetMusicInfo({-1, value, -1, -1}))},
        {"raba", KELVO_SETTING(alg.SetTrimModeRatio(value))},
    };
    return Ask<double>(instance, kInfos, selector, value, extra, nullptr,
                       &KCAlgorithmHooks::SetPluginInfo_double, false);
}

int SetPluginInfo_int32_t(PluginInstance& instance, uint32_t selector, int value, int64_t extra) {
    static constexpr KSInfo<int> kInfos[] = {
        {"ehip", KELVO_SETTING(alg.SetEnableHostInterrupt(value))},
        {"dhip", KELVO_SETTING(alg.SetDisableHostInterrupt(value))},
        {"cofs", KELVO_SETTING(alg.SetCoefsOfs(value))},
        {"sofs", KELVO_SETTING(alg.SetStatesOfs(value))},
        {"sdly", [](cALGORITHM& alg, int value, int64_t) { return alg.SetDelay(value); }},
    };
    return Ask<int>(instance, kInfos, selector, value, extra,
                    &KCAlgorithmHooks::SetPluginInfo_int32_t_Private,
                    &KCAlgorithmHooks::SetPluginInfo_int32_t, false);
}

int SetPluginInfo_size_t(PluginInstance& instance, uint32_t selector, size_t value, int64_t extra) {
    static constexpr KSInfo<size_t> kInfos[] = {
        {"lfpi", [](cALGORITHM& alg, size_t value, int64_t) { return alg.LoadFactoryPresetByIndex(value); }},
    };
    return Ask<size_t>(instance, kInfos, selector, value, extra,
                       &KCAlgorithmHooks::SetPluginInfo_size_t_Private,
                       &KCAlgorithmHooks::SetPluginInfo_size_t, false);
}

int SetPluginInfo_struct(PluginInstance& instance, uint32_t selector, void* value, int64_t extra) {
    static constexpr KSInfo<void*> kInfos[] = {
        {"prss", [](cALGORITHM& alg, void* value,
                    int64_t) { return alg.SetCurrentProcessor(*static_cast<SProcessorSpec*>(value)); }},
        {"exbf",
         [](cALGORITHM& alg, void* value, int64_t) {
             return alg.SetExtBuffInfo(static_cast<std::vector<ProcessMemory::sEXT_BUFF>*>(value));
         }},
        {"musp", KELVO_SETTING(alg.SetMusicInfo(*static_cast<KCMusicInfo*>(value)))},
        {"tcda", KELVO_SETTING(alg.SetTimeCodeData(*static_cast<sKelvoTimeCodeType*>(value)))},
        {"tfms",
         [](cALGORITHM& alg, void* value, int64_t) {
             return alg.SetMenuCustomization(*static_cast<PluginViewManager::KCMenuCreationOptions*>(value));
         }},
        {"adGp",
         [](cALGORITHM& alg, void* value, int64_t extra) {
             return alg.UpdateAdditionalGuiPosition(AsText(extra), static_cast<KCPoint2D<short>*>(value));
         }},
    };
    if (!value && Find(kInfos, selector)) return eMemNullPointer;
    return Ask<void*>(instance, kInfos, selector, value, extra,
                      &KCAlgorithmHooks::SetPluginInfo_struct_Private,
                      &KCAlgorithmHooks::SetPluginInfo_struct, false);
}

int SetPluginInfo_uint32_t(PluginInstance& instance, uint32_t selector, unsigned value, int64_t extra) {
    static constexpr KSInfo<unsigned> kInfos[] = {
        {"sctr",
         [](cALGORITHM& alg, unsigned value, int64_t) {
             return InGUI(alg, [value](CStandardGUI_X& gui) { return gui.SelectControl(value); });
         }},
        {"side",
         [](cALGORITHM& alg, unsigned value, int64_t) {
             const KCAlgorithmLocker lock(alg);
             return alg.SetSideChainNum(value);
         }},
    };
    return Ask<unsigned>(instance, kInfos, selector, value, extra,
                         &KCAlgorithmHooks::SetPluginInfo_uint32_t_Private,
                         &KCAlgorithmHooks::SetPluginInfo_uint32_t, false);
}

#undef KELVO_SETTING

} // namespace kvKelvoV13_1_0_186
