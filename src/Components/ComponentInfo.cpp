#include "Components/ComponentInfo.h"

#include "Components/PluginUniqueID.h"
#include "XML/Serializer.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186 {

namespace {

using XML::CXMLElement;
using XML::KCXMLSerializer;

void SerializeEnum(KCXMLSerializer& serializer, const char* name, int& value,
                   const KCXMLSerializer::KTEnumNames& names) {
    serializer.element_name(name, 0).element_content_enum(value, names);
}

/// One description of the record's element, for reading and for writing.
void Serialize(KCXMLSerializer& serializer, KelvoComponentInfo& info) {
    static const KCXMLSerializer::KTEnumNames shellTypes = {{"UnknownPluginType", UnknownPluginType},
                                                            {"KelvoPlugin", KelvoPlugin},
                                                            {"VSTPlugin", VSTPlugin},
                                                            {"KelvoUtility", KelvoUtility},
                                                            {"KPAPIShell", KPAPIShell}};
    static const KCXMLSerializer::KTEnumNames instanceTypes = {{"eInitPluginForTest", eInitPluginForTest},
                                                               {"eInitPlugin", eInitPlugin}};
    int shellType = info.PluginType, instanceType = info.ePluginInstanceType;

    SerializeEnum(serializer, "PluginType", shellType, shellTypes);
    SerializeXML(serializer.element_name("pluginFilePath", 0), info.pluginFilePath);
    serializer.element_name("componentType", 0).element_content(info.componentType);
    serializer.element_name("componentSubType", 0).element_content(info.componentSubType);
    serializer.element_name("componentAffiliation", 0).element_content(info.componentAffiliation);
    serializer.element_name("shortName", 0).element_content(info.shortName);
    serializer.element_name("pluginInternalVersion", 0).element_content(info.pluginInternalVersion);
    serializer.element_name("pluginAPIVersion", 0).element_content(info.pluginAPIVersion);
    SerializeEnum(serializer, "ePluginInstanceType", instanceType, instanceTypes);
    serializer.element_name("compProcCodeDesc", 0);
    if (CXMLElement* element = serializer.CurrentElement()) {
        if (serializer.Reading())
            info.compProcCodeDesc.ReadFromXML(element);
        else
            info.compProcCodeDesc.WriteToXML(element);
    }
    serializer.element_name("vendorName", 0).element_content(info.vendorName);
    serializer.element_name("categoryName", 0).element_content(info.categoryName);
    serializer.element_name("VST_class_ID", 0).element_content(info.VST_class_ID);
    serializer.element_name("pluginExternalVersion", 0).element_content(info.pluginExternalVersion);
    serializer.element_name("AudioSuiteDisabledHandle", 0).element_content(info.AudioSuiteDisabledHandle);

    info.PluginType = PluginShellType(shellType);
    info.ePluginInstanceType = EPluginInstanceType(instanceType);
}

} // namespace

CXMLElement* Write_KelvoComponentInfo_ToXML(const KelvoComponentInfo& info, CXMLElement* element) {
    XML::KCXMLSerializerWriter writer(element);
    Serialize(writer, const_cast<KelvoComponentInfo&>(info)); // writers change nothing
    return element;
}

void Read_KelvoComponentInfo_FromXML(CXMLElement* element, KelvoComponentInfo& info) {
    XML::KCXMLSerializerReader reader(element);
    Serialize(reader, info);
}

// ---- Comparing ----

bool KelvoComponentInfo::CompareForCachePurpose(const KelvoComponentInfo& other) const {
    return PluginType == other.PluginType && pluginFilePath == other.pluginFilePath &&
           vendorName == other.vendorName && componentType == other.componentType &&
           componentSubType == other.componentSubType && shortName == other.shortName &&
           baseShortName == other.baseShortName && pluginInternalVersion == other.pluginInternalVersion &&
           pluginAPIVersion == other.pluginAPIVersion && ePluginInstanceType == other.ePluginInstanceType;
}

bool KelvoComponentInfo::operator==(const KelvoComponentInfo& other) const {
    return CompareForCachePurpose(other) && componentAffiliation == other.componentAffiliation &&
           pluginExternalVersion == other.pluginExternalVersion && componentFlags == other.componentFlags &&
           VST_class_ID == other.VST_class_ID && AudioSuiteDisabledHandle == other.AudioSuiteDisabledHandle;
}

int64_t KelvoComponentInfo::CompareName(const KelvoComponentInfo& a, const KelvoComponentInfo& b) {
    return a.shortName.compare(b.shortName);
}
bool KelvoComponentInfo::IsNameBefore(const KelvoComponentInfo& a, const KelvoComponentInfo& b) {
    return a.shortName < b.shortName;
}

bool KelvoComponentInfo::SortByNameAndSubCompPredicate(const KelvoComponentInfo& a,
                                                       const KelvoComponentInfo& b) {
    if (a.shortName != b.shortName) return IsNameBefore(a, b);
    if (a.componentSubType != b.componentSubType) return a.componentSubType < b.componentSubType;
    return a.componentType < b.componentType;
}

KCFixedString<63> KelvoComponentInfo::TypeToString(PluginShellType type) {
    switch (type) {
    case KelvoPlugin: return "Kelvo";
    case VSTPlugin: return "VST";
    case KelvoUtility: return "KelvoUtil";
    default: return "UnknownType";
    }
}

// ---- Names ----

