#pragma once
// Stores and deletes transactions.
#include "host/journalengine/transtag.h"

#include <cstdint>
#include <functional>
#include <span>

#pragma GCC visibility push(default)

// Inserts the transaction or updates the columns that differ, in its own host transaction that is rolled back on
// failure. Assigns numbers to a new transaction and to new lines. Returns the transaction's number, or 0 if nothing was
// written.
std::uint32_t StoreTrans(TransTag& trans);

// Merges into `mine` the changes that others stored since `before` was read. Fields that were set or changed on `mine`
// are kept, and so are its new lines.
void MergeTrans(const TransTag& before, TransTag& mine, const TransTag& fresh);

// Deletes the header and the lines. Returns false if the transaction is missing or locked by another process.
bool RemoveTrans(std::int32_t exclusive, std::uint32_t trans, std::int32_t option = 0, std::int32_t unused = 0);

// The callback that keeps an employee's last check up to date. Whenever that may have changed, it receives the
// employee's last stored paycheck, by date and then by number; void paychecks count, drafts do not. If there is none,
// it receives the zero date and 0. It returns false if its write fails.
using LastCheckCall = std::function<bool(std::uint32_t employee, DateType32 date, std::uint32_t trans)>;
void SetLastCheckCall(LastCheckCall call);
// Calls that callback, for code that changes paychecks without StoreTrans. Throws StoreError.
bool UpdateLastCheck(std::uint32_t employee);

// Identifies a year-to-date record. PayYearCall keeps these records up to date: inside the host transaction it receives
// those whose lines have changed. It returns false if its write fails.
struct PayYear {
    std::uint32_t employee = 0; // 0 = the company
    std::uint32_t payItem = 0;
    std::int32_t year = 0;
    auto operator<=>(const PayYear&) const = default;
};
using PayYearCall = std::function<bool(std::span<const PayYear> changed)>;
void SetPayYearCall(PayYearCall call);
// Calls that callback, for code that changes lines without StoreTrans. Throws StoreError.
bool UpdatePayYears(std::span<const PayYear> changed);

// For writing many transactions inside one host transaction. While a BulkStore exists, StoreTrans collects the changes
// for the two callbacks above, and Finish reports them once. Without Finish nothing is reported, so the host
// transaction must be rolled back.
class BulkStore {
public:
    BulkStore();
    ~BulkStore();
    BulkStore(const BulkStore&) = delete;
    BulkStore& operator=(const BulkStore&) = delete;
    bool Finish();
};

#pragma GCC visibility pop
