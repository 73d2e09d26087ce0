#pragma once

#include "Export.h"

#include <limits>
#include <type_traits>

namespace kvKelvoV13_1_0_186 {

/// The bits of one word, passed by value. Bits beyond the word can't be set and always read as clear.
template <typename T> class TBitVector {
    static_assert(std::is_unsigned_v<T>);

public:
    constexpr TBitVector() = default;
    constexpr explicit TBitVector(T word) : m_Word(word) {}

    constexpr bool Test(unsigned bit) const { return (m_Word & Mask(bit)) != 0; }
    constexpr bool Any() const { return m_Word != 0; }
    constexpr T Word() const { return m_Word; }
    constexpr bool operator==(const TBitVector&) const = default;
    constexpr TBitVector operator|(TBitVector other) const { return TBitVector(m_Word | other.m_Word); }
    constexpr TBitVector operator&(TBitVector other) const { return TBitVector(m_Word & other.m_Word); }

    constexpr TBitVector& Set(unsigned bit) {
        m_Word |= Mask(bit);
        return *this;
    }
    constexpr TBitVector& Clear(unsigned bit) {
        m_Word &= static_cast<T>(~Mask(bit));
        return *this;
    }
    constexpr TBitVector& operator|=(TBitVector other) { return *this = *this | other; }
    constexpr TBitVector& operator&=(TBitVector other) { return *this = *this & other; }

private:
    static constexpr T Mask(unsigned bit) {
        return bit < std::numeric_limits<T>::digits ? static_cast<T>(T{1} << bit) : T{0};
    }

    T m_Word{};
};

} // namespace kvKelvoV13_1_0_186
