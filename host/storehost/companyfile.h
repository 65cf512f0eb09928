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

    // Makes a new file and opens it; ":memory:" keeps it in memory. Throws StoreError, also when there is one. Here
    // and in Open a file that is still open is closed first.
    static CompanyFile& Create(const std::string& path, const std::string& user = "Admin");
    // Throws StoreError with a sentence for the user: missing, foreign, damaged, made by a newer version, no rights.
    static CompanyFile& Open(const std::string& path, const std::string& user = "Admin");
    static void Close();
    static CompanyFile* Active(); // null while none is open

    const std::string& Path() const; // as opened; ":memory:" for a file in memory
    const std::string& User() const;
    const std::string& Guid() const;    // the file's own, made with it
    std::int32_t StoredVersion() const; // the data version found on opening

    // Named single values of the file itself (realm ID and the like); "" when absent.
    std::string GetProperty(const std::string& name) const;
    void SetProperty(const std::string& name, const std::string& value);

    // Nested host transactions. Begin takes the file's write lock with the outermost one and waits a short time for
    // it; false = refused. End of the outermost commits; false when none is open or the file refused the commit, and
    // then everything since the outermost begin is undone. Abort takes back everything since its own begin.
    bool Begin();
    bool End();
    void Abort();
    std::int32_t Depth() const;

    // The ID of any company file, without opening it; "" when it is none.
    static std::string GuidOf(const std::string& path);

    // For operations that answer a failure with a value: the sentence goes to the log and stays here as the last one.
    static void Report(const StoreError& error);
    static const std::string& LastError(); // "" when nothing has failed since the file was opened

    // SQLite's own check of the whole file: "" when sound, else the first finding.
    std::string CheckIntegrity();

    // Called before a file of an older data version is brought up to date, with that version. The program hands in
    // what the library wants to convert.
    static void OnOldVersion(std::function<void(std::int32_t version)> convert);
    // Called right after a new file was made, in its first transaction: folders add what every company has.
    static void OnCreate(std::function<void()> fill);
    // Called after the outermost transaction has ended, committed or not, and after close.
    static void OnIdle(std::function<void()> call);

private:
    CompanyFile() = default;
    ~CompanyFile() = default;
};

// A table that holds no records of a field table: the statements that make it, each with "IF NOT EXISTS". Known
// from a static object of the folder that owns it; every company file then has it.
class PlainTable {
public:
    explicit PlainTable(const char* sql);
};

class Database;

// The open file's, or null.
Database* ActiveDatabase();
// Throws when none is open.
Database& OpenDatabase();

// The number of rollbacks in this process. A cache of company data is stale when it has changed.
std::uint64_t TakeBacks();

#pragma GCC visibility pop
