/*
 * Picks the process codes that belong to one component out of the plug-in's XML resources and
 * answers questions about them. The path runs from two resource trees through subtype, type and
 * description ID to the elements that apply, and each final one becomes an entry in the
 * description list. The processor queries walk that list from the front, so its order matters
 * where several entries could serve. Default names of external buffers depend on the component
 * remembered by the last successful read from the resources. The comparison of requirements at the
 * end works on its arguments alone.
 */
#include "Components/ProcessCodeManager.h"

#include "Core/Convert.h"
#include "Core/Logger.h"
#include "Resources/XMLResources.h"
#include "XML/ElementIndex.h"
#include "XML/Values.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186 {

namespace {

using ProcessMemory::CProcCodeDesc;
using ProcessMemory::SDSPReqRes;
using XML::CXMLElement;

using KTElements = std::vector<const CXMLElement*>;

// Collects direct children only, in document order. The pointers lead into the parent's tree,
// which must outlive the list.
void AppendChildren(const CXMLElement& parent, const char* name, KTElements& out) {
    for (const CXMLElement* child : parent.m_SubElements)
        if (child->m_Name == name) out.push_back(child);
}

/// Whether a child of that name has a text that matches.
template <class Matches> bool HasChild(const CXMLElement& parent, const char* name, Matches matches) {
    return std::ranges::any_of(parent.m_SubElements, [&](const CXMLElement* child) {
        return child->m_Name == name && matches(child->m_Text);
    });
}

/// "?" on either side stands for any character.
bool MatchesPattern(std::string_view pattern, std::string_view text) {
    return std::ranges::equal(pattern, text, [](char a, char b) { return a == b || a == '?' || b == '?'; });
}

/// Takes the descriptions of that ID out of the list, so that each is used once.
void MoveDescriptions(const CXMLElement& id, KTElements& from, KTElements& to) {
    const KCFixedString<127> wanted(id.m_Text.c_str());
    // Descriptions to keep stay in front, among them those without an ID attribute, and the
    // matching ones gather behind them. Both groups keep their order. Several descriptions with
    // the same ID move together, and a repeated ID then finds nothing.
    const auto rest = std::stable_partition(from.begin(), from.end(), [&](const CXMLElement* description) {
        KCFixedString<127> text;
        return !description->GetAttrib("ID", text) || !(text == wanted);
    });
    to.insert(to.end(), rest, from.end());
    from.erase(rest, from.end());
}

/// Reads a description whose resource number may be given as the resource base or its negation.
void ReadDescription(const CXMLElement& element, int base, CProcCodeDesc& description) {
    CXMLElement copy(element);
    for (CXMLElement* child : copy.m_SubElements) {
        // The placeholder is replaced as text before parsing, so the description itself needn't
        // know the base. With base 200, "ResBase" becomes "200" and "-ResBase" becomes "-200"; any
        // other text stays as it is.
        if (child->m_Name != "resID") continue;
        if (child->m_Text == "ResBase") child->m_Text = std::to_string(base);
        if (child->m_Text == "-ResBase") child->m_Text = std::to_string(-base);
    }
    description.ReadFromXML(&copy);
}

/// The resource without what belongs to other systems.
int ReadProcessXML(RM::KCResContainerUser& resources, short id, CXMLElement& tree) {
    CXMLElement* root = nullptr;
    const KCResKey key("ProcessXML", id);
    // On an error the caller's tree stays as it was, and the error code is passed on.
    if (const int error = GetXMLResource(resources, key, root)) {
        LogIfMissing(resources.ResourceContainer(), key);
        return error;
    }
    tree = *root;
    FilterXMLTreeByAttrib(tree, {"OS", "Win"});
    return 0;
}

} // namespace

// The component and the given buffer names aren't copied: the new manager starts with a default
// component and no names.
CProcessCodeManager::CProcessCodeManager(const CProcessCodeManager& other)
    : m_Descriptions(other.m_Descriptions), m_ResBase(other.m_ResBase) {}

// The target keeps its own component and buffer names.
CProcessCodeManager& CProcessCodeManager::operator=(const CProcessCodeManager& other) {
    m_Descriptions = other.m_Descriptions;
    m_ResBase = other.m_ResBase;
    return *this;
}

// ---- Choosing a component's descriptions ----

int CProcessCodeManager::ReadXMLTrees(RM::KCResContainerUser& resources, CXMLElement& first,
                                      CXMLElement& second) {
    // The second resource is read only if the first one succeeded. When the second fails, the
    // first tree has already been filled.
    if (const int error = ReadProcessXML(resources, 1000, first)) return error;
    return ReadProcessXML(resources, 1001, second);
}

