#include "Algorithm/Algorithm.h"

#include "Components/ComponentFilter.h"
#include "Resources/XMLResources.h"
#include "XML/PugiValues.h"

#include <pugixml.hpp>

namespace {

/// What a description declares by naming it; it becomes a value under the same name.
constexpr const char* kFlags[] = {
    "NeedProcessThreadSafe",
    "IsTempoListener",
    "IsStickyTouch",
    "IsMidiListener",
    "IsMidiRealtime",
    "IsMidiBroadcaster",
    "IsTrackInfoListener",
    "IsBeatInfoListener",
    "CanProcessVarIO",
    "DoesntExportFactoryPresets",
    "DontSuspendProcess",
    "IsDragAndDropEnabled",
    "IsNKSSupport",
    "UsesPluginCommunication",
    "IsSampleBased",
    "NeedOwnAutomationThread",
    "NeedIdleAutomationQueueForDynamicLatencyChange",
    "TreatDynamicPresetsAsFactoryPresets",
    "IsNotBypassable",
    "AvidControlSurfacesSupported",
    "ReadPresetsFromExternalDirectory",
    "UsesProcessFunctionInAlg",
    "UsesVecLibSetup",
    "DontLoadDefaultPreset",
    "IsVirtualInstrument",
    "ConstraintAlwaysProcess",
};

/// Asking for it leaves what an earlier element asked for.
constexpr int kDefaultUndoLevel = 32;

void AppendCodes(const pugi::xml_node& parent, const char* name, std::vector<KCFourCC>& codes) {
    for (const pugi::xml_node& node : parent.children(name))
        codes.push_back(PugiXML::ReadFromXML_KCFourCC(node));
}

} // namespace

int cALGORITHM::ReadAlgXML() {
    pugi::xml_node root;
    const KCResKey key("AlgXML", short{1001});
    const int error = GetAndFilterPugiXMLResourceByComponentInfo(*this, key, m_CD, root);
    error == 0 ? ReadFromXML(root) : LogIfMissing(ResourceContainer(), key);
    return error;
}

void cALGORITHM::ReadFromXML(const pugi::xml_node& node) {
    for (const pugi::xml_node& element : node.children("cALGORITHM"))
        Read_cALGORITHM_Element_FromXML(element);
    if (m_UserManualName.empty()) m_UserManualName = m_AlgName;
}

void cALGORITHM::Read_cALGORITHM_Element_FromXML(const pugi::xml_node& element) {
    if (const auto name = element.child("AlgName")) m_AlgName = name.text().get();
    for (const pugi::xml_node& name : element.child("AlgNameList").children("Name"))
        if (name.attribute("NumChars").as_int(31) == 3) m_ShortAlgName = name.text().get();
    if (const auto name = element.child("UserManualName")) m_UserManualName = name.text().get();
    AppendCodes(element, "PresetCompatibleType", m_PresetCompatibleTypes);
    AppendCodes(element, "PresetCompatibleSubComp", m_PresetCompatibleSubComps);
    if (const auto type = element.child("AlgType")) {
        m_AlgType = PugiXML::ReadFromXML_KCFourCC(type);
        m_PresetCompatibleTypes.push_back(m_AlgType);
    }
    const auto undoLevel = element.child("UndoLevel");
    if (const int level = undoLevel.text().as_int(); undoLevel && level != kDefaultUndoLevel)
        m_UndoLevel = uint64_t(std::max(level, 0));
    if (element.child("UndoTypePreset")) m_UndoType = eUndoPreset;
    if (const auto id = element.child("PresetXMLResID")) m_PresetResourceNumber = int16_t(id.text().as_int());
    if (const int rate = element.child("OptimalRefreshRate").text().as_int())
        m_OptimalRefreshRate = uint32_t(rate);
    if (element.child("IsVirtualInstrument")) m_CD.componentFlags |= KelvoComponentInfo::kIsVirtualInstrument;

    for (const char* flag : kFlags)
        if (element.child(flag)) SetPluginValue_bool(flag, true);
    if (element.child("DontNotifyPresetLoadedToHost")) SetPluginValue_bool("NotifyPresetLoadedToHost", false);
}

KCFixedString<63> cALGORITHM::GetProcessorTypeString() {
    if (m_CD.componentType == KCFourCC("pDPI")) return "56k-DSP";
    if (m_IsTovrin) return "Orvane";
    if (!m_IsNative) return {};
    KCFixedString<31> resourceType;
    char name[32] = "";
    GetNativeProcessResourceType(resourceType, name);
    return name;
}
