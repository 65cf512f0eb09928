#pragma once
// Creates and completes the tables of a company file.
#include <string>

class Database;
class TableCore;

#pragma GCC visibility push(default)

// The tables, columns and indexes of this program: all of them in a new file, those that an older file lacks, or
// those of one table that became known late.
void CreateSchema(Database& database);
void CopySchema(Database& database); // the same for an empty file in memory, of which tests make thousands
void CompleteSchema(Database& database);
void CompleteTable(Database& database, const TableCore& table);
// Changes whenever they do. A file keeps the mark, so that opening it costs one look-up.
std::string SchemaMark();
void SchemaChanged(); // a table has become known, or is gone

#pragma GCC visibility pop
