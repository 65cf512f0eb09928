#pragma once
// The host's part in verifying the employees' data.
#include "wizards/ytdverifier.h"

#include <optional>

namespace host {

// Adds up the lines that the year-to-date records count and finds each employee's last paycheck, for VerifyEmpYTDBal.
// Returns nothing if a read fails, because a repair from partial sums would destroy sound records.
std::optional<VerifyEmpYTDMap> SumPayrollOfEmployees();

} // namespace host
