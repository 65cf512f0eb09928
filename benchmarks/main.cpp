#include "benchmarks/limits.h"

#include <benchmark/benchmark.h>

#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <map>
#include <vector>

namespace {

std::vector<Limit>& Limits() {
    static std::vector<Limit> limits;
    return limits;
}

// Shows the runs as usual and remembers the best time of each benchmark.
class Reporter : public benchmark::ConsoleReporter {
public:
    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            if (run.run_type == Run::RT_Aggregate) continue;   // mean and deviation of several runs
            if (run.error_occurred) {
                failed = true;
                continue;
            }
            const double seconds = run.real_accumulated_time / static_cast<double>(run.iterations);
            const auto [place, added] = times.emplace(run.run_name.function_name, seconds);
            if (!added && seconds < place->second) place->second = seconds;
        }
        ConsoleReporter::ReportRuns(runs);
    }
    std::map<std::string, double> times;
    bool failed = false;
};

bool CheckLimits(const std::map<std::string, double>& times) {
    bool kept = true;
    for (const Limit& limit : Limits()) {
        const auto measured = times.find(limit.measured);
        const auto against = times.find(limit.against);
        if (measured == times.end() || against == times.end()) continue;   // not asked for
        const double ratio = measured->second / against->second;
        std::printf("%-6s %5.2f times (at most %g)  %s\n", ratio <= limit.times ? "kept" : "BROKEN", ratio, limit.times,
                    limit.what.c_str());
        kept = kept && ratio <= limit.times;
    }
    return kept;
}

}

bool AddLimit(const Limit& limit) {
    Limits().push_back(limit);
    return true;
}

std::int64_t ResidentBytes() {
    std::int64_t total = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return resident * sysconf(_SC_PAGESIZE);
}

int main(int count, char** values) {
    std::string filter;
    std::vector<char*> arguments(values, values + 1);
    if (count > 1) arguments.push_back((filter = std::string("--benchmark_filter=") + values[1]).data());
    int used = static_cast<int>(arguments.size());
    benchmark::Initialize(&used, arguments.data());
    Reporter reporter;
    if (benchmark::RunSpecifiedBenchmarks(&reporter) == 0) {
        std::fprintf(stderr, "There is no benchmark with \"%s\" in its name.\n", count > 1 ? values[1] : "");
        return 2;
    }
    std::printf("\n");
    return CheckLimits(reporter.times) && !reporter.failed ? 0 : 1;
}
