// The totals of a calendar year for the tax forms: against plain SQLite reading the same rows, and with everything that
// a form can ask for against a company of half the size.
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "benchmarks/plainsqlite.h"

#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/formsemployees.h"
#include "host/wagecalc/taxtable.h"
#include "wizards/totalsaccumulator.h"

#include <benchmark/benchmark.h>

namespace {

constexpr DateType32 yearBegin(1, 1, 2024), yearEnd(12, 31, 2024);

void TotalsOfAYear(benchmark::State& state) {
    const OpenFile open(PayrollYear(1000));
    const PayrollTotalsCalcParams params{.breakout = VxEnumerations::BreakoutByQuarter, .employeeTaxItemTotals = true};
    for (auto _ : state) {
        PayrollTotalsAccumulator totals(yearBegin, yearEnd, params);
        if (!totals.AccumulateTotals() || totals.GetCompanyGeneralTotalsList().GetTotalsCount() != 4)
            state.SkipWithError("the totals are incomplete");
    }
}
BENCHMARK(TotalsOfAYear)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(5);

void TotalsPlainRows(benchmark::State& state) {
    const Plain file = OpenPlain(PayrollYear(1000));
    const std::string inYear = " t.isDraft = 0 AND t.payrollDate BETWEEN " + std::to_string(yearBegin.Raw()) + " AND " +
                               std::to_string(yearEnd.Raw()) + " AND t.view IN ";
    const std::string lines = " FROM line l JOIN trans t ON t.rec = l.trans WHERE l.payItem IS NOT NULL AND" + inYear;
    const std::string accruals = InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_CARRYOVER});
    const std::string queries[] = {
        "SELECT t.rec, t.payPeriodBegin, t.payPeriodEnd FROM trans t WHERE t.isVoid = 0 AND" + inYear + accruals,
        "SELECT l.payItem, t.payrollDate, l.amount, t.date" + lines +
            InList({TVIEW_LIABCHECK, TVIEW_EFPLIABCHECK, TVIEW_PRIORPMT, TVIEW_REFUNDCHECK}),
        "SELECT t.rec, l.payItem, l.employee, t.payrollDate, l.rate, l.rate_state, l.amount, l.amount_state, "
        "l.wageBase, l.tipsWageBase, l.incomeSubjectToTax" +
            lines + accruals + " AND l.major = 0 AND l.employee IS NOT NULL",
    };
    for (auto _ : state) {
        for (const std::string& sql : queries) {
            if (ReadAll(file.get(), sql) <= 0) state.SkipWithError("a plain query failed");
        }
    }
}
BENCHMARK(TotalsPlainRows)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(5);

// Every employee is a qualified new hire.
void WithHoursAndTips(benchmark::State& state, std::int32_t employees) {
    const OpenFile open(PayrollYear(employees));
    CTaxTable::Fill({.laws = {{.law = SocialSecurityCompanyLaw, .effectiveBegin = yearBegin},
                              {.law = FutaWithoutCreditLaw, .limit = BalFromCents(7'000'00)}}});
    const PayrollTotalsCalcParams params{
        .employeeTaxItemTotals = true,
        .tipsSubjectToTax = true,
        .hours = true,
        .monthsWorked = PayrollTotalsCalcParams::MonthsOfCompany};
    for (auto _ : state) {
        PayrollTotalsAccumulator totals(yearBegin, yearEnd, params);
        for (const std::int32_t record : GetFormsEmployeeElflist(0, "", "")) {
            CPayrollEmployee employee(record);
            employee.SetFederalMisc2("1");
            totals.Notify(employee);
        }
        if (!totals.AccumulateTotals() || !totals.AccumulateHireActTotals() || !totals.FinalizeFutaForStateTotals())
            state.SkipWithError("the totals failed");
    }
    CTaxTable::Remove();
}

void TotalsWithHoursHalf(benchmark::State& state) { WithHoursAndTips(state, 500); }
void TotalsWithHoursFull(benchmark::State& state) { WithHoursAndTips(state, 1000); }
BENCHMARK(TotalsWithHoursHalf)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(2);
BENCHMARK(TotalsWithHoursFull)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(2);

const bool limits =
    AddLimit(
        {"the totals of a year with 1,000 employees, against plain SQLite", "TotalsOfAYear", "TotalsPlainRows", 3}) &&
    AddLimit(
        {"the totals with hours and tips, against 500 employees", "TotalsWithHoursFull", "TotalsWithHoursHalf", 2.5});

} // namespace
