#include "Components/PlugInCategory.h"

#include "XML/Element.h"

#include <algorithm>
#include <iterator>

namespace kvKelvoV13_1_0_186 {

namespace {

/// By `value_type`.
constexpr std::string_view kNames[] = {
    "None",       "EQ",           "Dynamics",     "PitchShift",     "Reverb",
    "Delay",      "Modulation",   "Harmonic",     "NoiseReduction", "Dither",
    "SoundField", "HWGenerators", "SWGenerators", "WrappedPlugin",  "Effect",
    "VST",        "Internal",     "Undefined",
};

PlugInCategory_type ByName(std::string_view name) {
    const auto found = std::find(std::begin(kNames), std::end(kNames) - 1, name);
    return static_cast<PlugInCategory_type::value_type>(found - kNames);
}

} // namespace

PlugInCategory_type PlugInCategory_type::GetCategoryFromName(const KCFixedStringBase& name) {
    return ByName(name.view());
}

KCFixedString<31> PlugInCategory_type::GetNameFromCategory(const PlugInCategory_type& category) {
    const auto index = static_cast<size_t>(category.m_Value);
    return index < std::size(kNames) ? kNames[index].data() : "";
}

void PlugInCategory_type::Convert(const PlugInCategory_type* values, size_t count,
                                  std::vector<PlugInCategory_type>& out) {
    out.assign(std::reverse_iterator(values + count), std::reverse_iterator(values));
}

void PlugInCategory_type::ReadCategoriesFromXML(const XML::CXMLElement& root,
                                                std::vector<PlugInCategory_type>& out) {
    constexpr std::string_view prefix = "ePlugInCategory_";
    out.clear();
    for (const XML::CXMLElement* component : root.m_SubElements) {
        if (component->m_Name != "SubComponent") continue;
        for (const XML::CXMLElement* child : component->m_SubElements) {
            if (child->m_Name != "DAECategory") continue;
            const std::string_view text = child->m_Text;
            out.push_back(text.starts_with(prefix) ? ByName(text.substr(prefix.size())) : End());
        }
    }
    std::sort(out.begin(), out.end());
    out.erase(std::unique(out.begin(), out.end()), out.end());
}

} // namespace kvKelvoV13_1_0_186
