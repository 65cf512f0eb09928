#pragma once
// The lines of paychecks, opening balances and adjustments from which a verification adds up a year.
#include "host/hostbase/query.h"
#include "wizards/empamounts.h"

DQEWrapper SelectYearLines(DateType32 from, DateType32 to, std::int32_t employee); // by date; employee 0 = all

// What the current row holds.
bool IsAdjustmentLine(const DQEWrapper& row);
std::int32_t EmployeeOfLine(const DQEWrapper& row);
CVfyLine ReadYearLine(const DQEWrapper& row);
