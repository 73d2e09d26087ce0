#include <cstdlib>
#include <string>

// Counts in the environment how often the module was loaded, and tells that it has gone.
static const struct Counter {
    Counter() {
        const char* loads = getenv("PROBE_LOADS");
        setenv("PROBE_LOADS", std::to_string((loads ? atoi(loads) : 0) + 1).c_str(), 1);
        setenv("PROBE_LOADED", "1", 1);
    }
    ~Counter() { unsetenv("PROBE_LOADED"); }
} s_Counter;

extern "C" __attribute__((visibility("default"))) int ProbeAnswer() { return 42; }
