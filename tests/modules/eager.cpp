// Its static object loads a bundle, which may be the module's own.
#include "Core/Bundle.h"

#include <cstdlib>
#include <string>

static const struct Eager {
    Eager() {
        const char* path = getenv("EAGER_BUNDLE");
        kvKelvoV13_1_0_186::Utils::KCBundle bundle;
        if (path)
            setenv("EAGER_RESULT",
                   std::to_string(bundle.Load(kvKelvoV13_1_0_186::FM::KCStPath(path))).c_str(), 1);
    }
} s_Eager;
