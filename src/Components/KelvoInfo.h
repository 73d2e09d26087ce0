#pragma once

#include "Core/Errors.h"
#include "Core/FixedString.h"
#include "Resources/ResUser.h"
#include "XML/XMLable.h"

namespace kvKelvoV13_1_0_186 {

/// What a plug-in's about box says about it, read from the plug-in's resources. Valid once it has both
/// versions, the library's name and all four lines about the company.
class KELVO_API CKelvoInfo : public XML::KCXMLable, public KUValidatable, public RM::KCResContainerUser {
public:
    /// Remembers the variable, which must outlive this object.
    explicit CKelvoInfo(KTResContainerType*& container)
        : KUValidatable(eNoErr), RM::KCResContainerUser(container) {}

    /// Takes what is meant for this system. The code also becomes the object's own.
    int ReadFromResource(const KCFixedString<31>& type, short id);

    using KCXMLable::SerializeXML;
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    /// Hosts have no such console here: nothing is written.
    void ReportToBkgConsole() const {}

    static constexpr size_t NumCompanyLines = 4;

    double m_APIVersion = 0;
    double m_InternalVersion = 0;
    KCFixedString<255> m_DynamicPluginLibName;
    uint32_t m_DynamicPluginLibRelativeLevel = 1;
    KCFixedString<255> m_CompanyInfo[NumCompanyLines];

protected:
    bool IsValidSelf() const override;
};

} // namespace kvKelvoV13_1_0_186
