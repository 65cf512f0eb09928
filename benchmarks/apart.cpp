#include "benchmarks/apart.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/database.h"

#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <optional>

namespace {

// Since the last call.
double MostResidentBytes() {
    std::ifstream status("/proc/self/status");
    double kibibytes = 0;
    for (std::string word; status >> word && !(word == "VmHWM:" && status >> kibibytes);) {
    }
    std::ofstream("/proc/self/clear_refs") << "5";
    return kibibytes * 1024;
}

// None = the run failed and has printed why.
std::optional<Cost> RunInChild(const std::string& company, const Run& run) {
    const std::filesystem::path folder = company + ".run" + std::to_string(getpid());
    int line[2];
    if (pipe(line) != 0) return {};
    Cost cost;
    const pid_t child = fork();
    if (child == 0) {
        try {
            cost = run(company, folder);
            _exit(write(line[1], &cost, sizeof cost) != sizeof cost);
        } catch (const std::exception& error) {
            std::fprintf(stderr, "%s\n", error.what());
            _exit(1);
        }
    }
    close(line[1]);
    const bool done = read(line[0], &cost, sizeof cost) == sizeof cost;
    close(line[0]);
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
    MostResidentBytes();
    const double before = MostResidentBytes();
    const auto start = std::chrono::steady_clock::now();
    const std::clock_t ownStart = std::clock();
    work();
    return {.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(),
            .ownSeconds = static_cast<double>(std::clock() - ownStart) / CLOCKS_PER_SEC,
            .bytes = MostResidentBytes() - before,
            .steps = steps,
            .paychecks = static_cast<double>(paychecks)};
}

void RunApart(benchmark::State& state, const std::string& company, const Run& run) {
    for (auto _ : state) {
        const std::optional<Cost> cost = RunInChild(company, run);
        if (!cost) return state.SkipWithError("the run failed");
        state.SetIterationTime(cost->seconds);
        state.counters["own s"] = cost->ownSeconds;
        state.counters["bytes"] = cost->bytes;
        state.counters["steps"] = cost->steps;
        state.counters["paychecks"] = cost->paychecks;
    }
}
