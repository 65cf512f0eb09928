#pragma once
#include "host/hostbase/query.h"

#include <cstdint>
#include <initializer_list>

namespace DQE {

// Returns a query that selects these columns from the rows of these kinds. `flag` is passed to DQEWrapper.
inline DQEWrapper Select(std::initializer_list<std::int32_t> kinds, std::initializer_list<ColumnId> columns,
                         bool flag = false) {
    DQEWrapper query(flag);
    for (const std::int32_t kind : kinds) query.SetTrans(kind);
    for (const ColumnId column : columns) query.SetSelect(column);
    return query;
}

} // namespace DQE
