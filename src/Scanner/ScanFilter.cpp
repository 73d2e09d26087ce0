#include "Scanner/ScanFilter.h"

#include "Resources/ResHandles.h"
#include "Resources/XMLResources.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/TraceScan.h"
#include "XML/ElementIndex.h"
#include "XML/Values.h"
#include "XML/XMLFile.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186::KSC {
namespace {

constexpr KCFourCC kAnyAffiliation{"test"};

bool Has(const std::vector<KCFourCC>& codes, KCFourCC code) {
    return std::ranges::find(codes, code) != codes.end();
}

/// Traces each comparison up to the first match.
bool HasTraced(const std::vector<KCFourCC>& codes, KCFourCC code, const KelvoComponentInfo& info,
               const char* does, const char* doesNot, const char* what) {
    for (const KCFourCC& one : codes) {
        TraceScan(3, info, one == code ? does : doesNot, what, one);
        if (one == code) return true;
    }
    return false;
}

bool IsWithin(const KCVersion& version, const KCVersion& min, const KCVersion& max,
              const KelvoComponentInfo& info, const char* what, const char* bound) {
    if (!(min <= version)) {
        TraceScan(1, info, what, " version (", version, ") < MinAllowed", bound, " (", min, ")");
        return false;
    }
    if (!(version <= max)) {
        TraceScan(1, info, what, " version (", version, ") > MaxAllowed", bound, " (", max, ")");
        return false;
    }
    return true;
}

void ReadBounds(const XML::CXMLElement* bounds, KCVersion& min, KCVersion& max, const char* what) {
    if (!bounds) return;
    for (XML::CXMLElement* bound : bounds->m_SubElements) {
        const bool isMin = bound->m_Name == "Minimal";
        if (!isMin && !(bound->m_Name == "Maximal")) continue;
        KCVersion& version = isMin ? min : max;
        version.ReadFromXML(bound);
        TraceScan(1, isMin ? "m_fMinAllowed" : "m_fMaxAllowed", what, "Version = ", version);
    }
}

void WriteBounds(XML::CXMLElement* parent, const char* name, const KCVersion& min, const KCVersion& max) {
    XML::CXMLElement* bounds = parent->Add(name);
    min.WriteToXML(bounds->Add("Minimal"));
    max.WriteToXML(bounds->Add("Maximal"));
}

template <class Add> void ReadCodes(const XML::CMapNames& names, const char* name, Add add) {
    std::vector<XML::CXMLElement*> elements;
    names.FindElements(name, elements);
    for (const XML::CXMLElement* element : elements) {
        KCFourCC code;
        XML::ReadFromXML_KCFourCC(element, code);
        add(code);
    }
}

void WriteCodes(XML::CXMLElement* parent, const char* listName, const char* name,
                const std::vector<KCFourCC>& codes) {
    if (codes.empty()) return;
    XML::CXMLElement* list = parent->Add(listName);
    for (const KCFourCC& code : codes) list->Add(name, FourCCToString(code).c_str());
}

} // namespace

// ---- Types and versions ----

void KCScanFilter::AddComponentType(KCFourCC type) {
    if (!HasComponentType(type)) m_vComponentType.push_back(type);
}

void KCScanFilter::RemoveComponentType(KCFourCC type) {
    const auto found = std::ranges::find(m_vComponentType, type);
    if (found != m_vComponentType.end()) m_vComponentType.erase(found);
}

bool KCScanFilter::HasComponentType(KCFourCC type) const { return Has(m_vComponentType, type); }

bool KCScanFilter::IsAllowed(const KelvoComponentInfo& info, TBitVector<unsigned int>& rejectReasons) const {
    const bool hasType =
        HasTraced(m_vComponentType, info.componentType, info, " is ", " is not ", "of type ");
    TraceScan(3, info, hasType ? " was " : " was not ", "found in m_vComponentType list");
    if (!hasType) {
        rejectReasons.Set(eNoCompatibleHardware);
        return false;
    }
    if (m_vSubcomponents.empty()) return true;
    const bool hasSubType =
        HasTraced(m_vSubcomponents, info.componentSubType, info, " has ", " has not ", "subcomponent ");
    TraceScan(3, info, hasSubType ? " was " : " was not ",
              "found in m_vComponentType and m_vSubcomponents lists");
    if (!hasSubType) rejectReasons.Set(eNoCompatibleSubComponent);
    return hasSubType;
}

int KCScanFilter::IsCompatibleVersion(const KelvoComponentInfo& info) const {
    if (!IsWithin(info.pluginInternalVersion, m_fMinAllowedInternalVersion, m_fMaxAllowedInternalVersion,
                  info, " internal", "InternalVersion"))
        return kIncompatibleVersion;
    return IsKPAPICompatibleVersion(info);
}

int KCScanFilter::IsKPAPICompatibleVersion(const KelvoComponentInfo& info) const {
    return IsWithin(info.pluginAPIVersion, m_fMinAllowedAPIVersion, m_fMaxAllowedAPIVersion, info, " API",
                    "APIVersion")
               ? eNoErr
               : kIncompatibleVersion;
}

// ---- Affiliations ----

