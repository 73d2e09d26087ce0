/*
 * Turns the parameter descriptions of an XML resource into the entries of m_Params, and decides
 * which of those entries a preset may not set. The function and class maps are filled first, then
 * the tree is fetched and checked, and then its elements are read in order, each making one
 * parameter or a run of them. The last two functions need the finished list: they compare it with
 * the setups of a preset, and leave their results in the preset's markers and in
 * m_ExtraParamActions.
 */
#include "Algorithm/Algorithm.h"

#include "Components/ComponentFilter.h"
#include "Core/Logger.h"
#include "Params/ParamXML.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "Resources/XMLResources.h"
#include "XML/ElementIndex.h"

#include <algorithm>
#include <unordered_map>

namespace {

using XML::CXMLElement;

/// How many parameters an element makes, and whether they are an array.
int ArraySize(const CXMLElement& element, bool& isArray) {
    // A size of zero or less still makes one plain parameter, while a size of 1 makes an array
    // with one entry. The count alone can't tell these apart, hence the flag.
    const int size = element.GetAttribInt("ParamArraySize");
    isArray = size > 0;
    return std::max(size, 1);
}

/// Finds the elements that others name as their parents.
class KCParents {
public:
    // Keeps pointers into the tree, so the tree has to outlive this object. Elements of every kind
    // are taken in, not just parameters.
    explicit KCParents(const CXMLElement& root) {
        std::string name;
        for (const CXMLElement* child : root.m_SubElements)
            if (child->GetAttrib("Name", name)) m_Elements.try_emplace(name, child); // the first one counts
    }
    // Null means either no Parent attribute or an unknown name. Only the second is logged, and in
    // both cases the caller reads the element on its own.
    const CXMLElement* Find(const CXMLElement& element) const {
        std::string name;
        if (!element.GetAttrib("Parent", name)) return nullptr;
        const auto parent = m_Elements.find(name);
        if (parent != m_Elements.end()) return parent->second;
        KELVO_LOG(eLogWarning, "cALGORITHM::ReadParametersXML",
                  element.GetAttribString("Name") << " has an unknown parent: " << name);
        return nullptr;
    }

private:
    std::unordered_map<std::string, const CXMLElement*> m_Elements;
};

} // namespace

int cALGORITHM::PrepareParameterVec() {
    KTDisplayFunctions displayFunctions;
    KTScaleFunctions scaleFunctions;
    KTMouseDeltaFunctions mouseDeltaFunctions;
    PrepareDisplayFunctionsMap(displayFunctions);
    PrepareScaleFunctionsMap(scaleFunctions);
    PrepareDrawClassFactoryMap(m_DrawClasses);
    PrepareMouseDeltaFunctionsMap(mouseDeltaFunctions);
    PrepareParamExtensionFactoryMap(m_ExtensionClasses);
    return BuildParameterList(displayFunctions, scaleFunctions, mouseDeltaFunctions, m_DrawClasses,
                              m_ExtensionClasses);
}

int cALGORITHM::BuildParameterList(KTDisplayFunctions& displayFunctions, KTScaleFunctions& scaleFunctions,
                                   KTMouseDeltaFunctions& mouseDeltaFunctions, KTDrawClasses& drawClasses,
                                   KTExtensionClasses& extensionClasses) {
    CXMLElement* root = nullptr;
    const KCResKey key("ParamXML", m_ParamXMLResID);
    if (const int error = GetAndFilterXMLResourceByComponentInfo(*this, key, m_CD, root)) {
        LogIfMissing(ResourceContainer(), key);
        return error;
    }
    if (!root->IsValid()) return root->GetError(); // a text that stops early
    return ReadParametersXML(*root, displayFunctions, scaleFunctions, mouseDeltaFunctions, drawClasses,
                             extensionClasses);
}

// Has to count as ReadParametersXML does, because its result is the reserved room: three plain
// parameters and an array of 4 give 7.
size_t cALGORITHM::PreCalcNumParamsFromXML(const CXMLElement& root) const {
    size_t count = 0;
    bool isArray = false;
    for (const CXMLElement* child : root.m_SubElements)
        if (child->m_Name == "Parameter") count += size_t(ArraySize(*child, isArray));
    return count;
}

