#pragma once
// Fault injection: tests can make locks, reads, writes and the begin or end of host transactions fail.
#include "host/storehost/locks.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

enum class StoreOperation : std::uint8_t { Lock, Read, Write, Begin, End };

// Selects the operations that fail. An empty or zero member matches everything.
struct StoreTarget {
    std::string table; // record table ("name", "trans" ...), "raw", "preference"
    std::uint32_t record = 0;
    LockKind lock{}; // for locks; `group` and `record` are those of the LockKey
    std::uint16_t group = 0;
};

// Lets `skip` matching operations succeed, then makes the next `times` fail; with -1 they fail until ClearRefusals.
void Refuse(StoreOperation operation, const StoreTarget& target = {}, std::int32_t times = 1,
            std::int32_t status = lockHeldElsewhere, std::int32_t skip = 0);
void ClearRefusals();
// A status for Refuse that makes a preference access throw a standard exception.
inline constexpr std::int32_t refuseByThrowing = -1;

// Called before an operation. Returns 0 to proceed, or the status with which the operation must fail.
std::int32_t IsRefused(StoreOperation operation, const StoreTarget& target);
// Whether any refusal is pending; saves calling IsRefused on hot paths.
bool HasRefusals();

#pragma GCC visibility pop
