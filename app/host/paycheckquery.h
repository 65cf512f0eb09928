#pragma once
// Queries about the paychecks of the open company. A query that fails throws, so it is never taken for an empty result.
#include "app/host/failures.h"
#include "host/hostbase/select.h"

namespace rows {

// Runs the query; returns whether it has a first row.
inline bool Run(DQEWrapper& query) {
    if (!query.DoQuery().Succeeded()) throw host::ReadFailure("The paychecks");
    return query.First();
}

// Returns whether the query has any row.
inline bool Exist(DQEWrapper& query) {
    query.SetExistsOnly();
    return Run(query);
}

} // namespace rows
