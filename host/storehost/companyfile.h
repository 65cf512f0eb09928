#pragma once
// The company file: one SQLite database, readable by its owner only, with its lock file beside it. One is open at
// a time in a process; everything that reads or writes company data works on that one.
#include "host/storehost/error.h"

#include <cstdint>
#include <functional>
#include <string>

#pragma GCC visibility push(default)

class CompanyFile {
public:
    static constexpr std::int32_t dataVersion = 1000;
    static constexpr std::int32_t majorVersion = 34;

    // Creates and opens a file; ":memory:" keeps it in memory. Throws StoreError, also if the file already exists.
    // Create and Open first close a file that is still open.
    static CompanyFile& Create(const std::string& path, const std::string& user = "Admin");
    // Throws StoreError with a message for the user if the file is missing, foreign, damaged, from a newer version or
    // not accessible.
    static CompanyFile& Open(const std::string& path, const std::string& user = "Admin");
    static void Close();
    static CompanyFile* Active(); // null while none is open

    const std::string& Path() const; // as opened; ":memory:" for a file in memory
    const std::string& User() const;
    const std::string& Guid() const;    // assigned when the file is created
    std::int32_t StoredVersion() const; // the data version found on opening

    // Named properties of the file, such as the realm ID. A missing property reads as "".
    std::string GetProperty(const std::string& name) const;
    void SetProperty(const std::string& name, const std::string& value);

    // Nested host transactions. The outermost Begin waits for the file's write lock; Begin returns false on failure.
    // The outermost End commits. End returns false if no transaction is open, or if the commit fails, in which case it
    // rolls back. Abort rolls back to the matching Begin.
    bool Begin();
    bool End();
    void Abort();
    std::int32_t Depth() const;

    // Returns the ID of any company file without making it the open one; "" if the path is not a company file.
    static std::string GuidOf(const std::string& path);

    // For operations that return a failure value in place of throwing: logs the message and keeps it for LastError.
    static void Report(const StoreError& error);
    static const std::string& LastError(); // "" when nothing has failed since the file was opened

    // Runs SQLite's integrity check. Returns "" if the file is intact, otherwise the first finding.
    std::string CheckIntegrity();

    // Registers a callback that receives the old data version before a file is upgraded. The program registers the
    // library's conversions here.
    static void OnOldVersion(std::function<void(std::int32_t version)> convert);
    // Registers a callback that adds initial data to each new file, inside its first transaction.
    static void OnCreate(std::function<void()> fill);
    // Registers a callback that runs after the outermost transaction has ended, committed or not, and after Close.
    static void OnIdle(std::function<void()> call);

private:
    CompanyFile() = default;
    ~CompanyFile() = default;
};

// Declares a table that is not a RecordTable, by its CREATE statements, each with "IF NOT EXISTS". Define one as a
// static object in the folder that owns the table; every company file then has it.
class PlainTable {
public:
    explicit PlainTable(const char* sql);
};

class Database;

// Returns the database of the open file, or null.
Database* ActiveDatabase();
// Returns the database of the open file; throws if no file is open.
Database& OpenDatabase();

#pragma GCC visibility pop
