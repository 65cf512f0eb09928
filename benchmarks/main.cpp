#include "benchmarks/limits.h"
#include "host/corekit/format.h"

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

// Returns the time with three digits, in a unit that suits it.
std::string Duration(double seconds) {
    constexpr const char* units[] = {"s", "ms", "us", "ns"};
    std::size_t unit = 0;
    for (; seconds < 1 && unit + 1 < std::size(units); ++unit) seconds *= 1000;
    return Util::FormatText("%.3g %s", seconds, units[unit]);
}

// Returns a small number with three digits, and a large one without decimals.
std::string Figure(double number) {
    constexpr double large = 100;
    return number < large ? Util::FormatText("%.3g", number) : Util::FormatText("%.0f", number);
}

// Returns why a run failed, or "". Google Benchmark 1.8 has renamed these members.
template <class Run>
std::string FailureOf(const Run& run) {
    if constexpr (requires { run.error_occurred; }) return run.error_occurred ? run.error_message : "";
    else return run.skipped ? run.skip_message : "";
}

// Prints one line for each benchmark with the best figures of its repetitions, and remembers them.
class Reporter : public benchmark::BenchmarkReporter {
public:
    bool ReportContext(const Context&) override { return true; }

    // Is called with all repetitions of a benchmark, and again with their mean and deviation.
    void ReportRuns(const std::vector<Run>& runs) override {
        if (runs.empty() || runs.front().run_type == Run::RT_Aggregate) return;
        const std::string& name = runs.front().run_name.function_name;
        std::string failure;
        for (const Run& run : runs)
            if (failure.empty()) failure = FailureOf(run);
        failed = failed || !failure.empty();
        const std::string result = failure.empty() ? KeepBest(name, runs) : "FAILED: " + failure;
        std::printf("%-26s %s\n", name.c_str(), result.c_str());
        std::fflush(stdout);
    }

    Figures best;
    bool failed = false;

private:
    // Returns the figures as text.
    std::string KeepBest(const std::string& name, const std::vector<Run>& runs) {
        const auto keep = [&](const std::string& counter, double value) {
            double& kept = best.try_emplace({name, counter}, value).first->second;
            kept = std::min(kept, value);
        };
        for (const Run& run : runs) {
            keep("", run.real_accumulated_time / static_cast<double>(run.iterations));
            for (const auto& [counter, value] : run.counters) keep(counter, value);
        }
        std::string text = Duration(best.at({name, ""}));
        for (const auto& [counter, value] : runs.front().counters)
            text += ", " + counter + " " + Figure(best.at({name, counter}));
        return text;
    }
};

bool CheckLimits(const Figures& best) {
    bool kept = true;
    for (const Limit& limit : Limits()) {
        const auto measured = best.find({limit.measured, limit.counter});
        const auto against =
            best.find({limit.against, limit.againstCounter.empty() ? limit.counter : limit.againstCounter});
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

// Benchmarks that run apart are forked from this process. They come first, because the others leave it with a large
// heap of scattered pages, which every child would have to copy.
std::size_t RunAll(Reporter& reporter) {
    const std::string apart = "^(Checkup|Download|History|Pay|Send)";
    return benchmark::RunSpecifiedBenchmarks(&reporter, apart) +
           benchmark::RunSpecifiedBenchmarks(&reporter, '-' + apart);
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
    if ((filter.empty() ? RunAll(reporter) : benchmark::RunSpecifiedBenchmarks(&reporter)) == 0) {
        std::fprintf(stderr, "There is no benchmark with \"%s\" in its name.\n", count > 1 ? values[1] : "");
        return 2;
    }
    std::printf("\n");
    return CheckLimits(reporter.best) && !reporter.failed ? 0 : 1;
}
