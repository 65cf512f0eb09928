#pragma once
// Binds the members of a record to statement parameters, and reads a row into a record.
#include "host/storehost/database.h"
#include "host/storehost/recordtable.h"

#include <cstdint>
#include <functional>
#include <string_view>

// Borrows a prepared statement for one call. Values are bound without a copy, since the record outlives the call.
class Call {
public:
    Call(Database& database, std::string_view sql) : m_database(database), m_statement(database.Take(sql)) {}
    ~Call() { m_database.Release(m_statement); }
    Call(const Call&) = delete;
    Call& operator=(const Call&) = delete;

    sqlite3_stmt* Handle() const { return m_statement->handle; }
    bool Step() { return m_database.Step(*m_statement); }
    void Number(int place, std::int64_t value) { sqlite3_bind_int64(Handle(), place, value); }

private:
    Database& m_database;
    PreparedStatement* m_statement;
};

// Binds a field's value starting at parameter `place`, and returns the next free parameter index.
int BindMember(sqlite3_stmt* statement, int place, const Field& field, const void* record);

// Reads the current row, whose first column is the record number. Throws for a value that this program never stored.
void ReadRecord(sqlite3_stmt* statement, const TableCore& table, std::uint32_t number, void* into);

// Runs "SELECT rec, <all columns> FROM ..." with one parameter, and reads each row into the record that `placeOf`
// returns. An ORDER BY must be the order of an index. The columns are passed to an SQL function, because reading a
// function's arguments costs half as much as reading result columns.
void ReadRecords(Database& database, const TableCore& table, std::string_view select, std::int64_t value,
                 const std::function<void*(std::uint32_t)>& placeOf);
// Adds that function to a new connection.
void AddRowFunction(Database& database);
