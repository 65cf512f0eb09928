#pragma once
// Compiles a query to SQL. Column expressions come from the registered row sources; every value from a caller is bound.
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
        std::optional<ColumnId> column; // if absent, this condition combines the conditions a and b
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
    std::optional<std::uint32_t> limit;
};

struct QuerySql {
    std::string text;
    std::vector<QueryValue> values;
    std::vector<FieldKind> kinds; // of the result columns
};

// Returns nullopt for an unknown kind or column, a malformed list text, or an unsuitable operator.
std::optional<QuerySql> CompileQuery(const QuerySpec& query);

// Returns the most recently registered row source that has all these kinds, or null.
const RowSource* RowsOf(const std::vector<std::int32_t>& kinds);

struct QueryRows {
    std::vector<QueryColumnData> columns;
    std::int64_t count = 0;
};
// Throws StoreError.
QueryRows RunQuery(const QuerySql& sql);
void BindValues(Statement& statement, const QuerySql& sql);
