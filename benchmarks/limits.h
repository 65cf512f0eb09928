#pragma once
// Promises about speed: one benchmark may take at most so many times as long as another one of the same run. They are
// checked after the run, and a broken one fails it.
#include <cstdint>
#include <string>

struct Limit {
    std::string what;     // said to the reader
    std::string measured; // name of a benchmark
    std::string against;  // name of another one
    double times = 1;
    std::string counter; // of both benchmarks; without one their time counts
};

// Both are called by static objects, before main.
bool AddLimit(const Limit& limit);

// Bytes of the process that are in memory now.
std::int64_t ResidentBytes();
