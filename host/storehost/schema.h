#pragma once
// Creates and completes the tables of a company file.
#include <functional>
#include <string>

class Database;
class TableCore;

#pragma GCC visibility push(default)

// These create tables, columns and indexes: all of them in a new file, those that an older file lacks, or those of one
// table that was registered late.
void CreateSchema(Database& database);
void CopySchema(Database& database); // a faster CreateSchema for the in-memory files of tests
void CompleteSchema(Database& database);
void CompleteTable(Database& database, const TableCore& table);
// Registers a callback that CompleteSchema runs last, to fill a table whose rows are derived from others. It reports a
// failure by throwing StoreError.
void OnSchemaCompleted(std::function<void()> fill);
// Returns a hash of the schema. The file stores it, so that checking the schema on opening costs one look-up.
std::string SchemaMark();
void SchemaChanged(); // called when a table is registered or removed

#pragma GCC visibility pop
