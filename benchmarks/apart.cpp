#include "benchmarks/apart.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/database.h"

#include <malloc.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <optional>

namespace {

// Returns the peak resident memory since the previous call.
double PeakResidentBytes() {
    std::ifstream status("/proc/self/status");
    double kibibytes = 0;
    for (std::string token; status >> token && !(token == "VmHWM:" && status >> kibibytes);) {
    }
    constexpr const char* resetPeakMemory = "5";
    std::ofstream("/proc/self/clear_refs") << resetPeakMemory;
    return kibibytes * 1024;
}

// Leaves out the system's time: the first use of a virtual machine's memory can take longer than all the rest.
double OwnSeconds() {
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    constexpr double microsecond = 1e-6;
    return static_cast<double>(used.ru_utime.tv_sec) + static_cast<double>(used.ru_utime.tv_usec) * microsecond;
}

// Returns nothing if the run failed; the child process prints the reason.
std::optional<Cost> RunInChild(const std::string& company, const Run& run) {
    const std::filesystem::path folder = company + ".run" + std::to_string(getpid());
    int pipeEnds[2];
    if (pipe(pipeEnds) != 0) return {};
    Cost cost;
    const pid_t child = fork();
    if (child == 0) {
        try {
            cost = run(company, folder);
            _exit(write(pipeEnds[1], &cost, sizeof cost) != sizeof cost);
        } catch (const std::exception& error) {
            std::fprintf(stderr, "%s\n", error.what());
            _exit(1);
        }
    }
    close(pipeEnds[1]);
    const bool done = read(pipeEnds[0], &cost, sizeof cost) == sizeof cost;
    close(pipeEnds[0]);
    if (child > 0) waitpid(child, nullptr, 0);
    std::filesystem::remove_all(folder);
    return done ? std::optional(cost) : std::nullopt;
}

} // namespace

Cost Measure(std::size_t paychecks, const std::function<void()>& work) {
    constexpr int stepsPerCall = 1000;
    static double steps;
    steps = 0;
    const auto count = [](void*) {
        steps += stepsPerCall;
        return 0;
    };
    sqlite3_progress_handler(OpenDatabase().handle, stepsPerCall, count, nullptr);
    malloc_trim(0);
    PeakResidentBytes();
    const double before = PeakResidentBytes();
    const auto start = std::chrono::steady_clock::now();
    const double ownStart = OwnSeconds();
    work();
    return {.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(),
            .ownSeconds = OwnSeconds() - ownStart,
            .bytes = PeakResidentBytes() - before,
            .steps = steps,
            .paychecks = static_cast<double>(paychecks)};
}

void RunApart(benchmark::State& state, const std::string& company, const Run& run) {
    constexpr double megabyte = 1e6;
    for (auto _ : state) {
        const std::optional<Cost> cost = RunInChild(company, run);
        if (!cost) return state.SkipWithError("the run failed");
        state.SetIterationTime(cost->seconds);
        state.counters["own s"] = cost->ownSeconds;
        state.counters["MB"] = cost->bytes / megabyte;
        state.counters["steps"] = cost->steps;
        state.counters["paychecks"] = cost->paychecks;
        if (cost->floorSeconds == 0) continue;
        state.counters["floor s"] = cost->floorSeconds;
        state.counters["text MB"] = cost->textBytes / megabyte;
    }
}
