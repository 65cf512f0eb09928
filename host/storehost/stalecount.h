#pragma once
// For caches of company data.
#include <cstdint>

#pragma GCC visibility push(default)

// Increases with every rollback in this process and when another process has changed the company file. Cached data is
// stale when it has increased.
std::uint64_t StaleCount();

#pragma GCC visibility pop
