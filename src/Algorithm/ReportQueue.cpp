#include "Algorithm/ReportQueue.h"

#include <utility>

namespace kvKelvoV13_1_0_186 {

void KCReportQueue::Add(KSReport report) {
    const std::lock_guard guard(m_Lock);
    // While the server keeps a thread waiting, only the last value of each key waits with it.
    if (m_IsSending) std::erase_if(m_Reports, [&](const KSReport& old) { return old.key == report.key; });
    m_Reports.push_back(std::move(report));
}

void KCReportQueue::SendTo(KIRuntimeReporter* reporter) {
    std::unique_lock guard(m_Lock);
    if (std::exchange(m_IsSending, true)) return;
    // Once more for what the others add meanwhile: one who waited for them all might do so for ever.
    for (int round = 0; round < 2 && !m_Reports.empty(); ++round) {
        const std::vector<KSReport> reports = std::exchange(m_Reports, {});
        guard.unlock();
        for (const KSReport& report : reports) try {
                if (reporter) report.send(*reporter, report.key.c_str());
            } catch (...) { // a report that fails is lost, and nothing else
            }
        guard.lock();
    }
    m_IsSending = false;
}

} // namespace kvKelvoV13_1_0_186
