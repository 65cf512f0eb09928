// How these records' references to each other follow a merge.
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"

#include <algorithm>

namespace {
struct Reference {
    std::int32_t listType;
    const char* move;
};
constexpr Reference references[] = {
    {accountList, "UPDATE pay_item SET expense_account = ? WHERE expense_account = ?"},
    {accountList, "UPDATE pay_item SET liability_account = ? WHERE liability_account = ?"},
    {nameList, "UPDATE pay_item SET tax_authority = ? WHERE tax_authority = ?"},
    {nameList, "UPDATE sales_rep SET associated_name = ? WHERE associated_name = ?"},
};

// Who affected the old tax affects the one that is kept, once.
bool MoveTax(std::uint32_t from, std::uint32_t into) {
    PayItemRecord before;
    for (std::uint32_t item = 0; (item = PayItemRecord::Table().LoadNext(item, before)) != 0;) {
        PayItemRecord now = before;
        if (std::erase_if(now.affectedTaxes, [&](const AffectedTax& tax) { return tax.item == from; }) == 0) continue;
        if (std::ranges::find(now.affectedTaxes, into, &AffectedTax::item) == now.affectedTaxes.end()) {
            now.affectedTaxes.push_back({into});
        }
        if (!PayItemRecord::Table().Update(item, before, now)) return false;
    }
    return true;
}

[[maybe_unused]] const bool known = [] {
    OnMerge([](std::int32_t listType, std::uint32_t from, std::uint32_t into) {
        for (const Reference& reference : references) {
            if (reference.listType == listType) RunSql(reference.move, into, from);
        }
        return listType != payItemList || MoveTax(from, into);
    });
    return true;
}();
} // namespace
