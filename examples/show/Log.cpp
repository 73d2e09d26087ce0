// What the library has to say to whoever writes a plug-in, such as unknown names in its descriptions.

#include <Core/Logger.h>

#include <cstdio>

namespace {

void Print(const KSLogRecord* record, const char* text, uint64_t length, HMODULE) {
    std::fprintf(stderr, "%s: %.*s\n", record->level < eLogError ? "warning" : "error", int(length), text);
}
bool IsEnabled(int, int) { return true; }

extern KSLoggerProxy g_Proxy;
constinit KSLoggerState g_State{&g_Proxy, 1, 0};
constinit KSLoggerProxy g_Proxy{nullptr, Print, nullptr, IsEnabled, nullptr, nullptr, &g_State};

} // namespace

// The library asks for it while it is loaded.
extern "C" KSLoggerProxy* klog_get_logger_proxy_instance_v8() { return &g_Proxy; }
