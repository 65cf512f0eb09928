#pragma once
// For work that acts on what it reads, where a record that could not be read would look like one that is absent.
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"

// Returns the result of the work, or the empty result (false, null) when any of its reads failed.
template <class Work>
auto UnlessReadFails(Work work) -> decltype(work()) {
    const ReadWatch reads;
    try {
        auto result = work();
        if (!reads.Failed()) return result;
    } catch (const StoreError& error) {
        ReportFailedRead(error);
    }
    return {};
}

// Runs the work in a host transaction, which is stored only if the work returns true and all its reads succeeded.
template <class Work>
bool AllOrNothing(Work work) {
    RollbackOnExit transaction;
    return transaction && UnlessReadFails(work) && transaction.Commit();
}

// For the catch block of a function that reports every failure by its result.
template <class Result>
Result ReportAndReturn(const StoreError& error, Result failure) {
    ReportFailedRead(error);
    return failure;
}
