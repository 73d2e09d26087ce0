#pragma once

#include "Export.h"

#include <algorithm>
#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// A whole number that stays within its minimum and maximum, whatever is done to it.
template <typename T> class TRanged {
    static_assert(sizeof(T) <= 4, "sums are taken in 64 bits");

public:
    constexpr TRanged() = default;
    /// A minimum above the maximum leaves all three at 0.
    constexpr TRanged(T minimum, T maximum, T value) {
        if (minimum > maximum) return;
        m_Minimum = minimum;
        m_Maximum = maximum;
        SetValue(value);
    }

    constexpr T Value() const { return m_Value; }
    constexpr operator T() const { return m_Value; }
    constexpr T RangeMin() const { return m_Minimum; }
    constexpr T RangeMax() const { return m_Maximum; }
    constexpr bool InRange(T value) const { return m_Minimum <= value && value <= m_Maximum; }

    constexpr void SetValue(T value) { Clamp(value); }
    constexpr TRanged& operator=(T value) { return Clamp(value); }
    constexpr TRanged& operator+=(T n) { return Clamp(std::int64_t{m_Value} + n); }
    constexpr TRanged& operator-=(T n) { return Clamp(std::int64_t{m_Value} - n); }
    constexpr TRanged& operator++() { return *this += 1; }
    constexpr TRanged& operator--() { return *this -= 1; }
    constexpr TRanged operator++(int) {
        const TRanged previous = *this;
        ++*this;
        return previous;
    }
    constexpr TRanged operator--(int) {
        const TRanged previous = *this;
        --*this;
        return previous;
    }

    constexpr void SetRange(const TRanged& r) {
        m_Minimum = r.m_Minimum;
        m_Maximum = r.m_Maximum;
        SetValue(m_Value);
    }
    constexpr void WidenRange(const TRanged& r) {
        m_Minimum = std::min(m_Minimum, r.m_Minimum);
        m_Maximum = std::max(m_Maximum, r.m_Maximum);
    }
    /// Takes the part that both ranges share. A range that lies apart, or around this one, changes nothing.
    constexpr void NarrowRange(const TRanged& r) {
        if (!InRange(r.m_Minimum) && !InRange(r.m_Maximum)) return;
        m_Minimum = std::max(m_Minimum, r.m_Minimum);
        m_Maximum = std::min(m_Maximum, r.m_Maximum);
        SetValue(m_Value);
    }

private:
    constexpr TRanged& Clamp(std::int64_t value) {
        m_Value = static_cast<T>(std::clamp<std::int64_t>(value, m_Minimum, m_Maximum));
        return *this;
    }

    T m_Minimum{}, m_Maximum{}, m_Value{};
};

} // namespace kvKelvoV13_1_0_186
