#include "host/wagecalc/yeartodate.h"

#include "host/hostbase/query.h"
#include "host/journalengine/store.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ledgerentries/name.h"
#include "host/postings/paycheck.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/refuse.h"
#include "host/storehost/schema.h"
#include "host/storehost/stalecount.h"
#include "host/storehost/statement.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

namespace {

// Amounts are in cents. Employee 0 is the company, and quarters count from 0.
const PlainTable table("CREATE TABLE IF NOT EXISTS pay_year(employee INTEGER NOT NULL, year INTEGER NOT NULL, "
                       "payItem INTEGER NOT NULL, quarter INTEGER NOT NULL, amount INTEGER NOT NULL, "
                       "wageBase INTEGER NOT NULL, tipsWageBase INTEGER NOT NULL, incomeSubjectToTax INTEGER NOT NULL, "
                       "PRIMARY KEY(employee, year, payItem, quarter)) WITHOUT ROWID");

constexpr std::uint32_t company = 0;
constexpr std::size_t quartersInYear = 4;
constexpr std::size_t amountsInRecord = 4;

using Amounts = std::array<BalType, amountsInRecord>; // in the order of the table's columns
using Quarters = std::array<Amounts, quartersInYear>;

// The FROM and WHERE clauses for the lines that count. CROSS JOIN makes SQLite start from the lines, so that a
// condition on their employee does not scan everybody's transactions.
std::string CountedLines() {
    return " FROM line l CROSS JOIN trans t ON t.rec = l.trans WHERE +l.payItem IS NOT NULL AND l.minor = 0 "
           "AND t.isDraft = 0 AND t.view IN " +
           InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_CARRYOVER});
}

DateType32 DateOf(std::int64_t stored) { return DateType32::FromRaw(static_cast<std::uint32_t>(stored)); }

// Returns the sums by payroll item.
std::map<std::uint32_t, Quarters> SumLines(std::uint32_t employee, std::int32_t year) {
    static const std::string sql =
        "SELECT l.payItem, t.payrollDate, l.amount, l.amount_state, l.wageBase, l.wageBase_state, l.tipsWageBase, "
        "l.tipsWageBase_state, l.incomeSubjectToTax, l.incomeSubjectToTax_state" +
        CountedLines() + " AND l.employee IS nullif(?, 0) AND t.payrollDate BETWEEN ? AND ?";
    Statement lines(sql);
    lines.Bind(1, employee).Bind(2, DateType32(1, 1, year).Raw()).Bind(3, DateType32(12, 31, year).Raw());
    std::map<std::uint32_t, Quarters> sums;
    while (lines.Step()) {
        const auto quarter = static_cast<std::size_t>(DateToQuarter(DateOf(lines.Int(1)))) % quartersInYear;
        int column = 2;
        for (BalType& sum : sums[static_cast<std::uint32_t>(lines.Int(0))][quarter]) {
            sum = BalAdd(sum, {static_cast<std::uint8_t>(lines.Int(column + 1)), lines.Int(column)});
            column += 2;
        }
    }
    return sums;
}

struct RunningSum {
    DateType32 date;
    std::uint32_t transaction = 0;
    std::int64_t cents = 0; // from the start of the year up to and with this transaction
};
using EmployeeYear = std::map<std::int32_t, std::vector<RunningSum>>; // by payroll item

EmployeeYear ReadLines(std::uint32_t employee, std::int32_t year) {
    static const std::string sql = "SELECT l.payItem, t.payrollDate, t.rec, l.amount" + CountedLines() +
                                   " AND l.employee = ? AND t.payrollDate BETWEEN ? AND ? ORDER BY 2, 3";
    Statement lines(sql);
    lines.Bind(1, employee).Bind(2, DateType32(1, 1, year).Raw()).Bind(3, DateType32(12, 31, year).Raw());
    EmployeeYear sums;
    while (lines.Step()) {
        std::vector<RunningSum>& item = sums[static_cast<std::int32_t>(lines.Int(0))];
        const std::int64_t before = item.empty() ? 0 : item.back().cents;
        item.push_back({DateOf(lines.Int(1)), static_cast<std::uint32_t>(lines.Int(2)), before + lines.Int(3)});
    }
    return sums;
}

