// Updates the transactions when two list records are merged.
#include "host/hostbase/clocktime.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"

#include <string>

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

[[maybe_unused]] const bool known = [] {
    OnMerge([](std::int32_t listType, std::uint32_t from, std::uint32_t into) {
        for (const Reference& reference : references) {
            if (reference.listType == listType && !Move(reference.column, from, into)) return false;
        }
        if (listType != nameList) return true;
        RunSql("UPDATE trans SET payee = ? WHERE payee = ?", into, from);
        return UpdateLastCheck(from) && UpdateLastCheck(into);
    });
    return true;
}();
} // namespace
