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

// --- the year to date before a paycheck

struct YearTransaction {
    DateType32 date; // the payroll date
    std::uint32_t number = 0;
    std::uint32_t modTime = 0;

    std::pair<DateType32, std::uint32_t> Place() const { return {date, number}; } // by which it is ordered
    bool operator==(const YearTransaction&) const = default;
};

struct ItemAmount {
    std::int32_t payItem;
    std::int64_t cents;
};

// The sums of an employee's first transactions of a year. An upload takes the paychecks of each employee mostly in
// order, so it continues with these sums and the lines that it has loaded itself, and reads none of them again.
struct RunningYear {
    std::vector<YearTransaction> transactions;
    std::size_t counted = 0;
    std::map<std::int32_t, std::int64_t> cents; // by payroll item
    YearTransaction latest;                     // the paycheck asked for last, which is not counted yet
    std::vector<ItemAmount> linesOfLatest;
};

// One for each employee and year, and the transactions of a year that can have lines of several employees. They are
// kept until something changes.
struct YearsRead {
    std::map<std::pair<std::uint32_t, std::int32_t>, RunningYear> employees;
    std::map<std::int32_t, std::map<std::uint32_t, std::vector<YearTransaction>>> adjustments; // by year and employee
};
YearsRead yearsRead;

Statement& BindYear(Statement& transactions, int place, std::int32_t year) {
    return transactions.Bind(place, DateType32(1, 1, year).Raw()).Bind(place + 1, DateType32(12, 31, year).Raw());
}

YearTransaction TransactionIn(const Statement& row) {
    return {DateOf(row.Int(0)), static_cast<std::uint32_t>(row.Int(1)), static_cast<std::uint32_t>(row.Int(2))};
}

const std::vector<YearTransaction>& AdjustmentsOf(std::uint32_t employee, std::int32_t year) {
    const auto [known, isNew] = yearsRead.adjustments.try_emplace(year);
    if (isNew) {
        static const std::string sql =
            "SELECT DISTINCT t.payrollDate, t.rec, t.modTime, l.employee FROM trans t CROSS JOIN line l "
            "ON l.trans = t.rec WHERE t.payrollDate BETWEEN ? AND ? AND t.isDraft = 0 AND t.view IN " +
            InList({TVIEW_LIABADJUST, TVIEW_CARRYOVER});
        Statement lines(sql);
        for (BindYear(lines, 1, year); lines.Step();)
            known->second[static_cast<std::uint32_t>(lines.Int(3))].push_back(TransactionIn(lines));
    }
    return known->second[employee];
}

// The lines of paychecks and opening balances all belong to the payee.
std::vector<YearTransaction> TransactionsOf(std::uint32_t employee, std::int32_t year) {
    static const std::string sql =
        "SELECT payrollDate, rec, modTime FROM trans WHERE payee = ? AND "
        "payrollDate BETWEEN ? AND ? AND isDraft = 0 AND view IN " +
        InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK});
    std::vector<YearTransaction> transactions = AdjustmentsOf(employee, year);
    Statement paychecks(sql);
    for (BindYear(paychecks.Bind(1, employee), 2, year); paychecks.Step();)
        transactions.push_back(TransactionIn(paychecks));
    std::ranges::sort(transactions, {}, &YearTransaction::Place);
    return transactions;
}

RunningYear& YearOf(std::uint32_t employee, std::int32_t year) {
    static std::uint64_t seen = 0;
    const std::uint64_t now = StaleCount();
    if (now != seen) yearsRead = {};
    seen = now;
    const auto [known, isNew] = yearsRead.employees.try_emplace({employee, year});
    if (isNew) known->second.transactions = TransactionsOf(employee, year);
    return known->second;
}

std::vector<ItemAmount> ReadLines(std::uint32_t transaction, std::uint32_t employee) {
    Statement line("SELECT payItem, amount FROM line WHERE trans = ? AND +employee = ? AND minor = 0 "
                   "AND +payItem IS NOT NULL");
    std::vector<ItemAmount> lines;
    for (line.Bind(1, transaction).Bind(2, employee); line.Step();)
        lines.push_back({static_cast<std::int32_t>(line.Int(0)), line.Int(1)});
    return lines;
}

// Returns the same from the stored version in memory, which is null for a new transaction.
std::vector<ItemAmount> LinesOf(const TransTag* stored, std::uint32_t employee) {
    std::vector<ItemAmount> lines;
    for (std::int32_t i = 0; stored && i <= stored->GetNumTargets(); ++i) {
        const LineRecord& line = stored->GetTarget(i)->Fields();
        if (line.payItem != 0 && !line.minor && line.employee == employee)
            lines.push_back({static_cast<std::int32_t>(line.payItem), line.amount.value});
    }
    return lines;
}

// Returns the sums of the employee's transactions before that one.
const RunningYear& YearBefore(CCalcPayrollTransaction& paycheck) {
    const YearTransaction own{paycheck.GetPeriodDate(), paycheck.GetRecNum(), paycheck.GetModTime()};
    const std::uint32_t employee = paycheck.GetAccountLine().Fields().name;
    RunningYear& year = YearOf(employee, own.date.GetYear());
    if (year.latest == own) return year;
    if (year.counted > 0 && year.transactions[year.counted - 1].Place() >= own.Place()) {
        year.counted = 0;
        year.cents.clear();
    }
    for (; year.counted < year.transactions.size(); ++year.counted) {
        const YearTransaction& next = year.transactions[year.counted];
        if (next.Place() >= own.Place()) break;
        const bool isLatest = next == year.latest;
        for (const ItemAmount& line : isLatest ? year.linesOfLatest : ReadLines(next.number, employee))
            year.cents[line.payItem] += line.cents;
    }
    year.linesOfLatest = LinesOf(paycheck.GetTEditHandle()->GetStoredTrans(), employee);
    year.latest = own;
    return year;
}

// --- writing the records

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
    yearsRead = {};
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
    CompanyFile::OnIdle([] { yearsRead = {}; }); // another file may be opened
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
    const RunningYear& year = YearBefore(transaction);
    const auto item = year.cents.find(line.GetRecNum());
    return BalFromCents(item == year.cents.end() ? 0 : item->second);
} catch (const StoreError& error) {
    yearsRead = {}; // some lines may be counted already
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

std::map<std::int32_t, VXPayrollStoredYTD> SumYearToDate(DateType32 date) try {
    ThrowIfReadIsRefused();
    // Without GROUP BY, because SQLite would sort all records.
    Statement records("SELECT payItem, amount, wageBase, tipsWageBase FROM pay_year WHERE year = ?");
    records.Bind(1, date.GetYear());
    std::map<std::int32_t, VXPayrollStoredYTD> sums;
    while (records.Step()) {
        VXPayrollStoredYTD& sum = sums[static_cast<std::int32_t>(records.Int(0))];
        sum.valid = true;
        sum.amount = BalAdd(sum.amount, BalFromCents(records.Int(1)));
        sum.wageBase = BalAdd(sum.wageBase, BalFromCents(records.Int(2)));
        sum.tipsWageBase = BalAdd(sum.tipsWageBase, BalFromCents(records.Int(3)));
    }
    return sums;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return {};
}
