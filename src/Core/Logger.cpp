#include "Core/Logger.h"

#include "Platform/modules.h"

using namespace kvKelvoV13_1_0_186;

namespace {

/// What stands for the logger while the host is asked for its own.
KSLoggerProxy* const k_Resolving = reinterpret_cast<KSLoggerProxy*>(~uintptr_t{0});

constinit std::atomic<KSLoggerProxy*> g_Proxy{nullptr};

void LogNothing(const KSLogRecord*, const char*, uint64_t, HMODULE) {}
void DoNothing() {}
bool IsNeverEnabled(int, int) { return false; }

/// The state of the host's logger; null when the host has none.
KSLoggerState* HostState() {
    using Export = KSLoggerProxy* (*)();
    auto hostLogger = reinterpret_cast<Export>(platform::program_symbol("klog_get_logger_proxy_instance_v8"));
    KSLoggerProxy* host = hostLogger ? hostLogger() : nullptr;
    return host && host != k_Resolving ? host->state : nullptr;
}

KSLoggerProxy* MakeProxy() {
    KSLoggerState* state = HostState();
    if (state)
        state->references.fetch_add(1);
    else
        state = new KSLoggerState{nullptr, 1, 0};
    HMODULE self = platform::module_of(reinterpret_cast<void*>(&MakeProxy));
    return new KSLoggerProxy{nullptr, LogNothing, DoNothing, IsNeverEnabled, DoNothing, self, state};
}

/// Finds the host's logger when the library is loaded, before anything logs, and lets go of it at the end.
const struct Attachment {
    Attachment() { klog_get_logger_proxy_instance_v8(); }
    ~Attachment() {
        KSLoggerProxy* proxy = g_Proxy.exchange(nullptr);
        if (proxy->state->references.fetch_sub(1) == 1) delete proxy->state;
        delete proxy;
    }
} g_Attachment;

/// Who answers now: the active table, else our own that answers no. Null while the host is being asked.
const KSLoggerProxy* Target(const KSLoggerProxy* proxy) {
    if (!proxy || proxy == k_Resolving) return nullptr;
    const KSLoggerProxy* active = proxy->state->active.load();
    return active ? active : proxy;
}

} // namespace

KSLoggerProxy* klog_get_logger_proxy_instance_v8() {
    KSLoggerProxy* proxy = g_Proxy;
    if (proxy) return proxy;
    g_Proxy = k_Resolving; // the host's function may come back here
    proxy = MakeProxy();
    g_Proxy = proxy;
    return proxy;
}

namespace kvKelvoV13_1_0_186 {

bool IsLogEnabled(int level) {
    const KSLoggerProxy* target = Target(g_Proxy);
    return target && target->isEnabled(level, 0);
}

void WriteLog(int level, const char* file, int line, const char* function, const KCFixedStringBase& text) {
    const KSLoggerProxy* proxy = g_Proxy;
    const KSLoggerProxy* target = Target(proxy);
    if (!target) return;
    KSLogRecord record;
    record.file = file;
    record.line = line;
    record.function = function;
    record.level = level;
    target->log(&record, text.c_str(), text.size(), proxy->module);
}

} // namespace kvKelvoV13_1_0_186
