#pragma once

#include "Export.h"

namespace kvKelvoV13_1_0_186 {

class KCFixedStringBase;
namespace XML {
class CXMLElement;
}

enum EProcessorFamily : int {
    eProcessorFamilyNone = 0,
    eProcessorFamily56k = 1,
    eProcessorFamilyPPC = 2,
    eProcessorFamilyX86 = 3,
};
/// A model within its family.
enum EProcessorSpecific : int { eProcessorSpecificNone = -1, eProcessorSpecificGeneric = 0 };

/// The processor that a process code is written for.
struct KELVO_API SProcessorSpec {
    SProcessorSpec() = default;
    SProcessorSpec(EProcessorFamily family, EProcessorSpecific specific = eProcessorSpecificNone)
        : m_Family(family), m_Specific(specific) {}
    bool operator==(const SProcessorSpec&) const = default;

    bool IsValidFamily() const;
    /// Also needs a model that the family knows.
    bool IsValidSpec() const;

    EProcessorFamily m_Family = eProcessorFamilyNone;
    EProcessorSpecific m_Specific = eProcessorSpecificNone;
};

/// Unknown names give 0 and -1.
KELVO_API EProcessorFamily NameToProcessorFamily(const char* name);
KELVO_API EProcessorSpecific NameToProcessorSpecific(EProcessorFamily family, const char* name);
KELVO_API const char* ProcessorFamilyName(EProcessorFamily family);
KELVO_API const char* ProcessorFamilyName(const SProcessorSpec& processor);
KELVO_API const char* ProcessorSpecificName(const SProcessorSpec& processor);
/// Family and model, as in "PPC/604e".
KELVO_API const char* ProcessorName(const SProcessorSpec& processor, KCFixedStringBase& out);
/// False for two families, which can't be compared.
KELVO_API bool WeakerProcessor(const SProcessorSpec& a, const SProcessorSpec& b, SProcessorSpec& out);

KELVO_API void ReadFromXML_SProcessorSpec(const XML::CXMLElement* element, SProcessorSpec& processor);
KELVO_API XML::CXMLElement* WriteToXML_SProcessorSpec(const SProcessorSpec& processor,
                                                      XML::CXMLElement* parent);

} // namespace kvKelvoV13_1_0_186
