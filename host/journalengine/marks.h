#pragma once
// Reads and sets the payroll service's marks on thousands of transactions, without loading whole headers or any line.
// Consecutive transaction numbers share one SQL statement.
#include "host/journalengine/records.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#pragma GCC visibility push(default)

// The marks of a transaction, and the other fields of its header that a send decides by.
struct TransMarks {
    std::uint32_t trans = 0; // 0 if the transaction is missing
    TViewType view = TVIEW_NONE;
    DateType32 payrollDate;
    std::uint32_t payee = 0;
    std::uint32_t payrollServiceID = 0;
    std::uint8_t payrollEverSent = 0;
};

// Returns one entry for each of the transactions, in their order, or nothing if a read fails.
std::optional<std::vector<TransMarks>> ReadTransMarks(std::span<const std::uint32_t> transactions);

// Stores the marks and a new modification time. The caller holds the locks and has begun a host transaction. Stops
// when a transaction is missing or cannot be written. Returns how many at the start of the list are surely stored.
std::size_t StoreTransMarks(std::span<const std::uint32_t> transactions, std::uint8_t payrollEverSent,
                            std::optional<OnlineStateType> onlineState = std::nullopt);

#pragma GCC visibility pop
