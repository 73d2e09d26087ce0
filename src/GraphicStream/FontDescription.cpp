#include "GraphicStream/FontDescription.h"

#include "XML/Serializer.h"

#include <tuple>

namespace kvKelvoV13_1_0_186::PluginViewManager {

void KCFontDescription::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.element_name("Name", 0).element_content(name);
    serializer.element_name("Size", 0).element_content(size);
    constexpr std::pair<const char*, KEFontStyle> flags[] = {
        {"Bold", eBold}, {"Italic", eItalic}, {"Underline", eUnderline}, {"Antialias", eAntialias}};
    for (const auto& [key, flag] : flags) {
        bool on = (style & flag) != 0;
        serializer.element_name_and_bool_if_exist(key, on, true);
        SetStyle(flag, on);
    }
    XML::SerializeXML(serializer.element_name("Color", 0), color);
}

bool KCFontDescription::operator==(const KCFontDescription& other) const {
    return !name.empty() && name == other.name && size == other.size && style == other.style &&
           color == other.color;
}

bool KCFontDescription::operator<(const KCFontDescription& other) const {
    const auto rest = [](const KCFontDescription& font) {
        const KCRGBAColor& c = font.color;
        return std::tuple(font.size, font.style, c.red, c.green, c.blue, c.alpha);
    };
    if (name != other.name) return name < other.name;
    return rest(*this) < rest(other);
}

bool KCFontDescription::IsValidSelf() const { return !name.empty() && size > 4; }

} // namespace kvKelvoV13_1_0_186::PluginViewManager
