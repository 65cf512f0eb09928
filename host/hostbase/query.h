#pragma once
// A question to the company file: which columns, of which kinds of rows, under which conditions. It becomes one SQL
// statement with bound values over the rows that the record tables hold. The result is a copy, held column by
// column: rows may be changed or deleted while it is walked. Rows come in ascending record number, also where a sort
// finds them equal.
//
//     DQEWrapper query;
//     query.SetTrans(253);
//     query.SetSelect(ColumnId{0xFD06FA});
//     query.SetStatement(ColumnId{0x30438}, SelectOp::Equal, 1);
//     if (query.DoQuery().Succeeded())
//         for (bool row = query.First(); row; row = query.Next()) Use(query.GetTransPtrType(0));
//
// A column without value meets only `Is` "NULL": it is neither equal nor unequal to anything.
#include "host/corekit/baltype.h"
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"

#include <concepts>
#include <cstdint>
#include <memory>
#include <string>
#include <type_traits>

#pragma GCC visibility push(default)

// kind of rows * 65536 + column. Only the column counts, the kind is that for which the number was written.
struct ColumnId {
    constexpr explicit ColumnId(std::uint32_t value) : value(value) {}
    constexpr std::int32_t Column() const { return static_cast<std::int32_t>(value & 0xFFFF); }
    constexpr std::int32_t Kind() const { return static_cast<std::int32_t>(value >> 16); }
    std::uint32_t value;
};

enum class SelectOp : std::int32_t {
    And = 2,
    Or = 3,
    In = 4,
    NotIn = 5, // a list text: "(5, 9, 12)"
    Equal = 6,
    NotEqual = 7,
    Greater = 8,
    Less = 9, // after, before
    AtLeast = 10,
    AtMost = 11,
    BeginsWith = 19, // every character counts as itself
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
    DQEWrapper& operator=(DQEWrapper&&) noexcept;

    // Kinds of rows add up. When none is set, the columns' own kinds are taken. -9988 adds pending paychecks.
    void SetTrans(std::int32_t kind);
    void SetTransForPayroll();
    void SetNesting(bool) {}

    // Result columns are numbered from 0 in this order. Aggregations: 2 count, 3 smallest, 4 largest; then the other
    // selected columns group the rows.
    Util::Status SetSelect(ColumnId column, std::int32_t aggregation = 0);
    // Conditions that no other one uses must all hold.
    Statement SetStatement(ColumnId column, SelectOp op, const QueryValue& value);
    Statement SetStatement(Statement a, SelectOp op, Statement b); // And, Or
    void SetSorting(ColumnId column, std::int32_t direction);      // 1 ascending, 2 descending
    void SetExistsOnly();                                          // one row at most

    // Fails for an unknown kind or column, a bad list text, or without an open file.
    Util::Status DoQuery();
    bool ResultExists() const;

    // False when there is no such row; then there is no current row either.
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
    bool GetBool(std::int32_t column) const { return GetInt(column) != 0; }
    DateType32 GetDateType(std::int32_t column) const { return DateType32::FromRaw(GetUnsignedLong(column)); }
    Util::TString GetText(std::int32_t column) const;
    // An amount with its state byte from another column; state -1 = an ordinary amount.
    BalType GetBalType(std::int32_t amount, std::int32_t state) const;
    BalType GetRate(std::int32_t rate, std::int32_t state, std::int32_t unused) const;

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

// For tests: how many queries ran in this process, and a failure of the next one, after some that run.
enum class QueryFailure : std::uint8_t { None, Fails, Throws };
std::uint32_t QueriesRun();
void FailQuery(QueryFailure failure, std::uint32_t skip = 0);

namespace DQE {
inline constexpr ColumnId TXNCheTransaction_id{2623226};
inline constexpr ColumnId TXNCheDirect_deposit_status{2621858};
inline constexpr ColumnId TXNBchTransaction_id{1967866};
inline constexpr ColumnId TXNBchDirect_deposit_status{1966498};
inline constexpr ColumnId EDLVbaVendor_bank_account_id{0x020006FF};
} // namespace DQE

#pragma GCC visibility pop
