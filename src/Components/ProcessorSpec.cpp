/*
 * Translates processor families and models between names, enum values and XML, and ranks models
 * within a family. Everything rests on one table in which positions are the enum values, so
 * lookups, validity checks and the ranking all depend on its order.
 */
#include "Components/ProcessorSpec.h"

#include "XML/Element.h"

#include <span>

namespace kvKelvoV13_1_0_186 {

namespace {

struct KSFamily {
    const char* m_Name;
    const char* m_AnyName; ///< also names the generic model
    std::span<const char* const> m_Specifics;
};

// The position in each list is the model's EProcessorSpecific value, and a lower one counts as
// weaker. Inserting or reordering names changes both.
constexpr const char* k56k[] = {"Generic", "56000", "56300"};
constexpr const char* kPPC[] = {"Generic", "601", "603", "603e", "604", "604e", "750"};
constexpr const char* kX86[] = {"Generic", "386", "486", "Pentium", "PentiumPro"};
// Families are numbered from 1 in this order, so "PPC" at index 1 has the value 2.
constexpr KSFamily kFamilies[] = {{"56k", "Any56k", k56k}, {"PPC", "AnyPPC", kPPC}, {"x86", "Anyx86", kX86}};
constexpr const char* kUnknownFamily = "Unknown Processor family";

// Null for a value outside the table; callers test for it before they use the result.
const KSFamily* Family(EProcessorFamily family) {
    return family >= eProcessorFamily56k && family <= eProcessorFamilyX86 ? &kFamilies[family - 1] : nullptr;
}

} // namespace

bool SProcessorSpec::IsValidFamily() const { return Family(m_Family) != nullptr; }

bool SProcessorSpec::IsValidSpec() const {
    const KSFamily* family = Family(m_Family);
    // For 56k, with three entries, 0 to 2 are valid.
    return family && m_Specific >= 0 && size_t(m_Specific) < family->m_Specifics.size();
}

EProcessorFamily NameToProcessorFamily(const char* name) {
    if (name)
        for (const KSFamily& family : kFamilies)
            if (std::string_view(name) == family.m_Name) return EProcessorFamily(&family - kFamilies + 1);
    return eProcessorFamilyNone;
}

EProcessorSpecific NameToProcessorSpecific(EProcessorFamily family, const char* name) {
    const KSFamily* known = Family(family);
    if (!known || !name) return eProcessorSpecificNone;
    // Only the first 63 characters count.
    const std::string_view text = std::string_view(name).substr(0, 63);
    // "Any56k" and "Generic" both lead to the generic model. Names are matched exactly, including
    // case.
    if (text == known->m_AnyName) return eProcessorSpecificGeneric;
    for (size_t i = 0; i < known->m_Specifics.size(); ++i)
        if (text == known->m_Specifics[i]) return EProcessorSpecific(i);
    return eProcessorSpecificNone;
}

const char* ProcessorFamilyName(EProcessorFamily family) {
    const KSFamily* known = Family(family);
    return known ? known->m_Name : kUnknownFamily;
}
const char* ProcessorFamilyName(const SProcessorSpec& processor) {
    return ProcessorFamilyName(processor.m_Family);
}

const char* ProcessorSpecificName(const SProcessorSpec& processor) {
    if (processor.IsValidSpec()) return Family(processor.m_Family)->m_Specifics[size_t(processor.m_Specific)];
    return processor.IsValidFamily() ? "Unknown" : kUnknownFamily;
}

// Gives "PPC/603e" for a valid processor and the family's text alone otherwise. The returned
// pointer belongs to out.
const char* ProcessorName(const SProcessorSpec& processor, KCFixedStringBase& out) {
    out = ProcessorFamilyName(processor);
    if (processor.IsValidSpec()) out << '/' << ProcessorSpecificName(processor);
    return out.c_str();
}

bool WeakerProcessor(const SProcessorSpec& a, const SProcessorSpec& b, SProcessorSpec& out) {
    if (a.m_Family != b.m_Family) return false;
    // For 601 and 603e, at positions 1 and 3, this yields 601. out may be the same object as a or
    // b, and it stays untouched when the families differ.
    out = a.m_Specific < b.m_Specific ? a : b;
    return true;
}

void ReadFromXML_SProcessorSpec(const XML::CXMLElement* element, SProcessorSpec& processor) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "family") processor.m_Family = NameToProcessorFamily(child->m_Text.c_str());
        // The name is looked up in the family known so far, so "family" has to come before
        // "specific" unless the caller has already set it.
        if (child->m_Name == "specific")
            processor.m_Specific = NameToProcessorSpecific(processor.m_Family, child->m_Text.c_str());
    }
}

XML::CXMLElement* WriteToXML_SProcessorSpec(const SProcessorSpec& processor, XML::CXMLElement* parent) {
    // Written first because the reader needs the family to understand the model. An invalid model
    // is written as a text that reads back as none.
    parent->Add("family", ProcessorFamilyName(processor));
    parent->Add("specific", ProcessorSpecificName(processor));
    return parent;
}

} // namespace kvKelvoV13_1_0_186
