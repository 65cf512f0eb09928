#pragma once
// Records and the columns of their rows: binding the members of one, reading the other.
#include "host/storehost/database.h"
#include "host/storehost/recordtable.h"

#include <cstdint>
#include <string_view>

// A statement for the time of one call. Values are bound without a copy, since the record outlives the call.
class Call {
public:
    Call(Database& database, std::string_view sql) : database_(database), statement_(database.Take(sql)) {}
    ~Call() { database_.GiveBack(statement_); }
    Call(const Call&) = delete;
    Call& operator=(const Call&) = delete;

    sqlite3_stmt* Handle() const { return statement_->handle; }
    bool Step() { return database_.Step(*statement_); }
    void Number(int place, std::int64_t value) { sqlite3_bind_int64(Handle(), place, value); }

private:
    Database& database_;
    PreparedStatement* statement_;
};

// Binds a field's value from `place` on and answers the next free place.
int BindMember(sqlite3_stmt* statement, int place, const Field& field, const void* record);

// Reads the current row, whose first column is the record number. Throws for a value that this program never stored.
void ReadRecord(sqlite3_stmt* statement, const TableCore& table, std::uint32_t number, void* into);
