#pragma once
// Getting payroll updates.
#include "host/hostbase/dates.h"

// Records that the company is up to date.
inline bool SetPayrollUpdateDate(const DateType32& /*date*/) { return true; }
