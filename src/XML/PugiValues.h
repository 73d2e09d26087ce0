#pragma once

#include "XML/Values.h"

#include <pugixml.hpp>

namespace kvKelvoV13_1_0_186 {

/// Typed values in pugixml nodes, under the names that they have for element trees. A null node reads as
/// nothing. Writers replace the node's text; the rules for reading are this room's own and differ in places.
namespace PugiXML {

template <class T> void ReadFromXML_Int(pugi::xml_node node, T& value) {
    static_assert(std::is_integral_v<T>);
    XML::ValueText::ReadNumber(node.text().as_string(), value);
}
/// A null node is false and one without text true; "false", "no", "true" and "yes" count in any case.
KELVO_API void ReadFromXML_Bool(pugi::xml_node node, bool& value);
KELVO_API void ReadFromXML_SetBoolTrueIfSubElementExists(pugi::xml_node node, const char* name, bool& flag);

/// List readers append to what the vector holds.
template <class T> void ReadFromXML_Int_Vector(pugi::xml_node node, std::vector<T>& values) {
    XML::ValueText::AppendIntegers(node.text().as_string(), values);
}
template <class T> void ReadFromXML_Float_Vector(pugi::xml_node node, std::vector<T>& values) {
    XML::ValueText::AppendReals(node.text().as_string(), values);
}
KELVO_API void ReadFromXML_String_Vector(pugi::xml_node node, std::vector<std::string>& pieces,
                                         const char* delimiters);

/// Ten values a line.
template <class T> pugi::xml_node WriteToXML_Int_Array(const T* values, size_t count, pugi::xml_node node) {
    std::string text;
    IntArrayToString(values, count, " ", text, 10);
    node.text().set(text.c_str());
    return node;
}
template <class T> pugi::xml_node WriteToXML_Float_Array(const T* values, size_t count, pugi::xml_node node) {
    std::string text;
    FloatArrayToString(values, count, " ", text, 10);
    node.text().set(text.c_str());
    return node;
}
template <class T> pugi::xml_node WriteToXML_Float_Vector(const std::vector<T>& values, pugi::xml_node node) {
    return WriteToXML_Float_Array(values.data(), values.size(), node);
}
/// All on one line.
template <class T> pugi::xml_node WriteToXML_Int_Vector(const std::vector<T>& values, pugi::xml_node node) {
    std::string text;
    IntVectorToString(values, " ", text, 0);
    node.text().set(text.c_str());
    return node;
}

/// 0 without an attribute. pugixml itself reads and writes fractions as the process's locale has them.
template <class T> T AttributeNumber(pugi::xml_attribute attribute) {
    if constexpr (std::is_integral_v<T>) return static_cast<T>(attribute.as_int());
    T value = 0;
    XML::ValueText::ReadNumber(attribute.value(), value);
    return value;
}
/// The target is an attribute or a text. Fractions get as many digits as they need to read back equal.
template <class T> void SetNumber(auto target, T value) {
    if constexpr (std::is_floating_point_v<T>)
        target = FormatGeneral(value, sizeof(T) == sizeof(float) ? 9 : 17).c_str();
    else
        target = value;
}
template <class Value> pugi::xml_node WriteAttributes(const Value& value, pugi::xml_node node) {
    XML::ValueText::ForEachNumber(value, [node](const char* name, auto number) mutable {
        SetNumber(node.append_attribute(name), number);
    });
    return node;
}

/// The attributes "h" or "x" and "v" or "y". False for a null node.
template <class T> bool ReadFromXML_KCPoint(pugi::xml_node node, KCPoint2D<T>& point) {
    const auto read = [node](const char* name, const char* otherName, T& value) {
        pugi::xml_attribute attribute = node.attribute(name);
        if (!attribute) attribute = node.attribute(otherName);
        if (attribute) value = AttributeNumber<T>(attribute);
    };
    read("h", "x", point.x);
    read("v", "y", point.y);
    return !node.empty();
}
template <class T> pugi::xml_node WriteToXML_KCPoint(const KCPoint2D<T>& point, pugi::xml_node node) {
    return WriteAttributes(point, node);
}

/// The first sub-elements "Width" and "Height".
template <class T> void ReadFromXML_KCSize(pugi::xml_node node, KCSize2D<T>& size) {
    XML::ValueText::ReadNumber(node.child("Width").text().as_string(), size.Width());
    XML::ValueText::ReadNumber(node.child("Height").text().as_string(), size.Height());
}
template <class T> pugi::xml_node WriteToXML_KCSize(const KCSize2D<T>& size, pugi::xml_node node) {
    XML::ValueText::ForEachNumber(size, [node](const char* name, T number) mutable {
        SetNumber(node.append_child(name).text(), number);
    });
    return node;
}

/// Attributes; an absent left or top edge is 0, and a width or height replaces the right or bottom edge, also
/// when it is 0. False for a null node.
template <class T> bool ReadFromXML_KURect(pugi::xml_node node, KURect<T>& rect) {
    if (!node) return false;
    const auto read = [node](const char* edge, const char* extent, T start, T& end) {
        if (const auto attribute = node.attribute(edge)) end = AttributeNumber<T>(attribute);
        if (const auto attribute = node.attribute(extent))
            end = Coordinate::Add(start, AttributeNumber<T>(attribute));
    };
    rect.top = AttributeNumber<T>(node.attribute("top"));
    rect.left = AttributeNumber<T>(node.attribute("left"));
    read("right", "width", rect.left, rect.right);
    read("bottom", "height", rect.top, rect.bottom);
    return true;
}
template <class T> pugi::xml_node WriteToXML_KURect(const KURect<T>& rect, pugi::xml_node node) {
    return WriteAttributes(rect, node);
}

/// Reads the node "Image" itself; the name may go on after that.
KELVO_API void ReadFromXML_Image(pugi::xml_node node, short& resID, KCFixedString<63>& type);
/// Adds the sub-element "Image", unless the number is -1.
KELVO_API pugi::xml_node WriteToXML_Image(const short& resID, const KCFixedString<63>& type,
                                          pugi::xml_node node);

/// The first four characters after blanks and quotes; "????" when there are fewer.
KELVO_API KCFourCC ReadFromXML_KCFourCC(pugi::xml_node node);
KELVO_API pugi::xml_node WriteToXML_KCFourCC(KCFourCC code, pugi::xml_node node);

/// Lower-case attributes, 255 when absent. False for a null node.
KELVO_API bool ReadFromXML_KCRGBAColor(pugi::xml_node node, KCRGBAColor& color);
KELVO_API pugi::xml_node WriteToXML_KCRGBAColor(const KCRGBAColor& color, pugi::xml_node node);

/// A text that is no valid path leaves the caller's.
KELVO_API void ReadFromXML_KTPathRef(pugi::xml_node node, FM::KCStPath& path);
KELVO_API pugi::xml_node WriteToXML_KTPathRef(const FM::KCStPath& path, pugi::xml_node node);

using XML::InsertCDATAEntities;
using XML::RemoveCDATAEntities;

} // namespace PugiXML
} // namespace kvKelvoV13_1_0_186
