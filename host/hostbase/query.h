#pragma once
// A query of the company file: which columns, of which kinds of rows, under which conditions. It becomes one SQL
// statement with bound values over the rows that the record tables hold. The result is a copy, held column by column:
// rows may be changed or deleted while the caller iterates over it. Rows come in ascending record number, also where a
// sort finds them equal.
//
//     DQEWrapper query;
//     query.SetTrans(RowKind::Paychecks);
//     query.SetSelect(Col::Transaction);
//     query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
//     if (query.DoQuery().Succeeded())
//         for (bool row = query.First(); row; row = query.Next()) Use(query.GetTransPtrType(0));
//
// A column without a value matches only `Is` "NULL": it is neither equal nor unequal to anything.
#include "host/corekit/baltype.h"
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/storehost/columns.h"

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <type_traits>

#pragma GCC visibility push(default)

namespace DQE {
enum AggregationType : std::int32_t { NoAggregation = 0, Count = 2, Smallest = 3, Largest = 4 };
enum SortDirection : std::int32_t { Ascending = 1, Descending = 2 };
inline constexpr std::int32_t NoStateColumn = -1; // for GetBalType: an ordinary amount
} // namespace DQE

enum class SelectOp : std::int32_t {
    And = 2,
    Or = 3,
    In = 4,
    NotIn = 5, // with a list text: see InList
    Equal = 6,
    NotEqual = 7,
    Greater = 8,
    Less = 9, // after, before
    AtLeast = 10,
    AtMost = 11,
    BeginsWith = 19, // no wildcards
    Is = 29,
    IsNot = 30, // with the text "NULL": has no value, has a value
};

// What a column is compared with: a number (dates are one), a text, or another column.
struct QueryValue {
    enum class Kind : std::uint8_t { Number, Text, Column };

    QueryValue(std::integral auto number) : number(static_cast<std::int64_t>(number)) {}
    template <class E>
        requires std::is_enum_v<E>
    QueryValue(E number) : number(static_cast<std::int64_t>(number)) {}
    template <std::convertible_to<Util::TextView> T>
    QueryValue(const T& text) : kind(Kind::Text), text(Util::TextView(text)) {}
    QueryValue(DateType32 date) : number(date.Raw()) {}
    QueryValue(ColumnId column) : kind(Kind::Column), number(column.value) {}

    Kind kind = Kind::Number;
    std::int64_t number = 0;
    std::string text;
};

class DQEWrapper {
public:
    // A condition of this query.
    class Statement {
        friend class DQEWrapper;
        explicit Statement(std::int32_t number) : m_number(number) {}
        std::int32_t m_number;
    };

    explicit DQEWrapper(bool = false);
    ~DQEWrapper();
    DQEWrapper(DQEWrapper&&) noexcept;

    // Adds a RowKind. A query that sets none takes the kinds that its columns name (see ColumnId::Of).
    void SetTrans(std::int32_t kind);
    void SetTransForPayroll();
    void SetNesting(bool) {}

    // Result columns are numbered from 0 in this order. With a DQE::AggregationType, the other selected
    // columns group the rows.
    Util::Status SetSelect(ColumnId column, std::int32_t aggregation = DQE::NoAggregation);
    // All conditions that are not part of another condition must be true.
    Statement SetStatement(ColumnId column, SelectOp op, const QueryValue& value);
    Statement SetStatement(Statement a, SelectOp op, Statement b); // And, Or
    void SetSorting(ColumnId column, std::int32_t direction);      // a DQE::SortDirection
    void SetLimit(std::uint32_t rows);                             // the first rows; the rest is not read
    void SetExistsOnly() { SetLimit(1); }

    // Fails for an unknown kind or column, a bad list text, or without an open file.
    Util::Status DoQuery();
    bool ResultExists() const;

    // These return false if there is no such row; there is then no current row.
    bool First();
    bool Next();
    bool Last();
    bool Prev();

    // The current row, by result column. No value reads as 0, false, the zero date or "".
    bool HasValue(std::int32_t column) const;
    std::int32_t GetInt(std::int32_t column) const;
    std::int32_t GetListElementIDType(std::int32_t column) const { return GetInt(column); }
    std::uint32_t GetUnsignedLong(std::int32_t column) const { return static_cast<std::uint32_t>(GetInt(column)); }
    std::uint32_t GetTransPtrType(std::int32_t column) const { return GetUnsignedLong(column); }
    std::int16_t GetSmallInt(std::int32_t column) const { return static_cast<std::int16_t>(GetInt(column)); }
    DateType32 GetDateType(std::int32_t column) const { return DateType32::FromRaw(GetUnsignedLong(column)); }
    Util::TString GetText(std::int32_t column) const;
    // An amount with its state byte from another column, or DQE::NoStateColumn.
    BalType GetBalType(std::int32_t amount, std::int32_t state) const;
    BalType GetRate(std::int32_t rate, std::int32_t state, std::int32_t unused) const;

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

// For tests: count the queries run in this process, and make one fail after `skip` have succeeded.
enum class QueryFailure : std::uint8_t { None, Fails, Throws };
std::uint32_t QueriesRun();
void FailQuery(QueryFailure failure, std::uint32_t skip = 0);

// The list text for SelectOp::In and NotIn, and for IN in SQL: "(5, 9, 12)".
std::string InList(std::initializer_list<std::int32_t> numbers);
std::string InList(std::span<const std::int32_t> numbers);

#pragma GCC visibility pop