// An upload needs every line of every paycheck, so an employee's year is kept until something changes.
std::map<std::pair<std::uint32_t, std::int32_t>, EmployeeYear> yearsRead;

const EmployeeYear& ReadOnce(std::uint32_t employee, DateType32 date) {
    static std::uint64_t seen = 0;
    const std::uint64_t now = StaleCount();
    if (now != seen) yearsRead.clear();
    seen = now;
    const auto key = std::pair(employee, date.GetYear());
    const auto known = yearsRead.find(key);
    return known != yearsRead.end() ? known->second : yearsRead[key] = ReadLines(employee, date.GetYear());
}

// Skips the records whose amounts are unchanged.
void WriteQuarters(const PayYear& key, const Quarters& quarters) {
    Statement write("INSERT INTO pay_year VALUES(?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8) ON CONFLICT DO UPDATE SET "
                    "(amount, wageBase, tipsWageBase, incomeSubjectToTax) = (?5, ?6, ?7, ?8) WHERE "
                    "(amount, wageBase, tipsWageBase, incomeSubjectToTax) <> (?5, ?6, ?7, ?8)");
    write.Bind(1, key.employee).Bind(2, key.year).Bind(3, key.payItem);
    for (std::size_t quarter = 0; quarter < quarters.size(); ++quarter) {
        int place = 4;
        write.Bind(place, quarter);
        for (const BalType& amount : quarters[quarter]) write.Bind(++place, BalToCents(amount));
        write.Step();
    }
}

// The caller holds a host transaction and handles StoreError.
bool Rewrite(std::span<const PayYear> changed) {
    yearsRead.clear();
    if (HasRefusals() && IsRefused(StoreOperation::Write, {.table = "pay_year"}) != 0) return false;
    std::map<std::pair<std::uint32_t, std::int32_t>, std::vector<PayYear>> byEmployeeAndYear;
    for (const PayYear& key : changed) byEmployeeAndYear[{key.employee, key.year}].push_back(key);
    for (const auto& [group, keys] : byEmployeeAndYear) {
        const std::map<std::uint32_t, Quarters> sums = SumLines(group.first, group.second);
        for (const PayYear& key : keys) {
            if (const auto found = sums.find(key.payItem); found != sums.end()) {
                WriteQuarters(key, found->second);
                continue;
            }
            RunSql("DELETE FROM pay_year WHERE employee = ? AND year = ? AND payItem = ?", key.employee, key.year,
                   key.payItem);
        }
    }
    return true;
}

// Runs when the file was last used by another version of the program, which may not have updated the records.
void RebuildAll() {
    std::set<std::pair<std::uint32_t, std::int32_t>> years;
    for (Statement dates("SELECT DISTINCT l.employee, t.payrollDate" + CountedLines()); dates.Step();)
        years.emplace(static_cast<std::uint32_t>(dates.Int(0)), DateOf(dates.Int(1)).GetYear());
    RunSql("DELETE FROM pay_year");
    for (const auto& [employee, year] : years) {
        for (const auto& [item, quarters] : SumLines(employee, year)) WriteQuarters({employee, item, year}, quarters);
    }
}

void ThrowIfReadIsRefused() {
    if (HasRefusals() && IsRefused(StoreOperation::Read, {.table = "pay_year"}) != 0)
        throw StoreError(StoreError::Kind::Refused, "The year-to-date records cannot be read.");
}

std::vector<std::int32_t> ItemsOf(std::uint32_t employee, DateType32 date) try {
    Statement records("SELECT DISTINCT payItem FROM pay_year WHERE employee = ? AND year = ? ORDER BY payItem");
    records.Bind(1, employee).Bind(2, date.GetYear());
    std::vector<std::int32_t> items;
    while (records.Step()) items.push_back(static_cast<std::int32_t>(records.Int(0)));
    return items;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return {};
}

[[maybe_unused]] const bool known = [] {
    SetPayYearCall(Rewrite);
    OnSchemaCompleted(RebuildAll);
    CompanyFile::OnIdle([] { yearsRead.clear(); }); // another file may be opened
    return true;
}();

} // namespace

