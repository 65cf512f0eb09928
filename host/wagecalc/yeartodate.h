#pragma once
// The stored year-to-date records: for each employee, payroll item and quarter, the sums of the lines of paychecks,
// opening balances, adjustments and carry-overs. Lines without an employee count for the company. The host layer
// rewrites the records in the host transaction that changes their lines.
//
// Amounts have the sign of the paycheck: withheld taxes are negative, company-paid ones positive. The functions report
// a failed read to a ReadWatch and then return nothing.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>
#include <vector>

#pragma GCC visibility push(default)

class CCalcPayItem;
class CCalcPayrollTransaction;
class CName;

// These return the record numbers of the payroll items that have records in the date's year, in ascending order.
std::vector<std::int32_t> VXPayrollYTDGetCompanyPayItemList(DateType32 date);
std::vector<std::int32_t> VXPayrollYTDGetPayItemList(const CName& employee, DateType32 date);

// Returns the year to date of the line's item before this transaction. For a stored one it is the sum of the employee's
// earlier lines, because paychecks may have been voided, changed or entered since. Of the transactions of the same day,
// those that were entered before it count.
BalType YearToDateBefore(CCalcPayrollTransaction& transaction, const CCalcPayItem& line);

// The records of one payroll item, in cents: those of one quarter, and the income of the year's earlier quarters.
struct QuarterToDateTotals {
    std::int64_t amount = 0, wageBase = 0, income = 0, earlierIncome = 0;
};
// Returns the employee's totals for the date's quarter, by payroll item.
std::map<std::int32_t, QuarterToDateTotals> ReadQuarterToDate(const CName& employee, DateType32 date);

// The four quarters of one year together.
struct VXPayrollStoredYTD {
    enum Owner : std::int16_t { OfEmployee = 0, OfCompany = 1 };
    // `employee` may be null for the company's records.
    static VXPayrollStoredYTD CreateInstance(std::int32_t item, DateType32 date, const CName* employee,
                                             std::int16_t owner);

    bool valid = false; // false if there are no records
    BalType amount, wageBase, tipsWageBase;
};
// Returns the sums of the company's and all employees' records for the date's year, by payroll item.
std::map<std::int32_t, VXPayrollStoredYTD> SumYearToDate(DateType32 date);

#pragma GCC visibility pop
