#pragma once
// What these records ask of folders that stand above them. Each of those sets its functions while it loads; a
// question that nobody answers has the answer of an empty company.
#include "host/corekit/baltype.h"
#include "host/hostbase/enums.h"

#include <cstdint>

class CPayItem;

#pragma GCC visibility push(default)

struct LedgerQuestions {
    BalType (*endingBalance)(std::int32_t account) = nullptr; // the sum of the account's lines
    std::int16_t (*newPayItemId)() = nullptr;                 // a fresh local ID; 0 = none to be had
    std::int16_t (*taxLaw)(const CPayItem& tax) = nullptr;    // by type, state or locality, and payer
    bool (*isSelfAdjusting)(std::int32_t law) = nullptr;
    bool (*isQuarterlySelfAdjusting)(std::int32_t law) = nullptr;
    VxEnumerations::StateType (*localityState)(std::int16_t locality) = nullptr;
};
LedgerQuestions& Ask();

#pragma GCC visibility pop