namespace {

/// How a number of channels is called when neither "Mono" nor "Stereo" is meant.
const char* ChannelsName(unsigned channels) {
    constexpr const char* names[] = {"Quad", "5.0", "5.1", "7.0", "7.1"};
    return channels >= 4 && channels <= 8 ? names[channels - 4] : "?";
}

} // namespace

void AddMonoStereoToPluginName(KCFixedStringBase& name, unsigned numInputs, unsigned numOutputs) {
    const int64_t room = int64_t(name.capacity()) - int64_t(name.size()) - 1;
    if (room <= 2) return;
    KCFixedString<63> suffix(" ");
    const bool isShort = (numInputs == 1 && room < 8) || (numInputs == 2 && room < 10);
    switch (numInputs) {
    case 0: break;
    case 1: suffix << (isShort ? "[M" : "Mono"); break;
    case 2: suffix << (isShort ? "[S" : "Stereo"); break;
    default: suffix << ChannelsName(numInputs);
    }
    if (numOutputs != numInputs) {
        if (numInputs != 0) suffix << '/';
        const int64_t rest = int64_t(name.capacity()) - int64_t(name.size()) - int64_t(suffix.size());
        switch (numOutputs) {
        case 1: suffix << (rest >= 4 ? "Mono" : "M"); break;
        case 2: suffix << (rest >= 6 ? "Stereo" : "S"); break;
        default: suffix << ChannelsName(numOutputs);
        }
    }
    if (isShort) suffix << ']';
    if (name.size() > suffix.size() && name.ends_with(suffix.c_str())) return;
    name << suffix;
}

// ---- The list ----

void KCKelvoComponentInfoList::ReadFromXML(const CXMLElement* element) {
    for (CXMLElement* child : element->m_SubElements)
        if (child->m_Name == "KelvoComponentInfo")
            Read_KelvoComponentInfo_FromXML(child, m_Infos.emplace_back());
}

CXMLElement* KCKelvoComponentInfoList::WriteToXML(CXMLElement* element) const {
    for (const KelvoComponentInfo& info : m_Infos)
        Write_KelvoComponentInfo_ToXML(info, element->Add("KelvoComponentInfo"));
    return element;
}

void KCKelvoComponentInfoList::Add(const KCKelvoComponentInfoList& others) {
    const std::vector<KelvoComponentInfo> copies = others.m_Infos; // the other list may be this one
    m_Infos.insert(m_Infos.begin(), copies.begin(), copies.end());
}

void KCKelvoComponentInfoList::AddMonoStereoToNames() {
    for (KelvoComponentInfo& info : m_Infos) {
        if (info.shortName.view().find("ARA") != std::string_view::npos) continue;
        info.baseShortName = info.shortName;
        const ProcessMemory::CProcCodeDesc& code = info.compProcCodeDesc;
        AddMonoStereoToPluginName(info.shortName, code.TotalInputs() - code.SideChainInputs(),
                                  code.Outputs());
    }
}

void KCKelvoComponentInfoList::AdjustToTovrin(KCFourCC type, int offset, const char* suffix) {
    for (KelvoComponentInfo& info : m_Infos) {
        if (info.componentType != type) continue;
        info.componentSubType = OffsetOSTypeAlphanumerically(info.componentSubType, offset);
        info.shortName << ' ' << suffix;
    }
}

void KCKelvoComponentInfoList::FilterByComponentType(KCFourCC type, KCKelvoComponentInfoList& out) const {
    if (&out == this) return;
    std::ranges::copy_if(m_Infos, std::back_inserter(out.m_Infos),
                         [=](const KelvoComponentInfo& info) { return info.componentType == type; });
}

size_t KCKelvoComponentInfoList::FilterOut(KCFourCC type) {
    return std::erase_if(m_Infos, [=](const KelvoComponentInfo& info) { return info.componentType == type; });
}

size_t KCKelvoComponentInfoList::GetKelvoComponentIndex(KCFourCC subType) const {
    const auto info = std::ranges::find(m_Infos, subType, &KelvoComponentInfo::componentSubType);
    return info == m_Infos.end() ? kNotFound : size_t(info - m_Infos.begin());
}

size_t KCKelvoComponentInfoList::GetKelvoComponentIndexByID(const KCPluginUniqueID& id) const {
    const auto info = std::ranges::find_if(
        m_Infos, [&](const KelvoComponentInfo& candidate) { return KCPluginUniqueID(candidate) == id; });
    return info == m_Infos.end() ? kNotFound : size_t(info - m_Infos.begin());
}

int KCKelvoComponentInfoList::GetKelvoComponentInfo(KCFourCC type, KCFourCC subType,
                                                    KelvoComponentInfo& out) const {
    for (const KelvoComponentInfo& info : m_Infos) {
        if (info.componentType != type || info.componentSubType != subType) continue;
        out = info;
        return 0;
    }
    return ePluginSubComponentNotFound;
}

void KCKelvoComponentInfoList::RemoveSubComponentInfo(KCFourCC subType) {
    RemoveKelvoComponentInfo(unsigned(GetKelvoComponentIndex(subType)));
}
void KCKelvoComponentInfoList::RemoveKelvoComponentInfo(unsigned index) {
    if (index < m_Infos.size()) m_Infos.erase(m_Infos.begin() + index);
}
void KCKelvoComponentInfoList::Sort() {
    std::ranges::sort(m_Infos, KelvoComponentInfo::SortByNameAndSubCompPredicate);
}

} // namespace kvKelvoV13_1_0_186
