#pragma once

#include "Core/FourCC.h"
#include "XML/Element.h"
#include "XML/ValueText.h"

#include <initializer_list>

namespace kvKelvoV13_1_0_186 {

namespace FM {
class KCStPath;
}

/// Typed values in an element tree. A reader is given the element that holds the value; what it can't read
/// stays as it was. A writer writes into the element it is given and returns it; its attributes are added
/// also when one of the name exists.
namespace XML {

template <class T> void ReadFromXML_Int(const CXMLElement* element, T& value) {
    static_assert(std::is_integral_v<T>);
    ValueText::ReadNumber(element->m_Text, value);
}
/// Only "false" and "no" are false.
KELVO_API void ReadFromXML_Bool(const CXMLElement* element, bool& value);

/// List readers append to what the vector holds, list writers to the element's text.
template <class T> void ReadFromXML_Int_Vector(const CXMLElement* element, std::vector<T>& values) {
    ValueText::AppendIntegers(element->m_Text.c_str(), values);
}
template <class T> void ReadFromXML_Float_Vector(const CXMLElement* element, std::vector<T>& values) {
    ValueText::AppendReals(element->m_Text, values);
}
/// The pieces between any of the delimiters, as they are; empty ones are left out.
KELVO_API void ReadFromXML_String_Vector(const CXMLElement* element, std::vector<std::string>& pieces,
                                         const char* delimiters);

/// Ten values a line.
template <class T> CXMLElement* WriteToXML_Int_Array(const T* values, size_t count, CXMLElement* element) {
    IntArrayToString(values, count, " ", element->m_Text, 10);
    return element;
}
template <class T> CXMLElement* WriteToXML_Float_Array(const T* values, size_t count, CXMLElement* element) {
    FloatArrayToString(values, count, " ", element->m_Text, 10);
    return element;
}
template <class T> CXMLElement* WriteToXML_Float_Vector(const std::vector<T>& values, CXMLElement* element) {
    return WriteToXML_Float_Array(values.data(), values.size(), element);
}
/// All on one line.
template <class T> CXMLElement* WriteToXML_Int_Vector(const std::vector<T>& values, CXMLElement* element) {
    IntVectorToString(values, " ", element->m_Text, 0);
    return element;
}

/// A number and the name of the element or attribute that holds it.
template <class T> struct KSNamedNumber {
    const char* m_Name;
    T& m_Value;
};

/// Of several sub-elements of one name the last one counts.
template <class T>
void ReadSubElements(const CXMLElement& element, std::initializer_list<KSNamedNumber<T>> numbers) {
    for (const CXMLElement* child : element.m_SubElements)
        for (const KSNamedNumber<T>& number : numbers)
            if (child->m_Name == number.m_Name) ValueText::ReadNumber(child->m_Text, number.m_Value);
}

/// False when there is no such attribute.
template <class T> bool ReadAttribute(const CXMLElement& element, KSNamedNumber<T> number) {
    KCFixedString<127> text;
    if (!element.GetAttrib(number.m_Name, text)) return false;
    ValueText::ReadNumber(text.view(), number.m_Value);
    return true;
}

template <class Value> CXMLElement* WriteAttributes(const Value& value, CXMLElement* element) {
    ValueText::ForEachNumber(value, [element](const char* name, auto number) {
        element->AddAttrib(name, ValueText::NumberText(number).c_str());
    });
    return element;
}

/// The attributes "h" or "x" and "v" or "y", 0 when absent; or the sub-elements "h" and "v".
template <class T> void ReadFromXML_KCPoint(const CXMLElement* element, KCPoint2D<T>& point) {
    if (!element->m_SubElements.empty())
        return ReadSubElements<T>(*element, {{"h", point.x}, {"v", point.y}});
    point = {};
    if (!ReadAttribute<T>(*element, {"h", point.x})) ReadAttribute<T>(*element, {"x", point.x});
    if (!ReadAttribute<T>(*element, {"v", point.y})) ReadAttribute<T>(*element, {"y", point.y});
}
template <class T> CXMLElement* WriteToXML_KCPoint(const KCPoint2D<T>& point, CXMLElement* element) {
    return WriteAttributes(point, element);
}

/// The sub-elements "Width" and "Height".
template <class T> void ReadFromXML_KCSize(const CXMLElement* element, KCSize2D<T>& size) {
    ReadSubElements<T>(*element, {{"Width", size.Width()}, {"Height", size.Height()}});
}
template <class T> CXMLElement* WriteToXML_KCSize(const KCSize2D<T>& size, CXMLElement* element) {
    ValueText::ForEachNumber(size, [element](const char* name, T number) {
        element->Add(name, number, std::is_integral_v<T> ? std::dec : std::fixed);
    });
    return element;
}

/// Attributes, or sub-elements when there are any: the edges, of which a width or height that isn't 0
/// replaces the right and bottom one.
template <class T> void ReadFromXML_KURect(const CXMLElement* element, KURect<T>& rect) {
    T width = 0, height = 0;
    const std::initializer_list<KSNamedNumber<T>> numbers = {{"left", rect.left},   {"top", rect.top},
                                                             {"right", rect.right}, {"bottom", rect.bottom},
                                                             {"width", width},      {"height", height}};
    if (element->m_SubElements.empty())
        for (const KSNamedNumber<T>& number : numbers) ReadAttribute(*element, number);
    else
        ReadSubElements(*element, numbers);
    if (width != 0) rect.right = Coordinate::Add(rect.left, width);
    if (height != 0) rect.bottom = Coordinate::Add(rect.top, height);
}
template <class T> CXMLElement* WriteToXML_KURect(const KURect<T>& rect, CXMLElement* element) {
    return WriteAttributes(rect, element);
}

/// Reads the element "Image" itself, null included; another one changes nothing. No number is 0.
KELVO_API void ReadFromXML_Image(const CXMLElement* element, short& resID, KCFixedString<63>& type);
/// Adds the sub-element "Image", unless the number is -1.
KELVO_API CXMLElement* WriteToXML_Image(const short& resID, const KCFixedString<63>& type,
                                        CXMLElement* element);

/// The text, in apostrophes or without; "????" when it isn't four characters long.
KELVO_API void ReadFromXML_KCFourCC(const CXMLElement* element, KCFourCC& code);
KELVO_API CXMLElement* WriteToXML_KCFourCC(KCFourCC code, CXMLElement* element);

/// Sub-elements "Red" and so on replace single channels; without any, an absent attribute is 255.
KELVO_API void ReadFromXML_KCRGBAColor(const CXMLElement* element, KCRGBAColor& color);
KELVO_API CXMLElement* WriteToXML_KCRGBAColor(const KCRGBAColor& color, CXMLElement* element);

/// A text that is no valid path leaves the caller's.
KELVO_API void ReadFromXML_KTPathRef(const CXMLElement* element, FM::KCStPath& path);
KELVO_API CXMLElement* WriteToXML_KTPathRef(const FM::KCStPath& path, CXMLElement* element);

/// "[" and "]" as the entities "&lsqb;" and "&rsqb;", and back.
KELVO_API std::string InsertCDATAEntities(const std::string& text);
KELVO_API std::string RemoveCDATAEntities(const std::string& text);

} // namespace XML
} // namespace kvKelvoV13_1_0_186