std::vector<std::int32_t> VXPayrollYTDGetCompanyPayItemList(DateType32 date) { return ItemsOf(company, date); }

std::vector<std::int32_t> VXPayrollYTDGetPayItemList(const CName& employee, DateType32 date) {
    if (employee.GetRecNum() <= 0) return {};
    return ItemsOf(static_cast<std::uint32_t>(employee.GetRecNum()), date);
}

BalType YearToDateBefore(CCalcPayrollTransaction& transaction, const CCalcPayItem& line) try {
    if (transaction.GetRecNum() == 0) return line.ytdBefore;
    const EmployeeYear& year = ReadOnce(transaction.GetAccountLine().Fields().name, transaction.GetPeriodDate());
    const auto item = year.find(line.GetRecNum());
    if (item == year.end()) return BalFromCents(0);
    const auto isEarlier = [own = std::pair(transaction.GetPeriodDate(), transaction.GetRecNum())](
                               const RunningSum& sum) { return std::pair(sum.date, sum.transaction) < own; };
    const auto next = std::ranges::partition_point(item->second, isEarlier);
    return BalFromCents(next == item->second.begin() ? 0 : std::prev(next)->cents);
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return {};
}

std::map<std::int32_t, QuarterToDateTotals> ReadQuarterToDate(const CName& employee, DateType32 date) try {
    if (employee.GetRecNum() <= 0) return {};
    ThrowIfReadIsRefused();
    Statement records("SELECT payItem, sum(amount * (quarter = ?3)), sum(wageBase * (quarter = ?3)), "
                      "sum(incomeSubjectToTax * (quarter = ?3)), sum(incomeSubjectToTax * (quarter < ?3)) "
                      "FROM pay_year WHERE employee = ?1 AND year = ?2 GROUP BY payItem");
    records.Bind(1, employee.GetRecNum()).Bind(2, date.GetYear());
    records.Bind(3, static_cast<std::size_t>(DateToQuarter(date)) % quartersInYear);
    std::map<std::int32_t, QuarterToDateTotals> totals;
    while (records.Step()) {
        totals[static_cast<std::int32_t>(records.Int(0))] = {
            records.Int(1), records.Int(2), records.Int(3), records.Int(4)};
    }
    return totals;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return {};
}

VXPayrollStoredYTD VXPayrollStoredYTD::CreateInstance(std::int32_t item, DateType32 date, const CName* employee,
                                                      std::int16_t owner) try {
    if (owner == OfEmployee && (!employee || employee->GetRecNum() <= 0)) return {};
    ThrowIfReadIsRefused();
    Statement records(
        "SELECT amount, wageBase, tipsWageBase FROM pay_year WHERE employee = ? AND year = ? AND payItem = ?");
    records.Bind(1, owner == OfEmployee ? static_cast<std::uint32_t>(employee->GetRecNum()) : company);
    records.Bind(2, date.GetYear()).Bind(3, item);
    VXPayrollStoredYTD year;
    while (records.Step()) {
        year.valid = true;
        year.amount = BalAdd(year.amount, BalFromCents(records.Int(0)));
        year.wageBase = BalAdd(year.wageBase, BalFromCents(records.Int(1)));
        year.tipsWageBase = BalAdd(year.tipsWageBase, BalFromCents(records.Int(2)));
    }
    return year;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return {};
}

std::map<std::int32_t, VXPayrollStoredYTD> ReadYearToDate(const CName* employee, DateType32 date) try {
    if (employee && employee->GetRecNum() <= 0) return {};
    ThrowIfReadIsRefused();
    Statement records("SELECT payItem, sum(amount), sum(wageBase), sum(tipsWageBase) FROM pay_year "
                      "WHERE employee = ? AND year = ? GROUP BY payItem");
    records.Bind(1, employee ? static_cast<std::uint32_t>(employee->GetRecNum()) : company).Bind(2, date.GetYear());
    std::map<std::int32_t, VXPayrollStoredYTD> years;
    while (records.Step()) {
        years[static_cast<std::int32_t>(records.Int(0))] = {
            true, BalFromCents(records.Int(1)), BalFromCents(records.Int(2)), BalFromCents(records.Int(3))};
    }
    return years;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return {};
}
