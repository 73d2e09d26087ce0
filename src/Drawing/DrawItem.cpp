#include "Drawing/DrawItem.h"

#include "Core/Convert.h"
#include "XML/Values.h"

#include <type_traits>

namespace kvKelvoV13_1_0_186::DrawItem {

kvGS::SGSScale GraphScale(const KURect<short>& rect) {
    return {static_cast<float>(rect.Width() * 0.001), static_cast<float>(-(rect.Height() * 0.001)), 1};
}

kvGS::SGSDrawVertices LineCommand(const kvGS::SGSScale& scale, float width, bool noAntialiasing,
                                  const KCRGBAColor& color) {
    kvGS::SGSDrawVertices command;
    command.stroke_width = width;
    if (noAntialiasing) command.flags.Set(kvGS::SGSDrawVertices::eNoAntialias);
    kvGS::KCRGBAColorToSGSRGBAColor(color, command.draw_color);
    command.logical_size = kGraphSize;
    command.scale = scale;
    return command;
}

void ReadField(const XML::CXMLElement& child, std::initializer_list<KSField> fields) {
    const auto read = [&child]<class T>(T* value) {
        if constexpr (std::is_same_v<T, KCRGBAColor>)
            XML::ReadFromXML_KCRGBAColor(&child, *value);
        else if constexpr (std::is_same_v<T, bool>)
            *value = true;
        else
            *value = TextToNumber<T>(child.m_Text);
    };
    for (const KSField& field : fields)
        if (child.m_Name == field.name) std::visit(read, field.value);
}

void ReadFields(const XML::CXMLElement& element, std::initializer_list<KSField> fields) {
    for (const XML::CXMLElement* child : element.m_SubElements) ReadField(*child, fields);
}

void WriteField(XML::CXMLElement& element, const char* name, const KCRGBAColor& color) {
    XML::WriteToXML_KCRGBAColor(color, element.Add(name));
}

void WriteField(XML::CXMLElement& element, const char* name, float value) {
    element.Add(name, value, std::fixed);
}

void WriteFlag(XML::CXMLElement& element, const char* name, bool set) {
    if (set) element.Add(name);
}

} // namespace kvKelvoV13_1_0_186::DrawItem
