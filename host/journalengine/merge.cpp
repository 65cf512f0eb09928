// Updates the transactions when two list records are merged.
#include "host/hostbase/clocktime.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"

#include <set>
#include <string>
#include <vector>

namespace {
struct Reference {
    std::int32_t listType;
    const char* column; // of the lines
};
constexpr Reference references[] = {
    {nameList, "name"},       {nameList, "employee"},  {nameList, "customerJob"}, {accountList, "account"},
    {payItemList, "payItem"}, {classList, "payClass"}, {itemList, "serviceItem"}, {workersCompList, "workersCompCode"},
};

// Returns false if another user has locked one of the transactions. The locks are held until the merge's host
// transaction ends.
bool LockTransactions(const std::string& column, std::uint32_t record) {
    Statement transactions("SELECT DISTINCT trans FROM line WHERE " + column + " = ? ORDER BY trans");
    for (transactions.Bind(1, record); transactions.Step();) {
        if (!TakeTransLock(static_cast<std::uint32_t>(transactions.Int(0)), nullptr)) return false;
    }
    return true;
}

// Also advances the modification times, so that copies of these transactions in memory are recognised as stale.
bool Move(const std::string& column, std::uint32_t from, std::uint32_t into) {
    if (!LockTransactions(column, from)) return false;
    RunSql(
        "UPDATE trans SET modTime = max(modTime + 1, ?) WHERE rec IN (SELECT trans FROM line WHERE " + column + " = ?)",
        GetVXSystemTime(), from);
    RunSql("UPDATE line SET " + column + " = ? WHERE " + column + " = ?", into, from);
    return true;
}

// Returns the year-to-date records that the merge empties and those that receive their amounts.
std::vector<PayYear> PayYearsOf(std::int32_t listType, std::uint32_t from, std::uint32_t into) {
    if (listType != nameList && listType != payItemList) return {};
    Statement lines("SELECT DISTINCT l.employee, l.payItem, t.payrollDate FROM line l JOIN trans t ON t.rec = l.trans "
                    "WHERE l.payItem IS NOT NULL AND " +
                    std::string(listType == nameList ? "l.employee = ?" : "l.payItem = ?"));
    const auto number = [&lines](int column) { return static_cast<std::uint32_t>(lines.Int(column)); };
    std::set<PayYear> years;
    for (lines.Bind(1, from); lines.Step();) {
        PayYear year{number(0), number(1), DateType32::FromRaw(number(2)).GetYear()};
        years.insert(year);
        (listType == nameList ? year.employee : year.payItem) = into;
        years.insert(year);
    }
    return {years.begin(), years.end()};
}

[[maybe_unused]] const bool known = [] {
    OnMerge([](std::int32_t listType, std::uint32_t from, std::uint32_t into) {
        const std::vector<PayYear> years = PayYearsOf(listType, from, into);
        for (const Reference& reference : references) {
            if (reference.listType == listType && !Move(reference.column, from, into)) return false;
        }
        if (!UpdatePayYears(years)) return false;
        if (listType != nameList) return true;
        RunSql("UPDATE trans SET payee = ? WHERE payee = ?", into, from);
        return UpdateLastCheck(from) && UpdateLastCheck(into);
    });
    return true;
}();
} // namespace
