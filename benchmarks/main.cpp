#include "benchmarks/limits.h"

#include <benchmark/benchmark.h>

#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <fstream>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

namespace {

std::vector<Limit>& Limits() {
    static std::vector<Limit> limits;
    return limits;
}

using Figures = std::map<std::pair<std::string, std::string>, double>; // by benchmark and counter, "" for its time

// Shows the runs as usual and remembers the best figures of each benchmark.
class Reporter : public benchmark::ConsoleReporter {
public:
    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            if (run.run_type == Run::RT_Aggregate) continue; // mean and deviation of several runs
            if (run.error_occurred) {
                failed = true;
                continue;
            }
            const auto keep = [&](const std::string& counter, double value) {
                double& kept = best.try_emplace({run.run_name.function_name, counter}, value).first->second;
                kept = std::min(kept, value);
            };
            keep("", run.real_accumulated_time / static_cast<double>(run.iterations));
            for (const auto& [counter, value] : run.counters) keep(counter, value);
        }
        ConsoleReporter::ReportRuns(runs);
    }
    Figures best;
    bool failed = false;
};

bool CheckLimits(const Figures& best) {
    bool kept = true;
    for (const Limit& limit : Limits()) {
        const auto measured = best.find({limit.measured, limit.counter});
        const auto against = best.find({limit.against, limit.counter});
        if (measured == best.end() || against == best.end()) continue; // excluded by the filter
        const double ratio = measured->second / against->second;
        std::printf("%-6s %5.2f times (at most %g)  %s\n", ratio <= limit.times ? "kept" : "BROKEN", ratio, limit.times,
                    limit.what.c_str());
        kept = kept && ratio <= limit.times;
    }
    return kept;
}

// Returns a case-insensitive pattern for the name, so that "send" matches SendHalf.
std::string CaseInsensitivePattern(std::string_view name) {
    std::string pattern;
    for (const unsigned char character : name) {
        if (std::isalpha(character))
            pattern +=
                {'[', static_cast<char>(std::tolower(character)), static_cast<char>(std::toupper(character)), ']'};
        else pattern += static_cast<char>(character);
    }
    return pattern;
}

} // namespace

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
    if (count > 1) arguments.push_back((filter = "--benchmark_filter=" + CaseInsensitivePattern(values[1])).data());
    int used = static_cast<int>(arguments.size());
    benchmark::Initialize(&used, arguments.data());
    Reporter reporter;
    if (benchmark::RunSpecifiedBenchmarks(&reporter) == 0) {
        std::fprintf(stderr, "There is no benchmark with \"%s\" in its name.\n", count > 1 ? values[1] : "");
        return 2;
    }
    std::printf("\n");
    return CheckLimits(reporter.best) && !reporter.failed ? 0 : 1;
}
