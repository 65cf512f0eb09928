#pragma once
// What queries can select: kinds of rows over the record tables. The folder that owns the rows registers them while the
// host layer loads; the query wrapper compiles its statements from here.
#include "host/storehost/recordtable.h"

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

struct QueryColumn {
    std::string sql; // "t.view", or an expression
    FieldKind kind{};
};

struct RowSource {
    std::string from;                            // "line l JOIN trans t ON t.rec = l.trans"
    std::string fromLines;                       // for one employee: SQLite starts with the lines; "" = as `from`
    std::string record;                          // column of the record number, the order of the rows: "l.rec"
    std::map<std::int32_t, std::string> kinds;   // RowKind -> its condition, "" = all rows
    std::map<std::int32_t, QueryColumn> columns; // by column number
    std::string withoutDrafts;                   // condition added unless the query includes drafts, or ""
    std::string changedAt;                       // the transaction's change time, which grows with every write, or ""
    std::string commonCondition;                 // one that several kinds end with, after an " AND ", or ""

    // Adds the columns of a table that have a number, under its alias in `from`.
    void Add(const TableCore& table, const std::string& alias);
    // Adds a column that is no field: the record number, or an expression.
    void Add(ColumnId column, QueryColumn source) { columns[column.Column()] = std::move(source); }
};

void RegisterRows(RowSource source);
const std::vector<RowSource>& AllRows();

#pragma GCC visibility pop
