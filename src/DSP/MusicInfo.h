#pragma once

#include "Export.h"

namespace kvKelvoV13_1_0_186 {

/// The host's tempo and time signature. In what is handed to an instance, -1 means that a field isn't given.
struct KCMusicInfo {
    float m_Resolution = 1;
    double m_Tempo = 120; ///< quarter notes a minute
    float m_Denominator = 4;
    float m_Numerator = 4;
};

} // namespace kvKelvoV13_1_0_186
