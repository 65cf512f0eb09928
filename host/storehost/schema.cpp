// The tables of a company file, generated from the field tables. An older file gets what it lacks on opening.
#include "host/storehost/schema.h"

#include "host/storehost/database.h"
#include "host/storehost/recordtable.h"
#include "host/storehost/rowcolumns.h"

#include <algorithm>
#include <cctype>
#include <set>

namespace {
std::vector<const char*>& PlainTables() {
    static auto& tables = *new std::vector<const char*>;
    return tables;
}

std::vector<std::function<void()>>& CompletionCalls() {
    static auto& calls = *new std::vector<std::function<void()>>;
    return calls;
}

// Incremented whenever a table is registered or removed.
std::uint64_t tablesKnown = 0;

// Only optional fields can be NULL, because SQL comparisons do not match NULL.
std::string ColumnSql(const Field& field) {
    const std::string name = '"' + std::string(field.name) + '"';
    const char* rule = field.nullWhenZero ? "" : " NOT NULL DEFAULT 0";
    switch (field.kind) {
    case FieldKind::Text: return name + (field.nullWhenZero ? " TEXT" : " TEXT NOT NULL DEFAULT ''");
    case FieldKind::Time: return name + " INTEGER";
    case FieldKind::Bytes:
    case FieldKind::List: return name + " BLOB";
    default: return name + " INTEGER" + rule;
    }
}

std::string StateColumnSql(const Field& field) {
    return '"' + std::string(field.name) + "_state\" INTEGER NOT NULL DEFAULT " + std::to_string(BalType::NotEntered);
}

struct ColumnDefinition {
    std::string name;
    std::string sql;
};

std::vector<ColumnDefinition> ColumnsOf(const TableCore& table) {
    std::vector<ColumnDefinition> columns;
    for (const Field& field : table.Fields()) {
        columns.push_back({field.name, ColumnSql(field)});
        if (field.kind == FieldKind::Money) {
            columns.push_back({std::string(field.name) + "_state", StateColumnSql(field)});
        }
    }
    return columns;
}

std::string TableSql(const TableCore& table) {
    std::string sql =
        "CREATE TABLE IF NOT EXISTS \"" + std::string(table.Name()) + "\"(rec INTEGER PRIMARY KEY AUTOINCREMENT";
    for (const ColumnDefinition& column : ColumnsOf(table)) sql += ", " + column.sql;
    return sql + ");";
}

// An index is given as its columns. A WHERE clause after them limits it to some rows.
std::string IndexSql(const TableCore& table) {
    std::string sql;
    for (const char* columns : table.Indexes()) {
        std::string name = std::string(table.Name()) + "_by_";
        for (const char* c = columns; *c; ++c) {
            if (std::isalnum(static_cast<unsigned char>(*c)) || *c == '_') name += *c;
            else if (name.back() != '_') name += '_';
        }
        std::string definition = std::string("(") + columns;
        definition.insert(std::min(definition.find(" WHERE "), definition.size()), ")");
        sql += "CREATE INDEX IF NOT EXISTS \"" + name + "\" ON \"" + table.Name() + '"' + definition + ';';
    }
    return sql;
}

// The existing rows get the value that the field has in a new record.
void FillWithDefault(Database& database, const TableCore& table, const Field& field) {
    const std::string name = field.name;
    std::string sql = "UPDATE \"" + std::string(table.Name()) + "\" SET \"" + name + "\" = ?";
    if (field.kind == FieldKind::Money) sql += ", \"" + name + "_state\" = ?";
    const std::shared_ptr<void> defaults = table.NewRecord();
    Call call(database, sql);
    BindMember(call.Handle(), 1, field, defaults.get());
    call.Step();
}

void AddColumns(Database& database, const TableCore& table) {
    std::set<std::string> present;
    const std::string list = "SELECT name FROM pragma_table_info('" + std::string(table.Name()) + "')";
    const int result = sqlite3_exec(
        database.handle, list.c_str(),
        [](void* names, int, char** values, char**) {
            static_cast<std::set<std::string>*>(names)->insert(values[0]);
            return 0;
        },
        &present, nullptr);
    if (result != SQLITE_OK) throw ErrorOf(database.handle, result);
    for (const ColumnDefinition& column : ColumnsOf(table)) {
        if (present.contains(column.name)) continue;
        database.Run(("ALTER TABLE \"" + std::string(table.Name()) + "\" ADD COLUMN " + column.sql).c_str());
    }
    for (const Field& field : table.Fields()) {
        if (!present.contains(field.name)) FillWithDefault(database, table, field);
    }
}

const char* const propertySql =
    "CREATE TABLE IF NOT EXISTS property(name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;";

std::string WholeSchema() {
    std::string sql = propertySql;
    for (const char* table : PlainTables()) (sql += table) += ';';
    for (const TableCore* table : TableCore::All()) sql += TableSql(*table);
    for (const TableCore* table : TableCore::All()) sql += IndexSql(*table);
    return sql;
}
} // namespace

PlainTable::PlainTable(const char* sql) {
    PlainTables().push_back(sql);
    SchemaChanged();
}

void SchemaChanged() { ++tablesKnown; }

void CompleteTable(Database& database, const TableCore& table) {
    database.Run(TableSql(table).c_str());
    AddColumns(database, table);
    database.Run(IndexSql(table).c_str());
}

void CreateSchema(Database& database) { database.Run(WholeSchema().c_str()); }

void CopySchema(Database& database) {
    static std::unique_ptr<Database> model;
    static std::uint64_t modelOf = 0;
    if (!model || modelOf != tablesKnown) {
        model = std::make_unique<Database>(":memory:", ":memory:", "");
        CreateSchema(*model);
        modelOf = tablesKnown;
    }
    sqlite3_backup* copy = sqlite3_backup_init(database.handle, "main", model->handle, "main");
    sqlite3_backup_step(copy, -1);
    const int result = sqlite3_backup_finish(copy);
    if (result != SQLITE_OK) throw ErrorOf(database.handle, result);
}

void CompleteSchema(Database& database) {
    database.Run(propertySql);
    for (const char* table : PlainTables()) database.Run(table);
    for (const TableCore* table : TableCore::All()) CompleteTable(database, *table);
    for (const auto& fill : CompletionCalls()) fill();
}

void OnSchemaCompleted(std::function<void()> fill) { CompletionCalls().push_back(std::move(fill)); }

// A 64-bit FNV-1a hash is enough to distinguish the schemas of program versions. It does not depend on the order in
// which the tables were registered.
std::string SchemaMark() {
    constexpr std::uint64_t fnvOffsetBasis = 0xcbf29ce484222325u, fnvPrime = 0x100000001b3u;
    static std::uint64_t hash = 0, hashOf = 0;
    if (hashOf != tablesKnown) {
        std::set<std::string> parts(PlainTables().begin(), PlainTables().end());
        for (const TableCore* table : TableCore::All()) parts.insert(TableSql(*table) + IndexSql(*table));
        hash = fnvOffsetBasis;
        for (const std::string& part : parts) {
            for (const char c : part) hash = (hash ^ static_cast<unsigned char>(c)) * fnvPrime;
        }
        hashOf = tablesKnown;
    }
    return std::to_string(hash);
}
