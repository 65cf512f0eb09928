#pragma once
#include <cstdint>

// What happened to a paycheck.
enum PAYCHECK_EVENT_TYPE : std::int32_t {
    PaycheckCreated = 2,
    PaycheckChanged = 3,
    PaycheckVoided = 4,
    PaycheckDeleted = 5,
};
