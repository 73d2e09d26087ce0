/*
 * Puts a table of two functions into the logger's state, so that each text handed to Log becomes a
 * line of one static string, which all objects of the class share.
 */
#pragma once

#include "Core/Logger.h"

#include <string>

/// What the library logs while this exists, a line for each message.
class HeardLog {
public:
    HeardLog() {
        Text().clear();
        State().active = &s_Table;
    }
    HeardLog(const HeardLog&) = delete;
    HeardLog& operator=(const HeardLog&) = delete;
    // Whatever table was active before doesn't come back.
    ~HeardLog() { State().active = nullptr; }

    static std::string& Text() {
        static std::string text;
        return text;
    }

private:
    static KSLoggerState& State() { return *klog_get_logger_proxy_instance_v8()->state; }
    static void Log(const KSLogRecord*, const char* text, uint64_t length, HMODULE) {
        Text().append(text, length) += '\n';
    }
    static bool IsEnabled(int, int) { return true; }

    static constexpr KSLoggerProxy s_Table{nullptr, Log, nullptr, IsEnabled, nullptr, nullptr, nullptr};
};
