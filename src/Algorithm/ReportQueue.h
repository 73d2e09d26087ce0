#pragma once

#include "Algorithm/RuntimeReporter.h"

#include <functional>
#include <mutex>
#include <string>
#include <type_traits>
#include <vector>

namespace kvKelvoV13_1_0_186 {

/// What an instance tells its reporter, in order. The reporter may have to wait for a server, so reports lie
/// here while a thread has the instance's lock.
class KELVO_API KCReportQueue {
public:
    template <class T> void Add(const char* key, T value) {
        using KTOwn = std::conditional_t<std::is_same_v<T, std::string_view>, std::string, T>;
        Add({key ? key : "", [value = KTOwn(value)](KIRuntimeReporter& reporter, const char* key) {
                 reporter.Report(key, value);
             }});
    }
    /// Returns at once while another thread is at it: that one sends these, too. When others report faster
    /// than the server hears, it leaves the last ones to whoever comes next.
    void SendTo(KIRuntimeReporter* reporter);

private:
    struct KSReport {
        std::string key;
        std::function<void(KIRuntimeReporter&, const char* key)> send;
    };
    void Add(KSReport report);

    std::mutex m_Lock; ///< not held while a report is sent
    std::vector<KSReport> m_Reports;
    bool m_IsSending = false;
};

} // namespace kvKelvoV13_1_0_186
