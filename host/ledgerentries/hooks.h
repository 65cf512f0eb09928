#pragma once
// Callbacks through which list records get values from higher-level modules. Each module sets its callbacks during
// static initialization. If a callback is not set, the result is that of an empty company.
#include "host/corekit/baltype.h"
#include "host/hostbase/enums.h"

#include <cstdint>

class CPayItem;

#pragma GCC visibility push(default)

struct LedgerHooks {
    BalType (*endingBalance)(std::int32_t account) = nullptr; // the sum of the account's lines
    std::int16_t (*newPayItemId)() = nullptr;                 // a new local ID, or 0 if none is available
    std::int16_t (*taxLaw)(const CPayItem& tax) = nullptr;    // by type, state or locality, and payer
    bool (*isSelfAdjusting)(std::int32_t law) = nullptr;
    bool (*isQuarterlySelfAdjusting)(std::int32_t law) = nullptr;
    VxEnumerations::StateType (*localityState)(std::int16_t locality) = nullptr;
};
LedgerHooks& GetLedgerHooks();

#pragma GCC visibility pop
