#pragma once

#include "Export.h"

#include <locale.h>

namespace kvKelvoV13_1_0_186::Utils {

/// Formats the C library's numbers by another locale while it lives, on the calling thread only. An unknown
/// locale changes nothing.
class KELVO_API KCScopedNumericLocale {
public:
    explicit KCScopedNumericLocale(const char* locale);
    ~KCScopedNumericLocale();
    KCScopedNumericLocale(const KCScopedNumericLocale&) = delete;
    KCScopedNumericLocale& operator=(const KCScopedNumericLocale&) = delete;

private:
    locale_t m_Before, m_Own;
};

} // namespace kvKelvoV13_1_0_186::Utils
