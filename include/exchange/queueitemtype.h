#pragma once
// The kind of a request in the payroll queue.
#include <cstdint>

enum PayrollServiceQueueItemType : std::int32_t {
    EnrollQueueItem = 0,
    UpdateQueueItem = 1,
    DataQueueItem = 2,
    SignOnQueueItem = 4,
    UsageDataQueueItem = 5,
};
