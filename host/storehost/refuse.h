#pragma once
// The one switch by which tests have locks, reads, writes and the begin or end of host transactions fail.
#include "host/storehost/locks.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

enum class StoreOperation : std::uint8_t { Lock, Read, Write, Begin, End };

// What a refusal is for; an empty or zero member stands for all.
struct StoreThing {
    std::string table; // record table ("name", "trans" ...), "raw", "preference"
    std::uint32_t record = 0;
    LockKind lock{}; // of a lock, with group and record of LockThing
    std::uint16_t group = 0;
};

// The next `times` operations that match fail; -1 = until cleared. `skip` matching ones succeed before.
void Refuse(StoreOperation operation, const StoreThing& thing = {}, std::int32_t times = 1, std::int32_t status = 3,
            std::int32_t skip = 0);
void ClearRefusals();
// As status: a preference is not refused but throws a standard exception.
inline constexpr std::int32_t refuseByThrowing = -1;

// For the owners of operations: 0 = go on, else the status with which this one is refused.
std::int32_t IsRefused(StoreOperation operation, const StoreThing& thing);
// Whether any refusal waits; spares the question above on the roads that run often.
bool HasRefusals();

#pragma GCC visibility pop
