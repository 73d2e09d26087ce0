#include <cstdlib>

/// Part of each room's tests: the developer's desktop is none of their business.
[[maybe_unused]] static const int g_NoDisplay = unsetenv("DISPLAY");
