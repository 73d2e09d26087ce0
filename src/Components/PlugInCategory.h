#pragma once

#include "Core/FixedString.h"

#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace XML {
class CXMLElement;
}

/// What a plug-in does, in the classification of hosts that sort their menus by it.
class KELVO_API PlugInCategory_type {
public:
    /// Plug-ins' resources use these names.
    enum value_type : int {
        ePlugInCategory_None,
        ePlugInCategory_EQ,
        ePlugInCategory_Dynamics,
        ePlugInCategory_PitchShift,
        ePlugInCategory_Reverb,
        ePlugInCategory_Delay,
        ePlugInCategory_Modulation,
        ePlugInCategory_Harmonic,
        ePlugInCategory_NoiseReduction,
        ePlugInCategory_Dither,
        ePlugInCategory_SoundField,
        ePlugInCategory_HWGenerators,
        ePlugInCategory_SWGenerators,
        ePlugInCategory_WrappedPlugin,
        ePlugInCategory_Effect,
        ePlugInCategory_VST,
        ePlugInCategory_Internal,
        ePlugInCategory_Undefined,
    };

    PlugInCategory_type(value_type value) : m_Value(value) {}
    operator value_type() const { return m_Value; }

    PlugInCategory_type& operator++() {
        m_Value = static_cast<value_type>(m_Value + 1);
        return *this;
    }
    PlugInCategory_type operator++(int) {
        const PlugInCategory_type old = *this;
        ++*this;
        return old;
    }
    /// Behind the last category, and the value of everything unknown.
    static PlugInCategory_type End() { return ePlugInCategory_Undefined; }

    /// By the name that users see, such as "EQ".
    static PlugInCategory_type GetCategoryFromName(const KCFixedStringBase& name);
    static KCFixedString<31> GetNameFromCategory(const PlugInCategory_type& category);
    /// Replaces the list by these values, the last one first.
    static void Convert(const PlugInCategory_type* values, size_t count,
                        std::vector<PlugInCategory_type>& out);
    /// Replaces the list by the categories of all sub-components, each once and in order.
    static void ReadCategoriesFromXML(const XML::CXMLElement& root, std::vector<PlugInCategory_type>& out);

private:
    value_type m_Value;
};

} // namespace kvKelvoV13_1_0_186
