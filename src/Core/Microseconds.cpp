/*
 * Turns the platform clock's reading, a thousand times finer, into microseconds.
 */
#include "Core/Microseconds.h"

#include "Platform/clock.h"

namespace kvKelvoV13_1_0_186 {

UMicroseconds& UMicroseconds::ReadTime() {
    m_Time = platform::now() / 1000;
    return *this;
}

} // namespace kvKelvoV13_1_0_186
