#pragma once
// A failed read is not an absent record. Many host calls return the same for both (a record that is not valid, false,
// 0), so each of them also counts its failure here. An operation that acts on "there is none" watches that count:
//
//     const ReadWatch reads;
//     if (item.StringToItem(name)) return true;
//     return !reads.Failed() && Create(name);
//
// The compiler warns of a watch that is never asked.
#include "host/storehost/error.h"

#include <cstdint>

#pragma GCC visibility push(default)

// For host calls that return a value in place of the error: logs it like CompanyFile::Report, and counts it.
void ReportFailedRead(const StoreError& error);
void ReportFailedRead();     // for a record that is stored but cannot be used
std::uint64_t FailedReads(); // in this process

class [[gnu::warn_unused]] ReadWatch {
public:
    bool Failed() const { return FailedReads() != m_before; } // since this object was created

private:
    std::uint64_t m_before = FailedReads();
};

#pragma GCC visibility pop
