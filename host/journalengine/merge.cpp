// Transactions follow when two list records are merged.
#include "host/hostbase/clocktime.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"

#include <string>

namespace {
struct Reference {
    std::int32_t listType;
    const char* column;   // of the lines
};
constexpr Reference references[] = {
    {nameList, "name"},      {nameList, "employee"},  {nameList, "customerJob"},
    {accountList, "account"}, {payItemList, "payItem"}, {classList, "payClass"},
    {itemList, "serviceItem"}, {workersCompList, "workersCompCode"},
};

// Whoever has such a transaction in memory sees by its time that it must be read again.
void Move(const std::string& column, std::uint32_t from, std::uint32_t into) {
    RunSql("UPDATE trans SET modTime = max(modTime + 1, ?) WHERE rec IN (SELECT trans FROM line WHERE " + column +
               " = ?)", GetVXSystemTime(), from);
    RunSql("UPDATE line SET " + column + " = ? WHERE " + column + " = ?", into, from);
}

[[maybe_unused]] const bool known = [] {
    OnMerge([](std::int32_t listType, std::uint32_t from, std::uint32_t into) {
        for (const Reference& reference : references) {
            if (reference.listType == listType) Move(reference.column, from, into);
        }
        if (listType == nameList) RunSql("UPDATE trans SET payee = ? WHERE payee = ?", into, from);
        return true;
    });
    return true;
}();
} // namespace
