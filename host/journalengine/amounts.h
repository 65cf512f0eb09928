#pragma once
// The amounts of a stored transaction, for totals over thousands of them. ReadTrans takes several times as long.
#include "host/journalengine/records.h"

#include <cstdint>
#include <optional>
#include <vector>

#pragma GCC visibility push(default)

struct TransAmounts {
    struct Line {
        std::uint32_t payItem = 0;
        bool hasPayItem = false;
        bool minor = false;
        BalType amount;
    };
    TransRecord head;
    std::vector<Line> lines; // the transaction's own line first
};

// Needs no lock. Returns nothing if the transaction is missing or cannot be read; a ReadWatch tells which.
std::optional<TransAmounts> ReadTransAmounts(std::uint32_t trans);

#pragma GCC visibility pop
