#include "Scanner/SubCompTypeScanner.h"

#include "Core/FeatureFlags.h"
#include "Resources/ResUser.h"
#include "Resources/XMLResources.h"
#include "XML/Values.h"

namespace kvKelvoV13_1_0_186 {
namespace {

bool IsFeatureOff(const KCFixedString<63>& flag) {
    return !KCFeatureFlagsScanner().IsFeatureFlagEnabled(flag.c_str(), false);
}

/// The host formats of one "ProcessCodeMatch". A feature that is off ends the list.
void AppendFormats(const XML::CXMLElement& match, std::vector<KCFourCC>& formats) {
    for (const XML::CXMLElement* child : match.m_SubElements) {
        if (child->m_Name == "FeatureFlag") {
            if (child->GetAttribString("Type") == "ShowSubComp" && IsFeatureOff(child->m_Text.c_str()))
                return;
        } else if (child->m_Name == "thng") {
            if (child->AttribExists("FeatureFlag") && IsFeatureOff(child->GetAttribString("FeatureFlag")))
                continue;
            XML::ReadFromXML_KCFourCC(child, formats.emplace_back());
        }
    }
}

/// One "SubComponent": each of its types is there for each format.
struct KSSubComponent {
    std::vector<const XML::CXMLElement*> types;
    std::vector<KCFourCC> formats;

    explicit KSSubComponent(const XML::CXMLElement& list) {
        for (const XML::CXMLElement* child : list.m_SubElements) {
            if (child->m_Name == "SubComponentType") types.push_back(child);
            if (child->m_Name == "ProcessCodeMatch") AppendFormats(*child, formats);
        }
    }
};

} // namespace

int SubCompTypeScanner::BuildSubComponentList(RM::KCResContainerUser& plugin,
                                              std::vector<KelvoComponentInfo>& out) const {
    constexpr size_t most = 65535;
    XML::CXMLElement* root = nullptr;
    const KCResKey key("ProcessXML", 1001);
    if (const int error = GetXMLResource(plugin, key, root)) {
        LogIfMissing(plugin.ResourceContainer(), key);
        return error;
    }
    if (!root->IsValid()) return root->GetError();
    if (root->m_SubElements.empty()) return eXMLTreeEmpty;
    const KCFixedString<4> affiliation = FourCCToString(componentAffiliation);
    std::vector<KSSubComponent> lists;
    size_t count = 0;
    for (const XML::CXMLElement* list : root->m_SubElements) {
        if (!(list->m_Name == "SubComponent") || (list->AttribExists("BlockAffiliation") &&
                                                  list->GetAttribString("BlockAffiliation") == affiliation))
            continue;
        const KSSubComponent& added = lists.emplace_back(*list);
        count += added.types.size() * added.formats.size();
        if (count > most) return eXMLTreeNotValid;
    }
    out.reserve(out.size() + count);
    for (const auto& [types, formats] : lists) {
        for (const XML::CXMLElement* type : types) {
            KelvoComponentInfo component = *this;
            component.shortName = type->GetAttribString("Name");
            XML::ReadFromXML_KCFourCC(type, component.componentSubType);
            for (const KCFourCC format : formats) out.emplace_back(component).componentType = format;
        }
    }
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186
