#pragma once
// The payroll history of the example companies.
#include "app/example/people.h"

#include <vector>

namespace example {

// Paychecks on each date, the payments of what they left owing, an opening balance, an adjustment and a refund.
void MakePayroll(const Company& company, const std::vector<DateType32>& dates);

} // namespace example
