#pragma once
// Named queries of the company file, such as for the paychecks that wait to be sent. All exclude pending paychecks and
// return rows in ascending record number. Parameters are passed as texts.
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

namespace DQE {

class IDBColumn {
public:
    IDBColumn() = default;
    explicit IDBColumn(std::optional<std::uint32_t> value) : m_value(value) {}
    bool HasValue() const { return m_value.has_value(); }
    std::int32_t GetType() const { return 1; } // a 32-bit number
    std::int32_t GetInt() const { return static_cast<std::int32_t>(GetTimeStamp()); }
    std::uint32_t GetTimeStamp() const { return m_value.value_or(0); }

private:
    std::optional<std::uint32_t> m_value;
};

class IDBRow {
public:
    explicit IDBRow(std::vector<IDBColumn> columns) : m_columns(std::move(columns)) {}
    IDBColumn* GetColumn(std::int32_t column) { // null past the last
        return column >= 0 && column < static_cast<std::int32_t>(m_columns.size()) ? &m_columns[column] : nullptr;
    }

private:
    std::vector<IDBColumn> m_columns;
};

class IDBResultSet {
public:
    explicit IDBResultSet(std::shared_ptr<std::vector<IDBRow>> rows) : m_rows(std::move(rows)) {}
    IDBRow* First() {
        m_next = 0;
        return Next();
    }
    IDBRow* Next() { return m_next < m_rows->size() ? &(*m_rows)[m_next++] : nullptr; }

private:
    std::shared_ptr<std::vector<IDBRow>> m_rows;
    std::size_t m_next = 0;
};

struct CannedQuery; // the definition of a named query

class IDBDynamicCannedQuery {
public:
    explicit IDBDynamicCannedQuery(const CannedQuery& query) : m_query(query) {}

    // Fails for a parameter that no canned query uses; one that only other queries use is accepted.
    Util::Status SetParameter(Util::TextView name, Util::TextView text);
    // Fails when a parameter that it uses is missing or unreadable.
    Util::Status Execute();
    // Returns null for a query that has no result set. The caller deletes the result.
    IDBResultSet* GetResultSet() const { return m_rows ? new IDBResultSet(m_rows) : nullptr; }

private:
    const CannedQuery& m_query;
    std::map<std::string, std::string, std::less<>> m_parameters;
    std::shared_ptr<std::vector<IDBRow>> m_rows;
};

class DQEFactory {
public:
    // Returns null for an unknown name; the caller deletes the query. The transaction is always null.
    static IDBDynamicCannedQuery* GetDQECannedObject(const void* transaction, Util::TextView name);
};

// For tests: inject a fault into the query of that name, and read the parameters of its last run.
enum class CannedFault : std::uint8_t { None, Unknown, RunFails, EmptyColumn };
void SetCannedFault(const std::string& name, CannedFault fault, std::int32_t column = 0);
void ClearCannedFaults();
std::map<std::string, std::string, std::less<>> LastCannedParameters(const std::string& name);

} // namespace DQE

#pragma GCC visibility pop
