/*
 * Gives the thread a copy of its current locale that differs only in the number format, and
 * restores the former one at the end.
 */
#include "Core/NumericLocale.h"

namespace kvKelvoV13_1_0_186::Utils {

KCScopedNumericLocale::KCScopedNumericLocale(const char* locale)
    : m_Before(uselocale(nullptr)), m_Own(nullptr) {
    const locale_t base = duplocale(m_Before);
    m_Own = locale && base ? newlocale(LC_NUMERIC_MASK, locale, base) : nullptr;
    if (m_Own)
        uselocale(m_Own); // and has taken the base over
    else if (base)
        freelocale(base);
}

KCScopedNumericLocale::~KCScopedNumericLocale() {
    if (!m_Own) return;
    // The thread must leave its own locale before that is freed.
    uselocale(m_Before);
    freelocale(m_Own);
}

} // namespace kvKelvoV13_1_0_186::Utils
