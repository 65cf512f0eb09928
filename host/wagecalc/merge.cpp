// Updates the employees when two payroll items, classes or workers-comp codes are merged.
#include "host/hostbase/locks.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/windows/clock.h"

#include <algorithm>

namespace {
// An employee who has both items keeps the entry of the one that stays.
template <class Item>
void MoveItem(std::vector<Item>& items, std::uint32_t from, std::uint32_t into) {
    if (std::ranges::find(items, into, &Item::payItem) != items.end()) {
        std::erase_if(items, [&](const Item& item) { return item.payItem == from; });
    }
    for (Item& item : items) {
        if (item.payItem == from) item.payItem = into;
    }
}

void Move(EmployeeRecord& employee, std::int32_t listType, std::uint32_t from, std::uint32_t into) {
    if (listType == payItemList) {
        MoveItem(employee.earnings, from, into);
        MoveItem(employee.customItems, from, into);
        MoveItem(employee.localItems, from, into);
    }
    if (listType == classList && employee.Class == from) employee.Class = into;
    if (listType == workersCompList && employee.WorkersCompCode == from) employee.WorkersCompCode = into;
}

[[maybe_unused]] const bool known = [] {
    OnMerge([](std::int32_t listType, std::uint32_t from, std::uint32_t into) {
        if (listType != payItemList && listType != classList && listType != workersCompList) return true;
        const auto& employees = EmployeeRecord::Table();
        EmployeeRecord before;
        for (std::uint32_t record = 0; (record = employees.LoadNext(record, before)) != 0;) {
            EmployeeRecord now = before;
            Move(now, listType, from, into);
            if (employees.Equal(before, now)) continue;
            if (!TakeElementLock(nameList, record, nullptr) || !employees.Update(record, before, now)) return false;
            RunSql("UPDATE name SET modified = max(modified + 1, ?) WHERE rec = ?", Clock::Seconds(), record);
        }
        return true;
    });
    return true;
}();
} // namespace
