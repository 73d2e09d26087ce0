#pragma once

#include "Core/FixedString.h"
#include "Platform/names.h"

#include <atomic>
#include <cstdint>

/// The library writes no logs of its own: it hands its messages to the logger of the host, when it has one.

namespace kvKelvoV13_1_0_186 {

/// Who says what, for the host's logger.
struct KSLogRecord {
    int32_t one = 1;
    const char* file = nullptr;
    int32_t line = 0;
    const char* function = nullptr; ///< with its namespaces
    int32_t level = 0;
    const char* channel = "MIXER";
    const char* blanks = "   ";
    const char* category = "general";
    uint64_t zero = 0;
};
static_assert(sizeof(KSLogRecord) == 72);

struct KSLoggerState;

/// The functions of a logger, and who asks it. Hosts have records of the same layout.
struct KSLoggerProxy {
    void* zero;
    void (*log)(const KSLogRecord* record, const char* text, uint64_t length, HMODULE module);
    void (*unused1)();
    bool (*isEnabled)(int level, int zero);
    void (*unused2)();
    HMODULE module;
    KSLoggerState* state;
};
static_assert(sizeof(KSLoggerProxy) == 56);

/// Shared by all modules that log to one host. Logging is on while a table is active. Made with `new`; who
/// gives the last reference back deletes it.
struct KSLoggerState {
    std::atomic<const KSLoggerProxy*> active;
    std::atomic<int32_t> references;
    int32_t zero;
};
static_assert(sizeof(KSLoggerState) == 16);

enum KELogLevel : int { eLogWarning = 4, eLogError = 6 };

/// Ask first, so that no message is made for nobody: KELVO_LOG does.
KELVO_API bool IsLogEnabled(int level);
KELVO_API void WriteLog(int level, const char* file, int line, const char* function,
                        const KCFixedStringBase& text);

} // namespace kvKelvoV13_1_0_186

/// Logs what `message` appends to a text, when somebody listens:
/// KELVO_LOG(eLogError, "XML::KCExpatXMLParser::ParseBuffer", "line " << line << ": " << reason);
#define KELVO_LOG(level, function, message)                                                                  \
    (kvKelvoV13_1_0_186::IsLogEnabled(level)                                                                 \
         ? kvKelvoV13_1_0_186::WriteLog(level, __FILE__, __LINE__, function,                                 \
                                        kvKelvoV13_1_0_186::KCFixedString<2047>() << message)                \
         : void())

/// The logger of the process as this library sees it; never null. Hosts export the same name.
extern "C" KELVO_API kvKelvoV13_1_0_186::KSLoggerProxy* klog_get_logger_proxy_instance_v8();
