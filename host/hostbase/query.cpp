/*
 * Builds a query of the company file, runs it and reads its rows through a cursor. The Set methods
 * only add to the specification, which DoQuery compiles and runs without clearing it, so a later
 * run includes the earlier settings. DoQuery leaves the cursor before the first row, so a move
 * such as First or Next must precede reading. The getters go through Impl::Column and return zero
 * or empty text where there is nothing to read. Process-wide counters track the runs and can make
 * a chosen one fail.
 */
#include "host/hostbase/query.h"

#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/querysql.h"
#include "host/small/statereset.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace {

constexpr std::int32_t payrollKinds[] = {
    RowKind::Adjustments,           RowKind::AdjustmentLines, RowKind::LiabilityPayments,
    RowKind::LiabilityPaymentLines, RowKind::Paychecks,       RowKind::PaycheckLines};

std::uint32_t queriesRun = 0;
QueryFailure nextFailure = QueryFailure::None;
std::uint32_t queriesBeforeFailure = 0;

// Counts down only while a failure is pending. With a skip of 2, two queries pass and the third
// takes the failure, which the exchange clears so that it strikes once. The counter wraps at that
// point, but isn't read again until FailQuery sets it.
QueryFailure TakeFailure() {
    if (nextFailure == QueryFailure::None || queriesBeforeFailure-- > 0) return QueryFailure::None;
    return std::exchange(nextFailure, QueryFailure::None);
}

// Searches the columns of all row sources, not just those of the kinds chosen for this query.
bool IsKnownColumn(ColumnId column) {
    return std::ranges::any_of(
        AllRows(), [&](const RowSource& rows) { return rows.columns.contains(column.Column()); });
}

} // namespace

struct DQEWrapper::Impl {
    QuerySpec spec;
    QueryRows rows;
    // Ranges from -1, before the first row, to rows.count, after the last. Column rejects both
    // ends.
    std::int64_t current = -1;

    // Returns null if there is no current row or the column was not selected.
    const QueryColumnData* Column(std::int32_t column) const {
        if (current < 0 || current >= rows.count) return nullptr;
        if (column < 0 || column >= static_cast<std::int32_t>(rows.columns.size())) return nullptr;
        return &rows.columns[column];
    }
    std::int64_t Number(std::int32_t column) const {
        const QueryColumnData* data = Column(column);
        // Text columns give 0, the same as a missing row or column, so callers that must tell them
        // apart need HasValue.
        return data && data->Kind() != FieldKind::Text ? data->Number(current) : 0;
    }
};

DQEWrapper::DQEWrapper(bool) : m_impl(std::make_unique<Impl>()) {}
DQEWrapper::~DQEWrapper() = default;
// The moved-from wrapper has a null m_impl, so it may only be destroyed afterwards.
DQEWrapper::DQEWrapper(DQEWrapper&&) noexcept = default;

void DQEWrapper::SetTrans(std::int32_t kind) {
    // WithDrafts is a switch rather than a kind of row, so it must not enter the list of kinds.
    if (kind == RowKind::WithDrafts) m_impl->spec.drafts = true;
    else m_impl->spec.kinds.push_back(kind);
}

void DQEWrapper::SetTransForPayroll() {
    for (std::int32_t kind : payrollKinds) SetTrans(kind);
}

Util::Status DQEWrapper::SetSelect(ColumnId column, std::int32_t aggregation) {
    // The column is added even if it is unknown; only the returned status tells the caller.
    m_impl->spec.selects.push_back({column, aggregation});
    return IsKnownColumn(column) ? Util::Status::GetSucceeded() : Util::Status::GetFailed();
}

DQEWrapper::Statement DQEWrapper::SetStatement(ColumnId column, SelectOp op, const QueryValue& value) {
    // A comparison has no operands, hence the two -1. The returned Statement is its index in this
    // wrapper's conditions and means nothing in another wrapper.
    m_impl->spec.conditions.push_back({op, column, value, -1, -1, false, nullptr});
    return Statement(static_cast<std::int32_t>(m_impl->spec.conditions.size()) - 1);
}

DQEWrapper::Statement DQEWrapper::SetStatement(Statement a, SelectOp op, Statement b) {
    auto& conditions = m_impl->spec.conditions;
    // Marks the operands as part of a larger condition. Combining conditions 0 and 1 creates
    // condition 2, and only 2 is then left with `used` false.
    conditions[a.m_number].used = conditions[b.m_number].used = true;
    conditions.push_back({op, {}, 0, a.m_number, b.m_number, false, nullptr});
    return Statement(static_cast<std::int32_t>(conditions.size()) - 1);
}

