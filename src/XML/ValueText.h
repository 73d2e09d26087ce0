#pragma once

#include "Core/Color.h"
#include "Core/Convert.h"
#include "Core/Errors.h"
#include "Core/FourCC.h"
#include "Core/Geometry.h"

#include <cmath>
#include <string_view>
#include <type_traits>
#include <vector>

/// How values look as text, whether an element tree or a pugixml node holds them. For the XML room itself;
/// everybody else calls the typed readers and writers.
namespace kvKelvoV13_1_0_186::XML::ValueText {

/// A blank text leaves the value; one that starts with no number makes it 0.
template <class T> void ReadNumber(std::string_view text, T& value) {
    if (text.find_first_not_of(" \t\n\v\f\r") == text.npos) return;
    value = TextToNumber<T>(text);
    if constexpr (std::is_floating_point_v<T>)
        if (!std::isfinite(value)) value = 0;
}

/// Five decimals for a float and ten for a double; numbers too long for that have all their digits.
template <class T> KCFixedString<31> NumberText(T value) {
    KCFixedString<31> text;
    if constexpr (std::is_floating_point_v<T>) {
        const KCNumberText number = FormatFixed(value, sizeof(T) == sizeof(float) ? 5 : 10);
        if (std::string_view(number).size() > text.capacity()) return FormatGeneral(value, 17).c_str();
        text = number.c_str();
    } else {
        text << value;
    }
    return text;
}

/// A code that ends in a blank stands in quotes: a file's texts are trimmed when it is read.
inline KCFixedString<6> CodeText(const KCFourCC& code) {
    const KCFixedString<4> text = FourCCToString(code);
    if (!text.ends_with(" ")) return text;
    return KCFixedString<6>("'") << text << '\'';
}

/// Everything but digits and signs separates the numbers.
template <class T> void AppendIntegers(const char* text, std::vector<T>& values) {
    for (T value; *text;)
        if (str_to_int(text, text, value) == eNoErr) values.push_back(value);
}

/// Calls `visit` for each piece between the delimiters that isn't empty.
template <class Visit> void ForEachPiece(std::string_view text, std::string_view delimiters, Visit visit) {
    while (!text.empty()) {
        const std::string_view piece = text.substr(0, text.find_first_of(delimiters));
        if (!piece.empty()) visit(piece);
        text.remove_prefix(std::min(piece.size() + 1, text.size()));
    }
}

template <class T> void AppendReals(std::string_view text, std::vector<T>& values) {
    ForEachPiece(text, " ,\t\n;", [&](std::string_view piece) {
        values.push_back(static_cast<T>(TextToNumber<double>(piece)));
    });
}

/// Calls `visit` with the name and number of each part, in the order of writing.
template <class T> void ForEachNumber(const KCPoint2D<T>& point, auto visit) {
    visit("h", point.x);
    visit("v", point.y);
}
template <class T> void ForEachNumber(const KCSize2D<T>& size, auto visit) {
    visit("Width", size.Width());
    visit("Height", size.Height());
}
template <class T> void ForEachNumber(const KURect<T>& rect, auto visit) {
    visit("left", rect.left);
    visit("top", rect.top);
    visit("width", rect.Width());
    visit("height", rect.Height());
}

struct KSColorChannel {
    const char* m_Attribute;
    const char* m_Element;
    std::uint8_t KCRGBAColor::*m_Value;
};
inline constexpr KSColorChannel ColorChannels[] = {
    {"red", "Red", &KCRGBAColor::red},
    {"green", "Green", &KCRGBAColor::green},
    {"blue", "Blue", &KCRGBAColor::blue},
    {"alpha", "Alpha", &KCRGBAColor::alpha},
};

} // namespace kvKelvoV13_1_0_186::XML::ValueText
