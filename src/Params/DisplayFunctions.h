#pragma once

#include "Core/FixedString.h"

#include <memory>
#include <vector>

namespace kvKelvoV13_1_0_186 {

class KCParam_Base;

KELVO_API void DisplayNothing(double state, double realWorld, KCFixedStringBase& text);

/// The two display functions that show what their parameter holds. A parameter that is copied or moved binds
/// them to its new self.
class KELVO_API DisplayTheSame {
public:
    explicit DisplayTheSame(const KCParam_Base* param) : m_Param(param) {}
    void operator()(double state, double realWorld, KCFixedStringBase& text) const;

private:
    const KCParam_Base* m_Param;
};

/// Shows the parameter's display string of that number.
class KELVO_API DisplayRealWorldString {
public:
    explicit DisplayRealWorldString(const KCParam_Base* param);
    void operator()(double state, double realWorld, KCFixedStringBase& text) const;

    /// Copies the strings, so that the parameter may go.
    void KeepStrings();
    bool HasOwnStrings() const { return m_Strings.use_count() != 0; }

private:
    std::shared_ptr<const std::vector<KCFixedString<127>>> m_Strings; // owned after KeepStrings only
};

} // namespace kvKelvoV13_1_0_186