void DQEWrapper::SetSorting(ColumnId column, std::int32_t direction) {
    m_impl->spec.sorts.push_back({column, direction == DQE::Descending});
}

void DQEWrapper::SetLimit(std::uint32_t rows) { m_impl->spec.limit = rows; }

Util::Status DQEWrapper::DoQuery() {
    ++queriesRun;
    // Clears the old result before anything can fail, so that after a failure ResultExists returns
    // false and the getters find no row.
    m_impl->rows = {};
    m_impl->current = -1;
    const QueryFailure failure = TakeFailure();
    // Thrown outside the try block, so it reaches the caller instead of becoming a failed status.
    if (failure == QueryFailure::Throws) throw std::runtime_error("The query failed.");
    // Without an open company file the query fails without a report, though it has been counted
    // and may have used up a pending failure.
    if (!CompanyFile::Active()) return Util::Status::GetFailed();
    try {
        // Thrown inside the try block to take the same path as a StoreError from the store: a
        // report and a failed status.
        if (failure == QueryFailure::Fails) throw StoreError(StoreError::Kind::Refused, "The query was refused.");
        const auto sql = CompileQuery(m_impl->spec);
        if (!sql) throw StoreError(StoreError::Kind::Failed, "The query is not valid.");
        m_impl->rows = RunQuery(*sql);
        return Util::Status::GetSucceeded();
    } catch (const StoreError& error) {
        ReportFailedRead({error.GetKind(), std::string("A query of the company file failed: ") + error.what()});
        return Util::Status::GetFailed();
    }
}

bool DQEWrapper::ResultExists() const { return m_impl->rows.count > 0; }

bool DQEWrapper::First() {
    // With no rows the cursor is already at the end, and Column still returns null.
    m_impl->current = 0;
    return m_impl->rows.count > 0;
}

bool DQEWrapper::Next() {
    // Stops one past the last row, however often it is called. With three rows it stays at 3, from
    // where Prev returns to row 2. Right after DoQuery it moves to the first row.
    if (m_impl->current < m_impl->rows.count) ++m_impl->current;
    return m_impl->current < m_impl->rows.count;
}

bool DQEWrapper::Last() {
    // Without rows this gives -1, the position before the first row.
    m_impl->current = m_impl->rows.count - 1;
    return m_impl->rows.count > 0;
}

bool DQEWrapper::Prev() {
    // Stops at -1, from where Next goes to row 0.
    if (m_impl->current >= 0) --m_impl->current;
    return m_impl->current >= 0;
}

bool DQEWrapper::HasValue(std::int32_t column) const {
    const QueryColumnData* data = m_impl->Column(column);
    return data && data->HasValue(m_impl->current);
}

std::int32_t DQEWrapper::GetInt(std::int32_t column) const { return static_cast<std::int32_t>(m_impl->Number(column)); }

Util::TString DQEWrapper::GetText(std::int32_t column) const {
    if (!HasValue(column)) return {};
    const QueryColumnData& data = *m_impl->Column(column);
    if (data.Kind() == FieldKind::Text) return data.Text(m_impl->current);
    // Only text and time columns have a text form here; other kinds give an empty text even if
    // they have a value.
    if (data.Kind() == FieldKind::Time) return TimeToString({GetInt(column), 0});
    return {};
}

BalType DQEWrapper::GetBalType(std::int32_t amount, std::int32_t state) const {
    // The state column is cut to its low eight bits. Without a current row both numbers are 0.
    return {static_cast<std::uint8_t>(m_impl->Number(state)), m_impl->Number(amount)};
}

BalType DQEWrapper::GetRate(std::int32_t rate, std::int32_t state, std::int32_t) const {
    return GetBalType(rate, state);
}

std::string InList(std::initializer_list<std::int32_t> numbers) {
    return InList(std::span(numbers.begin(), numbers.size()));
}

std::string InList(std::span<const std::int32_t> numbers) {
    std::string list;
    // The numbers 3 and 7 give "(3, 7)"; no numbers give "()".
    for (const std::int32_t number : numbers) list += (list.empty() ? "" : ", ") + std::to_string(number);
    return "(" + list + ")";
}

std::uint32_t QueriesRun() { return queriesRun; }

void FailQuery(QueryFailure failure, std::uint32_t skip) {
    // Replaces a failure that is still pending, along with its countdown.
    nextFailure = failure;
    queriesBeforeFailure = skip;
}

const StateReset stateReset([] {
    queriesRun = 0;
    // Also cancels a pending failure, which would otherwise strike a later, unrelated query.
    FailQuery(QueryFailure::None);
});