int KCScanFilter::GetAllAffiliationsFromPlugin(RM::KCResContainerUser& plugin, std::vector<KCFourCC>& out) {
    const RM::KCStRes resource(plugin, KCResKey("Affiliations", 1));
    if (!resource.IsValid()) return resource.GetError();
    const std::string_view bytes(static_cast<const char*>(resource.GetResData()), resource.GetResSize());
    const KCFixedString<255> list(bytes.data(), std::min(bytes.find('\0'), bytes.size()));
    TraceScan(2, "affiliation string: ", list);
    std::string_view rest = list.view();
    for (size_t begin; (begin = rest.find_first_not_of(',')) != rest.npos;) {
        rest.remove_prefix(begin);
        out.emplace_back(KCFixedString<4>(rest.data(), std::min<size_t>(4, rest.size())).c_str());
        rest.remove_prefix(std::min<size_t>(4, rest.size()));
    }
    return eNoErr;
}

int KCScanFilter::IsPluginAffiliated(RM::KCResContainerUser& plugin, KelvoComponentInfo& info) const {
    std::vector<KCFourCC> affiliations;
    const bool hasList = GetAllAffiliationsFromPlugin(plugin, affiliations) == eNoErr;
    TraceScan(hasList ? 2 : 1, "Resource Affiliations #1 was ", hasList ? "" : "not ", "found in ",
              info.pluginFilePath);
    for (const KCFourCC& wanted : m_Affiliations) {
        const bool isAny = wanted == kAnyAffiliation;
        if (affiliations.empty() || !(isAny || Has(affiliations, wanted))) continue;
        info.componentAffiliation = isAny ? affiliations.front() : wanted;
        TraceScan(
            1, isAny ? "returning test affiliation: " : "returning affiliation: ", info.componentAffiliation);
        return eNoErr;
    }
    TraceScan(1, "Looking for individual affilation resources in ", info.pluginFilePath);
    return FindSingleAffiliation(plugin, info, 2);
}

int KCScanFilter::IsPluginKPAPIAffiliated(RM::KCResContainerUser& plugin, KelvoComponentInfo& info) const {
    return FindSingleAffiliation(plugin, info, 1);
}

int KCScanFilter::FindSingleAffiliation(RM::KCResContainerUser& plugin, KelvoComponentInfo& info,
                                        unsigned traceLevel) const {
    for (const KCFourCC& wanted : m_Affiliations) {
        const bool exists =
            RM::DoesResourceExist(plugin.ResourceContainer(), KCResKey(FourCCToString(wanted).c_str(), 1));
        TraceScan(traceLevel, "Affiliation ", wanted, exists ? " was " : " was not ", "found in ",
                  info.pluginFilePath);
        if (!exists) continue;
        info.componentAffiliation = wanted;
        TraceScan(1, "returning affiliation: ", wanted);
        return eNoErr;
    }
    return kNotAffiliated;
}

// ---- XML ----

int KCScanFilter::ReadFromResource(KTResContainerType* container, short id) {
    XML::CXMLElement* root = nullptr;
    KTResourceType* resource = nullptr;
    if (const int error = GetXMLResource(container, KCResKey("ScanFilter", id), root, resource)) return error;
    ReadFromXML(root);
    RM::ReleaseResource(resource);
    return eNoErr;
}

int KCScanFilter::ReadFromXMLFile(const FM::KCStPath& path) {
    KCXMLFile file(path);
    const int error = file.Read();
    if (!error) ReadFromXML(&file.GetXML());
    return error;
}

void KCScanFilter::ReadFromXML(const XML::CXMLElement* element) {
    const XML::CMapNames names(element);
    ReadBounds(names.FindElement("Version"), m_fMinAllowedInternalVersion, m_fMaxAllowedInternalVersion,
               "Internal");
    ReadBounds(names.FindElement("APIVersion"), m_fMinAllowedAPIVersion, m_fMaxAllowedAPIVersion, "API");
    ReadCodes(names, "Thng", [this](KCFourCC type) { AddComponentType(type); });
    ReadCodes(names, "SubComp", [this](KCFourCC type) { AddSubcomponent(type); });
    ReadCodes(names, "Affiliation", [this](KCFourCC affiliation) { AddAffiliation(affiliation); });
    if (const auto* hint = names.FindElement("PluginFolderHint")) m_FolderIndicator = hint->m_Text.c_str();
    if (const auto* depth = names.FindElement("ScanDepth")) XML::ReadFromXML_Int(depth, m_SearchDepth);
    if (const auto* check = names.FindElement("CheckInternalVersions"))
        XML::ReadFromXML_Bool(check, m_CheckInternalVersions);
    if (const auto* display = names.FindElement("DisplayPluginsLocateDialog"))
        XML::ReadFromXML_Bool(display, m_DisplayLocateDialog);
    if (const auto* branch = names.FindElement("BranchName")) m_BranchName = branch->m_Text.c_str();
}

XML::CXMLElement* KCScanFilter::WriteToXML(XML::CXMLElement* parent) const {
    WriteBounds(parent, "Version", m_fMinAllowedInternalVersion, m_fMaxAllowedInternalVersion);
    WriteBounds(parent, "APIVersion", m_fMinAllowedAPIVersion, m_fMaxAllowedAPIVersion);
    WriteCodes(parent, "ThngList", "Thng", m_vComponentType);
    WriteCodes(parent, "SubCompList", "SubComp", m_vSubcomponents);
    WriteCodes(parent, "AffiliationList", "Affiliation", m_Affiliations);
    if (!m_FolderIndicator.empty()) parent->Add("PluginFolderHint", m_FolderIndicator.c_str());
    parent->Add("ScanDepth", m_SearchDepth, std::dec);
    parent->Add("DisplayPluginsLocateDialog", m_DisplayLocateDialog);
    return parent;
}

} // namespace kvKelvoV13_1_0_186::KSC
