#pragma once
// Benchmarks that run the whole application. Each run has a process of its own, since the application starts once in a
// process, and so that its peak memory is its own.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <functional>
#include <string>

struct Cost {
    double seconds = 0;    // wall-clock time
    double ownSeconds = 0; // processor time, without the service's work and the disk
    double bytes = 0;      // peak memory, above what was in use before
    double steps = 0;      // SQLite virtual machine steps, which do not depend on system load
    double paychecks = 0;
    double floorSeconds = 0; // of a send: processor time for reading and compressing its data without the library
    double textBytes = 0;    // of a send: the size of the request before it is compressed
};

// Runs `work` on the open company and returns its cost.
Cost Measure(std::size_t paychecks, const std::function<void()>& work);

// Calls `run` in a child process for each iteration, with a folder that is removed afterwards. An exception fails the
// benchmark. The counters are "own s", "MB", "steps" and "paychecks"; with a floor also "floor s" and "text MB".
using Run = std::function<Cost(const std::string& company, const std::filesystem::path& folder)>;
void RunApart(benchmark::State& state, const std::string& company, const Run& run);
