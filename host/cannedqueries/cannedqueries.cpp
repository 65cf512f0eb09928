#include "host/cannedqueries/cannedqueries.h"

#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/codes.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/querysql.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"

#include <algorithm>
#include <string_view>

namespace DQE {

namespace {

enum class Deposit : std::uint8_t { Any, Regular, Direct };

struct Test {
    ColumnId column;
    SelectOp op;
    const char* parameter;      // if null, the column is compared with 1
    bool orUnconfirmed = false; // a paycheck with an ID also passes if the service has never confirmed it
};
constexpr Test sendState{Col::OnlineState, SelectOp::Equal, "paramItemSendState"};
constexpr Test voidState{Col::IsVoid, SelectOp::Equal, "paramItemIsVoid"};
constexpr Test marked{Col::OnlineState, SelectOp::Equal, nullptr};
constexpr Test validDate{Col::EffectiveDate, SelectOp::AtLeast, "lastValidSvcDate"};
// Usage data leaves direct deposits out, so the service's next ID can pass one that has never been sent.
constexpr Test newToService{Col::ServiceId, SelectOp::AtLeast, "nextServerPaycheckId", true};

} // namespace

struct CannedQuery {
    const char* name;
    std::vector<QuerySpec::Select> selects; // empty for the query that resets the online state
    Deposit deposit;
    std::vector<Test> tests; // all of them on the transaction
};

namespace {

const std::vector<CannedQuery>& Queries() {
    const std::vector<QuerySpec::Select> both = {{Col::Transaction}, {Col::Line}}, one = {{Col::Transaction}};
    static const std::vector<CannedQuery> queries = {
        {"RegularOrVoidedPaychecks", both, Deposit::Regular, {sendState, voidState}},
        {"RegularAndVoidPaychecks", both, Deposit::Regular, {sendState}},
        {"DirectDepositOrVoidedPaychecks", both, Deposit::Direct, {sendState, voidState}},
        {"DirectDepositAndVoidPaychecks", both, Deposit::Direct, {sendState}},
        {"AllRegularAndDirectDepositOrVoidedPaychecks", both, Deposit::Any, {sendState, voidState}},
        {"AllPaychecks", both, Deposit::Any, {sendState}},
        {"FindOldestUnsentPaycheck",
         {{Col::CreatedAt, Smallest}},
         Deposit::Regular,
         {marked, {Col::CreatedAt, SelectOp::AtLeast, "svcActiveTms"}}},
        {"ExistsPaychecksToSendForOstrelService", one, Deposit::Any, {marked, validDate, newToService}},
        {"ExistsPaychecksToSendForNonOstrelService", one, Deposit::Direct, {marked, validDate, newToService}},
        {"EmployeesThatHavePaychecksToSend", {{Col::Employee}}, Deposit::Any, {marked, validDate}},
        {"ResetOnlineState_Paychecks", {}, Deposit::Any, {marked, {Col::Date, SelectOp::Less, "paramDateBefore"}}},
    };
    return queries;
}

constexpr const char* depositCode = "paramDDSpecialCode";
constexpr std::string_view dateParameters[] = {"lastValidSvcDate", "paramDateBefore"};
constexpr std::string_view numberParameters[] = {
    "paramItemSendState", "paramItemIsVoid", depositCode, "nextServerPaycheckId", "svcActiveTms"};

bool IsDate(std::string_view name) { return std::ranges::find(dateParameters, name) != std::end(dateParameters); }

using Parameters = std::map<std::string, std::string, std::less<>>;

struct Fault {
    CannedFault fault = CannedFault::None;
    std::size_t column = 0;
};
std::map<std::string, Fault, std::less<>> faults;
std::map<std::string, Parameters, std::less<>> lastParameters;

Fault FaultOf(std::string_view name) {
    const auto found = faults.find(name);
    return found == faults.end() ? Fault() : found->second;
}

struct Unreadable {};

std::int64_t ValueOf(const Parameters& parameters, const char* name) {
    const auto found = parameters.find(name);
    if (found == parameters.end()) throw Unreadable();
    DateType32 day;
    std::uint32_t number = 0;
    if (IsDate(name) ? !StringToDate(found->second, day)
                     : !StringToVXTypeConverter::StringToLong(found->second, number)) {
        throw Unreadable();
    }
    return IsDate(name) ? day.Raw() : number;
}

// Replaces that condition and the last one by their combination.
void CombineWithLast(QuerySpec& spec, std::size_t first, SelectOp op) {
    const std::size_t second = spec.conditions.size() - 1;
    spec.conditions[first].used = spec.conditions[second].used = true;
    spec.conditions.push_back(
        {op, std::nullopt, 0, static_cast<std::int32_t>(first), static_cast<std::int32_t>(second), false, nullptr});
}

void AddOrUnconfirmed(QuerySpec& spec) {
    constexpr std::int64_t confirmed = 1; // of the ever-sent mark
    const std::size_t test = spec.conditions.size() - 1;
    spec.conditions.push_back({SelectOp::NotEqual, Col::EverSent, confirmed});
    spec.conditions.push_back({SelectOp::Greater, Col::ServiceId, 0});
    CombineWithLast(spec, test + 1, SelectOp::And);
    CombineWithLast(spec, test, SelectOp::Or);
}

void AddTests(QuerySpec& spec, const CannedQuery& query, const Parameters& parameters) {
    for (const Test& test : query.tests) {
        spec.conditions.push_back({test.op, test.column, test.parameter ? ValueOf(parameters, test.parameter) : 1});
        if (test.orUnconfirmed) AddOrUnconfirmed(spec);
    }
}

void AddAmong(QuerySpec& spec, ColumnId column, SelectOp op, QuerySpec other) {
    spec.conditions.push_back({op, column, 0, -1, -1, false, std::make_shared<QuerySpec>(std::move(other))});
}

// Selects the transactions that have a line with the direct-deposit item, whatever its amount. The query's conditions
// are applied here too, so that few lines are scanned.
QuerySpec DirectDeposits(const CannedQuery& query, const Parameters& parameters) {
    QuerySpec items;
    items.kinds = {RowKind::PayItems};
    items.selects = {{Col::PayItem}};
    items.conditions = {{SelectOp::Equal, Col::SpecialItem, ValueOf(parameters, depositCode)}};
    QuerySpec lines;
    lines.kinds = {RowKind::PaycheckLines};
    lines.selects = {{Col::Transaction}};
    AddTests(lines, query, parameters);
    AddAmong(lines, Col::PayItem, SelectOp::In, std::move(items));
    return lines;
}

QuerySpec SpecOf(const CannedQuery& query, const Parameters& parameters) {
    QuerySpec spec;
    spec.kinds = {RowKind::Paychecks};
    spec.selects = query.selects;
    for (const QuerySpec::Select& select : query.selects) {
        if (select.aggregation == NoAggregation) spec.sorts.push_back({select.column, false});
    }
    AddTests(spec, query, parameters);
    if (query.deposit != Deposit::Any) {
        AddAmong(spec, Col::Transaction, query.deposit == Deposit::Direct ? SelectOp::In : SelectOp::NotIn,
                 DirectDeposits(query, parameters));
    }
    return spec;
}

std::vector<IDBRow> RowsOf(const QueryRows& found, const Fault& fault) {
    std::vector<IDBRow> rows;
    for (std::int64_t row = 0; row < found.count; ++row) {
        if (!found.columns[0].HasValue(row)) continue; // MIN over no rows is NULL
        std::vector<IDBColumn> columns;
        for (const QueryColumnData& column : found.columns) {
            const bool empty = fault.fault == CannedFault::EmptyColumn && fault.column == columns.size();
            if (empty || !column.HasValue(row)) columns.emplace_back();
            else columns.emplace_back(static_cast<std::uint32_t>(column.Number(row)));
        }
        rows.emplace_back(std::move(columns));
    }
    return rows;
}

// Removes duplicates. The rows are sorted by their first column.
void RemoveDuplicates(std::vector<IDBRow>& rows) {
    const auto rest = std::ranges::unique(rows, {}, [](IDBRow& row) { return row.GetColumn(0)->GetInt(); });
    rows.erase(rest.begin(), rest.end());
}

// Returns the SQL name of a paycheck column, and its table in `table`.
std::string ColumnOfTable(ColumnId column, std::string& table) {
    const std::string& from = ::RowsOf({RowKind::Paychecks})->from;
    for (const TableCore* core : TableCore::All()) {
        if (from.find(core->Name()) == std::string::npos) continue;
        for (const Field& field : core->Fields()) {
            if (field.query != column.Column()) continue;
            table = core->Name();
            return field.name;
        }
    }
    throw Unreadable();
}

void ResetOnlineState(const QuerySpec& which) {
    std::string table;
    const std::string column = ColumnOfTable(Col::OnlineState, table);
    if (IsRefused(StoreOperation::Write, {.table = table})) {
        throw StoreError(StoreError::Kind::Refused, "The paychecks cannot be changed.");
    }
    QuerySql sql = CompileQuery(which).value();
    std::string changes = '"' + column + "\" = 0";
    if (const std::string& time = ::RowsOf({RowKind::Paychecks})->changedAt; !time.empty()) {
        changes += ", \"" + time + "\" = max(\"" + time + "\" + 1, ?)";
        sql.values.insert(sql.values.begin(), GetVXSystemTime());
    }
    sql.text = "UPDATE \"" + table + "\" SET " + changes + " WHERE rec IN (" + sql.text + ")";
    Statement statement(sql.text);
    BindValues(statement, sql);
    while (statement.Step()) {
    }
}

} // namespace

Util::Status IDBDynamicCannedQuery::SetParameter(Util::TextView name, Util::TextView text) {
    if (!IsDate(name) && std::ranges::find(numberParameters, std::string_view(name)) == std::end(numberParameters)) {
        return Util::Status::GetFailed();
    }
    m_parameters[std::string(name)] = text;
    return Util::Status::GetSucceeded();
}

Util::Status IDBDynamicCannedQuery::Execute() {
    m_rows.reset();
    lastParameters[m_query.name] = m_parameters;
    const Fault fault = FaultOf(m_query.name);
    if (!CompanyFile::Active()) return Util::Status::GetFailed();
    try {
        if (fault.fault == CannedFault::RunFails) throw StoreError(StoreError::Kind::Refused, "The query was refused.");
        QuerySpec spec = SpecOf(m_query, m_parameters);
        if (m_query.selects.empty()) {
            spec.selects = {{Col::Transaction}};
            ResetOnlineState(spec);
            return Util::Status::GetSucceeded();
        }
        const auto sql = CompileQuery(spec);
        if (!sql) return Util::Status::GetFailed();
        auto rows = std::make_shared<std::vector<IDBRow>>(RowsOf(RunQuery(*sql), fault));
        RemoveDuplicates(*rows);
        m_rows = std::move(rows);
        return Util::Status::GetSucceeded();
    } catch (const Unreadable&) {
        return Util::Status::GetFailed();
    } catch (const StoreError& error) {
        ReportFailedRead({error.GetKind(), std::string(m_query.name) + " failed: " + error.what()});
        return Util::Status::GetFailed();
    }
}

IDBDynamicCannedQuery* DQEFactory::GetDQECannedObject(const void*, Util::TextView name) {
    if (FaultOf(name).fault == CannedFault::Unknown) return nullptr;
    const auto found = std::ranges::find(Queries(), std::string_view(name), &CannedQuery::name);
    return found == Queries().end() ? nullptr : new IDBDynamicCannedQuery(*found);
}

void SetCannedFault(const std::string& name, CannedFault fault, std::int32_t column) {
    faults[name] = {fault, static_cast<std::size_t>(column)};
}

void ClearCannedFaults() { faults.clear(); }

std::map<std::string, std::string, std::less<>> LastCannedParameters(const std::string& name) {
    const auto found = lastParameters.find(name);
    return found == lastParameters.end() ? Parameters() : found->second;
}

} // namespace DQE

const StateReset stateReset([] {
    DQE::faults.clear();
    DQE::lastParameters.clear();
});
