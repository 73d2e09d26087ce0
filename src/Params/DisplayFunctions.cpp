/*
 * Turns a parameter's value into text in three ways: nothing, the parameter's own value string, or
 * a display name picked by number.
 */
#include "Params/DisplayFunctions.h"

#include "Params/ParamBase.h"

namespace kvKelvoV13_1_0_186 {

void DisplayNothing(double, double, KCFixedStringBase& text) { text.clear(); }

void DisplayTheSame::operator()(double, double, KCFixedStringBase& text) const {
    if (m_Param) m_Param->GetValueString(text);
}

// The shared_ptr has no owner: it points into the parameter with a use count of 0, which is how
// HasOwnStrings tells borrowed strings from copied ones.
DisplayRealWorldString::DisplayRealWorldString(const KCParam_Base* param)
    : m_Strings(std::shared_ptr<void>(), param ? &param->m_svDisplayNames : nullptr) {}

void DisplayRealWorldString::operator()(double, double realWorld, KCFixedStringBase& text) const {
    text.clear();
    // The cast cuts towards zero, so 2.7 shows string 2 and -0.5 string 0. NaN fails the test and
    // leaves the text empty.
    if (m_Strings && realWorld > -1 && realWorld < static_cast<double>(m_Strings->size()))
        text = (*m_Strings)[static_cast<size_t>(static_cast<int64_t>(realWorld))];
}

void DisplayRealWorldString::KeepStrings() {
    if (m_Strings && !HasOwnStrings())
        m_Strings = std::make_shared<const std::vector<KCFixedString<127>>>(*m_Strings);
}

} // namespace kvKelvoV13_1_0_186
