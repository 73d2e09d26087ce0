#pragma once

#include "Export.h"

#include <algorithm>
#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// A list of at most N elements that lies inside its owner. All N always exist; the count says how many are
/// meant.
template <class T, uint64_t N> class KCFixedVector {
public:
    KCFixedVector() = default;
    /// So many copies of the value, N at most.
    KCFixedVector(uint64_t count, const T& value) : m_Count(std::min(count, N)) {
        std::fill_n(m_Items, m_Count, value);
    }

    uint64_t size() const { return m_Count; }
    /// Unchecked: the index is below N.
    T& operator[](uint64_t index) { return m_Items[index]; }
    const T& operator[](uint64_t index) const { return m_Items[index]; }
    const T* begin() const { return m_Items; }
    const T* end() const { return m_Items + m_Count; }

private:
    uint64_t m_Count = 0;
    T m_Items[N]{};
};

} // namespace kvKelvoV13_1_0_186
