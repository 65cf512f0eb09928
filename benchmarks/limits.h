#pragma once
// Performance limits: a benchmark may take at most a given multiple of the time of another benchmark in the same run.
// The limits are checked after the run, which fails if one is exceeded.
#include <cstdint>
#include <string>

struct Limit {
    std::string what;     // description for the report
    std::string measured; // name of a benchmark
    std::string against;  // name of the baseline benchmark
    double times = 1;
    std::string counter;        // the counter to compare; if empty, the times are compared
    std::string againstCounter; // the baseline's counter, if it is another one
};

// Called from static initializers, before main.
bool AddLimit(const Limit& limit);

// Returns the current resident memory of the process.
std::int64_t ResidentBytes();
