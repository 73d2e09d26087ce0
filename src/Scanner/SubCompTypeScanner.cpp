#include "Scanner/SubCompTypeScanner.h"

#include "Core/FeatureFlags.h"
#include "Resources/XMLResources.h"
#include "XML/Values.h"

namespace kvKelvoV13_1_0_186 {
namespace {

bool IsFeatureOff(const KCFixedString<63>& flag) {
    return !KCFeatureFlagsScanner().IsFeatureFlagEnabled(flag.c_str(), false);
}

/// The host formats of one "ProcessCodeMatch". A feature that is off ends the list.
void AppendTypes(const XML::CXMLElement& match, KelvoComponentInfo& component,
                 std::vector<KelvoComponentInfo>& out) {
    for (const XML::CXMLElement* child : match.m_SubElements) {
        if (child->m_Name == "FeatureFlag") {
            if (child->GetAttribString("Type") == "ShowSubComp" && IsFeatureOff(child->m_Text.c_str()))
                return;
        } else if (child->m_Name == "thng") {
            if (child->AttribExists("FeatureFlag") && IsFeatureOff(child->GetAttribString("FeatureFlag")))
                continue;
            XML::ReadFromXML_KCFourCC(child, component.componentType);
            out.push_back(component);
        }
    }
}

} // namespace

int SubCompTypeScanner::BuildSubComponentList(RM::KCResContainerUser& plugin,
                                              std::vector<KelvoComponentInfo>& out) const {
    XML::CXMLElement* root = nullptr;
    if (const int error = GetXMLResource(plugin, KCResKey("ProcessXML", 1001), root)) return error;
    if (!root->IsValid()) return root->GetError();
    if (root->m_SubElements.empty()) return eXMLTreeEmpty;
    const KCFixedString<4> affiliation = FourCCToString(componentAffiliation);
    for (const XML::CXMLElement* list : root->m_SubElements) {
        if (!(list->m_Name == "SubComponent") || (list->AttribExists("BlockAffiliation") &&
                                                  list->GetAttribString("BlockAffiliation") == affiliation))
            continue;
        for (const XML::CXMLElement* type : list->m_SubElements) {
            if (!(type->m_Name == "SubComponentType")) continue;
            KelvoComponentInfo component = *this;
            component.shortName = type->GetAttribString("Name");
            XML::ReadFromXML_KCFourCC(type, component.componentSubType);
            for (const XML::CXMLElement* match : list->m_SubElements)
                if (match->m_Name == "ProcessCodeMatch") AppendTypes(*match, component, out);
        }
    }
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186
