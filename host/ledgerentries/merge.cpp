// Updates the references between list records when two records are merged.
#include "host/hostbase/locks.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"
#include "host/windows/clock.h"

#include <algorithm>
#include <string>

namespace {
struct Reference {
    std::int32_t listType;
    const char* table;
    const char* column;
};
// Each row names a column that holds record numbers of the given list. A list type may have
// several rows, and every one of them is applied.
constexpr Reference references[] = {
    {accountList, "pay_item", "expense_account"},
    {accountList, "pay_item", "liability_account"},
    {nameList, "pay_item", "tax_authority"},
    {nameList, "sales_rep", "associated_name"},
};

// Table and column names can't be bound as SQL parameters, so they are joined into the text from
// the constants above. The modification value always grows, even if the clock is behind: 100 with
// a clock of 90 becomes 101.
void Move(const Reference& reference, std::uint32_t from, std::uint32_t into) {
    const std::string column = reference.column;
    RunSql("UPDATE " + std::string(reference.table) + " SET " + column +
               " = ?, modified = max(modified + 1, ?) WHERE " + column + " = ?",
           into, Clock::Seconds(), from);
}

// Items that affected the old tax now affect the remaining one, without listing it twice.
bool MoveTax(std::uint32_t from, std::uint32_t into) {
    PayItemRecord before;
    for (std::uint32_t item = 0; (item = PayItemRecord::Table().LoadNext(item, before)) != 0;) {
        PayItemRecord now = before;
        if (std::erase_if(now.affectedTaxes, [&](const AffectedTax& tax) { return tax.item == from; }) == 0) continue;
        // Merging 7 into 12 turns 3, 7, 9 into 3, 9, 12, while merging 7 into 9 leaves 3, 9.
        if (std::ranges::find(now.affectedTaxes, into, &AffectedTax::item) == now.affectedTaxes.end()) {
            now.affectedTaxes.push_back({into});
        }
        now.modified = std::max(now.modified + 1, Clock::Seconds());
        // The first item that can't be locked or updated ends the loop. Items already updated are
        // not restored here; the false result reports the failure.
        if (!TakeElementLock(payItemList, item, nullptr) || !PayItemRecord::Table().Update(item, before, now))
            return false;
    }
    return true;
}

[[maybe_unused]] const bool known = [] {
    OnMerge([](std::int32_t listType, std::uint32_t from, std::uint32_t into) {
        for (const Reference& reference : references) {
            if (reference.listType == listType) Move(reference, from, into);
        }
        return listType != payItemList || MoveTax(from, into);
    });
    return true;
}();
} // namespace
