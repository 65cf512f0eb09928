#pragma once
// Fails each read of an operation in turn.
#include "host/storehost/failedreads.h"
#include "host/storehost/refuse.h"

#include <gtest/gtest.h>

// `run` returns whether the operation succeeded, which it must do only when no read has failed. The last run is that
// good one. `table` limits the refused reads to one table.
template <class Run>
void ExpectEachFailedReadToFail(const char* table, Run run) {
    std::int32_t skip = 0;
    for (;; ++skip) {
        Refuse(StoreOperation::Read, {.table = table}, 1, 3, skip);
        const ReadWatch reads;
        const bool good = run();
        ClearRefusals();
        ASSERT_EQ(good, !reads.Failed()) << "read " << skip << " of " << table;
        if (good) break;
    }
    EXPECT_GT(skip, 0) << "nothing was read of " << table;
}
