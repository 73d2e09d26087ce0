#pragma once

namespace kvKelvoV13_1_0_186::Redis {

/// As in "Mar  7 2024-09:05:00".
extern const char* const kBuildTime;

} // namespace kvKelvoV13_1_0_186::Redis