int CProcessCodeManager::ReadProcCodeDescForComponent(KelvoComponentInfo& component,
                                                      RM::KCResContainerUser& resources) {
    CXMLElement first, second;
    if (const int error = ReadXMLTrees(resources, first, second)) return error;
    const int error = ReadProcCodeDescForComponentFromXMLTrees(component, first, second);
    // Remembered for GetExternalMemoryName, and only after success. Whoever calls
    // ReadProcCodeDescForComponentFromXMLTrees directly doesn't get this step.
    if (error == 0) m_Component = component;
    return error;
}

// Narrows down in stages: subcomponents by subtype, their matches by type, then the description
// IDs these name. The lists hold pointers into both trees, which therefore have to stay unchanged
// until the last description is read.
int CProcessCodeManager::ReadProcCodeDescForComponentFromXMLTrees(KelvoComponentInfo& component,
                                                                  CXMLElement& first, CXMLElement& second) {
    if (!second.IsValid()) return 0;
    KTElements components, descriptions;
    for (const CXMLElement* tree : {&first, &second}) {
        if (!tree->IsValid()) continue;
        AppendChildren(*tree, "SubComponent", components);
        AppendChildren(*tree, "ProcessCodeDescription", descriptions);
    }

    const KCFixedString<4> type = FourCCToString(component.componentType);
    const KCFixedString<4> subType = FourCCToString(component.componentSubType);
    KTElements matches, ids;
    // The subtype may be given with "?" as a wildcard, while the type below must be equal in full.
    // All candidates that fit contribute, not just the first.
    for (const CXMLElement* candidate : components)
        if (HasChild(*candidate, "SubComponentType",
                     [&](const std::string& text) { return MatchesPattern(text, subType.view()); }))
            AppendChildren(*candidate, "ProcessCodeMatch", matches);
    for (const CXMLElement* match : matches)
        if (HasChild(*match, "thng", [&](const std::string& text) { return text == type.view(); }))
            AppendChildren(*match, "ProcessCodeDescriptionID", ids);

    // Working IDs come before final ones, each group in its old order. As a description is handed
    // out once, one that is named by both kinds of ID counts as working.
    const auto finalIDs = std::stable_partition(ids.begin(), ids.end(), [](const CXMLElement* id) {
        return !(id->GetAttribString("final") == "yes");
    });
    KTElements working, final;
    for (auto id = ids.begin(); id != ids.end(); ++id)
        MoveDescriptions(**id, descriptions, id < finalIDs ? working : final);

    // What the working descriptions say holds for every final one that doesn't say otherwise.
    CProcCodeDesc shared;
    // All working descriptions are read into the same object, so a later one overrides an earlier
    // one where both name a field.
    for (const CXMLElement* description : working) ReadDescription(*description, m_ResBase, shared);
    // Each final description starts as a copy of the shared values and is read on top of them. If
    // the working ones set 2 outputs and a final one names none, its entry has 2.
    for (const CXMLElement* description : final)
        ReadDescription(*description, m_ResBase, m_Descriptions.emplace_back(shared));
    // Having no final description is worth a warning but isn't an error. Working ones alone add no
    // entry.
    if (final.empty())
        KELVO_LOG(eLogWarning, "CProcessCodeManager::ReadProcCodeDescForComponentFromXMLTrees",
                  "no process code is described for the component " << type << ' ' << subType);
    return 0;
}

void CProcessCodeManager::ReadFromXML(const CXMLElement* element) {
    // Descriptions are read as they stand here, without replacing "ResBase", so it doesn't matter
    // whether the base comes before or after them.
    for (const CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "resBase") XML::ReadFromXML_Int(child, m_ResBase);
        if (child->m_Name == "ProcessCodeDescription") m_Descriptions.emplace_back().ReadFromXML(child);
    }
}

CXMLElement* CProcessCodeManager::WriteToXML(CXMLElement* element) const {
    element->Add("resBase", m_ResBase, std::dec);
    for (const CProcCodeDesc& description : m_Descriptions)
        description.WriteToXML(element->Add("ProcessCodeDescription"));
    return element;
}

// ---- Processors ----

bool CProcessCodeManager::CanRunOnSpecificProcessor(const SProcessorSpec& wanted,
                                                    SProcessorSpec& found) const {
    bool canRun = false;
    for (const CProcCodeDesc& description : m_Descriptions) {
        SProcessorSpec candidate;
        int cycles = 0;
        if (!description.CyclesForSpecificProcessor(wanted, candidate, cycles)) continue;
        found = candidate;
        canRun = true;
        if (candidate == wanted) break;
    }
    return canRun;
}

