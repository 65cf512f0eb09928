#pragma once
// Tells whether any access to the company file has failed: a read, a write or a commit. It serves an operation whose
// steps return the same for "nothing to do" and for a failure. ReadWatch (failedreads.h) sees failed reads only.
#include <cstdint>

#pragma GCC visibility push(default)

std::uint64_t StoreFailures(); // in this process

class [[gnu::warn_unused]] FailureWatch {
public:
    bool Failed() const { return StoreFailures() != m_before; } // since this object was created

private:
    std::uint64_t m_before = StoreFailures();
};

#pragma GCC visibility pop

void CountStoreFailure(); // for CompanyFile::Report and IsRefused
