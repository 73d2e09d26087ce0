#include "Versus.h"

#include <cstdio>
#include <map>
#include <string>
#include <vector>

namespace {

/// Prints the usual report and keeps the fastest run of each benchmark for the table of ratios.
class RatioReporter : public benchmark::ConsoleReporter {
public:
    void ReportRuns(const std::vector<Run>& runs) override {
        ConsoleReporter::ReportRuns(runs);
        for (const Run& run : runs) {
            if (run.run_type != Run::RT_Iteration || run.error_occurred) continue;
            const std::string& name = run.run_name.function_name;
            const auto slash = name.rfind('/');
            double& best = m_Times[name.substr(0, slash)][name.substr(slash + 1)];
            const double time = run.GetAdjustedRealTime();
            if (best == 0 || time < best) best = time;
        }
    }

    void PrintRatios() const {
        for (const auto& [task, times] : m_Times) {
            const auto ours = times.find("ours");
            if (ours == times.end()) continue;
            for (const auto& [who, time] : times)
                if (who != "ours")
                    std::printf("%-44s %-28s needs %6.2f times our time\n", task.c_str(), who.c_str(),
                                time / ours->second);
        }
    }

private:
    std::map<std::string, std::map<std::string, double>> m_Times;
};

} // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
    RatioReporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    reporter.PrintRatios();
}
