#pragma once
// Questions to the company file that have names: which paychecks wait to be sent, and the like. All look at
// paychecks without pending ones, in ascending record number. Parameters are handed in as texts.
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
    explicit IDBColumn(std::optional<std::uint32_t> value) : value_(value) {}
    bool HasValue() const { return value_.has_value(); }
    std::int32_t GetType() const { return 1; }   // a 32-bit number
    std::int32_t GetInt() const { return static_cast<std::int32_t>(GetTimeStamp()); }
    std::uint32_t GetTimeStamp() const { return value_.value_or(0); }

private:
    std::optional<std::uint32_t> value_;
};

class IDBRow {
public:
    explicit IDBRow(std::vector<IDBColumn> columns) : columns_(std::move(columns)) {}
    IDBColumn* GetColumn(std::int32_t column) {   // null past the last
        return column >= 0 && column < static_cast<std::int32_t>(columns_.size()) ? &columns_[column] : nullptr;
    }

private:
    std::vector<IDBColumn> columns_;
};

class IDBResultSet {
public:
    explicit IDBResultSet(std::shared_ptr<std::vector<IDBRow>> rows) : rows_(std::move(rows)) {}
    IDBRow* First() {
        next_ = 0;
        return Next();
    }
    IDBRow* Next() { return next_ < rows_->size() ? &(*rows_)[next_++] : nullptr; }

private:
    std::shared_ptr<std::vector<IDBRow>> rows_;
    std::size_t next_ = 0;
};

struct CannedQuery;   // what a name stands for

class IDBDynamicCannedQuery {
public:
    explicit IDBDynamicCannedQuery(const CannedQuery& query) : query_(query) {}

    // Fails for a name that no canned query knows; one that only others use is accepted.
    Util::Status SetParameter(Util::TextView name, Util::TextView text);
    // Fails when a parameter that it uses is missing or unreadable.
    Util::Status Execute();
    // Null for a query that gives no rows; the caller deletes it.
    IDBResultSet* GetResultSet() const { return rows_ ? new IDBResultSet(rows_) : nullptr; }

private:
    const CannedQuery& query_;
    std::map<std::string, std::string, std::less<>> parameters_;
    std::shared_ptr<std::vector<IDBRow>> rows_;
};

class DQEFactory {
public:
    // Null for an unknown name; the caller deletes the query. The transaction is always null.
    static IDBDynamicCannedQuery* GetDQECannedObject(const void* transaction, Util::TextView name);
};

// For tests: what goes wrong with a query of that name from now on, and with which parameters one ran last.
enum class CannedFault : std::uint8_t { None, Unknown, RunFails, EmptyColumn };
void SetCannedFault(const std::string& name, CannedFault fault, std::int32_t column = 0);
void ClearCannedFaults();
std::map<std::string, std::string, std::less<>> LastCannedParameters(const std::string& name);

}

#pragma GCC visibility pop
