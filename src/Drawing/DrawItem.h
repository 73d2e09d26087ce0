#pragma once

// What the items of a graph share: the commands that draw their points, and the simple values in their
// descriptions. For the sources of this room.

#include "Export.h"

#include "GraphicStream/Writer.h"

#include <initializer_list>
#include <variant>

namespace kvKelvoV13_1_0_186 {
namespace XML {
class CXMLElement;
}

namespace DrawItem {

/// Points lie in a square of 1000 by 1000 units, y growing upwards.
inline constexpr kvGS::SGSSize kGraphSize{1000, 1000};
/// From there to the pixels of a rectangle.
kvGS::SGSScale GraphScale(const KURect<short>& rect);
/// Draws the points of the latest data record as a solid line.
kvGS::SGSDrawVertices LineCommand(const kvGS::SGSScale& scale, float width, bool noAntialiasing,
                                  const KCRGBAColor& color);

/// A sub-element and what it holds. A bool is true when there is such an element.
struct KSField {
    const char* name;
    std::variant<KCRGBAColor*, float*, double*, short*, bool*> value;
};
/// Reads the field that this sub-element holds, if any.
void ReadField(const XML::CXMLElement& child, std::initializer_list<KSField> fields);
/// Of several sub-elements of one name the last one counts.
void ReadFields(const XML::CXMLElement& element, std::initializer_list<KSField> fields);

void WriteField(XML::CXMLElement& element, const char* name, const KCRGBAColor& color);
void WriteField(XML::CXMLElement& element, const char* name, float value);
/// An empty sub-element when the flag is set, else none.
void WriteFlag(XML::CXMLElement& element, const char* name, bool set);

/// Appends default elements until the index exists.
template <class T> T& ElementAt(std::vector<T>& elements, unsigned int index) {
    if (index >= elements.size()) elements.resize(size_t{index} + 1);
    return elements[index];
}

} // namespace DrawItem
} // namespace kvKelvoV13_1_0_186
