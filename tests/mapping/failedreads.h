#pragma once
// Fails each read of an operation in turn.
#include "host/storehost/failedreads.h"
#include "host/storehost/refuse.h"

#include <gtest/gtest.h>

// `run` returns whether the operation succeeded, which it must do only when no read has failed. The last run is the
// successful one. `table` limits the refused reads to one table.
template <class Run>
void ExpectEachFailedReadToFail(const char* table, Run run) {
    std::int32_t skip = 0;
    for (;; ++skip) {
        Refuse(StoreOperation::Read, {.table = table}, 1, lockHeldElsewhere, skip);
        const ReadWatch reads;
        const bool succeeded = run();
        ClearRefusals();
        ASSERT_EQ(succeeded, !reads.Failed()) << "read " << skip << " of " << table;
        if (succeeded) break;
    }
    EXPECT_GT(skip, 0) << "nothing was read from " << table;
}
