// Alone in its file: the compiler's cache can't keep a file that names the time.
#include "Redis/BuildTime.h"

namespace kvKelvoV13_1_0_186::Redis {

const char* const kBuildTime = __DATE__ "-" __TIME__;

} // namespace kvKelvoV13_1_0_186::Redis
