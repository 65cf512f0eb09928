#pragma once
// Byte strings in the company file, each under a file, a table and a record number.
#include "host/hostbase/datadict.h"

#include <cstdint>
#include <optional>
#include <string>

#pragma GCC visibility push(default)

inline constexpr std::int32_t companyDataFile = 1; // the `file` argument for records of the company file

enum DBResult : std::int32_t {
    dbFound = 100,
    dbNone = 200,
    dbUnreadable = 300, // the read failed, or the record is damaged or not what the dictionary says
};

// Receives the stored bytes, never the image, after they are read and before they are written. Returning false fails
// the read or write.
class DBCallback {
public:
    virtual ~DBCallback() = default;
    virtual bool OnRead(std::uint8_t* bytes, std::uint32_t length) = 0;
    virtual bool OnWrite(std::uint8_t* bytes, std::uint32_t length) = 0;
};

class DBRecord {
public:
    DBRecord(std::int32_t file, std::int32_t table, std::uint32_t record, DBCallback* callback = nullptr)
        : m_file(file), m_table(table), m_record(record), m_callback(callback) {}
    DBRecord(std::int32_t file, std::uint32_t record) : DBRecord(file, 0, record) {} // of a file without tables

    bool Exists() const;           // false only if the record is absent, not if the read fails
    std::uint32_t GetSize() const; // 0 when there is none, or the read failed (see ReadWatch)
    std::int32_t Read(const DataDictRecordBuffer& into) const;
    std::int32_t Read(void* into, std::uint32_t size) const; // copies at most that many bytes
    bool Write(const DataDictRecordBuffer& from) const;      // inserts or replaces
    bool Write(const void* from, std::uint32_t size) const;
    bool Delete() const;

private:
    std::int32_t Fetch(std::string& bytes) const;
    bool Store(std::string bytes) const;

    std::int32_t m_file;
    std::int32_t m_table;
    std::uint32_t m_record;
    DBCallback* m_callback;
};

// Walks one table of file 1 in ascending record number. A copy has its own position. First and Next return a DBResult;
// only dbNone is the end of the table.
class DBKey {
public:
    explicit DBKey(std::int32_t table) : m_table(table) {}

    std::int32_t First();
    std::int32_t Next(); // also works after the current record was deleted
    std::uint32_t GetRecNum() const { return m_record; }
    // Returns the highest record number, 0 for an empty table, or nullopt if the read failed.
    std::optional<std::uint32_t> GetLastRecNum() const;

private:
    std::int32_t Find(std::uint32_t from);

    std::int32_t m_table;
    std::uint32_t m_record = 0;
};

#pragma GCC visibility pop
