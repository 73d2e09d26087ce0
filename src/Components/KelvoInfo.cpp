#include "Components/KelvoInfo.h"

#include "Resources/XMLResources.h"
#include "XML/ElementIndex.h"
#include "XML/Serializer.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186 {

int CKelvoInfo::ReadFromResource(const KCFixedString<31>& type, short id) {
    XML::CXMLElement* element = nullptr;
    const int error = GetXMLResource(*this, {type, id}, element);
    if (error == eNoErr) {
        XML::CXMLElement ours(*element);
        FilterXMLTreeByAttrib(ours, {"OS", "Win"});
        FilterXMLTreeByAttrib(ours, {"arch", "64"});
        ReadFromXML(&ours);
    }
    SetError(error);
    return error;
}

void CKelvoInfo::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.element_name("Versions", 0).level_down();
    serializer.element_name("APIVersion", 0).element_content(m_APIVersion);
    serializer.element_name("InternalVersion", 0).element_content(m_InternalVersion);
    serializer.level_up();

    constexpr const char* libraryName = "DynamicPluginLibName";
    const size_t count = serializer.get_num_array_elements(libraryName, 1);
    for (size_t i = 0; i < count; ++i)
        serializer.element_name(libraryName, i).element_content(m_DynamicPluginLibName);
    serializer.element_name("DynamicPluginLibRelativeLevel", 0)
        .element_content(m_DynamicPluginLibRelativeLevel);

    size_t numLines = NumCompanyLines;
    XML::KCFixedArrayXMLSerializer lines("string", m_CompanyInfo, NumCompanyLines, numLines);
    serializer.element_name("CompanyInfo", 0).element_content(lines);
}

bool CKelvoInfo::IsValidSelf() const {
    return m_APIVersion > 0 && m_InternalVersion > 0 && !m_DynamicPluginLibName.empty() &&
           std::none_of(std::begin(m_CompanyInfo), std::end(m_CompanyInfo),
                        [](const KCFixedStringBase& line) { return line.empty(); });
}

} // namespace kvKelvoV13_1_0_186
