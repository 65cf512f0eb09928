#pragma once
// Queries about the paychecks of the open company. A query that fails throws, so it is never taken for an empty result.
#include "app/host/readfailure.h"
#include "host/hostbase/query.h"

#include <cstdint>
#include <initializer_list>

namespace rows {

inline DQEWrapper Select(std::int32_t kind, std::initializer_list<ColumnId> columns) {
    DQEWrapper query;
    query.SetTrans(kind);
    for (const ColumnId column : columns) query.SetSelect(column);
    return query;
}

// Runs the query; returns whether it has a first row.
inline bool Run(DQEWrapper& query) {
    if (!query.DoQuery().Succeeded()) throw host::ReadFailure("The paychecks");
    return query.First();
}

} // namespace rows
