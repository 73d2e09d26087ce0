#pragma once

#include "Export.h"

namespace kvKelvoV13_1_0_186 {

/// Which of a plug-in's two setups; arrays with a value for each setup are indexed by it.
enum EPluginSetup : int {
    eSetupActive = -1, // the one that is active at the moment of the call, where an operation says so
    eSetupA = 0,
    eSetupB = 1,
};

} // namespace kvKelvoV13_1_0_186
