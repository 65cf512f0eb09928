#pragma once
// The amounts of stored transactions, for totals over thousands of them. ReadTrans takes several times as long.
#include "host/corekit/baltype.h"

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

struct TransAmounts {
    struct Line {
        std::uint32_t payItem = 0;
        bool hasPayItem = false;
        BalType amount;
    };
    std::uint32_t payee = 0;
    std::string document;
    bool isVoid = false;
    std::uint8_t payrollEverSent = 0;
    std::vector<Line> lines; // the transaction's own line first; of a pair, only the major line
};

// Returns the amounts by transaction number, and needs no lock. A missing transaction is left out. After a failed read
// the result is empty, and a ReadWatch sees the failure.
std::map<std::uint32_t, TransAmounts> ReadTransAmounts(std::span<const std::uint32_t> transactions);

#pragma GCC visibility pop
