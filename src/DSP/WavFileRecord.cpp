#include "DSP/WavFileRecord.h"

namespace kvKelvoV13_1_0_186 {

cWavFileRead::~cWavFileRead() = default;

} // namespace kvKelvoV13_1_0_186
