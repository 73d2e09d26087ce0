#include "Algorithm/ReportQueue.h"

#include <utility>

namespace kvKelvoV13_1_0_186 {

void KCReportQueue::Add(KTReport report) {
    const std::lock_guard guard(m_Lock);
    m_Reports.push_back(std::move(report));
}

void KCReportQueue::SendTo(KIRuntimeReporter* reporter) {
    std::unique_lock guard(m_Lock);
    if (std::exchange(m_IsSending, true)) return;
    while (!m_Reports.empty()) {
        const std::vector<KTReport> reports = std::exchange(m_Reports, {});
        guard.unlock();
        for (const KTReport& report : reports) try {
                if (reporter) report(*reporter);
            } catch (...) { // a report that fails is lost, and nothing else
            }
        guard.lock();
    }
    m_IsSending = false;
}

} // namespace kvKelvoV13_1_0_186