bool CProcessCodeManager::FindWeakestProcessor(SProcessorSpec& processor) const {
    SProcessorSpec candidate;
    bool isHeld = false;
    for (const CProcCodeDesc& description : m_Descriptions) {
        SProcessorSpec weakest;
        if (!description.FindWeakestProcessor(weakest)) continue;
        // With nothing held, the candidate is compared with itself. That always succeeds, so the
        // first usable entry becomes the one held.
        if (!isHeld) candidate = weakest;
        isHeld = WeakerProcessor(candidate, weakest, candidate);
    }
    if (isHeld) processor = candidate;
    return isHeld;
}

bool CProcessCodeManager::GetDSPReqResForSpecificProcessor(const SProcessorSpec& processor,
                                                           SDSPReqRes& out) const {
    for (const CProcCodeDesc& description : m_Descriptions) {
        SProcessorSpec found;
        int cycles = 0;
        // The check has to come first, because DSPReqResForSpecificProcessor fills in the
        // requirements even where the code doesn't run. The first entry that runs decides, also
        // through its generic code; out stays untouched if there is none.
        if (!description.CyclesForSpecificProcessor(processor, found, cycles)) continue;
        description.DSPReqResForSpecificProcessor(processor, out);
        return true;
    }
    return false;
}

// Several descriptions may share one code resource, so the size goes to all of them.
void CProcessCodeManager::FixCodeNum(short resourceNumber, int words) {
    for (CProcCodeDesc& description : m_Descriptions)
        if (description.ResID_() == resourceNumber) description.InternalP() = uint32_t(words);
}
// A description without idle code has the number 0 by default, so passing 0 reaches those as well.
void CProcessCodeManager::FixIdleCodeNum(short idleResourceNumber, int words) {
    for (CProcCodeDesc& description : m_Descriptions)
        if (description.IdleResID_() == idleResourceNumber) description.IdleInternalP() = uint32_t(words);
}

// ---- Names of external buffers ----

void CProcessCodeManager::GetExternalMemoryName(size_t index, KCFixedStringBase& name) const {
    // The default name is built from the remembered component and the index. It is appended, so
    // pass an empty string to get the name alone.
    const auto given = m_ExternalMemoryNames.find(index);
    if (given != m_ExternalMemoryNames.end())
        name = given->second;
    else
        name << "kvExtMem_" << m_Component.componentType << '_' << m_Component.componentSubType << '_'
             << index;
}
void CProcessCodeManager::SetExternalMemoryName(size_t index, const char* name) {
    m_ExternalMemoryNames[index] = name;
}

namespace ProcessMemory {

void SDSPReqRes::ResetAllMembers() {
    // The list's storage is set aside, emptied and put back, so its capacity can be used again.
    // Everything else takes its default, including the kind.
    std::vector<sEXT_BUFF> storage = std::move(m_Externals);
    storage.clear();
    *this = {};
    m_Externals = std::move(storage);
}

bool CompareDSPReqRes(const SDSPReqRes& a, const SDSPReqRes& b, bool compareExternals, bool loose,
                      bool compareProcessor) {
    // Different processors are tolerated only if both sides have kind 1. Copy construction resets
    // the kind to 3, so a copy loses this exemption.
    if (compareProcessor && !(a.m_Kind == 1 && b.m_Kind == 1) && a.m_Processor != b.m_Processor) return false;
    if (a.m_States != b.m_States || a.m_Coefs != b.m_Coefs || a.m_TotalInputs != b.m_TotalInputs ||
        a.m_SideChainInputs != b.m_SideChainInputs || a.m_Outputs != b.m_Outputs ||
        a.m_MainInputs != b.m_MainInputs || a.m_MaxSampleRate != b.m_MaxSampleRate ||
        a.m_CodeResID != b.m_CodeResID)
        return false;
    if (!loose && (a.m_ProgramWords != b.m_ProgramWords || a.m_Cycles != b.m_Cycles)) return false;
    if (!compareExternals) return true;
    // Also guards the comparison below, which reads as many elements of b as a has. With 2 buffers
    // in a and 3 in b, a loose comparison checks the first 2 and a strict one fails. Swapping the
    // arguments can therefore change a loose result.
    if (loose ? a.m_Externals.size() > b.m_Externals.size() : a.m_Externals.size() != b.m_Externals.size())
        return false;
    // Buffers are compared position by position. The host's offset and handle don't take part, so
    // a placed buffer can equal one that is only requested.
    return std::equal(a.m_Externals.begin(), a.m_Externals.end(), b.m_Externals.begin(),
                      [](const sEXT_BUFF& x, const sEXT_BUFF& y) {
                          return x.m_MemorySpace == y.m_MemorySpace && x.m_Size == y.m_Size &&
                                 x.m_Flags == y.m_Flags && x.m_AccessCount == y.m_AccessCount;
                      });
}

} // namespace ProcessMemory

} // namespace kvKelvoV13_1_0_186
