#pragma once
// The payroll history of the example companies.
#include "app/example/people.h"

#include <cstdint>
#include <vector>

namespace example {

enum class History : std::uint8_t {
    WithPayrollAhead, // the newest payroll is a week ahead; there is an opening balance and a refund too
    WithTaxesDue,     // the same, but last month's liabilities are unpaid
    UpToToday,
};

// Paychecks on each date, a liability adjustment, and the payments of what is owed.
void MakePayroll(const Company& company, const std::vector<DateType32>& dates, History history);

} // namespace example
