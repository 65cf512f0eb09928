#pragma once
// Stores and deletes transactions.
#include "host/journalengine/transtag.h"

#include <cstdint>
#include <functional>
#include <span>

#pragma GCC visibility push(default)

// Writes the transaction, new or over the stored one: only the columns that differ, in a host transaction of its
// own that a failure undoes. Gives it and its new lines their numbers. Answers the transaction's number, 0 = nothing
// was written.
std::uint32_t StoreTrans(TransTag& trans);

// Brings into `mine` what others stored since `before` was read. Fields that were set or changed on `mine` stay, and
// so do its new lines.
void MergeTrans(const TransTag& before, TransTag& mine, const TransTag& fresh);

// Deletes header and lines; false when missing or locked by another process.
bool RemoveTrans(std::int32_t exclusive, std::uint32_t trans, std::int32_t option = 0, std::int32_t unused = 0);

// A later folder keeps the employee's last check. Whenever that may have changed, it is told the employee's last
// stored paycheck, by date and then by number; void ones count, drafts do not. Without any it is told the zero date and
// 0. False = could not write.
using LastCheckCall = std::function<bool(std::uint32_t employee, DateType32 date, std::uint32_t trans)>;
void SetLastCheckCall(LastCheckCall call);
// Makes that call, for code that changes paychecks without StoreTrans. Throws StoreError.
bool UpdateLastCheck(std::uint32_t employee);

// A later folder keeps year-to-date records. It is told, inside the host transaction, which employees' payroll items
// have other lines in a year than before. False = could not write.
struct PayYear {
    std::uint32_t employee = 0; // 0 = the company
    std::uint32_t payItem = 0;
    std::int32_t year = 0;
    auto operator<=>(const PayYear&) const = default;
};
using PayYearCall = std::function<bool(std::span<const PayYear> changed)>;
void SetPayYearCall(PayYearCall call);

// While one lives, StoreTrans collects what both calls above must hear, and Finish tells it once for all. For writing
// many transactions inside one host transaction. Without Finish nothing is told: the host transaction is given up.
class BulkStore {
public:
    BulkStore();
    ~BulkStore();
    BulkStore(const BulkStore&) = delete;
    BulkStore& operator=(const BulkStore&) = delete;
    bool Finish();
};

#pragma GCC visibility pop
