#pragma once
// A length of time worked, in seconds.
#include "host/corekit/baltype.h"

#include <cstdint>

#pragma GCC visibility push(default)

struct TimeType {
    std::int32_t seconds = 0;
    std::uint8_t flag = 1; // 1 with 0 seconds = no value

    constexpr bool HasValue() const { return flag != 1 || seconds != 0; }
    constexpr bool operator==(const TimeType&) const = default;
};

#pragma GCC visibility pop
