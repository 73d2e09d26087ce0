#pragma once

#include "Export.h"

namespace kvKelvoV13_1_0_186::FM {

/// The library's code for the `errno` value of a failed call on paths; never 0. Calls on open files use
/// `ConvertErrorWIN`, which knows fewer reasons.
int FileSystemError(int number);

} // namespace kvKelvoV13_1_0_186::FM