int cALGORITHM::ReadParametersXML(const CXMLElement& root, KTDisplayFunctions& displayFunctions,
                                  KTScaleFunctions& scaleFunctions,
                                  KTMouseDeltaFunctions& mouseDeltaFunctions, KTDrawClasses& drawClasses,
                                  KTExtensionClasses& extensionClasses) {
    CXMLElement list(root);
    // Also when it comes from a plug-in: only our own list has been through the component's filter.
    FilterXMLTreeByAttrib(list, {"OS", "Win"});
    sCONTROL_PARAMXML reader(ResourceContainer(), displayFunctions, scaleFunctions, mouseDeltaFunctions,
                             drawClasses, extensionClasses);
    // No parameter moves while the list is read: display functions keep addresses.
    const size_t before = m_Params.size();
    try {
        // Room for the whole list is made before the first entry is added, so the emplace_back
        // calls below don't reallocate.
        m_Params.reserve(before + PreCalcNumParamsFromXML(list));
    } catch (const std::exception&) { // an array of a size that can only be a mistake
        return eMemOutOfMemory;
    }

    // Built after the filter has run, so a parent that the filter took out counts as unknown.
    const KCParents parents(list);
    for (const CXMLElement* element : list.m_SubElements) {
        if (element->m_Name != "Parameter") continue;
        const CXMLElement* parent = parents.Find(*element);
        bool isArray = false;
        const int count = ArraySize(*element, isArray);
        for (int i = 0; i < count; ++i) {
            // The reader is reused, so it goes back to its defaults for each entry. The parent is
            // read before the element, which can then replace what it inherited.
            reader.MembersDefaults();
            sCONTROL_PARAM& param = m_Params.emplace_back();
            if (parent) reader.ReadFromXML(parent);
            reader.ReadFromXML(element);
            reader.WriteDataToMembers(param);
            if (!isArray) continue;
            // Registered while the name still lacks its suffix: an array "Gain" of 3 is found as
            // "Gain", and its entries are called Gain_0, Gain_1 and Gain_2.
            if (i == 0)
                m_ParamArrays.try_emplace(param.m_Name,
                                          KSParamArrayInfo{param.m_Name, m_Params.size() - 1, size_t(count)});
            param.m_Name << '_' << i;
        }
    }
    return before == 0 ? 0 : eGenericErr;
}

// ---- Presets and the parameters that only the host may set ----

void cALGORITHM::IgnoreHostOnlyParams(Preset::CPresetInfo* preset) {
    if (preset->IsLoadedFromHostOrDefaultPreset() || preset->GetFlag(Preset::eFlagUndoSnapshot)) return;
    for (Preset::sPresetData* setup : preset->GetPresetDataVec()) {
        if (setup->m_ValueMarkers.empty()) setup->m_ValueMarkers.resize(setup->CountLoadable());
        // The smallest of the three sizes, so each id below it is valid in all of them.
        const size_t count =
            std::min({m_Params.size(), setup->GetNumParametersData(), setup->m_ValueMarkers.size()});
        for (size_t id = 0; id < count; ++id)
            if (m_Params[id].GetFlags().Test(eParamFlagLoadFromHostOnly)) setup->IgnoreParam(id);
    }
}

void cALGORITHM::IgnoreHostOnlyExtraParams(Preset::CPresetInfo* preset) {
    // Ends as the smallest number of values that a setup with data can load. With 10 parameters
    // and setups of 8 and 7 values it is 7, and the actions stand for ids 7 to 9. GetExtraAction
    // relies on them belonging to the end of the list.
    size_t covered = m_Params.size();
    for (const Preset::sPresetData* setup : preset->GetPresetDataVec())
        if (setup->GetNumParametersData() != 0) covered = std::min(covered, setup->CountLoadable());
    m_ExtraParamActions.clear();
    for (size_t id = covered; id < m_Params.size(); ++id) {
        const bool isProtected =
            m_Params[id].GetFlags().Test(eParamFlagLoadFromHostOnly) && !preset->IsLoadedFromHost();
        m_ExtraParamActions.push_back(isProtected ? Preset::eValueIgnore : Preset::eValueReset);
    }
}
