#pragma once
// From what was asked of a query to its SQL text. Column expressions come from the registered rows, everything that
// a caller hands in is bound.
#include "host/hostbase/query.h"
#include "host/hostbase/queryresult.h"
#include "host/storehost/rows.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct QuerySpec {
    struct Select {
        ColumnId column;
        std::int32_t aggregation = DQE::NoAggregation;
    };
    struct Condition {
        SelectOp op;
        std::optional<ColumnId> column; // none: joins the conditions a and b
        QueryValue value;
        std::int32_t a = -1, b = -1;
        bool used = false;
        std::shared_ptr<const QuerySpec> among; // with In and NotIn: the rows of another query, instead of a value
    };
    struct Sort {
        ColumnId column;
        bool descending;
    };
    std::vector<std::int32_t> kinds;
    std::vector<Select> selects;
    std::vector<Condition> conditions;
    std::vector<Sort> sorts;
    bool drafts = false;
    bool existsOnly = false;
};

struct QuerySql {
    std::string text;
    std::vector<QueryValue> values;
    std::vector<FieldKind> kinds; // of the result columns
};

// Nothing for an unknown kind or column, a list text that is none, or an operator that doesn't fit.
std::optional<QuerySql> CompileQuery(const QuerySpec& query);

// The rows that have all these kinds, or null. The latest registered ones win.
const RowSource* RowsOf(const std::vector<std::int32_t>& kinds);

struct QueryRows {
    std::vector<QueryColumnData> columns;
    std::int64_t count = 0;
};
// Throws StoreError.
QueryRows RunQuery(const QuerySql& sql);
void BindValues(Statement& statement, const QuerySql& sql);
