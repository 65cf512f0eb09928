// The company file: opening a large one, and iterating employees and payroll lines through the host layer, compared
// with plain SQLite reading the same columns.
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "benchmarks/plainsqlite.h"

#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "host/ledgerentries/name.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/recordtable.h"
#include "host/wagecalc/employee.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

namespace {

const std::string& Large() {
    static const std::string path = KeptCompany("large-2", {.employees = 1000, .payDates = 100});
    return path;
}

const std::string& Small() {
    static const std::string path = KeptCompany("small-2", {});
    return path;
}

void Open(benchmark::State& state, const std::string& path) {
    for (auto _ : state) {
        CompanyFile::Open(path);
        CompanyFile::Close();
    }
}

void OpenLarge(benchmark::State& state) { Open(state, Large()); }
void OpenSmall(benchmark::State& state) { Open(state, Small()); }
BENCHMARK(OpenSmall)->Unit(benchmark::kMicrosecond)->Repetitions(9);
BENCHMARK(OpenLarge)->Unit(benchmark::kMicrosecond)->Repetitions(9);

void WalkEmployees(benchmark::State& state) {
    const OpenFile open(Large());
    for (auto _ : state) {
        EdListViewIter people(GetNameListPtr(), EmployeeView, ShowInactive);
        CPayrollEmployee employee;
        std::int64_t sum = 0;
        for (people.First(employee); employee.IsValid(); people.Next(employee)) sum += employee.GetPayPeriod();
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(WalkEmployees)->Unit(benchmark::kMillisecond)->Repetitions(5);

void PlainEmployees(benchmark::State& state) {
    const Plain file = OpenPlain(Large());
    const std::string sql = std::string("SELECT * FROM ") + NameRecord::Table().Core().Name() + " JOIN " +
                            EmployeeRecord::Table().Core().Name() + " USING (rec) ORDER BY rec";
    for (auto _ : state) {
        std::int64_t sum = ReadAll(file.get(), sql);
        if (sum < 0) state.SkipWithError("the plain query failed");
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(PlainEmployees)->Unit(benchmark::kMillisecond)->Repetitions(5);

// A quarter in the middle of the file's years.
DateType32 QuarterStart() { return QuarterToDate(DateToQuarter(GetSystemDate()) - 4, FirstDayOfPeriod); }
DateType32 QuarterEnd() { return QuarterToDate(DateToQuarter(GetSystemDate()) - 4, LastDayOfPeriod); }

constexpr ColumnId lineColumns[] = {Col::Line,     Col::Employee,           Col::PayItem, Col::Amount, Col::AmountState,
                                    Col::WageBase, Col::IncomeSubjectToTax, Col::Date};

std::size_t HeapBytes() {
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

DQEWrapper QuarterQuery() {
    DQEWrapper query;
    query.SetTrans(RowKind::PaycheckLines);
    for (const ColumnId column : lineColumns) query.SetSelect(column);
    query.SetStatement(Col::Date, SelectOp::AtLeast, QuarterStart());
    query.SetStatement(Col::Date, SelectOp::AtMost, QuarterEnd());
    return query;
}

void WalkQuarter(benchmark::State& state) {
    const OpenFile open(Large());
    QuarterQuery().DoQuery(); // warms up SQLite's page cache
    std::int64_t rows = 0;
    for (auto _ : state) {
        DQEWrapper query = QuarterQuery();
        if (!query.DoQuery().Succeeded()) state.SkipWithError("the query failed");
        std::int64_t sum = 0;
        rows = 0;
        for (bool row = query.First(); row; row = query.Next(), ++rows) {
            sum += query.GetInt(0) + query.GetInt(1) + query.GetInt(2) + query.GetBalType(3, 4).value +
                   query.GetBalType(5, DQE::NoStateColumn).value + query.GetBalType(6, DQE::NoStateColumn).value +
                   query.GetDateType(7).GetDay();
        }
        benchmark::DoNotOptimize(sum);
    }
    // A query result may use memory only for the selected columns.
    const std::size_t before = HeapBytes();
    DQEWrapper held = QuarterQuery();
    held.DoQuery();
    const double perRow = static_cast<double>(HeapBytes() - before) / static_cast<double>(rows);
    state.counters["rows"] = static_cast<double>(rows);
    state.counters["bytes/row"] = perRow;
    if (perRow > sizeof(std::int64_t) * std::size(lineColumns))
        state.SkipWithError("a row takes more memory than its columns");
}
BENCHMARK(WalkQuarter)->Unit(benchmark::kMillisecond)->Repetitions(5);

void PlainQuarter(benchmark::State& state) {
    const Plain file = OpenPlain(Large());
    const std::string sql =
        "SELECT l.rec, l.employee, l.payItem, l.amount, l.amount_state, l.wageBase, l.incomeSubjectToTax, t.date "
        "FROM line l JOIN trans t ON t.rec = l.trans WHERE t.view = " +
        std::to_string(TVIEW_PAYCHECK) + " AND l.position > 0 AND t.date BETWEEN " +
        std::to_string(QuarterStart().Raw()) + " AND " + std::to_string(QuarterEnd().Raw()) + " ORDER BY l.rec";
    for (auto _ : state) {
        std::int64_t sum = ReadAll(file.get(), sql);
        if (sum < 0) state.SkipWithError("the plain query failed");
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(PlainQuarter)->Unit(benchmark::kMillisecond)->Repetitions(5);

const bool limits =
    AddLimit({"opening a file of 100,000 paychecks, against a small one", "OpenLarge", "OpenSmall", 1.5}) &&
    AddLimit({"all employees as objects, against plain SQLite", "WalkEmployees", "PlainEmployees", 3}) &&
    AddLimit({"the lines of a quarter, against plain SQLite", "WalkQuarter", "PlainQuarter", 3});

} // namespace
