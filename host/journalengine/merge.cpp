// Transactions follow when two list records are merged.
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"

namespace {
struct Reference {
    std::int32_t listType;
    const char* move;
};
constexpr Reference references[] = {
    {nameList, "UPDATE trans SET payee = ? WHERE payee = ?"},
    {nameList, "UPDATE line SET name = ? WHERE name = ?"},
    {nameList, "UPDATE line SET employee = ? WHERE employee = ?"},
    {nameList, "UPDATE line SET customerJob = ? WHERE customerJob = ?"},
    {accountList, "UPDATE line SET account = ? WHERE account = ?"},
    {payItemList, "UPDATE line SET payItem = ? WHERE payItem = ?"},
    {classList, "UPDATE line SET payClass = ? WHERE payClass = ?"},
    {itemList, "UPDATE line SET serviceItem = ? WHERE serviceItem = ?"},
    {workersCompList, "UPDATE line SET workersCompCode = ? WHERE workersCompCode = ?"},
};

[[maybe_unused]] const bool known = [] {
    OnMerge([](std::int32_t listType, std::uint32_t from, std::uint32_t into) {
        for (const Reference& reference : references) {
            if (reference.listType == listType) RunSql(reference.move, into, from);
        }
        return true;
    });
    return true;
}();
} // namespace
